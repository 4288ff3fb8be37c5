// Actors and responses let scene instances call back into the game when something touches them. Both are
// engine-wide named callbacks; they go when a scene that came from a file is unloaded.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/vector.h"

class Instance;
class Mesh;
class Material;

// A touch: what a collision point of one instance hit on another.
struct ActorEvent {
    Instance* source = nullptr;  // its actor is called
    Instance* target = nullptr;  // its responses to that actor are called
    Mesh* mesh = nullptr;
    Material* material = nullptr;
    int32_t point = 0;      // index of the collision point
    int32_t triangle = 0;   // index in the mesh
    intptr_t userData = 0;  // of the actor or the response that is called
    Vec3 normal;            // of the triangle's plane
    Vec3 position;
    float distance = 0;  // from the position to the segment's end
};

using ActorCallback = void (*)(ActorEvent& event);

struct Actor {
    std::string name;
    ActorCallback callback = nullptr;
    intptr_t userData = 0;
};
struct Response {
    std::string name;
    ActorCallback callback = nullptr;
    intptr_t userData = 0;
};
struct ActorResponse {
    Actor* actor = nullptr;
    Response* response = nullptr;
};

// 0, or -1 when the name is taken already.
int CreateActor(std::string_view name, ActorCallback callback, intptr_t userData);
int CreateResponse(std::string_view name, ActorCallback callback, intptr_t userData);
[[nodiscard]] Actor* FindActor(std::string_view name);
[[nodiscard]] Response* FindResponse(std::string_view name);
void RemoveAllActors();  // removes the responses, too

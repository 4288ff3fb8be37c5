#include "scene/actor.h"

#include "foundation/pooledlist.h"
#include "foundation/text.h"
#include "scene/scene.h"

namespace {

PooledList<Actor> actors;
PooledList<Response> responses;

template <class T>
T* Find(PooledList<T>& list, std::string_view name) {
    for (T* item = list.First(); item; item = list.Next())
        if (TextEqualNoCase(item->name, name)) return item;
    return nullptr;
}

}  // namespace

int CreateActor(std::string_view name, ActorCallback callback, intptr_t userData) {
    if (FindActor(name)) {
        SetEngineError(-1, "Actor %s already exsits", std::string(name).c_str());
        return -1;
    }
    actors.Append(new Actor{std::string(name.substr(0, 31)), callback, userData}, true);
    return 0;
}

int CreateResponse(std::string_view name, ActorCallback callback, intptr_t userData) {
    if (FindResponse(name)) {
        SetEngineError(-1, "Response %s already exsits", std::string(name).c_str());
        return -1;
    }
    responses.Append(new Response{std::string(name.substr(0, 19)), callback, userData}, true);
    return 0;
}

Actor* FindActor(std::string_view name) { return Find(actors, name); }
Response* FindResponse(std::string_view name) { return Find(responses, name); }

// Scenes that stay loaded have instances that point to actors and responses: those pointers are cleared
// first.
void RemoveAllActors() {
    for (const auto& scene : GetSceneList()) {
        for (Instance* instance : scene->ListInstances()) instance->ForgetActors();
        scene->actorResponses.clear();
    }
    actors.Release();
    responses.Release();
}

// --- the scene's side --------------------------------------------------------------------------------------

namespace {

template <class T>
T* FindOrReport(T* found, const char* kind, std::string_view name) {
    if (!found) SetEngineError(-1, "Could not find %s %s", kind, std::string(name).c_str());
    return found;
}

}  // namespace

int Scene::SetInstanceActor(Instance& instance, std::string_view actorName) {
    Actor* const actor = FindOrReport(FindActor(actorName), "actor", actorName);
    if (!actor) return -1;
    instance.actor = actor;
    return 0;
}

const ActorResponse* Scene::GetActorResponse(Actor* actor, Response* response) {
    for (const auto& pair : actorResponses)
        if (pair->actor == actor && pair->response == response) return pair.get();
    return actorResponses.emplace_back(std::make_unique<ActorResponse>(ActorResponse{actor, response})).get();
}

int Scene::AddInstanceResponse(Instance& instance, std::string_view actorName,
                               std::string_view responseName) {
    Actor* const actor = FindOrReport(FindActor(actorName), "actor", actorName);
    Response* const response =
        actor ? FindOrReport(FindResponse(responseName), "response", responseName) : nullptr;
    if (!response) return -1;
    instance.responses.push_back(GetActorResponse(actor, response));
    return 0;
}

void Scene::TriggerActorEvent(ActorEvent& event) {
    Actor* const actor = event.source ? event.source->actor : nullptr;
    if (event.target) {
        // A copy, since callbacks may change the list.
        const std::vector<const ActorResponse*> pairs = event.target->responses;
        for (const ActorResponse* pair : pairs) {
            if (pair->actor != actor || !pair->response->callback) continue;
            event.userData = pair->response->userData;
            pair->response->callback(event);
        }
    }
    if (actor && actor->callback) {
        event.userData = actor->userData;
        actor->callback(event);
    }
}

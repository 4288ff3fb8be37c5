// The meshes that one view sees, gathered by kind and sorted by distance, and the lists of what the device
// then draws: in each pass shader by shader, material by material and part by part. All keep their memory.
#pragma once

#include <cstdint>
#include <vector>

#include "scene/material.h"

class Mesh;
class Shader;

class RenderBucket {
  public:
    enum class Order : uint8_t { none, nearestFirst, farthestFirst };
    struct Item {
        float distance;  // squared, from the eye
        Mesh* mesh;
    };

    int32_t number = 0;
    Order order = Order::none;
    bool feedsPrePass = false;
    std::vector<Item> meshes;

    bool Empty() const { return meshes.empty(); }
    void Clear() { meshes.clear(); }
    void Add(Mesh& mesh, const Vec3* eye);  // without an eye the mesh keeps its last distance
    void Sort();
    void Remove(const Mesh* mesh);

  private:
    std::vector<Item> scratch;
};

// Sets how bucket n of a scene is sorted and used. `n` is a `RenderPass`.
void InitBucket(RenderBucket& bucket, int n);

// The shaders of one of a scene's passes. Each keeps the pass's materials (Shader::passMaterials), and each
// of those the parts to draw (Material::passes).
class PassList {
  public:
    int32_t number = 0;
    std::vector<Shader*> shaders;

    bool Empty() const { return shaders.empty(); }
    void Add(MeshPart& part, float distance);  // the part's mesh has that squared distance
    void Clear();                              // the lists of its shaders and materials too
};

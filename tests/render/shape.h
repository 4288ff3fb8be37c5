// Meshes that a test builds itself, and their place in a scene.
#pragma once

#include <cmath>
#include <memory>
#include <stdexcept>
#include <string_view>

#include "foundation/units.h"
#include "scene/material.h"
#include "scene/mesh.h"
#include "scene/scene.h"

// Builds a mesh of one part. Its triangles are seen from the side that their normals point to.
class Shape {
  public:
    // The one part is made here, still empty, because Finish fills in its counts.
    explicit Shape(std::string_view name) : mesh(std::make_unique<Mesh>()) {
        mesh->name = name;
        mesh->parts.emplace_back();
    }
    void Add(const Vec3& position, const Vec3& normal, const Vec3& tangent, float u, float v,
             uint32_t color = 0xFFFFFFFF) {
        MeshVertex& vertex = mesh->vertices.emplace_back();
        vertex.position = position, vertex.normal = normal;
        vertex.tangent = tangent, vertex.binormal = Cross(normal, tangent);
        vertex.uv[0][0] = u, vertex.uv[0][1] = v;
        vertex.color = color;
    }
    // The corners must go round the edge, since the triangles are a, b, c and a, c, d. Indices are
    // cut to 16 bits, so a mesh can have at most 65536 vertices.
    void Quad(int a, int b, int c, int d) {
        for (const int i : {a, b, c, a, c, d}) mesh->indices.push_back(uint16_t(i));
    }
    // Call this last and once: it moves the mesh out, and Add or Quad would then work on a null
    // pointer.
    std::unique_ptr<Mesh> Finish() {
        MeshPart& part = mesh->parts[0];
        part.vertexCount = mesh->GetVertexCount();
        part.indexCount = int32_t(mesh->indices.size());
        mesh->ComputeBounds(true);
        return std::move(mesh);
    }

  private:
    std::unique_ptr<Mesh> mesh;
};

inline std::unique_ptr<Mesh> MakeBall(std::string_view name) {
    Shape shape(name);
    constexpr int rings = 20, sides = 32;
    for (int ring = 0; ring <= rings; ++ring)
        for (int side = 0; side <= sides; ++side) {
            // The last side lies on the first but has u = 4 instead of 0, so the texture does not
            // run backwards at the seam.
            const float up = piF * float(ring) / rings, around = 2 * piF * float(side) / sides;
            const Vec3 normal{std::sin(up) * std::cos(around), std::cos(up), std::sin(up) * std::sin(around)};
            shape.Add(normal * 0.5f, normal, {-std::sin(around), 0, std::cos(around)},
                      4 * float(side) / sides, 2 * float(ring) / rings);
        }
    for (int ring = 0; ring < rings; ++ring)
        for (int side = 0; side < sides; ++side) {
            // A ring has 33 vertices, so ring 1, side 2 starts at 35 and its quad is 35, 68, 69,
            // 36.
            const int first = ring * (sides + 1) + side;
            shape.Quad(first, first + sides + 1, first + sides + 2, first + 1);
        }
    return shape.Finish();
}

inline Instance* PlaceShape(Scene& scene, std::unique_ptr<Mesh> mesh, const Material& material) {
    MaterialLibrary own;
    // A copy, so the caller's material is left alone.
    own.Add(std::make_unique<Material>(material));
    GetMaterialLibrary().Merge(own);
    auto instance = std::make_unique<Instance>(&scene);
    instance->Init(mesh->name, Instance::moveable);
    mesh->instance = instance.get();
    // On failure this throws before the scene gets the instance, but the material is already in
    // the common library.
    if (mesh->Bind(own) != 0) throw std::runtime_error(GetEngineError().text);
    instance->AddMesh(std::move(mesh));
    instance->FinishLoading();
    // The scene takes over the instance, and the caller gets a plain pointer to it.
    return scene.AddInstance(std::move(instance));
}

// An empty scene on a device that draws nothing, and small meshes and materials to fill it with.
#pragma once

#include <string>

#include "foundation/masmanager.h"
#include "render/renderdevice.h"
#include "render/textures/texturestage.h"
#include "scene/scene.h"
#include "support/tempfolder.h"

class NullDeviceScope {
  public:
    NullDeviceScope() {
        renderDevice = &device;
        if (device.CreateDirect3D() != 0) throw std::runtime_error(GetEngineError().text);
    }
    ~NullDeviceScope() {
        GetMaterialLibrary().Clear();
        device.ReleaseDirect3D();
        renderDevice = nullptr;
        ResetMasManager();
    }

  private:
    NullDevice device;
};

struct NullScene {
    TempFolder folder;
    NullDeviceScope device;
    Scene& scene = *CreateEmptyScene();
    ~NullScene() { DestroyScene(&scene); }
};

// Writes a built-in shape as a mesh file with one material of that name. Loose vertices belong to no part.
inline void WriteShape(const std::string& name, const std::string& material = "ROAD", int shape = Scene::box,
                       uint32_t materialFlags = 0, size_t looseVertices = 0) {
    MaterialLibrary library;
    auto look = std::make_unique<Material>();
    look->name = material;
    look->flags |= materialFlags;
    look->shaderName = "L2DIFFUSET0";
    library.Add(std::move(look));
    const std::unique_ptr<Mesh> mesh = MakePrimitive(shape);
    mesh->name = name;
    mesh->vertices.resize(mesh->vertices.size() + looseVertices);
    if (mesh->SaveGMTFile({}, name, library) != 0) throw std::runtime_error(GetEngineError().text);
}

// Writes a box that was modelled at its place in the world, as things are that never move. Without records of
// its triangles nothing collides with it.
inline void WriteBoxAt(const std::string& name, const Vec3& place, bool records = true) {
    WriteShape("BOX");
    MaterialLibrary library;
    const std::unique_ptr<Mesh> mesh = ReadMeshFile("BOX.GMT", library);
    for (MeshVertex& vertex : mesh->vertices) vertex.position += place;
    mesh->ComputeTriangleBounds(), mesh->ComputeBounds(true);
    if (!records) mesh->triangles.clear();
    if (mesh->SaveGMTFile({}, name, library) != 0) throw std::runtime_error(GetEngineError().text);
}

// A moveable shape of one metre at that place.
inline Instance* AddShape(Scene& scene, const std::string& name, const Vec3& place,
                          const std::string& file = "BOX.GMT") {
    if (!platform::FileExists(file)) WriteShape("BOX");
    Instance* const instance = scene.CreateInstance(name, file, Instance::moveable);
    if (instance) instance->SetPosition(place), instance->UpdateTransform(nullptr);
    return instance;
}

// What a view costs before the device draws: finding, sorting and listing what it sees. And loading a scene.
#include "scene/scene.h"
#include "foundation/smartfile.h"
#include "render/renderdevice.h"
#include "render/textures/texturestage.h"
#include "support/allocations.h"
#include "support/figure.h"
#include "support/tempfolder.h"

namespace {

// Shared by WriteMesh and MakeTown: 5,000 houses come from 40 mesh files with a material each, so
// 125 houses share each file.
constexpr int materialCount = 40;

// Stores a box as a mesh file with a single material. The number wraps round, so mesh 45 gets
// LOOK5, and 200 meshes share 40 material names, five to each.
void WriteMesh(const std::string& name, int material) {
    MaterialLibrary library;
    library.CreateMaterial("LOOK" + std::to_string(material % materialCount), 0, 0, {}, "L2DIFFUSET0");
    const std::unique_ptr<Mesh> mesh = MakePrimitive(Scene::box);
    if (mesh->SaveGMTFile({}, name, library) != 0) std::abort();
}

// Houses in rows before the camera.
Scene& MakeTown(int houses) {
    // The caller has to end the scene with DestroyScene.
    Scene& scene = *CreateEmptyScene();
    for (int i = 0; i < materialCount; ++i) WriteMesh("HOUSE" + std::to_string(i), i);
    for (int i = 0; i < houses; ++i) {
        const std::string name = "HOUSE" + std::to_string(i % materialCount);
        Instance* const house = scene.CreateInstance(name, name + ".gmt", Instance::moveable);
        if (!house) std::abort();
        // Rows of 50, one unit apart: house 4,999 stands at x = 24 and z = 60 + 99 = 159, well
        // within the clip planes at 1 and 1,000.
        house->SetPosition({float(i % 50) - 25, 0, 60 + float(i / 50)});
    }
    View& view = *scene.CreateView("MAINVIEW");
    view.SetViewport(0, 0, 1280, 960);
    view.SetClipPlanes(1, 1000);
    view.SetEnabled(true);
    return scene;
}

void MeasureView(benchmark::State& state) {
    Scene& scene = MakeTown(5000);
    // Renders once untimed, so that work done only in the first frame stays out of the figure.
    scene.Render(false);
    for (auto _ : state) scene.Render(false);
    DestroyScene(&scene);
}

double CountFrameAllocations() {
    Scene& scene = MakeTown(5000);
    for (int i = 0; i < 3; ++i) scene.Render(false);
    const double allocations = AllocationsOf([&] { scene.Render(false); });
    DestroyScene(&scene);
    return allocations;
}

void MeasureLoading(benchmark::State& state) {
    std::string text;
    for (int i = 0; i < 200; ++i) {
        const std::string name = "MESH" + std::to_string(i);
        WriteMesh(name, i);
        text += "INSTANCE=" + name + " {\n  MESHFILE=" + name + ".GMT\n}\n";
    }
    if (!WriteBinaryFile("town.scn", text)) std::abort();
    // The files are written once beforehand. Each pass times the tearing down of the scene as well
    // as its loading.
    for (auto _ : state) {
        Scene* const scene = CreateScene("town.scn", 0);
        if (!scene) std::abort();
        DestroyScene(scene);
    }
}

}  // namespace

int main() {
    const TempFolder folder;
    NullDevice device;
    renderDevice = &device;
    if (device.CreateDirect3D() != 0) return 1;
    const int result = RunFigures({
        {"scene", "a view of 5,000 meshes", "ms", 1, false, MeasureView, 200},
        {"scene", "allocations in a steady frame", "", 0, false, Once<CountFrameAllocations>},
        {"scene", "loading 200 meshes", "ms", 1000, false, MeasureLoading, 3},
    });
    GetMaterialLibrary().Clear();
    device.ReleaseDirect3D();
    // The device lives on main's stack, so the global pointer must not outlast it.
    renderDevice = nullptr;
    return result;
}

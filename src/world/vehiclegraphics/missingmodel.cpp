// The boxes that are drawn in place of a vehicle that has no model at all.
#include "collision/objects/instancevertices.h"
#include "foundation/tracelog.h"
#include "scene/scene.h"
#include "world/vehiclegraphics/vehiclefittings.h"
#include "world/vidman.h"

namespace {

Instance* CreateBox(Scene& scene, std::string_view name, const Vec3& halfSize) {
    Instance* box = scene.CreatePrimitive(name, "", Scene::box);
    if (!box) return nullptr;
    const MeshBounds bounds = ComputeMeshBounds(*box);
    const Vec3 half = (bounds.maximum - bounds.minimum) / 2;
    TranslateInstanceVertices(*box, bounds.GetCentre());
    ScaleInstanceVertices(*box, {halfSize.x / half.x, halfSize.y / half.y, halfSize.z / half.z});
    return box;
}

}  // namespace

Instance* BuildPlaceholderVehicle(const std::string& name) {
    constexpr Vec3 bodyHalf{0.75f, 0.55f, 1.75f}, tyreHalf{0.15f, 0.32f, 0.32f};
    constexpr std::pair<std::string_view, Vec3> tyres[] = {{"LFTIRE", {0.75f, -0.25f, -1.5f}},
                                                           {"RFTIRE", {-0.75f, -0.25f, -1.5f}},
                                                           {"LRTIRE", {0.75f, -0.25f, 1.5f}},
                                                           {"RRTIRE", {-0.75f, -0.25f, 1.5f}}};
    Scene& scene = *vidMan->trackScene;
    Instance* body = CreateBox(scene, name, bodyHalf);
    for (const auto& [tyreName, position] : tyres) {
        // Without a body no tyre is tried, so the first pass reports the error and leaves the
        // loop. If a tyre fails instead, the body is still returned with the tyres added so far.
        Instance* tyre = body ? CreateBox(scene, tyreName, tyreHalf) : nullptr;
        if (!tyre) {
            TRACE(1, "Unable to create primitive %s, LFTIRE, RFTIRE, LRTIRE, or RRTIRE: %s", name.c_str(),
                  GetEngineError().text.c_str());
            break;
        }
        body->AddChild(tyre);
        tyre->SetPosition(position);
    }
    if (!body) return nullptr;
    body->FinishLoading();
    scene.SetInstanceActor(*body, "VEHICLE");
    return body;
}

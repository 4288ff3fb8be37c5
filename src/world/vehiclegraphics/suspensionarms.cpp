// The arms of the suspension, drawn as the wheels stand: they lean and stretch with them.
#include "world/vehiclegraphics/deformation.h"

#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/keywordfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "scene/instance.h"
#include "scene/mesh.h"
#include "scene/scene.h"
#include "vehicledata/definition/vehicledefinition.h"
#include "vehicledata/setup/garagesetup.h"
#include "world/vehiclegraphics/tyredeformation.h"
#include "world/vehiclegraphics/vehiclefittings.h"
#include "world/vidman.h"

namespace {

// The name comes from the vehicle's definition, read from the upgraded physics file if the slot
// has one. It is empty when the vehicle has no catalogue entry or its definition can't be read.
std::string FindDamageFile(const VehicleSlot& slot) {
    const VehicleEntry* const entry = GetVehicleEntry(slot.vehicleIndex);
    if (!entry) return {};
    const auto definition = std::make_unique<VehicleDefinition>();
    const auto setup = std::make_unique<GarageSetup>();
    const std::string& file =
        slot.upgradedPhysicsFile.empty() ? entry->physicsFile : slot.upgradedPhysicsFile;
    return definition->Read(file, *setup, VehicleDefinition::references, entry->physicsFile)
               ? definition->damageFile
               : std::string();
}

size_t NearestWheel(const VehicleGraphics& graphics, const Vec3& point) {
    const auto distance = [&](const WheelGraphics& w) { return (w.tyre.position - point).LengthSquared(); };
    return size_t(std::ranges::min_element(graphics.wheels, {}, distance) - graphics.wheels.begin());
}

// Makes the instance's meshes deformable, and returns the one that is seen from nearby.
Mesh* PrepareMeshes(Instance& instance) {
    Mesh* nearest = nullptr;
    for (const auto& mesh : instance.meshes) {
        if (!(mesh->flags & (Mesh::deformable | Mesh::verticesReady))) mesh->SetDeformable(true);
        // If several meshes have a switch-in of 0, the last of them wins. With none the result is
        // null, and the caller gives up on the instance.
        if (mesh->lodIn == 0) nearest = mesh.get();
    }
    return nearest;
}

Matrix33 GetTurn(const Instance& instance) {
    Matrix33 turn;
    turn.SetEuler(instance.GetOrientation());
    return turn;
}

// The arms lean with the wheel, but don't steer: only its camber is kept.
Matrix33 KeepCamber(const Matrix33& spindle) {
    // Steering about the spindle's own up axis leaves that axis where it is, so the axis holds the
    // lean without the steering. Dropping its z part leaves a pure turn about z.
    Vec3 up = Vec3(spindle[0][1], spindle[1][1], 0).Normalized();
    if (up == Vec3()) up = {0, 1, 0};
    return {{{up.y, up.x, 0}, {-up.x, up.y, 0}, {0, 0, 1}}};
}

}  // namespace

VehicleDeformation::VehicleDeformation() = default;
VehicleDeformation::~VehicleDeformation() = default;

// The damage file comes first, because it names the instances and the shares that the arms are set
// up from. Tyres are made by SetTyreProfiles, and a missing one is passed over.
void VehicleDeformation::Setup(VehicleGraphics& graphics) {
    ReadDamageFile(graphics);
    for (size_t i = 0; i < arms.size(); ++i) SetupSuspensionDeformation(graphics, i);
    TyreDeformation::InstallCallback();
    for (size_t i = 0; i < tyres.size(); ++i)
        if (tyres[i]) tyres[i]->Setup(graphics, graphics.wheels[i].tyre);
}

void VehicleDeformation::Release() {
    tyres = {};
    arms = {};
    suspension = {};
}

// --- suspension -----------------------------------------------------------------------------------

void VehicleDeformation::ReadDamageFile(const VehicleGraphics& graphics) {
    KeywordFile file;
    if (const std::string name = FindDamageFile(*graphics.slot); name.empty() || !file.Open(name)) return;
    constexpr const char* corners[] = {"FL", "FR", "RL", "RR"};
    while (file.NextLine())
        for (size_t i = 0; i < arms.size(); ++i) {
            const std::string corner = corners[i];
            file.Floats(corner + "SuspConn", arms[i].start, arms[i].end);
            // A wheel that ends up with a null here falls back on the suspension that the wheels
            // share.
            if (std::string name; file.Quoted(corner + "SuspIns", name))
                suspension[i] = vidMan->trackScene->FindInstance(UpperCase(name), graphics.body.instance);
        }
}

void VehicleDeformation::SetupSuspensionDeformation(VehicleGraphics& graphics, size_t wheel) {
    const bool shared = !suspension[wheel];
    // This is a reference, so clearing it below also clears the place it came from: a shared
    // suspension without a suitable mesh is then skipped for the remaining wheels too.
    Instance*& instance = shared ? graphics.fittings->suspension : suspension[wheel];
    if (!instance) return;
    Arms& arm = arms[wheel];
    arm.mesh = PrepareMeshes(*instance);
    if (!arm.mesh) {
        TRACE(1,
              "Disabling suspension deformation because instance has no mesh with an LOD switch in of 0.0");
        instance = nullptr;
        return;
    }

    const VehiclePart& tyre = graphics.wheels[wheel].tyre;
    const Matrix33 turn = GetTurn(*instance);
    const auto inBody = [&](const Vec3& vertex) { return turn * vertex + instance->GetPosition(); };
    arm.wheelZ = tyre.position.z;
    float innermost = FLT_MAX, outermost = 0;
    for (int i = 0; i < arm.mesh->GetVertexCount(); ++i) {
        const Vec3 rest = arm.mesh->GetVertexPosition(i), place = inBody(rest);
        // In a shared mesh each vertex follows the wheel that it lies nearest to, so no two wheels
        // move the same vertex.
        if (shared && NearestWheel(graphics, place) != wheel) continue;
        innermost = std::min(innermost, std::abs(place.x)),
        outermost = std::max(outermost, std::abs(place.x));
        arm.vertices.push_back({i, rest, tyre.orientation.TransposeTimes(place - tyre.position), 0});
    }
    // The shares become distances from the car's middle. With vertices from 0.3 to 0.8 and shares
    // of 0.2 and 0.8, the arm bends between 0.4 and 0.7, and a vertex at 0.55 gets a weight of
    // 0.5.
    const float start = std::lerp(innermost, outermost, arm.start),
                end = std::lerp(innermost, outermost, arm.end);
    // Otherwise the weights stay 0, which leaves the arm at rest and avoids a division by zero.
    if (end > start)
        for (Arms::Vertex& vertex : arm.vertices)
            vertex.weight = std::clamp((std::abs(inBody(vertex.rest).x) - start) / (end - start), 0.f, 1.f);
}

// Blends each vertex between its rest place, at weight 0, and the place it would have if it were
// fixed to the wheel, at weight 1. It starts from the rest places each time, so errors don't add
// up.
void VehicleDeformation::DeformSuspension(VehicleGraphics& graphics, int index) {
    const Arms& arm = arms[size_t(index)];
    const WheelGraphics& wheel = graphics.wheels[size_t(index)];
    if (!arm.mesh || !wheel.tyre.attached) return;
    const Instance& instance = *arm.mesh->instance;
    const Matrix33 toMesh = Transposed(GetTurn(instance)),
                   lean = toMesh * KeepCamber(wheel.spindle.orientation);
    // The z from setup is used, so the arms follow the wheel up, down and sideways but not fore
    // and aft. Subtracting the position before turning back undoes `inBody`.
    const Vec3 hub =
        toMesh * (Vec3(wheel.tyre.position.x, wheel.tyre.position.y, arm.wheelZ) - instance.GetPosition());
    for (const Arms::Vertex& vertex : arm.vertices)
        arm.mesh->SetVertexPosition(vertex.index,
                                    Vec3Lerp(vertex.rest, lean * vertex.offset + hub, vertex.weight));
}

void BendSuspension(VehicleGraphics& graphics, float cameraDistance) {
    constexpr float farthest = 50;  // m
    const bool outOfSight = !graphics.fittings->info.frontWheelsInCockpit &&
                            cameraManager->GetAttachedKind() == AttachedKind::cockpit;
    // During a replay the arms also bend on vehicles that aren't viewed, whatever the detail
    // setting.
    const bool watched = (graphics.IsViewed() && playerFile->playerDetail > 0) || replayMan->IsPlayingBack();
    if (outOfSight || !watched || cameraDistance >= farthest || graphics.viewMode == VehicleViewMode::nothing)
        return;
    // From the cockpit just wheels 0 and 1 are bent, the front pair.
    const int count = graphics.viewMode == VehicleViewMode::cockpit ? 2 : 4;
    for (int wheel = 0; wheel < count; ++wheel)
        graphics.fittings->deformation.DeformSuspension(graphics, wheel);
}

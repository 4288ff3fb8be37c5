// How solid a vehicle is drawn, and whether it casts a shadow.
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "scene/scene.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclefittings.h"

namespace {

constexpr int opaque = 255;

void SetOpacity(Instance& instance, int opacity) {
    for (const auto& mesh : instance.meshes) mesh->SetFadeMode(opacity < opaque, opacity);
    for (const auto& child : instance.children) SetOpacity(*child, opacity);
}

}  // namespace

void VehicleGraphics::SetVehicleShadows() {
    const bool cast =
        fittings->opacity == opaque && playerFile->shadows >= 2 && viewMode != VehicleViewMode::nothing;
    if (body.instance) body.instance->MarkMeshes(cast, true);
}

void VehicleGraphics::UpdateFade() {
    if (!body.instance) return;
    float alpha = 1 - fadeAmount;
    const VehicleSlot* viewed = dynMan->GetViewedSlot();
    // The viewed vehicle itself doesn't fade by distance. A fade distance of 0 turns this off,
    // which also keeps the division below valid.
    if (fadeDistance != 0 && viewed && viewed != slot) {
        const float distance = (viewed->vehicle->graphics->referencePosition - referencePosition).Length();
        // Falls from 1 at the fade distance to 0 at a quarter of it; nearer still it is negative,
        // and the clamp makes it 0. With a fade distance of 20 m, 12.5 m gives 0.5.
        if (distance < fadeDistance) alpha *= (4 * distance - fadeDistance) / (3 * fadeDistance);
    }
    const int opacity = std::clamp(RoundFloatToInt(alpha * opaque), 0, opaque);
    // The new opacity must be stored before SetVehicleShadows reads it. If it hasn't changed, the
    // meshes, the shadows and the sun are left alone.
    if (std::exchange(fittings->opacity, opacity) == opacity) return;
    SetOpacity(*body.instance, opacity);
    SetVehicleShadows();
    if (Light* sun = body.instance->scene->GetSun()) sun->flags |= Light::changeBits;  // lights meshes anew
}

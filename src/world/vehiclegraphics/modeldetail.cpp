// How much detail a vehicle's model and textures show.
#include "game/framelock.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "render/engine.h"
#include "scene/instance.h"
#include "world/vehiclegraphics/vehiclefittings.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

// Picks texture and model detail from the player file, with separate values for the locally
// simulated car and for others. An override of 0 or more wins over the general detail; a negative
// one means that it is not set.
int32_t ChooseTextureDetail(int32_t controlMode) {
    const PlayerFile& profile = *playerFile;
    if (controlMode == localPhysics)
        return profile.playerTextureOverride >= 0 ? profile.playerTextureOverride : profile.playerDetail;
    return profile.opponentTextureOverride >= 0 ? profile.opponentTextureOverride : profile.opponentDetail;
}

void SetTextureDetail(int32_t level) {
    // The engine counts the other way, in reductions: level 3 gives 0 and level 1 gives 2.
    constexpr int32_t fullDetail = 3;
    SetTextureReduction(fullDetail - level);
}

// Cars that stand in their garages are drawn with less detail, since nobody looks at them.
void ChooseGarageDetail(VehicleGraphics& graphics) {
    constexpr float garageRadius = 2.5f;  // m
    // The middle of the lower front edge, since the front of the model points to negative z.
    const Vec3 nose = graphics.ToWorld({0, graphics.bodyBounds.minimum.y, graphics.bodyBounds.minimum.z});
    const Vec3 garage = ReadBetweenSteps([&] { return graphics.slot->GetGarageLocation().position; });
    const bool parked = !graphics.IsViewed() && (nose - garage).Length() < garageRadius;
    const float multiplier = parked ? playerFile->garageDetail.current : 1;
    if (multiplier != graphics.fittings->lodMultiplier) graphics.SetLodMultiplier(multiplier);
}

// The value is stored even without a body instance, so ChooseGarageDetail does not ask for the
// same multiplier again each time.
void VehicleGraphics::SetLodMultiplier(float multiplier) {
    fittings->lodMultiplier = multiplier;
    if (body.instance) body.instance->SetLodScale(multiplier);
}

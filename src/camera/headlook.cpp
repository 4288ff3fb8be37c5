#include "camera/headlook.h"

#include <algorithm>

#include "camera/cameracontrols.h"
#include "camera/definitions/basecam.h"
#include "foundation/units.h"
#include "game/settings/plrfile.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

float GetDriftAngle(const Vec3& velocity) {
    constexpr float largest = 0.175f, fullSpeed = 10;
    float angle = std::atan2(velocity.x, -velocity.z);
    if (std::fabs(angle) > largest) angle = (std::copysign(piF, angle) - angle) * largest / (piF - largest);
    return angle * std::min(std::hypot(velocity.x, velocity.z) / fullSpeed, 1.0f);
}

Vec3 HeadLook::GetWanted(const VehicleGraphics* vehicle, bool freeLook) {
    Vec3 keys{GetControlBalance(CC_LookUp, CC_LookDown), GetControlBalance(CC_LookRight, CC_LookLeft),
              GetControlBalance(CC_LookRollRight, CC_LookRollLeft)};
    if (!freeLook)
        keys += {GetControlBalance(CC_Camera_PitchUp, CC_Camera_PitchDown),
                 GetControlBalance(CC_Camera_YawRight, CC_Camera_YawLeft),
                 GetControlBalance(CC_Camera_RollRight, CC_Camera_RollLeft)};
    const float steering = vehicle ? vehicle->steering : 0;
    const float drift =
        vehicle ? GetDriftAngle(vehicle->body.orientation.TransposeTimes(vehicle->velocity)) : 0;
    const PlayerFile& profile = *playerFile;
    return {profile.lookUpDownAngle * keys.x,
            profile.glanceAngle * keys.y + profile.lookaheadAngle * steering + profile.exaggerateYaw * drift,
            profile.leanaheadAngle * steering + profile.lookRollAngle * keys.z};
}

void HeadLook::MoveToward(const Vec3& wanted, float time) {
    if (!wanted.IsFinite()) return;
    for (int axis = 0; axis < 3; ++axis)
        angles[axis] = ::MoveToward(angles[axis], wanted[axis], playerFile->glanceRate * time);
}

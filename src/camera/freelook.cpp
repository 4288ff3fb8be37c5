#include "camera/freelook.h"

#include <algorithm>

#include "camera/cameracontrols.h"
#include "camera/definitions/basecam.h"
#include "foundation/units.h"
#include "input/controller.h"

namespace {

struct KeyResponse {
    float speed, acceleration, deceleration;  // rad/s, rad/s²
};

void TurnByKeys(FreeLook::Axis& axis, float keys, const KeyResponse& response, float seconds) {
    const float push = keys * response.acceleration * seconds;
    axis.rate = push == 0 ? MoveToward(axis.rate, 0, response.deceleration * seconds)
                          : std::max(std::min(axis.rate + push, response.speed), -response.speed);
    axis.angle += axis.rate * seconds;
}

}  // namespace

void FreeLook::Turn(float mouseRight, float mouseDown, float horizontalFov, float seconds) {
    const Controller& c = *controller;
    yaw.angle += mouseRight * c.freelookMouseYawSpeed * horizontalFov / usualFov;
    pitch.angle -= mouseDown * c.freelookMousePitchSpeed * horizontalFov / usualFov;

    TurnByKeys(pitch, GetControlBalance(CC_Camera_PitchUp, CC_Camera_PitchDown),
               {c.freelookKeyboardPitchSpeed, c.freelookKeyboardPitchAccel, c.freelookKeyboardPitchDecel},
               seconds);
    TurnByKeys(yaw, GetControlBalance(CC_Camera_YawRight, CC_Camera_YawLeft),
               {c.freelookKeyboardYawSpeed, c.freelookKeyboardYawAccel, c.freelookKeyboardYawDecel}, seconds);
    TurnByKeys(roll, GetControlBalance(CC_Camera_RollRight, CC_Camera_RollLeft), {1.5f, 4, 4}, seconds);

    if (yaw.angle > 2 * piF) yaw.angle -= 2 * piF;
    if (yaw.angle < 0) yaw.angle += 2 * piF;
    pitch.angle = std::clamp(pitch.angle, -piF / 2, piF / 2);
}

void FreeLook::Move(const Matrix33& rotation, float seconds) {
    const Vec3 velocity{
        GetControlBalance(CC_Camera_MoveRight, CC_Camera_MoveLeft) * controller->freemoveRightSpeed,
        GetControlBalance(CC_Camera_MoveDown, CC_Camera_MoveUp) * controller->freemoveDownSpeed,
        GetControlBalance(CC_Camera_MoveForward, CC_Camera_MoveBackward) * controller->freemoveForwardSpeed};
    const float slowness = 1 - 0.9f * GetFrameControlValue(CC_Camera_CamEd_Slow);
    offset += rotation * velocity * (seconds * slowness);
}

Vec3 GetHeadTrackingOffset() {
    return {GetControlBalance(CC_Camera_MoveRight, CC_Camera_MoveLeft) * controller->hmdLeftRightRange,
            GetControlBalance(CC_Camera_MoveDown, CC_Camera_MoveUp) * controller->hmdUpDownRange,
            GetControlBalance(CC_Camera_MoveForward, CC_Camera_MoveBackward) * controller->hmdForeAftRange};
}

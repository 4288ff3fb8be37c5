// The points of a vehicle that cameras look from and at.

#include "foundation/units.h"
#include "game/settings/plrfile.h"
#include "world/vehiclegraphics/cockpitshake.h"
#include "world/vehiclegraphics/vehiclefittings.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

// Turns a matrix. `rotation` is the axis, in the matrix's own axes, times the angle.
void Turn(Matrix33& orientation, const Vec3& rotation) {
    if (const float angle = rotation.Length(); angle > 0)
        orientation.RotateAxisAngle(angle, rotation / angle);
}

}  // namespace

VehicleGraphics::EyePoint VehicleGraphics::GetDriverEyePoint() const {
    const PlayerFile& profile = *playerFile;
    Vec3 position = ToWorld(GetSeatedEye(*this));
    Matrix33 orientation = body.orientation;
    Turn(orientation, fittings->head.angles);
    Turn(orientation, Vec3(profile.seatPitch, profile.seatYaw, profile.seatRoll) * radiansPerDegreeF);
    for (const Shake& shake : {GetCockpitShake(*this), GetCarVibration(*this)}) {
        position += shake.offset;
        Turn(orientation, shake.rotation);
    }
    return {position, orientation.GetEuler()};
}

VehicleGraphics::EyePoint VehicleGraphics::GetCameraReference() const {
    const Shake shake = GetCarVibration(*this);
    Matrix33 orientation = body.orientation;
    Turn(orientation, shake.rotation);
    return {ToWorld(cameraTarget) + shake.offset, orientation.GetEuler()};
}

VehicleGraphics::EyePoint VehicleGraphics::GetTvCockpitPoint() const {
    return {ToWorld(tvCameraPosition), body.angles};
}

// A model without an eye point gets its camera points above the wheels. Otherwise the driver would look out
// from under the floor.
void PlaceCameraPoints(VehicleGraphics& graphics, bool ownModel) {
    const CockpitInfo& info = graphics.fittings->info;
    graphics.flowCentre = info.flowCentre;
    if (ownModel && info.eyePoint != Vec3()) {
        graphics.cameraTarget = info.cameraTarget;
        graphics.tvCameraPosition = info.cameraTarget + info.tvOffset;
        graphics.eyePoint = info.eyePoint;
        return;
    }
    Vec3 overWheels{0, 0.75f, 0};
    for (const WheelGraphics& wheel : graphics.wheels) overWheels += wheel.tyrePosition / 4;
    graphics.cameraTarget = graphics.tvCameraPosition = graphics.eyePoint = overWheels;
}

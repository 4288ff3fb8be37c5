// The driver's head in the car.
#include "game/vehicleslot.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

// Load and Settle both take a null head body, but Settle needs a chassis.
void HighDetailVehicle::SetupHead(const Vec3& eyePoint, std::string_view headFile) {
    const Vec3d neutral = Vec3d(eyePoint) + bodyOrigin;
    // Settle searches from wherever the body stands, so it first goes to the neutral pose, turned
    // like the chassis and without spin.
    if (headBody) {
        headBody->position = chassis->position + chassis->orientation * neutral;
        SetBodyOrientationAndSpin(*headBody, chassis->orientation, {});
    }
    head.Load(headBody, headFile, neutral);
    head.Settle(*chassis);
    if (owner) owner->vehicle->graphics->SetupMirrorPlane({});
}

AdvancedVehicleModelBase::HeadPose HighDetailVehicle::GetDriverHeadPose() const {
    if (!chassis) return {};
    // True keeps the pose within the limits of the head file.
    const HeadModel::Pose pose = head.GetPose(*chassis, true);
    return {Vec3(pose.offset), Vec3(pose.angles)};
}

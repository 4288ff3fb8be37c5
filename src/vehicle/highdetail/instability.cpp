// When the physics of the car gives way: joints that were pulled apart are closed, and a motion that can no
// longer be computed goes back to the last good step.
#include "foundation/tracelog.h"
#include "vehicle/highdetail/highdetailvehicle.h"

// The bars leave an upright two ways to hang; a hard hit can turn it into the wrong one.
void HighDetailVehicle::GuardUprights() {
    for (HighDetailWheel& wheel : wheels) {
        if (!wheel.suspensionBody || wheel.detached) continue;
        pmModelBody& upright = *wheel.suspensionBody;
        const Vec3d axis = upright.orientation.Column(0);
        const double steered = wheel.wheelIndex < 2 ? steeringGear.askedAngle : 0;
        const Vec3d straight = chassis->orientation * Vec3d(std::cos(steered), 0, -std::sin(steered));
        const std::optional<Vec3d> anchor = FindPulledApartJoint(wheel);
        if (Dot(axis, straight) >= 0.5 && std::fabs(Dot(axis, chassis->orientation.Column(1))) <= 0.7 &&
            !anchor)
            continue;
        const Vec3d place = chassis->orientation * wheel.uprightPosition;
        upright.position = chassis->position + place;
        wheel.AlignUpright(*chassis);
        if (anchor) {
            constexpr double fastest = 400;  // rad/s
            wheel.spinRate = std::clamp(wheel.spinRate, -fastest, fastest);
            upright.velocity = chassis->velocity + Cross(chassis->angularVelocity, place);
            wheel.wheelBody->position = upright.position + upright.orientation * *anchor;
        }
        UpdateWheelBodies();
        if (!UsesSlipCurves()) wheel.ResetRing();
        StopMotion();
        RequestGear(0, GearReason::automatic);
    }
}

// The place on the upright from which a wheel has been pulled away; none when all is well.
std::optional<Vec3d> HighDetailVehicle::FindPulledApartJoint(const HighDetailWheel& wheel) const {
    const pmModelJoint* const joint = wheel.wheelJoint;
    if (!joint) return {};
    const bool wheelIsPositive = joint->positiveBody == wheel.wheelBody;
    const pmModelJointLink& onWheel = wheelIsPositive ? *joint->positiveLink : *joint->negativeLink;
    const pmModelJointLink& onUpright = wheelIsPositive ? *joint->negativeLink : *joint->positiveLink;
    const pmModelBody& upright = *wheel.suspensionBody;
    const Vec3d gap =
        upright.position + upright.orientation * onUpright.localOffset - wheel.wheelBody->position;
    if (onWheel.localOffset.LengthSquared() >= 1e-8 || gap.LengthSquared() <= 1e-4) return {};
    return onUpright.localOffset;
}

template <class Function>
void HighDetailVehicle::ForEachConditionValue(Function function) {
    for (double* value : {&tank.fuel, &condition.oilTemperature, &condition.waterTemperature})
        function(*value);
    for (HighDetailWheel& wheel : wheels) {
        for (double& zone : wheel.treadTemperature) function(zone);
        for (double* value :
             {&wheel.carcassTemperature, &wheel.tirePressure, &wheel.tireWear, &wheel.brakeTemperature,
              &wheel.discThickness, &wheel.tireLoad, &wheel.gripUsed, &wheel.pickup})
            function(*value);
    }
}

bool HighDetailVehicle::IsStateFinite() {
    double sum = engine.speed + drivetrain.speed;
    for (const HighDetailWheel& wheel : wheels) sum += wheel.spinRate + wheel.spinAngle;
    ForEachConditionValue([&](double value) { sum += value * value; });
    for (const pmModelBody& body : model.bodies)
        sum += body.position.LengthSquared() + body.velocity.LengthSquared() +
               body.angularVelocity.LengthSquared() + body.orientation.Column(0).x;
    return std::isfinite(sum);
}

void HighDetailVehicle::KeepGoodState() {
    goodCondition.clear();
    ForEachConditionValue([&](double value) { goodCondition.push_back(value); });
    for (size_t i = 0; i < model.bodies.size(); ++i) {
        const pmModelBody& body = model.bodies[i];
        goodBodies[i] = {body.position, body.orientation};
    }
}

// Puts the car back into the pose of the last good step, but at rest: the cause of the failure may still be
// there.
void HighDetailVehicle::ReturnToLastGoodState() {
    if (!badStateReported) TRACE(1, "The car's motion could not be computed; it is stopped where it was");
    badStateReported = true;
    for (size_t i = 0; i < model.bodies.size(); ++i) {
        pmModelBody& body = model.bodies[i];
        body.position = goodBodies[i].position;
        body.SetOrientationAndSpin(goodBodies[i].orientation, {});
        body.force = body.torque = {};
    }
    ForEachConditionValue([good = goodCondition.begin()](double& value) mutable { value = *good++; });
    engine.speed = drivetrain.speed = engine.idleLow;
    drivetrain.wheelTorque = drivetrain.meshTorque = 0;
    for (HighDetailWheel& wheel : wheels) {
        wheel.spinAngle = 0;
        wheel.anchorTime = HighDetailWheel::noAnchor;
    }
    StopMotion();
    UpdateWheelBodies();
    if (!UsesSlipCurves())
        for (HighDetailWheel& wheel : wheels) wheel.RestoreRing();
    RequestGear(0, GearReason::automatic);
}

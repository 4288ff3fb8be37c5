// A car without a physics model whose state has become NaN, infinite or absurdly fast is stopped at its last
// sound place.
#include "vehicle/simplified/instability.h"

#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/vehicleslot.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehiclecollision.h"

bool IsStateSound(const Vehicle& car) {
    constexpr float absurd = 1000;  // m/s and rad/s
    float sum = car.engineSpeed + car.angles.Length() + car.position.Length();
    for (const VehicleWheelState& wheel : car.wheels)
        sum += wheel.spinSpeed + wheel.rollingRadius + wheel.share;
    return std::isfinite(sum) && car.GetSpeed() < absurd && car.angularVelocity.Length() < absurd;
}

// `before` is the pose before the step. Without a finite place in it, the car goes to where it was last put.
void RestoreSoundState(Vehicle& car, const Vehicle::Pose& before) {
    TRACE(1, "Vehicle %d lost its state and was stopped", car.slot->index);
    car.throttle = car.steering = car.brake = 0;
    car.acceleration = car.localAcceleration = car.passForce = car.passTorque = {};
    car.engineSpeed = car.engineSpeed == 0 ? 0 : car.idleSpeed;
    for (SimplifiedAxles::Axle* axle : {&car.frontAxle, &car.rearAxle})
        axle->heights.fill(axle->clearance = axle->unloadedHeight);
    for (VehicleWheelState& wheel : car.wheels) {
        wheel.rollingRadius = wheel.tyreRadius;
        wheel.wheelPosition.y = wheel.restHeight;
        wheel.spinAngle = wheel.load = wheel.slipSpeed = wheel.saturation = wheel.brakeTorque = 0;
        wheel.peakForce = wheel.lateralForce = 0;
        wheel.groundNormal = wheel.contactPoint = wheel.velocity = {};
    }
    car.StopMotion();
    const Vec3 place = before.position.IsFinite() ? before.position : car.lastPlacedPosition;
    const Vec3 angles(0, std::isfinite(before.angles.y) ? before.angles.y : 0, 0);
    car.SetReferencePose(angles, place - car.GetPositionForReference(angles, {}), true);
}

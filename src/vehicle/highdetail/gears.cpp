// Changes of gear.
#include "game/vehicleslot.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicle/vehiclegeometry.h"
#include "vehicledata/definition/vehicledefinition.h"

constexpr int reverse = CarGearbox::reverse, neutral = CarGearbox::neutral;

void HighDetailVehicle::RequestGear(int gear, int reason) {
    gear = gearbox.FindAllowed(gear, reason);
    if (gear == gearbox.target) return;

    int direction = gear == reverse ? 1 : gear == neutral ? 0 : gear > gearbox.gear ? 1 : -1;
    double elapsed = 0;
    if (reason == GearReason::direct && gearbox.gear == neutral && gear > 0) {
        // The lever comes through neutral: the time there counts.
        if (-gearbox.GetRatio(gear) * MeanDrivenSpin() > engine.speed) direction = -1;
        elapsed = std::max(0.0, simTime - gearbox.lastRequest.time);
    }
    gearbox.shiftDirection = direction;
    gearbox.target = gear;
    gearbox.gear = neutral;
    const bool up = direction > 0;
    gearbox.shiftTimer = std::max(0.0, (up ? gearbox.upshiftDelay : gearbox.downshiftDelay) - elapsed);
    if (owner) owner->vehicle->PostShiftSound(up);
    const int code = reason == GearReason::sequential ? (up ? ShiftCode::manualUp : ShiftCode::manualDown)
                     : reason == GearReason::automatic
                         ? (up ? ShiftCode::automaticUp : ShiftCode::automaticDown)
                         : reason;
    gearbox.lastRequest = {gear, code, simTime};
}

void HighDetailVehicle::SetVelocity(const Vec3d& velocity, const Vec3d& angularVelocity) {
    if (!chassis) return;
    for (pmModelBody& body : model.bodies) {
        body.velocity = velocity + Cross(angularVelocity, body.position - chassis->position);
        body.SetAngularVelocity(angularVelocity);
    }
    const double speed = -Dot(velocity, chassis->orientation.Column(2));
    for (HighDetailWheel& wheel : wheels) wheel.spinRate = wheel.saved.spinRate = -speed / wheel.tireRadius;

    // The lowest gear that leaves room to rev, more of it at low speed.
    const double spin = MeanDrivenSpin();
    const double share = std::clamp(0.45 + 0.01 * std::fabs(speed), 0.0, 0.85);
    int gear = gearbox.forwardGears;
    while (gear > 1 && -gearbox.GetRatio(gear - 1) * spin < share * engine.revLimit) --gear;
    engine.speed = -gearbox.GetRatio(gear) * spin;
    if (engine.speed >= engine.idleLow) {
        RequestGear(gear, GearReason::automatic);
    } else {
        RequestGear(neutral, GearReason::automatic);
        engine.speed = engine.idleLow;
    }
    drivetrain.speed = savedEngineSpeed = savedDrivelineSpeed = engine.speed;
    StartEngine(true);
    SetHoldState(0);
    for (int i = 0; i < 2; ++i)
        if (HighDetailWheel& wheel = At(i); wheel.suspensionBody && !wheel.detached)
            wheel.AlignUpright(*chassis);
    UpdateWheelBodies();
    for (HighDetailWheel& wheel : wheels) wheel.ResetRing();
}

bool HighDetailVehicle::AreDrivenWheelsAbove(double value) const {
    const auto above = [&](int i) { return value < At(i).gripUsed; };
    const bool front = above(0) && above(1), rear = above(2) && above(3);
    return drivetrain.layout == VehicleDefinition::rearDrive    ? rear
           : drivetrain.layout == VehicleDefinition::frontDrive ? front
                                                                : front && rear;
}

void HighDetailVehicle::ContinueGearChange(int shiftLevel, bool clutchAid, int flags) {
    const double matching =
        -gearbox.GetRatio(gearbox.target) * MeanDrivenSpin();  // engine speed in the new gear
    const bool down = gearbox.shiftDirection < 0;
    gearbox.shiftTimer -= stepLength;
    if (gearbox.shiftTimer <= 0) gearbox.gear = gearbox.target;
    if (NearlyEqual(engine.speed, matching)) {
        gearbox.gear = gearbox.target;
        gearbox.shiftDirection = 0;
        return;
    }
    const double clutchTime =
        down ? gearbox.downshiftClutchTime : gearbox.upshiftClutchTime;  // below 0, as the timer then is
    if (gearbox.semiAutomatic || clutchAid) {
        constexpr int liftFlag = 1, blipFlag = 2;
        if (down && (gearbox.semiAutomatic || flags & blipFlag) && engine.speed < matching)
            throttle = std::max(throttle, gearbox.blipThrottle);
        if (!down && (gearbox.semiAutomatic || flags & liftFlag) && engine.speed > matching)
            throttle = std::min(throttle, gearbox.liftThrottle);
    }
    if (gearbox.shiftTimer < 0) {
        const bool over = gearbox.shiftTimer <= clutchTime;
        if (over && (!gearbox.semiAutomatic || NearlyEqual(drivetrain.speed, matching))) {
            gearbox.shiftDirection = 0;
        } else if (!over) {
            const double open = 1 - gearbox.shiftTimer / clutchTime;
            if (gearbox.semiAutomatic)
                clutchB = open;
            else if (clutchAid)
                clutchA = std::max(clutchA, open);
        }
    }
    if (gearbox.shiftDirection < 0 && gearbox.gear > 0 && brake > 0 && tank.fuel > 0 &&
        engine.speed > engine.revLimit / 2 && owner)
        owner->vehicle->OnDownshift(shiftLevel);
}

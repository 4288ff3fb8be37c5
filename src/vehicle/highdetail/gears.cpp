// Gear changes, the limiters, the idle speed and the engine's start: what happens between the driver's pedals
// and the drivetrain.
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "sound/vehicle/soundslots.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicle/vehiclegeometry.h"
#include "vehicledata/definition/vehicledefinition.h"

namespace {

constexpr int reverse = -1, neutral = 0;
constexpr double stallShare = 128;  // the engine has stalled below this part of its idle speed

}  // namespace

void HighDetailVehicle::RequestGear(int gear, int reason) {
    if (gear == reverse && !reverseAllowed)
        gear = neutralAllowed ? neutral : 1;
    else if (gear == neutral && !neutralAllowed)
        gear = reverseAllowed && currentGear > 0 ? reverse : 1;
    if (gear == targetGear) return;

    int direction = gear == reverse ? 1 : gear == neutral ? 0 : gear > currentGear ? 1 : -1;
    double elapsed = 0;
    if (reason == GearReason::direct && currentGear == neutral && gear > 0) {
        // The lever comes through neutral: the time there counts.
        if (-GearRatioOf(gear) * MeanDrivenSpin() > engineSpeed) direction = -1;
        elapsed = std::max(0.0, simTime - lastGearRequest.time);
    }
    shiftDirection = direction;
    targetGear = gear;
    currentGear = neutral;
    const bool up = direction > 0;
    shiftTimer = std::max(0.0, (up ? upshiftDelay : downshiftDelay) - elapsed);
    if (owner) owner->vehicle->PostShiftSound(up);
    const int code = reason == GearReason::sequential ? (up ? ShiftCode::manualUp : ShiftCode::manualDown)
                     : reason == GearReason::automatic
                         ? (up ? ShiftCode::automaticUp : ShiftCode::automaticDown)
                         : reason;
    lastGearRequest = {gear, code, simTime};
}

void HighDetailVehicle::SetVelocity(const Vec3d& velocity) {
    if (!chassis) return;
    for (pmModelBody& body : model.bodies) {
        body.velocity = velocity;
        body.SetAngularVelocity({});
    }
    const double speed = -Dot(velocity, chassis->orientation.Column(2));
    for (HighDetailWheel& wheel : wheels) wheel.spinRate = wheel.saved.spinRate = -speed / wheel.tireRadius;

    // The lowest gear that leaves room to rev, more of it at low speed.
    const double spin = MeanDrivenSpin();
    const double share = std::clamp(0.45 + 0.01 * std::fabs(speed), 0.0, 0.85);
    int gear = forwardGears;
    while (gear > 1 && -GearRatioOf(gear - 1) * spin < share * revLimit) --gear;
    engineSpeed = -GearRatioOf(gear) * spin;
    if (engineSpeed >= idleLow) {
        RequestGear(gear, GearReason::automatic);
    } else {
        RequestGear(neutral, GearReason::automatic);
        engineSpeed = idleLow;
    }
    drivelineSpeed = savedEngineSpeed = savedDrivelineSpeed = engineSpeed;
    StartEngine(true);
    SetHoldState(0);
    for (int i = 0; i < 2; ++i)
        if (HighDetailWheel& wheel = At(i); wheel.suspensionBody && !wheel.detached) AlignUpright(wheel);
    UpdateWheelBodies();
    for (HighDetailWheel& wheel : wheels) ResetRingTire(wheel);
}

bool HighDetailVehicle::AreDrivenWheelsAbove(double value) const {
    const auto above = [&](int i) { return value < At(i).gripUsed; };
    const bool front = above(0) && above(1), rear = above(2) && above(3);
    return driveLayout == VehicleDefinition::rearDrive    ? rear
           : driveLayout == VehicleDefinition::frontDrive ? front
                                                          : front && rear;
}

// --- every step -----------------------------------------------------------------------------------

void HighDetailVehicle::ManageEngineAndGearbox(int shiftLevel, int clutchAid, int flags) {
    clutchB = 0;
    if (shiftDirection != 0) ContinueGearChange(shiftLevel, clutchAid != 0, flags);
    const double boost = boostLevel * boostRevStep;
    if (engineSpeed > limiterLow + boost || speedLimiterOn) LimitThrottle(boost);
    if (engineSpeed < idleHigh && !engineConditions) HoldIdle();
    if (engineSpeed <= idleLow / stallShare && starterTime <= 0 && CanStartEngine())
        StartStalledEngine(shiftLevel);
    if (starterTime > 0) TurnStarter();
    FeedEngine();
    if (clutchEngineSpeeds[1] > 0) {  // a clutch that the engine's speed closes
        const auto [low, high] = clutchEngineSpeeds;
        clutchA = 0;
        clutchB = high > low ? std::clamp((high - engineSpeed) / (high - low), 0.0, 1.0) : engineSpeed <= low;
    }
}

void HighDetailVehicle::ContinueGearChange(int shiftLevel, bool clutchAid, int flags) {
    const double matching = -GearRatioOf(targetGear) * MeanDrivenSpin();  // engine speed in the new gear
    const bool down = shiftDirection < 0;
    shiftTimer -= stepLength;
    if (shiftTimer <= 0) currentGear = targetGear;
    if (NearlyEqual(engineSpeed, matching)) {
        currentGear = targetGear;
        shiftDirection = 0;
        return;
    }
    const double clutchTime =
        down ? downshiftClutchTime : upshiftClutchTime;  // below 0, as the timer then is
    if (semiAutomatic || clutchAid) {
        constexpr int liftFlag = 1, blipFlag = 2;
        if (down && (semiAutomatic || flags & blipFlag) && engineSpeed < matching)
            throttle = std::max(throttle, blipThrottle);
        if (!down && (semiAutomatic || flags & liftFlag) && engineSpeed > matching)
            throttle = std::min(throttle, liftThrottle);
    }
    if (shiftTimer < 0) {
        const bool over = shiftTimer <= clutchTime;
        if (over && (!semiAutomatic || NearlyEqual(drivelineSpeed, matching))) {
            shiftDirection = 0;
        } else if (!over) {
            const double open = 1 - shiftTimer / clutchTime;
            if (semiAutomatic)
                clutchB = open;
            else if (clutchAid)
                clutchA = std::max(clutchA, open);
        }
    }
    if (shiftDirection < 0 && currentGear > 0 && brake > 0 && fuel > 0 && engineSpeed > revLimit / 2 && owner)
        owner->vehicle->OnDownshift(shiftLevel);
}

void HighDetailVehicle::LimitThrottle(double boost) {
    const double before = throttle;
    if (engineSpeed > limiterLow + boost)
        throttle = std::min(throttle, std::max(0.0, (limiterHigh + boost - engineSpeed) /
                                                        std::max(1e-9, limiterHigh - limiterLow)));
    if (speedLimiterOn && currentGear != neutral) {
        constexpr double foresight = 0.04;  // s
        const Vec3d next = chassis->velocity + chassis->force * (chassis->inverseMass * foresight);
        const double speed = std::max(chassis->velocity.Length(), next.Length());
        const double band = speedLimiterFitted ? 0.85 : 1.7;  // m/s
        throttle = std::min(throttle, std::max(0.0, (double(steward->rules.pitSpeedLimit) - speed) / band));
    }
    if (speedLimiterOn && !limiterReminderShown) RemindOfSpeedLimiter();
    throttleCut = std::max(throttleCut, (before - throttle) * 0.166);
}

void HighDetailVehicle::RemindOfSpeedLimiter() {
    if (!owner || owner->pitState->inPitLane) return;
    if (specialControl) {
        ToggleSpeedLimiter();
        return;
    }
    limiterReminderShown = true;
    const std::string control = GetControlDescription(CC_SpeedLimiter);
    PostAddMessageEvent(
        control.empty() || control == "-EMPTY-"
            ? TranslateText("Your speed limiter is on but you haven't assigned a control to turn it off")
            : TranslateText("Turn off speed limiter:") + " " + control);
}

void HighDetailVehicle::HoldIdle() {
    const double wanted =
        engineSpeed <= idleLow ? idleThrottle : (idleHigh - engineSpeed) * inverseIdleSpan * idleThrottle;
    throttle = std::max(throttle, wanted);
}

void HighDetailVehicle::StartStalledEngine(int shiftLevel) {
    constexpr double patience = -3;  // s
    const char* const message = "Select neutral or disengage clutch to start engine";
    if (shiftLevel >= 2) RequestGear(neutral, GearReason::automatic);
    if (currentGear == neutral || clutchA == 1) return StartEngine(false);
    const double before = starterTime;
    starterTime -= stepLength;
    if (starterTime < patience && before >= patience) PostAddMessageEvent(TranslateText(message));
}

void HighDetailVehicle::TurnStarter() {
    const double before = starterTime;
    starterTime -= stepLength;
    if (before > starterThreshold && starterTime <= starterThreshold && engineSpeed < idleLow / stallShare)
        PostVehicleSound(SoundSlot::engineStarting);
    if (starterTime > 0) return;
    starterTime = 0;
    if (currentGear != neutral && clutchA != 1) return;
    PostRemoveMessageEvent(TranslateText("Select neutral or disengage clutch to start engine"));
    if (engineSpeed >= idleHigh) return;
    engineSpeed = std::min(engineSpeed + stepLength * idleHigh * 9, idleHigh);
    if (engineSpeed < idleHigh) starterTime = DBL_MIN;  // on in the next step
}

// Changes of gear: what the driver asks for, the automatic shifting, and the change itself.
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "input/controller.h"
#include "racecontrol/field.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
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
        if (-gearbox.GetRatio(gear) * MeanDrivenSpin() > engine.speed) direction = -1;
        // The lever has come through neutral, and the time that it was there counts towards the change.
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

    const double spin = MeanDrivenSpin();
    const double share = std::clamp(0.45 + 0.01 * std::fabs(speed), 0.0, 0.85);
    // The lowest gear that leaves the engine room to rev: more room at low speed.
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
    SetHoldState(notHeld);
    for (int i = 0; i < 2; ++i) {
        HighDetailWheel& wheel = At(i);
        if (!wheel.suspensionBody || wheel.detached) continue;
        wheel.AlignUpright(*chassis);
        // The wheel moves with its upright. Left where it was, it would count as pulled off.
        if (const std::optional<Vec3d> anchor = FindPulledApartJoint(wheel))
            wheel.wheelBody->position =
                wheel.suspensionBody->position + wheel.suspensionBody->orientation * *anchor;
    }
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
        down ? gearbox.downshiftClutchTime : gearbox.upshiftClutchTime;  // negative, as the timer is by then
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
                gearboxClutch = open;
            else if (clutchAid)
                driverClutch = std::max(driverClutch, open);
        }
    }
    if (gearbox.shiftDirection < 0 && gearbox.gear > 0 && brake > 0 && tank.fuel > 0 &&
        engine.speed > engine.revLimit / 2 && owner)
        owner->vehicle->OnDownshift(shiftLevel);
}

// --- lever, buttons and automatic shifting --------------------------------------------------------

// Drops a hasty second press, and a request for what the automatic shifting does itself.
void HighDetailVehicle::DropForbiddenShifts(StepInput& input) const {
    if (input.shift != nextGear && input.shift != lowerGear) return;
    const bool up = input.shift == nextGear;
    const double since = simTime - gearbox.lastRequest.time;
    const int repeat = playerFile->repeatShifts;
    const int byHand = up ? ShiftCode::manualUp : ShiftCode::manualDown;
    const int byAid = up ? ShiftCode::automaticUp : ShiftCode::automaticDown;
    const bool hasty =
        gearbox.lastRequest.code == byHand && repeat >= 1 && repeat <= 4 && since < (repeat + 1) * 0.05;
    const bool pending = repeat == 5 && gearbox.shiftDirection != 0;
    // Right after an automatic change, a request for the same change came too late and is dropped. One for
    // reverse is not, since the automatic shifting never selects that.
    const bool justShifted = gearbox.lastRequest.code == byAid && (up || gearbox.gear != 0) &&
                             since < double(playerFile->autoShiftOverrideTime);
    const int automatic = input.aids[aidShiftMode];
    // In a box without neutral the automatic shifting does not go below first either.
    const int lowest = gearbox.neutralAllowed ? 0 : 1;
    const bool itsOwn = !gearbox.manualOverride && (up ? automatic & upshifts && gearbox.gear >= 0
                                                       : automatic & downshifts && gearbox.gear > lowest);
    if (hasty || pending || justShifted || itsOwn) input.shift = 0;
}

// A lever tells at all times where it stands. While the car changes gears by itself only a move into another
// gear counts, or out of reverse: else the lever would take back every change at once. When the driver
// changes gears himself, a lever that rests in neutral, or is not plugged in, leaves the gears to the shift
// buttons.
bool HighDetailVehicle::ObeysLever(const StepInput& input, int gear) const {
    const int level = input.aids[aidShiftMode], lever = input.controls.gear;
    if (level == 0 && launch.state == launchOff) return lever != 0 || lever != lastInput.gear;
    // Automatic downshifts leave the car in neutral where it stops, but do not take it out again.
    if (level == downshifts && gear == 0 && lever > 0 && throttle >= 0.2) return true;
    // With automatic upshifts alone the driver has to select neutral where the car stops, or the engine would
    // stall.
    if (level == upshifts && lever == 0 && gear > 0 && throttle < 0.2 && engine.speed < engine.idleHigh)
        return true;
    return lever != lastInput.gear && (lever != 0 || gear < 0);
}

// False when the driver has asked for no gear, neither with the lever nor with a button.
bool HighDetailVehicle::ShiftByHand(const StepInput& input) {
    const VehicleControls& controls = input.controls;
    // A button that is held shifts once, even if it was first pressed too early to count. Two buttons that
    // were pressed together for neutral never come up at the same moment: the one that is still down is no
    // new press.
    const bool shifts = input.pressedShift != lastInput.shift && lastInput.shift != toNeutral &&
                        (input.shift == nextGear || input.shift == lowerGear);
    const bool neutral = controls.neutral && !lastInput.neutral;
    lastInput.shift = input.pressedShift;
    lastInput.neutral = controls.neutral;
    const int gear = gearbox.gear == 0 && gearbox.shiftDirection != 0 ? gearbox.target : gearbox.gear;
    constexpr int none = -2;
    const bool obeysLever = ObeysLever(input, gear);
    lastInput.gear = controls.gear;
    if (controls.gear > none && controls.gear != gear && obeysLever) {
        const int wanted = std::min(controls.gear, gearbox.forwardGears);
        if (wanted != 0 || gearbox.neutralAllowed) RequestGear(wanted, GearReason::direct);
        return true;
    }
    if (shifts) {
        const int stop = controller->stopSequentialIfNeutral;  // 1: not down from first, 2: not up from -1
        const bool stopped =
            controller->IsNeutralConfigured() && ((input.shift == lowerGear && gear == 1 && stop & 1) ||
                                                  (input.shift == nextGear && gear == -1 && stop & 2));
        const int wanted = std::clamp(gear + input.shift, -1, gearbox.forwardGears);
        if (!stopped && wanted != gear) RequestGear(wanted, GearReason::sequential);
        return true;
    }
    if (neutral && gearbox.neutralAllowed) RequestGear(0, GearReason::direct);
    return neutral;
}

// The brake does not mean reverse while the driver waits with it: for his crew, on the grid until the start,
// or at the light of a closed pit exit.
bool HighDetailVehicle::WaitsWithBrake() const {
    if (holdState == heldByCrew) return true;
    if (owner && steward && owner->pitState->inPitLane && steward->GetClosedPitExit()) {
        constexpr float queue = 40;  // m
        if (std::fabs(field::ShorterWay(steward->lights.pitExitDistance -
                                        owner->vehicle->GetTrackDistance())) < queue)
            return true;
    }
    if (!owner || !game->IsRaceSession() || game->GetSessionPhase() >= SessionPhase::green) return false;
    constexpr float gridReach = 5;  // m
    return (owner->vehicle->GetReferencePosition() - owner->GetGridLocation().position).Length() < gridReach;
}

void HighDetailVehicle::ShiftAutomatically(const StepInput& input) {
    const int level = input.aids[aidShiftMode];
    if (level == 0 || gearbox.shiftDirection != 0) return;
    const bool byHand =
        gearbox.lastRequest.code == ShiftCode::manualUp || gearbox.lastRequest.code == ShiftCode::manualDown;
    if (byHand && simTime - gearbox.lastRequest.time < double(playerFile->manualShiftOverrideTime)) return;
    const bool mayReverse = controller->autoReverse && level == (upshifts | downshifts);
    const double speed = chassis->velocity.Length();

    // Braking for long enough changes the direction: in a car at rest the brake pedal selects reverse, and in
    // reverse the throttle pedal, which brakes there, selects neutral.
    const bool standsReady = gearbox.gear == 0 || (gearbox.gear == 1 && !gearbox.neutralAllowed);
    const bool asksReverse = standsReady && mayReverse && brake > 0.1 && speed < 1 && !WaitsWithBrake();
    reverseHold = asksReverse || input.pedalsSwapped ? reverseHold + brake * stepLength : 0;
    if (gearbox.gear < 0) {
        if (reverseHold < 1) return;
        reverseHold = 0;
        return RequestGear(0, GearReason::automatic);
    }
    if (reverseHold >= 1) {
        reverseHold = 0;
        return RequestGear(-1, GearReason::automatic);
    }
    if (gearbox.gear == 0) {
        if (throttle >= 0.2 && engine.speed > engine.idleHigh && level != downshifts) {
            int gear = 1;  // or a higher one, for a car that rolls too fast for it
            while (gear < gearbox.forwardGears &&
                   -gearbox.GetRatio(gear) * MeanDrivenSpin() > gearbox.upshiftSpeed)
                ++gear;
            RequestGear(gear, GearReason::automatic);
        }
        return;
    }
    const bool turnTogether = std::fabs(engine.speed - drivetrain.speed) < 1;
    if (level & upshifts && engine.speed > gearbox.upshiftSpeed && gearbox.gear < gearbox.forwardGears &&
        launch.state != launchArmed && turnTogether && AreDrivenWheelsAbove(aidTuning.autoUpshiftGrip)) {
        RequestGear(gearbox.gear + 1, GearReason::automatic);
    } else if (level & downshifts) {
        if (gearbox.gear == 1) {
            if (throttle < 0.2 && engine.speed < engine.idleHigh) RequestGear(0, GearReason::automatic);
        } else if (engine.speed < gearbox.downshiftSpeeds[size_t(gearbox.gear)] &&
                   AreDrivenWheelsAbove(aidTuning.autoDownshiftGrip)) {
            RequestGear(gearbox.gear - 1, GearReason::automatic);
        }
    }
}

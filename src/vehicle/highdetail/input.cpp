// From the player's controls to what the car obeys: the driver aids, the gear lever, the steering bars, the
// pedals and the brake of each wheel. Aids that follow the track are in path.cpp.
#include "ai/path/aidatabase.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "input/controller.h"
#include "input/hwinput.h"
#include "racecontrol/field.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "sound/vehicle/soundslots.h"
#include "vehicle/highdetail/debugdisplays.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicledata/definition/vehicledefinition.h"

namespace {

constexpr int upshifts = 1, downshifts = 2;  // of the automatic shifting's level
constexpr int nextGear = 1, lowerGear = -1, toNeutral = 2;

// From 0 to 1, level at both ends.
double Smooth(double x) { return (3 - 2 * x) * x * x; }

void ReadShiftButtons(StepInput& input) {
    VehicleControls& controls = input.controls;
    if (controls.shiftUp != controls.shiftDown) {
        input.shift = controls.shiftUp ? nextGear : lowerGear;
    } else if (controls.shiftUp && controller->alternateNeutralActivation) {
        input.shift = toNeutral;
        controls.neutral = true;
    }
    input.pressedShift = input.shift;
}

// Opened by the button, closed by the pedals.
void MoveFlap(CarAerodynamics::Wing& wing, bool button, bool allowed, const VehicleControls& pedals,
              double step) {
    const bool pressed = button && !wing.flapButton;
    wing.flapButton = button;
    if (controller->holdFlapButton)
        wing.flapRequested = button && (pressed || wing.flapRequested);
    else if (pressed)
        wing.flapRequested = !wing.flapRequested;
    if (!allowed || double(pedals.throttle) < wing.flapMinThrottle ||
        double(pedals.brake) > wing.flapMaxBrake)
        wing.flapRequested = false;
    wing.flap = wing.flapRequested ? std::min(1.0, wing.flap + wing.flapOpenRate * step)
                                   : std::max(0.0, wing.flap - wing.flapCloseRate * step);
}

// The game drives: everything that helps is on.
void TakeFullAids(StepInput& input) {
    input.aids[aidThrottleControl] = 3;
    input.aids[aidAntilockBrakes] = 2;
    input.aids[aidStabilityControl] = 2;
    input.aids[aidShiftMode] = upshifts | downshifts;
    input.aids[aidAutoClutch] = 1;
    input.aids[aidSteeringHelp] = 3;
    input.aids[aidBrakeHelp] = 2;
    input.aids[aidSpinRecovery] = 2;
    input.flags = 3;
}

}  // namespace

void HighDetailVehicle::ApplyDriverInput() {
    StepInput input;
    input.controls = otherControls ? *otherControls : hwInput->ReadControlsAtTime(simTime, float(stepLength));
    input.aids = aids;
    input.flags = aidMode;
    RecordInput(input.controls);
    ReadShiftButtons(input);

    const VehicleControls& controls = input.controls;
    const bool mayOpenRear = owner && dynMan && dynMan->GetRearFlapState(*owner) == 2;
    MoveFlap(aero.frontWing, controls.frontFlap, true, controls, stepLength);
    MoveFlap(aero.rearWing, controls.rearFlap, mayOpenRear, controls, stepLength);
    if (controls.temporaryBoost)
        engine.ApplyMaxBoost();
    else
        engine.ApplySelectedBoost();

    DriveInPits(input);
    if (specialControl)
        DriveByItself(input);
    else
        SwapPedalsInReverse(input);
    steering = unfilteredSteering = double(input.controls.steering);
    throttle = unfilteredThrottle = double(input.controls.throttle);
    brake = unfilteredBrake = double(input.controls.brake);
    clutchA = unfilteredClutch = double(input.controls.clutch);
    const double previousClutch = lastInput.clutch;

    DropForbiddenShifts(input);
    if (const double drag = engine.brakingMap * engine.speed; drag > 0)
        throttle = (drag + throttle) / (drag + 1);
    UpdateLaunchState(input);
    ScaleSteering(input);
    if (input.aids[aidBrakeHelp] > 0)
        for (HighDetailWheel& wheel : wheels)
            wheel.brakeTemperature = std::min(wheel.brakeTemperature, 1148.15);
    FollowPath(input);

    aidForce = aidTorque = {};
    if (owner) {
        aidForce = Vec3d(owner->vehicle->pushForce);
        aidTorque = Cross(Vec3d(owner->vehicle->pushPoint) - chassis->position, aidForce);
    }
    RecoverFromSpin(input);
    if (!ShiftByHand(input)) ShiftAutomatically(input);

    steeringGear.Steer(steering);
    ControlTraction(input);
    HoldLaunch();
    if (input.aids[aidAutoClutch] > 0) WorkClutch(input, previousClutch);
    if (holdState == 1) {
        if (gearbox.gear != 0 && launch.state != 1)
            holdState = 0;
        else
            brake = 1;
    } else if (holdState == 2) {
        clutchA = brake = 1;
    }
    ApplyBrakes(input);
    ManageEngineAndGearbox(input.aids[aidShiftMode], input.aids[aidAutoClutch], input.flags);
    lastInput.clutch = clutchA;
}

// The last four seconds, for the force-feedback graph.
void HighDetailVehicle::RecordInput(const VehicleControls& controls) {
    InputHistory* const history = inputHistory.load(std::memory_order_acquire);
    if (!history) return;
    const double torque = steeringGear.scale != 0 ? GetForceFeedbackTorque() / steeringGear.scale : 0;
    history->Add({controls, float(torque), hwInput->GetForceFeedbackValue()});
}

// In the pit lane the car may drive by itself, with full aids.
void HighDetailVehicle::DriveInPits(StepInput& input) {
    constexpr const char* message = "AUTOPIT ACTIVE";
    const bool inPitLane = owner && owner->pitState->inPitLane;
    // On a track without a path it would drive straight into a wall.
    const bool active = input.aids[aidAutopit] > 0 && inPitLane && aiDatabase->IsMainPathComplete();
    // Who switches the aid off in the lane drives on with the limiter, as long as he can switch that off too.
    const bool keepsLimiter = !active && inPitLane && pitLimiter.fitted;
    if (input.aids[aidAutopit] > 0 || (autopitActive && !keepsLimiter)) SetSpeedLimiter(active, false);
    if (active != autopitActive) {
        autopitActive = active;
        if (active)
            PostAddMessageEvent(TranslateText(message));
        else
            PostRemoveMessageEvent(TranslateText(message));
    }
    if (!active) return;
    input.inPits = true;
    input.wantsToLeave = input.controls.throttle > 0;
    input.controls.throttle = 1 - input.controls.brake;
    input.shift = 0;
    TakeFullAids(input);
}

void HighDetailVehicle::DriveByItself(StepInput& input) {
    input.controls = VehicleControls();
    input.controls.throttle = 1;
    input.shift = 0;
    TakeFullAids(input);
    AidPedals pedals;
    constexpr double sideways = 6, ahead = 50;  // m
    ForEachCarAhead(sideways, ahead, [&](double distance, double itsSpeed) {
        const double margin = 2 * (std::max(itsSpeed, 5.0) - GetForwardSpeed()) + distance / 4 - 2;
        pedals.KeepMargin(margin);
    });
    input.controls.throttle = float(pedals.gas);
    input.controls.brake = float(pedals.braking);
}

void HighDetailVehicle::SwapPedalsInReverse(StepInput& input) const {
    const bool applies = controller->autoReverse && input.aids[aidShiftMode] == (upshifts | downshifts);
    input.pedalsSwapped = applies && gearbox.gear < 0;
    if (input.pedalsSwapped) std::swap(input.controls.throttle, input.controls.brake);
}

// --- gear lever -----------------------------------------------------------------------------------

// A hasty second press, and what the automatic shifting does itself.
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
    // Below neutral the car does not shift by itself, so who asks for reverse repeats nothing.
    const bool justShifted = gearbox.lastRequest.code == byAid && (up || gearbox.gear != 0) &&
                             since < double(playerFile->autoShiftOverrideTime);
    const int automatic = input.aids[aidShiftMode];
    const bool itsOwn = !gearbox.manualOverride && (up ? automatic & upshifts && gearbox.gear >= 0
                                                       : automatic & downshifts && gearbox.gear > 0);
    if (hasty || pending || justShifted || itsOwn) input.shift = 0;
}

// A lever tells at all times where it stands. While the car changes gears by itself only a move into another
// gear counts, or out of reverse: else the lever would take back every change at once.
bool HighDetailVehicle::ObeysLever(const StepInput& input, int gear) const {
    const int level = input.aids[aidShiftMode], lever = input.controls.gear;
    if (level == 0 && launch.state == 0) return true;
    // Automatic downshifts leave the car in neutral where it stops, but do not take it out again.
    if (level == downshifts && gear == 0 && lever > 0 && throttle >= 0.2) return true;
    // Without them it is the driver who selects neutral there, or the engine would stall.
    if (level == upshifts && lever == 0 && throttle < 0.2 && engine.speed < engine.idleHigh) return true;
    return lever != lastInput.gear && (lever != 0 || gear < 0);
}

// False when the driver has not touched the lever.
bool HighDetailVehicle::ShiftByHand(const StepInput& input) {
    const VehicleControls& controls = input.controls;
    // A button that is held shifts once, also when its first moment came too early. Two that went down for
    // neutral never come up at the same moment: the last one is no new press.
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
        const int stop = controller->stopSequentialIfNeutral;  // 1 from first, 2 from reverse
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

// Who brakes for his crew, on the grid until the start, or at the light of a closed pit exit, does not mean
// to drive backwards.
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

    // Held long enough with the car at rest, the brake pedal goes on to drive backwards; the other one, which
    // brakes in reverse, goes back to neutral.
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
        launch.state != 1 && turnTogether && AreDrivenWheelsAbove(aidTuning.autoUpshiftGrip)) {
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

// --- launch control -------------------------------------------------------------------------------

void HighDetailVehicle::UpdateLaunchState(StepInput& input) {
    constexpr int armed = 1, launching = 2;
    const bool button = input.controls.launchControl;
    if (button && launch.efficiency == 0) {
        if (!lastInput.launchButton)
            PostAddMessageEvent(TranslateText("Launch control is not available on this vehicle"));
    } else if (button && launch.state == 0 && gearbox.gear == 0 && gearbox.shiftDirection == 0 &&
               holdState != heldByCrew && chassis->velocity.LengthSquared() < 4) {
        launch.state = armed;
        if (playerFile->holdBrakes) holdState = heldByBrakes;
        PostVehicleSound(SoundSlot::launchControlToggle);
    }
    if (launch.state == armed) {
        input.shift = 0;
        if (!button) {
            launch.state = launching;
            PostVehicleSound(SoundSlot::launchControlToggle);
        }
    } else if (launch.state == launching && throttle < 0.8) {
        launch.state = 0;
    }
    lastInput.launchButton = button;
    if (launch.state == 0) return;
    constexpr int shiftsUp = 4, tractionMask = 3;  // of the car's launch variables
    if (gearbox.gear == 0 || launch.variables & shiftsUp) {
        input.aids[aidShiftMode] |= upshifts;
        input.flags |= 1;
    }
    input.aids[aidThrottleControl] = uint8_t(launch.variables & tractionMask);
}

// The car moves off under launch control, with a clutch that still slips.
bool HighDetailVehicle::SlipsAtLaunch() const {
    return launch.state == 2 && gearbox.gear == 1 && engine.speed > drivetrain.speed;
}

void HighDetailVehicle::HoldLaunch() {
    if (launch.state != 1 && !SlipsAtLaunch()) return;
    const double room =
        launch.high > launch.low ? (launch.high - engine.speed) / (launch.high - launch.low) : 1;
    throttle = std::min(throttle, std::clamp(room, 0.0, 1.0));
    clutchA = 1;
    if (launch.state == 1 || engine.speed < engine.idleLow) return;
    double load = 0;
    for (const HighDetailWheel& wheel : wheels)
        if (drivetrain.IsDriven(size_t(wheel.wheelIndex))) load += wheel.gripLimit * wheel.tireRadius;
    const double carried =
        launch.efficiency * load / (gearbox.GetRatio(1) * std::max(drivetrain.clutchTorque, 1.0));
    clutchA = std::clamp(1 - carried, 0.0, 1.0);
}

// --- steering -------------------------------------------------------------------------------------

double HighDetailVehicle::GetForwardSpeed() const {
    return -Dot(chassis->velocity, chassis->orientation.Column(2));
}

// Of its motion to where it points, positive to the right.
double HighDetailVehicle::GetSlideAngle() const {
    return -std::atan2(Dot(chassis->velocity, chassis->orientation.Column(0)), GetForwardSpeed());
}

void HighDetailVehicle::ScaleSteering(StepInput& input) {
    const double speed = chassis->velocity.Length();
    const double endOfOverride = double(controller->steerRatioSpeed);  // full lock for the pits below it
    steeringGear.lock.current = steeringGear.lock.set;
    if (speed < endOfOverride)
        steeringGear.lock.current +=
            (steeringGear.lock.maximum - steeringGear.lock.set) * (1 - Smooth(speed / endOfOverride));
    steeringGear.lock.fraction = steeringGear.lock.current * steeringGear.lock.inverseMaximum;

    constexpr double fullySensitive = 64;  // m/s
    double& share = input.steeringShare;
    if (speedSensitiveSteering > 0)
        share -= speedSensitiveSteering * (speed < fullySensitive ? Smooth(speed / fullySensitive) : 1);
    if (input.aids[aidOppositeLock] > 0 && speed > 3 && GetForwardSpeed() > 0 &&
        steeringGear.lock.current > 0) {
        // A driver who steers to where the car slides may catch it.
        const double slide = GetSlideAngle(), wanted = std::fabs(slide) / steeringGear.lock.current;
        if (slide * steering > 0 && wanted > share) share = std::min(wanted, 1.0);
    }
    steering *= share;
}

// --- pedals ---------------------------------------------------------------------------------------

void HighDetailVehicle::ControlTraction(const StepInput& input) {
    throttleCut = 0;
    const int level = input.aids[aidThrottleControl];
    if (level == 0 || input.controls.tractionControlOff) return;
    double grip = 0;
    int count = 0;
    for (size_t i = 0; i < wheels.size(); ++i)
        if (drivetrain.IsDriven(i)) grip += wheels[i].gripUsed, ++count;
    const auto& [slope, base] = aidTuning.tractionControlGrip;
    const double held = std::clamp(slope * grip / count + base, 0.0, 1.0);
    throttleCut = throttle * aidTuning.tractionControlLevels[size_t(std::min(level, 3)) - 1] * (1 - held);
    throttle -= throttleCut;
}

// Opens it where the engine would stall, and lets it in smoothly when moving off.
void HighDetailVehicle::WorkClutch(const StepInput& input, double previous) {
    if (gearbox.gear == 0) {
        clutchA = 1;
        return;
    }
    if (engine.speed < engine.idleLow)
        clutchA = 1;
    else if (engine.speed < engine.idleHigh)
        clutchA =
            std::max({clutchA, 1 - throttle, (engine.idleHigh - engine.speed) * engine.inverseIdleSpan});

    const double wheelSide = -gearbox.GetRatio(gearbox.gear) * MeanDrivenSpin();
    const bool movesOff = gearbox.gear < 0 || (gearbox.gear == 1 && engine.speed > wheelSide);
    if (movesOff && previous > clutchA && engine.speed > drivetrain.speed) {
        const double rate =
            (engine.speed - engine.idleLow) / std::max(engine.limiterHigh - engine.idleLow, 1.0);
        clutchA = std::max(clutchA, previous - drivetrain.clutchEngageRate * std::max(rate, 0.0));
    }
    if (input.aids[aidShiftMode] > 0 && IsHeldForStart()) clutchA = 1;
}

// The car may rev but not creep while the lights are on.
bool HighDetailVehicle::IsHeldForStart() const {
    if (!game || !game->IsRaceSession() || !playerFile->holdClutchOnStart || !steward) return false;
    constexpr double reaction = 0.33;  // s
    constexpr int rollingStart = 2;
    const int phase = game->GetSessionPhase();
    return phase == SessionPhase::countdown ||
           (phase == SessionPhase::green && steward->startType != rollingStart &&
            simTime < steward->times.phaseStart + reaction);
}

void HighDetailVehicle::ApplyBrakes(const StepInput& input) {
    const double front = (1 - brakeSystem.rearBias) * brakeSystem.pressure * brake,
                 rear = brakeSystem.rearBias * brakeSystem.pressure * brake;
    std::array<double, 4> brakes{front, front, rear, rear};
    Stabilise(input, brakes);

    brakeSystem.frontHandbrake = double(input.controls.frontHandbrake);
    brakeSystem.rearHandbrake = double(input.controls.rearHandbrake);
    for (size_t i = 0; i < 4; ++i)
        brakes[i] += i < 2 ? brakeSystem.frontHandbrake * brakeSystem.frontHandbrakePressure
                           : brakeSystem.rearHandbrake * brakeSystem.rearHandbrakePressure;

    if (const int level = input.aids[aidAntilockBrakes]; level > 0) {
        const double strength = aidTuning.absLevels[size_t(std::min(level, 2)) - 1];
        const auto& [slope, base] = aidTuning.absGrip;
        // Below 0 the brakes would drive the car.
        const auto kept = [&](double grip) { return std::max(0.0, 1 - strength * (1 - grip)); };
        const double least = std::ranges::min_element(wheels, {}, &HighDetailWheel::gripUsed)->gripUsed;
        // One valve for all wheels goes by the one that slips most, and may add to the pedal's pressure.
        for (size_t i = 0; i < 4; ++i)
            if (!aidTuning.absOnFourWheels)
                brakes[i] *= kept(slope * least + base);
            else
                brakes[i] *= kept(std::clamp(slope * wheels[i].gripUsed + base, 0.0, 1.0));
    }

    for (size_t i = 0; i < 4; ++i) {
        const bool failed =
            owner && (owner->vehicle->brakeFailed[i & ~size_t(1)] || owner->vehicle->brakeFailed[i | 1]);
        HighDetailWheel& wheel = wheels[i];
        wheel.brakeLimit = (failed ? 0 : brakes[i]) * wheel.brakeTorqueFactor + wheel.frictionTorque;
    }
}

// Brakes one side when the car turns otherwise than it moves and is steered.
void HighDetailVehicle::Stabilise(const StepInput& input, std::array<double, 4>& brakes) {
    const int level = input.aids[aidStabilityControl];
    if (level == 0 || GetForwardSpeed() <= 3) return;
    const double threshold = level == 1 ? 0.08 : 0.04, gain = level == 1 ? 0.45 : 0.9,
                 limit = level == 1 ? 0.15 : 0.3;
    const double yawRate = Dot(chassis->angularVelocity, chassis->orientation.Column(1));  // to the right
    const double steered = -0.5 * steeringGear.lock.maximum * steering;
    const double error = GetSlideAngle() - steered - 0.1 * yawRate;
    const double excess = std::max(std::fabs(error) - threshold, 0.0);
    const double correction = std::copysign(std::min(excess * gain, limit), error);
    if (correction == 0) return;
    for (size_t i = 0; i < 4; ++i)
        brakes[i] = std::clamp(brakes[i] + (i % 2 == 0 ? -correction : correction), 0.0, 1.0);
    throttle = std::max(throttle, std::min(1.75 * std::fabs(correction), 0.175));
}

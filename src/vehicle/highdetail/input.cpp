// From the player's controls to what the car obeys: the driver aids, the gear lever, the steering bars, the
// pedals and the brake of each wheel. Aids that follow the track are in path.cpp.
#include "vehicle/stepinput.h"

#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "input/controller.h"
#include "input/hwinput.h"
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
    const double pedal = double(controls.throttle), brakePedal = double(controls.brake);
    const bool mayOpenRear = owner && dynMan && dynMan->GetRearFlapState(*owner) == 2;
    MoveFlap(frontWing, controls.frontFlap, true, pedal, brakePedal);
    MoveFlap(rearWing, controls.rearFlap, mayOpenRear, pedal, brakePedal);
    if (controls.temporaryBoost)
        ApplyMaxEngineBoost();
    else
        ApplySelectedEngineBoost();

    DriveInPits(input);
    if (specialControl)
        DriveByItself(input);
    else
        SwapPedalsInReverse(input);
    steering = unfilteredSteering = double(input.controls.steering);
    throttle = unfilteredThrottle = double(input.controls.throttle);
    brake = unfilteredBrake = double(input.controls.brake);
    clutchA = unfilteredClutch = double(input.controls.clutch);
    const double previousClutch = lastClutch;

    DropForbiddenShifts(input);
    if (const double drag = engineBrakingMap * engineSpeed; drag > 0)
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

    for (size_t side = 0; side < steeringBars.size(); ++side)
        if (pmModelBar* const bar = steeringBars[side].bar) {
            const double length = steeringBars[side].restLength +
                                  steeringLock.rackTravel[side] * steering * steeringLock.fraction;
            bar->positiveLink->restLength = bar->negativeLink->restLength = length;
        }
    ControlTraction(input);
    HoldLaunch();
    if (input.aids[aidAutoClutch] > 0) WorkClutch(input, previousClutch);
    if (holdState == 1) {
        if (currentGear != 0 && launchState != 1)
            holdState = 0;
        else
            brake = 1;
    } else if (holdState == 2) {
        clutchA = brake = 1;
    }
    ApplyBrakes(input);
    ManageEngineAndGearbox(input.aids[aidShiftMode], input.aids[aidAutoClutch], input.flags);
    lastClutch = clutchA;
}

// The last four seconds, for the force-feedback graph.
void HighDetailVehicle::RecordInput(const VehicleControls& controls) {
    InputHistory* const history = inputHistory.load(std::memory_order_acquire);
    if (!history) return;
    const double torque = steeringScale != 0 ? GetForceFeedbackTorque() / steeringScale : 0;
    history->Add({controls, float(torque), hwInput->GetForceFeedbackValue()});
}

void HighDetailVehicle::ReadShiftButtons(StepInput& input) const {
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
void HighDetailVehicle::MoveFlap(Wing& wing, bool button, bool allowed, double throttleInput,
                                 double brakeInput) {
    const bool pressed = button && !wing.flapButton;
    wing.flapButton = button;
    if (controller->holdFlapButton)
        wing.flapRequested = button && (pressed || wing.flapRequested);
    else if (pressed)
        wing.flapRequested = !wing.flapRequested;
    if (!allowed || throttleInput < wing.flapMinThrottle || brakeInput > wing.flapMaxBrake)
        wing.flapRequested = false;
    wing.flap = wing.flapRequested ? std::min(1.0, wing.flap + wing.flapOpenRate * stepLength)
                                   : std::max(0.0, wing.flap - wing.flapCloseRate * stepLength);
}

// In the pit lane the car may drive by itself, with full aids.
void HighDetailVehicle::DriveInPits(StepInput& input) {
    constexpr const char* message = "AUTOPIT ACTIVE";
    const bool active = input.aids[aidAutopit] > 0 && owner && owner->pitState->inPitLane;
    if (input.aids[aidAutopit] > 0 || autopitActive) SetSpeedLimiter(active, false);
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
    double gas = 1, braking = 0;
    constexpr double sideways = 6, ahead = 50;  // m
    ForEachCarAhead(sideways, ahead, [&](double distance, double itsSpeed) {
        const double margin = 2 * (std::max(itsSpeed, 5.0) - GetForwardSpeed()) + distance / 4 - 2;
        KeepMargin(margin, gas, braking);
    });
    input.controls.throttle = float(gas);
    input.controls.brake = float(braking);
}

void HighDetailVehicle::SwapPedalsInReverse(StepInput& input) const {
    const bool applies = controller->autoReverse && input.aids[aidShiftMode] == (upshifts | downshifts);
    input.pedalsSwapped = applies && currentGear < 0;
    if (input.pedalsSwapped) std::swap(input.controls.throttle, input.controls.brake);
}

// --- gear lever -----------------------------------------------------------------------------------

// A hasty second press, and what the automatic shifting does itself.
void HighDetailVehicle::DropForbiddenShifts(StepInput& input) const {
    if (input.shift != nextGear && input.shift != lowerGear) return;
    const bool up = input.shift == nextGear;
    const double since = simTime - lastGearRequest.time;
    const int repeat = playerFile->repeatShifts;
    const int byHand = up ? ShiftCode::manualUp : ShiftCode::manualDown;
    const int byAid = up ? ShiftCode::automaticUp : ShiftCode::automaticDown;
    const bool hasty =
        lastGearRequest.code == byHand && repeat >= 1 && repeat <= 4 && since < (repeat + 1) * 0.05;
    const bool pending = repeat == 5 && shiftDirection != 0;
    const bool justShifted =
        lastGearRequest.code == byAid && since < double(playerFile->autoShiftOverrideTime);
    const int automatic = input.aids[aidShiftMode];
    const bool itsOwn = !manualOverride && (up ? automatic & upshifts && currentGear >= 0
                                               : automatic & downshifts && currentGear > 0);
    if (hasty || pending || justShifted || itsOwn) input.shift = 0;
}

// False when the driver has not touched the lever.
bool HighDetailVehicle::ShiftByHand(const StepInput& input) {
    const VehicleControls& controls = input.controls;
    // A button that is held shifts once, also when its first moment came too early.
    const bool shifts =
        input.pressedShift != lastShift && (input.shift == nextGear || input.shift == lowerGear);
    const bool neutral = controls.neutral && !lastNeutral;
    lastShift = input.pressedShift;
    lastNeutral = controls.neutral;
    const int gear = currentGear == 0 && shiftDirection != 0 ? targetGear : currentGear;
    constexpr int none = -2;
    if (controls.gear > none && controls.gear != gear) {
        const int wanted = std::min(controls.gear, forwardGears);
        if (wanted != 0 || neutralAllowed) RequestGear(wanted, GearReason::direct);
        return true;
    }
    if (shifts) {
        const int stop = controller->stopSequentialIfNeutral;  // 1 from first, 2 from reverse
        const bool stopped =
            controller->IsNeutralConfigured() && ((input.shift == lowerGear && gear == 1 && stop & 1) ||
                                                  (input.shift == nextGear && gear == -1 && stop & 2));
        const int wanted = std::clamp(gear + input.shift, -1, forwardGears);
        if (!stopped && wanted != gear) RequestGear(wanted, GearReason::sequential);
        return true;
    }
    if (neutral) RequestGear(0, GearReason::direct);
    return neutral;
}

void HighDetailVehicle::ShiftAutomatically(const StepInput& input) {
    const int level = input.aids[aidShiftMode];
    if (level == 0 || shiftDirection != 0) return;
    const bool byHand =
        lastGearRequest.code == ShiftCode::manualUp || lastGearRequest.code == ShiftCode::manualDown;
    if (byHand && simTime - lastGearRequest.time < double(playerFile->manualShiftOverrideTime)) return;
    const bool mayReverse = controller->autoReverse && level == (upshifts | downshifts);
    const double speed = chassis->velocity.Length();

    // Held long enough with the car at rest, the brake pedal goes on to drive backwards; the other one, which
    // brakes in reverse, goes back to neutral.
    const bool asksReverse = currentGear == 0 && mayReverse && brake > 0.1 && speed < 1;
    reverseHold = asksReverse || input.pedalsSwapped ? reverseHold + brake * stepLength : 0;
    if (currentGear < 0) {
        if (reverseHold < 1) return;
        reverseHold = 0;
        return RequestGear(0, GearReason::automatic);
    }
    if (currentGear == 0) {
        if (reverseHold >= 1) {
            reverseHold = 0;
            RequestGear(-1, GearReason::automatic);
        } else if (throttle >= 0.2 && engineSpeed > idleHigh && level != downshifts) {
            RequestGear(1, GearReason::automatic);
        }
        return;
    }
    const bool turnTogether = std::fabs(engineSpeed - drivelineSpeed) < 1;
    if (level & upshifts && engineSpeed > upshiftSpeed && currentGear < forwardGears && launchState != 1 &&
        turnTogether && AreDrivenWheelsAbove(aidTuning.autoUpshiftGrip)) {
        RequestGear(currentGear + 1, GearReason::automatic);
    } else if (level & downshifts) {
        if (currentGear == 1) {
            if (throttle < 0.2 && engineSpeed < idleHigh) RequestGear(0, GearReason::automatic);
        } else if (engineSpeed < downshiftSpeeds[size_t(currentGear)] &&
                   AreDrivenWheelsAbove(aidTuning.autoDownshiftGrip)) {
            RequestGear(currentGear - 1, GearReason::automatic);
        }
    }
}

// --- launch control -------------------------------------------------------------------------------

void HighDetailVehicle::UpdateLaunchState(StepInput& input) {
    constexpr int armed = 1, launching = 2;
    const bool button = input.controls.launchControl;
    if (button && launchEfficiency == 0) {
        if (!lastLaunchButton)
            PostAddMessageEvent(TranslateText("Launch control is not available on this vehicle"));
    } else if (button && launchState == 0 && currentGear == 0 && shiftDirection == 0 && holdState == 0 &&
               chassis->velocity.LengthSquared() < 4) {
        launchState = armed;
        if (playerFile->holdBrakes) holdState = heldByBrakes;
        PostVehicleSound(SoundSlot::launchControlToggle);
    }
    if (launchState == armed) {
        input.shift = 0;
        if (!button) {
            launchState = launching;
            PostVehicleSound(SoundSlot::launchControlToggle);
        }
    } else if (launchState == launching && throttle < 0.8) {
        launchState = 0;
    }
    lastLaunchButton = button;
    if (launchState == 0) return;
    constexpr int shiftsUp = 4, tractionMask = 3;  // of the car's launch variables
    if (currentGear == 0 || launchVariables & shiftsUp) {
        input.aids[aidShiftMode] |= upshifts;
        input.flags |= 1;
    }
    input.aids[aidThrottleControl] = uint8_t(launchVariables & tractionMask);
}

// The car moves off under launch control, with a clutch that still slips.
bool HighDetailVehicle::SlipsAtLaunch() const {
    return launchState == 2 && currentGear == 1 && engineSpeed > drivelineSpeed;
}

void HighDetailVehicle::HoldLaunch() {
    if (launchState != 1 && !SlipsAtLaunch()) return;
    const double room = launchHigh > launchLow ? (launchHigh - engineSpeed) / (launchHigh - launchLow) : 1;
    throttle = std::min(throttle, std::clamp(room, 0.0, 1.0));
    clutchA = 1;
    if (launchState == 1 || engineSpeed < idleLow) return;
    double load = 0;
    for (const HighDetailWheel& wheel : wheels)
        if (IsDriven(wheel.wheelIndex)) load += wheel.gripLimit * wheel.tireRadius;
    const double carried = launchEfficiency * load / (GearRatioOf(1) * std::max(clutchTorque, 1.0));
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
    steeringLock.current = steeringLock.set;
    if (speed < endOfOverride)
        steeringLock.current +=
            (steeringLock.maximum - steeringLock.set) * (1 - Smooth(speed / endOfOverride));
    steeringLock.fraction = steeringLock.current * steeringLock.inverseMaximum;

    constexpr double fullySensitive = 64;  // m/s
    double& share = input.steeringShare;
    if (speedSensitiveSteering > 0)
        share -= speedSensitiveSteering * (speed < fullySensitive ? Smooth(speed / fullySensitive) : 1);
    if (input.aids[aidOppositeLock] > 0 && speed > 3 && GetForwardSpeed() > 0 && steeringLock.current > 0) {
        // A driver who steers to where the car slides may catch it.
        const double slide = GetSlideAngle(), wanted = std::fabs(slide) / steeringLock.current;
        if (slide * steering > 0 && wanted > share) share = std::min(wanted, 1.0);
    }
    steering *= share;
}

// --- pedals ---------------------------------------------------------------------------------------

bool HighDetailVehicle::IsDriven(int wheel) const {
    return driveLayout == VehicleDefinition::fourWheelDrive ||
           (wheel < 2) == (driveLayout == VehicleDefinition::frontDrive);
}

void HighDetailVehicle::ControlTraction(const StepInput& input) {
    throttleCut = 0;
    const int level = input.aids[aidThrottleControl];
    if (level == 0 || input.controls.tractionControlOff) return;
    double grip = 0;
    int count = 0;
    for (int i = 0; i < 4; ++i)
        if (IsDriven(i)) grip += At(i).gripUsed, ++count;
    const auto& [slope, base] = aidTuning.tractionControlGrip;
    const double held = std::clamp(slope * grip / count + base, 0.0, 1.0);
    throttleCut = throttle * aidTuning.tractionControlLevels[size_t(std::min(level, 3)) - 1] * (1 - held);
    throttle -= throttleCut;
}

// Opens it where the engine would stall, and lets it in smoothly when moving off.
void HighDetailVehicle::WorkClutch(const StepInput& input, double previous) {
    if (currentGear == 0) {
        clutchA = 1;
        return;
    }
    if (engineSpeed < idleLow)
        clutchA = 1;
    else if (engineSpeed < idleHigh)
        clutchA = std::max({clutchA, 1 - throttle, (idleHigh - engineSpeed) * inverseIdleSpan});

    const double wheelSide = -GearRatioOf(currentGear) * MeanDrivenSpin();
    const bool movesOff = currentGear < 0 || (currentGear == 1 && engineSpeed > wheelSide);
    if (movesOff && previous > clutchA && engineSpeed > drivelineSpeed) {
        const double rate = (engineSpeed - idleLow) / std::max(limiterHigh - idleLow, 1.0);
        clutchA = std::max(clutchA, previous - clutchEngageRate * std::max(rate, 0.0));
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
    const double front = (1 - rearBrakeBias) * brakePressure * brake,
                 rear = rearBrakeBias * brakePressure * brake;
    std::array<double, 4> brakes{front, front, rear, rear};
    Stabilise(input, brakes);

    frontHandbrake = double(input.controls.frontHandbrake),
    rearHandbrake = double(input.controls.rearHandbrake);
    for (size_t i = 0; i < 4; ++i)
        brakes[i] += i < 2 ? frontHandbrake * frontHandbrakePressure : rearHandbrake * rearHandbrakePressure;

    if (const int level = input.aids[aidAntilockBrakes]; level > 0) {
        const double strength = aidTuning.absLevels[size_t(std::min(level, 2)) - 1];
        const auto& [slope, base] = aidTuning.absGrip;
        const auto kept = [&](double grip) { return 1 - strength * (1 - grip); };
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
    const double error = GetSlideAngle() - stabilitySteerFactor * steering - 0.1 * yawRate;
    const double excess = std::max(std::fabs(error) - threshold, 0.0);
    const double correction = std::copysign(std::min(excess * gain, limit), error);
    if (correction == 0) return;
    for (size_t i = 0; i < 4; ++i)
        brakes[i] = std::clamp(brakes[i] + (i % 2 == 0 ? -correction : correction), 0.0, 1.0);
    throttle = std::max(throttle, std::min(1.75 * std::fabs(correction), 0.175));
}

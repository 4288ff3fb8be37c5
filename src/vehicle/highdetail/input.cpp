// From the player's controls to what the car obeys: the order in which controls and aids have their say, the
// flaps of the wings, the pedals, and the automatic way through the pits.
#include "ai/path/aidatabase.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "input/controller.h"
#include "input/hwinput.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "vehicle/highdetail/debugdisplays.h"
#include "vehicle/highdetail/highdetailvehicle.h"

namespace {

void ReadShiftButtons(StepInput& input) {
    VehicleControls& controls = input.controls;
    // Exactly one button asks for a shift. Both together cancel out, unless the alternate
    // activation turns them into a request for neutral.
    if (controls.shiftUp != controls.shiftDown) {
        input.shift = controls.shiftUp ? nextGear : lowerGear;
    } else if (controls.shiftUp && controller->alternateNeutralActivation) {
        input.shift = toNeutral;
        controls.neutral = true;
    }
    // Keeps the driver's own request, because autopit and self-driving later clear the shift but
    // not this copy.
    input.pressedShift = input.shift;
}

// Opened by the button, closed by the pedals.
void MoveFlap(CarAerodynamics::Wing& wing, bool button, bool allowed, const VehicleControls& pedals,
              double step) {
    // A press counts only in the step in which the button goes down. In hold mode a flap closed by
    // the pedals therefore stays closed until the button is released and pressed again.
    const bool pressed = button && !wing.flapButton;
    wing.flapButton = button;
    if (controller->holdFlapButton)
        wing.flapRequested = button && (pressed || wing.flapRequested);
    else if (pressed)
        wing.flapRequested = !wing.flapRequested;
    // Comes after the button, so a press made with too little throttle or too much brake is
    // dropped in the same step.
    if (!allowed || double(pedals.throttle) < wing.flapMinThrottle ||
        double(pedals.brake) > wing.flapMaxBrake)
        wing.flapRequested = false;
    // The flap travels between 0 and 1 at a limited rate: at 4 per second, a step of 0.01 s adds
    // 0.04, and opening fully takes 25 steps.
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

// The steps alter one local StepInput in turn, so their order decides who wins. Once the pedals
// and steering are copied into the members, the later aids and holds work on those, and the brakes
// are applied after the holds have had their say.
void HighDetailVehicle::ApplyDriverInput() {
    StepInput input;
    input.controls = otherControls ? *otherControls : hwInput->ReadControlsAtTime(simTime, float(stepLength));
    input.aids = aids;
    input.flags = aidMode;
    // Recorded before autopit, self-driving or the reverse swap can change the controls.
    RecordInput(input.controls);
    ReadShiftButtons(input);

    const VehicleControls& controls = input.controls;
    // Without an owner or a dynMan the rear flap is not allowed, which also closes one that is
    // open.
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
    driverClutch = unfilteredClutch = double(input.controls.clutch);
    // The clutch as the previous step left it, aids and holds included; it is overwritten at the
    // end of this method.
    const double previousClutch = lastInput.clutch;

    DropForbiddenShifts(input);
    // Lifts the lower end of the throttle and leaves full throttle at 1. With a drag of 0.25, a
    // closed throttle becomes 0.2 and half throttle 0.6.
    if (const double drag = engine.brakingMap * engine.speed; drag > 0)
        throttle = (drag + throttle) / (drag + 1);
    UpdateLaunchState(input);
    ScaleSteering(input);
    if (input.aids[aidBrakeHelp] > 0)
        for (HighDetailWheel& wheel : wheels)
            wheel.brakeTemperature = std::min(wheel.brakeTemperature, 1148.15);
    FollowPath(input);

    // Cleared in every step, so that an earlier push does not linger and a car without an owner
    // gets none.
    aidForce = aidTorque = {};
    if (owner) {
        aidForce = Vec3d(owner->vehicle->pushForce);
        // The lever arm runs from the chassis position to the push point, in world axes.
        aidTorque = Cross(Vec3d(owner->vehicle->pushPoint) - chassis->position, aidForce);
    }
    RecoverFromSpin(input);
    if (!ShiftByHand(input)) ShiftAutomatically(input);

    steeringGear.Steer(steering);
    ControlTraction(input);
    HoldLaunch();
    if (input.aids[aidAutoClutch] > 0) WorkClutch(input, previousClutch);
    // Engaging a gear ends this hold, except while the launch is armed; in the step that ends it
    // the brake already follows the pedal again.
    if (holdState == heldByBrakes) {
        if (gearbox.gear != 0 && launch.state != launchArmed)
            holdState = notHeld;
        else
            brake = 1;
    } else if (holdState == heldByCrew) {
        driverClutch = brake = 1;
    }
    ApplyBrakes(input);
    ManageEngineAndGearbox(input.aids[aidShiftMode], input.aids[aidAutoClutch], input.flags);
    lastInput.clutch = driverClutch;
}

// The last four seconds, for the force-feedback graph.
void HighDetailVehicle::RecordInput(const VehicleControls& controls) {
    // Loaded once, so the null check and the use see the same pointer; the acquire order makes the
    // history's contents visible along with it.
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
    // Switched off in the lane, the aid leaves the limiter on if the driver has a button to end it.
    const bool keepsLimiter = !active && inPitLane && pitLimiter.fitted;
    // Must run before autopitActive is updated, since it needs the previous state. With the aid
    // on, the limiter follows it in every step; with the aid off, it is released once, unless the
    // driver keeps it.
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
    // Has to be read before the throttle is overwritten: touching the pedal is how the driver asks
    // to leave.
    input.wantsToLeave = input.controls.throttle > 0;
    // The driver can still slow the car: a brake of 0.3 leaves a throttle of 0.7.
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
        // Positive when there is room. At equal speeds above 5 m/s it is zero at 8 m; at 30 m/s,
        // 40 m behind a car doing 20, it is -20 + 10 - 2 = -12. Slower cars count as doing 5 m/s.
        const double margin = 2 * (std::max(itsSpeed, 5.0) - GetForwardSpeed()) + distance / 4 - 2;
        pedals.KeepMargin(margin);
    });
    input.controls.throttle = float(pedals.gas);
    input.controls.brake = float(pedals.braking);
}

void HighDetailVehicle::SwapPedalsInReverse(StepInput& input) const {
    // Needs both automatic upshifts and downshifts; with either one left to the driver the pedals
    // keep their roles.
    const bool applies = controller->autoReverse && input.aids[aidShiftMode] == (upshifts | downshifts);
    input.pedalsSwapped = applies && gearbox.gear < 0;
    if (input.pedalsSwapped) std::swap(input.controls.throttle, input.controls.brake);
}

// --- steering -------------------------------------------------------------------------------------

double HighDetailVehicle::GetForwardSpeed() const {
    // The third column points to the rear of the car, hence the minus; the result is negative when
    // rolling backwards.
    return -Dot(chassis->velocity, chassis->orientation.Column(2));
}

// --- pedals ---------------------------------------------------------------------------------------

void HighDetailVehicle::ApplyBrakes(const StepInput& input) {
    // Each wheel gets its axle's full figure. With a rear bias of 0.4 and half brake, that is 0.3
    // of the pressure at each front wheel and 0.2 at each rear one.
    const double front = (1 - brakeSystem.rearBias) * brakeSystem.pressure * brake,
                 rear = brakeSystem.rearBias * brakeSystem.pressure * brake;
    std::array<double, 4> brakes{front, front, rear, rear};
    // Sees the pedal's share only; the handbrake is added afterwards, and the slip limit then
    // works on the sum.
    Stabilise(input, brakes);

    brakeSystem.frontHandbrake = double(input.controls.frontHandbrake);
    brakeSystem.rearHandbrake = double(input.controls.rearHandbrake);
    for (size_t i = 0; i < 4; ++i)
        brakes[i] += i < 2 ? brakeSystem.frontHandbrake * brakeSystem.frontHandbrakePressure
                           : brakeSystem.rearHandbrake * brakeSystem.rearHandbrakePressure;

    LimitBrakeSlip(input, brakes);

    for (size_t i = 0; i < 4; ++i) {
        // Wheels 0 and 1 are the front axle, 2 and 3 the rear. Clearing and setting the lowest bit
        // gives both wheels of the pair, so one failure takes the brakes off the whole axle: wheel
        // 3 checks 2 and 3.
        const bool failed =
            owner && (owner->vehicle->brakeFailed[i & ~size_t(1)] || owner->vehicle->brakeFailed[i | 1]);
        HighDetailWheel& wheel = wheels[i];
        // Bearing friction stays even when the brake has failed, so the limit does not drop below
        // it.
        wheel.brakeLimit = (failed ? 0 : brakes[i]) * wheel.brakeTorqueFactor + wheel.frictionTorque;
    }
}

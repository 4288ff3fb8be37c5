// From the player's controls to what the car obeys: the order in which controls and aids have their say.
#include "game/vehicleslot.h"
#include "input/controller.h"
#include "input/hwinput.h"
#include "vehicle/highdetail/debugdisplays.h"
#include "vehicle/highdetail/highdetailvehicle.h"

namespace {

// One button alone asks for a gear. Both together ask for neutral if the player has chosen that
// way, and otherwise for nothing.
void ReadShiftButtons(StepInput& input) {
    VehicleControls& controls = input.controls;
    if (controls.shiftUp != controls.shiftDown) {
        input.shift = controls.shiftUp ? nextGear : lowerGear;
    } else if (controls.shiftUp && controller->alternateNeutralActivation) {
        input.shift = toNeutral;
        controls.neutral = true;
    }
    // Kept apart because `shift` may still be dropped later, while the aids can need to know what
    // was pressed.
    input.pressedShift = input.shift;
}

}  // namespace

void HighDetailVehicle::ApplyDriverInput() {
    StepInput input;
    input.controls = otherControls ? *otherControls : hwInput->ReadControlsAtTime(simTime, float(stepLength));
    input.aids = aids;
    input.flags = aidMode;
    // Comes before the pits, the pedal swap and the aids change the controls, so the graph shows
    // what was read.
    RecordInput(input.controls);
    ReadShiftButtons(input);

    const VehicleControls& controls = input.controls;
    MoveFlaps(controls);
    if (controls.temporaryBoost)
        engine.ApplyMaxBoost();
    else
        engine.ApplySelectedBoost();

    DriveInPits(input);
    if (specialControl)
        DriveByItself(input);
    else
        SwapPedalsInReverse(input);
    // From here on the aids change the plain values, and the unfiltered ones keep what came out of
    // the steps above. Changes to the controls must therefore come before this point to count in
    // both.
    steering = unfilteredSteering = double(input.controls.steering);
    throttle = unfilteredThrottle = double(input.controls.throttle);
    brake = unfilteredBrake = double(input.controls.brake);
    driverClutch = unfilteredClutch = double(input.controls.clutch);
    const double previousClutch = lastInput.clutch;

    DropForbiddenShifts(input);
    // Lifts the throttle over the engine's drag but keeps full throttle at 1. With a drag of 0.25
    // a closed pedal gives 0.2 and half throttle gives 0.6.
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
        // The push acts at a point of its own, so it also turns the car, with the lever measured
        // from the chassis' position.
        aidTorque = Cross(Vec3d(owner->vehicle->pushPoint) - chassis->position, aidForce);
    }
    RecoverFromSpin(input);
    if (!ShiftByHand(input)) ShiftAutomatically(input);

    steeringGear.Steer(steering);
    ControlTraction(input);
    HoldLaunch();
    if (input.aids[aidAutoClutch] > 0) WorkClutch(input, previousClutch);
    // Stands after the aids and before ApplyBrakes, so that no aid can release a car that is being
    // held. An armed launch keeps the car on its brakes even in gear.
    if (holdState == heldByBrakes) {
        // A car without neutral is in gear from the start, and waits for the driver's foot.
        const bool leaves = gearbox.neutralAllowed ? gearbox.gear != 0 : input.controls.throttle > 0.1f;
        if (leaves && launch.state != launchArmed)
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

// Adds this step to the graph of controls and force feedback, which shows the last four seconds.
void HighDetailVehicle::RecordInput(const VehicleControls& controls) {
    // The pointer is null until the graph is first shown, and until then nothing is recorded.
    InputHistory* const history = inputHistory.load(std::memory_order_acquire);
    if (!history) return;
    const double torque = steeringGear.scale != 0 ? GetForceFeedbackTorque() / steeringGear.scale : 0;
    history->Add({controls, float(torque), hwInput->GetForceFeedbackValue()});
}

// Applies only with automatic shifts both up and down. The flag lets later steps know that the
// pedals have changed places.
void HighDetailVehicle::SwapPedalsInReverse(StepInput& input) const {
    const bool applies = controller->autoReverse && input.aids[aidShiftMode] == (upshifts | downshifts);
    input.pedalsSwapped = applies && gearbox.gear < 0;
    if (input.pedalsSwapped) std::swap(input.controls.throttle, input.controls.brake);
}

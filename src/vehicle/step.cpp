// A vehicle's step in each control mode, and what it takes from its physics model.
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "vehicle/simplified/instability.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehiclecollision.h"
#include "vehicle/vehiclegeometry.h"

// Advances a vehicle by one step, in the way its control mode asks for. A car in localPhysics mode
// is stepped by its model, and ReadModelState then copies the result into the vehicle's own
// fields, from which the other code reads; in aiKinematic mode the simplified step changes those
// fields directly. Whatever the mode, the step must end with finite values and fuel that is not
// negative.
void Vehicle::Step(double time) {
    Expect(HoldsSteps());
    remoteCollides = remoteShown = true;
    // Cleared at each step, so that a scrape sounds only as long as contact renews it.
    scrape.intensity = scrape.size = 0;
    if (!slot->inSession || !IsLoaded()) {
        lastStepTime = time;
        activeThisTick = false;
    } else if (controlMode == localPhysics) {
        StepModel(time);
    } else if (controlMode == aiKinematic) {
        StepKinematic(time);
    } else if (controlMode == remoteVehicle) {
        StepRemote(time);
    }
    // Comes after the branches above because they decide activeThisTick.
    collision->meetsObjects =
        activeThisTick && (!slot->IsSafetyCar() || playerFile->Current().safetyCarCollidable);
    Expect(position.IsFinite() && orientation.Row(0).IsFinite() && velocity.IsFinite());
    Expect(std::isfinite(engineSpeed) && std::isfinite(fuel) && fuel >= 0);
}

void Vehicle::StepModel(double time) {
    slot->pitState->Update(float(time));
    if (flipDirection != 0) {
        pushForce = ComputeRightingImpulse(true).force;
        pushPoint = orientation * GetRightingPoint() + position;
    }
    model->Step(time, true);
    // The push holds for one step; left standing, it would go on after the car is righted.
    pushForce = {};
    starterTimer = std::max(0.f, starterTimer - float(model->GetTimeStep()));
    lastStepTime = time;
    ReadModelState();
    activeThisTick = true;
    if (++stepCounter == 0 && !IsControlAssigned(CC_Headlights)) UpdateAutoHeadlights();
}

void Vehicle::StepKinematic(double time) {
    activeThisTick = slot->SharesTrack();
    slot->pitState->Update(float(time));
    // Taken before the step, as the pose to return to if the step leaves an unsound state.
    const Pose before{position, angles};
    StepSimplified();
    if (!IsStateSound(*this)) RestoreSoundState(*this, before);
    lastStepTime = time;
    if (++stepCounter % 32 == 0) UpdateAutoHeadlights();
}

void Vehicle::UpdateMass() {
    // To be called after each change of fuel. A dry mass of 600 with 80 units at 0.75 gives 660.
    mass = dryMass + fuelMassPerUnit * fuel;
    inverseMass = 1 / mass;
}

void Vehicle::UpdateDrivenWheelSpeed() {
    drivenWheelSpeed = MeanOfDriven([&](size_t i) { return wheels[i].spinSpeed; });
}

void Vehicle::SetWind(const Vec3& front, const Vec3& rear) {
    Expect(HoldsSteps());
    windFront = front, windRear = rear;
    wind = (front + rear) / 2;
}

void Vehicle::ReadModelState() {
    Expect(HoldsSteps());
    const AdvancedVehicleModelBase& from = *model;
    position = Vec3(from.GetReferencePointWorld());
    // Comes before the angles and the local vectors, which are derived from it.
    orientation = ConvertMatrix<float>(from.GetOrientation());
    angles = orientation.GetEuler();
    velocity = Vec3(from.GetVelocity());
    localVelocity = orientation.TransposeTimes(velocity);
    angularVelocity = Vec3(from.GetOrientation().TransposeTimes(from.GetAngularVelocity()));
    acceleration = Vec3(from.GetAcceleration());
    localAcceleration = orientation.TransposeTimes(acceleration);

    for (int i = 0; i < 4; ++i) {
        VehicleWheelState& wheel = wheels[size_t(i)];
        wheel.spinSpeed = float(from.GetWheelSpin(i));
        wheel.surface = from.GetWheelSurface(i);
        wheel.slipSpeed = float(from.GetTireSlideSpeed(i));
        wheel.load = float(from.GetTireLoad(i));
        wheel.peakForce = float(from.GetTireGripLimit(i));
        wheel.saturation = float(from.GetTireGripUsed(i));
        wheel.brakeTemperature = float(from.GetBrakeTemperatureKelvin(i));
        wheel.tread = float(from.GetTireWear(i));
        // A wheel that has come off keeps its last height.
        if (!IsPartOff(size_t(i))) wheel.wheelPosition.y = float(from.GetWheelHeight(i));
    }
    // Needs the wheel spins that the loop has just read.
    UpdateDrivenWheelSpeed();

    gear = from.GetGear();
    engineSpeed = float(from.GetEngineSpeedLimited());
    throttle = float(from.GetThrottle()), steering = float(from.GetSteering()),
    brake = float(from.GetBrake());
    UpdateBrakeLight();
    throttleEcho = float(from.GetUnfilteredThrottle());
    frontFlapOpen = from.IsFirstInputFilterHeld(), rearFlapOpen = from.IsSecondInputFilterHeld();
    if (from.IsEngineBlown()) {
        // A negative timer stands for a failed part, so RunFailureTimers will not fail this engine
        // a second time if the AI takes over the car.
        if (failureTimers[engineFailure] >= 0) failureTimers[engineFailure] = -1;
        engineFailureEffects = {float(from.GetEngineFailureEffect1()), float(from.GetEngineFailureEffect2()),
                                float(from.GetEngineFailureEffect3())};
    }
    fuel = float(from.GetFuel());
    UpdateMass();
}

// The slot's status bits remember every aid of the session, each at its highest level.
void Vehicle::ReportModelStatus() {
    constexpr struct {
        int shift;
        bool isLevel;  // keeps the highest level; else all bits that were ever set
    } fields[aidCount] = {{2, true},   {4, true},   {6, true},  {8, false}, {14, false},
                          {15, false}, {16, false}, {10, true}, {12, true}, {17, false},
                          {18, false}, {19, false}, {20, false}};
    uint32_t& bits = slot->statusBits;
    bits |= VehicleSlot::drivenByPlayer;
    for (int aid = 0; aid < aidCount; ++aid) {
        const auto [shift, isLevel] = fields[aid];
        // Level fields and the shift mode take two bits, the other aids one.
        const uint32_t mask = isLevel || aid == aidShiftMode ? 3 : 1, before = bits >> shift & mask;
        // Capped to the width of the field, so that a high level cannot spill into the bits of the
        // next aid.
        const uint32_t level = std::min(uint32_t(model->GetDriverAid(aid)), mask);
        // Only this field is cleared and written again. One that holds 1 becomes 2 when the model
        // reports 2, and stays 2 when the aid is later switched off.
        bits = (bits & ~(mask << shift)) | (isLevel ? std::max(before, level) : before | level) << shift;
    }
}

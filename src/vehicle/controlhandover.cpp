// A car passes from the player to the AI, to another player or to a replay, and back, with all of its motion.
#include "ai/driver/aidriver.h"
#include "content/contentfile.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicle/prototype/protovehicle.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehiclecollision.h"

namespace {

std::unique_ptr<AdvancedVehicleModelBase> CreateModel(const VehicleSlot& slot) {
    if (slot.physicsType == ProtoVehicle::physicsType) return std::make_unique<ProtoVehicle>();
    return std::make_unique<HighDetailVehicle>();
}

// Moves a car along its velocity by the time since its last step of simplified motion, which is done only in
// every eighth step of the simulation. Direction: 1 to the present, -1 back to that step.
void ShiftByLag(Vehicle& car, float direction) {
    const float lag = direction * float((game->LastStepBNumber + 7) % 8 * Game::stepLength);
    car.lastStepTime += lag;
    car.SetReferencePose(car.angles, car.GetReferencePosition() + car.velocity * lag, false);
}

void HandStateToModel(Vehicle& car, bool limiterOn) {
    AdvancedVehicleModelBase& model = *car.model;
    ShiftByLag(car, 1);
    model.SetSimTime(car.lastStepTime);
    if (car.engineSpeed > 0 && !model.IsEngineRunning()) model.StartEngine(true);
    if (car.failureTimers[Vehicle::engineFailure] < 0 && !model.IsEngineBlown()) model.BlowEngine();
    // The rims' angles come first: SetVelocity puts the tyres on the rims anew, and rims that turned
    // afterwards would twist them.
    for (int i = 0; i < 4; ++i) model.SetWheelRotation(i, car.wheels[size_t(i)].spinAngle);
    // Besides the car, this sets its wheels and gear to the speed.
    model.SetVelocity(Vec3d(car.velocity), Vec3d(car.orientation * car.angularVelocity));
    model.SetFuel(car.fuel);
    model.SetSpeedLimiter(limiterOn || car.IsInGarage(), true);  // a car leaves the garage with it on
    for (int i = 0; i < 4; ++i) {
        model.SetTireWear(i, car.wheels[size_t(i)].tread);
        if (car.IsPartOff(size_t(i))) model.DetachPart(i);
    }
    const VehiclePitState& pit = *car.slot->pitState;
    if (pit.inPitLane && pit.state == PitStatus::stopped)
        model.SetHoldState(AdvancedVehicleModelBase::heldByCrew);
    else if (model.GetHoldState() == AdvancedVehicleModelBase::heldByCrew)
        model.SetHoldState(AdvancedVehicleModelBase::notHeld);
}

void TakeStateFromModel(Vehicle& car) {
    ShiftByLag(car, -1);
    car.starterTimer = float(car.model->GetStarterTime());
    car.engineSpeed = std::clamp(float(car.model->GetEngineSpeedLimited()), 0.f, car.GetTopTableSpeed());
    for (int i = 0; i < 4; ++i) {
        VehicleWheelState& wheel = car.wheels[size_t(i)];
        wheel.spinSpeed = float(car.model->GetWheelSpin(i));
        wheel.spinAngle = float(car.model->GetWheelRotation(i));
        wheel.SetTread(float(car.model->GetTireWear(i)));
    }
    if (car.slot->physicsType == ProtoVehicle::physicsType) {
        // The AI needs engine speed, fuel and wear to drive. The prototype's physics know none of them, so
        // the car gets usual values.
        car.StartEngine(true);
        car.SetFuel(float(car.setup->GetValue(GarageSetup::Fuel)));
        for (VehicleWheelState& wheel : car.wheels) wheel.SetTread(1);
    }
    if (car.model->IsEngineBlown()) {
        car.WeakenEngine(0);
        car.damageState = Vehicle::majorDamage;
    } else if (car.controlMode == aiKinematic && car.engineSpeed == 0 && car.starterTimer <= 0) {
        car.StartEngine(false);  // an AI driver expects a running engine
    }
}

}  // namespace

void Vehicle::SetControlMode(int32_t newMode, bool transferState) {
    Expect(HoldsSteps());
    const bool limiterOn = transferState && IsLoaded() && IsSpeedLimiterOn();
    const int32_t oldMode = std::exchange(controlMode, newMode);
    if (newMode == unloadedVehicle && hasPhysicsModel) {
        model = std::make_unique<AdvancedVehicleModelBase>();
        hasPhysicsModel = false;
    } else if (newMode == localPhysics && !hasPhysicsModel) {
        model = CreateModel(*slot);
        hasPhysicsModel = true;
    }
    if (!IsLoaded() || newMode == oldMode || newMode == unloadedVehicle) return;

    const bool running = game->IsRunning();
    if (newMode == localPhysics) {
        if (model->GetSlot() != slot) {  // the car was loaded for the AI, so its model is still empty
            const Vec3 origin = bodyOrigin;
            const VehicleArchives archives(slot->vehicleFolder);
            model->Load(*slot);
            bodyOrigin = origin;
            model->Place(Vec3d(position), Vec3d(angles));
        }
        if (transferState && running) HandStateToModel(*this, limiterOn);
        // On the grid the AI has held the car with the brake. A person needs a moment to take over, in which
        // the car would roll into a false start.
        if (running && game->GetSessionPhase() == SessionPhase::countdown &&
            model->GetHoldState() == AdvancedVehicleModelBase::notHeld)
            HoldAtStart();
        if (running) slot->aiDriver->HandToPerson();
    } else if (oldMode == localPhysics) {
        TakeStateFromModel(*this);
        // The AI plans with the tyres that are on now. Otherwise, when a person hands over to it at a pit
        // stop, the car would get the tyres of the start again.
        slot->aiDriver->plan.plannedCompound = compound;
    }
    if (running && newMode == aiKinematic) {
        GetNearestWaypoint();
        slot->aiDriver->StartRacing();
    }
}

// A vehicle's life: its control modes, and loading it from its files.
#include "vehicle/vehicle.h"

#include "ai/driver/aidriver.h"
#include "ai/path/aidatabase.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/contentfile.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "sound/vehiclesound.h"
#include "tyre/tiremanager.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicle/prototype/protovehicle.h"
#include "vehicle/vehiclecollision.h"
#include "vehicledata/setup/setupselection.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

Vehicle::Vehicle()
    : model(std::make_unique<AdvancedVehicleModelBase>()),
      graphics(std::make_unique<VehicleGraphics>()),
      sound(std::make_unique<VehicleSound>()),
      collision(std::make_unique<VehicleCollision>()) {
    frameState.cues.reserve(FrameState::maxCues);
}

Vehicle::~Vehicle() = default;

void Vehicle::LinkSlot(VehicleSlot& owner) { slot = graphics->slot = sound->slot = &owner; }

// --- control modes --------------------------------------------------------------------------------

namespace {

std::unique_ptr<AdvancedVehicleModelBase> CreateModel(const VehicleSlot& slot) {
    if (slot.physicsType == ProtoVehicle::physicsType) return std::make_unique<ProtoVehicle>();
    return std::make_unique<HighDetailVehicle>();
}

// The simplified motion is only brought up to date at every eighth step. Direction: 1 to the present, -1 back
// to the last of those steps.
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
    // First the rims' angles: the tyres are put on them anew with the velocity, and would else be twisted.
    for (int i = 0; i < 4; ++i) model.SetWheelRotation(i, car.wheels[size_t(i)].spinAngle);
    // Its wheels take up the speed.
    model.SetVelocity(Vec3d(car.velocity), Vec3d(car.orientation * car.angularVelocity));
    model.SetFuel(car.fuel);
    model.SetSpeedLimiter(limiterOn, true);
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
        // The prototype's physics know neither engine speed nor fuel nor wear, which the AI needs to drive.
        car.StartEngine(true);
        car.SetFuel(float(car.setup->GetValue(GarageSetup::Fuel)));
        for (VehicleWheelState& wheel : car.wheels) wheel.SetTread(1);
    }
    if (car.model->IsEngineBlown()) {
        car.WeakenEngine(0);
        car.damageState = Vehicle::majorDamage;
    } else if (car.controlMode == aiKinematic && car.engineSpeed == 0 && car.starterTimer <= 0) {
        car.StartEngine(false);  // an AI driver only knows engines that run
    }
}

}  // namespace

void Vehicle::SetControlMode(int32_t newMode, bool transferState) {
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
        if (model->GetSlot() != slot) {  // it was loaded as a car of the AI; its body stays where it is
            const Vec3 origin = bodyOrigin;
            const VehicleArchives archives(slot->vehicleFolder);
            model->Load(*slot);
            bodyOrigin = origin;
            model->Place(Vec3d(position), Vec3d(angles));
        }
        if (transferState && running) HandStateToModel(*this, limiterOn);
        // On the grid the AI has braked. A person has to get ready first, and would roll into a false start.
        if (running && game->GetSessionPhase() == SessionPhase::countdown &&
            model->GetHoldState() == AdvancedVehicleModelBase::notHeld)
            HoldAtStart();
        if (running) slot->aiDriver->HandToPerson();
    } else if (oldMode == localPhysics) {
        TakeStateFromModel(*this);
        // The AI plans with the tyres that are on now. Without this the stop at which a person hands over
        // would end with those of the start.
        slot->aiDriver->plan.plannedCompound = compound;
    }
    if (running && newMode == aiKinematic) {
        GetNearestWaypoint();
        slot->aiDriver->StartRacing();
    }
}

// --- loading --------------------------------------------------------------------------------------

namespace {

bool ReadFiles(const VehicleSlot& slot, const VehicleEntry& entry, VehicleDefinition& definition,
               GarageSetup& setup) {
    if (!ReadSlotCar(slot, definition, setup)) return false;
    if (!slot.setupFile.empty() && !definition.Read(slot.setupFile, setup, VehicleDefinition::setupFile))
        TRACE(2, "%s drives with its own setup, not with %s", entry.file.c_str(), slot.setupFile.c_str());
    return true;
}

// What keeps the files from giving a car; none when they do.
const char* FindFault(const Vehicle& car, const VehicleDefinition& definition) {
    if (!(definition.Mass > 0)) return "Mass must be above 0";
    const Vec3d& inertia = definition.Inertia;
    if (!(inertia.x > 0 && inertia.y > 0 && inertia.z > 0)) return "Inertia must be above 0";
    if (definition.engine.torquePoints.empty()) return "the engine has no torque curve (RPMTorque)";
    if (!(car.setup->GetValue(GarageSetup::RevLimit) > 0)) return "the engine has no RevLimitRange";
    for (int gear = 1; gear <= std::clamp(definition.ForwardGears, 1, Vehicle::mostGears); ++gear)
        if (!(car.setup->GetGearRatio(GarageSetup::Reverse + gear) > 0)) return "a gear has no ratio";
    const TireBrand* const brand = tireManager.FindBrand(definition.TireBrand, definition.qualifier);
    for (const auto axle : {GarageSetup::FrontTireCompound, GarageSetup::RearTireCompound})
        if (!brand || !brand->GetCompound(car.setup->general[axle].chosen))
            return "its tyres were not found (TireBrand)";
    const auto& wheels = car.graphicsLayout.wheels;
    for (const WheelGraphics& wheel : car.graphics->wheels)
        if (!wheel.tyre.instance) return "its graphics lack a wheel (LFTIRE, RFTIRE, LRTIRE, RRTIRE)";
    for (const size_t i : {0, 1})
        if (!(wheels[2 * i].x > wheels[2 * i + 1].x && wheels[i].z < wheels[i + 2].z))
            return "its graphics have a wheel on the wrong side";
    if (car.hasPhysicsModel && !car.model->GetSlot()) return "its physics model cannot be built";
    return nullptr;
}

// Any number that is none ends up in one of these.
bool HasFiniteValues(const Vehicle& car) {
    const PerformanceTables& tables = car.performance;
    float sum = car.mass + car.fuelCapacity + car.idleSpeed + car.steeringLock + car.pressureCentre +
                tables.effectiveDrag + tables.topGearDeceleration + tables.specificPower +
                tables.corneringGrip1.values.back();
    for (const VehicleWheelState& wheel : car.wheels)
        sum += wheel.wheelPosition.Length() + wheel.inverseInertia + wheel.bump.offset + wheel.rebound.offset;
    return std::isfinite(sum) && car.inertia.IsFinite();
}

DraftingParams GetDraftingValues(const DraftingDefinition& d) {
    const auto value = [](double v) {
        return v == DraftingDefinition::notGiven ? DraftingParams::unset : float(v);
    };
    return {value(d.BaseDropoff),          value(d.LeadingExponent), value(d.FollowingExponent),
            value(d.VehicleWidth),         value(d.SideEffect),      value(d.SideLeadingExponent),
            value(d.SideFollowingExponent)};
}

void SetPasses(VehicleSteps& steps, const VehicleDefinition::AITuning& tuning) {
    steps.passesPerTick = std::clamp(tuning.AIMinPassesPerTick, 1, 64);
    steps.rotationThresholdSq = float(tuning.AIRotationThreshold * tuning.AIRotationThreshold);
    steps.passTime = steps.currentPassTime = VehicleSteps::tickLength / float(steps.passesPerTick);
    steps.passTimeExtra = VehicleSteps::tickLength / float(steps.passesPerTick + 1);
}

// Gives what went wrong; none when all went well.
const char* Build(Vehicle& car, const VehicleEntry& entry, bool restart) {
    VehicleSlot& slot = *car.slot;
    car.model->Release();  // a model that stood by begins anew as well
    car.model->Load(slot);
    car.setup = std::make_unique<GarageSetup>();
    VehicleDefinition definition;
    if (!ReadFiles(slot, entry, definition, *car.setup)) return "the file cannot be read";
    if (const char* const fault = FindFault(car, definition)) return fault;
    // The garage has read the car before the session's fuel consumption was known.
    if (slot.IsPlayer()) PlayerGarageSetup.lapsPerFuel = car.setup->lapsPerFuel;

    if (IsNetworkGame()) netComm->SendFixedSetup(slot.index, *car.setup);
    car.draftingParams = dynMan->FindDraftingParams(GetDraftingValues(definition.drafting));
    car.graphics->FindDamageChildren(definition.damage.DeactivateInstance,
                                     definition.damage.ActivateInstance);
    car.graphics->TrackRadiatorCover(definition.damage.RadiatorCoverInstance);
    SetPasses(car, definition.ai);
    car.lastStepTime = game->GetSimTime();
    car.SetupSimplifiedModel(definition);
    car.ComputePerformanceTables();
    if (!HasFiniteValues(car)) return "one of its values is out of all range";
    slot.pitState->LoadPitMenu(*car.setup, restart);
    return nullptr;
}

}  // namespace

bool Vehicle::Load(bool restart) {
    Unload();
    if (controlMode == unloadedVehicle) return true;
    const VehicleEntry* const entry = GetVehicleEntry(slot->vehicleIndex);
    const char* fault = "it is not among the mod's vehicles";
    if (entry) {
        const VehicleArchives archives(entry->GetFolder());
        fault = Build(*this, *entry, restart);
    }
    if (!fault) return true;
    Unload();
    const std::string& file = entry ? entry->physicsFile : slot->vehicleFile;
    SetEngineError(1, "Cannot load the vehicle %s: %s", file.c_str(), fault);
    return false;
}

void Vehicle::Unload() {
    if (controlMode == localPhysics) model->Release();
    setup.reset();
    static_cast<VehicleState&>(*this) = VehicleState();
    brakeFailed = {};
    windFront = windRear = wind = pushForce = {};
    scrape = {};
    effectEmitters = {};
}

void Vehicle::ComputeAIPathSpeeds() {
    if (!IsLoaded()) return;
    ComputePerformanceTables(true);
    aiDatabase->ComputePathSpeeds(*this);
    ComputePerformanceTables(false);
}

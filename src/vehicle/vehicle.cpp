// A vehicle's life, and loading it from its files.
#include "vehicle/vehicle.h"

#include "ai/path/aidatabase.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/contentfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "sound/vehiclesound.h"
#include "tyre/tiremanager.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicle/prototype/protovehicle.h"
#include "vehicle/vehiclecollision.h"
#include "vehicledata/setup/setupselection.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

// Creates a vehicle's lasting parts once, and loads or unloads the car that fills them. Load first
// unloads, then has Build read the files, check them, set up the simplified model and its tables,
// and check that the results are finite. Faults travel back as text, where an empty string means
// success; on a fault Load unloads the half-built car and reports the text. LinkSlot must have
// been called before Load, since loading works through the slot.
Vehicle::Vehicle()
    : model(std::make_unique<AdvancedVehicleModelBase>()),
      graphics(std::make_unique<VehicleGraphics>()),
      sound(std::make_unique<VehicleSound>()),
      collision(std::make_unique<VehicleCollision>()) {
    frameState.cues.reserve(FrameState::maxCues);
}

Vehicle::~Vehicle() = default;

// The vehicle, its graphics and its sound must point to the same slot, so they are set together.
// The slot is not owned here.
void Vehicle::LinkSlot(VehicleSlot& owner) { slot = graphics->slot = sound->slot = &owner; }

namespace {

bool ReadFiles(const VehicleSlot& slot, const VehicleEntry& entry, VehicleDefinition& definition,
               GarageSetup& setup) {
    if (!ReadSlotCar(slot, definition, setup)) return false;
    // An unreadable setup file does not stop the load: the car has been read already and drives
    // with the setup that came with it.
    if (!slot.setupFile.empty() && !definition.Read(slot.setupFile, setup, VehicleDefinition::setupFile))
        TRACE(2, "%s drives with its own setup, not with %s", entry.file.c_str(), slot.setupFile.c_str());
    return true;
}

// Why the files do not make a car; empty when they do.
std::string FindFault(const Vehicle& car, const VehicleDefinition& definition) {
    const GarageSetup& setup = *car.setup;
    // The checks here are written as `!(x > 0)` rather than `x <= 0`, because NaN then counts as a
    // fault too.
    if (!(definition.Mass > 0)) return "Mass must be above 0";
    const Vec3d& inertia = definition.Inertia;
    if (!(inertia.x > 0 && inertia.y > 0 && inertia.z > 0)) return "Inertia must be above 0";
    for (const auto& [share, key] :
         {std::pair(GarageSetup::CGRight, "CGRightRange"), {GarageSetup::CGRear, "CGRearRange"}})
        if (!(setup.GetValue(share) > 0 && setup.GetValue(share) < 1))
            return FormatText("%s must lie between 0 and 1", key);
    if (!(setup.general[GarageSetup::SteerLock].GetMaximum() > 0)) return "SteerLockRange must be above 0";
    const GarageParameter& fuel = setup.general[GarageSetup::Fuel];
    if (fuel.min < 0 || fuel.GetMaximum() < 0) return "FuelRange must not go below 0";
    if (definition.engine.torquePoints.empty()) return "the engine has no torque curve (RPMTorque)";
    if (!(setup.GetValue(GarageSetup::RevLimit) > 0)) return "the engine has no RevLimitRange";
    // At least one gear is checked, even if the file gives 0 forward gears, and no more than
    // mostGears. Gear 1 is the entry after Reverse.
    for (int gear = 1; gear <= std::clamp(definition.ForwardGears, 1, Vehicle::mostGears); ++gear)
        if (!(setup.GetGearRatio(GarageSetup::Reverse + gear) > 0)) return "a gear has no ratio";
    // The brand may be missing, so the loop tests it before asking for a compound.
    const TireBrand* const brand = tireManager.FindBrand(definition.TireBrand, definition.qualifier);
    for (const auto axle : {GarageSetup::FrontTireCompound, GarageSetup::RearTireCompound})
        if (!brand || !brand->GetCompound(setup.general[axle].chosen))
            return "its tyres were not found (TireBrand)";
    const auto& wheels = car.graphicsLayout.wheels;
    for (const WheelGraphics& wheel : car.graphics->wheels)
        if (!wheel.tyre.instance) return "its graphics lack a wheel (LFTIRE, RFTIRE, LRTIRE, RRTIRE)";
    // Wheels 0 and 1 are in front, 2 and 3 behind, with the left one first. Left must have the
    // larger x and front the smaller z: the first pass compares 0 with 1 and 0 with 2, the second
    // 2 with 3 and 1 with 3.
    for (const size_t i : {0, 1})
        if (!(wheels[2 * i].x > wheels[2 * i + 1].x && wheels[i].z < wheels[i + 2].z))
            return "its graphics have a wheel on the wrong side (POS), or one without MOVEABLE=TRUE";
    if (car.hasPhysicsModel && !car.model->GetSlot()) {
        // Only a HighDetailVehicle can tell its fault; for other models the general text has to
        // do.
        const auto* const full = dynamic_cast<const HighDetailVehicle*>(car.model.get());
        return "its physics model cannot be built" + (full && !full->fault.empty() ? ": " + full->fault : "");
    }
    return {};
}

// Whether loading has given finite values. If any value of the files has led to NaN or infinity, one of the
// values that are summed here shows it.
bool HasFiniteValues(const Vehicle& car) {
    const PerformanceTables& tables = car.performance;
    // One sum is enough, because NaN and infinity survive addition; even infinities of opposite
    // sign give NaN.
    float sum = car.mass + car.fuelCapacity + car.idleSpeed + car.steeringLock + car.pressureCentre +
                tables.effectiveDrag + tables.topGearDeceleration + tables.specificPower +
                tables.corneringGrip1.values.back();
    for (const VehicleWheelState& wheel : car.wheels)
        sum += wheel.wheelPosition.Length() + wheel.inverseInertia + wheel.bump.offset + wheel.rebound.offset;
    return std::isfinite(sum) && car.inertia.IsFinite();
}

// Names the value that is most likely to blame when a car has no finite values.
std::string FindWildValue(const VehicleDefinition& definition, const GarageSetup& setup) {
    if (definition.ai.AISpringRate == 0) return "AISpringRate must not be 0";
    for (const auto& wheel : setup.wheels)
        if (!(wheel[GarageSetup::Spring].GetValue() > 0)) return "a wheel has no SpringRange";
    return "one of its values is out of all range";
}

DraftingParams GetDraftingValues(const DraftingDefinition& d) {
    const auto value = [](double v) {
        // Compared as a double, before narrowing could change the value and hide the mark.
        return v == DraftingDefinition::notGiven ? DraftingParams::unset : float(v);
    };
    return {value(d.BaseDropoff),          value(d.LeadingExponent), value(d.FollowingExponent),
            value(d.VehicleWidth),         value(d.SideEffect),      value(d.SideLeadingExponent),
            value(d.SideFollowingExponent)};
}

void SetPasses(VehicleSteps& steps, const VehicleDefinition::AITuning& tuning) {
    // The lower bound keeps the divisions below from dividing by 0. With 4 passes passTime is a
    // quarter of a tick and passTimeExtra, for one pass more, a fifth.
    steps.passesPerTick = std::clamp(tuning.AIMinPassesPerTick, 1, 64);
    // Kept as a square, so that it can be compared with a squared length without taking a root.
    steps.rotationThresholdSq = float(tuning.AIRotationThreshold * tuning.AIRotationThreshold);
    steps.passTime = steps.currentPassTime = VehicleSteps::tickLength / float(steps.passesPerTick);
    steps.passTimeExtra = VehicleSteps::tickLength / float(steps.passesPerTick + 1);
}

// Returns what went wrong; empty when all went well.
std::string Build(Vehicle& car, const VehicleEntry& entry, bool restart) {
    VehicleSlot& slot = *car.slot;
    car.model->Release();  // a model that was idle while the AI drove begins anew too
    car.model->Load(slot);
    car.setup = std::make_unique<GarageSetup>();
    VehicleDefinition definition;
    if (!ReadFiles(slot, entry, definition, *car.setup)) return "the file cannot be read";
    // Has to pass before the simplified model is set up, which works from these values.
    if (std::string fault = FindFault(car, definition); !fault.empty()) return fault;
    if (definition.engine.FuelConsumption > 0 && !(car.setup->general[GarageSetup::Fuel].GetMaximum() > 0))
        TRACE(1, "%s: the tank holds nothing (FuelRange)", definition.fileName.c_str());
    // The garage read the car before the session's fuel consumption was known, and gets the right figure
    // here.
    if (slot.IsPlayer()) PlayerGarageSetup.lapsPerFuel = car.setup->lapsPerFuel;

    if (IsNetworkGame()) netComm->SendFixedSetup(slot.index, *car.setup);
    car.draftingParams = dynMan->FindDraftingParams(GetDraftingValues(definition.drafting));
    car.graphics->FindDamageChildren(definition.damage.DeactivateInstance,
                                     definition.damage.ActivateInstance);
    car.graphics->TrackRadiatorCover(definition.damage.RadiatorCoverInstance);
    SetPasses(car, definition.ai);
    // Starts the car's clock at the present, so that the time before loading does not count as
    // part of its first step.
    car.lastStepTime = game->GetSimTime();
    car.SetupSimplifiedModel(definition);
    car.ComputePerformanceTables();
    // Comes after the tables are computed, since their values are part of the check.
    if (!HasFiniteValues(car)) return FindWildValue(definition, *car.setup);
    // Left until nothing can fail any more, so that a faulty car does not change the pit menu.
    slot.pitState->LoadPitMenu(*car.setup, restart);
    return {};
}

}  // namespace

bool Vehicle::Load(bool restart) {
    Expect(HoldsSteps());
    Unload();
    // Having no car to load counts as success.
    if (controlMode == unloadedVehicle) return true;
    const VehicleEntry* const entry = GetVehicleEntry(slot->vehicleIndex);
    std::string fault = "it is not among the mod's vehicles";
    if (entry) {
        // Lives until Build has returned, so it covers all the reading of files.
        const VehicleArchives archives(entry->GetFolder());
        fault = Build(*this, *entry, restart);
    }
    if (fault.empty()) return true;
    Unload();
    // Without an entry there is no physics file to name, so the message names the file that the
    // slot asked for.
    const std::string& file = entry ? entry->physicsFile : slot->vehicleFile;
    SetEngineError(1, "Cannot load the vehicle %s: %s", file.c_str(), fault.c_str());
    return false;
}

void Vehicle::Unload() {
    Expect(HoldsSteps());
    if (controlMode == localPhysics) model->Release();
    setup.reset();
    // Assigning through the base resets the VehicleState part alone. The model, graphics, sound
    // and collision objects stay for the next load, and the members cleared below are reset by
    // hand.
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
    // Puts the usual tables back; otherwise the car would drive on with those made for the path
    // speeds.
    ComputePerformanceTables(false);
}

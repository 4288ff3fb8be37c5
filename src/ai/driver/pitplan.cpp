// An AI driver's plan of stops and fuel for a session, and what it does at a stop.
#include <algorithm>

#include "ai/driver/driving.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/random.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "tyre/tirebrand.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/garagesetup.h"

namespace {

int32_t GetFuelMultiplier() { return playerFile->Current().fuelConsumptionMultiplier.current; }

// Laps may come from a division by next to nothing, so they are kept within the range of an integer.
int32_t WholeLaps(float laps) {
    constexpr float most = 1e9f;
    return std::fabs(laps) < most ? int32_t(laps) : laps < 0 ? -int32_t(most) : int32_t(most);
}

int32_t LapsOnFuel(const AIDriver& driver, float litres) {
    constexpr int32_t withoutConsumption = 100;
    if (GetFuelMultiplier() == 0) return withoutConsumption;
    float lapsPerLitre = 1 / driver.plan.fuelPerLap;
    // The garage's figure is for the physics of a player's car. An AI driver's car may use more, so for that
    // its own figure counts as soon as a lap has been measured.
    const GarageSetup* const setup = driver.slot->vehicle->setup.get();
    if (setup && !(driver.IsDriving() && driver.plan.lapMeasured))
        lapsPerLitre = std::max(lapsPerLitre, float(setup->lapsPerFuel));
    return WholeLaps(litres * lapsPerLitre - PitPlan::reserve);
}

// How many laps are begun within `time` s. No limit of time gives no limit of laps.
int32_t LapsWithin(const AIDriver& driver, float time) {
    const float laps = std::ceil(time / std::max(driver.estimates.predictedLapTime, 1.0f));
    return laps < float(noLapLimit) ? int32_t(laps) : noLapLimit;
}

// How many laps a stint may last: fewer when fuel and tyres are used up faster, and not the same for
// everybody. -1 when the track has no such rule.
int32_t ChoosePitWindow() {
    const int32_t haste = std::max(GetFuelMultiplier(), playerFile->Current().tireWearMultiplier.current);
    const std::optional<std::string> rule = GetTrackProperty("PitWindow");
    if (haste <= 0 || !rule) return -1;
    return (WholeLaps(std::strtof(rule->c_str(), nullptr)) + RunTimeRandom() % 3 - 1) / haste;
}

// Plans a race in stints of about equal length; the fuel to spare lets each driver vary them. Gives the fuel
// for the first stint.
float PlanRace(AIDriver& driver) {
    constexpr int32_t mostStints = 4;
    constexpr int32_t shortestStint = 3;  // laps; less fuel would run out before the driver can come in
    PitPlan& plan = driver.plan;
    const float capacity = driver.slot->vehicle->fuelCapacity;
    const int32_t laps = std::min(steward->lapLimit, LapsWithin(driver, steward->times.raceTimeLimit));
    const int32_t formationLaps = steward->startType == StartType::standing ? 0 : 1;
    const float need = (float(laps) + 1 + float(formationLaps)) * plan.fuelPerLap;
    const int32_t stints = std::max(WholeLaps(std::nearbyint(need / std::max(capacity, 1.0f) + 0.5f)), 1);
    if (laps == noLapLimit || stints > mostStints) {
        plan.fuelToFinish = true;
        return capacity;
    }
    const int32_t sparePerStint = WholeLaps((float(stints) * capacity - need) / plan.fuelPerLap) / stints;
    driver.AllocatePitStops(stints);
    for (int32_t stop = 0, lap = 0; stop + 1 < stints; ++stop) {
        lap += laps / stints + WholeLaps(RandomNormal() * float(sparePerStint) / 2);
        driver.SetPlannedPitLap(stop, std::min(std::max(lap, shortestStint), laps + 1));
    }
    driver.SetPlannedPitLap(stints - 1, laps + 1);
    driver.MarkStopEndsRun(stints - 1);
    return (float(driver.GetPlannedPitLap(0)) + float(formationLaps)) * plan.fuelPerLap;
}

// Outside races: plans runs that each end in the garage. Gives the fuel for the first run.
float PlanRuns(AIDriver& driver) {
    constexpr int32_t spareLaps = 2, thirdPractice = SessionNumber::practice + 2;
    const auto plan = [&](int32_t count, auto lapOfStop) {
        driver.AllocatePitStops(count);
        for (int32_t stop = 0; stop < std::ssize(driver.plan.stops); ++stop) {
            driver.SetPlannedPitLap(stop, std::min(lapOfStop(stop), steward->lapLimit));
            driver.MarkStopEndsRun(stop);
        }
        return float(driver.GetPlannedPitLap(0) + spareLaps) * driver.plan.fuelPerLap;
    };
    const int32_t session = game->GetSession();
    if (session == SessionNumber::testDay && playerFile->autocalibrateAIMode.current)
        return driver.slot->vehicle->fuelCapacity;
    if (IsQualifyingSession())
        return plan(std::max(steward->lapLimit / 4, 1), [](int32_t stop) { return 4 * stop + 3; });
    if (session >= thirdPractice && session < SessionNumber::qualifying)
        return plan(RunTimeRandom() % 25 == 0 ? 3 : 4, [](int32_t stop) { return 12 * stop + 11; });
    return plan(3 + RunTimeRandom() % 2,
                [lap = 0](int32_t) mutable { return lap += RunTimeRandom() % 5 + 3; });
}

// Gives the laps to refuel for: what is left of the race, in equal parts when one tank does not hold it.
float ChooseRaceRefill(AIDriver& driver) {
    constexpr int32_t endless = 999999;
    constexpr float spareLaps = 1.5f;
    const int64_t lapsToGo = CountLapsToGo(driver);
    if (lapsToGo > endless) return endless;
    driver.plan.fuelToFinish = true;
    const float laps = float(lapsToGo) + spareLaps;
    const float fuel = laps * driver.plan.fuelPerLap, capacity = driver.slot->vehicle->fuelCapacity;
    if (fuel <= capacity || capacity <= 0) return laps;
    // Where the tank holds more than an equal part, each driver varies its stints, but not so much that it
    // needs another stop.
    const float fills = std::ceil(fuel / capacity), share = fuel / fills;
    const float least = std::min(fuel - (fills - 1) * capacity, capacity);
    return std::clamp(share + RandomNormal() * (capacity - share) / 2, least, capacity) /
           driver.plan.fuelPerLap;
}

float ChooseRefillLaps(AIDriver& driver) {
    if (game->IsRaceSession()) return ChooseRaceRefill(driver);
    return float(3 + RunTimeRandom() % (IsQualifyingSession() ? 4 : 40));
}

bool IsBeyondRepair(const Vehicle& vehicle) {
    return vehicle.damageState == Vehicle::majorDamage || vehicle.HasMechanicalFailure();
}

PlannedStop* FindStop(PitPlan& plan, int stop) {
    const auto index = size_t(stop < 0 ? plan.nextStop : stop);
    return index < plan.stops.size() ? &plan.stops[index] : nullptr;
}

}  // namespace

int64_t CountLapsToGo(const AIDriver& driver) {
    const VehicleScoring& scoring = *driver.slot->scoring;
    const int64_t laps = int64_t(steward->lapLimit) - scoring.laps;
    if (!game->IsRaceSession()) return laps;
    if (game->GetSessionPhase() == SessionPhase::over) return std::min<int64_t>(laps, 1);
    if (!IsSessionUnderway()) return laps;
    // When the time is up, the race goes on until the leader next comes round.
    const float done = scoring.lapDistance / field::LapLength() * driver.estimates.predictedLapTime;
    const float left = steward->times.phaseEnd - field::Now() + done;
    return std::min<int64_t>(laps, std::max(LapsWithin(driver, left), 1));
}

void PitPlan::MeasureLap(float fuel, bool racing) {
    if (racing && fuelAtLapStart != unknownFuel) {
        fuelPerLap = std::max(fuelAtLapStart - fuel, leastFuelPerLap);
        lapMeasured = true;
    }
    fuelAtLapStart = racing ? fuel : unknownFuel;
}

void PitPlan::TakePitThresholds(const Vehicle& car) {
    const TireCompound* const fitted = car.tireBrand ? car.tireBrand->GetCompound(car.compound) : nullptr;
    for (size_t wheel = 0; wheel < pitThresholds.size(); ++wheel)
        pitThresholds[wheel] = fitted ? fitted->wheels[wheel].AIPitThreshold : defaultPitThreshold;
}

void AIDriver::PlanPitStops() {
    Expect(HoldsSteps());
    constexpr int32_t fullTankRule = 1;
    Vehicle& vehicle = *slot->vehicle;
    const bool keepsOwnSetup = slot->IsPlayer();  // the player chose fuel and tyres, even if the AI drives
    plan.stops.clear();
    plan.fuelToFinish = false;
    plan.fuelPerLap = std::max(vehicle.fuelConsumption * vehicle.fuelEstimate * estimates.fuelUsePerLap,
                               PitPlan::leastFuelPerLap);
    plan.fuelAtLapStart = PitPlan::unknownFuel;
    plan.lapMeasured = false;
    plan.lastPitLap = plan.nextStop = 0;
    plan.startFuel = vehicle.fuel;
    plan.pitWindow = -1;

    if (vehicle.controlMode == aiKinematic) {
        plan.pitWindow = ChoosePitWindow();
        const float wanted = game->IsRaceSession() ? PlanRace(*this) : PlanRuns(*this);
        plan.startFuel = std::min(GetFuelMultiplier() == 0 ? 1 : wanted, vehicle.fuelCapacity);
        if (vehicle.rules == fullTankRule && game->GetSession() != SessionNumber::testDay)
            plan.startFuel = vehicle.fuelCapacity;
        if (keepsOwnSetup) plan.startFuel = vehicle.fuel;
        vehicle.SetFuel(plan.startFuel);
    }
    if (!slot->IsSafetyCar()) {
        ChooseCompoundSlots();
        plan.plannedCompound = vehicle.compound;
        if (vehicle.controlMode == aiKinematic && !keepsOwnSetup) {
            plan.plannedCompound = ChooseStartCompound();
            vehicle.SetTyreCompounds(plan.plannedCompound, plan.plannedCompound, true, true);
        }
    }
}

void AIDriver::AllocatePitStops(int count) {
    Expect(HoldsSteps());
    plan.stops.assign(size_t(std::clamp(count, 0, PitPlan::maxStops)), {.lap = steward->lapLimit});
}

int32_t AIDriver::GetPlannedPitLap(int stop) const {
    const auto index = size_t(stop < 0 ? plan.nextStop : stop);
    return plan.fuelToFinish || index >= plan.stops.size() ? steward->lapLimit : plan.stops[index].lap;
}

void AIDriver::SetPlannedPitLap(int stop, int32_t lap) {
    Expect(HoldsSteps());
    if (PlannedStop* const planned = FindStop(plan, stop)) planned->lap = lap;
}

void AIDriver::MarkStopEndsRun(int stop) {
    if (PlannedStop* const planned = FindStop(plan, stop)) planned->flags = PlannedStop::endsRun;
}

int32_t AIDriver::GetNextStopFlags() const {
    return plan.nextStop < std::ssize(plan.stops) ? plan.stops[size_t(plan.nextStop)].flags : 0;
}

void AIDriver::DelayPlannedStops(int32_t laps) {
    Expect(HoldsSteps());
    CancelPitRequest();
    for (auto stop = size_t(plan.nextStop); stop < plan.stops.size(); ++stop)
        plan.stops[stop].lap = int32_t(std::min<int64_t>(int64_t(plan.stops[stop].lap) + laps, noLapLimit));
}

float AIDriver::GetFuelToNextStop(int32_t lapsDone) const {
    const float capacity = slot->vehicle->fuelCapacity;
    if (plan.nextStop >= std::ssize(plan.stops)) return capacity;
    return std::clamp(float(plan.stops[size_t(plan.nextStop)].lap - lapsDone) * plan.fuelPerLap, 0.0f,
                      capacity);
}

int32_t AIDriver::LapsOfFuelLeft() const { return LapsOnFuel(*this, slot->vehicle->fuel); }
int32_t AIDriver::LapsPerTank() const { return LapsOnFuel(*this, slot->vehicle->fuelCapacity); }

bool AIDriver::IsSessionDone() const {
    if (!game->IsRaceSession()) return GetNextStopFlags() & PlannedStop::endsRun;
    return !slot->scoring->IsRunning() || slot->scoring->laps >= steward->lapLimit ||
           IsBeyondRepair(*slot->vehicle);
}

bool AIDriver::PrepareStopAtPit() {
    Expect(HoldsSteps());
    constexpr float fewestLaps = 3, mostLaps = 9000;
    if (slot->IsPlayer()) return true;

    const float laps = std::clamp(ChooseRefillLaps(*this), fewestLaps, mostLaps);
    const bool race = game->IsRaceSession();
    if (race) ChooseDryTyresForStint(*this, laps);
    if (race && IsBeyondRepair(*slot->vehicle)) {
        slot->vehicle->StopEngine();
        plan.fuelToFinish = false;
        SetPlannedPitLap(-1, slot->scoring->laps);
        MarkStopEndsRun();
    }
    if (!race || IsSessionDone()) {
        pitWaitUntil = driverClock + PitPlan::restBetweenRuns;
        if (race) SetState(DriverState::retired);
        if (race && slot->scoring->IsRunning()) slot->scoring->PostDNF();
    }
    slot->pitState->SetFuelAfterStop(laps * plan.fuelPerLap);
    return true;
}

void AIDriver::FinishPitStop() {
    Expect(HoldsSteps());
    constexpr float timeToPullAway = 4;  // s
    Vehicle& vehicle = *slot->vehicle;
    const int32_t laps = slot->scoring->laps;
    const bool runEnds = IsSessionDone();
    slot->scoring->AddPitLap();
    plan.lastPitLap = laps;
    if (plan.WantsOtherTyres(vehicle.compound))
        vehicle.SetTyreCompounds(plan.plannedCompound, plan.plannedCompound, true, true);
    plan.TakePitThresholds(vehicle);
    ClearPathHints();
    UpdatePathPosition();
    if (!plan.fuelToFinish) ++plan.nextStop;
    recovery.nextStuckCheck = driverClock + timeToPullAway;

    if (game->IsRaceSession()) {
        pitWaitUntil = 0;
    } else if (IsQualifyingSession()) {
        SetState(laps + 2 < steward->lapLimit ? DriverState::tryingToLeaveGarage : DriverState::retired);
        vehicle.ReturnToGarageAlongPitLane();
    } else {
        SetState(DriverState::tryingToLeavePit);
    }
    if (runEnds && !plan.fuelToFinish) slot->pitState->SetInGarage();
}

void AIDriver::Unload() {
    if (slot->index == TrackLearning::learningSlot) AbandonTrackLearning();
    ClearWaypointOccupancy();
    plan.stops = {};
    learning.Clear();
}

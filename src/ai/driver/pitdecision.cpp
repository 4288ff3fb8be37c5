// What an AI driver asks itself every few seconds: whether to come in, and whether its car can go on at all
// (breakdown.cpp).
#include <algorithm>

#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "foundation/random.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "racecontrol/field.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

// Counts the drivers who share the slot's pit and for whom the test holds.
template <class Test>
int32_t CountTeamMates(const VehicleSlot& slot, Test test) {
    int32_t count = 0;
    for (int i = 0; i < dynMan->GetActiveCount(); ++i) {
        const VehicleSlot& other = *dynMan->GetSlot(i);
        count += &other != &slot && slot.pit >= 0 && other.pit == slot.pit && test(other);
    }
    return count;
}

// Whether the driver is on its way in. Its state tells that, since on a long lap its request to the crew
// lapses before it has come in.
bool IsOnWayToPits(const VehicleSlot& slot) {
    const DriverState state = slot.aiDriver->GetState();
    return slot.GetControlMode() == aiKinematic &&
           (state == DriverState::readyForPitLane || state == DriverState::yellowReadyForPitLane);
}

bool IsCrewTaken(const VehicleSlot& slot) {
    return CountTeamMates(slot, [](const VehicleSlot& mate) {
               // The player of another instance does not report that he has gone from his stall to the
               // garage, so the place of his car tells it.
               const bool hasGone = mate.GetControlMode() == remoteVehicle && mate.vehicle->IsInGarage();
               return (mate.pitState->WantsStop() && !hasGone) || IsOnWayToPits(mate);
           }) > 0;
}

// Calls off the stops of team-mates who have more fuel left. One who comes in for tyres would keep the crew
// busy for up to a lap, in which this driver would run out of fuel.
void LetTeamMatesWait(const VehicleSlot& slot, int32_t fuelLaps) {
    for (int i = 0; i < dynMan->GetActiveCount(); ++i) {
        const VehicleSlot& mate = *dynMan->GetSlot(i);
        if (&mate != &slot && slot.pit >= 0 && mate.pit == slot.pit && !mate.IsPlayer() &&
            IsOnWayToPits(mate) && mate.aiDriver->LapsOfFuelLeft() > fuelLaps)
            mate.aiDriver->CancelPitRequest();
    }
}

bool IsUnderCaution(DriverState state) {
    return state == DriverState::yellowReadyForPitLane || state == DriverState::yellowFileUp ||
           state == DriverState::yellowGainPosition;
}

// How wet the main path is on average, 0 to 1.
double MeasureWater() {
    double water = 0;
    int count = 0;
    for (const Waypoint& waypoint : aiDatabase->InUse())
        if (waypoint.branchId == Waypoint::mainPath) water += waypoint.road.water, ++count;
    return count > 0 ? water / count : 0;
}

double GetGrip(const TireParameters& tyre, double water) {
    const double soaked = std::min(water, 0.5), standing = water - soaked;
    return (tyre.DryLat + tyre.DryLong) * tyre.AIGripMult *
           (1 + 2 * (soaked * tyre.RoadDampnessGripEffect + standing * tyre.RoadWetnessGripEffect));
}

// s that a lap takes longer on the tyres that the car has on than on new ones of the planned kind.
float GetLossByTyres(const AIDriver& driver) {
    constexpr double lapByGrip = 0.4;  // a tenth less grip makes a lap some 4 % longer
    const Vehicle& car = *driver.slot->vehicle;
    const TireCompound* const fitted = car.tireBrand ? car.tireBrand->GetCompound(car.compound) : nullptr;
    if (!fitted) return 0;
    const int32_t next =
        driver.plan.WantsOtherTyres(car.compound) ? driver.plan.plannedCompound : car.compound;
    const TireCompound* const planned = car.tireBrand->GetCompound(next);
    if (!planned) return 0;
    const double water = MeasureWater();
    double weakest = 1;
    for (size_t i = 0; i < car.wheels.size(); ++i)
        weakest = std::min(weakest, double(car.wheels[i].treadGrip) * GetGrip(fitted->wheels[i], water) /
                                        GetGrip(planned->wheels[i], water));
    return driver.estimates.predictedLapTime * float(std::pow(std::max(weakest, 0.0), -lapByGrip) - 1);
}

// The facts by which a driver decides about a pit stop.
struct Situation {
    const AIDriver& driver;
    const Vehicle& car = *driver.slot->vehicle;
    const VehicleScoring& scoring = *driver.slot->scoring;
    int64_t lapsToGo = CountLapsToGo(driver);
    int32_t fuelLaps = driver.LapsOfFuelLeft();
    int32_t stint = scoring.laps - driver.plan.lastPitLap, window = driver.plan.pitWindow;
    float way = float(lapsToGo) - scoring.lapDistance / field::LapLength();  // laps to the flag

    bool IsShortOfFuel() const {
        return fuelLaps < lapsToGo && car.fuel < (way + PitPlan::reserve) * driver.plan.fuelPerLap;
    }
    // Damage counts only while the pit menu lets the crew mend it: else the driver would come in on every
    // lap.
    bool IsDamaged() const {
        return car.damageState == Vehicle::aeroDamage &&
               driver.slot->pitState->menu[PitEntry::damage].index > RepairLevel::none;
    }
    bool IsDone() const {
        return scoring.finishStatus == finishedVehicle || scoring.finishStatus == disqualifiedVehicle;
    }

    // Each team-mate who is as low on fuel keeps the crew busy for a lap, so the driver has to come in
    // earlier.
    bool MustRefuel() const {
        const int32_t queue = CountTeamMates(*driver.slot, [&](const VehicleSlot& mate) {
            return mate.aiDriver->LapsOfFuelLeft() <= fuelLaps;
        });
        if (!game->IsRaceSession()) return fuelLaps <= queue;
        return fuelLaps <= queue + 1 && game->GetSessionPhase() != SessionPhase::formationLap &&
               IsShortOfFuel();
    }

    // In a race, new tyres have to win back the time of the stop before the flag. Tyres worn beyond their
    // maker's threshold always count as much slower than new ones, so they are changed except in the last
    // laps.
    bool NeedsTyres() const {
        constexpr float stopTime = 30, gainByNew = 0.1f;  // s; the least gain a lap, as a share of its time
        const bool other = driver.plan.WantsOtherTyres(car.compound);
        bool worn = false;
        for (size_t wheel = 0; wheel < car.wheels.size(); ++wheel)
            worn |= driver.plan.pitThresholds[wheel] > double(car.wheels[wheel].treadGrip);
        if (!(worn || other) || !game->IsRaceSession()) return (worn || other) && lapsToGo > 2;
        const float lapTime = driver.estimates.predictedLapTime;
        const float laps = std::min(way, (steward->times.phaseEnd - field::Now()) / lapTime);
        return laps * std::max(GetLossByTyres(driver), worn ? gainByNew * lapTime : 0) > stopTime;
    }

    bool WantsStopUnderGreen() const {
        constexpr int32_t windowMargin = 5;  // laps; when the next stop is nearer, a repair waits for it
        if (IsDone() || NeedsTyres()) return true;
        if (window >= 0)
            return (IsDamaged() && stint < window - windowMargin) || (IsShortOfFuel() && stint >= window - 1);
        const bool broken = car.HasMechanicalFailure() || car.IsPartOff(Vehicle::frontWingPart) ||
                            car.IsPartOff(Vehicle::rearWingPart);
        return IsDamaged() && broken && lapsToGo > 2;
    }

    // Under a caution a stop costs little.
    bool WantsStopUnderCaution() const {
        constexpr float wornTyres = 0.815f;
        float meanGrip = 0;
        for (const VehicleWheelState& wheel : car.wheels) meanGrip += wheel.treadGrip / 4;
        if (IsDone() || IsDamaged() || NeedsTyres() ||
            (window < 0 ? meanGrip < wornTyres : stint >= window / 2 - 1))
            return true;
        if (!IsShortOfFuel()) return false;
        const int64_t perTank = std::max(driver.LapsPerTank(), 1), missing = lapsToGo - fuelLaps;
        if (game->IsRaceSession() && ((missing + 1) / perTank > missing / perTank || fuelLaps < 2))
            return true;
        return perTank >= lapsToGo;
    }
};

void ChooseWantedLine(AIDriver& driver) {
    constexpr float choiceInterval = 360;  // s
    constexpr float givingWay = 2;         // m
    LineChoice& line = driver.line;
    if (driver.driverClock <= line.nextLineChoice) return;
    line.wantedLine = driver.talent.drivingLine;
    if (line.drivingLineCount > 1) {
        line.nextLineChoice = driver.driverClock + choiceInterval;
        const int choice = RunTimeRandom() % (line.drivingLineCount + 1);
        if (choice > 0)
            line.wantedLine = choice == 1 ? LineId::left : choice == 2 ? LineId::right : LineId::outside;
    } else if (const Waypoint* const behind = driver.route.Behind();
               behind && driver.slot->scoring->blueFlag.shown) {
        driver.lateral.lateralTarget = behind->turnLabel > 0 ? -givingWay : givingWay;
    } else {
        driver.lateral.lateralTarget = 0;
    }
}

void ForgetDrafts(DriverTraffic& traffic) {
    for (OpponentRecord& opponent : traffic.opponents) {
        float& peak = opponent.peakDraftValue;
        peak = peak < 4 ? peak - 0.1f : peak < 8 ? peak - 0.2f : peak * 0.9f;
    }
}

}  // namespace

void AIDriver::CheckPitStrategy() {
    Expect(HoldsSteps());
    if (slot->IsSafetyCar() || route.routeId == route.pitLaneId) return;
    const Situation situation{*this};
    // In a race without pit stops the car would come in for nothing, and again on the next lap.
    if (game->IsRaceSession() && !slot->pitState->ArePitStopsAvailable() && !situation.IsDone()) return;
    if (IsCrewTaken(*slot)) {
        if (steward->caution.state != YellowState::none || !situation.MustRefuel()) return;
        LetTeamMatesWait(*slot, situation.fuelLaps);
        if (IsCrewTaken(*slot)) return;
    }
    const bool wanted =
        steward->caution.state == YellowState::pitsOpen
            ? !slot->IsPlayer() && situation.WantsStopUnderCaution()
            : situation.MustRefuel() || (!slot->IsPlayer() && situation.WantsStopUnderGreen());
    if (wanted) RequestPit();
}

void AIDriver::RequestPit() {
    Expect(HoldsSteps());
    if (IsTrackLearningMode() || IsCrewTaken(*slot) || steward->caution.state == YellowState::caution) return;
    if (state == DriverState::readyForPitLane || state == DriverState::pitLaneDriving) return;
    if (route.branchAhead == DriverRoute::pitLane && !slot->IsSafetyCar()) return;
    if (slot->GetControlMode() == remoteVehicle) return;  // the instance that drives it speaks to the crew
    // A pit request must not set a car going again that is out of the race.
    if (state == DriverState::retired || state == DriverState::gimpped) return;
    slot->pitState->RequestPitStop();
    SetState(IsUnderCaution(state) ? DriverState::yellowReadyForPitLane : DriverState::readyForPitLane);
    SetRouteId(DriverRoute::pitLane);
}

void AIDriver::CancelPitRequest() {
    Expect(HoldsSteps());
    // A stop cannot be called off in the pit lane, nor on the way from there to the stall.
    if (route.routeId == DriverRoute::mainPath || route.IsOffMainPath() || state <= DriverState::retired)
        return;
    SetRouteId(DriverRoute::mainPath);
    slot->pitState->CancelRequest();
    if (IsUnderCaution(state) && steward->caution.state > YellowState::pending)
        SetState(DriverState::yellowFileUp);
    else if (IsUnderCaution(state) || state == DriverState::readyForPitLane)
        SetState(DriverState::racing);
}

void AIDriver::CheckCondition() {
    Expect(HoldsSteps());
    ChooseWantedLine(*this);
    ForgetDrafts(traffic);
    if (slot->GetControlMode() != aiKinematic) return;
    if (IsDisabled(*slot->vehicle) && state != DriverState::retired && state != DriverState::gimpped) {
        SetState(DriverState::gimpped);
        chat.Feel(DriverChat::whining);
    }
    if (state == DriverState::gimpped) PullOver(*this);
}

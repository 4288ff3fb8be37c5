// What an AI driver does with a car that has broken down: the driver parks it beside the road, and outside
// races it is towed to the pits.
#include <algorithm>
#include <optional>

#include "ai/driver/driving.h"
#include "game/game.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

constexpr float emptyTank = 0.001f;  // l

constexpr float parkingDistance = 5;  // m beyond the road

// Outside races a stranded car is fetched in and made ready for its next run.
void TowIn(AIDriver& driver) {
    Vehicle& car = *driver.slot->vehicle;
    driver.PrepareStopAtPit();
    car.SetFuel(driver.GetFuelToNextStop(driver.slot->scoring->laps));
    driver.FinishPitStop();
    driver.SetPitLaneSpeed(AIDriver::sessionPitLimit);
    driver.route.branchAhead = driver.route.previousBranchAhead = driver.route.pitLaneId;
    driver.route.inPitLane = false;
    car.StopMotion();
    driver.SetState(DriverState::retired);
    driver.controls.brakeOut = 1;
    driver.controls.throttleOut = 0;
    driver.SetRouteId(DriverRoute::mainPath);
    driver.lateral.lateralOverride = 0;
    driver.UpdatePathPosition();
    driver.pitWaitUntil = driver.driverClock + PitPlan::restBetweenRuns;
}

}  // namespace

bool IsDisabled(const Vehicle& car) {
    for (size_t wheel = 0; wheel < car.wheels.size(); ++wheel)
        if (car.IsPartOff(wheel)) return true;
    return car.damageState == Vehicle::majorDamage || car.fuel <= emptyTank;
}

void PullOver(AIDriver& driver) {
    constexpr float wait = 120, standing = 1;  // s, m/s
    driver.pitWaitUntil = driver.driverClock + wait;
    if (const Waypoint* const ahead = driver.route.Ahead()) {
        const float aside = driver.place.lateralPosition;
        driver.lateral.lateralShift =
            ahead->roadLeft - aside > ahead->roadRight + aside ? -ahead->roadLeft : ahead->roadRight;
    }
    if (game->IsRaceSession())
        driver.slot->vehicle->StopEngine();
    else if (driver.slot->vehicle->GetSpeed() < standing)
        TowIn(driver);
}

bool IsBrokenDown(const AIDriver& driver) {
    const Vehicle& car = driver.GetVehicle();
    return driver.GetState() != DriverState::pitLaneDriving &&
           (car.damageState == Vehicle::majorDamage || car.fuel <= emptyTank);
}

// The side on which the car can leave the road; none while neither has room beside the road and is free of
// cars.
std::optional<Side> ChooseSideToPark(const AIDriver& driver) {
    const Waypoint& ahead = *driver.route.Ahead();
    const float position = driver.place.lateralPosition;
    if (DistanceOffRoad(ahead, position) > parkingDistance) return SideOf(position);
    const bool left = ahead.wallLeft > ahead.roadLeft + 1 && driver.traffic.leftClear;
    const bool right = ahead.wallRight > ahead.roadRight + 1 && driver.traffic.rightClear;
    if (left && right)
        return position + ahead.roadLeft < ahead.roadRight - position ? Side::left : Side::right;
    if (left || right) return left ? Side::left : Side::right;
    return std::nullopt;
}

void AimOffRoad(AIDriver& driver, Side side) {
    const Waypoint& ahead = *driver.route.Ahead();
    const float position = driver.place.lateralPosition;
    const bool drifting = DistanceOffRoad(ahead, position) > parkingDistance;
    const auto target = [&](const Waypoint& waypoint) {
        if (drifting) return position + 0.5f * SignOf(side);
        // The car moves towards its parking place by half a metre at a time: if it steered straight there at
        // speed, it would end in the wall.
        constexpr float mostAside = 0.5f;  // m
        const float edge = side == Side::left ? waypoint.roadLeft : waypoint.roadRight;
        return SignOf(side) * std::min(edge + parkingDistance, SignOf(side) * position + mostAside);
    };
    driver.aim.nearLateral = target(ahead);
    driver.aim.farLateral = target(ahead.next ? *ahead.next : ahead);
}

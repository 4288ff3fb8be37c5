// Whether an AI driver passes the car ahead, on which side, and how it goes about it.
#include <algorithm>

#include "ai/driver/driving.h"
#include "ai/driver/encounter.h"
#include "game/game.h"
#include "racecontrol/sessiontypes.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

constexpr float longestPass = 7;      // s
constexpr float unlimitedRoom = 550;  // m
constexpr float askForNewDecision = -1;

float PowerOf(const AIDriver& driver) {
    return std::max(driver.GetVehicle().performance.specificPower, 0.001f);
}

// m ahead for which the road reaches at least `offset` m beside the driver's line.
float RoomBeside(const AIDriver& driver, const Waypoint& waypoint, float offset) {
    const int line = int(LineIndexOf(waypoint, driver.line.currentLine));
    const float room = waypoint.RoomAhead(RoundFloatToInt(offset + driver.lateral.lateralOffset), line);
    return room >= Waypoint::roomHorizon ? unlimitedRoom : room;
}

// m/s from which a driver can slow to the speed `theirs` within `distance` m, on any dry road.
float SpeedThatStillStops(float theirs, float distance) {
    constexpr float deceleration = 10;  // m/s²
    return std::sqrt(theirs * theirs + 2 * deceleration * std::max(distance, 0.0f));
}

float BusyUntil(const AIDriver& driver, Side side) {
    return side == Side::left ? driver.traffic.leftBusyUntil : driver.traffic.rightBusyUntil;
}

// In a formation, the m/s that a driver gains by passing a car whose place is farther back, but which dawdles
// or stands in front of it. 0 behind a car that is in its place.
float GainInFormation(const AIDriver& driver, const AIDriver& ahead) {
    if (driver.GetState() != DriverState::formation) return 0;
    const auto findRow = [](const AIDriver& who) {
        return std::max(trackOrder.first.Find(who.slot->index), trackOrder.second.Find(who.slot->index));
    };
    if (findRow(ahead) <= findRow(driver)) return 0;
    return std::max(0.0f, std::min(driver.caps.softSpeedCap, 1.25f * steward->rules.formationSpeed) -
                              ahead.place.currentSpeed);
}

bool HasRightOfWay(const VehicleScoring& passer, const VehicleScoring& passed) {
    if (game->IsRaceSession()) return passed.laps < passer.laps;
    if (IsQualifyingSession()) return passed.lapTiming != lapTimed && passer.lapTiming == lapTimed;
    return passer.bestLap > 0 && passed.bestLap > passer.bestLap;
}

}  // namespace

bool Encounter::Chase() {
    if (MustHoldStation()) HoldStation();
    if (IsDecisionStale()) record.decisionHoldTime = askForNewDecision;
    if (record.decisionHoldTime < 0 || (driver.route.waypointChanged && now > record.decisionHoldTime))
        PlanPass();
    if (IsPassForbidden()) record.passDecision = PassDecision::stalking;

    if (record.passDecision == PassDecision::leftPass && Pass(Side::left)) return false;
    if (record.passDecision == PassDecision::rightPass && Pass(Side::right)) return false;
    Follow();
    return traffic.brakingChain == 0;
}

bool Encounter::IsDecisionStale() const {
    switch (record.passDecision) {
        case PassDecision::rightPass:
            return neighbour.lateralGap >= Neighbour::overlapGap;
        case PassDecision::leftPass:
            return neighbour.lateralGap <= -Neighbour::overlapGap;
        case PassDecision::stalking:
            return neighbour.relSpeed < 0 || IsFasterCar();
        default:
            return true;
    }
}

bool Encounter::IsFasterCar() const {
    if (driver.GetState() != DriverState::racing || driver.speed.trackSpeedMargin < 5 ||
        EstimateClosingSpeed() < -0.1f)
        return false;
    const float own = PowerOf(driver), theirs = PowerOf(other);
    return 0.96f * own > theirs ||
           (theirs < 0.99f * own && other.pace.speedScale < 0.92f * driver.pace.speedScale) ||
           now < record.pullOutTime ||
           (other.slot->IsPlayer() && other.speed.targetSpeed > other.place.forwardSpeedAlongPath);
}

// m/s that the driver would gain with a free road.
float Encounter::EstimateClosingSpeed() const {
    if (const float gain = GainInFormation(driver, other); gain > 0) return gain;
    const SpeedPlan& plan = driver.speed;
    const DriverState state = driver.GetState();
    const float held = std::min(driver.place.rawSpeedRatio, 1.0f);
    // The driver's speed with a free road. It has a lower limit, so that a car that has come to a stop behind
    // the other one has something to gain too. Speed that a tow has added is not taken off: the car loses it
    // again, but not within a pass.
    const float free = std::max(SpeedCaps::lowest, driver.place.currentSpeed / ((1 + held) / 2));
    float closing = (free + std::min(free, neighbour.foundAt->lastCarSpeed + plan.trackSpeedMargin)) / 2 -
                    neighbour.neighbourLineSpeed;
    if (state == DriverState::readyForPitLane || state >= DriverState::formation)
        closing = std::max(0.0f, closing - 3);
    if (state != DriverState::racing) closing *= 1 - other.place.speedRatio;
    if (driver.line.drivingLineCount >= 2 && closing > 0.0001f)
        closing -= 0.25f * driver.GetVehicle().GetWindDrag();
    // The speed that the driver has saved up in the wake pays off under braking.
    if (closing > 0 && record.peakDraftValue > 0.1f &&
        (plan.cornerSpeedStep < -15 || plan.firstBrakeWaypoint))
        closing = (closing + std::min(record.peakDraftValue, plan.trackSpeedMargin)) / 2;
    return closing;
}

Encounter::Sides Encounter::MeasureRooms() const {
    Sides rooms;
    const float gap = neighbour.lateralGap;
    for (const Side side : {Side::left, Side::right}) {
        const float sign = SignOf(side), passLine = neighbour.neighbourOffset + sign * clearance;
        float& room = rooms[side];
        room = other.IsDriving()
                   ? RoomBeside(other, *neighbour.foundAt, other.place.lineError + sign * clearance)
                   : RoomBeside(driver, *neighbour.foundAt, passLine + sign * 0.5f);
        // On the side to which the other car lies, the way round it is longer.
        if (sign * gap > 0) room -= 5 * (std::abs(gap) + clearance) * (std::abs(gap) + clearance);
        const auto isTaken = [&](const Neighbour& third) {
            const bool behind = third.neighbourCar && third.relation == Relation::nextToDom;
            return behind && sign * third.lateralGap > 0 && sign * third.neighbourOffset < sign * passLine;
        };
        if (std::ranges::any_of(traffic.neighbours, isTaken)) room = 0;
    }
    return rooms;
}

// Scales the room on each side by how far the driver trusts it to stay free.
void Encounter::WeighRooms(Sides& rooms) const {
    if (neighbour.IsNeighbourSteady() || (other.slot->IsPlayer() && other.place.speedRatio <= 0.4f)) {
        for (const Side side : {Side::left, Side::right}) rooms[side] += (1 - other.place.speedRatio) * 50;
        return;
    }
    const float busy =
        std::max({0.0f, other.traffic.leftBusyUntil - now, other.traffic.rightBusyUntil - now});  // s
    const float gripLeft =
        std::max(0.0f, 1 - std::max(driver.pedals.frontGripMax, driver.pedals.rearGripMax));
    const float margin = driver.speed.trackSpeedMargin;
    for (const Side side : {Side::left, Side::right}) {
        const float towards = SignOf(side) * neighbour.lateralGap;
        float& room = rooms[side];
        room = (room - 75 * busy) * (1 - 0.2222f * std::clamp(towards, 0.0f, 4.5f)) * gripLeft;
        if (driver.line.drivingLineCount == 1 && margin < 40 && -SignOf(side) * driver.speed.turnSum > 0.05)
            room *= 0.025f * std::max(5.0f, margin);
        if (now < BusyUntil(driver, side) && towards > 0 && towards < 2) room = 0;
        if (busy > 0) room /= 2;
    }
}

// Reduces the room on a side where other cars or the pits are in the way.
void Encounter::CutRooms(Sides& rooms) const {
    float lower = driver.lateral.lateralMin, upper = driver.lateral.lateralMax;
    for (const Neighbour& third : traffic.neighbours) {
        if (!third.neighbourCar || !third.IsAlongside()) continue;
        if (third.lateralGap > 0)
            upper = std::min(upper, third.neighbourOffset - clearance);
        else
            lower = std::max(lower, third.neighbourOffset + clearance);
    }
    if (neighbour.neighbourOffset + clearance > upper) rooms.right *= 0.1f;
    if (neighbour.neighbourOffset - clearance < lower) rooms.left *= 0.1f;
    if (std::abs(neighbour.lateralGap) == Neighbour::overlapGap) rooms[SideOf(neighbour.lateralGap)] *= 0.2f;

    const DriverRoute& route = driver.route;
    if (driver.GetState() != DriverState::pitLaneDriving &&
        !(route.IsApproachingPit() && route.IsOffMainPath()))
        return;
    const float loss = route.pitEntryWaypoint ? 0 : 400;
    rooms = {rooms.left / 4 - loss, rooms.right / 4 - loss};
    if (route.pitEntryWaypoint) rooms[SideOf(route.pitSide)] -= 1000;
}

void Encounter::PlanPass() {
    float closing = EstimateClosingSpeed();
    if (IsFasterCar()) {
        const float bonus = now < record.pullOutTime ? 5 : 2 * PowerOf(driver) / PowerOf(other) - 1;
        closing = std::max(bonus, closing + bonus);
    }
    Sides rooms = MeasureRooms();
    WeighRooms(rooms);
    CutRooms(rooms);

    const float gap = neighbour.lateralGap, speed = driver.place.currentSpeed;
    const float sideStep = 1.5f * width - driver.talent.aggression,
                way = driver.ownLength / 2 + neighbour.neighbourDistance;
    const auto lasts = [speed](float room, float pace) {
        return room / std::max(0.001f, pace > 2 * speed ? speed : pace);
    };
    neighbour.rightTime = closing > 0.001f ? (way + std::max(0.0f, sideStep + gap)) / closing : 9999;
    neighbour.leftTime = closing > 0.001f ? (way + std::max(0.0f, sideStep - gap)) / closing : -1;
    neighbour.rightRatio = lasts(rooms.right, speed - gap);
    neighbour.leftRatio = lasts(rooms.left, speed + gap);

    const auto fits = [](float time, float ratio) { return time > 0 && time < std::min(longestPass, ratio); };
    const bool right = rooms.right > 10 && fits(neighbour.rightTime, neighbour.rightRatio);
    const bool left = fits(neighbour.leftTime, neighbour.leftRatio) && (!right || rooms.left > rooms.right);
    record.passDecision = left    ? PassDecision::leftPass
                          : right ? PassDecision::rightPass
                                  : PassDecision::stalking;
    // A driver who goes round a standing car must not change sides right in front of it.
    constexpr float standing = 3;  // m/s
    if (record.passDecision != PassDecision::stalking && other.place.currentSpeed < standing &&
        !driver.route.IsOffMainPath())
        record.passDecision = ChooseWayRound(driver, other, *neighbour.foundAt) == Side::left
                                  ? PassDecision::leftPass
                                  : PassDecision::rightPass;
    record.decisionHoldTime = now + driver.talent.aggression * 5;
}

bool Encounter::IsPassForbidden() const {
    if (IsOrderFrozen() && neighbour.neighbourLineSpeed > 10) return true;
    if (driver.GetState() == DriverState::pitLaneDriving &&
        driver.place.currentSpeed / 2 > -neighbour.relSpeed)
        return true;
    return lines >= 2 && !other.slot->IsPlayer() && std::abs(neighbour.lateralGap) < 2 &&
           driver.pace.speedScale < other.pace.speedScale && !IsFasterCar();
}

// Whether a car alongside the driver has the line on which the driver would pass. Going there all the same
// would mean to change the line back and forth in every step, and to drift into that car.
bool Encounter::IsLineTaken(Side side) const {
    const std::optional<int> line = FindLineBeside(side);
    return std::ranges::any_of(traffic.neighbours, [&](const Neighbour& third) {
        return third.neighbourCar && third.IsAlongside() && SideOf(third.lateralGap) == side &&
               (lines == 2 || third.neighbourCar->aiDriver->FindClosestLine(false) == line);
    });
}

// False when there is no way past on that side.
bool Encounter::Pass(Side side) {
    // A formation gives each driver a line, so there it moves aside without changing to another one.
    const bool changesLine = lines >= 2 && driver.GetState() != DriverState::formation;
    if (changesLine && IsLineTaken(side)) {
        record.passDecision = PassDecision::stalking;
        return false;
    }
    const float sign = SignOf(side), distance = neighbour.neighbourDistance;
    traffic.pushSide = int(sign);
    traffic.pushUntil = now + driver.talent.aggression + 1;
    driver.AskToYield(other, side);
    if (other.traffic.passingSide == int(sign)) {
        record.passDecision = PassDecision::stalking;
        return false;
    }
    traffic.passingSide = int(sign);

    const float movedOut = -sign * neighbour.lateralGap;
    if (movedOut < width && distance < driver.ownLength) driver.LowerSpeedCap(other.place.currentSpeed, true);
    // The driver comes up no faster than it can move out.
    constexpr float sidestep = 2;  // m/s
    if (movedOut < width)
        driver.LowerSpeedCap(
            other.place.currentSpeed + sidestep * std::max(distance, 0.0f) / (width - movedOut), true);
    // Behind a car in trouble, which may stand still, the driver keeps its stopping distance: the place
    // beside that car may be taken.
    const bool inTrouble = other.place.speedRatio <= 0.5f;
    if (movedOut < width && inTrouble)
        driver.LowerSpeedCap(SpeedThatStillStops(other.place.currentSpeed, distance - driver.ownLength / 2),
                             true);
    if (IsOtherOffRoad())
        driver.LowerSpeedCap((distance * 0.5f + 10) * std::abs(neighbour.lateralGap) / clearance +
                                 other.place.currentSpeed + 1,
                             true);

    if (changesLine) {
        // Once clear of a car in trouble, the driver keeps its line. Otherwise a second car that stands on
        // the other side of the road would make it change lines back and forth in every step.
        const bool clear = inTrouble && movedOut >= clearance;
        if (!clear && !TakeLineBeside(side, false, 0.0075f, 20))
            driver.LimitSpeedBehind(neighbour, 2, 1, true);
        // A car in trouble may stand anywhere, also across the line beside its own, so the driver moves aside
        // as well.
        if (!inTrouble) return true;
    }
    // Quick enough to be out of the other car's way when the two meet.
    const float rate =
        (clearance - movedOut) * -neighbour.relSpeed / std::max(distance, 1.0f) * AIDriver::stepInterval;
    const float base =
        side == Side::left ? driver.lateral.baseAvoidRateLeft : driver.lateral.baseAvoidRateRight;
    BoundShift(side, neighbour.neighbourOffset + sign * clearance, std::max(base, rate));
    const float squeeze = side == Side::left ? traffic.edgeSqueezeLeft : traffic.edgeSqueezeRight;
    if (squeeze < 0.6f || neighbour.relSpeed > 1.5f)
        record.decisionHoldTime = std::min(record.decisionHoldTime, now);
    return true;
}

void AIDriver::AskToYield(AIDriver& other, Side passing) const {
    const Vehicle& car = other.GetVehicle();
    if (car.IsOnPitLane() || other.state == DriverState::gimpped || car.fuel <= 0.001f) return;
    if (!HasRightOfWay(*slot->scoring, *other.slot->scoring)) return;
    other.lateral.lateralTarget = -3 * SignOf(passing);
    other.lateral.yieldUntil = driverClock + 2;
}

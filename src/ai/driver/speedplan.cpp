// How fast an AI driver may go: it brakes in thought along the path ahead, and sees how much speed it would
// have in hand at each waypoint.
#include <algorithm>
#include <optional>

#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

constexpr float noMargin = 9999;       // m/s: more than any margin that the scan finds
constexpr float stopCurvature = 0.8f;  // 1/m: a bend that can only be taken at a walk
constexpr float decidedTurn = 0.25f;   // the `turnSum` from which on the next bend's side is known
constexpr int mostScannedWaypoints = 400;

float Deceleration(const AIDriver& driver, const Waypoint& waypoint, float speed) {
    const WaypointLine& line = LineOf(waypoint, driver.line.currentLine);
    const Vehicle& car = driver.GetVehicle();
    return car.EstimateDeceleration(speed, line.crestCurvature, line.turnCurvature, line.gravity,
                                    car.GetGripAt(waypoint));
}

// m/s² by which the tyres brake less behind another car, whose wake takes downforce off them.
float GetGripLossInWake(const Vehicle& car) {
    const PerformanceTables& performance = car.performance;
    const float weight = car.mass * gravityF, grip = performance.brakingGrip.At(weight) / weight;
    return grip * car.downforce * car.GetWindDrag() / std::max(performance.effectiveDrag, 0.01f);
}

float LengthBetween(const Waypoint& from, const Waypoint& to) {
    return &to == from.next ? from.segmentLength : from.partnerDistance;
}

// --- stopping at a place --------------------------------------------------------------------------

struct Spot {
    const Waypoint& waypoint;
    VehicleSlot::Place place;
    float range;  // m before the spot at which the driver begins to aim for it
    DriverState stateThere;
};

// m to go to the spot, below 0 when the car has passed it; none while the spot is farther away than its
// range.
std::optional<float> MeasureTo(const AIDriver& driver, const Spot& spot) {
    const DriverRoute& route = driver.route;
    float distance = -driver.place.alongSegment;
    const Waypoint* at = route.Behind();
    for (int i = 0; at != &spot.waypoint; ++i) {
        const Waypoint* next = i == 0 ? route.Ahead() : AIDriver::NextWaypointOnRoute(route.routeId, *at);
        if (!next || i == DriverRoute::lookAheadCount + 30) return std::nullopt;
        distance += LengthBetween(*at, *next);
        if (distance > spot.range) return std::nullopt;
        at = next;
    }
    const bool hasDirection = DirectionAt(*route.Ahead()).LengthSquared() > 0.0001f;
    const float straight = Dot(spot.waypoint.position - driver.place.position,
                               DirectionAt(hasDirection ? *route.Ahead() : *route.Behind()));
    return distance < 16 || straight > 0.85f * distance ? straight : distance;
}

void StopAtSpot(AIDriver& driver, const Spot& spot) {
    driver.controls.throttleOut = 0;
    driver.controls.brakeOut = 1;
    if (driver.place.currentSpeed >= 0.5f) return;
    Vehicle& car = driver.GetVehicle();
    car.StopMotion();
    car.SetReferencePose(spot.place.angles, spot.place.position, true);
    driver.SetState(spot.stateThere);
    driver.SetRouteId(DriverRoute::mainPath);
    driver.route.inPitLane = false;
    driver.lateral.lateralOverride = driver.lateral.lateralShift = 0;
    driver.line.lineChoiceEarliest = -1;
    driver.speed.atSpot = true;
}

struct Approach {
    bool stopping = false;
    bool arrived = false;
    float mostEffort = 1;
    std::optional<float> distance;  // m
};

Approach Aim(AIDriver& driver, const Spot& spot) {
    Approach approach{.stopping = true, .distance = MeasureTo(driver, spot)};
    approach.arrived = approach.distance && *approach.distance <= 0;
    if (approach.arrived) StopAtSpot(driver, spot);
    return approach;
}

Approach ApproachStop(AIDriver& driver) {
    const DriverRoute& route = driver.route;
    VehicleSlot& slot = *driver.slot;
    if (!driver.IsDriving()) return {};
    constexpr int32_t middleSector = 1;
    if (route.gridPathWaypoint && game->GetSessionPhase() == SessionPhase::formationLap &&
        slot.scoring->sector != middleSector) {
        Approach approach = Aim(
            driver, {*route.gridPathWaypoint, slot.GetGridLocation(), 60, DriverState::onGridAfterFormation});
        approach.mostEffort = 0.5f;
        return approach;
    }
    if (!route.IsApproachingPit() || !route.pitEntryWaypoint) return {};
    const LocationEntry parking = aiDatabase->GetAuxLocation(1);
    const Spot spot{*route.pitEntryWaypoint,
                    slot.IsSafetyCar() ? VehicleSlot::Place{parking.position, parking.orientation}
                                       : slot.GetPitLocation(),
                    std::min(route.pitSide * route.pitSide + 12, 28.0f), DriverState::waitingOnPitCrew};
    Approach approach = Aim(driver, spot);
    if (approach.distance) approach.mostEffort = std::min(1.0f, *approach.distance / spot.range + 0.5f);
    return approach;
}

// --- the scan -------------------------------------------------------------------------------------

// m by which traffic keeps the car off its line; that makes the bends tighter.
struct Displacement {
    float left = 0, right = 0;
};

Displacement MeasureDisplacement(const AIDriver& driver) {
    if (driver.place.currentSpeed <= 15 || DoesEditorForceAnyLine()) return {};
    const DriverTraffic& traffic = driver.traffic;
    const float error = driver.place.lineError, shift = driver.lateral.lateralShift;
    Displacement use{-std::min({error, shift, 0.0f}), std::max({error, shift, 0.0f})};
    if (driver.line.drivingLineCount == 1) {
        constexpr float lane = 3.5f;  // m
        if (!traffic.leftClear) use.right += lane;
        if (!traffic.rightClear) use.left += lane;
    }
    float scale = aiDatabase->slowwhenpushed;
    if (traffic.pushSide * driver.speed.turnSum > decidedTurn) scale *= 1 - playerFile->aiAggression;
    if (driver.GetVehicle().driveLayout == Vehicle::frontDrive) scale *= 2.5f;
    if (traffic.pushSide != 0) scale *= (1 - driver.talent.aggression) * 0.66f;
    return {std::max(use.left, use.right) * scale, use.right * scale};
}

class SpeedScan {
  public:
    SpeedScan(AIDriver& who, const Approach& stop);
    void Run();

  private:
    float FindCurvature(const Waypoint& waypoint) const;
    void AddToTurnSum(const Waypoint& waypoint, float curvature);
    float Tighten(const Waypoint& waypoint, float curvature) const;
    float FindAllowedSpeed(const Waypoint& waypoint, float curvature, bool first);
    void AnnounceArrival(const Waypoint& waypoint) const;
    float ChooseEffort(const Waypoint& waypoint, const Waypoint& next, float allowed);
    void Brake(float length, float deceleration);

    AIDriver& driver;
    SpeedPlan& plan;
    const Vehicle& car;
    const Approach& approach;
    const Displacement displacement;
    const float windDrag, wakeLoss;  // m/s² at the present speed
    float cornering = 1, stiffness = 1;
    float endSpeed = 0;  // m/s; so slow, the driver can take any corner, and the scan ends

    float reachable;               // m/s at the scanned waypoint, had the car braked from now on
    float distance = 0, time = 0;  // m, s
    float lastCornerSpeed = 0;
    float turnWeight = 10;
};

SpeedScan::SpeedScan(AIDriver& who, const Approach& stop)
    : driver(who),
      plan(who.speed),
      car(who.GetVehicle()),
      approach(stop),
      displacement(MeasureDisplacement(who)),
      windDrag(car.GetWindDrag()),
      wakeLoss(GetGripLossInWake(car)),
      reachable(who.place.currentSpeed) {
    if (driver.slot->IsSafetyCar())
        cornering = 0.9f;
    else if (driver.traffic.pushSide == 0)
        cornering =
            std::lerp(1.0f, driver.pace.speedScale * driver.pace.lightFactor, driver.talent.cornerEffect);
    stiffness = driver.driverClock < driver.mistakes.mistakeTimer1
                    ? 0.65f
                    : std::clamp(aiDatabase->AIBrakingStiffness[size_t(std::clamp(car.driveLayout, 0, 2))],
                                 0.05f, 1.0f);
    const DriverRoute& route = driver.route;
    if (approach.stopping || route.gridPathWaypoint || route.IsOffMainPath()) return;
    constexpr float fastBend = 25;
    const float slowest = driver.estimates.minCornerSpeed;
    // The scan may end at the speed of the slowest bend. Where all bends are fast it may not: a car may stand
    // on the road beyond the next bend.
    if (slowest < fastBend) endSpeed = 0.9f * slowest;
}

float SpeedScan::FindCurvature(const Waypoint& waypoint) const {
    const DriverRoute& route = driver.route;
    const bool turnsIntoPit =
        route.IsApproachingPit() && waypoint.branch && waypoint.branch->branchId == route.routeId;
    if (waypoint.IsChainEnd() || turnsIntoPit) return stopCurvature;
    const auto of = [&](const Waypoint& at) { return LineOf(at, driver.line.currentLine).turnCurvature; };
    if (playerFile->autoLineSmooth == 0 || !waypoint.prev) return of(waypoint);
    return (of(*waypoint.prev) + of(waypoint) + of(*waypoint.next)) / 3;
}

void SpeedScan::AddToTurnSum(const Waypoint& waypoint, float curvature) {
    if (std::abs(plan.turnSum) < decidedTurn) {
        plan.turnSum += turnWeight * curvature;
        turnWeight = std::max(1.0f, turnWeight - 1);
    }
    if (&waypoint == driver.route.lookAhead[size_t(driver.aim.targetSegment)])
        plan.turnSumAtTarget = plan.turnSum;
}

float SpeedScan::Tighten(const Waypoint& waypoint, float curvature) const {
    constexpr float straight = 9999;  // m of radius
    if (displacement.left == 0 || std::abs(curvature) * straight <= 1) return curvature;
    const LateralControl& lateral = driver.lateral;
    const auto loss = [](float use, float room) {
        const float factor = std::max(0.0f, use - room) + 1;
        return factor * factor * use;
    };
    const float left =
        loss(displacement.left, std::min(waypoint.roadLeft, lateral.lateralOffset - lateral.lateralRoomLeft));
    const float right = loss(displacement.right,
                             std::min(waypoint.roadRight, lateral.lateralRoomRight - lateral.lateralOffset));
    const float radius = 1 / std::abs(curvature);
    return std::copysign(1 / (radius - std::min(0.3f * radius, std::max(left, right))), curvature);
}

float SpeedScan::FindAllowedSpeed(const Waypoint& waypoint, float curvature, bool first) {
    const WaypointLine& line = LineOf(waypoint, driver.line.currentLine);
    const PathPlace& place = driver.place;
    const bool safetyCar = driver.slot->IsSafetyCar();
    float allowed =
        car.EstimateCornerSpeed(line.gravity, line.crestCurvature, curvature, car.GetGripAt(waypoint)) *
        cornering;
    if (!first) plan.cornerSpeedStep = allowed - lastCornerSpeed;
    lastCornerSpeed = allowed;
    if (safetyCar)
        allowed = std::max(0.0f, allowed - 0.5f * driver.pedals.frontGripMax * driver.pedals.frontGripMax);
    if (first && approach.distance)
        allowed = std::max(0.0f, *approach.distance / std::max(place.currentSpeed, 0.01f) *
                                     Deceleration(driver, waypoint, place.currentSpeed));

    if (driver.line.currentLine == driver.talent.drivingLine && place.speedRatio > 0.5f)
        allowed += driver.GetLearnedSpeed(waypoint) * place.speedRatio;
    if (waypoint.specialEvent == Waypoint::speedLimit && !safetyCar)
        allowed = std::min(allowed, steward->rules.pitSpeedLimit);
    if (distance > 10 && driver.GetState() != DriverState::lookingForGrid) {
        driver.CollectObstacles(waypoint, time, reachable);
        allowed = std::min(allowed, driver.AvoidObstacles(waypoint, reachable, distance));
    }
    return allowed;
}

void SpeedScan::AnnounceArrival(const Waypoint& waypoint) const {
    if (driver.recovery.waitingToRejoin) return;
    for (size_t i = 0; i < waypoint.occupants.size() && waypoint.occupants[i] >= 0; ++i) {
        const VehicleSlot* other = waypoint.GetOccupant(int(i));
        if (!other || other == driver.slot) continue;
        float& arrival = other->aiDriver->recovery.arrivalTime;
        arrival = std::min(arrival, time);
    }
}

// The nearer a bend takes the tyres to their limit, the less they can brake.
float SpeedScan::ChooseEffort(const Waypoint& waypoint, const Waypoint& next, float allowed) {
    float effort;
    if (&next != waypoint.next) {
        effort = 0.8f;
    } else if (waypoint.branchId != Waypoint::mainPath) {
        effort = std::exchange(plan.atSpot, false) ? 0.75f : game->IsRaceSession() ? 1 : 0.5f;
    } else {
        const float inHand = std::max(0.0f, allowed - reachable),
                    needed = driver.talent.corneringCaution * reachable;
        effort = std::max(0.1f, (inHand < needed ? inHand / needed : 1) * stiffness);
    }
    return std::min(effort, approach.mostEffort);
}

void SpeedScan::Brake(float length, float deceleration) {
    constexpr float standing = 2;  // m/s
    const float discriminant = reachable * reachable - 2 * deceleration * length;
    if (reachable > standing && discriminant > 0) {
        const float needed = std::max(0.0f, 2 * length / (reachable + std::sqrt(discriminant)));
        time += needed;
        reachable = std::min(reachable - deceleration * needed, reachable - 0.5f);
    } else if (reachable > standing) {  // the car comes to rest on the way
        time += reachable / deceleration;
        reachable = 0;
    }
    if (reachable <= standing) reachable = 0;
}

void SpeedScan::Run() {
    const DriverRoute& route = driver.route;
    const float speed = driver.place.currentSpeed;
    plan.trackSpeedMargin = noMargin;
    plan.turnSum = plan.cornerSpeedStep = 0;
    plan.firstBrakeWaypoint = nullptr;
    plan.initialDecel = Deceleration(driver, *route.Ahead(), speed);
    driver.traffic.obstacleCount = 0;

    const Waypoint* waypoint = route.Behind();
    for (int i = 0; i < mostScannedWaypoints; ++i) {
        const bool first = i == 0;
        float curvature = FindCurvature(*waypoint);
        AddToTurnSum(*waypoint, curvature);
        curvature = Tighten(*waypoint, curvature);
        float allowed = FindAllowedSpeed(*waypoint, curvature, first);
        AnnounceArrival(*waypoint);
        const bool tightest = allowed - reachable <= plan.trackSpeedMargin;
        if (tightest) plan.trackSpeedMargin = allowed - reachable;

        const Waypoint* next =
            first ? route.Ahead() : AIDriver::NextWaypointOnRoute(route.routeId, *waypoint);
        if (!next || next == waypoint) break;
        const float effort = ChooseEffort(*waypoint, *next, allowed);
        const float length = LengthBetween(*waypoint, *next) - (first ? driver.place.alongSegment : 0);
        distance += length;
        if (waypoint == route.gridPathWaypoint ||
            (route.IsApproachingPit() && waypoint == route.pitEntryWaypoint))
            allowed = endSpeed;
        if (allowed < speed && !plan.firstBrakeWaypoint) plan.firstBrakeWaypoint = waypoint;

        const WaypointLine& line = LineOf(*waypoint, driver.line.currentLine);
        const float slowed = reachable / std::max(speed, 1.0f);
        const float deceleration = (car.EstimateDeceleration(reachable, line.crestCurvature, curvature,
                                                             line.gravity, car.GetGripAt(*waypoint)) -
                                    wakeLoss * slowed * slowed) *
                                       effort -
                                   windDrag;
        if (first) plan.initialDecel = deceleration, plan.initialEffort = effort;
        Brake(length, deceleration);
        if (tightest && reachable >= allowed) plan.brakingPointTime = driver.driverClock + 1;
        if (reachable <= endSpeed) break;
        waypoint = next;
    }
    if (reachable < endSpeed) plan.trackSpeedMargin = std::min(plan.trackSpeedMargin, std::max(10.0f, speed));
}

// --- the pedals that follow from it ---------------------------------------------------------------

void PressPedalsForMargin(AIDriver& driver) {
    SpeedPlan& plan = driver.speed;
    PedalControl& pedals = driver.pedals;
    const float previous = pedals.filter.previousTrackSpeedMargin;
    const float margin = plan.trackSpeedMargin =
        pedals.filter.Filter(pedals.history.SmoothMargin(plan.trackSpeedMargin));

    const float lastThrottle = driver.controls.throttleOut;
    driver.controls.throttleOut = 1;
    driver.controls.brakeOut = 0;
    const float twoSteps = 2 * AIDriver::stepInterval / plan.initialEffort;
    driver.ApplySpeedError(
        margin - std::max(0.0f, previous - margin), std::max(0.1f, plan.availableAccel) * 0.5f,
        std::max(0.1f, plan.initialDecel) * twoSteps, std::max(0.05f, CoastDeceleration(driver)) * twoSteps);
    pedals.brakeEffort = plan.initialEffort;

    if (driver.GetState() != DriverState::racing) return;
    float& throttle = driver.controls.throttleOut;
    // A lesser driver opens the throttle more slowly.
    const float most = lastThrottle + 0.1f * driver.talent.speed * driver.talent.speed;
    throttle = std::lerp(throttle, std::min(throttle, most), driver.talent.accelerationEffect);
}

}  // namespace

void AIDriver::PlanSpeed() {
    route.Behind()->lastCarSpeed = place.currentSpeed;
    route.Behind()->lastCarSlot = slot->index;
    const Approach approach = ApproachStop(*this);
    if (approach.arrived) return;
    SpeedScan(*this, approach).Run();

    const float held = driverClock < speed.brakingPointTime ? place.currentSpeed : speed.targetSpeed;
    speed.targetSpeed = std::min(held * 0.92f, speed.targetSpeed + speed.availableAccel * stepInterval);
    PressPedalsForMargin(*this);
}

// Keeping station: in the formation lap and behind the safety car.
#include <algorithm>

#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "foundation/random.h"
#include "game/dynman.h"
#include "game/game.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

constexpr float closeRange = 50;     // m within which the straight distance counts
constexpr float lostTouch = 100;     // m behind at which nobody waits any more
constexpr float catchingUp = 1.9f;   // times the formation speed
constexpr float cautionPace = 0.8f;  // likewise

float FormationSpeed() { return steward->rules.formationSpeed; }

float StraightGap(const AIDriver& driver, const VehicleSlot& to) {
    return (to.aiDriver->place.position - driver.place.position).Length();
}

// The heads of two lines come to the flag abreast and at the formation speed, whoever drives the other car.
// One that has dropped out of the formation is not waited for.
float SpeedAbreast(const AIDriver& driver, const VehicleSlot& alongside) {
    constexpr float lead = 3, slowest = 0.75f;  // m, of the formation speed
    const float behind = driver.slot->scoring->GetDistanceTo(alongside), pace = FormationSpeed();
    return std::clamp(alongside.aiDriver->place.currentSpeed + (behind + lead) * 0.8f, slowest * pace,
                      pace + std::clamp(behind * 0.5f, 0.0f, pace));
}

float SpeedAtHeadOfLine(AIDriver& driver, const VehicleSlot* alongside) {
    const bool paced = safetyCar.deployed && trackOrder.Contains(*driver.slot);
    // The safety car slows down as it turns off into the pits. That is no reason to do the same.
    const bool paceCarTurnsOff = paced && dynMan->GetSafetyCar().aiDriver->route.IsOffMainPath();
    if (alongside && (!paced || paceCarTurnsOff) && !driver.route.IsOffMainPath())
        return SpeedAbreast(driver, *alongside);
    float gap = closeRange, pace = 2 * FormationSpeed();
    if (paced) {
        const Vehicle& paceCar = *dynMan->GetSafetyCar().vehicle;
        gap = driver.slot->scoring->GetFollowDistance();
        pace = (paceCar.velocity + paceCar.acceleration * 0.4f).Length();
    }
    if (gap < 20) driver.LowerSpeedCap(pace - (4 - std::max(0.0f, gap) * 0.1f), true);
    // The heads of two lines keep level. That is no reason to drop back from the safety car.
    const float level = alongside ? driver.slot->scoring->GetDistanceTo(*alongside) : -lostTouch;
    if (level > -lostTouch && !driver.route.IsOffMainPath()) gap = std::min(gap, level + 15);
    const bool rolling =
        game->GetSessionPhase() == SessionPhase::formationLap && steward->startType == StartType::rolling;
    return std::min((gap - 10) * 0.2f + pace,
                    paced && !rolling ? gap - 20 + FormationSpeed() : 2 * FormationSpeed());
}

float SpeedBehind(const AIDriver& driver, const VehicleSlot& leader, float distance) {
    const PathPlace& ahead = leader.aiDriver->place;
    const float closing = driver.place.currentSpeed - ahead.currentSpeed;
    const float spare = distance - (leader.aiDriver->ownLength + 2);
    return ahead.currentSpeed + (closing < 0 ? spare * 0.2f : (spare - 2 * closing) * 0.4f);
}

float SpeedInLine(const AIDriver& driver, const VehicleSlot& followed, const VehicleSlot* alongside) {
    const bool inPits = driver.route.IsOffMainPath();
    float distance = inPits ? 0 : driver.slot->scoring->GetFollowDistance();
    if (distance >= 0 && distance < closeRange) {
        // The width of the road is no gap: a car beside the one that it follows would keep it out of the
        // line.
        const float straight = StraightGap(driver, followed);
        distance = inPits ? straight : std::min(distance, straight);
    }
    float speed = SpeedBehind(driver, followed, distance);

    // The two lines stay abreast, unless the other one is held up.
    const VehicleSlot* const diagonal = alongside ? trackOrder.GetFollowedSlot(*alongside) : nullptr;
    const float level = diagonal ? driver.slot->scoring->GetDistanceTo(*diagonal) : -lostTouch;
    if (level > -lostTouch && diagonal->scoring->GetFollowDistance() < lostTouch) {
        distance = level;
        if (inPits || (distance >= 0 && distance < closeRange)) distance = StraightGap(driver, *diagonal) + 3;
        speed = std::min(speed, SpeedBehind(driver, *diagonal, distance));
    }
    return std::min(speed, 2 * FormationSpeed());
}

// In a formation lap the two lines wait for each other. At a restart the lapped cars come up beside the
// others, who do not wait: one that cannot get past the queue would tear it apart.
float FollowInOrder(AIDriver& driver) {
    const bool waits =
        game->GetSessionPhase() == SessionPhase::formationLap || !trackOrder.IsInFirstLine(*driver.slot);
    return driver.GetFollowSpeed(trackOrder.GetFollowedSlot(*driver.slot),
                                 waits ? trackOrder.GetAlongside(*driver.slot) : nullptr);
}

// Who waits for a car that is still behind leaves it room to come by, and does not hold up everybody else.
float KeepMoving(const AIDriver& driver, float cap) {
    return driver.line.drivingLineCount >= 2 ? std::max(cap, 0.75f * FormationSpeed()) : cap;
}

bool MayLeaveLineFor(const AIDriver& driver, int lineId) {
    return driver.line.currentLine != lineId && !driver.route.IsOffMainPath() &&
           driver.driverClock > driver.line.lineChangeLockout;
}

// Others are between it and the car that it follows. With a second line on the left there is no way past
// them.
bool IsCutOff(const AIDriver& driver) {
    if (trackOrder.second.Count() > 0) return false;
    const VehicleSlot* const followed = trackOrder.GetFollowedSlot(*driver.slot);
    const float gap = driver.slot->scoring->GetFollowDistance();
    return std::ranges::any_of(driver.traffic.neighbours, [&](const Neighbour& neighbour) {
        const VehicleSlot* const other = neighbour.neighbourCar;
        return other && other != followed && !other->IsSafetyCar() && neighbour.neighbourDistance > 0 &&
               neighbour.neighbourDistance < gap - driver.ownLength;
    });
}

// On the left, where nobody queues.
bool MustGainPosition(const AIDriver& driver, float cap) {
    return cap > catchingUp * FormationSpeed() || !trackOrder.IsInFirstLine(*driver.slot) || IsCutOff(driver);
}

// The caution may have ended while the car was in the pits, where no word reached it.
void NoticeEndOfCaution(AIDriver& driver) {
    if (steward->caution.state != YellowState::none) return;
    if (game->GetSessionPhase() == SessionPhase::green) driver.OnRaceEvent(RaceEvent::racePhaseChanged);
}

}  // namespace

// In a formation lap it waits for the heads of the lines where they cannot keep the formation speed in the
// bends, but not for one that has stayed behind altogether.
float GetSafetyCarPace() {
    constexpr float close = 30, lost = 250, slowest = 0.6f;  // m, m, of the formation speed
    const VehicleSlot* const head = trackOrder.SlotAtIndex(0);
    if (!head || game->GetSessionPhase() != SessionPhase::formationLap) return FormationSpeed();
    float behind = 0;
    for (const VehicleSlot* slot : {head, trackOrder.GetAlongside(*head)}) {
        const float gap = slot ? slot->scoring->GetDistanceTo(dynMan->GetSafetyCar()) : 0;
        if (gap < lost) behind = std::max(behind, gap);
    }
    return FormationSpeed() * std::clamp(1 - (behind - close) * 0.01f, slowest, 1.0f);
}

void SetFormationLine(AIDriver& driver) {
    driver.ChangeDrivingLine(GetGridColumnLine(*driver.slot), 0.005f, true);
}

void DriveInFormation(AIDriver& driver) {
    SpeedCaps& caps = driver.caps;
    driver.lateral.lateralOffset = 0;
    if (driver.slot->IsSafetyCar()) {
        caps.softSpeedCap = FormationSpeed();
    } else {
        SetFormationLine(driver);
        caps.softSpeedCap = FollowInOrder(driver);
    }
    caps.softSpeedCap += 2 * std::max(0.0f, caps.speedFloorTime - driver.driverClock);

    if (driver.slot->scoring->phase != RacePhase::started) return;
    driver.SetState(DriverState::restart);
    driver.SetRouteId(DriverRoute::mainPath);
    driver.route.gridPathWaypoint = nullptr;
    driver.start.beforeFirstLine = true;
    driver.ChooseStartLine();
    driver.ResetLateralOffset();
    driver.line.lineChoiceEarliest = driver.driverClock + float(RunTimeRandom() % 500 + 200) * 0.02f;
}

void FileUpUnderYellow(AIDriver& driver) {
    LineChoice& line = driver.line;
    if (MayLeaveLineFor(driver, LineId::right)) {
        if (line.tryingSince < 0) line.tryingSince = driver.driverClock;
        if (driver.ChangeDrivingLine(LineId::right, 0.005f, driver.driverClock > line.tryingSince + 5))
            line.tryingSince = -1;
    }
    float cap = FollowInOrder(driver);
    if (driver.driverClock < safetyCar.deployTime) cap = std::min(cap, cautionPace * FormationSpeed());
    cap = KeepMoving(driver, cap);
    driver.caps.softSpeedCap = cap;
    if (MustGainPosition(driver, cap)) driver.SetState(DriverState::yellowGainPosition);
    NoticeEndOfCaution(driver);
}

void HeadForPitsUnderYellow(AIDriver& driver) {
    const float cap = driver.GetFollowSpeed(trackOrder.GetFollowedSlot(*driver.slot), nullptr);
    const bool isAhead = driver.route.IsOffMainPath() || driver.slot->scoring->GetFollowDistance() >= 0;
    driver.caps.softSpeedCap = isAhead ? cap : KeepMoving(driver, cap);
}

void GainPositionUnderYellow(AIDriver& driver) {
    if (MayLeaveLineFor(driver, LineId::left)) driver.ChangeDrivingLine(LineId::left, 0.005f, false);
    driver.caps.softSpeedCap = std::max(cautionPace * FormationSpeed(), FollowInOrder(driver));
    if (!MustGainPosition(driver, driver.caps.softSpeedCap)) driver.SetState(DriverState::yellowFileUp);
    NoticeEndOfCaution(driver);
}

float AIDriver::GetFollowSpeed(const VehicleSlot* followed, const VehicleSlot* alongside) {
    constexpr float step = 0.1f;  // m/s
    const float wanted = std::max(SpeedCaps::lowest, followed ? SpeedInLine(*this, *followed, alongside)
                                                              : SpeedAtHeadOfLine(*this, alongside));
    const float rise = step + (followed ? 0.005f * followed->aiDriver->place.currentSpeed : 0);
    float& result = caps.followSpeed;
    result = std::max(0.0f, wanted > result + rise ? result + rise : std::min(wanted, result - step));

    const bool comesByQuickly =
        safetyCar.deployed && !safetyCar.waitingForLeader && result > 1.25f * FormationSpeed();
    if (comesByQuickly && StraightGap(*this, dynMan->GetSafetyCar()) < 40) safetyCar.HoldDrivingLine();
    return result;
}

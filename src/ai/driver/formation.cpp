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

constexpr float closeRange = 50;     // m; a shorter gap is measured straight, not along the lap
constexpr float lostTouch = 100;     // m; nobody waits for a car that is farther behind
constexpr float catchingUp = 1.9f;   // times the formation speed
constexpr float cautionPace = 0.8f;  // times the formation speed

float StraightGap(const AIDriver& driver, const VehicleSlot& to) {
    return (to.aiDriver->place.position - driver.place.position).Length();
}

// The first cars of the two lines come to the flag side by side and at the formation speed, also when a
// person drives the other one. A car that has dropped out of the formation slows this one only a little.
float SpeedAbreast(const AIDriver& driver, const VehicleSlot& alongside) {
    constexpr float lead = 3, slowest = 0.75f;  // m, share of the formation speed
    const float behind = driver.slot->scoring->GetDistanceTo(alongside), pace = FormationSpeed();
    return std::clamp(alongside.aiDriver->place.currentSpeed + (behind + lead) * 0.8f, slowest * pace,
                      pace + std::clamp(behind * 0.5f, 0.0f, pace));
}

// Whether the green flag was withheld, so that the leader runs one more lap without the safety car. The field
// closes up on that lap only if he keeps the formation speed.
bool GoesRoundAgain(const VehicleSlot& leader) {
    constexpr float lastPartOfLap = 0.75f;
    const Caution& caution = steward->caution;
    return caution.state == YellowState::lastLap && dynMan->IsSafetyCarInUse() && !safetyCar.deployed &&
           safetyCar.lapsRun + leader.scoring->cautionLaps >= caution.laps &&
           leader.scoring->lapDistance < lastPartOfLap * aiDatabase->lap_length;
}

float SpeedAtHeadOfLine(AIDriver& driver, const VehicleSlot* alongside) {
    const bool paced = safetyCar.deployed && trackOrder.Contains(*driver.slot);
    // The safety car slows down as it turns off into the pits. The car behind it must not.
    const bool paceCarTurnsOff = paced && dynMan->GetSafetyCar().aiDriver->route.IsOffMainPath();
    if (alongside && (!paced || paceCarTurnsOff) && !driver.route.IsOffMainPath())
        return SpeedAbreast(driver, *alongside);
    if (GoesRoundAgain(*driver.slot)) return FormationSpeed();
    float gap = closeRange, pace = 2 * FormationSpeed();
    if (paced) {
        const Vehicle& paceCar = *dynMan->GetSafetyCar().vehicle;
        gap = driver.slot->scoring->GetFollowDistance();
        pace = (paceCar.velocity + paceCar.acceleration * 0.4f).Length();
    }
    if (gap < 20) driver.LowerSpeedCap(pace - (4 - std::max(0.0f, gap) * 0.1f), true);
    // The first cars of the two lines keep level. They do so with a few metres to spare, so as not to drop
    // back from the safety car.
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
        // A car that is beside the one that it follows has no gap to it, however wide the road. If the width
        // counted as a gap, the car would stay there and never fall in behind.
        const float straight = StraightGap(driver, followed);
        distance = inPits ? straight : std::min(distance, straight);
    }
    float speed = SpeedBehind(driver, followed, distance);

    // The two lines stay side by side, unless the other line is held up.
    const VehicleSlot* const diagonal = alongside ? trackOrder.GetFollowedSlot(*alongside) : nullptr;
    const float level = diagonal ? driver.slot->scoring->GetDistanceTo(*diagonal) : -lostTouch;
    if (level > -lostTouch && diagonal->scoring->GetFollowDistance() < lostTouch) {
        distance = level;
        if (inPits || (distance >= 0 && distance < closeRange)) distance = StraightGap(driver, *diagonal) + 3;
        speed = std::min(speed, SpeedBehind(driver, *diagonal, distance));
    }
    return std::min(speed, 2 * FormationSpeed());
}

// In a formation lap the two lines wait for each other. At a restart the lapped cars come up in a second
// line. The first line does not wait for them: a lapped car that cannot get past the queue would tear it
// apart.
float FollowInOrder(AIDriver& driver) {
    const bool waits =
        game->GetSessionPhase() == SessionPhase::formationLap || !trackOrder.IsInFirstLine(*driver.slot);
    return driver.GetFollowSpeed(trackOrder.GetFollowedSlot(*driver.slot),
                                 waits ? trackOrder.GetAlongside(*driver.slot) : nullptr);
}

// Where there are two lines, a driver does not wait for a car that he has to follow but that is still behind
// him: it passes on the other line. Only a driver ahead of the leader slows down, to let him past. A driver
// close behind the car that he follows leaves it room to come in, but does not queue behind one that dawdles.
float KeepMoving(const AIDriver& driver, float cap) {
    constexpr float waiting = 0.75f, dawdling = 0.65f;  // shares of the formation speed
    if (driver.line.drivingLineCount < 2) return cap;
    const VehicleScoring& scoring = *driver.slot->scoring;
    const VehicleSlot* const leader = trackOrder.SlotAtIndex(0);
    const bool isPast = scoring.GetFollowDistance() < 0;
    if (!isPast && cap > dawdling * FormationSpeed()) return cap;
    const bool keepsPace = isPast && leader && scoring.GetDistanceTo(*leader) > 0;
    return std::max(cap, (keepsPace ? 1 : waiting) * FormationSpeed());
}

bool MayLeaveLineFor(const AIDriver& driver, int lineId) {
    return driver.line.currentLine != lineId && !driver.route.IsOffMainPath() &&
           driver.driverClock > driver.line.lineChangeLockout;
}

// Whether other cars are between the driver and the car that it has to follow. When a second line queues on
// the left, there is no way past them, so that does not count.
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

// Whether the driver has to pass others to get to its place in the queue. It does so on the left, where only
// the second line queues, if there is one.
bool MustGainPosition(const AIDriver& driver, float cap) {
    return cap > catchingUp * FormationSpeed() || !trackOrder.IsInFirstLine(*driver.slot) || IsCutOff(driver);
}

// The caution may have ended while the car was in the pits, where its driver was not told.
void NoticeEndOfCaution(AIDriver& driver) {
    if (steward->caution.state != YellowState::none) return;
    if (game->GetSessionPhase() == SessionPhase::green) driver.OnRaceEvent(RaceEvent::racePhaseChanged);
}

}  // namespace

float FormationSpeed() {
    constexpr float gathering = 0.75f;  // share of the speed, so that who is far behind catches up in time
    return steward->rules.formationSpeed * (safetyCar.gathersField ? gathering : 1);
}

// In a formation lap the safety car waits for the first cars of the two lines when they cannot keep the
// formation speed in the bends, but not for one that has stayed behind altogether. Under a caution it slows
// down gently to gather the field, since the first cars are close behind it.
float GetSafetyCarPace() {
    constexpr float close = 30, lost = 250, slowest = 0.6f;  // m, m, share of the formation speed
    constexpr float gently = 0.3f;                           // m/s below its speed
    if (safetyCar.gathersField)
        return std::max(FormationSpeed(), dynMan->GetSafetyCar().vehicle->GetSpeed() - gently);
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

    // While the safety car slows down to gather the field, the leader behind it is still as quick as before.
    const bool comesByQuickly = safetyCar.deployed && !safetyCar.waitingForLeader &&
                                result > 1.25f * std::max(FormationSpeed(), GetSafetyCarPace());
    if (comesByQuickly && StraightGap(*this, dynMan->GetSafetyCar()) < 40) safetyCar.HoldDrivingLine();
    return result;
}

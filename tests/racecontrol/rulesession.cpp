#include "racecontrol/rulesession.h"

#include "ai/driver/aidriver.h"
#include "foundation/keyvalue.h"

namespace {

constexpr float beforePitEntry = -540;  // m

const Waypoint& FindOnMainPath(float lapDistance) {
    const Waypoint* best = nullptr;
    const auto error = [&](const Waypoint& w) {
        return std::abs(field::ShorterWay(w.lapDistance - lapDistance));
    };
    for (const Waypoint& waypoint : aiDatabase->waypoints)
        if (waypoint.inUse && waypoint.branchId == Waypoint::mainPath &&
            (!best || error(waypoint) < error(*best)))
            best = &waypoint;
    return *best;
}

}  // namespace

RuleSession::RuleSession(const Rules& rules, uint32_t seed) : Session(seed) {
    SetRules(rules);
    playerFile->SetupQuickRace();
    playerFile->Current().failureRate.SetClamped(0);
    playerFile->Current().flagRules.SetClamped(FlagRules::penalties);
    playerFile->disableDisqualificationTriggers.SetClamped(1);
    playerFile->startingPos.SetClamped(VehicleSlot::fieldCount);
}

void RuleSession::SetRules(const Rules& rules) {
    KeyValueNode* const node = contentSettings.root.Find("DefaultScoring");
    for (const auto& [key, value] : rules) {
        KeyValueNode* const parent = key == "PitstopsAvailable" || key == "PitlaneBoundary" ? nullptr : node;
        if (KeyValueNode* old = (parent ? parent : &contentSettings.root)->Find(key))
            contentSettings.RemoveNode(old);
        contentSettings.AddNode(key, value, "test", parent);
    }
}

void RuleSession::LoadSession(int32_t number, int opponents, int laps) {
    playerFile->runPractice1.SetClamped(number == SessionNumber::practice);
    playerFile->Current().numQualSessions.SetClamped(number == SessionNumber::qualifying);
    SetUpWeekend(opponents, laps);
    playerFile->Current().formationLap.SetClamped(startType);
    ASSERT_TRUE(Load()) << ReadTrace();
    ASSERT_EQ(game->GetSession(), number);
    wheel.emplace();
    beforeStep = [this] { Drive(); };
}

void RuleSession::StartRace(int opponents, int laps) {
    LoadRace(opponents, laps);
    ASSERT_TRUE(RunUntil(IsSessionUnderway, 60));
    steward->times.pitExitOpening = field::Now();
    lapClock = field::Now();
}

void RuleSession::Put(float lapDistance, float speed, int slot) {
    const Waypoint& waypoint = FindOnMainPath(lapDistance);
    const Vec3 forward =
        (waypoint.next->position - waypoint.position).Normalized() * (speed < 0 ? -1.f : 1.f);
    Vec3 angles;
    ASSERT_TRUE(OrientationFromVectors(forward, waypoint.normal, angles));
    const float offset = slot == 0 ? orders.offset : 0;
    Car(slot).SetReferencePose(angles, waypoint.position + waypoint.perpendicular * offset, true);
    Car(slot).StartEngine(true);
    Car(slot).SetForwardSpeed(std::abs(speed));
    Pit(slot).SetDriving();
    Slot(slot).aiDriver->Reset();
    if (slot == 0) orders.speed = speed;
}

void RuleSession::Drive() {
    if (game->GetStepCounter() % 8 != 0) return;
    const Vehicle& car = Car();
    const float speed = GetVehicleSpeed(car);
    const auto toBody = [&](const Vec3& point) {
        return car.orientation.TransposeTimes(point - car.GetReferencePosition());
    };

    // The driver aims at a point of the path ahead.
    const Waypoint* aim = orders.pitLane
                              ? aiDatabase->ScanNearestWaypoint(car.position, Waypoint::firstPitLane)
                              : car.GetNearestWaypoint();
    for (int i = 0; i < 20 && -toBody(aim->position).z < 4 + 0.4f * speed; ++i)
        aim = orders.speed < 0 ? aim->prev : aim->next;
    Vec3 target = toBody(aim->position + aim->perpendicular * orders.offset);
    float wanted = std::abs(orders.speed);
    if (!orders.pitLane) wanted = std::min(wanted, std::max(0.8f * aim->speed, 15.f));
    if (orders.stopInStall && Pit().WantsStop() && Pit().inPitLane) {
        const VehicleSlot::Place stall = Slot().GetPitLocation();
        const Vec3 along = AxesFromOrientation(stall.angles).forward;
        const float left = Dot(stall.position - car.GetReferencePosition(), along);
        if (left < 45) target = toBody(stall.position + along * (6 - left));
        wanted = std::min(wanted, std::sqrt(6 * std::max(left - 0.6f, 0.f)));
    }
    const float steering = -3 * std::atan2(target.x, -target.z) * std::min(1.f, 8 / std::max(speed, 1.f));
    const float error = wanted - speed;
    wheel->Drive(std::clamp(steering, -1.f, 1.f), wanted > 0 ? std::clamp(0.4f * error, 0.f, 0.6f) : 0,
                 wanted > 0 ? std::clamp(-0.3f * error, 0.f, 0.6f) : 0.6f);
}

bool RuleSession::DriveToStall() {
    orders = {.pitLane = true, .stopInStall = true};
    Put(beforePitEntry, 16);
    return RunUntil([&] { return Pit().state == PitStatus::stopped && Pit().stop.accepted; }, 90);
}

bool RuleSession::DriveThroughPits(bool stop, float speed) {
    orders = {.pitLane = true, .stopInStall = stop};
    Put(beforePitEntry, speed);
    return RunUntil([&] { return Pit().inPitLane; }, 30) && LeavePits();
}

bool RuleSession::LeavePits() {
    const bool left = RunUntil([&] { return !Pit().inPitLane; }, 180);
    Run(0.5);
    orders.pitLane = orders.stopInStall = false;
    return left;
}

void RuleSession::CrossLines(float finishTime, int slot) {
    VehicleScoring& scoring = Scoring(slot);
    const float third = (finishTime - scoring.lapStart) / 3;
    scoring.CrossTimingLine(finishTime - 2 * third, sector1Point);
    scoring.CrossTimingLine(finishTime - third, sector2Point);
    scoring.CrossTimingLine(finishTime, finishLinePoint);
    Step();
}

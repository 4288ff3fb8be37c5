// The authority's decision on which flag each worker shows. Later steps overrule earlier ones. The trouble
// that the workers see adds up to the wish for a full-course yellow.
#include "game/events/raceevents.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackside/trackworkers.h"
#include "vehicle/vehicle.h"

namespace {

using field::Now;

// What is expected of a vehicle where it is, and how much it matters when it falls short.
struct Expectation {
    float speed;  // m/s
    float weight;
};

Expectation FindExpectation(const VehicleSlot& slot, const Waypoint& waypoint) {
    if (field::IsInPitLane(slot)) return {-1, 0.05f};
    Expectation expected{std::max(waypoint.speed - 60, 0.21f * waypoint.speed), 1};
    if (waypoint.branchId != Waypoint::mainPath)
        expected = {std::min(expected.speed, steward->rules.pitSpeedLimit / 2), 0.3f};
    constexpr float gettingAway = 20;  // s after a green flag
    const float sinceGreen = Now() - steward->times.green;
    if (game->IsRaceSession() && sinceGreen < gettingAway)
        expected.speed = std::min(expected.speed, sinceGreen * 4 - 10);
    return expected;
}

bool IsBrokenDown(const Vehicle& vehicle) {
    constexpr float dryTank = 0.5f, stalled = 10;  // l, rad/s
    if (vehicle.fuel < dryTank || vehicle.engineSpeed < stalled) return true;
    for (size_t wheel = 0; wheel < vehicle.wheels.size(); ++wheel)
        if (vehicle.IsPartOff(wheel)) return true;
    return false;
}

// A vehicle that has stood through a whole caution does not bring out the next one, or the race would never
// go on. The yellow flags before the place still warn the others. In the first lap there has been no caution
// yet, and the end of a long queue comes to the line more than a lap after its head.
bool HasStoodThroughCaution(const VehicleSlot& slot) {
    const float lap = field::LapLength() / std::max(steward->rules.formationSpeed, 1.0f);  // s
    return game->IsRaceSession() && steward->GetLeaderLaps() > 0 &&
           slot.scoring->lapStart < steward->times.green - 2 * lap;
}

// How far a worker stands ahead of a place on the lap, in m.
float GetLead(const TrackWorker& worker, float lapDistance) {
    return field::ShorterWay(worker.lapDistance - lapDistance);
}

bool IsYellowWanted(float severity) {
    constexpr float tooLate = 2;  // s before the end
    return severity > steward->rules.safetyCarThreshold && steward->GetLeaderLaps() < steward->lapLimit - 1 &&
           steward->times.phaseEnd - Now() > tooLate;
}

}  // namespace

void TrackWorkers::UpdateWorkerFlags() {
    constexpr float interval = 0.07f;  // s
    if (Now() - lastUpdate < interval) return;
    lastUpdate = Now();
    const auto tellAll = [this](WorkerState state) {
        for (TrackWorker& worker : workers) worker.wanted = state;
    };
    tellAll({});
    if (IsSessionUnderway()) WatchTrack();
    const int32_t yellow = steward->caution.state;
    if (yellow >= YellowState::pending && yellow <= YellowState::pitsOpen)
        tellAll({TrackFlag::yellow, WorkerState::safetyCar});
    if (starter >= 0) {
        if (game->IsRaceSession()) DecideStart();
        DecideLastLaps();
    }
    if (!workers.empty()) Publish();
}

void TrackWorkers::WatchTrack() {
    if (game->IsRaceSession() && steward->GetLeaderLaps() < 1)
        for (int i = 0; i < int(workers.size()); ++i)
            if (i != starter) Around(i).wanted = {TrackFlag::green, WorkerState::waved};
    if (game->GetSessionPhase() == SessionPhase::over) WaveAtFinishers();
    for (const VehicleSlot& slot : field::Slots())
        if (slot.scoring->blueFlag.shown) ShowBlueFlags(slot);

    float severity = 0;
    if (!steward->rules.privateSession)
        for (const VehicleSlot& slot : field::Slots()) severity += JudgeTrouble(slot);
    if (!game->IsRaceSession() || playerFile->Current().flagRules != FlagRules::fullCourseYellows) return;
    const bool wanted = IsYellowWanted(severity);
    if (wanted || steward->caution.state != YellowState::none) steward->UpdateFullCourseYellow(wanted);
}

// Workers whom the last running vehicle has passed wave any flag but the chequered one.
void TrackWorkers::WaveAtFinishers() {
    constexpr float passed = 10;  // m
    constexpr uint8_t flagKinds = 10;
    float last = neverTime;
    for (const VehicleSlot& slot : field::Slots())
        if (slot.scoring->IsRunning()) last = std::min(last, slot.scoring->lapDistance);
    uint32_t number = seed;
    for (int i = 0; i < int(workers.size()); ++i) {
        number = (number & 0xffff) * 1949258172u + (number >> 16) * 374991527u + 421228195u;
        const uint8_t flag = uint8_t(number % flagKinds);
        if (i != starter && Around(i).lapDistance + passed < last)
            Around(i).wanted = {flag == TrackFlag::chequered ? flagKinds : flag, WorkerState::victory};
    }
}

// The blue flag is shown by workers who are far enough ahead to be seen in time. A worker who shows it keeps
// it up a little longer.
void TrackWorkers::ShowBlueFlags(const VehicleSlot& slot) {
    constexpr int candidates = 4;
    constexpr float nearest = 1.4f, nearestWhenShown = 0.4f, span = 2.5f;  // multiples of `sight`
    const float place = slot.vehicle->GetTrackDistance();
    const float sight = 0.75f * GetVehicleSpeed(*slot.vehicle) + 10;  // m
    const int next = FindWorker(place, false);
    for (int i = 0; next >= 0 && i < candidates; ++i) {
        TrackWorker& worker = Around(next + i);
        const float from = worker.current.flag == TrackFlag::blue ? nearestWhenShown : nearest;
        const float lead = GetLead(worker, place) / sight;
        if (lead > from && lead < from + span) worker.wanted = {TrackFlag::blue, WorkerState::held};
    }
}

// A vehicle that stands on the road counts 0.3, beside it 0.1; more when it is broken or sliding.
float TrackWorkers::JudgeTrouble(const VehicleSlot& slot) {
    constexpr float sliding = 5;  // m/s sideways
    const Vehicle& vehicle = *slot.vehicle;
    const Waypoint* waypoint = vehicle.GetNearestWaypoint();
    if (!waypoint || slot.scoring->finishStatus == retiredVehicle ||
        field::IsSilent(slot, playerFile->stalenessLimit))
        return 0;
    const SessionRules& rules = steward->rules;
    const Expectation expected = FindExpectation(slot, *waypoint);
    const float speed = Dot(vehicle.velocity, waypoint->lines.front().direction);

    float severity = 0;
    if (speed < expected.speed) {
        const bool onRoad = !vehicle.IsOffPath();
        if (rules.localYellows)
            ShowLocalYellow(vehicle.GetTrackDistance(), onRoad ? WorkerState::waved : WorkerState::held);
        const float share = std::clamp(speed / std::max(expected.speed, 1.0f), 0.0f, 1.0f);
        const float slowness = 1 - share * share;
        severity = (onRoad ? 0.3f : 0.1f) * expected.weight * slowness;
        if (IsBrokenDown(vehicle)) severity += 0.05f * expected.weight + (onRoad ? 0.1f * slowness : 0);
    }
    if (std::abs(vehicle.localVelocity.x) > sliding)
        severity += (vehicle.IsOffPath() ? 0.67f : 1) * rules.spinSeverity * expected.weight;

    const float multiplier = playerFile->safetyCarSeverity;
    if (multiplier > 0 && severity > rules.safetyCarThreshold * multiplier &&
        !slot.scoring->IsFollowingSafetyCar())
        steward->caution.frozenOrder.DropBack(slot);
    return HasStoodThroughCaution(slot) ? 0 : severity;
}

// Shows a yellow flag before the place, at two posts when one alone would be seen too late, and a green flag
// after it.
void TrackWorkers::ShowLocalYellow(float lapDistance, uint8_t pose) {
    constexpr float close = 20, inSight = 250;  // m
    const int before = FindWorker(lapDistance, true);
    if (before < 0) return;
    const WorkerState yellow{TrackFlag::yellow, pose};
    const auto behind = [&](int i) { return field::WithinLap(lapDistance - Around(i).lapDistance); };
    const auto ahead = [&](int i) { return field::WithinLap(Around(i).lapDistance - lapDistance); };
    Around(before).wanted = yellow;
    if (behind(before) < close && behind(before - 1) < inSight) Around(before - 1).wanted = yellow;
    int after = before + 1;
    if (ahead(after) < close) Around(after++).wanted = yellow;
    if (Around(after).wanted.flag != TrackFlag::yellow && ahead(after) < inSight)
        Around(after).wanted = {TrackFlag::green, pose};
}

// The starter is told early by the time that he takes to react.
void TrackWorkers::DecideStart() {
    constexpr float wavingTime = 12;  // s
    const SessionTimes& times = steward->times;
    const float now = Now() + GetStagger(starter);
    const auto take = [this](uint8_t pose) { Around(starter).wanted = {TrackFlag::green, pose}; };
    const int32_t phase = game->GetSessionPhase();
    if (phase == SessionPhase::formationLap && steward->startType == StartType::rolling) {
        if (now > times.phaseEnd)
            take(WorkerState::start);
        else if (steward->CanGoGreen(true))
            take(WorkerState::prestart);
    } else if (phase == SessionPhase::countdown && Now() > times.countdownStart) {
        take(now > times.green ? WorkerState::start : WorkerState::prestart);
    } else if (phase == SessionPhase::green) {
        if (now < times.green + startDuration)
            take(WorkerState::start);
        else if (Now() < times.green + wavingTime)
            take(WorkerState::waved);
    }
}

void TrackWorkers::DecideLastLaps() {
    constexpr int32_t whiteFlagBit = 2;
    WorkerState& wanted = Around(starter).wanted;
    const bool timeIsUp = IsSessionUnderway() && Now() >= steward->times.phaseEnd;
    if (!game->IsRaceSession()) {
        if (timeIsUp) wanted = {TrackFlag::chequered, WorkerState::waved};
        return;
    }
    if (!IsSessionUnderway()) return;
    // The flag for the coming lap is out already while the leader comes up to the line.
    const VehicleScoring& leader = *steward->GetLeader().scoring;
    const float sight = 140 + 70 * GetStagger(starter);  // m
    const bool nearLine = leader.lapTiming != lapNotTimed && leader.lapDistance > field::LapLength() - sight;
    const int32_t laps = leader.laps + nearLine;
    if (timeIsUp || game->GetSessionPhase() == SessionPhase::over || leader.finishStatus == finishedVehicle ||
        laps >= steward->lapLimit)
        wanted = {TrackFlag::chequered, WorkerState::victory};
    else if (laps == steward->lapLimit - 1 && (playerFile->oneLapToGoWarning & whiteFlagBit))
        wanted = {TrackFlag::white, WorkerState::waved};
}

// A worker finishes one change before the next, and lowers one flag to take up another.
void TrackWorkers::Publish() {
    constexpr float repeatAfter = 4;  // s
    bool changed = false;
    std::array<int, 256> counts{};
    for (TrackWorker& worker : workers) {
        if (worker.live.state != worker.current)
            worker.wanted = worker.live.state;
        else if (worker.wanted.flag != worker.current.flag)
            worker.wanted.pose = WorkerState::flagDown;
        changed |= worker.wanted != worker.live.state;
        ++counts[worker.wanted.Pack()];
    }
    if (!changed && Now() - lastBroadcast <= repeatAfter) return;
    lastBroadcast = Now();

    const auto commonest = std::ranges::max_element(counts);
    NewStations sent{uint8_t(commonest - counts.begin()), {}};
    for (size_t i = 0; i < workers.size(); ++i)
        if (const uint8_t state = workers[i].wanted.Pack(); state != sent.usual)
            sent.exceptions.push_back({uint8_t(i), state});
    field::Post(Delivery::repeated, EventCategory::system, SystemEvent::NewStations, sent);
}

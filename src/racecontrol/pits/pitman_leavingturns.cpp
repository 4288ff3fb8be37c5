// When an AI driver may drive off from his stall or garage: with a clear lane, and in practice in turns.
#include "racecontrol/pits/pitman.h"

#include <algorithm>
#include <cmath>

#include "ai/driver/aidriver.h"
#include "foundation/random.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "hud/onscreen.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

constexpr float turnInterval = 18;  // s

// The length of the session in s, but not more than `longest`.
float GetSessionSpan(float longest) {
    return std::min(steward->times.phaseEnd - steward->times.phaseStart, longest);
}

// How keen a driver is to go out, 0 to 1. Drivers who are behind their plan are keener, and early in the
// session those with the later pits. The others wait for an empty track.
float GetEagerness(const VehicleSlot& slot, float progress, float emptiness) {
    const std::vector<PlannedStop>& stops = slot.aiDriver->plan.stops;
    const auto planned = float(stops.empty() ? steward->lapLimit : stops.back().lap);
    const auto laps = float(slot.scoring->laps);
    const auto byEmptiness = [&](float halfEmpty) {
        return emptiness > 0.8f ? 0.8f : emptiness > 0.4f ? halfEmpty : 0.01f;
    };
    if (progress < 0.25f)
        return laps >= 0.35f * planned ? byEmptiness(0.1f)
               : slot.pit <= 3         ? 0.25f
               : slot.pit <= 7         ? 0.7f
                                       : 0.85f;
    if (progress < 0.5f) return laps >= 0.7f * planned ? byEmptiness(0.2f) : slot.pit <= 3 ? 0.4f : 0.66f;
    if (progress >= 0.75f || laps < 0.5f * planned) return 1;
    const float needed = std::max((planned - laps) * slot.scoring->bestLap, 360.f);
    const float left = std::max(steward->times.phaseStart + GetSessionSpan(7200) - field::Now(), 1.f);
    return std::min(needed / left, 1.f);
}

}  // namespace

void PitMan::Init() {
    TRACE(2, "Entered PitMan::Init()");
    headingIntoPits = {};
}

void PitMan::Restart() {
    TRACE(2, "Entered PitMan::Restart()");
    headingIntoPits = {};
    nextTurn = 0;
}

void PitMan::SetHeadingIntoPits(VehicleSlot& slot, bool heading) {
    if (size_t(slot.index) < headingIntoPits.size())
        headingIntoPits[size_t(slot.index)] = heading ? &slot : nullptr;
}

// Whether another vehicle is in the way: one that turns into a stall just ahead, or one that would come by
// from behind before this vehicle is under way.
bool PitMan::IsLaneBlocked(VehicleSlot& slot) {
    for (VehicleSlot*& other : headingIntoPits)
        if (other && (!other->IsInUse() || !other->aiDriver->route.inPitLane)) other = nullptr;

    constexpr float slowest = 2, timeToPullAway = 3.5f;  // m/s, s
    constexpr float turningIn = 15, leastGap = 8;        // m
    const VehicleSlot::Place stall = slot.GetPitLocation();
    const Vec3 forward = AxesFromOrientation(stall.angles).forward;
    return std::ranges::any_of(field::Slots(), [&](VehicleSlot& other) {
        const float speed = GetVehicleSpeed(*other.vehicle);
        if (&other == &slot || !field::IsInPitLane(other) || speed <= slowest) return false;
        const float ahead =
            field::ShorterWay(other.vehicle->GetTrackDistance() - slot.vehicle->GetTrackDistance());
        const bool stops = other.pitState->WantsStop();
        if (ahead >= 0) return stops && ahead < turningIn;
        const bool turnsOff = stops && Dot(other.GetPitLocation().position - stall.position, forward) < 1;
        return !turnsOff && -ahead < std::max(speed * timeToPullAway, leastGap);
    });
}

bool PitMan::TakeTurn(float now) {
    if (now <= nextTurn) return false;
    nextTurn = now + turnInterval;
    return true;
}

// Into the pit lane, that is: the vehicle stands in its stall or garage and wants to drive off.
bool PitMan::MayEnterPits(VehicleSlot& slot) {
    if (IsLaneBlocked(slot)) return false;
    if (game->IsRaceSession()) return true;
    if (slot.scoring->laps + 2 >= steward->lapLimit) return false;  // no timed lap would fit

    const float now = field::Now();
    const auto inPits = std::ranges::count_if(headingIntoPits, [](const VehicleSlot* s) { return s; });
    const int32_t session = game->GetSession();
    const float fullTrack =
        session >= SessionNumber::practice + 2 && session < SessionNumber::warmup ? 11 : 14;
    const float emptiness = std::max(1 - float(dynMan->GetActiveCount() - inPits) / fullTrack, 0.01f);
    const float progress = (now - steward->times.phaseStart) / std::max(GetSessionSpan(3600), 1.f);
    if (progress >= 0.75f && TakeTurn(now)) return true;

    // In a short session the drivers take turns, in a long one they draw lots.
    const float demand = std::max(emptiness * GetEagerness(slot, progress, emptiness) * turnInterval, 0.001f);
    if (std::max(GetSessionSpan(1300), 1.f) / demand * 0.25f < 1) return TakeTurn(now);
    constexpr int lots = 40;
    if (RunTimeRandom() % lots != 0) return false;
    nextTurn = now + turnInterval;
    return true;
}

// The player in the formation lap and behind the safety car: keeping up, keeping the pace, and not passing.
#include <algorithm>
#include <cmath>
#include <optional>

#include "ai/driver/aidriver.h"
#include "ai/driver/driving.h"
#include "ai/path/waypoint.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "hud/onscreen.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

constexpr int32_t safetyCarTarget = -1;
constexpr float pauseAfterPenalty = -5;  // s; a timer starts from here after a penalty

// The vehicle that has to be followed, as seen from the one that follows it.
struct CarAhead {
    const VehicleSlot* slot;
    float ownDistance, distance;  // m of the lap
    int32_t lapsGained;           // by the follower, under this caution

    int32_t GetTarget() const { return slot->IsSafetyCar() ? safetyCarTarget : slot->index; }
    bool IsStillAhead() const { return lapsGained < 0 || (lapsGained == 0 && distance >= ownDistance); }
    float GetLead() const { return ownDistance - distance + float(lapsGained) * field::LapLength(); }  // m
    // A vehicle that is passed just before the line has a lap less until it crosses the line too. It has not
    // been lapped.
    bool IsLapped() const { return lapsGained > 0 && GetLead() > field::LapLength() / 2; }
};

const VehicleSlot* FindSlotToFollow(const VehicleSlot& slot) {
    const VehicleSlot* const followed = trackOrder.GetFollowedSlot(slot);
    return !followed && safetyCar.deployed ? &dynMan->GetSafetyCar() : followed;
}

float GetLapDistance(const VehicleSlot& slot) {
    return slot.IsSafetyCar() ? safetyCar.GetLapDistance() : slot.vehicle->GetLapDistance();
}

// None when it is not known where the vehicle to follow is now.
std::optional<CarAhead> Measure(const VehicleSlot& slot, const VehicleSlot& followed) {
    constexpr float oldestPosition = 0.8f;  // s
    if (std::abs(field::Now() - GetPositionTime(followed)) > oldestPosition) return {};
    CarAhead ahead{&followed, GetLapDistance(slot), GetLapDistance(followed),
                   slot.scoring->cautionLaps - (followed.IsSafetyCar() ? 0 : followed.scoring->cautionLaps)};
    // Side by side in a bend, distances along the path do not tell who is in front.
    constexpr float nearby = 20;  // m
    const float gap = field::ShorterWay(ahead.distance - ahead.ownDistance);
    const Waypoint* const waypoint = slot.vehicle->GetNearestWaypoint();
    if (std::abs(gap) < nearby && waypoint)
        ahead.distance +=
            Dot(followed.vehicle->position - slot.vehicle->position, waypoint->lines.front().direction) - gap;
    return ahead;
}

// The mean speed of the other vehicles along a direction, in m/s. The nearest ones count most.
float GetSpeedOfPack(const VehicleSlot& slot, const Vec3& direction) {
    float sum = 0, weights = 0;
    for (const VehicleSlot& rival : field::Slots()) {
        const Vehicle& other = *rival.vehicle;
        if (&other == slot.vehicle.get()) continue;
        const float weight = 1 / std::max((other.position - slot.vehicle->position).Length(), 1.f);
        sum += weight * Dot(other.velocity, direction);
        weights += weight;
    }
    return weights > 0 ? sum / weights : 0;
}

// One pass of the checks over the player's vehicle.
class FormationJudge {
  public:
    FormationJudge(VehicleScoring& judged, float timeStep, FormationCheck when)
        : scoring(judged), slot(*judged.slot), watch(judged.formation), step(timeStep), occasion(when) {}

    void Run() {
        if (!Judge()) watch.paceTimer = 0;
        ShowWarning();
    }

  private:
    enum Warning { tooSlow, tooSlowUnderYellow, tooEarly, outOfPlace, noWarning };
    static constexpr std::string_view warnings[] = {
        "Warning: Driving Too Slow", "Warning: Driving Too Slow Under Yellow",
        "Warning: Accelerating Too Early", "Warning: You Are Ahead Of The Car You Should Be Following"};

    VehicleScoring& scoring;
    VehicleSlot& slot;
    FormationWatch& watch;
    const float step;
    const FormationCheck occasion;
    const float now = field::Now();
    // Each pass resets both values in `watch`. These are the old ones, from which a pass may carry on.
    const bool wasInPlace = std::exchange(watch.inPlace, true);
    const float laggedFor = std::exchange(watch.laggingTimer, 0.f);
    Warning warning = noWarning;

    // False when the timer of the leader's pace has to start again.
    bool Judge() {
        const bool inPitLane = slot.pitState->inPitLane;
        if ((inPitLane && IsSessionUnderway()) || !game->IsRaceSession() || !scoring.IsRunning()) {
            if (trackOrder.Contains(slot)) trackOrder.Remove(slot);
            return false;
        }
        if (inPitLane || !IsDrivenByPlayer(slot)) return false;

        const VehicleSlot* const inLine = trackOrder.GetFollowedSlot(slot);
        const int32_t index = inLine ? inLine->index : OrderLine::none;
        if (std::exchange(watch.followed, index) != index) watch.followedSince = now;
        if (!inLine && occasion != FormationCheck::periodic) {
            if (const int gained = CountLapsGainedAtHead(); gained > 0)
                scoring.PenalizeLappingUnderYellow(gained);
            return false;
        }
        const VehicleSlot* const followed = FindSlotToFollow(slot);
        if (!followed) return JudgePace();
        const std::optional<CarAhead> ahead = Measure(slot, *followed);
        if (ahead) JudgeFollowing(*ahead);
        return ahead.has_value();
    }

    // The laps that the head of the field has gained on the safety car. Without a safety car its caution laps
    // are those that it has led. When the safety car has come in before the finish, it has not crossed the
    // line again, so the leader's last lap is no gain.
    int CountLapsGainedAtHead() const {
        if (!dynMan->IsSafetyCarInUse()) return 0;
        const bool leadsToFinish = occasion == FormationCheck::beforeFinish && !safetyCar.deployed;
        return scoring.cautionLaps - (leadsToFinish ? 1 : 0);
    }

    // Whether the green flag is out, but the vehicle has yet to cross the line.
    bool IsPassingFree() const {
        return steward->caution.state == YellowState::greenPending ||
               (game->GetSessionPhase() == SessionPhase::green &&
                (scoring.phase == RacePhase::started || scoring.IsFollowingSafetyCar()));
    }

    bool IsSlownessPenalized() const {
        return !scoring.IsExcusedFromSlowDriving() && GetRuleInt("DrivingTooSlowPenalty", 1) != 0;
    }

    void SendToEndOfLine() {
        field::ShowMessage("Driving Too Slow: Moved To End Of Line");
        trackOrder.MoveToBack(slot);
    }

    // --- at the head of the field, without a safety car ---

    bool JudgePace() {
        constexpr float slowest = 0.3f, fastest = 2;  // of the formation speed
        const float pace = GetVehicleSpeed(*slot.vehicle) / steward->rules.formationSpeed;
        if (pace < slowest && game->GetSessionPhase() >= SessionPhase::formationLap) {
            if (!IsSlownessPenalized()) return false;
            JudgeCrawling();
            return true;
        }
        if (pace > fastest) JudgeRushing(pace);
        return pace > fastest;
    }

    void JudgeCrawling() {
        constexpr float warnAfter = 1.5f, moveAfter = 6.5f;  // s
        if (watch.paceTimer > warnAfter) warning = tooSlowUnderYellow;
        watch.paceTimer += step;
        if (watch.paceTimer <= moveAfter) return;
        watch.paceTimer = 0;
        if (!trackOrder.IsLast(slot)) SendToEndOfLine();
    }

    void JudgeRushing(float pace) {
        const int32_t yellow = steward->caution.state;
        if (IsPassingFree() || yellow == YellowState::pending || yellow == YellowState::caution) return;
        // The head of the second line may keep up with the head of the first.
        const VehicleSlot* const first = trackOrder.SlotAtIndex(0);
        if (first && first != &slot && field::ShorterWay(GetLapDistance(*first) - GetLapDistance(slot)) >= 1)
            return;
        warning = tooEarly;
        watch.paceTimer += step;
        constexpr float blatant = 2.5f;
        if (watch.paceTimer <= (pace > blatant ? 1.5f : 5)) return;
        watch.paceTimer = pauseAfterPenalty;
        scoring.GivePenalty("Accelerated Too Early", driveThruPenalty, Penalty::usualSeconds);
    }

    // --- in line ---

    void JudgeFollowing(const CarAhead& ahead) {
        if (ahead.lapsGained > (ahead.distance < ahead.ownDistance ? 1 : 2))
            scoring.Disqualify("Lapped Field Multiple Times");
        else if (!ahead.IsStillAhead())
            IsPassingFree() ? JudgePassBeforeLine(*ahead.slot->vehicle) : JudgePass(ahead);
        else if (occasion == FormationCheck::periodic && !IsPassingFree())
            JudgeGap(ahead);
    }

    bool CanBeCaught(const VehicleSlot& followed) const {
        constexpr float speedMargin = 15;                    // m/s
        constexpr float timeToClose = 3, timeToPickUp = 10;  // s
        return GetVehicleSpeed(*followed.vehicle) < steward->rules.formationSpeed + speedMargin &&
               now - watch.followedSince > timeToClose &&
               (!followed.IsSafetyCar() || now > safetyCar.deployTime + timeToPickUp);
    }

    void JudgeGap(const CarAhead& ahead) {
        constexpr float remindBeyond = 50, laggingBeyond = 75;  // m
        float gap = ahead.distance - ahead.ownDistance;
        gap += gap < 0 ? field::LapLength() : gap > field::LapLength() ? -field::LapLength() : 0;
        if (gap > remindBeyond) scoring.ShowStayBehindThrottled(ahead.GetTarget());
        if (gap > laggingBeyond && CanBeCaught(*ahead.slot) && IsSlownessPenalized()) JudgeLagging(gap);
        watch.lastGap = gap;
    }

    void JudgeLagging(float gap) {
        constexpr float warnAfter = 0.5f, outOfPlaceAfter = 4.5f, judgeAfter = 9.5f;  // s
        constexpr float outOfPlaceBeyond = 100;                                       // m
        if (laggedFor == 0) watch.gapWhenLagging = gap;
        watch.laggingTimer = laggedFor + step;
        if (watch.laggingTimer > warnAfter && gap > watch.gapWhenLagging) warning = tooSlow;
        if (watch.laggingTimer > judgeAfter) {
            if (gap < watch.gapWhenLagging) {  // the vehicle is catching up
                watch.gapWhenLagging = gap;
                watch.laggingTimer = 0;
            } else if (!trackOrder.IsLast(slot)) {
                SendToEndOfLine();
                watch.laggingTimer = 0;
            } else if (game->GetSessionPhase() <= SessionPhase::formationLap && scoring.penalties.IsEmpty() &&
                       gap > field::LapLength() / 2) {
                scoring.GivePenalty("Driving Too Slow", stopGoPenalty, Penalty::usualSeconds);
                watch.laggingTimer = pauseAfterPenalty;
            }
        }
        const bool droppingBack = gap > std::max({outOfPlaceBeyond, watch.gapWhenLagging, watch.lastGap});
        watch.inPlace = wasInPlace && !(droppingBack && watch.laggingTimer > outOfPlaceAfter);
    }

    // --- ahead of the vehicle that it should follow ---

    void JudgePassBeforeLine(const Vehicle& passed) {
        const Vehicle& vehicle = *slot.vehicle;
        const Waypoint* const waypoint = slot.vehicle->GetNearestWaypoint();
        if (!waypoint) return;
        const Vec3& forward = waypoint->lines.front().direction;
        const float own = Dot(vehicle.position - waypoint->position, waypoint->perpendicular);
        const float other = Dot(passed.position - waypoint->position, waypoint->perpendicular);
        // A vehicle that has left the road, has dropped away or holds up the field may be passed.
        constexpr float reach = 30, holdingUp = 0.75f;
        if (other <= -waypoint->roadLeft || other >= waypoint->roadRight ||
            std::abs(Dot(passed.position - vehicle.position, forward)) > reach ||
            Dot(passed.velocity, forward) <= holdingUp * GetSpeedOfPack(slot, forward))
            return;

        enum Side { onTheRight = 1, onTheLeft, onEither };
        const int32_t side =
            GetRuleInt(steward->rules.roadCourse ? "PassingBeforeLineRoad" : "PassingBeforeLineOval", 0);
        if (side == onEither || (side == onTheRight && own > other) || (side == onTheLeft && other > own))
            watch.passingPenaltyTime = now;
        else
            scoring.PenalizePassingUnderYellow("Illegally Passed Before Start/Finish");
    }

    // Whether the judged vehicle has passed not only the one that it should follow, but also the next one in
    // the line.
    bool IsFarOutOfPlace(const CarAhead& ahead) const {
        constexpr float pastNext = 5, pastHead = 15;  // m
        const VehicleSlot* const next = FindSlotToFollow(*ahead.slot);
        const float limit = next ? GetLapDistance(*next) + pastNext : ahead.distance + pastHead;
        return ahead.lapsGained > 0 || field::ShorterWay(limit - ahead.ownDistance) < 0;
    }

    void JudgePass(const CarAhead& ahead) {
        constexpr float marginAtPitEntrance = 15;  // m
        watch.inPlace = wasInPlace && !IsFarOutOfPlace(ahead);
        if (occasion == FormationCheck::periodic || std::exchange(watch.passed, true)) {
            scoring.ShowStayBehindThrottled(ahead.GetTarget());
            warning = outOfPlace;
        } else if (ahead.IsLapped()) {
            scoring.PenalizeLappingUnderYellow(ahead.lapsGained);
        } else if (occasion == FormationCheck::atGreenFlag) {
            scoring.PenalizePassingUnderYellow("Illegally Passed Before Green");
        } else if (occasion == FormationCheck::beforeFinish) {
            scoring.PenalizePassingUnderYellow("Illegally Passed Before Finish");
        } else if (ahead.GetLead() > marginAtPitEntrance) {
            scoring.PenalizePassingUnderYellow("Illegally Passed Before Pit Entrance");
        }
    }

    void ShowWarning() {
        if (watch.warning.IsShown() && watch.warningKind != warning)
            watch.warning.TakeBack(warnings[watch.warningKind]);
        watch.warningKind = warning;
        if (warning == noWarning || !watch.warning.TakeTurn()) return;
        std::string text = TranslateText(warnings[warning]);
        const float lapsBehind = scoring.GetFollowDistance() / field::LapLength();
        if (warning == tooSlow) {
            PostRemoveMessageEvent(text, true);  // the line on display may name another number of laps
            if (lapsBehind > 0.5f)
                text += FormatText(" (-%.1f %s)", double(lapsBehind), TranslateText("Laps").c_str());
        }
        PostAddMessageEvent(text);
    }
};

// The kind of penalty that a rule names. Other values of the rule mean no penalty.
std::optional<int32_t> GetPenaltyKindRule(std::string_view rule) {
    const int32_t kind = GetRuleInt(rule, stopGoPenalty);
    return kind >= stopGoPenalty && kind <= longestLinePenalty ? std::optional(kind) : std::nullopt;
}

}  // namespace

void VehicleScoring::CheckFormationRules(float step, FormationCheck occasion) {
    Expect(HoldsSteps());
    FormationJudge(*this, step, occasion).Run();
}

bool VehicleScoring::IsExcusedFromSlowDriving() const {
    constexpr float share = 0.7f;  // of the speed and the braking that the road allows
    Vehicle& vehicle = *slot->vehicle;
    const Waypoint* const waypoint = vehicle.GetNearestWaypoint();
    const float speed = GetVehicleSpeed(vehicle);
    if (!waypoint || speed > share * waypoint->speed) return true;
    const WaypointLine& line = waypoint->lines.front();
    return vehicle.localAcceleration.z >
           share * vehicle.EstimateDeceleration(speed, line.crestCurvature, line.turnCurvature, line.gravity,
                                                vehicle.GetGripAt(*waypoint));
}

float VehicleScoring::GetDistanceTo(const VehicleSlot& other) const {
    const std::optional<CarAhead> ahead = Measure(*slot, other);
    return ahead ? ahead->distance - ahead->ownDistance - float(ahead->lapsGained) * field::LapLength() : 0;
}

float VehicleScoring::GetFollowDistance() const {
    const VehicleSlot* const followed = trackOrder.Contains(*slot) ? FindSlotToFollow(*slot) : nullptr;
    return followed ? GetDistanceTo(*followed) : 0;
}

void VehicleScoring::SetFollowing(bool on) {
    Expect(HoldsSteps());
    if (on ? IsFollowingSafetyCar() : !IsFollowingSafetyCar() && phase != RacePhase::afterCaution) return;
    phase = on ? RacePhase::followingSafetyCar : game->GetSessionPhase();
    if (on) {
        constexpr int32_t nobodyNamed = -99;
        formation = {};
        formation.stayBehindTarget = nobodyNamed;
    }
    slot->aiDriver->OnRaceEvent(RaceEvent::racePhaseChanged);
}

void VehicleScoring::PenalizePassingUnderYellow(std::string_view reason) {
    Expect(HoldsSteps());
    constexpr float interval = 100;  // s
    if (field::Now() <= formation.passingPenaltyTime + interval) return;
    formation.passingPenaltyTime = field::Now();
    if (const auto kind = GetPenaltyKindRule("PassingUnderYellowPenalty"))
        GivePenalty(reason, *kind, Penalty::usualSeconds);
}

void VehicleScoring::PenalizeLappingUnderYellow(int lapsGained) {
    Expect(HoldsSteps());
    const auto kind = GetPenaltyKindRule("LappingUnderYellowPenalty");
    if (!kind) return;
    GivePenalty("Lapped Field Under Yellow", *kind, Penalty::usualSeconds, lapsGained);
    field::ShowMessage(lapsGained == 1 ? "1 Lap Also Deducted"
                                       : FormatText("%d Laps Also Deducted", lapsGained));
}

// Speeding in the pit lane, and passing its red lights. What each costs is a pair of rules per kind of
// session, such as "PitExitClosedRacePenalty" and "PitExitClosedRacePenaltyValue".
#include <algorithm>
#include <cmath>
#include <optional>

#include "game/game.h"
#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"

namespace {

// The rules may ask for this instead of a kind of penalty.
constexpr int32_t disqualification = 3;

struct Tariff {
    std::string kindRule, secondsRule;
    int32_t usualKind;  // applies without a rule
    // In the mod's files the values of `kindRule` and `secondsRule` are higher by this, so that 0 can mean no
    // penalty.
    int32_t offset;
};

// The kind of session as the rules name it; none on the test day, when nothing is penalised.
std::optional<std::string> GetSessionGroup() {
    if (game->GetSession() == SessionNumber::testDay) return {};
    return game->IsRaceSession() ? "Race" : IsQualifyingSession() ? "Qualify" : "Practice";
}

void Penalize(VehicleScoring& scoring, std::string_view reason, const Tariff& tariff) {
    const auto read = [&](const std::string& rule, int32_t usual) {
        return std::max(GetRuleInt(rule, usual + tariff.offset), -1) - tariff.offset;
    };
    const int32_t kind = read(tariff.kindRule, tariff.usualKind);
    if (kind == stopGoPenalty) {
        const int32_t seconds = read(tariff.secondsRule, Penalty::usualSeconds);
        if (seconds > 0) scoring.GivePenalty(reason, kind, seconds);
    } else if (kind == driveThruPenalty || kind == longestLinePenalty) {
        scoring.GivePenalty(reason, kind, Penalty::usualSeconds);
    } else if (kind == disqualification) {
        scoring.Disqualify(reason);
    }
}

void PenalizeRedLight(VehicleScoring& scoring, const std::string& light, std::string_view reason) {
    const std::optional<std::string> group = GetSessionGroup();
    if (!group) return;
    const std::string rule = light + *group + "Penalty";
    Penalize(scoring, reason,
             {rule, rule + "Value", game->IsRaceSession() ? disqualification : int32_t(stopGoPenalty), 1});
}

}  // namespace

void VehicleScoring::MeasurePitSpeeding(float step) {
    Expect(HoldsSteps());
    const bool inPitLane = slot->pitState->inPitLane;
    const bool wasInPitLane = std::exchange(pitSpeed.inPitLane, inPitLane);
    if (inPitLane) {
        if (!wasInPitLane) pitSpeed.total = 0;
        const float excess = GetVehicleSpeed(*slot->vehicle) - steward->rules.pitSpeedLimit;
        if (excess > 0) pitSpeed.total += excess * std::sqrt(excess) * step;
    } else if (wasInPitLane) {
        JudgePitSpeeding();
    }
}

void VehicleScoring::JudgePitSpeeding() {
    Expect(HoldsSteps());
    const float total = std::exchange(pitSpeed.total, 0.f);
    if (total <= 0 || GetFlagRules() == FlagRules::none) return;
    constexpr float majorFactor = 5;
    const float allowance = GetRuleFloat("PitSpeedingAllowance", 4);
    if (total > allowance) PenalizePitSpeeding(total - allowance >= majorFactor * allowance);
}

void VehicleScoring::PenalizePitSpeeding(bool major) {
    const std::optional<std::string> group = GetSessionGroup();
    if (!group) return;
    const std::string stem = "PitSpeeding" + *group;
    const std::string rule =
        stem + (IsFollowingSafetyCar() ? "Yellow" : "Green") + (major ? "MajorPenalty" : "MinorPenalty");
    Penalize(*this, "Speeding In Pitlane",
             {rule, major ? rule + "Value" : stem + "YellowMinorPenaltyValue",
              major ? stopGoPenalty : driveThruPenalty, IsQualifyingSession() ? 0 : 1});
}

void VehicleScoring::PenalizePitExitClosed() {
    PenalizeRedLight(*this, "PitExitClosed", "Exiting Pits Under Red");
}

void VehicleScoring::PenalizePitEntryClosed() {
    PenalizeRedLight(*this, "PitEnterClosed", "Entering Pits Under Red");
}

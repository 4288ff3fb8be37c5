#include "racecontrol/sessionrules.h"

#include "content/catalogue/trackcatalogue.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/sessiontypes.h"
#include "ui/options.h"

namespace {

bool IsOneOf(std::optional<std::string_view> text, std::initializer_list<std::string_view> words) {
    return text &&
           std::ranges::any_of(words, [&](std::string_view word) { return TextEqualNoCase(*text, word); });
}
bool IsYes(std::optional<std::string_view> text) { return IsOneOf(text, {"yes", "true", "1"}); }

// A rule's speed in m/s. The default takes the place of a speed at which nobody would ever arrive.
float GetSpeedRule(std::string_view key) {
    constexpr float perKph = 0.2777778f;
    const float speed = GetRuleFloat(key, 0) * perKph;
    return speed > 0 ? speed : SessionRules::defaultSpeed;
}

}  // namespace

std::string GetSessionRuleKey(std::string_view ending) {
    return std::string(Game::GetSessionKey(game->GetSession())).append(ending);
}

void SessionRules::ReadForWeekend() {
    constexpr int32_t parcFermeByRule = 3, blueFlagsByRule = 7, usualBlueFlags = 3;
    const GameModeSettings& settings = playerFile->Current();
    parcFerme = settings.parcFerme;
    if (parcFerme == parcFermeByRule)
        parcFerme = std::clamp(GetRuleInt("ParcFerme", 0), 0, parcFermeByRule - 1);
    blueFlags = settings.blueFlags;
    if (blueFlags == blueFlagsByRule)
        blueFlags = std::clamp(GetRuleInt("BlueFlags", usualBlueFlags), 0, blueFlagsByRule - 1);

    roadCourse =
        !IsOneOf(GetTrackProperty("TrackType"), {"superspeedway", "superspeedway oval", "speedway",
                                                 "speedway oval", "short track", "short track oval"});
    headlightsRequired = !IsOneOf(GetTrackProperty("HeadlightsRequired"), {"no", "false", "0"});

    constexpr int mostLights = 6;  // including the green one
    const std::string lights = GetSeasonText("NumStartingLights").value_or("5");
    redLights = std::clamp(std::atoi(lights.c_str()), 1, mostLights) - 1;
    pitOrderByQualifying = IsYes(GetSeasonText("PitOrderByQualifying"));
    freezeOrder = GetRuleInt("FreezeOrder", 0) != 0;
}

int32_t SessionRules::ReadForSession() {
    raceTimeScale = clockScale = timeScale = 1;
    wallRidingContinuous = GetRuleFloat("WallRidingContinuous", 1.9f);
    wallRidingCumulative = GetRuleFloat("WallRidingCumulative", 2.9f);
    garageDepth = GetRuleFloat("GarageDepth", 0);
    formationSpeed = GetSpeedRule("FormationSpeedKPH");
    const int32_t session = game->GetSession();
    const bool racePace = session == SessionNumber::testDay || session >= SessionNumber::warmup;
    pitSpeedLimit = GetSpeedRule(racePace ? "RacePitKPH" : "NormalPitKPH");
    ReadCautionRules();
    ReadDayAndTime();
    ReadHostSettings();
    ReadPrivacy();

    const int32_t startType = ChooseStartType();
    constexpr const char* locationKeys[] = {"StandingStartLoc", "FormationStandingStartloc",
                                            "RollingStartLoc"};
    startLocation = GetRuleInt(locationKeys[startType], 0);
    return startType;
}

void SessionRules::ReadCautionRules() {
    localYellows = GetRuleInt(roadCourse ? "LocalYellowsRoad" : "LocalYellowsOval", 1) != 0;
    safetyCarThreshold = playerFile->Current().safetyCarThreshold *
                         GetRuleFloat(roadCourse ? "SafetyCarRoadMult" : "SafetyCarOvalMult", 1);
    spinSeverity = GetRuleFloat(roadCourse ? "SpinRoadSeverity" : "SpinOvalSeverity", 0);
    closePits = GetRuleInt("ClosePits", 0) != 0;
    pitsClosedLaps = std::max(GetRuleInt("PitsClosedLaps", 1), 1) - 1;

    constexpr float shortestReach = 200, allowance = 1.25f;
    const float middleTime = std::strtof(GetTrackProperty("AIRaceTimeMid").value_or("").c_str(), nullptr);
    pitEntryReach = std::max(shortestReach, formationSpeed * allowance * middleTime);
}

void SessionRules::ReadHostSettings() {
    fuelInResults = true;
    const auto host = netComm->GetSessionSettings();
    if (!host) return;
    if (host->GetPitSpeedLimit() > 0) pitSpeedLimit = host->GetPitSpeedLimit();
    fuelInResults = host->GetFuelVisibility() & (game->HasAuthority() ? 2 : 1);
}

// While a replay is played, the current settings are those of the recorded session, so nothing here asks
// whether one is.
void SessionRules::ReadPrivacy() {
    constexpr int32_t byRule = 2;
    const GameModeSettings& settings = playerFile->Current();
    if (!IsQualifyingSession())
        privateSession = !IsQualifyingOrRaceSession() && settings.privatePractice != 0;
    else if (settings.privateQualifying == byRule)
        privateSession = IsYes(GetRuleText("PrivateQualifying"));
    else
        privateSession = settings.privateQualifying != 0;
}

int32_t SessionRules::ChooseStartType() {
    constexpr int32_t byRule = 3, fastRolling = 4;
    constexpr int32_t addFormationLap = 1, dropFormationLap = 2, hurryRollingStart = 8;
    const int32_t setting = playerFile->Current().formationLap;
    autoSkipFormation = setting == fastRolling;
    if (setting != byRule) return std::clamp<int32_t>(setting, StartType::standing, StartType::rolling);

    const int32_t overrides = playerFile->startTypeOverride;
    const bool offline = !IsNetworkGame();
    switch (GetRuleInt("FormationAndStart", StartType::standing)) {
        case StartType::rolling:
            autoSkipFormation = game->HasAuthority() && (overrides & hurryRollingStart);
            return StartType::rolling;
        case StartType::formationLap:
            return offline && (overrides & dropFormationLap) ? StartType::standing : StartType::formationLap;
        default:
            return offline && (overrides & addFormationLap) ? StartType::formationLap : StartType::standing;
    }
}

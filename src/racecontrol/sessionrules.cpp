#include "racecontrol/sessionrules.h"

#include "content/catalogue/trackcatalogue.h"
#include "foundation/keyvalue.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/racelength.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/sessiontypes.h"
#include "ui/options.h"

namespace {

constexpr float secondsPerHour = 3600;

bool IsOneOf(std::optional<std::string_view> text, std::initializer_list<std::string_view> words) {
    return text &&
           std::ranges::any_of(words, [&](std::string_view word) { return TextEqualNoCase(*text, word); });
}
bool IsYes(std::optional<std::string_view> text) { return IsOneOf(text, {"yes", "true", "1"}); }

std::optional<std::string> GetSeasonText(std::string_view key) {
    const KeyValueNode* node = FindSeasonKey(key);
    if (!node) return std::nullopt;
    return node->value.value_or("");
}

// m/s. A speed at which nobody would ever arrive is not taken.
float GetSpeedRule(std::string_view key) {
    constexpr float perKph = 0.2777778f;
    const float speed = GetRuleFloat(key, 0) * perKph;
    return speed > 0 ? speed : SessionRules::defaultSpeed;
}

void TellRestriction(std::string_view text) {
    if (game->HasAuthority()) AddChatOutputLine(TranslateText(text));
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

    constexpr int mostLights = 6;  // the green one among them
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

void SessionRules::ReadDayAndTime() {
    constexpr int longestDay = 11;
    const SessionRules usual;
    day = CopyStringN(GetRuleText(GetSessionRuleKey("Day")).value_or(usual.day), longestDay);

    const std::string text(GetRuleText(GetSessionRuleKey("Start")).value_or(""));
    int hours = 0, minutes = 0;
    float seconds = 0;
    const bool given =
        std::sscanf(text.c_str(), "%d:%d:%f", &hours, &minutes, &seconds) >= 2 && std::isfinite(seconds);
    startTimeOfDay =
        given ? float(hours) * secondsPerHour + float(minutes) * 60 + seconds : usual.startTimeOfDay;
}

void SessionRules::ReadHostSettings() {
    fuelInResults = true;
    const auto host = netComm->GetSessionSettings();
    if (!host) return;
    if (host->GetPitSpeedLimit() > 0) pitSpeedLimit = host->GetPitSpeedLimit();
    fuelInResults = host->GetFuelVisibility() & (game->HasAuthority() ? 2 : 1);
}

// A replay's settings are the current ones while it is played.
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

// Compares the chosen race with the real one, of which two hours count at the most.
void SessionRules::ScaleRaceTime() {
    constexpr float longest = 120, padding = 150;  // minutes, s
    const float realLaps = float(GetRuleInt(GetSessionRuleKey("Laps"), GetRuleInt("RaceLaps", -1)));
    const float realMinutes = GetRuleFloat("RaceTimeScaled", GetRuleFloat("RaceTime", longest));
    if (realMinutes <= 0) return;
    const RaceLength chosen = GetChosenRaceLength();
    const auto compare = [&](float counted) {
        std::optional<float> byLaps, byTime;
        if (realLaps >= 0 && chosen.laps != 0)
            byLaps = (realLaps * (counted / realMinutes) + 1) / float(chosen.laps + 1);
        if (chosen.minutes > 0) byTime = (counted * 60 + padding) / (float(chosen.minutes) * 60 + padding);
        return byLaps && byTime ? (*byLaps + *byTime) / 2 : byLaps.value_or(byTime.value_or(1.0f));
    };
    raceTimeScale = compare(std::min(realMinutes, longest));
    // The two hours spare a short race the haste of a whole day. They must not stop the clock of a long one.
    clockScale = std::max(raceTimeScale, std::min(compare(realMinutes), 1.0f));
}

void SessionRules::ChooseTimeScale() {
    constexpr int32_t byRaceLength = -1;
    const int32_t setting = playerFile->Current().raceTimeScale;
    timeScale = setting == byRaceLength ? clockScale : float(setting);
    if (timeScale <= 1 || !FindSeasonKey("LimitHours")) return;
    timeScale = 1;
    TellRestriction("Session timescale limited to 1x due to track restrictions");
}

void SessionRules::ChooseStartTimeOfDay(int32_t setting) {
    constexpr int32_t anyTime = -3, anyDaytime = -2, byRule = -1;
    constexpr int quarterHour = 900, quartersOfDay = 96, eightHours = 32;
    if (setting == anyTime)
        startTimeOfDay = float(RunTimeRandom() % quartersOfDay * quarterHour);
    else if (setting == anyDaytime)
        startTimeOfDay = float((RunTimeRandom() % eightHours + eightHours) * quarterHour);
    else if (setting != byRule)
        startTimeOfDay = float(setting * 60);

    int earliest = 0, latest = 24;
    std::sscanf(GetSeasonText("LimitHours").value_or("").c_str(), "%d , %d", &earliest, &latest);
    if (earliest < 0) return;
    const float allowed =
        std::max(float(earliest) * secondsPerHour, std::min(startTimeOfDay, float(latest) * secondsPerHour));
    if (allowed != startTimeOfDay && setting != byRule)
        TellRestriction("Session starting time limited due to track restrictions");
    startTimeOfDay = allowed;
}

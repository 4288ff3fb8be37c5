/*
 * Runs the spin boxes of a race weekend from one table, whose rows pair a function that steps a
 * setting with one that shows it. FindKind finds the row for a widget type, and GetSettings uses
 * the type's distance from the row's first type to choose the game mode whose settings are edited.
 * Settings that are not kept per mode ignore the Mode argument and go to playerFile, or for
 * session lengths to mpFile while the multiplayer mode is chosen. The step functions write through
 * SetClamped, so an entry's own bounds have the last word.
 */
#include "screens/rules/racesettings.h"

#include <algorithm>
#include <cmath>

#include "content/career/seasonoffers.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "racecontrol/racelength.h"
#include "racecontrol/rules/rules.h"
#include "ui/timeofday.h"

namespace {

using Mode = GameModeSettings;

// The lowest value is a parameter because a race limit can begin above the entry's own minimum.
void StepAround(PFLong& entry, bool up, int32_t least) {
    entry.SetClamped(SpinRange{least, entry.maximum, wraps}.Next(entry, up));
}
template <PFLong Mode::*entry>
void StepAround(Mode& mode, bool up) {
    StepAround(mode.*entry, up, (mode.*entry).minimum);
}

template <PFLong Mode::*entry>
std::string ShowNumber(Mode& mode) {
    return std::to_string((mode.*entry).current);
}

// Factor 0 shows the caller's word, 1 shows "Normal", and 3 shows "X3".
std::string ShowFactor(int32_t factor, const char* none) {
    return factor == 0 ? none : factor == 1 ? "Normal" : FormatText("X%d", factor);
}
template <PFLong Mode::*entry>
std::string ShowUsage(Mode& mode) {
    return ShowFactor(mode.*entry, "Off");
}

std::string ShowDefault(const std::optional<std::string>& rule) {
    if (!rule) return "Default ( undefined )";
    return FormatText("%s ( %s )", TranslateText("Default").c_str(), rule->c_str());
}

// --- the field ------------------------------------------------------------------------------------

void StepOpponents(Mode& mode, bool up) {
    constexpr float usualLimit = 19;
    // The season's limit blocks only the way up, so a number already above it can still be stepped
    // down. The fallback is 19.
    if (up && float(mode.opponents) >= GetSeasonNumber("Max Opponents", usualLimit)) return;
    mode.opponents.SetClamped(mode.opponents + (up ? 1 : -1));
}

void StepStartingPosition(Mode&, bool up) {
    playerFile->startingPos.SetClamped(playerFile->startingPos + (up ? 1 : -1));
}

std::string ShowStartingPosition(Mode&) {
    return playerFile->startingPos == 0 ? "Random" : std::to_string(playerFile->startingPos.current);
}

// --- start times: half hours, and before them three codes -----------------------------------------

enum StartCode : int32_t { randomTime = -3, randomDaytime, defaultTime };

// Walks a ring: the codes -3, -2 and -1, then 0, 30, 60 and so on up to the last half hour, and
// back to -3. Going up from 45 leads to 60, the next half hour. Going down from 0 leads to -1, the
// default.
void StepStartTime(PFLong& minutes, bool up) {
    constexpr int32_t step = 30;
    // The last half hour is the largest multiple of 30 within the maximum, so a maximum of 1439
    // would give 1410.
    const int32_t now = minutes, last = minutes.maximum / step * step;
    if (up)
        minutes.SetClamped(now < 0 ? now + 1 : now >= last ? randomTime : (now / step + 1) * step);
    else
        minutes.SetClamped(now <= randomTime ? last
                           : now < 0         ? now - 1
                           : now < step      ? defaultTime
                                             : (now / step - 1) * step);
}

std::string ShowStartTime(int32_t minutes, std::string_view ruleKey) {
    if (minutes >= 0) return FormatMinutesOfDay(minutes);
    if (minutes != defaultTime) return minutes == randomDaytime ? "Random Daytime" : "Random";
    const std::optional<std::string_view> rule = GetRuleText(ruleKey);
    // A rule that the track lacks is passed on as absent, so that ShowDefault can say so; only a
    // rule that was found is formatted.
    return ShowDefault(rule ? std::optional(FormatTimeOfDay(*rule)) : std::nullopt);
}

// --- lengths of sessions, which a network game keeps in its own file ------------------------------

PFLong& PickLength(PFLong& own, PFLong& network) {
    // Returns a reference, so stepping and showing reach the same entry. The mode is asked on each
    // call, and a change of mode takes effect without rebuilding the widgets.
    return playerFile->GetGameMode() == multiplayerMode ? network : own;
}
PFLong& QualifyingLaps() { return PickLength(playerFile->qualifyingLaps, mpFile->qualifyingLaps); }
PFLong& QualifyingLength() { return PickLength(playerFile->qualifyingLength, mpFile->qualifyingTime); }
PFLong& PracticeLength() { return PickLength(playerFile->practiceLength, mpFile->practice1Time); }
PFLong& WarmupLength() { return PickLength(playerFile->warmupLength, mpFile->warmupTime); }

// The longer a session, the larger the step.
template <PFLong& (*length)()>
void StepMinutes(Mode&, bool up) {
    constexpr int32_t brief = 10, lengthy = 90;
    // On the way down, the step is chosen from the value just below, so that up and down visit the
    // same values around a threshold. Up goes 9, 10, 15 and down goes 15, 10, 9; likewise 85, 90,
    // 105 and back.
    const int32_t now = length(), from = up ? now : now - 1;
    const int32_t step = from < brief ? 1 : from < lengthy ? 5 : 15;
    length().SetClamped(up ? now + step : now - step);
}

// The smallest value means the track's own length.
std::string ShowLength(const PFLong& length, std::string_view ruleKey) {
    // The explicit conversion copies the text of the rule and keeps an absent rule absent.
    if (length == length.minimum) return ShowDefault(std::optional<std::string>(GetRuleText(ruleKey)));
    return std::to_string(length.current);
}

std::string ShowQualifyingLaps(Mode&) {
    const PFLong& laps = QualifyingLaps();
    // Comparing addresses tells whether QualifyingLaps chose the network game's entry. Only there
    // does the maximum read as unlimited.
    const bool unlimited = &laps == &mpFile->qualifyingLaps && laps == laps.maximum;
    return unlimited ? "Unlimited" : ShowLength(laps, "QualifyLaps");
}

// --- the race's end -------------------------------------------------------------------------------

std::string ShowCriteria(Mode& mode) {
    constexpr const char* names[] = {"% Track Laps", "% Track Time", "% Track Default",
                                     "Laps",         "Time",         "Laps and Time"};
    // A value below the first criterion gives a negative difference, which the cast turns into a
    // huge index, so one comparison covers both ends. The names must stand in the order of
    // RaceFinish.
    const auto index = size_t(mode.raceFinishCriteria - RaceFinish::shareOfLaps);
    return index < std::size(names) ? names[index] : "? Unknown ?";
}

// One of the two limits of a race, its laps or its time. The criteria say whether it is a share of the
// track's race, a count, or not in use.
struct RaceLimit {
    // The criteria under which this limit is used alone, as a share or as a count. The two
    // criteria that use both limits are tested in the functions below.
    int32_t share, count;
    PFLong Mode::*entry;
    // The lowest count that the arrows offer.
    int32_t least;

    bool IsShare(const Mode& mode) const {
        return mode.raceFinishCriteria == share || mode.raceFinishCriteria == RaceFinish::shareOfBoth;
    }
    bool IsCount(const Mode& mode) const {
        return mode.raceFinishCriteria == count || mode.raceFinishCriteria == RaceFinish::lapsAndTime;
    }
};
// StepLimit and ShowLimit take these by reference as template arguments, so they need static
// storage and cannot become locals.
constexpr RaceLimit lapLimit{RaceFinish::shareOfLaps, RaceFinish::laps, &Mode::raceLaps, 2},
    timeLimit{RaceFinish::shareOfTime, RaceFinish::time, &Mode::raceTime, 3};

// Rounds rather than cuts, since most hundredths are not exact in binary and a cut could land one
// percent too low.
int32_t ToPercent(float share) { return int32_t(std::lround(share * 100)); }

template <const RaceLimit& limit>
void StepLimit(Mode& mode, bool up) {
    // The criteria decide what the arrows change: the limit's own entry for a count, raceLength
    // for a share, and nothing when the limit is not in use. Laps and time have one raceLength
    // between them, so under shareOfBoth stepping either box changes both.
    if (limit.IsCount(mode)) StepAround(mode.*limit.entry, up, limit.least);
    if (!limit.IsShare(mode)) return;
    PFFloat& length = mode.raceLength;
    // Steps in whole percent and divides back, so 0.50 becomes 51 and is stored as 0.51.
    const SpinRange percents{ToPercent(length.minimum), ToPercent(length.maximum), wraps};
    length.SetClamped(float(percents.Next(ToPercent(length), up)) / 100);
}

template <const RaceLimit& limit>
std::string ShowLimit(Mode& mode) {
    if (limit.IsShare(mode)) return FormatText("%d%%", ToPercent(mode.raceLength));
    if (!limit.IsCount(mode)) return "N/A";
    const int32_t count = mode.*limit.entry;
    // The race time is kept in minutes, so 95 shows as "1:35:00".
    return limit.count == RaceFinish::laps ? std::to_string(count)
                                           : FormatText("%d:%02d:00", count / 60, count % 60);
}

// --- its clock and its start ----------------------------------------------------------------------

void StepTimeScale(Mode& mode, bool up) {
    // The stored scale need not be in the ring: from 7, up gives 10 and down gives 5. The tests at
    // both ends make the ring wrap and also keep the searches in bounds, as upper_bound would
    // return the end at 60 and lower_bound would have nothing before it at -1.
    constexpr std::array ring{-1, 0, 1, 2, 3, 4, 5, 10, 15, 20, 25, 30, 45, 60};
    PFLong& scale = mode.raceTimeScale;
    if (up)
        scale.SetClamped(scale >= ring.back() ? ring.front()
                                              : *std::ranges::upper_bound(ring, scale.current));
    else
        scale.SetClamped(scale <= ring.front() ? ring.back()
                                               : std::ranges::lower_bound(ring, scale.current)[-1]);
}

std::string ShowTimeScale(Mode& mode) {
    // Only -1 in the ring is negative; it is a code and not a factor, so it is caught before
    // ShowFactor.
    return mode.raceTimeScale < 0 ? "Use Race %" : ShowFactor(mode.raceTimeScale, "None");
}

// In the order in which the arrows offer them.
constexpr std::array<std::pair<int32_t, const char*>, 5> startKinds{
    {{0, "Standing"}, {1, "Formation/Standing"}, {4, "Fast Rolling"}, {2, "Rolling"}, {3, "Default"}}};

// Searches from the back and stops at index 0 without testing it, so a formationLap that is not in
// the list reads as "Standing".
int32_t FindStartKind(const Mode& mode) {
    int32_t index = int32_t(startKinds.size()) - 1;
    while (index > 0 && startKinds[size_t(index)].first != mode.formationLap) --index;
    return index;
}

void StepFormation(Mode& mode, bool up) {
    // Steps the position in startKinds, not the stored number. Up from "Formation/Standing"
    // therefore stores 4, and the next step stores 2.
    const int32_t next = SpinRange{0, int32_t(startKinds.size()) - 1, wraps}.Next(FindStartKind(mode), up);
    mode.formationLap.SetClamped(startKinds[size_t(next)].first);
}

}  // namespace

// --- the table ------------------------------------------------------------------------------------

struct Options_RaceSettingSpinBox::Kind {
    // A row that names no modes gets a single one and so matches this type alone.
    WidgetType first;
    void (*step)(Mode&, bool up);
    std::string (*show)(Mode&);
    // The game modes of the type `first` and of the types that follow it.
    std::vector<ProfileMode> modes = {grandPrixMode};
};

const Options_RaceSettingSpinBox::Kind* Options_RaceSettingSpinBox::FindKind(WidgetType type) {
    static const std::vector everyMode = {grandPrixMode, championshipMode, multiplayerMode};
    // Static, because each widget keeps a reference to its row for as long as it lives.
    static const Kind kinds[] = {
        {APP_SpinBox_GameOpt_Opponents, StepOpponents, ShowNumber<&Mode::opponents>},
        {APP_SpinBox_GameOpt_QRStartPos, StepStartingPosition, ShowStartingPosition},
        {APP_SpinBox_GameOpt_FuelUsage, StepAround<&Mode::fuelConsumptionMultiplier>,
         ShowUsage<&Mode::fuelConsumptionMultiplier>, everyMode},
        {APP_SpinBox_GameOpt_TireWear, StepAround<&Mode::tireWearMultiplier>,
         ShowUsage<&Mode::tireWearMultiplier>, everyMode},
        {APP_SpinBox_GameOpt_RaceFinishCriteria, StepAround<&Mode::raceFinishCriteria>, ShowCriteria,
         everyMode},
        {APP_SpinBox_GameOpt_RaceLaps, StepLimit<lapLimit>, ShowLimit<lapLimit>, everyMode},
        {APP_SpinBox_GameOpt_RaceTime, StepLimit<timeLimit>, ShowLimit<timeLimit>, everyMode},
        {APP_SpinBox_GameOpt_StartingTime,
         [](Mode& mode, bool up) { StepStartTime(mode.raceStartingTime, up); },
         [](Mode& mode) { return ShowStartTime(mode.raceStartingTime, "RaceStart"); }, everyMode},
        {APP_SpinBox_GameOpt_TimeScale, StepTimeScale, ShowTimeScale, everyMode},
        {APP_SpinBox_GameOpt_Formation,
         StepFormation,
         [](Mode& mode) -> std::string { return startKinds[size_t(FindStartKind(mode))].second; },
         {grandPrixMode, multiplayerMode}},
        {APP_SpinBox_GameOpt_NumQualSessions, StepAround<&Mode::numQualSessions>,
         ShowNumber<&Mode::numQualSessions>, everyMode},
        {APP_SpinBox_GameOpt_NumRaceSessions, StepAround<&Mode::numRaceSessions>,
         ShowNumber<&Mode::numRaceSessions>, everyMode},
        {APP_SpinBox_GameOpt_StartingTime_Prac,
         [](Mode&, bool up) { StepStartTime(playerFile->practice1StartingTime, up); },
         [](Mode&) { return ShowStartTime(playerFile->practice1StartingTime, "Practice1Start"); }},
        {APP_SpinBox_GameOpt_StartingTime_Qual,
         [](Mode&, bool up) { StepStartTime(playerFile->qualifyingStartingTime, up); },
         [](Mode&) { return ShowStartTime(playerFile->qualifyingStartingTime, "QualifyStart"); }},
        {APP_SpingBox_GameOpt_StartingTime_Warm,
         [](Mode&, bool up) { StepStartTime(playerFile->warmupStartingTime, up); },
         [](Mode&) { return ShowStartTime(playerFile->warmupStartingTime, "WarmupStart"); }},
        {APP_SpinBox_RaceCond_QualifyingLaps,
         [](Mode&, bool up) { QualifyingLaps().SetClamped(QualifyingLaps() + (up ? 1 : -1)); },
         ShowQualifyingLaps},
        {APP_SpinBox_RaceCond_QualifyingLength, StepMinutes<QualifyingLength>,
         [](Mode&) { return ShowLength(QualifyingLength(), "QualifyDuration"); }},
        {APP_SpinBox_RaceCond_PracticeLength, StepMinutes<PracticeLength>,
         [](Mode&) { return ShowLength(PracticeLength(), "Practice1Duration"); }},
        {APP_SpinBox_RaceCond_WarmupLength, StepMinutes<WarmupLength>,
         [](Mode&) { return ShowLength(WarmupLength(), "WarmupDuration"); }},
    };
    // A type before the row's first one gives a negative difference, which becomes huge as size_t,
    // so one comparison tests both ends of the run. The formation row has two modes: its first
    // type edits grandPrixMode, and the type after it multiplayerMode.
    for (const Kind& kind : kinds)
        if (size_t(type - kind.first) < kind.modes.size()) return &kind;
    return nullptr;
}

GameModeSettings& Options_RaceSettingSpinBox::GetSettings() const {
    // The index is in range only if the widget was built with the row that FindKind returned for
    // this same type.
    return playerFile->mode[size_t(kind.modes[size_t(type - kind.first)])];
}

void Options_RaceSettingSpinBox::Initialize() {
    JoinSettingsBoxes(*this, type);
    Options_SpinBox::Initialize();
}

void Options_RaceSettingSpinBox::Step(bool up) {
    // Runs on each step, even one that the setting's bounds or an unused limit then leave without
    // effect.
    LeavePreset(type);
    kind.step(GetSettings(), up);
}

void Options_RaceSettingSpinBox::RefreshCaption() {
    constexpr int longestCaption = 63;
    // The caption is made anew from the setting, and its length is limited because it may contain
    // the text of a track's rule.
    SetText(CopyStringN(kind.show(GetSettings()), longestCaption));
}

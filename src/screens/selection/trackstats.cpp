/*
 * Fills two scrolling lists, one with facts about the current track and one with the player's
 * records on every track in career.trackStats. The first is rebuilt when its page opens or the
 * current track entry changes. The second sorts the career's records and rebuilds all its rows
 * when its page opens, and again after each interval of a little over two seconds. Small helpers
 * turn lap times and columns into tab-separated rows.
 */
#include "screens/selection/trackstats.h"

#include "content/career/career.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/text.h"
#include "hud/readouts/timing.h"

// --- the current track ----------------------------------------------------------------------------

Options_TrackStatsText::Options_TrackStatsText() {
    strings = {"Circuit Name:",   "Location:",   "First Grand Prix:",
               "Circuit Length:", "Lap Record:", "Race Laps (100%):"};
    SetSelectable(false);
}

// Each label is an index into the strings set by the constructor, counted from 0: label 2 is
// "First Grand Prix:". Labels 0 and 1 get no row here. A property that the track does not have is
// left out, label and all.
void Options_TrackStatsText::OnPageEnter() {
    constexpr struct {
        int label;
        char separator;
        std::string_view key;
    } facts[] = {{2, '\t', "First Grand Prix"},
                 {3, '\t', "Circuit Length"},
                 {4, '\t', "Lap Record"},
                 {5, ' ', "RaceLaps"}};
    // Remembered even if no row follows, since Update compares against it to decide whether to
    // rebuild.
    shownTrack = GetCurrentTrackEntry();
    ClearItems();
    for (const auto& [label, separator, key] : facts)
        if (const auto value = GetTrackProperty(key))
            AddItem(std::string(GetString(label)) + separator + *value);
}

void Options_TrackStatsText::Update() {
    if (shownTrack != GetCurrentTrackEntry()) OnPageEnter();
}

// --- the player's records -------------------------------------------------------------------------

namespace {

// The test is written as a negation so that it also catches a NaN, besides zero and negative
// times. Seconds are padded to two digits before the point: 65.2 becomes "1:05.200".
std::string FormatLap(float seconds) {
    if (!(seconds > 0)) return "-:--.---";
    const SplitTime split = SplitMinutes(seconds);
    return FormatText("%d:%06.3f", split.minutes, split.seconds);
}

// The leading space fills the margin column, and each text follows a tab: "A" and "B" give a
// space, a tab, A, a tab, B.
std::string JoinColumns(std::initializer_list<std::string> columns) {
    std::string row = " ";
    for (const std::string& column : columns) row += '\t' + column;
    return row;
}

// Tries the entry's SettingsFolder, then its TrackName. If the track is no longer found by its
// file, or has neither property, the name stored with the record is used.
std::string FindDisplayName(const TrackStats& track) {
    const TrackEntry* const entry = FindTrackEntryByFile(track.trackFile);
    for (const std::string_view key : {"SettingsFolder", "TrackName"})
        if (const auto name = entry ? GetTrackProperty(key, entry->name) : std::nullopt) return *name;
    return track.trackName;
}

}  // namespace

void Options_TextValuePlayerTrackStats::Initialize() {
    ClearItems();
    career.SortTrackStats();
    for (const TrackStats& track : career.trackStats) AddTrack(track);
    SetSelectable(false);
}

// Adds a heading row, a row of column titles, one row for each class and an empty row as a gap.
// The heading's layout is the first word of caption2. It is taken from a local view, so caption2
// itself stays whole for the next track.
void Options_TextValuePlayerTrackStats::AddTrack(const TrackStats& track) {
    std::string_view layout = caption2;
    AddItem(TranslateText("Circuit:") + ' ' + FindDisplayName(track), {.layout = TakeWord(layout)});
    const auto title = [](std::string_view word) { return '-' + TranslateText(word) + '-'; };
    AddItem(JoinColumns({title("Class"), title("Laps"), title("Best"), title("Qualifying"), title("Race")}));
    for (const TrackClassRecord& record : track.classes)
        AddItem(JoinColumns({record.className == TrackClassRecord::allClasses ? TranslateText("* OVERALL *")
                                                                              : record.className,
                             FormatThousands(record.laps), FormatLap(record.bestLap),
                             FormatLap(record.bestQualifyingLap), FormatLap(record.bestRaceLap)}));
    AddItem("");
}

void Options_TextValuePlayerTrackStats::Update() {
    constexpr float refreshInterval = 2;  // s
    if ((sinceRefresh += GetFrameTime()) <= refreshInterval) return;
    sinceRefresh = 0;
    Initialize();
}

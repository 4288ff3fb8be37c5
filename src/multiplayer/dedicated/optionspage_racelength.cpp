// The race's length on the page of options: what is typed becomes laps, minutes or a percentage.
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/dedicated/frontend.h"
#include "multiplayer/netsessionsettings.h"
#include "multiplayer/rules/adminorder.h"
#include "racecontrol/racelength.h"

namespace {

GameModeSettings& Rules() { return playerFile->mode[multiplayerMode]; }

int ToPercent(float share) { return int(std::lround(share * 100)); }
bool IsLengthAPercentage() { return Rules().raceFinishCriteria <= RaceFinish::shareOfBoth; }

// Whatever is typed, it stays within what sums can take.
int ReadNumber(const std::string& text) {
    constexpr int64_t largest = 1000000;
    return int(std::clamp<int64_t>(std::strtoll(text.c_str(), nullptr, 10), -largest, largest));
}

// Of "h:m:s", "h:m" or "m".
int ReadMinutes(const std::string& text) {
    std::vector<int> parts;
    std::istringstream stream(text);
    for (std::string part; std::getline(stream, part, ':');) parts.push_back(ReadNumber(part));
    if (parts.size() < 2) return ReadNumber(text);
    return parts[0] * 60 + parts[1] + (parts.size() > 2 && parts[2] >= 30);
}

}  // namespace

void OptionsPage::SetRacePercentage(const Control& field) {
    const PFFloat& length = Rules().raceLength;
    racePercentage = std::clamp(ReadNumber(field.text), ToPercent(length.minimum), ToPercent(length.maximum));
}

void OptionsPage::SetRaceLaps() {
    constexpr int fewest = 2;
    if (IsLengthAPercentage()) return SetRacePercentage(*raceLaps);
    Rules().raceLaps.SetClamped(std::max(ReadNumber(raceLaps->text), fewest));
}

void OptionsPage::SetRaceTime() {
    constexpr int shortest = 3;  // minutes
    if (IsLengthAPercentage()) return SetRacePercentage(*raceTime);
    Rules().raceTime.SetClamped(std::max(ReadMinutes(raceTime->text), shortest));
}

void OptionsPage::RefreshRaceLengthFields() {
    const int32_t finish = Rules().raceFinishCriteria, minutes = Rules().raceTime;
    const auto show = [&](Control& field, bool counts, const std::string& length) {
        field.enabled = counts;  // or passing through it would store its "N/A"
        field.text = !counts                 ? TranslateText("N/A")
                     : IsLengthAPercentage() ? FormatText("%d%%", racePercentage)
                                             : length;
    };
    show(*raceLaps, finish != RaceFinish::shareOfTime && finish != RaceFinish::time,
         std::to_string(Rules().raceLaps));
    show(*raceTime, finish != RaceFinish::shareOfLaps && finish != RaceFinish::laps,
         FormatText("%d:%02d:00", minutes / 60, minutes % 60));
}

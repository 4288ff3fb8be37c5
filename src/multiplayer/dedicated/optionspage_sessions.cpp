// The lengths of practice, qualifying and warm-up on the page of options.
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/dedicated/frontend.h"
#include "multiplayer/netsessionsettings.h"
#include "multiplayer/rules/adminorder.h"
#include "racecontrol/racelength.h"

namespace {

GameModeSettings& Rules() { return playerFile->mode[multiplayerMode]; }

std::string Count(int number, const char* unit) {
    return FormatText("%d %s", number, TranslateText(unit).c_str());
}

}  // namespace

// After the item for no session come the lengths that the session settings can carry.
void OptionsPage::AddSessionLength(std::string_view caption, PFLong& minutes, std::function<bool()> isOn,
                                   std::function<void(bool)> switchTo) {
    constexpr int lastCode = 31;
    Control& choice = AddChoice(caption, {"Skip Session", "Use Track Default"});
    for (int code = 1; code <= lastCode; ++code)
        choice.items.push_back(Count(DecodeSessionLength(code), code == 1 ? "minute" : "minutes"));
    Bind(
        choice, [isOn, &minutes] { return isOn() ? EncodeSessionLength(minutes) + 1 : 0; },
        [isOn, switchTo, &minutes](int item) {
            if (isOn() != (item > 0)) switchTo(item > 0);
            if (item > 0) minutes.SetClamped(DecodeSessionLength(item - 1));
        });
}

void OptionsPage::AddSessions() {
    PlayerFile& profile = *playerFile;
    const std::array practices{&profile.runPractice1, &profile.runPractice2, &profile.runPractice3,
                               &profile.runPractice4};
    AddSessionLength(
        "Practice Time", mpFile->practice1Time,
        [=] { return std::ranges::any_of(practices, [](const PFBool* runs) { return runs->current; }); },
        [=](bool on) {
            for (PFBool* runs : practices) runs->SetClamped(on && runs == practices.front());
        });
    AddSessionLength(
        "Qualify Time", mpFile->qualifyingTime, [] { return Rules().numQualSessions > 0; },
        [](bool on) { Rules().numQualSessions.SetClamped(on); });

    static constexpr int fewestLaps = 3, mostLaps = 15, lapsBeforeItem = 2, unlimited = 255;
    Control& laps = AddChoice("Qualify Laps", {"Use Track Default"});
    for (int count = fewestLaps; count <= mostLaps; ++count) laps.items.push_back(Count(count, "laps"));
    laps.items.push_back(TranslateText("Unlimited"));
    Bind(
        laps,
        [] { return std::clamp<int>(mpFile->qualifyingLaps, lapsBeforeItem, mostLaps + 1) - lapsBeforeItem; },
        [](int item) {
            const int count = item + lapsBeforeItem;
            mpFile->qualifyingLaps.SetClamped(count < fewestLaps ? 0 : count > mostLaps ? unlimited : count);
        });

    AddSessionLength(
        "Warmup Time", mpFile->warmupTime, [] { return playerFile->runWarmup.current; },
        [](bool on) { playerFile->runWarmup.SetClamped(on); });
}

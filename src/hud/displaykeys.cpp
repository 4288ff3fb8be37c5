// The keys of the driver's displays: which are shown, paging through them, scrolling the standings and
// working the pit menu.
#include "game/dynman.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/drawing/hudstring.h"
#include "hud/hudstate.h"
#include "hud/messagecenter.h"
#include "hud/onscreen.h"
#include "hud/race/racehudpage.h"
#include "hud/readouts/lampsandgauges.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "world/cockpit/cockpitinfo.h"
#include "world/vidman.h"

namespace {

// Names the chosen one of several settings in the message centre, in place of the one that was named before.
void AnnounceChoice(std::span<const std::string_view> choices, size_t chosen) {
    constexpr int level = 3;
    for (const std::string_view choice : choices) RemoveMessageCenterMessage(Translated(choice));
    AddMessageCenterMessage(Translated(choices[chosen]), level);
}

void SelectNextPage(int32_t page) {
    // Bits of the profile's "LCD Display Modes", without which a page is passed over.
    constexpr int32_t neededBit[MfdPage::count] = {0, 16, 0, 1, 2, 4, 8, 0};
    do page = (page + 1) % MfdPage::count;
    while (neededBit[page] & ~playerFile->lcdDisplayModes);
    if (playerFile->hud & HudPart::mfd) playerFile->hudMFD.SetClamped(page + 1);
    SetMFDMode(page);
}

void ToggleRealtimeSplits() {
    constexpr std::string_view choices[] = {"Sector Splits", "Realtime Splits"};
    AnnounceChoice(choices, playerFile->realtimeSplits.SetClamped(!playerFile->realtimeSplits));
}

void ShowHudPart(int32_t part, bool on) {
    playerFile->hud.SetClamped(on ? playerFile->hud | part : playerFile->hud & ~part);
}

}  // namespace

void OnScreen::HandleDisplayKeys() {
    const StepLock lock;
    if (IsFrameControlActive(CC_MessageHistory)) ShowMessageHistory();
    if (IsFrameControlActive(CC_DisplayMode)) SelectNextPage(mfdMode);
    if (mfdMode == MfdPage::pit) HandlePitMenuKeys();
    if (mfdMode <= MfdPage::standings && IsFrameControlActive(CC_PitMenuDecrementValue))
        ToggleRealtimeSplits();
    if (mfdMode == MfdPage::standings) HandleStandingsKeys();
}

void OnScreen::HandlePitMenuKeys() {
    const VehicleSlot* const player = dynMan->GetPlayerSlot();
    if (!player) return;
    if (IsFrameControlActive(CC_PitMenuUp))
        StepPitMenuSelection(true);
    else if (IsFrameControlActive(CC_PitMenuDown))
        StepPitMenuSelection(false);
    else if (IsFrameControlActive(CC_PitMenuIncrementValue))
        player->pitState->IncrementEntry(pitMenuItem);
    else if (IsFrameControlActive(CC_PitMenuDecrementValue))
        player->pitState->DecrementEntry(pitMenuItem);
    else
        return;
    pitMenuKeyTime = float(vidMan->graphicsTime);
}

void OnScreen::HandleStandingsKeys() {
    constexpr std::string_view choices[] = {"Standings Wraparound Off", "Standings Wraparound On",
                                            "Standings Autoscroll On"};
    PFLong& function = playerFile->standingsFunc;
    standingsScroll += IsFrameControlActive(CC_PitMenuDown) - IsFrameControlActive(CC_PitMenuUp);
    if (IsFrameControlActive(CC_PitMenuIncrementValue)) {
        AnnounceChoice(choices, size_t(function.SetClamped((function + 1) % int32_t(std::size(choices)))));
        standingsScroll = 0;
    }
    if (function != standingsAutoscroll) return;
    if (dynMan->GetActiveCount() <= standingsRows) {
        standingsScroll = 0;
    } else if ((autoscrollTimer -= float(vidMan->frameTime)) < 0) {
        autoscrollTimer = std::max(autoscrollTimer + 1, 0.5f);
        ++standingsScroll;
    }
}

void SetMFDMode(int32_t mode) {
    onScreen->mfdMode = mode;
    hudState.ShowMfd(playerFile->hudMFD != 0);
}

void StepPitMenuSelection(bool up) {
    const VehicleSlot* const player = dynMan->GetPlayerSlot();
    int32_t& item = onScreen->pitMenuItem;
    for (int tries = 0; player && tries < PitEntry::count; ++tries) {
        item = (item + (up ? PitEntry::count - 1 : 1)) % PitEntry::count;
        const PitMenuEntry& entry = player->pitState->menu[size_t(item)];
        if (entry.shown && entry.count > 1) return;
    }
    item = PitEntry::fuel;
}

std::optional<float> GetLastPitMenuChange() {
    if (onScreen->mfdMode != MfdPage::pit) return {};
    return onScreen->pitMenuKeyTime.load();
}

// Each key shows its page of the display and stores that choice in the profile. When the page is shown
// already, the key takes the display away.
void TvOverlayPageRaceHUD::HandlePageKeys() {
    constexpr std::pair<Control, int32_t> keys[] = {
        {CC_ToggleMFDA, MfdPage::timing},      {CC_ToggleMFDB, MfdPage::pit},
        {CC_ToggleMFDC, MfdPage::drivingAids}, {CC_ToggleMFDD, MfdPage::vehicleStatus},
        {CC_ToggleMFDE, MfdPage::extraInfo},   {CC_ToggleMFDF, MfdPage::raceInfo},
        {CC_ToggleMFDG, MfdPage::standings},   {CC_ToggleMFDH, MfdPage::penalties}};
    const auto key =
        std::ranges::find_if(keys, [](const auto& one) { return IsFrameControlActive(one.first); });
    if (key == std::end(keys)) return;
    if (playerFile->hud & HudPart::mfd) {
        const bool shown = playerFile->hudMFD != 0 && onScreen->mfdMode == key->second;
        if (playerFile->hudMFD.SetClamped(shown ? 0 : int32_t(key - keys) + 1) == 0)
            return hudState.ShowMfd(false);
    }
    SetMFDMode(key->second);
}

void TvOverlayPageRaceHUD::HandleToggleKeys() {
    const auto toggle = [&](Control key, PFLong& setting, uint32_t element, int32_t part) {
        if (!IsFrameControlActive(key)) return;
        const bool on = setting.SetClamped(setting == 0);
        SetFlags(element, on);
        ShowHudPart(part, on);
    };
    toggle(CC_ToggleHUDStats, playerFile->hudRaceStats, HudElement::statBar, HudPart::raceStats);
    toggle(CC_ToggleHUDTach, playerFile->hudTachometer, HudElement::tach, HudPart::tachometer);
    if (!IsFrameControlActive(CC_ToggleHUDMFD)) return;
    const bool on = playerFile->hudMFD == 0;
    hudState.temporaryMfdOn = false;
    playerFile->hudMFD.SetClamped(on ? onScreen->mfdMode + 1 : 0);
    hudState.ShowMfd(on);
    ShowHudPart(HudPart::mfd, on);
}

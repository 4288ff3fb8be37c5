#include "hud/tvoverlay.h"

#include "camera/presentation/letterboxandlogos.h"
#include "camera/replay/replayman.h"
#include "game/automode.h"
#include "game/settings/plrfile.h"
#include "hud/drawing/hudstring.h"
#include "hud/hudstate.h"
#include "hud/onscreen.h"
#include "hud/race/racehudpage.h"
#include "world/vidman.h"

namespace {

constexpr float letterboxBar = 0.1f * HudState::designHeight;  // height of each bar when fully shown

bool RunTvOverlayPage(TvOverlayPageBase& page) {
    if (page.UsesElementBackdrops()) DrawElementBackdrops(page.flags);
    return page.Draw();
}

void DrawReplayProgress() {
    constexpr int steps = 40;
    constexpr float left = 128, spacing = 25, top = HudState::designHeight - letterboxBar + 25;
    const char mark = char(HudIcon::progressMark);
    const float position = replayMan->GetPositionFraction();
    for (int i = 0; i <= steps; ++i)
        DrawHudText(position >= float(i) / steps ? HudState::red : opaqueWhite, {&mark, 1}, Anchor::topLeft,
                    left + spacing * float(i), top, hudState.iconFont.get(), hudState.scaleX,
                    hudState.scaleY);
}

}  // namespace

// --- headers --------------------------------------------------------------------------------------

bool TvOverlayPageLetterboxDependentHeader::Draw() {
    const float level = letterboxFade.GetLevel();
    if (level <= 0) return true;
    if (!title.empty())
        DrawHudText(opaqueWhite, HudString(Translated(title)), Anchor::topLeft, 100,
                    std::trunc(letterboxBar * level - 50), hudState.textFont.get(), hudState.scaleX,
                    hudState.scaleY);
    if (replayMan->viewActive && level == 1) DrawReplayProgress();
    return false;
}

// --- the driver -----------------------------------------------------------------------------------

int GetTvOverlayPriority(int32_t index) {
    if (size_t(index) >= hudState.overlay.pageSlots.size()) return 0;
    if (index == 0) return 100;
    if (index == 16) return 52;
    if (index == 6 || index == 7 || index == standingsTvOverlayPage) return 51;
    return index == 2 || index == driverTvOverlayPage ? 49 : 50;
}

void TvOverlay::CreateTvOverlayPages() {
    demoHeader = std::make_unique<TvOverlayPageDemoModeHeader>();
    raceHudPage = std::make_unique<TvOverlayPageRaceHUD>();
    ShowChosenHudParts();
}

void TvOverlay::DestroyTvOverlayPages() {
    const std::lock_guard guard(lock);
    pageSlots = {};
    demoHeader.reset();
    raceHudPage.reset();
}

void TvOverlay::ResetTvOverlayPages() {
    for (const auto& page : pageSlots)
        if (page) page->Reset();
}

bool TvOverlay::Request(int32_t index, bool immediate) {
    const std::lock_guard guard(lock);
    TvOverlayPageBase* page = index == none ? raceHudPage.get() : nullptr;
    if (size_t(index) < pageSlots.size()) page = pageSlots[size_t(index)].get();
    const bool blocked = runningPage != none && runningPage != index &&
                         GetTvOverlayPriority(runningPage) >= GetTvOverlayPriority(index);
    const bool granted =
        page && !blocked && playerFile->broadcastOverlay != 0 && !autoMode->IsQuickRaceOrReplay();
    if (granted || index == none) runningPage = index;
    if (granted) {
        pageDelay = immediate ? 0 : usualDelay;
        page->Reset();
    }
    return granted;
}

int32_t TvOverlay::GetRunningPage() {
    const std::lock_guard guard(lock);
    return runningPage;
}

void TvOverlay::Advance() {
    const std::lock_guard guard(lock);
    if (runningPage != none && pageSlots[size_t(runningPage)] && pageSlots[size_t(runningPage)]->Advance())
        runningPage = none;
}

void TvOverlay::DrawRunningPage() {
    const std::lock_guard guard(lock);
    if (runningPage == none || letterboxFade.GetLevel() > 0) return;
    if (pageDelay > 0) {
        pageDelay -= float(vidMan->frameTime);
    } else if (const auto& page = pageSlots[size_t(runningPage)]; !page || RunTvOverlayPage(*page)) {
        runningPage = none;
        pageDelay = usualDelay;
    }
}

void TvOverlay::Draw() {
    DrawRunningPage();
    if (headerRunning) headerRunning = demoHeader && !RunTvOverlayPage(*demoHeader);
    // While a replay shows the past, this page would tell of the present.
    if (raceHudShown && raceHudPage && !replayMan->ShowsThePast()) RunTvOverlayPage(*raceHudPage);
}

void ShowChosenHudParts() {
    TvOverlayPageBase* const page = hudState.overlay.raceHudPage.get();
    if (!page) return;
    page->SetFlags(HudElement::statBar, playerFile->hudRaceStats != 0);
    page->SetFlags(HudElement::tach, playerFile->hudTachometer != 0);
    hudState.ShowMfd(playerFile->hudMFD != 0);
}

bool RequestTvOverlayPage(int32_t page, bool immediate) { return hudState.overlay.Request(page, immediate); }
int32_t GetTvOverlayPage() { return hudState.overlay.GetRunningPage(); }
void AdvanceTvOverlayPage() { hudState.overlay.Advance(); }
void ShowRaceHudPage(bool show) { hudState.overlay.raceHudShown = show && hudState.overlay.raceHudPage; }

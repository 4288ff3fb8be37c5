#include "screens/general/exitbuttons.h"

#include "game/game.h"
#include "game/settings/plrfile.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "screens/menustate.h"
#include "ui/menucommands.h"
#include "ui/menuresult.h"
#include "ui/options.h"
#include "ui/optionsscreens.h"
#include "ui/sessionflow.h"
#include "ui/widgets/widgettext.h"

int Options_ExitGameButton::OnClick() {
    constexpr std::string_view question = "EXIT GAME";
    if (screens->GetCurrentPageName() == question || !GoToPage(question)) menuResult = MenuResult::quit;
    return handled;
}

int Options_BackToMainButton::OnClick() {
    AbandonSession();
    if (game->GameMode() != championshipMode) return handled;
    screens->DropPopups();
    GoToPage("CAREER_PAGE_ONE");
    RunCode("Reset Main Nav Menu", this);
    return refused;
}

// A player who skips the monitor on the way to the track also skips it on the way back.
void Options_BackToMainButton::UpdateButton() {
    constexpr float halfway = 2.5f, whole = 5;  // s until the monitor is skipped again
    if (disabled) SetDisabled(false);
    if (options->leaveDelay <= halfway || options->leaveDelay >= whole) return;
    options->leaveDelay = halfway;
    if (OnClick() == handled) RunReleaseActions();
}

int Options_BasicControlNavButton::OnClick() {
    RunCode("Move control to options", this);
    // A guest who still chooses his car goes back to that: the main page would take him off the server.
    const bool choosesCar = !game->IsRunning() && IsNetworkGame();
    if (choosesCar && (screens->GoBack() || GoToPage("CLIENT TEAM SELECT"))) return refused;
    if (!game->IsRunning()) return handled;
    if (game->GameMode() != replayMode || !GoToPage("MONITORPAGE")) ShowSessionPage();
    return refused;
}

void Options_ButtonCancelToMainMenu::UpdateButton() {
    constexpr float pressed = 0.8f;
    if (GetFrameControlValue(CC_SharedMemCancel) > pressed) GoToPage("KV2_MAIN");
}

void Options_ElusiveButton::UpdateButton() { SetVisible(!menuState.CarouselScrolling); }

void Options_OnlySetupPhaseButton::OnPageEnter() {
    const bool betweenSessions = game->GetState() == GameState::Setup;
    SetVisible(betweenSessions);
    SetDisabled(!betweenSessions);
}

void Options_OnlySetupPhaseButton::UpdateButton() {
    if (IsBuilderActive(*this)) SetVisible(true);
}

int Options_ButtonGarageNavigateBackToMonitor::OnClick() {
    ShowSessionPage();
    return refused;
}

#include "screens/multiplayer/hosting.h"

#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/mpfile.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/launchoptions.h"
#include "multiplayer/session/sessionchanges.h"
#include "screens/gamemessage.h"
#include "screens/menustate.h"
#include "screens/multiplayer/chatwidgets.h"
#include "screens/multiplayer/passwords.h"
#include "ui/optionsscreens.h"

namespace {

void StartHosting() {
    const LaunchOptions& launch = *netComm->launch;
    const bool commanded = launch.mode == LaunchOptions::Mode::host && typedPasswords.shown.empty();
    typedPasswords.KeepFor(TypedPasswords::ownGame);  // it goes to no server that is joined later
    netComm->SetSessionPassword(commanded ? launch.password : typedPasswords.shown);
    netComm->joinPlayerName.clear();
    if (!netComm->Host(false, menuState.gameName)) return ShowGameMessage(netComm->failureText, false);
    ClearMultiChatOutputs();
    ShowGameMessage(TranslateText("Starting Session..."), true);
    menuResult = MenuResult::startSession;
}

void StartNextEvent() {
    game->RunOnMainThread([] {
        if (!netComm->changes->StartNewEvent()) return;
        optionsScreens->DropPopups();
        optionsScreens->GoToPage("MPHOSTGRID");
    });
}

}  // namespace

int Options_MultiSettingsOK::OnClick() {
    const bool running = game->IsRunning();
    if (running && !netComm->IsHosting()) return refused;
    // The widgets change the settings of the mode; the game reads their copy.
    if (layer) layer->ApplyAll();
    playerFile->SetGameMode(multiplayerMode);
    running ? StartNextEvent() : StartHosting();
    return refused;  // it has chosen the next page itself
}

void Options_MultiSettingsOutput::OnPageEnter() {
    if (!mpFile->announceAllowed) AddWrappedText(TranslateText("Perform Hosting Test to allow announce"));
}

void Options_MultiSettingsOutput::Initialize() {
    maxRows = 64;
    Layout();
}

Options_SpinBoxMultiGameAnnounce::Options_SpinBoxMultiGameAnnounce()
    : Options_BoolSpinBox(APP_SpinBox_MultiGameAnnounce, mpFile->announceHost.current) {}

void Options_SpinBoxMultiGameAnnounce::Step(bool) { setting = !setting && mpFile->announceAllowed; }

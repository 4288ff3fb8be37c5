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
    typedPasswords.KeepFor(TypedPasswords::ownGame);  // so that no server that is joined later gets it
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
    if (layer) layer->ApplyAll();
    // The widgets have changed the settings of the mode. The game reads a copy of them, which is made here.
    playerFile->SetGameMode(multiplayerMode);
    running ? StartNextEvent() : StartHosting();
    return refused;  // the next page has been chosen here already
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

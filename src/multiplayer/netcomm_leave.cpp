// Leaving a network session: by choice, or because joining has failed or the connection is lost.
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/racechoice.h"
#include "multiplayer/browser/serverbrowser.h"
#include "multiplayer/messages/netsender.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/rules/consistency.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/session/sessionchanges.h"
#include "net/netinterface.h"
#include "ui/options.h"

bool NetComm::Fail(std::string reason) {
    TRACE(1, "%s", reason.c_str());
    failureText = std::move(reason);
    runFailed = options->skipOptions;
    LeaveSession();
    return false;
}

void NetComm::LeaveSession() {
    Expect(!physicsThread->IsCurrentThread());
    if (!net) return;
    if (IsHosting()) browser->StopPublishing(false);
    net->LeaveSession();
    net->SuspendThread();
    physicsThread->EndNetworkClock();  // this host's clock counts for no other session
    role = NetworkRole::none;
    game->SetSessionMode(Game::sessionModeAuthority);
    abandoned = false;
    changes->Reset();
    sender->Reset();
    opponents->Reset();
    *consistency = {};  // the next host has closed no track
    chat->pendingCommands.clear();
    players->Clear();
    ForgetDepartedNodes();
    ReturnToOwnRace();
}

void NetComm::AbandonSession(std::string_view reason) {
    if (!abandoned) runFailed = options->skipOptions;
    EndSession(std::string(reason));
}

void NetComm::EndSession(std::string reason) {
    if (abandoned.exchange(true)) return;
    TRACE(1, "%s", reason.c_str());
    net->LeaveSession();
    game->RunOnMainThread([this, reason = std::move(reason)] {
        failureText = reason;
        options->endSessionRequested = true;
    });
}

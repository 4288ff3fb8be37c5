// Hosting a network session.
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/admission.h"
#include "multiplayer/session/launchoptions.h"
#include "multiplayer/session/playertable.h"
#include "net/netinterface.h"
#include "net/session/netmanager.h"

bool NetComm::Host(bool dedicated, std::string_view gameName) {
    Expect(!physicsThread->IsCurrentThread());
    if (!BeginAttempt()) return false;
    if (mpFile->isAnothers)
        return Fail(
            TranslateText("The settings of network games, with their passwords, are another user's: "
                          "only he can host."));
    // The session stays closed until there are settings to send to those who join.
    net->SetAcceptMode(AcceptMode::closed);
    net->SetPassword(sessionPassword);
    if (net->GetManager().Host(uint8_t(mpFile->maxMPPlayers)) != NetResult::ok)
        return Fail(TranslateText("Cannot open a port for the session."));
    role = dedicated ? NetworkRole::server : NetworkRole::host;

    NetSessionSettings settings;
    settings.serverName = gameName.empty() ? launch->gameName : gameName;
    if (settings.serverName.empty()) settings.serverName = playerFile->GetDriverName();
    settings.FillFromLocal();
    WriteSessionSettings(settings);
    Admission::SetSelfAsReady(-1);
    players->RebuildNodeMaps();
    net->SetAcceptMode(AcceptMode::open);
    TRACE(1, "Hosting \"%s\" on port %d for UDP and %d for TCP", settings.serverName.c_str(),
          net->GetSessionDesc().endpoint.port, net->GetManager().GetListenPort());
    return true;
}

void NetComm::SetSessionPassword(std::string_view password) {
    constexpr int longest = 30;
    sessionPassword = CopyStringN(password, longest);
    if (IsHosting()) net->SetPassword(sessionPassword);
}

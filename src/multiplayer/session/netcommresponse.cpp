#include "multiplayer/session/netcommresponse.h"

#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "multiplayer/messages/messagerules.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/session/sessionchanges.h"

std::optional<SyncAnswer> NetCommResponse::GetSyncAnswer(int) {
    if (!inMainLoop || netComm->changes->IsRestartPending()) return std::nullopt;
    return SyncAnswer{game->GetContinuousSimTime(), {uint8_t(game->GetSession())}};
}

double NetCommResponse::GetCost(NetBytes appData) { return GetMessageCost(appData); }

void NetCommResponse::Flooded(int node, std::string_view address) {
    TRACE(1, "Node %d (%s) sends too much: what goes beyond is dropped", node, std::string(address).c_str());
}

void NetCommResponse::NodeData(int, int node, NodeKind kind, NetBytes data) {
    netComm->players->OnNodeData(node, kind, data);
}

void NetCommResponse::NodeRemove(std::string_view address, int node, int index) {
    Log("Node Remove: (address: %s nodeID=%d, Index=%d)", std::string(address).c_str(), node, index);
    const std::lock_guard held(departedLock);
    if (node >= 0 && node < maxNodes) departed[size_t(node)] = true;
}

bool NetCommResponse::HasDeparted(int node) const {
    const std::lock_guard held(departedLock);
    return departed[size_t(node)];
}

NodeSet NetCommResponse::TakeDeparted() {
    const std::lock_guard held(departedLock);
    return std::exchange(departed, {});
}

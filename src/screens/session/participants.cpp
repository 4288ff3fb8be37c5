/*
 * Asks the network session's player table who drives a slot and who only looks on. Both functions
 * give an empty result offline, before they touch the table.
 */
#include "screens/session/participants.h"

#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/playertable.h"

std::string GetDriverPostfix(const VehicleSlot& slot) {
    if (!IsNetworkGame()) return {};
    const std::optional<NetPlayer> player = netComm->players->GetPlayerInfoOfSlot(slot.index);
    if (!player) return slot.playerControl ? "" : playerFile->monitorAIPostfix.current;  // he may have left
    return player->info.adminLevel == 1 ? playerFile->monitorAdminPostfix.current : "";
}

std::vector<std::string> ListOnlookers() {
    std::vector<std::string> names;
    if (!IsNetworkGame()) return names;
    // Either lack is enough: a driver who has no slot is listed as well.
    for (const NetPlayer& player : netComm->players->CopyEntries())
        if (!player.info.IsDriver() || !player.info.HasSlot()) names.push_back(player.info.name);
    return names;
}

// Choosing a server from the list: whether its mod is installed, and the address by which it is joined.
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "multiplayer/browser/serverbrowser.h"
#include "multiplayer/netcomm.h"
#include "platform/sockets.h"

namespace {

constexpr int internetList = 1;  // "Multiplayer Enum Type"

bool HasMod(const ServerListing& server) {
    const FolderRegistry& registry = FolderRegistry::Get();
    return server.inDevelopment ||
           std::ranges::any_of(registry.GetComponents(), [&](const InstalledComponent& mod) {
               return mod.flags & InstalledComponent::modFlag &&
                      TextEqualNoCase(mod.signature, server.modSignature) &&
                      !registry.IsComponentMissingOrEmpty(mod.name, mod.version);
           });
}

}  // namespace

ServerBrowserState::Choice ServerBrowserState::SelectServerToJoin(size_t index, NetSessionSettings& settings,
                                                                  ServerListing& listing) {
    constexpr int longestName = 27;
    const std::optional<ServerListing> server = matchmaker.GetServer(index);
    if (!server) return noServer;
    listing = *server;
    settings.switches = uint8_t(listing.details.packedFlags);
    settings.serverName = CopyStringN(listing.serverName, longestName);
    settings.maxPlayers = uint8_t(listing.maxPlayers);
    settings.rateCode = uint8_t(listing.details.stream);
    if (FolderRegistry::Get().GetComponents().empty()) FolderRegistry::Get().ScanComponents();
    return !HasMod(listing) ? modMissing : settings.serverName.empty() ? noServer : joinable;
}

std::string ServerBrowserState::GetJoinAddress(const ServerListing& server) {
    const bool internet = mpFile->multiplayerEnumType == internetList;
    return FormatText("%s:%d",
                      platform::AddressText(internet ? server.wanAddress : server.lanAddress).c_str(),
                      internet ? server.wanJoinPort : server.lanJoinPort);
}

bool ServerBrowserState::SendJoinRequest(size_t index, std::string_view password) {
    const std::optional<ServerListing> server = matchmaker.GetServer(index);
    if (!server) return false;
    const std::string address = GetJoinAddress(*server);
    netComm->joinPlayerName = (server->isAnonymous ? playerFile->playerNick : playerFile->playerName).current;
    TRACE(1, "Sending Join Request to \"%s\"", address.c_str());
    return netComm->Join(address, password);
}

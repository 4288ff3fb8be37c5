#include "multiplayer/browser/serverbrowser.h"

#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "platform/sockets.h"

void ServerBrowserState::ApplyEndpoint() {
    matchmaker.SetEndpoint({mpFile->matchmakerAddress, uint16_t(mpFile->matchmakerTCPPort)});
}

std::string ServerBrowserState::GetQueryStatusText() const {
    return TranslateText(IsQueryRunning() ? "Query Running" : "Query not running");
}

void ServerBrowserState::SortServerList(int column) {
    constexpr std::optional<SortField> fields[] = {
        SortField::serverName, {}, SortField::trackName, SortField::currentPlayers, SortField::modName};
    ascending = !ascending;
    if (size_t(column) < std::size(fields) && fields[column])
        matchmaker.SortServers(*fields[column], ascending);
}

#include "screens/multiplayer/serverdetails.h"

#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "multiplayer/browser/serverbrowser.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/sessiontypes.h"
#include "screens/multiplayer/allowedaids.h"
#include "screens/multiplayer/connectionspeed.h"
#include "screens/multiplayer/serverfilter.h"
#include "screens/multiplayer/serverlist.h"

namespace {

constexpr int forcedViewShift = 13;  // the position of its bits in `ServerDetails::aids`
int GetForcedView(const ServerDetails& details) { return details.aids >> forcedViewShift & 3; }

// --- the description ------------------------------------------------------------------------------

std::string LabelledLine(std::string_view label, std::string_view separator, std::string_view value) {
    return TranslateText(label).append(separator).append(value) + '\n';
}

std::string DescribeForcedView(int forcedView) {
    // Level 1 allows all three views. Each higher level takes one off, from the left.
    constexpr std::string_view views[] = {"TV Cockpit", "Nose", "Cockpit"};
    if (forcedView == 0) return TranslateText("None");
    std::string text;
    for (const std::string_view view : std::span(views).subspan(size_t(forcedView - 1)))
        text += (text.empty() ? "" : ", ") + TranslateText(view);
    return text;
}

std::string DescribeListing(const ServerInfo& server) {
    const ServerListing& listing = server.listing;
    std::string text = listing.serverName + "\n---------------------\n";
    text += LabelledLine("Version", ": ", FormatText("%g", double(listing.GetVersion())));
    text += LabelledLine("Mod Id", ": ", listing.modId) + " \n";
    text += LabelledLine("Session", ": ", Game::GetSessionDisplayName(listing.session));
    text += LabelledLine("Drivers", ": ", std::to_string(listing.currentPlayers)) + " \n";
    text +=
        TranslateText(server.hasMod ? "Series Installed: Yes" : "Series Installed: No\nMod not found") + '\n';
    if (!server.HasOurVersion()) text += TranslateText("Server and client versions do not match") + '\n';
    return text + " \n";
}

std::string DescribeDetails(const ServerDetails& details) {
    return LabelledLine("Fixed Setups", ": ", TranslateText(details.fixedSetups ? "Yes" : "No")) +
           LabelledLine("Fixed Upgrades", ": ", TranslateText(details.fixedUpgrades ? "Yes" : "No")) +
           LabelledLine("Forced Driving View:", " ", DescribeForcedView(GetForcedView(details))) +
           LabelledLine("Number of AI:", " ", std::to_string(details.numAI));
}

// --- single values --------------------------------------------------------------------------------

std::string_view NameSession(int32_t session) {
    constexpr std::string_view names[] = {"Test Day",     "Practice",     "Practice 2",   "Practice 3",
                                          "Practice 4",   "Qualifying 1", "Qualifying 2", "Qualifying 3",
                                          "Qualifying 4", "Warmup",       "Race 1",       "Race 2",
                                          "Race 3",       "Race 4"};
    const GameModeSettings& rules = playerFile->Current();
    if (session == SessionNumber::qualifying && rules.numQualSessions <= 1) return "Qualifying";
    if (session == SessionNumber::race && rules.numRaceSessions <= 1) return "Race";
    return names[std::min(size_t(session), std::size(names) - 1)];
}

std::string FormatServerValue(const ServerInfo& server, WidgetType type) {
    constexpr int32_t unlimited = 0x3FFFFFFF;
    constexpr size_t longestModName = 255;
    const ServerDetails& details = server.listing.details;
    const bool isListed = type == APP_TextValues_MPInfo_Session || type == APP_TextValues_MPInfo_ModName;
    if (!isListed && !server.hasDetails) return {};
    switch (type) {
        case APP_TextValues_MPInfo_Session:
            return std::string(NameSession(server.listing.session));
        case APP_TextValues_MPInfo_Laps:
            return details.lapsLeft >= unlimited ? "N/A" : std::to_string(details.lapsLeft);
        case APP_TextValues_MPInfo_Time:
            if (details.timeLeft >= unlimited) return "N/A";
            return FormatText("%d:%02d:%02d", details.timeLeft / 3600, details.timeLeft / 60 % 60,
                              details.timeLeft % 60);
        case APP_TextValues_MPInfo_DataRate:
            return FormatDataRate(DecodeRateCode(uint8_t(details.stream)));
        case APP_TextValues_MPInfo_FlagRules:
            return details.rules == 1 ? "Black Only" : details.rules == 2 ? "All" : "None";
        case APP_TextValues_MPInfo_DamageMul:
            return FormatText("%u%%", unsigned(details.damageMult));
        case APP_TextValues_MPInfo_ModName:
            return server.listing.modName.size() > longestModName ? "" : server.GetModName();
        default:
            return "Unknown";
    }
}

// --- asking for the details ---------------------------------------------------------------------

std::optional<size_t> askedServer;  // the server that has been asked and has not answered yet

// The selected server. Whenever another one is selected, that is asked for its details.
std::optional<ServerInfo> AskSelectedServer() {
    std::optional<ServerInfo> server = GetSelectedServer();
    if (!server || server->hasDetails) {
        askedServer.reset();  // sorting may give its index to another server
    } else if (std::exchange(askedServer, server->index) != server->index) {
        DetailsFetchers& fetchers = netComm->browser->details;
        if (!fetchers.IsFetchingDetails(server->listing))
            fetchers.StartDetailsFetch(server->listing, mpFile->multiplayerEnumType == localServers);
    }
    return server;
}

}  // namespace

std::string Options_SessionScrollDescription::GetSourceKey() {
    const std::optional<ServerInfo> server = AskSelectedServer();
    if (!server) return description = {};
    textColour = server->hasMod && server->HasOurVersion() ? fitServerColour : unfitServerColour;
    description = DescribeListing(*server);
    if (server->hasDetails) description += DescribeDetails(server->listing.details);
    return description;
}

void Options_TextValuesMPInfo::Update() {
    const std::optional<ServerInfo> server = AskSelectedServer();
    SetText(server ? FormatServerValue(*server, type) : "");
}

void Options_CheckBoxMultiDrivingAidsAllowed::UpdateCheckBox() {
    const std::optional<ServerInfo> server = GetSelectedServer();
    if (!server || !server->hasDetails) return ShowChecked(true);
    const ServerDetails& details = server->listing.details;
    const int aid = type - APP_CheckBox_DrivingAid_ThrottleControl;
    ShowChecked(type == APP_CheckBox_FreeDrivingViews ? GetForcedView(details) != 0
                                                      : !(details.aids >> aid & 1));
}

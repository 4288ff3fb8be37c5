// The list of servers: its order, the choice of one to join, and this host's own entry in it.
#include "multiplayer/browser/serverbrowser.h"

#include "content/catalogue/trackcatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/commandline.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/playertable.h"
#include "net/netinterface.h"
#include "platform/sockets.h"
#include "platform/system.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"

namespace {

constexpr int internetList = 1;  // the value of "Multiplayer Enum Type" for servers of the internet

// A server in development passes without a check. Otherwise a component must be flagged as a mod,
// match the signature in any case of letters, and have its files present.
bool HasMod(const ServerListing& server) {
    const FolderRegistry& registry = FolderRegistry::Get();
    return server.inDevelopment ||
           std::ranges::any_of(registry.GetComponents(), [&](const InstalledComponent& mod) {
               return mod.flags & InstalledComponent::modFlag &&
                      TextEqualNoCase(mod.signature, server.modSignature) &&
                      !registry.IsComponentMissingOrEmpty(mod.name, mod.version);
           });
}

int32_t GetMeanPing() {  // ms
    constexpr int worstCounted = 2000;
    int sum = 0, count = 0;
    for (const VehicleSlot& slot : field::Slots()) {
        // Latency is in seconds, so 0.045 becomes 45 ms. Slots that are not driven remotely get 0
        // and drop out of the mean.
        const int ping =
            slot.GetControlMode() == remoteVehicle ? int(netComm->GetSlotLatency(slot.index) * 1000) : 0;
        // A ping of 2000 ms or more is left out, so that one stalled connection does not spoil the
        // mean: 40, 60 and 2500 give 50.
        if (ping > 0 && ping < worstCounted) sum += ping, ++count;
    }
    return count > 0 ? sum / count : 0;
}

// Outside a race, the time before the phase begins does not count: with a phase from 100 to 400
// and the clock at 80, 300 s are left, not 320. In a race before green, the whole time limit is
// shown, and after that the time to the end of the phase.
int32_t GetTimeLeft() {  // s
    const SessionTimes& times = steward->times;
    const double left = !game->IsRaceSession() ? times.phaseEnd - std::max(times.phaseStart, field::Now())
                        : game->GetSessionPhase() < SessionPhase::green ? times.raceTimeLimit
                                                                        : times.phaseEnd - field::Now();
    // The limits keep the conversion to 32 bits valid, and a phase that has run over shows 0.
    return int32_t(std::clamp<double>(left, 0, INT32_MAX));
}

// Everybody may read the details, so the password is not among them.
void FillDetails(ServerDetails& details, const NetSessionSettings& settings) {
    const GameModeSettings& rules = playerFile->Current();
    details.gameName = programName;
    details.aids = settings.GetAllowedAidsMask();
    details.fixedSetups = settings.HasFixedSetups();
    details.fixedUpgrades = settings.HasFixedUpgrades();
    details.packedFlags = settings.switches;
    details.stream = settings.rateCode;
    details.numAI = netComm->opponents->GetAICount();
    details.ping = GetMeanPing();
    details.timeLeft = GetTimeLeft();
    // A negative lap count of the leader is taken as 0, so that never more laps are left than the
    // limit.
    details.lapsLeft = steward->lapLimit - std::max(steward->GetLeaderLaps(), 0);
    details.damageMult = rules.damageMultiplier;
    details.rules = rules.flagRules;
    details.finishType = rules.raceFinishCriteria;
}

// If the registry does not know the mod, the signature, id and version in the listing stay as they
// were.
void FillMod(ServerListing& listing) {
    const FolderRegistry& registry = FolderRegistry::Get();
    listing.modName = registry.modName;
    listing.packageName.clear();
    const InstalledComponent* mod = registry.FindComponent(registry.modName, registry.modVersion);
    if (mod)
        listing.modSignature = mod->signature, listing.modId = mod->id, listing.modVersion = mod->version;

    // The size is -1 without a package, which is below the limit, so the port is still published
    // and only the package name stays empty.
    const int64_t size = mod && !mod->packagePath.empty() ? platform::FileSize(mod->packagePath) : -1;
    // The limit is in units of 2^20 bytes: 100 means 104857600. It is widened to 64 bits before
    // the shift, since 4096 would already overflow 32 bits. A package of exactly the limit is
    // refused.
    if (!mpFile->httpServerEnabled || size >= int64_t(mpFile->httpServerMaxFileSize) << 20) return;
    listing.httpPort = uint16_t(mpFile->httpServerPort);
    // A private mod is not named, though the port is given.
    if (mod && !(mod->flags & InstalledComponent::privateFlag))
        listing.packageName = GetPathFileName(mod->packagePath);
}

}  // namespace

void ServerBrowserState::ApplyEndpoint() {
    matchmaker.SetEndpoint({mpFile->matchmakerAddress, uint16_t(mpFile->matchmakerTCPPort)});
}

std::string ServerBrowserState::GetQueryStatusText() const {
    return TranslateText(IsQueryRunning() ? "Query Running" : "Query not running");
}

// Column 1 has no sort field, so choosing it leaves the order alone. The direction flips with each
// call, whichever column is chosen.
void ServerBrowserState::SortServerList(int column) {
    constexpr std::optional<SortField> fields[] = {
        SortField::serverName, {}, SortField::trackName, SortField::currentPlayers, SortField::modName};
    ascending = !ascending;
    // The cast turns a negative column into a huge number, so this one comparison rejects it as
    // well.
    if (size_t(column) < std::size(fields) && fields[column])
        matchmaker.SortServers(*fields[column], ascending);
}

// --- choosing a server ----------------------------------------------------------------------------

ServerBrowserState::Choice ServerBrowserState::SelectServerToJoin(size_t index, NetSessionSettings& settings,
                                                                  ServerListing& listing) {
    constexpr int longestName = 27;
    const std::optional<ServerListing> server = matchmaker.GetServer(index);
    if (!server) return noServer;
    // Filled in before the mod is checked, so the caller has the listing even when the answer is
    // modMissing.
    listing = *server;
    // The counterpart of FillDetails, which publishes the session's switches as packedFlags and
    // its rate code as stream.
    settings.switches = uint8_t(listing.details.packedFlags);
    settings.serverName = CopyStringN(listing.serverName, longestName);
    settings.maxPlayers = uint8_t(listing.maxPlayers);
    settings.rateCode = uint8_t(listing.details.stream);
    // HasMod searches the components, so they must have been scanned once; later calls use what is
    // already known.
    if (FolderRegistry::Get().GetComponents().empty()) FolderRegistry::Get().ScanComponents();
    return !HasMod(listing) ? modMissing : settings.serverName.empty() ? noServer : joinable;
}

// Address and port must come from the same side, as a server may be reached through different
// ports from the LAN and from the internet.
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
    // A host that does not enforce real names is listed as anonymous, and the player joins it
    // under the nickname.
    netComm->joinPlayerName = (server->isAnonymous ? playerFile->playerNick : playerFile->playerName).current;
    TRACE(1, "Sending Join Request to \"%s\"", address.c_str());
    return netComm->Join(address, password);
}

// --- this host's own entry ------------------------------------------------------------------------

void ServerBrowserState::PublishServer() {
    // The endpoint is set first, as HasEndpoint is asked in the next line.
    ApplyEndpoint();
    if (netComm->IsHosting() && mpFile->announceHost && matchmaker.HasEndpoint()) Advertise();
}

void ServerBrowserState::Advertise() {
    FolderRegistry& registry = FolderRegistry::Get();
    const auto isMissing = [&] {
        return registry.IsComponentMissingOrEmpty(registry.modName, registry.modVersion);
    };
    if (isMissing()) registry.ScanComponents();  // the mod may have been installed since the last time
    if (isMissing()) return;
    // The listing is filled before the file server starts, because only then is it known whether
    // there is a package that may be shared. Without one the file server is not started.
    const bool hasPackage = !FillListing().packageName.empty();
    if (mpFile->httpServerEnabled && !matchmaker.IsHttpServerRunning()) {
        const std::string root = registry.GetUserDataRoot() + mpFile->httpServerDocumentRoot.current;
        if (!hasPackage)
            TRACE(
                1,
                "Though SERVER_HTTP_server_enabled was set true, the MOD in question was too large to share "
                "according to SEVER_HTTP_server_max_file_size");
        else if (!matchmaker.StartHttpServer(mpFile->bindIP.current, uint16_t(mpFile->httpServerPort), root,
                                             uint32_t(mpFile->httpServerMaxFileSize)))
            TRACE(1, "The file server cannot listen on port %d", mpFile->httpServerPort.current);
    }
    FillListing();  // again: the file server may run only now, and the listing names its port
    matchmaker.Advertise(true);
}

// Publishes what has changed in this server's entry of the list. Also announces the server again when the
// matchmaker was out of reach for a moment: a server may stay on its track for days, and would be missing
// from the list for all that time.
void ServerBrowserState::RefreshListing() {
    // The work here may scan folders and start the file server, which must not hold up a
    // simulation step.
    Expect(!physicsThread->IsCurrentThread());
    const FolderRegistry& registry = FolderRegistry::Get();
    if (matchmaker.IsAdvertising())
        FillListing();
    else if (!registry.IsComponentMissingOrEmpty(registry.modName, registry.modVersion))
        PublishServer();  // not for a missing mod: the search for it on the disk would hold up the race
}

ServerListing ServerBrowserState::FillListing() {
    // The entry is changed in place through this pointer, so RefreshListing can ignore the copy
    // that is returned.
    const auto listing = matchmaker.GetAdvertisedListing();
    FillAdvertisedListing(*listing);
    if (!matchmaker.IsHttpServerRunning()) listing->httpPort = 0;  // another server may answer there
    return *listing;
}

void ServerBrowserState::FillAdvertisedListing(ServerListing& listing) {
    const std::optional<NetSessionSettings> settings = netComm->ReadSessionSettings();
    // Without session settings the entry keeps what it had.
    if (!settings) return;
    listing.serverName = settings->serverName;
    // Only whether there is a password is published, not the password itself.
    listing.hasPassword = !netComm->GetSessionPassword().empty();
    listing.isClosed = !netComm->IsSessionActive();
    listing.inDevelopment = mpFile->inDevelopment;
    listing.isAnonymous = !mpFile->enforceRealName;
    // The session may have another port than the configured one: the first that was free from there on.
    listing.wanJoinPort = listing.lanJoinPort = netComm->net->GetSessionDesc().endpoint.port;
    listing.wanQueryPort = uint16_t(mpFile->wanQueryPort),
    listing.lanQueryPort = uint16_t(mpFile->lanQueryPort);
    listing.currentPlayers = netComm->players->GetOccupiedVehicleCount();
    // One fewer than the session's limit: 21 there is listed as 20.
    listing.maxPlayers = settings->maxPlayers - 1;
    listing.SetVersion(ProgramVersion);
    listing.session = game->GetSession();
    // Prefers the track's event name and falls back to the name of its entry. If the file matches
    // no track, the former name stays.
    if (const TrackEntry* track = FindTrackEntryByFile(settings->track))
        listing.trackName = GetTrackProperty("EventName", track->name).value_or(track->name);
    FillMod(listing);
    FillDetails(listing.details, *settings);
}

// On a change of track the server stays in the list, and only the file server stops. A later
// Advertise starts it again if it is enabled and there is a package.
void ServerBrowserState::StopPublishing(bool trackChangeFollows) {
    if (!trackChangeFollows) matchmaker.Advertise(false);
    matchmaker.StopHttpServer();
}

// Takes the server off the list, then waits for a running query. Dropping the fetchers comes last;
// the destructor of each stops its thread.
void ServerBrowserState::ShutdownMatchmaking() {
    StopPublishing(false);
    WaitForQuery();
    details.StopAllDetailsFetches();
}

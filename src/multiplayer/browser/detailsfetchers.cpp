/*
 * Fetches the details of a server over HTTP in the background. StartDetailsFetch gives a thread
 * its own copy of the listing, Run reads the JSON answer into that copy, and the caller polls
 * IsFetchingDetails and then collects the result with GetFetchedDetails. The copy is guarded by
 * the thread's lock.
 */
#include "multiplayer/browser/detailsfetchers.h"

#include "net/web/httpclient.h"

namespace {
// A port up to 1024 counts as no offer. That includes 0, which a host publishes while its file
// server is not running.
bool ServesDetails(const ServerListing& server) { return server.httpPort > 1024; }
}  // namespace

ServerDetailsThread::ServerDetailsThread() : Thread([this](Thread&) { Run(); }) {}

void ServerDetailsThread::SetListing(const ServerListing& server) {
    const std::lock_guard guard(lock);
    listing = server;
}

ServerListing ServerDetailsThread::GetListing() const {
    const std::lock_guard guard(lock);
    return listing;
}

void ServerDetailsThread::Run() {
    // Cleared first, so that the result of an earlier run is not taken for this one's.
    succeeded = false;
    if (!Enter()) return;
    succeeded = Fetch();
    Leave();
}

bool ServerDetailsThread::Fetch() {
    constexpr int ok = 200;
    const ServerListing server = GetListing();
    // Falls back to the LAN address if no WAN address is known; if that is 0 too, the fetch fails
    // below.
    const uint32_t address = useLanAddress || server.wanAddress == 0 ? server.lanAddress : server.wanAddress;
    HttpClient client({.wanted = [this] { return KeepRunning(); }});
    if (!ServesDetails(server) || address == 0 || !client.ConnectAddress(address, server.httpPort))
        return false;
    if (!client.Get('/' + std::string(ServerDetails::fileName)) || client.GetStatusCode() != ok) return false;
    const std::string text = client.ReadAll();
    // Locked only after the download, so GetListing never waits for the network.
    const std::lock_guard guard(lock);
    return listing.details.FromJson(text);
}

bool DetailsFetchers::StartDetailsFetch(const ServerListing& server, bool useLanAddress) {
    if (!ServesDetails(server)) return false;
    std::unique_ptr<ServerDetailsThread>& fetcher = fetchers[KeyOf(server)];
    if (!fetcher) fetcher = std::make_unique<ServerDetailsThread>();
    // The old run has to end before the listing changes, or it could write its answer into the new
    // one.
    fetcher->Stop();
    fetcher->useLanAddress = useLanAddress;
    fetcher->SetListing(server);
    return fetcher->Start();
}

const ServerDetailsThread* DetailsFetchers::Find(const ServerListing& server) const {
    const auto found = fetchers.find(KeyOf(server));
    return found != fetchers.end() ? found->second.get() : nullptr;
}

bool DetailsFetchers::IsFetchingDetails(const ServerListing& server) const {
    const ServerDetailsThread* fetcher = Find(server);
    return fetcher && fetcher->IsRunning();
}

bool DetailsFetchers::GetFetchedDetails(ServerListing& server) const {
    const ServerDetailsThread* fetcher = Find(server);
    if (!fetcher || !fetcher->succeeded) return false;
    server.details = fetcher->GetListing().details;
    return true;
}

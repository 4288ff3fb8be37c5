// Asks listed servers for the state of their game, each on a thread of its own. For the main thread.
#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <tuple>

#include "foundation/thread.h"
#include "net/serverlisting.h"

class ServerDetailsThread : public tTavik::Thread {
  public:
    ServerDetailsThread();
    ~ServerDetailsThread() override { Stop(); }

    void SetListing(const ServerListing& server);
    [[nodiscard]] ServerListing GetListing() const;

    std::atomic<bool> useLanAddress{false};
    std::atomic<bool> succeeded{false};  // the last run has read the details

  private:
    void Run();
    bool Fetch();

    mutable std::mutex lock;
    ServerListing listing;
};

class DetailsFetchers {
  public:
    bool StartDetailsFetch(const ServerListing& server, bool useLanAddress);  // false: the server offers none
    [[nodiscard]] bool IsFetchingDetails(const ServerListing& server) const;
    [[nodiscard]] bool GetFetchedDetails(ServerListing& server) const;
    void StopAllDetailsFetches() { fetchers.clear(); }

  private:
    using Key = std::tuple<uint32_t, uint32_t, uint16_t>;  // a server's two addresses and its HTTP port
    static Key KeyOf(const ServerListing& server) {
        return {server.wanAddress, server.lanAddress, server.httpPort};
    }
    const ServerDetailsThread* Find(const ServerListing& server) const;

    std::map<Key, std::unique_ptr<ServerDetailsThread>> fetchers;
};

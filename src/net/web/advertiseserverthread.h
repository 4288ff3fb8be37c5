// Keeps this server in the matchmaking service's list. Each cycle asks for the own public address, registers,
// writes the details for the file server and waits as long as the service said.
#pragma once

#include "foundation/thread.h"
#include "net/serverlisting.h"
#include "net/web/matchmakerendpoint.h"

class HttpClient;

namespace wTavik {

class AdvertiseServerThread : public tTavik::Thread {
  public:
    AdvertiseServerThread();
    ~AdvertiseServerThread() override { Stop(); }

    void SetMatchmaker(const MatchmakerEndpoint& endpoint);
    void SetDocumentRoot(std::string_view folder);
    [[nodiscard]] std::string GetStatus() const;

    // Whoever holds this has the listing to himself. One thread may hold it twice.
    class LockedListing {
      public:
        explicit LockedListing(AdvertiseServerThread& advertiser) : owner(advertiser), lock(owner.guard) {}
        ~LockedListing();  // then the file server offers the package that the listing names
        ServerListing& operator*() const { return owner.listing; }
        ServerListing* operator->() const { return &owner.listing; }

      private:
        AdvertiseServerThread& owner;
        const std::lock_guard<std::recursive_mutex> lock;
    };
    // Only the details and the advertised package are for others to fetch.
    [[nodiscard]] bool IsOffered(std::string_view path) const;

  private:
    void Run();
    bool RunCycle();
    bool Ping(HttpClient& client);
    std::optional<int> Register(HttpClient& client);  // gives the ms until the next cycle
    void WriteDetails();

    mutable std::recursive_mutex guard;  // of the members below; never held during a request
    MatchmakerEndpoint matchmaker;
    std::string documentFolder, status;
    ServerListing listing;

    mutable std::mutex offerGuard;  // a lock of its own, so that the file server never waits for the listing
    std::string offeredPackage;
};

}  // namespace wTavik

// The door to the matchmaking service and to this server's file server; for the main thread.
// No service is built in: until SetEndpoint names one, nobody is contacted. Every stop is quick.
#pragma once

#include "net/web/advertiseserverthread.h"
#include "net/web/httpserverthread.h"
#include "net/web/lanquery.h"
#include "net/web/retrieveserversthread.h"

class Matchmaker {
  public:
    void SetEndpoint(const MatchmakerEndpoint& service);  // port 0 means 80
    [[nodiscard]] bool HasEndpoint() const { return !endpoint.host.empty(); }
    void SetAccount(std::string_view email, std::string_view password);

    // --- the list of servers ---
    void SetPasswordFilter(bool on) { passwordFilter = on; }
    void SetDevelopmentList(bool wanted) { retriever.SetDevelopment(wanted); }
    // `direction` is "ascend" or "decend". Retrieving fails without an endpoint or an account. While a
    // retrieval is running, RetrieveServers starts afresh, and RetrieveServersAndWait refuses.
    bool RetrieveServers(std::string_view direction, std::string_view field, std::string_view comparison,
                         std::string_view value);
    bool RetrieveServersAndWait(std::string_view direction, std::string_view field,
                                std::string_view comparison, std::string_view value);
    [[nodiscard]] bool IsRetrievingServers() const { return retriever.IsRunning(); }
    bool StopRetrievingServers() { return IsRetrievingServers() && retriever.Stop(); }
    [[nodiscard]] size_t GetServerCount() const { return retriever.GetCount(); }
    [[nodiscard]] std::optional<ServerListing> GetServer(size_t index) const {
        return retriever.GetServer(index);
    }
    void SortServers(SortField field, bool ascending) { retriever.Sort(field, ascending); }
    void ClearServers() { retriever.Clear(); }

    // --- this server ---
    // Nobody else reads or fills the listing while its holder lives. Do not stop advertising meanwhile.
    [[nodiscard]] auto GetAdvertisedListing() {
        return wTavik::AdvertiseServerThread::LockedListing(advertiser);
    }
    void Advertise(bool on);  // after StartHttpServer, whose folder gets the details
    [[nodiscard]] bool IsAdvertising() const { return advertiser.IsRunning(); }
    [[nodiscard]] std::string GetAdvertiseStatus() const { return advertiser.GetStatus(); }

    // The file server serves the details and the advertised listing's package, nothing else. False when it
    // runs already or cannot listen.
    bool StartHttpServer(std::string_view address, uint16_t port, std::string_view documentRoot,
                         uint32_t sizeLimitMB);
    void StopHttpServer() { httpServer.StopServer(); }
    [[nodiscard]] bool IsHttpServerRunning() const { return httpServer.IsRunning(); }
    [[nodiscard]] uint16_t GetHttpPort() const { return httpServer.GetPort(); }

  private:
    void StartQueryResponder();

    MatchmakerEndpoint endpoint;
    bool hasAccount = false;
    bool passwordFilter = false;

    // Each thread stops when it is destroyed. The last member is destroyed first: the file server, which asks
    // the advertiser.
    wTavik::AdvertiseServerThread advertiser;
    wTavik::RetrieveServersThread retriever;
    wTavik::QueryResponseThread responder;
    wTavik::HTTP_ServerThread httpServer;
};

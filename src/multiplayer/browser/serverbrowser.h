// The list of servers, joining one of them, and this host's own entry in it. Main thread.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "multiplayer/browser/detailsfetchers.h"
#include "net/matchmaker.h"

struct NetSessionSettings;

class ServerBrowserState {
  public:
    Matchmaker matchmaker;
    DetailsFetchers details;

    // --- the list ---
    void ApplyEndpoint();  // takes the matchmaker's address from the settings
    [[nodiscard]] std::string GetQueryStatusText() const;
    [[nodiscard]] bool IsQueryRunning() const { return matchmaker.IsRetrievingServers(); }
    void WaitForQuery() { matchmaker.StopRetrievingServers(); }  // an old name: gives the query up
    void ClearServerList() { matchmaker.ClearServers(); }
    enum Column { nameColumn, pingColumn, circuitColumn, playersColumn, modColumn };
    void SortServerList(int column);
    void EnableDevelopmentQuery() { matchmaker.SetDevelopmentList(true); }

    // --- joining ---
    enum Choice { noServer = 0, modMissing = 1, joinable = 3 };
    [[nodiscard]] Choice SelectServerToJoin(size_t index, NetSessionSettings& settings,
                                            ServerListing& listing);
    static std::string GetJoinAddress(const ServerListing& server);
    bool SendJoinRequest(size_t index, std::string_view password = {});  // true when the join has begun

    // --- publishing ---
    void PublishServer();
    void RefreshListing();  // called after nodes came or went or the session changed, and each minute
    static void FillAdvertisedListing(ServerListing& listing);
    void StopPublishing(bool trackChangeFollows);
    void ShutdownMatchmaking();

  private:
    void Advertise();
    ServerListing FillListing();  // brings this host's entry up to date, and gives a copy of it

    bool ascending = false;
};

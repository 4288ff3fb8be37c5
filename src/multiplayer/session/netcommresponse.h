// What the network layer reports, mostly on its own thread, and the log "NetCommResponse.txt" that it goes
// to.
#pragma once

#include <atomic>
#include <mutex>

#include "net/response.h"

class NetCommResponse : public Brisknet::Response {
  public:
    [[gnu::format(printf, 2, 3)]] void Log(const char* format, ...);  // from trace level 2 on
    void ReportMissedLines() const;

    // The nodes that have left since the last `TakeDeparted`. Their ids may have new owners already.
    [[nodiscard]] bool HasDeparted(int node) const;
    [[nodiscard]] NodeSet TakeDeparted();

    // Outside a running session the simulation time means nothing, and nobody is told it.
    std::atomic<bool> inMainLoop{false};

    double GetCost(NetBytes appData) override;
    void Flooded(int node, std::string_view address) override;
    std::optional<SyncAnswer> GetSyncAnswer(int node) override;
    void JoinResult(bool ok, std::string_view host) override;
    void ConnectionClosed(std::string_view address, std::string_view reason) override;
    void SystemMessage(std::string_view text, int level) override;
    void SessionUpdate(const SessionDesc& description) override;
    void NodeRemove(std::string_view address, int node, int index) override;
    void SendFailure(int kind, NetBytes payload) override;
    void NodeData(int index, int node, NodeKind kind, NetBytes data) override;
    void BufferFull(int node) override;
    void QueryResponse(int index, std::string_view text) override;
    void SessionQuery(std::string_view address) override;
    void JoinRequest(std::string_view address) override;
    void NodeAdd(std::string_view name, std::string_view address) override;

  private:
    std::timed_mutex logLock;
    bool logBegun = false;
    std::atomic<int> missedLines{0};

    mutable std::mutex departedLock;
    NodeSet departed;
};

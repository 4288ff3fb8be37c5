// The two ends of the LAN query, which asks a server for its details without the matchmaking service.
#pragma once

#include "foundation/thread.h"
#include "net/serverlisting.h"

namespace wTavik {

// Asks one server, once for each start.
class QueryRequestThread : public tTavik::Thread {
  public:
    QueryRequestThread();
    ~QueryRequestThread() override { Stop(); }

    // The address has its first octet in the lowest bits.
    void SetTarget(uint32_t address, uint16_t port, int waitMs = 1000);
    [[nodiscard]] std::optional<ServerDetails> GetReply() const;  // waits for an exchange that is under way

  private:
    void Run();

    mutable std::mutex guard;  // guards the members below
    uint32_t targetAddress = 0;
    uint16_t targetPort = 0;
    int replyWait = 0;  // ms
    ServerDetails details;
    bool replied = false;
};

// Notes the port on which a server would be asked. Servers of this version neither open it nor answer.
class QueryResponseThread : public tTavik::Thread {
  public:
    QueryResponseThread();
    void SetPort(uint16_t number) { port = number; }
    [[nodiscard]] uint16_t GetPort() const { return port; }

  private:
    std::atomic<uint16_t> port{0};
};

}  // namespace wTavik

// Whom a host lets in: accept mode, node limit, password and bans. Any thread may call.
#pragma once

#include <mutex>
#include <set>

#include "net/session/protocol.h"

class JoinRules {
  public:
    void SetAcceptMode(AcceptMode mode);  // leaving `rejoinOnly` forgets who may come back
    [[nodiscard]] AcceptMode GetAcceptMode() const;
    void SetNodeLimit(size_t limit);  // the host's own node counts
    void SetPassword(std::string_view text);
    [[nodiscard]] std::string GetPassword() const;
    void AddBan(std::string_view address);
    void NoteDeparture(uint32_t address);  // a node that leaves during `rejoinOnly` may come back

    // A host judges twice: first when a node asks for the TCP port, then on its request to join.
    [[nodiscard]] JoinFailure JudgePortRequest(bool flagged, size_t nodeCount) const;
    [[nodiscard]] JoinFailure JudgeJoin(const JoinRequestPayload& request, uint32_t address,
                                        size_t nodeCount) const;

  private:
    JoinFailure CanAcceptJoin(bool flagged, size_t nodeCount) const;

    mutable std::mutex mutex;
    AcceptMode acceptMode = AcceptMode::open;
    size_t nodeLimit = 64;
    std::string password;
    std::set<std::string> bans;
    std::set<uint32_t> rejoiners;
};

// How the session layer reports to its owner.
#pragma once

#include "net/nettypes.h"

namespace Brisknet {

// Calls come from the network thread, or from the thread whose request caused them, mostly with the layer's
// lock held. They may ask the interface things, but must not host, join, leave or suspend, nor wait for a
// lock that another thread holds while it calls the interface. Texts and bytes are valid during the call.
class Response {
  public:
    enum Level { routine = 0, notable = 2 };

    virtual ~Response() = default;

    virtual void Attached() {}
    virtual void Detached() {}
    // What a client's message takes from its allowance, in seconds (session/allowance.h).
    virtual double GetCost(NetBytes /*appData*/) { return 0; }
    // A client has sent more than its allowance. What goes beyond is dropped from now on, without a word.
    // With `noNode`: somebody at that address joins and leaves in a loop, and his connections are refused.
    virtual void Flooded(int /*node*/, std::string_view /*address*/) {}
    // The answer to a node that asks for the host's time; with none, the question stays unanswered.
    virtual std::optional<SyncAnswer> GetSyncAnswer(int /*node*/) { return std::nullopt; }
    // After a failure NetInterface::GetJoinFailure has the reason.
    virtual void JoinResult(bool /*ok*/, std::string_view /*host*/) {}
    virtual void ConnectionClosed(std::string_view /*address*/, std::string_view /*reason*/) {}
    virtual void SystemMessage(std::string_view /*text*/, int /*level*/) {}
    virtual void DebugMessage(std::string_view /*text*/) {}
    virtual void SessionUpdate(const SessionDesc& /*description*/) {}
    // Called only for a node that this one was connected to. The index is always 0.
    virtual void NodeRemove(std::string_view /*address*/, int /*node*/, int /*index*/) {}
    virtual void SendFailure(int /*kind*/, NetBytes /*payload*/) {}
    // Called during NetInterface::ReportAllNodeData.
    virtual void NodeData(int /*index*/, int /*node*/, NodeKind /*kind*/, NetBytes /*data*/) {}
    virtual void BufferFull(int /*node*/) {}

    // The session layer never calls QueryResponse, SessionQuery, JoinRequest and NodeAdd.
    virtual void QueryResponse(int /*index*/, std::string_view /*text*/) {}
    virtual void SessionQuery(std::string_view /*address*/) {}
    virtual void JoinRequest(std::string_view /*address*/) {}
    virtual void NodeAdd(std::string_view /*name*/, std::string_view /*address*/) {}
};

}  // namespace Brisknet

// The session layer behind NetInterface: sockets, connections, the node table and the thread that serves
// them.
//
// One lock, `mutex`, guards the session; private operations expect it held. The queues, the rules and the
// clock have their own, taken after it, so that sending and receiving App Data never waits for the network
// thread.
#pragma once

#include <atomic>
#include <memory>

#include "net/response.h"
#include "net/session/connection.h"
#include "net/session/joinrules.h"
#include "net/session/messagepacking.h"
#include "net/session/netclock.h"
#include "net/session/netthread.h"
#include "net/session/nodetable.h"

class NetManager {
  public:
    explicit NetManager(const NetInterfaceParams& params);
    ~NetManager();

    JoinRules rules;

    // --- life cycle (netmanager.cpp, netmanager_ports.cpp) ---
    [[nodiscard]] bool OpenSockets();  // after closing the old ones; the thread starts suspended
    void CloseSockets();
    // `Host` and `Join` leave the present session first. The limit of nodes comes from SetSessionDesc.
    [[nodiscard]] NetResult Host(uint8_t maxPlayers);
    // Joins the host at "a.b.c.d:port". `ok` means that the attempt has begun: the state goes to `joined`, or
    // back to `none`.
    [[nodiscard]] NetResult Join(std::string_view address, std::string_view password, bool flagged = false);
    void LeaveSession();
    [[nodiscard]] NetSessionState GetSessionState() const { return state; }
    [[nodiscard]] bool IsHosting() const { return state == NetSessionState::hosting; }
    [[nodiscard]] JoinFailure GetJoinFailure() const { return joinFailure; }
    void SuspendThread() { thread.Suspend(); }
    void ResumeThread() { thread.Resume(); }
    void SetNagle(bool coalesce);
    [[nodiscard]] double GetTime() const { return clock.GetTime(); }
    [[nodiscard]] Brisknet::Response& GetResponse() const { return *response; }
    void Silence() { response = &nobody; }

    // --- the session and its nodes (netmanager_nodes.cpp) ---
    [[nodiscard]] uint16_t GetListenPort() const;  // of a host, for TCP
    [[nodiscard]] SessionDesc GetSessionDesc() const;
    void SetSessionDesc(const SessionDesc& description);
    bool SetLocalNodeData(NetBytes data);
    [[nodiscard]] std::vector<uint8_t> GetLocalNodeData() const;
    [[nodiscard]] int GetLocalNodeId() const { return localId; }
    [[nodiscard]] int GetLocalNodeIndex() const;  // 0 outside a session
    [[nodiscard]] size_t GetNodeCount() const;
    [[nodiscard]] std::optional<NodeRecord> CopyNodeAt(size_t index) const;
    [[nodiscard]] std::optional<NodeRecord> CopyNodeById(int id) const;
    bool SetNodeData(int id, NetBytes data, bool mark);
    // A host lets one node see another that is not there any more, and takes it away again.
    void ShowAbsentNode(int to, int id, NetBytes data);
    void HideAbsentNode(int to, int id);
    void ReportAllNodeData();
    [[nodiscard]] uint32_t GetNodeAddress(int id) const;
    bool RemoveNode(int id);
    void SetTrusted(int id, bool trusted);  // a trusted node may send a host any amount
    bool PurgeOrphanNodes();                // a host's nodes without a connection; true when there was one

    // --- App Data (netmanager_sendqueue.cpp) ---
    [[nodiscard]] NetResult SendAppData(NetBytes data, const SendParams& to, const SendOptions& options);
    void FlushAppMessages(size_t minimumFill);
    void SetMaxAppMessageSize(size_t size) { packer.SetMaxSize(size); }
    [[nodiscard]] ReceivedAppData ReceiveAppData(std::span<uint8_t> buffer) { return inbox.Pop(buffer); }

    // --- time (netmanager_hosttime.cpp, netmanager_timeouts.cpp) ---
    void SendSyncRequest();
    [[nodiscard]] std::optional<SyncResult> GetSyncResult() { return sync.TakeResult(GetTime()); }
    void DropSyncRequest() { sync.Reset(); }
    [[nodiscard]] std::optional<PingStats> GetNodePing(size_t index) const;
    void ResetSenderPing(uint32_t address);

  private:
    using Endpoint = platform::Endpoint;
    using Lock = std::lock_guard<std::recursive_mutex>;
    // The pointers are shared with the network thread's current pass, so that no socket is closed while the
    // thread sleeps on it.
    using Connections = std::vector<std::shared_ptr<NetConnection>>;

    struct JoinAttempt {
        Endpoint host;  // its UDP address
        bool flagged = false;
        double startTime = 0;                         // s
        Endpoint ownAddress{};                        // as the host sees it
        std::shared_ptr<NetConnection> connecting{};  // until its stream is connected
    };

    // netmanager_ports.cpp
    std::optional<uint16_t> BindToPort(platform::Socket& socket, int offset);  // from `basePort` + offset up
    bool OpenListenSocket();
    std::optional<uint16_t> Listen();  // on a port that no other host has
    bool ConfigureStream(platform::Socket& socket) const;

    // netmanager_connections.cpp
    void AddConnection(std::shared_ptr<NetConnection> connection);
    void DropConnection(NetConnection& connection, std::string_view reason);
    void DropConnectionByAddress(Endpoint address, std::string_view reason);
    NetConnection* FindConnection(int node) const;
    NetConnection* FindNodeConnection(Endpoint udpAddress) const;

    // netmanager.cpp
    [[gnu::format(printf, 3, 4)]] void Report(Brisknet::Response::Level level, const char* format, ...) const;
    [[gnu::format(printf, 2, 3)]] void Debug(const char* format, ...) const;

    // netmanager_join.cpp
    void HandleHandshakeText(std::string_view text, const platform::Transfer& datagram);
    void AnswerPortRequest(const PortRequest& request, const platform::Transfer& datagram);
    void HandleImplData(NetConnection& from, NetBytes payload);
    void HandleJoinRequest(NetConnection& from, NetBytes payload);
    bool SendPortRequest();
    void ConnectToHost(const PortAnswer& answer);
    void FinishConnecting(platform::SocketError outcome);
    void HandleJoinAcknowledged(NetConnection& from, NetBytes payload);
    void HandleJoinRefused(NetConnection& from, NetBytes payload);
    void MaintainJoin();
    void FailJoin(JoinFailure reason);
    bool IsJoining() const;

    // netmanager_nodes.cpp
    NodeRecord& AddNode(int id, NodeKind kind);
    void AdoptLocalNode(int id);
    void ApplyNodeUpdate(NetConnection& from, NetBytes payload);
    void BroadcastNodeUpdates(int destination, bool force);
    void RunNodeUpdateRound();
    void SendSessionUpdate(const SendParams& to);
    void HandleSessionUpdate(NetConnection& from, NetBytes payload);
    void HandleConnectionClosed(NetConnection& from, NetBytes payload);
    void HandleNodeRemoved(NetConnection& from, NetBytes payload);

    // netmanager_sendqueue.cpp
    bool QueueMessage(NetMessageKind kind, NetBytes payload, const SendParams& to,
                      const SendOptions& options);
    int SendPass();  // takes the lock for each message; gives their number
    void SendAllQueued();
    bool SendNextMessage();
    void AdvanceRetryQueue(double elapsed);

    // netmanager_send.cpp
    bool SendDatagrams(const NetFrame& frame, SendParams& to);
    bool SendUdp(const NetFrame& frame, Endpoint to, uint32_t ownAddress);
    void SendTcp(const NetFrame& frame, const SendParams& to);
    void SendTcp(const NetFrame& frame, NetConnection& to);
    bool BufferedSend(NetConnection& to, NetBytes bytes);
    bool FlushStream(NetConnection& to);
    std::optional<size_t> WriteStream(NetConnection& to, NetBytes bytes);

    // netmanager_receive.cpp
    int ReceivePass(int waitMs);  // takes the lock for each socket; gives the number of frames
    void AcceptConnections();
    int ReceiveDatagrams();
    int ReceiveStream(NetConnection& from, bool readable);
    bool IsHeldBack(const NetConnection& connection);
    void Dispatch(NetConnection& from, NetBytes frame, bool overTcp);
    bool Charge(NetConnection& from, double cost, bool overTcp);
    bool IsRestless(platform::Endpoint caller);         // netmanager_connections.cpp
    void NoteBriefVisit(const NetConnection& visitor);  // netmanager_connections.cpp
    void HandleAccumulated(NetConnection& from, NetBytes payload);

    // netmanager_thread.cpp
    void MainThread();
    void RunMaintenance(double elapsed);

    // netmanager_timeouts.cpp
    void Maintain(NetConnection& connection);
    void QueuePing(Endpoint address);
    void HandlePing(NetConnection& from, NetBytes payload);
    void HandlePingAck(NetConnection& from, NetBytes payload);

    // netmanager_hosttime.cpp
    void HandleSyncRequest(NetConnection& from, NetBytes payload);
    void HandleSyncResponse(NetConnection& from, NetBytes payload);

    static constexpr int tcpPortOffset = 50;
    static constexpr SendOptions reliably{.reliable = true};
    static constexpr auto routine = Brisknet::Response::routine, notable = Brisknet::Response::notable;

    const NetInterfaceParams params;
    Brisknet::Response nobody;
    std::atomic<Brisknet::Response*> response;
    const NetClock clock;

    // Written under the lock, read by anybody.
    std::atomic<NetSessionState> state{NetSessionState::none};
    std::atomic<JoinFailure> joinFailure{JoinFailure::none};
    std::atomic<int> localId{noNode};

    mutable std::recursive_mutex mutex;
    platform::Socket udpSocket, listenSocket;
    bool listening = false;
    bool acceptPaused = false;  // until the next maintenance, after a failure
    bool nagle = false;
    Connections connections;
    JoinAttempt join;
    NodeTable nodes;
    NodeRecord localNode;
    SessionDesc session;
    std::map<uint32_t, PingStats> pings;     // by address
    std::map<uint32_t, Allowance> visitors;  // at a host: those who have come and gone at once; by address
    std::vector<NetMessage> retries;
    NetMessage messageInHand;
    bool sending = false;  // `messageInHand` is being sent

    MessageQueue outgoing;
    AppMessagePacker packer;
    AppDataInbox inbox;
    ClockSync sync;

    Connections watched;  // for the network thread alone
    NetThread thread;
};

// The door to the session layer: one node hosts, and the others join it. A client's messages reach the host
// alone, whose program passes on what is for other clients.
// Any thread may call; hosting, joining and destroying are for one thread at a time.
#pragma once

#include <memory>

#include "net/nettypes.h"

class NetManager;

class NetInterface {
  public:
    ~NetInterface();

    // Hosting and joining are NetManager::Host and NetManager::Join.
    NetManager& GetManager() { return *manager; }
    void LeaveSession();  // also gives up a join, and empties the local node's data
    [[nodiscard]] NetSessionState GetSessionState() const;
    [[nodiscard]] JoinFailure GetJoinFailure() const;  // of the last join

    // --- who may join ---
    void SetPassword(std::string_view password);  // 16 characters count
    void AddBan(std::string_view address);        // "a.b.c.d"
    void SetAcceptMode(AcceptMode mode);
    [[nodiscard]] AcceptMode GetAcceptMode() const;

    // --- the session and its nodes ---
    [[nodiscard]] SessionDesc GetSessionDesc() const;     // with the UDP port that is really bound
    void SetSessionDesc(const SessionDesc& description);  // also sets the node limit; a host sends it to all
    bool SetLocalNodeData(NetBytes data);                 // false for more than 764 bytes
    [[nodiscard]] std::vector<uint8_t> GetLocalNodeData() const;
    [[nodiscard]] int GetLocalNodeId() const;
    [[nodiscard]] int GetLocalNodeIndex() const;
    void ReportAllNodeData();  // calls Response::NodeData for each node, on this thread
    [[nodiscard]] uint32_t GetNodeAddress(int node) const;  // 0 without a connection to it
    bool RemoveNode(int node);                              // false when there is none
    void SetTrusted(int node, bool trusted);                // a trusted node may send a host any amount

    // --- messages, of up to 1,536 bytes ---
    // `to`: null for all nodes. Small unreliable messages wait for a flush, to share datagrams.
    [[nodiscard]] NetResult SendAppData(NetBytes data, const SendParams* to, const SendOptions& options);
    void FlushAppMessages(size_t minimumFill = 0);
    void SetMaxAppMessageSize(size_t size);  // of messages that share a datagram; at most 1,024
    void SetNagle(bool coalesce);
    // Takes the oldest message from the queue, also when it does not fit the buffer.
    [[nodiscard]] ReceivedAppData ReceiveAppData(std::span<uint8_t> buffer);

    // --- the host's clock ---
    void SendSyncRequest();
    [[nodiscard]] std::optional<SyncResult> GetSyncResult();  // gives each answer once
    void DropSyncRequest();                                   // answers to earlier requests no longer count

    // --- the network thread ---
    void SuspendThread();  // returns when the thread rests between two passes
    void ResumeThread();

  private:
    friend NetInterface* CreateNetInterface(const NetInterfaceParams& params);
    explicit NetInterface(const NetInterfaceParams& params);

    std::unique_ptr<NetManager> manager;
};

// None for a format above 1 or without sockets. An interface that nobody destroys goes when the process ends.
[[nodiscard]] NetInterface* CreateNetInterface(const NetInterfaceParams& params);
// Leaves the session and clears the pointer. False, with nothing done, when it is no living interface.
bool DestroyNetInterface(NetInterface*& net);

// The small records and codes that the session layer shares with its caller.
#pragma once

#include <bitset>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sockets.h"
#include "platform/system.h"

namespace Brisknet {
class Response;
}

using NetBytes = std::span<const uint8_t>;
inline NetBytes AsNetBytes(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}
inline std::string_view AsNetText(NetBytes bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

inline constexpr int noNode = -1;
inline constexpr int maxNodes = 208;  // every node id is below this
using NodeSet = std::bitset<maxNodes>;
constexpr bool IsNodeId(int id) { return id >= 0 && id < maxNodes; }

enum class NodeKind { none = 0, client = 1, server = 2 };
enum class NetSessionState { none = 0, portRequested = 1, joinRequested = 2, joined = 3, hosting = 4 };
enum class AcceptMode { closed = 0, rejoinOnly = 2, open = 3 };

enum class NetResult {
    ok = 0,
    failed = 1,
    bufferTooSmall = 4,
    socketFailure = 6,
    queueFull = 10,
    nothingReceived = 11
};

// Why a join came to nothing. The numbers up to 6 are those that a host sends.
enum class JoinFailure {
    none = 0,
    otherApplication = 2,
    sessionFull = 3,
    notAccepting = 4,
    wrongPassword = 5,
    banned = 6,
    noAnswer,
    noConnection
};

struct NetTiming {  // s
    double maintenanceInterval = 0.333;
    double connectionTimeout = 25;
    double joinTimeout = 25;
    double retryDelay = 0.75;
    std::function<double()> clock = platform::PerformanceTime;  // the time for time-outs and round trips
};

struct NetInterfaceParams {
    uint32_t format = 1;
    Brisknet::Response* response = nullptr;  // must outlive the interface
    // The UDP port is searched from here, TCP ports from 50 above. With 0 the system picks free ones.
    uint16_t basePort = 3397;
    uint16_t maxAppMessageSize = 472;
    std::string applicationId;  // the same on all nodes; 23 characters count
    uint32_t localAddress = platform::anyAddress;
    NetTiming timing;
};

// What the host tells every node about the session.
struct SessionDesc {
    static constexpr size_t maxDataSize = 255;

    uint32_t reserved = 0;
    bool hosting = false;
    uint8_t maxPlayers = 0;
    std::vector<uint8_t> data;  // the application's; more than maxDataSize bytes do not travel
    platform::Endpoint endpoint;

    [[nodiscard]] std::string Write() const;
    [[nodiscard]] static std::optional<SessionDesc> Read(NetBytes payload);
};

// The destinations of a message. Naming nodes allocates nothing.
struct SendParams {
    bool broadcast = false;
    NodeSet nodes;
    std::vector<platform::Endpoint> addresses;

    static SendParams ToAll() { return {true, {}, {}}; }
    static SendParams ToNode(int id) {
        SendParams params;
        params.AddNode(id);
        return params;
    }
    static SendParams ToAddress(platform::Endpoint address) { return {false, {}, {address}}; }

    void Clear() { broadcast = false, nodes.reset(), addresses.clear(); }
    void AddAddress(platform::Endpoint address) { broadcast = false, addresses.push_back(address); }
    // AddNode and RemoveNode are false when they change nothing.
    bool AddNode(int id) { return Mark(id, true); }
    bool RemoveNode(int id) { return Mark(id, false); }
    [[nodiscard]] bool Contains(int id) const { return IsNodeId(id) && (broadcast || nodes[id]); }

  private:
    bool Mark(int id, bool named) {
        if (!IsNodeId(id) || nodes[id] == named) return false;
        nodes[id] = named;
        return true;
    }
};

struct SendOptions {
    bool reliable = false;  // over TCP
    bool sendNow = false;   // not packed with others
    int priority = 0;       // like `value`, of no meaning to the layer
    int value = 0;
};

struct ReceivedAppData {
    NetResult result = NetResult::nothingReceived;  // `failed` for an empty message
    size_t length = 0;
    int sender = noNode;
};

struct SyncAnswer {
    double time = 0;            // s, on the application's clock
    std::vector<uint8_t> data;  // up to 254 bytes
};

struct SyncResult {
    double peerTime = 0;   // s, the host's application time at this moment
    double roundTrip = 0;  // s, never 0
    std::vector<uint8_t> data;
};

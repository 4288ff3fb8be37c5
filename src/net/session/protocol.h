// The session protocol as it travels: frames, their kinds and payloads, and the texts by which a joining node
// learns the host's TCP port. Numbers are little-endian, except for the port in a `SessionDesc`.
#pragma once

#include <array>

#include "foundation/bytestream.h"
#include "net/nettypes.h"

enum class NetMessageKind {
    joinRequest = 1,
    joinAcknowledged = 2,
    joinRefused = 3,
    implData = 4,
    connectionClosed = 5,
    nodeUpdate = 6,
    nodeRemoved = 7,
    sessionUpdate = 8,
    ping = 9,
    pingAck = 10,
    syncRequest = 11,
    syncResponse = 12,
    appData = 13,
    accumulated = 14
};
[[nodiscard]] const char* GetMessageKindName(NetMessageKind kind);

// A message as it goes out: two bytes of kind and length, then the payload.
class NetFrame {
  public:
    static constexpr size_t headerSize = 2;
    static constexpr size_t maxPayloadSize = 1536;

    NetFrame(NetMessageKind kind, NetBytes payload);  // of at most maxPayloadSize bytes
    [[nodiscard]] NetBytes GetBytes() const { return {bytes.data(), size}; }
    [[nodiscard]] NetMessageKind GetKind() const { return KindOf(GetBytes()); }

    // `KindOf`, `SizeOf` and `IsWhole` read the header at the start of the bytes.
    [[nodiscard]] static NetMessageKind KindOf(NetBytes frame) { return NetMessageKind(frame[1] >> 4); }
    [[nodiscard]] static size_t SizeOf(NetBytes frame) {
        return headerSize + frame[0] + (frame[1] & 7) * 256;
    }
    [[nodiscard]] static bool IsWhole(NetBytes frame);  // exactly one frame, and not too long

  private:
    std::array<uint8_t, headerSize + maxPayloadSize> bytes;
    size_t size;
};

// Payloads that are one number.
template <class T>
NetBytes NumberPayload(const T& number) {
    return {reinterpret_cast<const uint8_t*>(&number), sizeof number};
}
template <class T>
std::optional<T> ReadNumberPayload(NetBytes payload) {
    if (payload.size() != sizeof(T)) return std::nullopt;
    return ByteReader(payload).Get<T>();
}

struct JoinRequestPayload {
    static constexpr size_t passwordSize = 16;
    std::string password;
    bool flagged = false;

    [[nodiscard]] std::string Write() const;
    [[nodiscard]] static std::optional<JoinRequestPayload> Read(NetBytes payload);
};

// The UDP address under which the host saw the joining node.
[[nodiscard]] std::string WriteImplData(platform::Endpoint address);
[[nodiscard]] std::optional<platform::Endpoint> ReadImplData(NetBytes payload);

// One node and what it has published.
struct AppDataSegment {
    static constexpr size_t maxDataSize = 764;
    NodeKind kind = NodeKind::none;
    int id = noNode;
    int index = 0;
    NetBytes data;

    [[nodiscard]] std::string Write() const;
    [[nodiscard]] static std::optional<AppDataSegment> Read(NetBytes payload);
};

struct SyncResponsePayload {
    static constexpr size_t maxDataSize = 254;
    uint32_t requestId = 0;
    SyncAnswer answer;

    [[nodiscard]] std::string Write() const;
    [[nodiscard]] static std::optional<SyncResponsePayload> Read(NetBytes payload);
};

// --- the handshake --------------------------------------------------------------------------------
// The text behind the handshake tag, up to 79 characters; none when the datagram is no handshake text.
[[nodiscard]] std::optional<std::string_view> GetHandshakeText(NetBytes datagram);

struct PortRequest {
    bool flagged = false;
    std::optional<std::string> applicationId;  // missing in the shortest form of the request

    [[nodiscard]] std::string Write() const;
    [[nodiscard]] static std::optional<PortRequest> Read(std::string_view text);
};

struct PortAnswer {
    uint16_t tcpPort = 0;
    platform::Endpoint requester;

    [[nodiscard]] std::string Write() const;
    [[nodiscard]] static std::optional<PortAnswer> Read(std::string_view text);
};

[[nodiscard]] std::string WritePortRefusal(JoinFailure reason, std::string_view applicationId);
[[nodiscard]] std::optional<JoinFailure> ReadPortRefusal(std::string_view text);
// The reason that a host means by the number; an unknown one reads as "not accepting".
[[nodiscard]] JoinFailure RefusalOfCode(int code);

#include "net/session/protocol.h"

#include <charconv>
#include <cmath>

#include "foundation/text.h"

namespace {

constexpr const char* handshakeTag = "<<BNWsock>> ";
constexpr const char* requestWord = "TCPReq";
constexpr const char* answerWord = "TCPInfo";
constexpr const char* refusalWord = "TCPDeny";
constexpr size_t maxHandshakeText = 79;

constexpr uint16_t internetFamily = 2;
constexpr size_t implDataSize = 16;

constexpr size_t segmentOverhead = 4;
constexpr int segmentKindShift = 13;
constexpr uint8_t segmentNoNode = 255;

uint16_t SwapBytes(uint16_t number) { return uint16_t(number << 8 | number >> 8); }

// `TakeWord` and `TakeNumber` remove what they find from the front of the text.
bool TakeWord(std::string_view& text, std::string_view word) {
    if (!text.starts_with(word)) return false;
    text.remove_prefix(word.size());
    return true;
}
bool TakeNumber(std::string_view& text, uint16_t& number) {
    text = TrimBlanks(text);
    const auto [stop, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    text.remove_prefix(stop - text.data());
    return error == std::errc();
}

}  // namespace

const char* GetMessageKindName(NetMessageKind kind) {
    static constexpr const char* names[] = {
        "Undefined",         "Join Request", "Join Acknowleged", "Join Refused",   "Impl Data",
        "Connection Closed", "Node Update",  "Undefined",        "Session Update", "Ping",
        "Ping Ack",          "Sync Request", "Sync Response",    "App Data",       "Accumulated App Msgs"};
    return names[size_t(kind) < std::size(names) ? size_t(kind) : 0];
}

NetFrame::NetFrame(NetMessageKind kind, NetBytes payload) : size(headerSize + payload.size()) {
    bytes[0] = uint8_t(payload.size());
    bytes[1] = uint8_t(size_t(kind) << 4 | payload.size() >> 8);
    std::ranges::copy(payload, bytes.begin() + headerSize);
}

bool NetFrame::IsWhole(NetBytes frame) {
    return frame.size() >= headerSize && frame.size() <= headerSize + maxPayloadSize &&
           frame.size() == SizeOf(frame);
}

// --- payloads -------------------------------------------------------------------------------------

std::string JoinRequestPayload::Write() const {
    std::string bytes = password;
    bytes.resize(passwordSize);
    return bytes + char(flagged);
}

std::optional<JoinRequestPayload> JoinRequestPayload::Read(NetBytes payload) {
    if (payload.size() <= passwordSize) return std::nullopt;
    if (payload.size() > passwordSize + 1) return JoinRequestPayload();
    return JoinRequestPayload{ByteReader(payload).GetText(passwordSize), payload.back() != 0};
}

std::string WriteImplData(platform::Endpoint address) {
    ByteWriter writer;
    writer.Put(internetFamily, address.port, address.address);
    writer.bytes.resize(implDataSize);
    return writer.bytes;
}

std::optional<platform::Endpoint> ReadImplData(NetBytes payload) {
    uint16_t family;
    platform::Endpoint address;
    ByteReader(payload).Get(family, address.port, address.address);
    if (payload.size() != implDataSize || family != internetFamily) return std::nullopt;
    return address;
}

std::string AppDataSegment::Write() const {
    ByteWriter writer;
    writer.Put(uint16_t(size_t(kind) << segmentKindShift | (data.size() + segmentOverhead)));
    writer.bytes.append(AsNetText(data));
    writer.Put(uint8_t(id), uint8_t(index));
    return writer.bytes;
}

std::optional<AppDataSegment> AppDataSegment::Read(NetBytes payload) {
    const auto head = ByteReader(payload).Get<uint16_t>();
    const size_t size = head & ((1 << segmentKindShift) - 1);
    if (size < segmentOverhead || size > payload.size() || payload.size() > maxDataSize + segmentOverhead)
        return std::nullopt;
    const uint8_t id = payload[size - 2];
    return AppDataSegment{NodeKind(head >> segmentKindShift), id == segmentNoNode ? noNode : id,
                          payload[size - 1], payload.subspan(sizeof head, size - segmentOverhead)};
}

std::string SessionDesc::Write() const {
    const NetBytes sent = NetBytes(data).first(std::min(data.size(), maxDataSize));
    ByteWriter writer;
    writer.Put(reserved, uint8_t(hosting), maxPlayers, uint8_t(sent.size()));
    writer.bytes.append(AsNetText(sent));
    writer.Put(SwapBytes(endpoint.port), endpoint.address);
    return writer.bytes;
}

std::optional<SessionDesc> SessionDesc::Read(NetBytes payload) {
    SessionDesc read;
    ByteReader reader(payload);
    uint8_t hostingFlag, dataSize;
    reader.Get(read.reserved, hostingFlag, read.maxPlayers, dataSize);
    reader.GetArray(read.data, dataSize);
    reader.Get(read.endpoint.port, read.endpoint.address);
    if (reader.Failed() || reader.Remaining() > 0) return std::nullopt;
    read.hosting = hostingFlag != 0;
    read.endpoint.port = SwapBytes(read.endpoint.port);
    return read;
}

std::string SyncResponsePayload::Write() const {
    const NetBytes sent = NetBytes(answer.data).first(std::min(answer.data.size(), maxDataSize));
    ByteWriter writer;
    writer.Put(requestId, answer.time, uint8_t(sent.size()));
    return writer.bytes.append(AsNetText(sent));
}

std::optional<SyncResponsePayload> SyncResponsePayload::Read(NetBytes payload) {
    SyncResponsePayload read;
    ByteReader reader(payload);
    uint8_t dataSize;
    reader.Get(read.requestId, read.answer.time, dataSize);
    reader.GetArray(read.answer.data, dataSize);
    if (reader.Failed() || !std::isfinite(read.answer.time)) return std::nullopt;
    if (dataSize > maxDataSize) read.answer.data.clear();
    return read;
}

// --- the handshake --------------------------------------------------------------------------------

std::optional<std::string_view> GetHandshakeText(NetBytes datagram) {
    std::string_view text = AsNetText(datagram);
    if (!TakeWord(text, handshakeTag) || text.empty()) return std::nullopt;
    return text.substr(0, std::min(text.find('\0'), maxHandshakeText));
}

std::string PortRequest::Write() const {
    return FormatText("%s%s%c%s", handshakeTag, requestWord, flagged ? 'y' : 'n',
                      applicationId.value_or("").c_str());
}

std::optional<PortRequest> PortRequest::Read(std::string_view text) {
    if (!TakeWord(text, requestWord)) return std::nullopt;
    if (text.empty()) return PortRequest();
    return PortRequest{text[0] == 'y', std::string(text.substr(1))};
}

std::string PortAnswer::Write() const {
    return FormatText("%s%s %d %s", handshakeTag, answerWord, tcpPort, EndpointText(requester).c_str());
}

std::optional<PortAnswer> PortAnswer::Read(std::string_view text) {
    uint16_t port = 0;
    if (!TakeWord(text, answerWord) || !TakeNumber(text, port)) return std::nullopt;
    const std::optional<platform::Endpoint> seen = platform::ParseEndpoint(TrimBlanks(text));
    if (!seen) return std::nullopt;
    return PortAnswer{port, *seen};
}

std::string WritePortRefusal(JoinFailure reason, std::string_view applicationId) {
    std::string text = FormatText("%s%s%d", handshakeTag, refusalWord, int(reason));
    if (reason == JoinFailure::otherApplication)
        text += FormatText(" (%s)", std::string(applicationId).c_str());
    return text;
}

std::optional<JoinFailure> ReadPortRefusal(std::string_view text) {
    if (!TakeWord(text, refusalWord)) return std::nullopt;
    uint16_t code = 0;
    TakeNumber(text, code);
    return RefusalOfCode(code);
}

JoinFailure RefusalOfCode(int code) {
    const bool known = code >= int(JoinFailure::otherApplication) && code <= int(JoinFailure::banned);
    return known ? JoinFailure(code) : JoinFailure::notAccepting;
}

// IPv4 sockets that never block, a wait for several of them, and host names.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct pollfd;

namespace platform {

// Addresses are numbers with the first octet in the lowest eight bits, as they travel.
inline constexpr uint32_t anyAddress = 0;
inline constexpr uint32_t loopbackAddress = 0x0100007F;
inline constexpr uint32_t broadcastAddress = 0xFFFFFFFF;

struct Endpoint {
    uint32_t address = anyAddress;
    uint16_t port = 0;
    bool operator==(const Endpoint&) const = default;
};

[[nodiscard]] std::string AddressText(uint32_t address);                     // "a.b.c.d"
[[nodiscard]] std::string EndpointText(Endpoint endpoint);                   // "a.b.c.d:port"
[[nodiscard]] std::optional<uint32_t> ParseAddress(std::string_view text);   // never asks a name server
[[nodiscard]] std::optional<Endpoint> ParseEndpoint(std::string_view text);  // never asks a name server
[[nodiscard]] std::optional<uint32_t> LookUpHost(std::string_view name);     // may take seconds
[[nodiscard]] std::string OwnHostName();                                     // empty on failure

enum class SocketError {
    none,
    wouldBlock,  // also a connection that is still being made
    closed,      // the end of a stream
    tooLong,     // a datagram that did not fit; it is gone
    fault,
    invalid,
    notSocket,
    notSupported,
    familyNotSupported,
    addressInUse,
    addressNotAvailable,
    networkDown,
    networkReset,
    aborted,
    reset,
    notConnected,
    shutDown,
    timedOut,
    noBuffers,
    noDescriptors,
    refused,
    unreachable,
    denied,
    other
};
[[nodiscard]] const char* SocketErrorText(SocketError error);

struct Transfer {
    size_t count = 0;  // bytes
    SocketError error = SocketError::none;
    Endpoint from{};           // of a received datagram
    uint32_t at = anyAddress;  // this machine's address to which it was sent
};

class Socket {
  public:
    enum class Option { noDelay, keepAlive, broadcast, reuseAddress };

    Socket() = default;
    ~Socket() { Close(); }
    Socket(Socket&& other) noexcept : handle(other.handle) { other.handle = -1; }
    Socket& operator=(Socket&& other) noexcept;

    // The new socket is not open when the host has none to give.
    static Socket Datagram();
    static Socket Stream();
    bool IsOpen() const { return handle >= 0; }
    void Close();
    // Ends a stream so that what was sent still arrives. The handle stays until Close.
    void Finish();

    bool SetOption(Option option, bool on);
    [[nodiscard]] bool GetOption(Option option) const;
    [[nodiscard]] Endpoint GetLocal() const;
    [[nodiscard]] Endpoint GetPeer() const;

    [[nodiscard]] SocketError Bind(Endpoint local);
    [[nodiscard]] SocketError Listen();
    [[nodiscard]] SocketError Accept(Socket& accepted);
    // After `wouldBlock` the socket turns writable, and TakeError tells the outcome.
    [[nodiscard]] SocketError Connect(Endpoint peer);
    [[nodiscard]] SocketError TakeError();

    Transfer Send(std::span<const uint8_t> bytes);
    // `from`: which of this machine's addresses sends the bytes; with `anyAddress` the host chooses.
    Transfer SendTo(std::span<const uint8_t> bytes, Endpoint to, uint32_t from = anyAddress);
    Transfer Receive(std::span<uint8_t> buffer);
    Transfer ReceiveFrom(std::span<uint8_t> buffer);

  private:
    friend class SocketWaiter;
    explicit Socket(int descriptor) : handle(descriptor) {}
    int handle = -1;
};

// Lets one thread sleep until one of its sockets has work or another thread wakes it.
class SocketWaiter {
  public:
    SocketWaiter();
    ~SocketWaiter();

    void Clear();
    size_t Add(const Socket& socket, bool forReading, bool forWriting);  // its index, from 0
    void Wait(int ms);
    [[nodiscard]] bool IsReady(size_t index) const;  // after Wait; an error counts
    void Wake();                                     // any thread; ends the present or the next wait

  private:
    std::vector<pollfd> watched;  // the first is the alarm
    int alarm;
    std::atomic<bool> ringing{false};
};

}  // namespace platform

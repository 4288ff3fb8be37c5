// For tests on the loopback address: patient waiting, and sockets that speak byte by byte.
#pragma once

#include <functional>
#include <string>

#include "net/nettypes.h"

// Waits until the condition holds. False after a minute, which only a fault takes.
inline bool Eventually(const std::function<bool()>& condition) {
    const double deadline = platform::PerformanceTime() + 60;
    while (!condition()) {
        if (platform::PerformanceTime() > deadline) return false;
        platform::SleepMs(1);
    }
    return true;
}

inline platform::Endpoint Loopback(uint16_t port) { return {platform::loopbackAddress, port}; }

// The bytes that are written in hexadecimal digits, such as "0a ff".
inline std::string Hex(std::string_view digits) {
    std::string bytes;
    for (size_t i = 0; i < digits.size(); i += digits[i] == ' ' ? 1 : 2)
        if (digits[i] != ' ') bytes += char(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16));
    return bytes;
}

struct RawUdp {
    platform::Socket socket = platform::Socket::Datagram();
    platform::Endpoint lastSender;

    RawUdp() { (void)socket.Bind(Loopback(0)); }
    uint16_t Port() const { return socket.GetLocal().port; }
    void Send(std::string_view bytes, uint16_t port) { socket.SendTo(AsNetBytes(bytes), Loopback(port)); }
    std::optional<std::string> Poll() {
        uint8_t buffer[4096];
        const platform::Transfer read = socket.ReceiveFrom(buffer);
        if (read.error != platform::SocketError::none) return std::nullopt;
        lastSender = read.from;
        return std::string(AsNetText({buffer, read.count}));
    }
    std::string Next() {
        std::optional<std::string> datagram;
        Eventually([&] { return (datagram = Poll()).has_value(); });
        return datagram.value_or("(silence)");
    }
};

struct RawTcp {
    platform::Socket socket;
    std::string received;
    bool ended = false;

    RawTcp() = default;
    explicit RawTcp(uint16_t port) : socket(platform::Socket::Stream()) {
        (void)socket.Connect(Loopback(port));
        Eventually(
            [&] { return socket.GetPeer().port != 0 || socket.TakeError() != platform::SocketError::none; });
    }
    void Send(std::string_view bytes) {
        Eventually([&] {
            const platform::Transfer sent = socket.Send(AsNetBytes(bytes));
            bytes.remove_prefix(sent.count);
            return bytes.empty() || (sent.count == 0 && sent.error != platform::SocketError::wouldBlock);
        });
    }
    void Poll() {
        for (uint8_t buffer[65536]; !ended;) {
            const platform::Transfer read = socket.Receive(buffer);
            if (read.error == platform::SocketError::wouldBlock) return;
            received += AsNetText({buffer, read.count});
            ended = read.count == 0;
        }
    }
    bool Ends() {
        return Eventually([&] { return Poll(), ended; });
    }
    std::string Take(size_t count) {
        Eventually([&] { return Poll(), ended || received.size() >= count; });
        const std::string taken = received.substr(0, count);
        received.erase(0, count);
        return taken;
    }
    std::string NextFrame() {
        const std::string head = Take(2);
        return head.size() < 2 ? head : head + Take(uint8_t(head[0]) + (head[1] & 7) * 256);
    }
};

struct RawListener {
    platform::Socket socket = platform::Socket::Stream();

    RawListener() { (void)socket.Bind(Loopback(0)), (void)socket.Listen(); }
    uint16_t Port() const { return socket.GetLocal().port; }
    RawTcp Next() {
        RawTcp peer;
        Eventually([&] { return socket.Accept(peer.socket) == platform::SocketError::none; });
        return peer;
    }
};

#include "net/transport/hostresolver.h"

#include <algorithm>
#include <cctype>
#include <cstdio>

#include "platform/sockets.h"

uint32_t HostResolver::TextToAddress(std::string_view text) {
    if (text.starts_with("255.255.255.255")) return platform::broadcastAddress;
    const uint32_t address = platform::ParseAddress(text).value_or(0);
    if (address == 0)
        std::fprintf(stderr, "DNS failed to convert numeric address: %.*s to unsigned long\r\n",
                     int(text.size()), text.data());
    return address;
}

uint32_t HostResolver::Resolve(std::string_view host) {
    if (host.empty()) return 0;
    if (std::ranges::none_of(host, [](unsigned char c) { return std::isalpha(c); }))
        return TextToAddress(host);
    return platform::LookUpHost(host).value_or(0);
}

std::string HostResolver::LocalHostName() { return platform::OwnHostName(); }

uint32_t HostResolver::LocalHostAddress() {
    constexpr uint8_t loopbackNetwork = 127;
    const uint32_t address = Resolve(LocalHostName());
    if (address != 0 && uint8_t(address) != loopbackNetwork) return address;
    // Many machines resolve their own name to a loopback address, which is of no use to others. Connecting a
    // datagram socket sends nothing, but tells the address from which the way out begins.
    constexpr platform::Endpoint outside{0x010200C0, 9};  // 192.0.2.1, which belongs to nobody
    platform::Socket probe = platform::Socket::Datagram();
    return probe.Connect(outside) == platform::SocketError::none ? probe.GetLocal().address : address;
}

std::string HostResolver::AddressToText(uint32_t address) { return platform::AddressText(address); }

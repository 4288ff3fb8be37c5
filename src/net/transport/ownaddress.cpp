// This computer's own address, as others on its network reach it.
#include "net/transport/hostresolver.h"
#include "platform/sockets.h"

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

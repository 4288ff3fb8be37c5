// Addresses of the network: between text and numbers, and looked up by name.
#include <arpa/inet.h>
#include <netdb.h>
#include <unistd.h>

#include <charconv>

#include "platform/sockets.h"

namespace platform {

std::string AddressText(uint32_t address) {
    std::string text;
    for (int shift = 0; shift < 32; shift += 8)
        text.append(shift > 0 ? "." : "").append(std::to_string(address >> shift & 0xFF));
    return text;
}

std::string EndpointText(Endpoint endpoint) {
    return AddressText(endpoint.address) + ":" + std::to_string(endpoint.port);
}

std::optional<uint32_t> ParseAddress(std::string_view text) {
    in_addr address;
    if (text.find('\0') != text.npos || inet_pton(AF_INET, std::string(text).c_str(), &address) != 1)
        return std::nullopt;
    return address.s_addr;
}

std::optional<Endpoint> ParseEndpoint(std::string_view text) {
    const size_t colon = text.find(':');
    if (colon == text.npos) return std::nullopt;
    const std::optional<uint32_t> address = ParseAddress(text.substr(0, colon));
    uint16_t port = 0;
    const char* end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data() + colon + 1, end, port);
    if (!address || error != std::errc() || stop != end) return std::nullopt;
    return Endpoint{*address, port};
}

std::optional<uint32_t> LookUpHost(std::string_view name) {
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    addrinfo* found = nullptr;
    if (getaddrinfo(std::string(name).c_str(), nullptr, &wanted, &found) != 0) return std::nullopt;
    const uint32_t address = reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_addr.s_addr;
    freeaddrinfo(found);
    return address;
}

std::string OwnHostName() {
    char name[256] = {};
    return gethostname(name, sizeof name - 1) == 0 ? name : "";
}

}  // namespace platform

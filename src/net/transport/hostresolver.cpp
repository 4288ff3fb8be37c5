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

std::string HostResolver::AddressToText(uint32_t address) { return platform::AddressText(address); }

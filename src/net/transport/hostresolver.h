// Host texts to IPv4 addresses (first octet in the lowest bits). Every failure gives 0.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct HostResolver {
    [[nodiscard]] static uint32_t TextToAddress(std::string_view text);
    // A text with a letter in it is looked up by name.
    [[nodiscard]] static uint32_t Resolve(std::string_view host);
    [[nodiscard]] static std::string LocalHostName();
    [[nodiscard]] static uint32_t LocalHostAddress();  // by which others reach this machine
    [[nodiscard]] static std::string AddressToText(uint32_t address);
};

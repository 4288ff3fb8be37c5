// Pale colours that tell drivers apart; ARGB.
#pragma once

#include <cstdint>
#include <string_view>

[[nodiscard]] uint32_t GetDevColourBySlot(uint32_t slot);
[[nodiscard]] uint32_t GetDevColourForName(std::string_view name);  // black for a very short name

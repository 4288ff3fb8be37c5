// The speed of a connection in one byte: exact for slow lines, in ever coarser steps up to 8 Mbit/s.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

inline constexpr int32_t slowestRatedKbps = 10, modemKbps = 14;

// Eight octaves of 32 steps each.
[[nodiscard]] constexpr uint8_t EncodeRateCode(int32_t kbps) {
    constexpr int32_t fastest = 8169;
    const auto value = uint32_t(std::clamp(kbps, slowestRatedKbps, fastest) - slowestRatedKbps + 32);
    const uint32_t octave = uint32_t(std::bit_width(value / 64));
    return uint8_t(octave * 32 + (value >> octave) - 32);
}

[[nodiscard]] constexpr int32_t DecodeRateCode(uint8_t code) {
    return ((code % 32 + 32) << code / 32) + slowestRatedKbps - 32;
}

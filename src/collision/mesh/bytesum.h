// A 32-bit checksum that depends on the order of the bytes, too.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

class ByteSum {
  public:
    // Each kind of content has a step of its own, so that equal bytes of different kinds have different sums.
    explicit ByteSum(uint32_t s) : step(s) {}

    void Add(const void* bytes, size_t count) {
        const auto* const b = static_cast<const uint8_t*>(bytes);
        // Whole blocks are quicker: the sum of b x (weight + step x place) needs only two sums of small
        // numbers.
        constexpr size_t block = 64;
        size_t i = 0;
        for (; i + block <= count; i += block) {
            uint32_t plain = 0, placed = 0;
            for (uint32_t k = 0; k < block; ++k) {
                plain += b[i + k];
                placed += b[i + k] * (k + 1);
            }
            sum += plain * weight + placed * step;
            weight += uint32_t(block) * step;
        }
        for (; i < count; ++i) {
            weight += step;
            sum += b[i] * weight;
        }
    }
    void Add(std::string_view text) { Add(text.data(), text.size()); }
    uint32_t Get() const { return sum; }

  private:
    uint32_t step;
    uint32_t sum = 0x4B5632C1, weight = 0x2545F491;
};

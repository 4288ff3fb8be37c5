// The packed setup: how it travels to other players. Only choices travel, not what they mean, so both sides
// need the same car.
//
// Bit 0 symmetric, bit 1 custom, then a code of 3, 9 or 19 bits for each of the parameters. From the next
// whole byte the four sliders when the setup isn't custom, then the notes with a zero byte.
#include <cstring>

#include "foundation/tracelog.h"
#include "vehicledata/setup/garagesetup.h"

namespace {

// A code begins with 3 bits. When all of them are set 6 more follow, and when all of those are set, 10 more.
constexpr int shortLimit = 7, middleLimit = shortLimit + 63, longLimit = middleLimit + 1024;
constexpr size_t reserve = 20;  // bytes that sliders and notes need behind the codes

class BitWriter {
  public:
    explicit BitWriter(std::span<uint8_t> target) : bytes(target) {}
    void Put(uint32_t value, int bits) {
        for (int i = 0; i < bits; ++i, ++position)
            if (position / 8 < bytes.size()) bytes[position / 8] |= uint8_t((value >> i & 1) << position % 8);
    }
    size_t position = 0;

  private:
    std::span<uint8_t> bytes;
};

class BitReader {
  public:
    explicit BitReader(std::span<const uint8_t> source) : bytes(source) {}
    int Get(int bits) {
        int value = 0;
        for (int i = 0; i < bits; ++i, ++position)
            if (position / 8 < bytes.size()) value |= (bytes[position / 8] >> position % 8 & 1) << i;
        return value;
    }
    size_t position = 0;

  private:
    std::span<const uint8_t> bytes;
};

size_t NextByte(size_t bitPosition) { return (bitPosition - 1) / 8 + 1; }

bool IsTooLong(size_t needed, size_t size) {
    if (needed <= size) return false;
    TRACE(1, "Garage transfer uses more space than available");
    return true;
}

}  // namespace

int GarageSetup::Pack(std::span<uint8_t> bytes) const {
    std::fill(bytes.begin(), bytes.end(), uint8_t(0));
    BitWriter writer(bytes);
    writer.Put(symmetric, 1), writer.Put(custom, 1);
    for (int i = 0; i < parameterCount; ++i) {
        const GarageParameter& parameter = GetParameter(i);
        const int chosen = parameter.chosen;
        if (chosen < 0 || chosen >= longLimit) {
            TRACE(1, "Garage value has %d choices, maximum allowed for transfer is %d", parameter.choices,
                  longLimit);
            return -1;
        }
        writer.Put(uint32_t(std::min(chosen, shortLimit)), 3);
        if (chosen >= shortLimit) writer.Put(uint32_t(std::min(chosen, middleLimit) - shortLimit), 6);
        if (chosen >= middleLimit) writer.Put(uint32_t(chosen - middleLimit), 10);
        if (IsTooLong(writer.position / 8 + reserve, bytes.size())) return -1;
    }
    size_t at = NextByte(writer.position);
    if (!custom) {
        std::memcpy(bytes.data() + at, sliders.data(), sizeof sliders);
        at += sizeof sliders;
    }
    const size_t length = std::min({notes.size(), notes.find('\0'), bytes.size() - 1 - at});
    std::memcpy(bytes.data() + at, notes.data(), length);
    return int(at + length + 1);
}

int GarageSetup::Unpack(std::span<const uint8_t> bytes) {
    BitReader reader(bytes);
    const bool newSymmetric = reader.Get(1), newCustom = reader.Get(1);
    std::array<int, parameterCount> choices{};
    for (int& choice : choices) {
        choice = reader.Get(3);
        if (choice == shortLimit) choice += reader.Get(6);
        if (choice == middleLimit) choice += reader.Get(10);
    }
    // A message holds just what was packed, without the room that packing had.
    size_t at = NextByte(reader.position);
    if (IsTooLong(at + (newCustom ? 0 : sizeof sliders) + 1, bytes.size())) return -1;
    std::array<float, sliderCount> newSliders = sliders;
    if (!newCustom) {
        std::memcpy(newSliders.data(), bytes.data() + at, sizeof newSliders);
        at += sizeof newSliders;
        for (const float slider : newSliders)
            if (!(slider >= 0 && slider <= 1)) {
                TRACE(1, "A received setup has a slider at %g", double(slider));
                return -1;
            }
    }

    // Everything could be read: only now the setup changes.
    symmetric = newSymmetric, custom = newCustom, sliders = newSliders;
    for (int i = 0; i < parameterCount; ++i) {
        GarageParameter& parameter = GetParameter(i);
        if (choices[size_t(i)] >= parameter.choices)
            TRACE(1, "A received setup has choice %d of parameter %d, which has %d", choices[size_t(i)], i,
                  parameter.choices);
        parameter.Choose(choices[size_t(i)]);
    }
    if (!custom)
        ApplyBasicSettings();
    else
        ApplyRules();
    const auto begin = bytes.begin() + ptrdiff_t(at), end = std::find(begin, bytes.end() - 1, uint8_t(0));
    notes.assign(begin, end);
    return int(end - bytes.begin()) + 1;
}

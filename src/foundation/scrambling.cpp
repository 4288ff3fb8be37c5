// How the directories of archives are scrambled.
#include "foundation/masmanager.h"

namespace {

constexpr uint32_t scrambleMask = 0x5AC3963C;

constexpr uint8_t PositionValue(int i) { return uint8_t(37 * i + 11); }

void TransformBlock(const uint8_t* source, uint8_t* destination, int mode, int sign) {
    if (!source || !destination) return;
    for (int i = 0; i < 16; ++i) {
        const uint8_t value = PositionValue(i);
        switch (mode) {
            case 0:
                destination[i] = uint8_t(source[i] + sign * value);
                break;
            case 1:
                destination[i] = uint8_t(source[i] ^ value ^ (scrambleMask >> (i % 4 * 8)));
                break;
            default:
                destination[i] = uint8_t(source[i] ^ value);
        }
    }
}

}  // namespace

void ScrambleBlock16(const uint8_t* source, uint8_t* destination, int mode) {
    TransformBlock(source, destination, mode, 1);
}
void UnscrambleBlock16(const uint8_t* source, uint8_t* destination, int mode) {
    TransformBlock(source, destination, mode, -1);
}

// The keys of a PC keyboard by their place, named after what the United States layout prints on them.
#pragma once

#include <cstdint>

struct ScanCode {
    // clang-format off
    enum : uint8_t {
        escape = 1, n1, n2, n3, n4, n5, n6, n7, n8, n9, n0, minus, equals, backspace,
        tab = 15, q, w, e, r, t, y, u, i, o, p, leftBracket, rightBracket, enter,
        leftCtrl = 29, a, s, d, f, g, h, j, k, l, semicolon, apostrophe, grave,
        leftShift = 42, backslash, z, x, c, v, b, n, m, comma, period, slash, rightShift,
        padStar = 55, leftAlt, space, capsLock, f1, f2, f3, f4, f5, f6, f7, f8, f9, f10, numLock, scrollLock,
        pad7 = 71, pad8, pad9, padMinus, pad4, pad5, pad6, padPlus, pad1, pad2, pad3, pad0, padPeriod,
        besideLeftShift = 86, f11, f12,
        none = 89,  // given to a control without a key
        padEnter = 156, rightCtrl, padSlash = 181, printScreen = 183, rightAlt,
        pause = 197, home = 199, up, pageUp, left = 203, right = 205, end = 207, down, pageDown, insert, del,
    };
    // clang-format on
};
inline constexpr int scanCodeCount = 256;

// The code of a typed key: its scan code and a bit for each modifier key that was held.
struct TypedKey {
    static constexpr uint16_t scanCodeMask = 0x00FF;
    static constexpr uint16_t ctrl = 0x1000, alt = 0x2000, numLock = 0x4000, shift = 0x8000;
};

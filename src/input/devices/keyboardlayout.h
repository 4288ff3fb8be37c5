// From typed keys to characters: the program's own tables of national layouts, and the host's conversion.
#pragma once

#include <cstdint>

[[nodiscard]] bool IsLetterKey(int scanCode);

// What a key for a letter or sign bears on this machine, or 0 when it is the same as on an American keyboard.
[[nodiscard]] uint8_t GetLocalKeyCap(int scanCode);

struct KeyboardLayoutTable {
    static constexpr uint16_t hostLayout = 1;  // in place of a language: only space and the pad's digits

    // The character of a typed key in a language's layout as one byte, 0 for none.
    [[nodiscard]] static uint8_t Find(uint16_t language, uint16_t code);
};

struct KeyboardLocks {
    bool caps = false, number = false;
};

// `language` is that of the host's layout; `tableLanguage` chooses the table when it is not 0.
[[nodiscard]] uint8_t ConvertTypedKey(uint16_t code, KeyboardLocks locks, uint16_t language,
                                      uint16_t tableLanguage);

// Turns typed keys into characters, with the program's own tables of national layouts or by asking the host.
#pragma once

#include <cstdint>

[[nodiscard]] bool IsLetterKey(int scanCode);

// The character that is printed on a letter or sign key of this machine, or 0 when it is the same as on an
// American keyboard.
[[nodiscard]] uint8_t GetLocalKeyCap(int scanCode);

struct KeyboardLayoutTable {
    // Given instead of a language: the table then knows only space and the pad's digits.
    static constexpr uint16_t hostLayout = 1;

    // The character, as one byte, that a typed key has in a language's layout; 0 for none.
    [[nodiscard]] static uint8_t Find(uint16_t language, uint16_t code);
};

struct KeyboardLocks {
    bool caps = false, number = false;
};

// `language` is the language of the host's layout. If `tableLanguage` is not 0, the table of that language is
// used instead.
[[nodiscard]] uint8_t ConvertTypedKey(uint16_t code, KeyboardLocks locks, uint16_t language,
                                      uint16_t tableLanguage);

/*
 * Lets UpperCase do its part and then moves the accented small letters of Latin-1 down by 0x20, so
 * that 0xE9 becomes 0xC9.
 */
#include "ui/capitals.h"

#include "foundation/text.h"

std::string CapitalLetters(std::string_view latin1) {
    constexpr unsigned char firstAccented = 0xE0, lastAccented = 0xFE, division = 0xF7;
    std::string result = UpperCase(latin1);
    for (char& c : result) {
        // A plain char may be signed, and accented letters would then be negative and fail the
        // comparison.
        const auto letter = static_cast<unsigned char>(c);
        if (letter >= firstAccented && letter <= lastAccented && letter != division) c = char(letter - 0x20);
    }
    return result;
}

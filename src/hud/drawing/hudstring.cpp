#include "hud/drawing/hudstring.h"

#include <cstdarg>
#include <cstdio>

#include "game/gamedictionary.h"

HudString HudString::Format(const char* format, ...) {
    HudString text;
    va_list arguments;
    va_start(arguments, format);
    const int wanted = std::vsnprintf(text.characters.data(), text.characters.size(), format, arguments);
    va_end(arguments);
    text.length = size_t(std::clamp(wanted, 0, int(capacity)));
    return text;
}

HudString& HudString::operator+=(std::string_view text) {
    length += text.copy(characters.data() + length, capacity - length);
    return *this;
}

std::string_view Translated(std::string_view text) {
    return gameDictionary ? gameDictionary->Translate(text).value_or(text) : text;
}

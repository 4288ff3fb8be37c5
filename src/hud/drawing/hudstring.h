// A short text that needs no memory of its own, because the displays make dozens of them in every frame.
#pragma once

#include <array>
#include <string_view>

class HudString {
  public:
    static constexpr size_t capacity = 127;  // longer texts are cut off

    HudString() = default;
    HudString(std::string_view text) { *this += text; }
    HudString(const char* text) { *this += text; }
    [[nodiscard, gnu::format(printf, 1, 2)]] static HudString Format(const char* format, ...);

    HudString& operator+=(std::string_view text);
    friend HudString operator+(HudString left, std::string_view right) { return left += right; }

    std::string_view View() const { return {characters.data(), length}; }
    operator std::string_view() const { return View(); }

  private:
    std::array<char, capacity + 1> characters{};
    size_t length = 0;
};

// The text in the user's language, or as it is when there is no translation. Nothing is copied.
[[nodiscard]] std::string_view Translated(std::string_view text);

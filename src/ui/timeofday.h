// Times of day as a 12-hour clock has them: "1:30 PM".
#pragma once

#include <string>
#include <string_view>

// From "13:30", "13" or "13:30:15.6"; any other text stays as it is. At most 11 characters.
[[nodiscard]] std::string FormatTimeOfDay(std::string_view text);
[[nodiscard]] std::string FormatMinutesOfDay(int minutes);

// Numbers in text files that must come back as they were.
#pragma once

#include <string>

// The number with as few digits as read back to the same one; infinity is "1e999".
[[nodiscard]] std::string FormatRoundTripNumber(double number);

// Letters that a web address cannot hold, written as "%41".
#pragma once

#include <optional>
#include <string>
#include <string_view>

// Encodes the characters that no address may hold, and those in `also`.
[[nodiscard]] std::string UrlEncode(std::string_view text, std::string_view also);
// Turns "%41" into "A" and "+" into a blank. None when a "%" lacks its number.
[[nodiscard]] std::optional<std::string> UrlDecode(std::string_view uri);

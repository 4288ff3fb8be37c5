// Letters that a web address cannot hold, written as "%41".
#pragma once

#include <optional>
#include <string>
#include <string_view>

// Encodes what no address may hold, and `also`.
[[nodiscard]] std::string UrlEncode(std::string_view text, std::string_view also);
// "%41" is "A" and "+" a blank. None when a "%" lacks its number.
[[nodiscard]] std::optional<std::string> UrlDecode(std::string_view uri);

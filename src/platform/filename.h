// The letters of names and texts: on disk in UTF-8, or in Latin-1 by older versions.
#pragma once

#include <string>
#include <string_view>

namespace platform {

// The name as texts of the program have it: in Latin-1, if that has all its letters.
[[nodiscard]] std::string ProgramName(std::string_view diskName);
// By which file names are compared: any letter case is the same, with accents too. Sets a text of the caller's,
// whose memory is used again.
void SetNameKey(std::string& key, std::string_view name);
// And back: a text of the program in UTF-8, as files, the terminal and the desktop have it.
[[nodiscard]] std::string Utf8Text(std::string_view text);

// What a text file holds, as texts of the program have it. What Latin-1 cannot write stays in UTF-8.
void BringToProgramLetters(std::string& text);

}  // namespace platform

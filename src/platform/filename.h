// Names and texts in UTF-8, as files on disk have them, and in Latin-1, as the program has them. Files of
// older versions are in Latin-1 too.
#pragma once

#include <string>
#include <string_view>

namespace platform {

// A name on disk in Latin-1, as the program's texts are; unchanged when Latin-1 lacks one of its letters.
[[nodiscard]] std::string ProgramName(std::string_view diskName);
// Sets `key` to the name in capitals, accented letters too: file names are equal when their keys are. The
// caller keeps the text, so that its memory is used again.
void SetNameKey(std::string& key, std::string_view name);
// A text of the program in UTF-8, for files, the terminal and the desktop.
[[nodiscard]] std::string Utf8Text(std::string_view text);

// Converts the content of a text file to Latin-1. What Latin-1 cannot write stays in UTF-8.
void BringToProgramLetters(std::string& text);

}  // namespace platform

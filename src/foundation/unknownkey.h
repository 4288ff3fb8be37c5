// Reports a key that nobody reads, such as a misspelt one, to whoever wrote the text file.
#pragma once

#include <string_view>

// One trace line for each key of a file, with the line where it was first met: files are read again and
// again, and those made for other programs may have a key of theirs on every line. The text is a whole line
// or the key alone.
void ReportUnknownKey(std::string_view fileName, int lineNumber, std::string_view text);

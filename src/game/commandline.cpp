/*
 * Keeps one text for the whole program and picks option values out of it as plain substrings.
 * ReadCommandLine only returns its choice; nothing is stored until SetCommandLineText is called.
 */
#include "game/commandline.h"

#include "foundation/smartfile.h"
#include "foundation/text.h"

namespace {
std::string commandLine;
}

const std::string& GetCommandLineText() { return commandLine; }
void SetCommandLineText(std::string_view text) { commandLine = text; }

std::string ReadCommandLine(std::string_view given) {
    constexpr size_t longestCommandLine = 1023;
    SmartFile file;
    std::string line;
    const bool replaced = file.OpenRead("commandline.txt") && file.Gets(line);
    return replaced ? CopyStringN(line, longestCommandLine) : std::string(given);
}

std::optional<std::string> FindOptionValue(std::string_view text, std::string_view option) {
    constexpr size_t longestValue = 255;
    const size_t at = text.find(option);
    if (at == std::string_view::npos) return std::nullopt;
    std::string_view value = text.substr(at + option.size());
    // When nothing but blanks follows, the search gives npos, and the minimum with the size leaves
    // an empty value.
    value.remove_prefix(std::min(value.find_first_not_of(' '), value.size()));
    const bool quoted = value.starts_with('"');
    if (quoted) value.remove_prefix(1);
    // For `-x "a b" c` this gives `a b`; without a closing quote the rest of the line is taken.
    value = value.substr(0, value.find(quoted ? '"' : ' '));
    return std::string(value.substr(0, longestValue));
}

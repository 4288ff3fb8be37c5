// The program's command line and the options in it.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// The stored command line: as given, or the first line of "commandline.txt" in the start folder.
[[nodiscard]] const std::string& GetCommandLineText();
void SetCommandLineText(std::string_view text);
// The first line of "commandline.txt", when it is there, replaces the given one.
[[nodiscard]] std::string ReadCommandLine(std::string_view given);

// An option is found anywhere in the line; its value follows directly or after blanks, in quotes or up to the
// next blank, at most 255 characters. None when the line lacks the option.
[[nodiscard]] std::optional<std::string> FindOptionValue(std::string_view text, std::string_view option);
[[nodiscard]] inline bool HasOption(std::string_view option) {
    return GetCommandLineText().find(option) != std::string::npos;
}

inline constexpr float ProgramVersion = 1.08f;
inline constexpr char programName[] = "Kelvane2Editor";

// The program from its command line to its exit code.
#pragma once

#include <string>
#include <string_view>

// Runs the program; `Components` must not exist yet.
[[nodiscard]] int RunProgram(std::string_view commandLine);

// The arguments as one line, with quotes around values that have blanks.
[[nodiscard]] std::string JoinArguments(int count, const char* const* arguments);

// Questions that must be answered before anything goes on. Main thread.
#pragma once

#include <span>
#include <string>
#include <string_view>

// One line; "" after Escape.
[[nodiscard]] std::string PromptForText(std::string_view initial, std::string_view caption, size_t maxLength);
// The index of the chosen line, which is none of the first `headerCount`; -1 after Escape.
[[nodiscard]] int RunMenu(std::span<const std::string> lines, int headerCount);

// Questions that must be answered before anything goes on. Main thread.
#pragma once

#include <string>
#include <string_view>

// One line; "" after Escape.
[[nodiscard]] std::string PromptForText(std::string_view initial, std::string_view caption, size_t maxLength);

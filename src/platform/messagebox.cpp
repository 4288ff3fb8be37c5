// Message boxes, and whether there is a person to read them.
#include <SDL.h>

#include <cstdio>
#include <cstdlib>

#include "platform/filename.h"
#include "platform/window.h"

namespace platform {

bool IsUnattended() {
    const char* value = std::getenv("KELVANE_UNATTENDED");
    return value && *value && *value != '0';
}

namespace {

// The library draws each line as it is, past the edge of the screen if it is long.
std::string BreakLongLines(std::string text) {
    constexpr size_t longest = 80;
    size_t line = 0, blank = 0;  // where the line begins, and its last blank
    for (size_t at = 0; at < text.size(); ++at) {
        if (text[at] == '\n') line = at + 1;
        if (text[at] == ' ') blank = at;
        if (at < line + longest) continue;
        const bool isInsideLetter = (text[at] & 0xC0) == 0x80;
        if (blank > line)
            text[blank] = '\n', line = blank + 1;
        else if (!isInsideLetter)  // a word longer than a line, such as a path, is cut
            text.insert(at, 1, '\n'), line = at + 1;
    }
    return text;
}

}  // namespace

void ShowMessageBox(std::string_view text, std::string_view caption) {
    const std::string message = Utf8Text(text), title = Utf8Text(caption);
    // Without a person there, or when the box cannot be shown, the text goes to the terminal.
    if (IsUnattended() ||
        SDL_ShowSimpleMessageBox(0, title.c_str(), BreakLongLines(message).c_str(), nullptr) != 0)
        std::fprintf(stderr, "%s: %s\n", title.c_str(), message.c_str());
}

}  // namespace platform

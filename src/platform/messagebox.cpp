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

void ShowMessageBox(std::string_view text, std::string_view caption) {
    const std::string message = Utf8Text(text), title = Utf8Text(caption);
    // Without a person there, or when the box cannot be shown, the text goes to the terminal.
    if (IsUnattended() || SDL_ShowSimpleMessageBox(0, title.c_str(), message.c_str(), nullptr) != 0)
        std::fprintf(stderr, "%s: %s\n", title.c_str(), message.c_str());
}

}  // namespace platform

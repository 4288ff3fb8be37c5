// The window in which a person names a file to open or to save. Main thread, and not beside `DialogWindows`.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace platform {

struct FileChoice {
    bool toSave = false;
    std::string_view description;  // of the kind of file
    std::string_view extension;    // without the dot; a name that has none gets it
    std::string_view start;        // the path that is offered
};

// None when it is cancelled, or without a display. Without a person there, the offered path is taken.
[[nodiscard]] std::optional<std::string> ChooseFile(const FileChoice& choice);

}  // namespace platform

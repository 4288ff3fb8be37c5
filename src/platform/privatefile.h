// Files that only the user who runs the program may read.
#pragma once

#include <string_view>

namespace platform {

// Makes an empty file, in place of whatever has that name. False when it cannot be made.
[[nodiscard]] bool CreatePrivateFile(std::string_view path);

}  // namespace platform

// Files that only the user who runs the program may read.
#pragma once

#include <string_view>

namespace platform {

// An empty one in place of whatever has that name. False when it cannot be made.
[[nodiscard]] bool CreatePrivateFile(std::string_view path);

}  // namespace platform

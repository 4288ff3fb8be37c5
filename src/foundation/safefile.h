// Files that must not get lost.
#pragma once

#include <functional>
#include <string_view>

class SmartFile;

enum class FileReaders { everybody, owner };  // everybody: as the system's defaults allow

// Lets `write` fill a new file, which takes the place of the old one only once it is complete. False, with
// the old file as it was, when that fails.
[[nodiscard]] bool WriteSafely(std::string_view path, const std::function<void(SmartFile&)>& write,
                               FileReaders readers = FileReaders::everybody);

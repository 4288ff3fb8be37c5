/*
 * Opens a regular file below a root directory by walking down one path element at a time, each
 * opened relative to the directory before it. Open first looks up how the path is spelt on disk,
 * then walks, and leaves either a readable handle with its size or a closed object. Read takes the
 * bytes from that handle in sequence.
 */
#include "platform/confinedfile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "platform/system.h"

namespace platform {

namespace {

std::vector<std::string> SplitPath(std::string_view path) {
    std::vector<std::string> elements;
    for (size_t start = 0; start < path.size();) {
        const size_t end = std::min(path.find('/', start), path.size());
        if (end > start) elements.emplace_back(path.substr(start, end - start));
        start = end + 1;
    }
    return elements;
}

}  // namespace

bool ConfinedFile::Open(std::string_view root, std::string_view name) {
    Close();
    if (root.empty() || name.find('\\') != name.npos || name.find('\0') != name.npos) return false;
    const size_t depth = SplitPath(name).size();
    const std::vector<std::string> onDisk = SplitPath(DiskPath(std::string(root).append("/").append(name)));
    if (onDisk.size() < depth) return false;

    constexpr int flags = O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOCTTY;  // a pipe must not hold the thread
    handle = open(DiskPath(root).c_str(), flags | O_DIRECTORY);
    // For "/a/b" the depth is 2, so just the last two elements are walked from the root. A failed
    // step leaves -1, which makes the following openat calls fail too.
    for (const std::string& element : std::span(onDisk).last(depth)) {
        const int below = element == ".." ? -1 : openat(handle, element.c_str(), flags | O_NOFOLLOW);
        Close();
        handle = below;
    }
    struct stat status;
    if (handle < 0 || fstat(handle, &status) != 0 || !S_ISREG(status.st_mode)) {
        Close();
        return false;
    }
    size = uint64_t(status.st_size);
    return true;
}

void ConfinedFile::Close() {
    if (handle >= 0) close(std::exchange(handle, -1));
    size = 0;
}

size_t ConfinedFile::Read(std::span<char> buffer) {
    return size_t(std::max<ssize_t>(read(handle, buffer.data(), buffer.size()), 0));
}

}  // namespace platform

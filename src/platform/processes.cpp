// Starting another program, and the lock by which a second instance of this one finds the first.
#include <fcntl.h>
#include <spawn.h>
#include <sys/file.h>
#include <unistd.h>

#include <filesystem>

#include "platform/system.h"

extern char** environ;

namespace platform {

namespace fs = std::filesystem;

bool StartProcess(std::string_view program, const std::vector<std::string>& arguments) {
    std::string path = DiskPath(program);
    std::vector<std::string> texts{path};
    texts.insert(texts.end(), arguments.begin(), arguments.end());
    std::vector<char*> pointers;
    for (std::string& text : texts) pointers.push_back(text.data());
    pointers.push_back(nullptr);
    pid_t child;
    return posix_spawn(&child, path.c_str(), nullptr, nullptr, pointers.data(), environ) == 0;
}

bool NamedLock::Take(std::string_view name) {
    Release();
    std::string file(name);
    for (char& c : file)
        if (c == '\\' || c == '/' || c == ' ') c = '_';
    const char* runtimeFolder = getenv("XDG_RUNTIME_DIR");
    std::error_code error;
    const std::string temporaryFolder = fs::temp_directory_path(error).string();
    for (const std::string& folder : {std::string(runtimeFolder ? runtimeFolder : ""), temporaryFolder}) {
        if (folder.empty()) continue;
        const std::string path = folder + "/" + file + std::to_string(getuid()) + ".lock";
        handle = open(path.c_str(), O_CREAT | O_RDWR | O_CLOEXEC | O_NOFOLLOW, 0600);
        if (handle < 0) continue;  // the session's folder may belong to somebody else, or be gone
        if (flock(handle, LOCK_EX | LOCK_NB) == 0) return true;
        Release();
        return false;
    }
    return true;  // where no file can be made there is no sign of another process
}
void NamedLock::Release() {
    if (handle >= 0) close(handle);
    handle = -1;
}

}  // namespace platform

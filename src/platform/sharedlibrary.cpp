// Shared libraries, as plug-ins are.
#include <dlfcn.h>

#include <filesystem>

#include "platform/system.h"

namespace platform {

namespace fs = std::filesystem;

SharedLibrary& SharedLibrary::operator=(SharedLibrary&& other) noexcept {
    std::swap(handle, other.handle);
    return *this;
}
std::string SharedLibrary::Open(std::string_view path) {
    Close();
    std::error_code error;
    // A bare name would be searched in the host's own folders.
    handle = dlopen(fs::absolute(DiskPath(path), error).c_str(), RTLD_NOW | RTLD_LOCAL);
    if (handle) return {};
    const char* const reason = dlerror();
    return reason ? reason : "unknown error";
}
void SharedLibrary::Close() {
    if (handle) dlclose(handle);
    handle = nullptr;
}
void* SharedLibrary::Find(const char* symbol) const { return handle ? dlsym(handle, symbol) : nullptr; }

}  // namespace platform

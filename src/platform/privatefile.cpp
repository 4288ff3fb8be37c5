#include "platform/privatefile.h"

#include <fcntl.h>
#include <unistd.h>

#include "platform/system.h"

bool platform::CreatePrivateFile(std::string_view path) {
    RemoveFile(path);  // whoever has the old file open could read the new content
    const int handle = open(DiskPath(path).c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0600);
    return handle >= 0 && close(handle) == 0;
}

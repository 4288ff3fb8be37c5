#include "foundation/safefile.h"

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "platform/system.h"

bool WriteSafely(std::string_view path, const std::function<void(SmartFile&)>& write) {
    const std::string temporary = std::string(StripExtension(path)) + ".TMP";
    SmartFile file;
    if (!file.OpenWrite(temporary, SmartFile::plain, true)) return false;
    write(file);
    if (file.Close()) {
        platform::MakeWritable(path);
        if (platform::RenameFile(temporary, path)) return true;
    }
    platform::RemoveFile(temporary);
    return false;
}

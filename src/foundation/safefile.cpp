#include "foundation/safefile.h"

#include "foundation/engineerror.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "platform/privatefile.h"
#include "platform/system.h"

bool WriteSafely(std::string_view path, const std::function<void(SmartFile&)>& write, FileReaders readers) {
    // An old file that cannot be read was not read by the caller either: the new one would lack what it
    // holds.
    if (platform::FileExists(path) && !ReadTextFile(path)) {
        SetEngineError(1, "%s cannot be read, and is not replaced", platform::DiskPath(path).c_str());
        TRACE(1, "%s", GetEngineError().text.c_str());
        return false;
    }
    const std::string temporary = std::string(StripExtension(path)) + ".TMP";
    if (readers == FileReaders::owner && !platform::CreatePrivateFile(temporary)) return false;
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

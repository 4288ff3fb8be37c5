#include "game/settings/mpfile.h"

#include "foundation/folderregistry.h"
#include "foundation/safefile.h"
#include "foundation/smartfile.h"
#include "platform/system.h"

namespace {
constexpr std::string_view mpFileName = "Multiplayer.ini";
}

MPFile::MPFile() { SettingsList::SetRegistering(nullptr); }

bool MPFile::Load() {
    const std::string path = MakePath(Folder::userData, mpFileName);
    SmartFile file;
    isAnothers = !file.OpenRead(path) && platform::FileExists(path);
    const std::optional<std::string> text = ReadTextFile(path);
    if (!text) return false;
    // A file with other line ends, or with zeros left by a crash, would seem to have no passwords, and would
    // soon be replaced.
    const bool isDamaged = text->find('\0') != text->npos;
    if (isDamaged || (settings.Read(file) == 0 && text->find('=') != text->npos)) return false;
    settings.CommitAll();
    return true;
}

bool MPFile::Save() {
    if (isAnothers) return true;
    MakeDirectoryTree(MakePath(Folder::userData));
    const auto write = [this](SmartFile& file) { settings.Write(file, "[MULTIPLAYER]\n", true); };
    // Only the owner may read the file: its passwords are plain text, which people can change there.
    if (!WriteSafely(MakePath(Folder::userData, mpFileName), write, FileReaders::owner)) return false;
    settings.CommitAll();
    return true;
}

#include "game/settings/mpfile.h"

#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"

namespace {
constexpr std::string_view fileName = "Multiplayer.ini";
}

MPFile::MPFile() { SettingsList::SetRegistering(nullptr); }

bool MPFile::Load() {
    SmartFile file;
    if (!file.OpenRead(MakePath(Folder::userData, fileName))) return false;
    settings.Read(file);
    settings.CommitAll();
    return true;
}

bool MPFile::Save() {
    MakeDirectoryTree(MakePath(Folder::userData));
    if (!settings.Save(MakePath(Folder::userData, fileName), "[MULTIPLAYER]\n")) return false;
    settings.CommitAll();
    return true;
}

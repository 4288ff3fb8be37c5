// The archives of a folder, such as a car's or a track's, opened and closed together.
#include "foundation/masmanager_lists.h"
#include "platform/system.h"

using namespace mas;

namespace {

int OpenScope(std::string_view folder, std::string_view top) {
    const Guard guard(managerLock);
    std::vector<ArchivePointer> archives;
    while (!folder.empty()) {
        const std::string path = ResolveFolder(folder);
        for (const platform::FolderEntry& entry : platform::ListFolder(path)) {
            if (entry.folder || !EndsWithNoCase(entry.name, ".mas")) continue;
            if (ArchivePointer archive = ReadOrReuseArchive(path + entry.name)) archives.push_back(archive);
        }
        folder = StripToFolder(folder.substr(0, folder.size() - 1));
        if (top.empty() || !StartsWithNoCase(folder, top)) break;
    }
    manager.recent = archives;
    const int number = manager.scopes.empty() ? 0 : manager.scopes.rbegin()->first + 1;
    manager.scopes[number] = {std::move(archives), std::exchange(manager.package.folders, {}),
                              std::exchange(manager.packageMode, true)};
    return number;
}

}  // namespace

void OpenFolderArchives(std::string_view folder) {
    const Guard guard(managerLock);
    const std::string path = ResolveFolder(folder);
    for (const platform::FolderEntry& entry : platform::ListFolder(path)) {
        const std::string name = path + entry.name;
        MasArchive* archive = nullptr;
        if (!entry.folder && EndsWithNoCase(name, ".mas") && !MasIsPackageOpen(name) &&
            MasOpenArchive(archive, name, true) == 0)
            manager.folderArchives.push_back({path, archive});
    }
    manager.packageMode = true;
}

void CloseFolderArchives(std::string_view folder) {
    const Guard guard(managerLock);
    const std::string path = ResolveFolder(folder);
    const std::vector<FolderArchive> all = manager.folderArchives;
    for (const FolderArchive& each : all)
        if (TextEqualNoCase(each.folder, path)) {
            std::erase_if(manager.folderArchives, [&](const auto& f) { return f.archive == each.archive; });
            MasReleaseArchive(each.archive, true);
        }
}

void ClosePackageArchives() {
    const Guard guard(managerLock);
    manager.package = {};
    manager.folderArchives.clear();
    manager.packageMode = false;
}

FolderArchives::FolderArchives(std::string_view folder, std::string_view top)
    : number(OpenScope(folder, top)) {}

// Scopes of two threads may end in any order. One that ends before a newer one hands it the search folders
// and the mode that it has saved, and the newest restores them.
FolderArchives::~FolderArchives() {
    const Guard guard(managerLock);
    const auto scope = manager.scopes.find(number);
    if (scope == manager.scopes.end()) return;  // ResetMasManager has ended every scope
    const auto newer = std::next(scope);
    const bool isNewest = newer == manager.scopes.end();
    (isNewest ? manager.packageMode : newer->second.packageMode) = scope->second.packageMode;
    (isNewest ? manager.package.folders : newer->second.packageFolders) =
        std::move(scope->second.packageFolders);
    manager.scopes.erase(scope);
}

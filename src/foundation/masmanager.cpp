// The archives that are open, the folders that are searched, and what lies in them.
#include <ranges>

#include "foundation/folderregistry.h"
#include "foundation/masmanager_lists.h"
#include "platform/filename.h"
#include "platform/system.h"

using namespace mas;

namespace mas {

std::recursive_mutex managerLock;
Manager manager;

std::string WithBackslash(std::string_view folder) {
    std::string path(folder);
    if (!path.empty() && path.back() != '\\') path += '\\';
    return path;
}

std::string ResolveFolder(std::string_view folder) {
    const std::string path = WithBackslash(folder), &root = FolderRegistry::Get().GetUserDataRoot();
    const bool complete = path.starts_with('\\') || path.find(':') == 1 || StartsWithNoCase(path, root);
    return !complete && platform::FolderExists(root + path) ? root + path : path;
}

std::vector<const std::vector<ArchivePointer>*> GetArchivesInOrder() {
    std::vector<const std::vector<ArchivePointer>*> all;
    for (const Lists* list : manager.InOrder()) {
        if (list == &manager.package)
            for (const auto& [number, scope] : std::views::reverse(manager.scopes))
                all.push_back(&scope.archives);
        all.push_back(&list->archives);
    }
    return all;
}

ArchivedFile FindArchivedFile(std::string_view name) {
    std::string key;
    platform::SetNameKey(key, GetPathFileName(name));
    for (const auto* archives : GetArchivesInOrder())
        for (const ArchivePointer& archive : *archives)
            if (const MasArchive::Entry* entry = archive->Find(key)) return {archive, entry};
    return {};
}

}  // namespace mas

namespace {

std::string FindArchivePath(std::string_view path) {
    const std::string name(path);
    if (platform::FileExists(name)) return name;
    if (!manager.baseFolder.empty() && platform::FileExists(manager.baseFolder + name))
        return manager.baseFolder + name;
    for (const Lists* list : manager.InOrder())
        for (const SearchFolder& folder : list->folders)
            if (platform::FileExists(folder.path + name)) return folder.path + name;
    return {};
}

auto FindFolder(std::vector<SearchFolder>& folders, std::string_view path) {
    return std::find_if(folders.begin(), folders.end(),
                        [&](const SearchFolder& f) { return TextEqualNoCase(f.path, path); });
}

ArchivePointer ReadArchive(const std::string& path) {
    std::string reason;
    ArchivePointer archive = MasArchive::Open(path, reason);
    if (!archive) Report("Could not open MAS file %s: %s", path.c_str(), reason.c_str());
    return archive;
}

MasArchive* FindArchive(const std::vector<ArchivePointer>& archives, std::string_view path) {
    for (const ArchivePointer& archive : archives)
        if (TextEqualNoCase(archive->Path(), path)) return archive.get();
    return nullptr;
}

void CloseArchive(std::vector<ArchivePointer>& archives, std::vector<ArchivePointer>::iterator archive) {
    std::erase_if(manager.folderArchives, [&](const auto& f) { return f.archive == archive->get(); });
    std::erase(manager.sceneArchives, archive->get());
    archives.erase(archive);
}

void ListFolders(const std::string& folder, int depth, std::vector<std::string>& list) {
    if (depth != 0)
        for (const platform::FolderEntry& entry : platform::ListFolder(folder))
            if (entry.folder && !entry.hidden) ListFolders(folder + entry.name + "\\", depth - 1, list);
    list.push_back(folder);
}

}  // namespace

ArchivePointer mas::ReadOrReuseArchive(const std::string& path) {
    for (const ArchivePointer& archive : manager.recent)
        if (archive->Path() == path && archive->IsCurrent()) return archive;
    return ReadArchive(path);
}

// --- archives -------------------------------------------------------------------------------------

int MasOpenArchive(MasArchive*& out, std::string_view path, bool package) {
    const Guard guard(managerLock);
    out = nullptr;
    const std::string found = FindArchivePath(path);
    if (found.empty()) {
        Report("Could not locate MAS file %s", std::string(path).c_str());
        return -1;
    }
    std::vector<ArchivePointer>& archives = manager.Get(package).archives;
    if ((out = FindArchive(archives, found))) {
        ++out->references;
        return 0;
    }
    ArchivePointer archive = ReadArchive(found);
    if (!archive) return -1;
    out = archive.get();
    archives.push_back(std::move(archive));
    return 0;
}

void MasReleaseArchive(MasArchive* archive, bool package) {
    const Guard guard(managerLock);
    std::vector<ArchivePointer>& archives = manager.Get(package).archives;
    const auto found = std::find_if(archives.begin(), archives.end(),
                                    [&](const ArchivePointer& a) { return a.get() == archive; });
    if (found != archives.end() && --(*found)->references == 0) CloseArchive(archives, found);
}

int MasCloseArchiveByName(std::string_view fileName, bool package) {
    const Guard guard(managerLock);
    std::vector<ArchivePointer>& archives = manager.Get(package).archives;
    const auto found = std::find_if(archives.begin(), archives.end(), [&](const ArchivePointer& a) {
        return TextEqualNoCase(GetPathFileName(a->Path()), GetPathFileName(fileName));
    });
    if (found == archives.end()) {
        Report("Unable to delete MAS file %s : file not found", std::string(fileName).c_str());
        return -1;
    }
    CloseArchive(archives, found);
    return 0;
}

bool MasIsPackageOpen(std::string_view path) {
    const Guard guard(managerLock);
    return FindArchive(manager.package.archives, path) != nullptr;
}

std::string_view MasGetArchiveEntry(const MasArchive& archive, int n) {
    const auto& entries = archive.Entries();
    return n >= 0 && size_t(n) < entries.size() ? std::string_view(entries[size_t(n)].name)
                                                : std::string_view();
}

std::string MasFindArchiveFor(std::string_view name) {
    const Guard guard(managerLock);
    const ArchivedFile found = FindArchivedFile(name);
    return found.archive ? found.archive->Path() : std::string();
}

// --- search folders -------------------------------------------------------------------------------

int MasAddSearchPath(std::string_view folder, bool package) {
    const Guard guard(managerLock);
    const std::string given(folder);
    if (given.empty()) {
        SetEngineError(-1, "Invalid search path %s specified", given.c_str());
        return -1;
    }
    std::string path = WithBackslash(folder);
    if (!platform::FolderExists(path)) path = FolderRegistry::Get().GetUserDataRoot() + path;
    if (!platform::FolderExists(path)) {
        const bool isFile = platform::FileExists(given) ||
                            platform::FileExists(FolderRegistry::Get().GetUserDataRoot() + given);
        const char* const problem = isFile ? "is not a directory" : "does not exist";
        SetEngineError(-1, "Search path %s %s", given.c_str(), problem);
        return -1;
    }
    std::vector<SearchFolder>& folders = manager.Get(package).folders;
    const auto found = FindFolder(folders, path);
    if (found == folders.end()) {
        folders.push_back({path});
        return 0;
    }
    ++found->references;
    SetEngineError(-3, "Search path %s already exists", given.c_str());
    return -3;
}

int MasRemoveSearchPath(std::string_view folder, bool package) {
    const Guard guard(managerLock);
    std::vector<SearchFolder>& folders = manager.Get(package).folders;
    const std::string path = WithBackslash(folder);
    auto found = FindFolder(folders, path);
    if (found == folders.end()) found = FindFolder(folders, FolderRegistry::Get().GetUserDataRoot() + path);
    if (found == folders.end()) {
        SetEngineError(-1, "Search path %s not found", path.c_str());
        return -1;
    }
    if (--found->references == 0) folders.erase(found);
    return 0;
}

std::vector<std::string> MasGetSearchPaths(bool package) {
    const Guard guard(managerLock);
    std::vector<std::string> paths;
    for (const SearchFolder& folder : manager.Get(package).folders) paths.push_back(folder.path);
    return paths;
}

void MasSetBaseFolder(std::string_view folder) {
    const Guard guard(managerLock);
    manager.baseFolder = WithBackslash(folder);
}

bool MasIsPackageMode() {
    const Guard guard(managerLock);
    return manager.packageMode;
}
void MasSelectPackageMode(bool on) {
    const Guard guard(managerLock);
    manager.packageMode = on;
}
bool MasAreDiskFilesOn() {
    const Guard guard(managerLock);
    return manager.diskFiles;
}
void MasSetDiskFiles(bool on) {
    const Guard guard(managerLock);
    manager.diskFiles = on;
}

// --- finding files --------------------------------------------------------------------------------

std::vector<FoundFile> MasFindArchivedFiles(std::string_view pattern) {
    const Guard guard(managerLock);
    std::vector<FoundFile> found;
    const std::string_view namePattern = GetPathFileName(pattern);
    for (const auto* archives : GetArchivesInOrder())
        for (const ArchivePointer& archive : *archives)
            for (const MasArchive::Entry& entry : archive->Entries())
                if (MatchesPattern(entry.name, namePattern))
                    found.push_back({entry.name, std::string(StripToFolder(archive->Path()))});
    return found;
}

std::vector<FoundFile> MasFindFilesWithDisk(std::string_view pattern) {
    const Guard guard(managerLock);
    std::vector<FoundFile> found = MasFindArchivedFiles(pattern);
    std::vector<std::string> folders;
    if (const std::string_view folder = StripToFolder(pattern); !folder.empty())
        folders.emplace_back(folder);
    else
        for (const Lists* list : manager.InOrder())
            for (const SearchFolder& search : list->folders) folders.push_back(search.path);
    for (const std::string& folder : folders)
        for (const platform::FolderEntry& entry : platform::ListFolder(folder))
            if (!entry.folder && MatchesPattern(entry.name, GetPathFileName(pattern)))
                found.push_back({entry.name, folder});
    return found;
}

std::vector<FoundFile> MasFindFiles(std::string_view pattern) {
    return MasAreDiskFilesOn() ? MasFindFilesWithDisk(pattern) : MasFindArchivedFiles(pattern);
}

std::vector<std::string> MasListFolders(std::string_view folder, int depth) {
    std::vector<std::string> list;
    if (platform::FolderExists(folder)) ListFolders(WithBackslash(folder), depth, list);
    return list;
}

void ResetMasManager() {
    const Guard guard(managerLock);
    manager = Manager();
}

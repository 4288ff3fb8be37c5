#include "foundation/masmanager.h"

#include <mutex>
#include <ranges>

#include "foundation/configline.h"
#include "foundation/engineerror.h"
#include "foundation/folderregistry.h"
#include "foundation/masarchive.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "platform/folderindex.h"
#include "platform/system.h"

namespace {

using ArchivePointer = std::shared_ptr<MasArchive>;

struct SearchFolder {
    std::string path;  // with a trailing back-slash
    int references = 1;
};

struct Lists {
    std::vector<ArchivePointer> archives;
    std::vector<SearchFolder> folders;
};

struct FolderArchive {
    std::string folder;
    MasArchive* archive;
};

// What one FolderArchives keeps open.
struct ArchiveScope {
    std::vector<ArchivePointer> archives;
    // The folders to go back to when the scope ends.
    std::vector<SearchFolder> packageFolders;
    bool packageMode;
};

struct Manager {
    Lists lists[2];                      // ordinary, package
    std::map<int, ArchiveScope> scopes;  // the newest last; they are searched before the package list
    std::vector<ArchivePointer> recent;  // the newest scope's, also when it has ended
    std::unordered_map<std::string, MasFile> kept;
    std::string baseFolder;
    bool packageMode = false;
    bool diskFiles = true;
    platform::FolderIndex looseFiles;

    std::vector<FolderArchive> folderArchives;  // what OpenFolderArchives opened
    std::vector<std::string> scenePaths;        // what MountSceneSearchPaths added
    std::vector<MasArchive*> sceneArchives;

    // The lists in the order in which they are searched.
    std::array<Lists*, 2> InOrder() { return {&lists[packageMode], &lists[!packageMode]}; }
};

std::recursive_mutex managerLock;
Manager manager;

using Guard = std::lock_guard<std::recursive_mutex>;

std::string WithBackslash(std::string_view folder) {
    std::string path(folder);
    if (!path.empty() && path.back() != '\\') path += '\\';
    return path;
}

template <class... Arguments>
void Report(const char* format, Arguments... arguments) {
    const std::string text = FormatText(format, arguments...);
    SetEngineError(-1, "%s", text.c_str());
    TRACE(1, "%s", text.c_str());
}

// The disk path of a loose file: the name as given, then below the search folders. Empty when none has it.
std::string FindLooseFile(std::string_view name) {
    std::string found = manager.looseFiles.FindFile({}, name);
    for (const Lists* list : manager.InOrder())
        for (const SearchFolder& folder : list->folders)
            if (found.empty()) found = manager.looseFiles.FindFile(folder.path, name);
    return found;
}

std::unique_ptr<MasFile> ReadLooseFile(const std::string& diskPath) {
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(diskPath.c_str(), "rb"),
                                                               std::fclose);
    const std::string path = platform::ProgramPath(diskPath);
    const int64_t size = platform::FileSize(path);
    if (!file || size < 0) return nullptr;
    std::vector<uint8_t> bytes(static_cast<size_t>(size));
    bytes.resize(std::fread(bytes.data(), 1, bytes.size(), file.get()));
    if (std::ferror(file.get())) return nullptr;
    const platform::FileTimes times = platform::GetFileTimes(path);
    return std::make_unique<MasFile>(MasFile{std::make_shared<const std::vector<uint8_t>>(std::move(bytes)),
                                             0, times.access, times.modification, times.creation});
}

// Relative folders lie below the user-data root, which may be a relative one itself.
std::string ResolveFolder(std::string_view folder) {
    const std::string path = WithBackslash(folder), &root = FolderRegistry::Get().GetUserDataRoot();
    const bool complete = path.starts_with('\\') || path.find(':') == 1 || StartsWithNoCase(path, root);
    return !complete && platform::FolderExists(root + path) ? root + path : path;
}

struct ArchivedFile {
    ArchivePointer archive;
    const MasArchive::Entry* entry = nullptr;
};

// The open archives in the order in which they are searched.
std::vector<const std::vector<ArchivePointer>*> GetArchivesInOrder() {
    std::vector<const std::vector<ArchivePointer>*> all;
    for (const Lists* list : manager.InOrder()) {
        if (list == &manager.lists[true])
            for (const auto& [number, scope] : std::views::reverse(manager.scopes))
                all.push_back(&scope.archives);
        all.push_back(&list->archives);
    }
    return all;
}

ArchivedFile FindArchivedFile(std::string_view name) {
    const std::string key = UpperCase(GetPathFileName(name));
    for (const auto* archives : GetArchivesInOrder())
        for (const ArchivePointer& archive : *archives)
            if (const MasArchive::Entry* entry = archive->Find(key)) return {archive, entry};
    return {};
}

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

// A session's cars lie in few archives, and each is asked for them many times.
ArchivePointer ReadOrReuseArchive(const std::string& path) {
    for (const ArchivePointer& archive : manager.recent)
        if (archive->Path() == path && archive->IsCurrent()) return archive;
    return ReadArchive(path);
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

}  // namespace

// --- files ----------------------------------------------------------------------------------------

std::unique_ptr<MasFile> MasOpenFile(std::string_view name, MasOpenOptions options) {
    if (name.empty()) return nullptr;
    std::string loosePath;
    ArchivedFile archived;
    {
        const Guard guard(managerLock);
        if (!manager.kept.empty()) {
            const auto kept = manager.kept.find(UpperCase(name));
            if (kept != manager.kept.end()) return std::make_unique<MasFile>(kept->second);
        }
        if (manager.diskFiles || options.allowLoose) loosePath = FindLooseFile(name);
        if (loosePath.empty()) archived = FindArchivedFile(name);
    }
    // Reading takes its time: others may go on meanwhile.
    std::unique_ptr<MasFile> file;
    if (!loosePath.empty()) {
        file = ReadLooseFile(loosePath);
    } else if (archived.entry) {
        if (auto bytes = archived.archive->Extract(*archived.entry))
            file = std::make_unique<MasFile>(MasFile{std::move(bytes)});
        else
            Report("%s in MAS file %s is damaged", archived.entry->name.c_str(),
                   archived.archive->Path().c_str());
    }
    if (file && options.keep) {
        const Guard guard(managerLock);
        manager.kept.emplace(UpperCase(name), *file);
    }
    return file;
}

void MasForgetFile(std::string_view name) {
    const Guard guard(managerLock);
    manager.kept.erase(UpperCase(name));
}

bool MasHasFile(std::string_view name) {
    const Guard guard(managerLock);
    return !name.empty() &&
           (manager.kept.contains(UpperCase(name)) || (manager.diskFiles && !FindLooseFile(name).empty()) ||
            FindArchivedFile(name).entry);
}

bool MasGets(MasFile& file, std::string& line) {
    const char* const start = reinterpret_cast<const char*>(file.Data()) + file.position;
    const char* const end = reinterpret_cast<const char*>(file.Data()) + file.Size();
    line.clear();
    if (start >= end) return false;
    const char* at = start;
    while (at != end && *at != '\n' && *at != '\r' && *at != 0) ++at;
    line.assign(start, at);
    if (at != end) {
        const char first = *at++;
        if (first != 0 && at != end && (*at == '\n' || *at == '\r') && *at != first) ++at;
    }
    file.position += at - start;
    return true;
}

int64_t MasRead(void* buffer, MasFile& file, int64_t count) {
    count = std::clamp<int64_t>(count, 0, file.Size() - file.position);
    if (count > 0) std::memcpy(buffer, file.Data() + file.position, size_t(count));
    file.position += count;
    return count;
}

void MasSeek(MasFile& file, int64_t offset, MasSeekOrigin origin) {
    const int64_t from = origin == MasSeekOrigin::start     ? 0
                         : origin == MasSeekOrigin::current ? file.position
                                                            : file.Size();
    file.position = std::clamp<int64_t>(offset, -from, file.Size() - from) + from;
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
    std::vector<ArchivePointer>& archives = manager.lists[package].archives;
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
    std::vector<ArchivePointer>& archives = manager.lists[package].archives;
    const auto found = std::find_if(archives.begin(), archives.end(),
                                    [&](const ArchivePointer& a) { return a.get() == archive; });
    if (found != archives.end() && --(*found)->references == 0) CloseArchive(archives, found);
}

int MasCloseArchiveByName(std::string_view fileName, bool package) {
    const Guard guard(managerLock);
    std::vector<ArchivePointer>& archives = manager.lists[package].archives;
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
    return FindArchive(manager.lists[true].archives, path) != nullptr;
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
    std::vector<SearchFolder>& folders = manager.lists[package].folders;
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
    std::vector<SearchFolder>& folders = manager.lists[package].folders;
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
    for (const SearchFolder& folder : manager.lists[package].folders) paths.push_back(folder.path);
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

namespace {
void ListFolders(const std::string& folder, int depth, std::vector<std::string>& list) {
    if (depth != 0)
        for (const platform::FolderEntry& entry : platform::ListFolder(folder))
            if (entry.folder && !entry.hidden) ListFolders(folder + entry.name + "\\", depth - 1, list);
    list.push_back(folder);
}
}  // namespace

std::vector<std::string> MasListFolders(std::string_view folder, int depth) {
    std::vector<std::string> list;
    if (platform::FolderExists(folder)) ListFolders(WithBackslash(folder), depth, list);
    return list;
}

// --- archives of folders and scenes ---------------------------------------------------------------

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
    manager.lists[true] = {};
    manager.folderArchives.clear();
    manager.packageMode = false;
}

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
    manager.scopes[number] = {std::move(archives), std::exchange(manager.lists[true].folders, {}),
                              std::exchange(manager.packageMode, true)};
    return number;
}

}  // namespace

FolderArchives::FolderArchives(std::string_view folder, std::string_view top)
    : number(OpenScope(folder, top)) {}

// Scopes of two threads may end in any order: all is as before when the newest ends.
FolderArchives::~FolderArchives() {
    const Guard guard(managerLock);
    const auto scope = manager.scopes.find(number);
    if (scope == manager.scopes.end()) return;  // all was reset
    const auto newer = std::next(scope);
    const bool isNewest = newer == manager.scopes.end();
    (isNewest ? manager.packageMode : newer->second.packageMode) = scope->second.packageMode;
    (isNewest ? manager.lists[true].folders : newer->second.packageFolders) =
        std::move(scope->second.packageFolders);
    manager.scopes.erase(scope);
}

void MountSceneSearchPaths(std::string_view sceneFile, std::string_view baseFolder) {
    const Guard guard(managerLock);
    const auto file = MasOpenFile(sceneFile, {.allowLoose = true});
    if (!file) {
        Report("Could not open scene file %s for its search paths", std::string(sceneFile).c_str());
        return;
    }
    const std::string base = WithBackslash(baseFolder);
    std::string text, value;
    for (ConfigLine line; MasGets(*file, text);) {
        line.Normalize(text);
        MasArchive* archive = nullptr;
        if (line.ReadQuoted("SearchPath", value)) {
            const std::string path = base + value;
            if (MasAddSearchPath(path) != -1) manager.scenePaths.push_back(path);
        } else if (line.ReadQuoted("MASFile", value) && MasOpenArchive(archive, value) == 0) {
            manager.sceneArchives.push_back(archive);
        }
    }
}

void UnmountSceneSearchPaths() {
    const Guard guard(managerLock);
    std::vector<MasArchive*> archives;
    archives.swap(manager.sceneArchives);
    for (MasArchive* archive : archives) MasReleaseArchive(archive);
    for (const std::string& path : manager.scenePaths) MasRemoveSearchPath(path);
    manager.scenePaths.clear();
}

void ResetMasManager() {
    const Guard guard(managerLock);
    manager = Manager();
}

// --- scrambling -----------------------------------------------------------------------------------

namespace {

constexpr uint32_t scrambleMask = 0x5AC3963C;

constexpr uint8_t PositionValue(int i) { return uint8_t(37 * i + 11); }

void TransformBlock(const uint8_t* source, uint8_t* destination, int mode, int sign) {
    if (!source || !destination) return;
    for (int i = 0; i < 16; ++i) {
        const uint8_t value = PositionValue(i);
        switch (mode) {
            case 0:
                destination[i] = uint8_t(source[i] + sign * value);
                break;
            case 1:
                destination[i] = uint8_t(source[i] ^ value ^ (scrambleMask >> (i % 4 * 8)));
                break;
            default:
                destination[i] = uint8_t(source[i] ^ value);
        }
    }
}

}  // namespace

void ScrambleBlock16(const uint8_t* source, uint8_t* destination, int mode) {
    TransformBlock(source, destination, mode, 1);
}
void UnscrambleBlock16(const uint8_t* source, uint8_t* destination, int mode) {
    TransformBlock(source, destination, mode, -1);
}

// The open archives and search folders, shared by the files that search them and those that fill them.
#pragma once

#include <mutex>

#include "foundation/engineerror.h"
#include "foundation/masarchive.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "platform/folderindex.h"

namespace mas {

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
    // The package search folders and the mode from before the scope, which come back when it ends.
    std::vector<SearchFolder> packageFolders;
    bool packageMode;
};

struct Manager {
    Lists ordinary, package;
    std::map<int, ArchiveScope> scopes;  // the newest last; they are searched before the package list
    std::vector<ArchivePointer> recent;  // the newest scope's archives, kept for the next scope when it ends
    std::unordered_map<std::string, MasFile> kept;
    std::string baseFolder;
    bool packageMode = false;
    bool diskFiles = true;
    platform::FolderIndex looseFiles;

    std::vector<FolderArchive> folderArchives;  // what OpenFolderArchives opened
    std::vector<std::string> scenePaths;        // what MountSceneSearchPaths added
    std::vector<MasArchive*> sceneArchives;

    // The lists in the order in which they are searched.
    std::array<Lists*, 2> InOrder() {
        return packageMode ? std::array{&package, &ordinary} : std::array{&ordinary, &package};
    }
    Lists& Get(bool ofPackages) { return ofPackages ? package : ordinary; }
};

extern std::recursive_mutex managerLock;
extern Manager manager;

using Guard = std::lock_guard<std::recursive_mutex>;

std::string WithBackslash(std::string_view folder);
// Relative folders lie below the user-data root, which may be a relative one itself.
std::string ResolveFolder(std::string_view folder);

template <class... Arguments>
void Report(const char* format, Arguments... arguments) {
    const std::string text = FormatText(format, arguments...);
    SetEngineError(-1, "%s", text.c_str());
    TRACE(1, "%s", text.c_str());
}

struct ArchivedFile {
    ArchivePointer archive;
    const MasArchive::Entry* entry = nullptr;
};
ArchivedFile FindArchivedFile(std::string_view name);

// The open archives in the order in which they are searched.
std::vector<const std::vector<ArchivePointer>*> GetArchivesInOrder();

// The archive as the newest scope has it, when its file is unchanged, else read anew. A session's cars lie in
// few archives, and each archive is asked for many times.
ArchivePointer ReadOrReuseArchive(const std::string& path);

}  // namespace mas

#include "world/sky/mountedfiles.h"

#include "foundation/masmanager.h"

MountedFiles::~MountedFiles() {
    for (const std::string& folder : folders) MasRemoveSearchPath(folder);
    for (MasArchive* archive : archives) MasReleaseArchive(archive);
}

void MountedFiles::AddFolder(std::string_view folder) {
    if (!folder.empty() && MasAddSearchPath(folder) != -1) folders.emplace_back(folder);
}

void MountedFiles::AddArchives(std::string_view pattern) {
    for (const FoundFile& file : MasFindFilesWithDisk(pattern))
        if (MasArchive* archive = nullptr; MasOpenArchive(archive, file.folder + file.name) == 0)
            archives.push_back(archive);
}

// Folders and archives in which files are looked for while a crew is loaded.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/masmanager.h"
#include "platform/system.h"

class CrewFiles {
  public:
    CrewFiles() = default;
    CrewFiles(const CrewFiles&) = delete;
    CrewFiles& operator=(const CrewFiles&) = delete;
    ~CrewFiles() {
        for (MasArchive* archive : archives) MasReleaseArchive(archive);
        for (const std::string& folder : folders) MasRemoveSearchPath(folder);
    }

    // `AddFolder` and `AddArchive` leave out what does not exist.
    void AddFolder(std::string_view folder) {
        if (folder.ends_with('\\')) folder.remove_suffix(1);
        if (MasAddSearchPath(folder) != -1) folders.emplace_back(folder);
    }
    void AddArchive(const std::string& path) {
        const auto isIn = [&](const std::string& folder) {
            return platform::FileExists(folder + "\\" + path);
        };
        if (!platform::FileExists(path) && std::ranges::none_of(MasGetSearchPaths(), isIn)) return;
        if (MasArchive* archive = nullptr; MasOpenArchive(archive, path) == 0) archives.push_back(archive);
    }

  private:
    std::vector<std::string> folders;
    std::vector<MasArchive*> archives;
};

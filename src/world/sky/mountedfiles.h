// Search folders and archives that are in the file system for as long as this lives.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class MasArchive;

class MountedFiles {
  public:
    MountedFiles() = default;
    ~MountedFiles();
    MountedFiles(const MountedFiles&) = delete;
    MountedFiles& operator=(const MountedFiles&) = delete;

    void AddFolder(std::string_view folder);     // nothing for an empty name
    void AddArchives(std::string_view pattern);  // adds those that exist

  private:
    std::vector<std::string> folders;
    std::vector<MasArchive*> archives;
};

// A file that this process may not read while this lives. Root may read everything, so a process of root
// meanwhile acts as another user, who may write to the file's folder.
#pragma once

#include <unistd.h>

#include <filesystem>

#include "platform/system.h"

class UnreadableFile {
  public:
    explicit UnreadableFile(std::string_view path) : file(platform::DiskPath(path)) {
        using std::filesystem::perms;
        std::filesystem::permissions(file, perms::none);
        for (auto folder = std::filesystem::absolute(file).parent_path();
             isRoot && folder.has_relative_path(); folder = folder.parent_path())
            if (folder != std::filesystem::temp_directory_path()) permissions(folder, perms::all);
        if (isRoot) (void)seteuid(nobody);
    }
    ~UnreadableFile() {
        if (isRoot) (void)seteuid(0);
        std::filesystem::permissions(file, std::filesystem::perms::owner_all);
    }
    UnreadableFile(const UnreadableFile&) = delete;
    UnreadableFile& operator=(const UnreadableFile&) = delete;

  private:
    static constexpr uid_t nobody = 65534;
    const bool isRoot = geteuid() == 0;
    const std::filesystem::path file;
};

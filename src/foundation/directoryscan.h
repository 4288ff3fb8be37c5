// Sorted results of folder scans over loose files and opened archives.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class DirectoryScan {
  public:
    struct Options {
        bool recursive = false;
        bool relativeNames = false;  // paths relative to the folder
        bool append = false;         // keep what an earlier scan found
        bool archives = true;        // archive entries count as files beside their archive
        bool folders = false;        // list subfolders instead of files
    };
    enum Order { byFileName = 0, byName = 2 };

    // `pattern` has "*" and "?"; `folder` is a full path.
    void Scan(std::string_view pattern, std::string_view folder, const Options& options);
    void Scan(std::string_view pattern, std::string_view folder) { Scan(pattern, folder, Options()); }
    void Sort(Order order = byFileName);
    void Clear() { paths.clear(); }
    int Count() const { return int(paths.size()); }
    const std::string& GetPath(int i) const { return paths[size_t(i)]; }
    std::string_view GetName(int i) const;  // without folders
    auto begin() const { return paths.begin(); }
    auto end() const { return paths.end(); }

  private:
    std::vector<std::string> paths;
};

// Scans the folder, then its core counterpart, if it has one (`FolderRegistry::GetCoreCounterpart`).
void ScanWithCoreFolder(std::string_view folder, std::string_view pattern, DirectoryScan& scan);

// Finds files by name whatever their letter case without listing the folder each time: what a folder held
// is remembered until the folder changes.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>

namespace platform {

class FolderIndex {
  public:
    // The path on disk of the folder's file; empty when there is none. `folder` is a program path, empty or
    // with a trailing back-slash; the name may lead through subfolders.
    std::string FindFile(std::string_view folder, std::string_view name);

  private:
    struct Stamp {
        int64_t seconds = 0, nanoseconds = -1;
        uint64_t device = 0, node = 0;
        bool operator==(const Stamp&) const = default;
    };
    struct Listing {
        std::string diskPath;  // with a trailing slash; for a missing folder, the nearest one above it
        Stamp stamp;
        bool present = false;
        bool settled = false;  // made long enough after the last change to have seen all of it
        std::unordered_map<std::string, std::string> names;  // names on disk, by `SetNameKey`
    };
    static Stamp ReadStamp(const std::string& diskPath);
    static Listing MakeListing(const std::string& folder);

    std::unordered_map<std::string, Listing> listings;
    std::string wantedFolder, wantedName;  // of the current search: their memory is used again
};

}  // namespace platform

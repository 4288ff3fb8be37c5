#include "platform/folderindex.h"

#include <dirent.h>
#include <sys/stat.h>

#include <cmath>
#include <ctime>

#include "platform/filename.h"
#include "platform/system.h"

namespace platform {

FolderIndex::Stamp FolderIndex::ReadStamp(const std::string& diskPath) {
    struct stat status;
    if (stat(diskPath.empty() ? "." : diskPath.c_str(), &status) != 0 || !S_ISDIR(status.st_mode)) return {};
    return {status.st_mtim.tv_sec, status.st_mtim.tv_nsec, status.st_dev, status.st_ino};
}

FolderIndex::Listing FolderIndex::MakeListing(const std::string& folder) {
    constexpr double stampGrain = 0.05;  // s, more than the steps in which file systems count time

    Listing listing;
    listing.diskPath = DiskPath(folder);
    listing.stamp = ReadStamp(listing.diskPath);
    listing.present = listing.stamp != Stamp();
    while (listing.stamp == Stamp() && !listing.diskPath.empty()) {
        const size_t slash = listing.diskPath.find_last_of('/', listing.diskPath.size() - 2);
        listing.diskPath.resize(slash == std::string::npos ? 0 : slash + 1);
        listing.stamp = ReadStamp(listing.diskPath);
    }
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    const double age =
        double(now.tv_sec - listing.stamp.seconds) + double(now.tv_nsec - listing.stamp.nanoseconds) * 1e-9;
    listing.settled = std::abs(age) > stampGrain;  // mods from other time zones may be dated ahead
    if (!listing.present) return listing;

    DIR* const directory = opendir(listing.diskPath.empty() ? "." : listing.diskPath.c_str());
    if (!directory) return listing;
    std::string key;
    while (const dirent* entry = readdir(directory)) {
        if (entry->d_type == DT_DIR) continue;
        SetNameKey(key, entry->d_name);
        std::string& name = listing.names[key];
        if (name.empty() || entry->d_name < name) name = entry->d_name;
    }
    closedir(directory);
    return listing;
}

std::string FolderIndex::FindFile(std::string_view folder, std::string_view name) {
    const size_t nameStart = name.rfind('\\') + 1;
    wantedFolder = folder;
    wantedFolder += name.substr(0, nameStart);
    SetNameKey(wantedName, name.substr(nameStart));
    Listing& listing = listings[wantedFolder];
    if (!listing.settled || ReadStamp(listing.diskPath) != listing.stamp) listing = MakeListing(wantedFolder);
    if (!listing.present) return {};
    const auto found = listing.names.find(wantedName);
    return found == listing.names.end() ? std::string() : listing.diskPath + found->second;
}

}  // namespace platform

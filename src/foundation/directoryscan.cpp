#include "foundation/directoryscan.h"

#include <set>

#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "platform/system.h"

namespace {

// What one scan looks for and where it puts it.
struct Search {
    std::string_view pattern;
    const DirectoryScan::Options& options;
    size_t skippedPrefix;  // characters of the folder, for relative names
    std::vector<std::string>& paths;

    void Add(std::string_view path) { paths.emplace_back(path.substr(skippedPrefix)); }

    void ScanFolder(const std::string& folder) {
        for (const platform::FolderEntry& entry : platform::ListFolder(folder)) {
            if (entry.folder == options.folders && MatchesPattern(entry.name, pattern))
                Add(folder + entry.name);
            if (entry.folder && options.recursive) ScanFolder(folder + entry.name + "\\");
        }
    }

    void ScanArchives(const std::string& folder) {
        std::set<std::string, LessNoCase> listed(paths.begin(), paths.end());
        for (const FoundFile& file : MasFindArchivedFiles(pattern)) {
            const bool inside = options.recursive ? StartsWithNoCase(file.folder, folder)
                                                  : TextEqualNoCase(file.folder, folder);
            const std::string path = file.folder + file.name;
            if (inside && listed.insert(path.substr(skippedPrefix)).second) Add(path);
        }
    }
};

}  // namespace

void DirectoryScan::Scan(std::string_view pattern, std::string_view folder, const Options& options) {
    if (!options.append) Clear();
    std::string path(folder);
    if (!path.empty() && path.back() != '\\') path += '\\';
    Search search{pattern, options, options.relativeNames ? path.size() : 0, paths};
    search.ScanFolder(path);
    if (options.archives && !options.folders) search.ScanArchives(path);
    Sort();
}

void DirectoryScan::Sort(Order order) {
    std::stable_sort(paths.begin(), paths.end(), [order](const std::string& a, const std::string& b) {
        const std::string_view nameA = GetPathFileName(a), nameB = GetPathFileName(b);
        return order == byName ? CompareNoCase(nameA, nameB) < 0 : nameA < nameB;
    });
}

std::string_view DirectoryScan::GetName(int i) const { return GetPathFileName(GetPath(i)); }

void ScanWithCoreFolder(std::string_view folder, std::string_view pattern, DirectoryScan& scan) {
    scan.Scan(pattern, folder);
    const std::string core = FolderRegistry::Get().GetCoreCounterpart(folder);
    if (core.empty()) return;
    DirectoryScan::Options append;
    append.append = true;
    scan.Scan(pattern, core, append);
}

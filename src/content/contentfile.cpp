/*
 * Turns the short name of a content file into a full one by trying candidates in order with
 * `MasOpenFile` and returning the first that opens. `FindContentFileQuietly` does the whole
 * search; `FindContentFile` only adds the trace line. Both go through `CompleteName`, so the trace
 * shows the name with its extension. An empty name gives an empty result, and no trace either.
 */
#include "content/contentfile.h"

#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "platform/system.h"

namespace {

std::string CompleteName(std::string_view name, std::string_view defaultExtension) {
    // A dot anywhere in the name, even in a folder's, keeps the default extension from being
    // added.
    return platform::ProgramPath(name) +=
           name.find('.') == std::string_view::npos ? defaultExtension : std::string_view();
}

}  // namespace

std::string FindContentFileQuietly(std::string_view folder, std::string_view name,
                                   std::string_view defaultExtension) {
    if (name.empty()) return {};
    const std::string fileName = CompleteName(name, defaultExtension), vehicles = MakePath(Folder::vehicles);
    if (folder.empty()) {
        for (const std::string& candidate : {vehicles + fileName, vehicles + "common\\" + fileName})
            if (MasOpenFile(candidate)) return candidate;
        return {};
    }
    // Looks in the folder, then in its parents, one after the other. If the name has folders of its
    // own, the search begins there.
    const std::string whole = std::string(folder) + fileName, lastName(GetPathFileName(whole));
    std::string_view parent = StripToFolder(whole);
    do {
        if (std::string candidate = std::string(parent) + lastName; MasOpenFile(candidate)) return candidate;
        // The last character, the separator, is cut off first, or the same folder would come back.
        // Only lengths are compared: the climb ends when the next candidate would be shorter than
        // the vehicles path.
        parent = StripToFolder(parent.substr(0, parent.size() - 1));
    } while (!parent.empty() && parent.size() + lastName.size() >= vehicles.size());
    return {};
}

std::string FindContentFile(std::string_view folder, std::string_view name,
                            std::string_view defaultExtension) {
    std::string found = FindContentFileQuietly(folder, name, defaultExtension);
    if (found.empty() && !name.empty())
        TRACE(1, "Could not find %s", CompleteName(name, defaultExtension).c_str());
    return found;
}

VehicleArchives::VehicleArchives(std::string_view folder)
    : FolderArchives(folder, MakePath(Folder::vehicles)) {}

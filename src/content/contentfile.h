// Files that a content file names without a path.
#pragma once

#include <string>
#include <string_view>

#include "foundation/masmanager.h"

// The file's full name: looked for in the folder and its parents up to the vehicles folder or, without a
// folder, in the vehicles folder and the one that all cars share. The extension is added to a name without
// one. Empty, with a trace line, when there is none.
[[nodiscard]] std::string FindContentFile(std::string_view folder, std::string_view name,
                                          std::string_view defaultExtension);
// The same for callers that say themselves who has named the missing file.
[[nodiscard]] std::string FindContentFileQuietly(std::string_view folder, std::string_view name,
                                                 std::string_view defaultExtension);

// Keeps open the archives in which a vehicle's files may lie: those of its folder and of its parents up to
// the vehicles folder.
struct VehicleArchives : FolderArchives {
    explicit VehicleArchives(std::string_view folder);
};

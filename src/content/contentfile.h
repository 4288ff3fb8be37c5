// Finds files that another content file names without a path.
#pragma once

#include <string>
#include <string_view>

#include "foundation/masmanager.h"

// Gives the file's full name. With a folder, the file is looked for there and in its parents up to the
// vehicles folder; without one, in the vehicles folder and in the folder that all cars share. A name without
// an extension gets the default one. Empty, with a trace line, when there is no such file.
[[nodiscard]] std::string FindContentFile(std::string_view folder, std::string_view name,
                                          std::string_view defaultExtension);
// `FindContentFile` without the trace line, for callers that report the missing file themselves.
[[nodiscard]] std::string FindContentFileQuietly(std::string_view folder, std::string_view name,
                                                 std::string_view defaultExtension);

// Keeps open the archives in which a vehicle's files may lie: those of its folder and of its parents up to
// the vehicles folder.
struct VehicleArchives : FolderArchives {
    explicit VehicleArchives(std::string_view folder);
};

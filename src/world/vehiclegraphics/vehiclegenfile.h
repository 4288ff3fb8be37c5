// A vehicle's graphics file: a scene file with tokens in angle brackets, which choose the level of detail,
// the dashboard and the installed upgrades.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "render/textures/missingfiles.h"

class UpgradeList;
struct VehicleEntry;

// Writes the plain scene file for a slot. With a showroom's scene file, it writes that one followed by the
// vehicle's showroom model. False, with a trace line, when a file cannot be read or written.
[[nodiscard]] bool ReadVehicleGenFile(const VehicleEntry& entry, std::string_view outputFile, int slot,
                                      const UpgradeList* installed, std::string_view showroomFile = {});

// Writes a line into the log for each missing file, with the vehicle and the file that asks for it.
void ReportMissingFiles(const VehicleEntry& entry, std::string_view graphicsFile,
                        const MissingFiles& missing);
// Messages about missing files that the driver's screen has yet to show. Main thread.
inline std::vector<std::string> vehicleFaultLines;

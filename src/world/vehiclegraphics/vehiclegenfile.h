// A vehicle's graphics file: a scene file with tokens in angle brackets, which choose the level of detail,
// the dashboard and the installed upgrades.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "render/textures/missingfiles.h"

class UpgradeList;
struct VehicleEntry;

// Writes the plain scene file for a slot; with a showroom's scene file that one, followed by the vehicle's
// spinner. False, with a trace line, when a file cannot be read or written.
[[nodiscard]] bool ReadVehicleGenFile(const VehicleEntry& entry, std::string_view outputFile, int slot,
                                      const UpgradeList* installed, std::string_view showroomFile = {});

// A line in the log for each, with the vehicle and the file that asks for it.
void ReportMissingFiles(const VehicleEntry& entry, std::string_view graphicsFile,
                        const MissingFiles& missing);
// What the driver's screen still has to say of it. Main thread.
inline std::vector<std::string> vehicleFaultLines;

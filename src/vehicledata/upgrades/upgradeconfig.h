// Upgrades that go with a pairing of car and track. A car's folder lists them by track, a track's by car.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "vehicledata/upgrades/upgradelist.h"

struct UpgradeConfig {
    std::string name;   // of a track or car, "*" for any
    std::string value;  // the class whose package the car takes; empty when `list` counts
    UpgradeList list;   // the levels that the car takes
};

// Reads the lines `"name"="class"`, and `"name":` with a block of levels, from the files of a folder. `kind`
// names such files in the trace log.
[[nodiscard]] std::vector<UpgradeConfig> ReadUpgradeConfigs(std::string_view pattern, std::string_view folder,
                                                            const char* kind);

// Writes the physics and sound files of an upgraded car: copies of its own files with the lines of the
// upgrades.
#include "foundation/smartfile.h"
#include "foundation/tracelog.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

bool VehicleUpgrades::WriteCopy(std::string_view output, const UpgradeList& list, std::string_view source,
                                Lines lines) const {
    const std::optional<std::string> original = ReadTextFile(source);
    SmartFile copy;
    // A header line would come first, and the trace then name wrong lines of the car's file.
    if (!original || !WriteBinaryFile(output, *original + "\n") || !copy.OpenAppend(output)) {
        TRACE(1, "Could not open %s", std::string(original ? output : source).c_str());
        return false;
    }
    for (const UpgradeType& type : types) {
        const int installed = list.GetLevel(type.name);
        if (installed < 0 || installed >= int(type.levels.size())) continue;
        copy.Puts("\n");  // an empty line ends the section before
        for (const std::string& line : type.levels[size_t(installed)].*lines) copy.Puts(line + "\n");
    }
    return copy.Close();
}

bool VehicleUpgrades::WriteUpgradedFile(std::string_view output, const UpgradeList& list,
                                        std::string_view source) const {
    return WriteCopy(output, list, source, &UpgradeLevel::hdvLines);
}
bool VehicleUpgrades::WriteUpgradedSoundFile(std::string_view output, const UpgradeList& list,
                                             std::string_view source) const {
    return WriteCopy(output, list, source, &UpgradeLevel::sfxLines);
}

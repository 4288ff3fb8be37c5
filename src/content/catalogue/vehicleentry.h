// One vehicle of the loaded mod, as its vehicle file describes it.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "camera/definitions/localcam.h"
#include "vehicledata/upgrades/upgradelist.h"

class VehicleUpgrades;

struct VehicleSkin {
    std::string name;     // given by the text file beside the picture, else the picture's file name
    std::string texture;  // path below the vehicle's folder
    std::string painter;
    std::vector<std::string> extraLines;
};

struct TrackLivery {
    std::string track, livery;
};

struct VehicleEntry {
    static constexpr int notCatalogued = -999;

    int catalogueIndex = notCatalogued;

    // --- files: full names, empty when there is none ---
    std::string file;  // its last part in upper case, the folder as it is
    std::string physicsFile, headPhysicsFile, soundFile, cockpitFile, graphicsFile, spinnerGraphicsFile;
    std::string cameraFile, upgradesFile;
    std::string archive;  // the archive in which the vehicle file lies

    // --- who and what ---
    std::string genString, number, team, pitGroup, description, engine, manufacturer;
    std::array<std::string, 4> drivers;
    std::string classes;  // words in alphabetical order, with one blank between them
    // If not empty, used instead of `classes`: see `Career::RefreshVehicleClasses`.
    mutable std::string effectiveClasses;
    std::string category;  // the outermost category first, separated by commas; the team comes last
    std::string fullTeamName, teamFounded, teamHeadquarters, teamStarts, teamPoles, teamWins;
    std::string teamWorldChampionships;
    int32_t baseVehiclePrice = -1, unlockExperience = -1;
    uint32_t color = 0xFFFFFFFF;  // alpha, red, green, blue

    // --- looks ---
    std::string defaultLivery, pitCrewLivery;
    std::vector<TrackLivery> trackLiveries;
    std::vector<VehicleSkin> skins;  // sorted by their texture
    std::array<std::string, 10> extraTextures;
    std::array<int32_t, 10> extraStages{};

    VehicleCameras cameras;
    const VehicleUpgrades* upgrades = nullptr;  // shared by several vehicles; set when the file has been read
    UpgradeList aiUpgrades;                     // what the AI's copies of the vehicle have installed

    std::string_view GetFolder() const;
    // The class words to which filters are applied.
    const std::string& GetClassText() const { return effectiveClasses.empty() ? classes : effectiveClasses; }
};

using VehicleEntries = std::span<const std::unique_ptr<VehicleEntry>>;

// Reads the vehicle file that `entry.file` names, and finds the files that are named in it. 0, or -1 when the
// vehicle does not pass the filter or an important file is missing. Files that are shared with a vehicle in
// `catalogued` are not checked again.
[[nodiscard]] int ReadVehicleFile(VehicleEntry& entry, std::string_view filter,
                                  VehicleEntries catalogued = {});
// The quoted value of the first line in the vehicle file that has the key; empty when there is none.
[[nodiscard]] std::string ReadVehicleKey(const VehicleEntry& entry, std::string_view key);
void LoadVehicleSkins(VehicleEntry& entry);  // reads them anew

// The vehicle's class words. Words of upgrade classes are left out, except for the class that the installed
// levels give.
[[nodiscard]] std::string GetVehicleClasses(const VehicleEntry& entry, const UpgradeList* installed,
                                            bool dropAIWords);
// A word that says who may drive the vehicle, not what it is.
[[nodiscard]] bool IsAIClassWord(std::string_view word);
[[nodiscard]] std::string_view GetCategoryPath(const VehicleEntry& entry);  // without the team
[[nodiscard]] std::string GetCategoryLabel(const VehicleEntry& entry);      // the innermost category
[[nodiscard]] std::string GetVehicleClassLabel(const VehicleUpgrades& upgrades, const VehicleEntry& entry,
                                               const UpgradeList& installed);

// The player's career with its seasons.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "vehicledata/upgrades/upgradelist.h"

struct GameModeSettings;
class VehicleSlot;
struct VehicleEntry;

// A vehicle that the player owns.
struct CareerVehicle {
    std::string File, Skin;
    UpgradeList upgrades;
    // As the player has set them for it; the first three begin unset.
    std::array<float, 2> Seat{10, 10}, Mirror{10, 10}, RearviewSize{-10, -10};
    std::array<float, 3> MirrorPhysical{}, MirrorLeft{0, 0, 1}, MirrorCenter{0, 0, 1}, MirrorRight{0, 0, 1};
};

class Career {
  public:
    void Reset();
    [[nodiscard]] bool Load(std::string_view fileName);
    [[nodiscard]] bool Save(std::string_view fileName) const;
    [[nodiscard]] const CareerVehicle* FindVehicle(std::string_view file) const;  // none when not owned
    [[nodiscard]] bool HasUnlocked(const VehicleEntry& vehicle) const;  // by experience, where that counts
    [[nodiscard]] bool MayDrive(const VehicleEntry& vehicle) const;     // owns or admits it
    void SetUpgradedClasses(bool on);  // the owned vehicles carry the classes that their upgrades give them
    void CheckVehiclesInCatalogue();   // after it was built anew
    // The race settings of the current season.
    void StoreSeasonSettings(const GameModeSettings& settings);

    void CountRaceStart();
    void AccumulateRaceStats();
    void AwardLap(float value);
    void AwardQualifying();
    void AwardRaceResult();
    void RecordCurrentSeasonRace();
    void UpdateTrackStats();  // at the end of a session
};

inline Career career;

// What the driver earns in the current session: for that place in its class, or for its place overall.
[[nodiscard]] float ScoringPoints(const VehicleSlot& slot, int classPlace = -1);

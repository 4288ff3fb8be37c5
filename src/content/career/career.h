// The player's standing within one mod: money and experience, vehicles, seasons, statistics. It is kept in a
// file beside the profile, and belongs to the main thread.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "content/career/careerseason.h"
#include "content/career/careervehicle.h"

struct TrackClassRecord {
    static constexpr std::string_view allClasses = "*";

    std::string className;
    int32_t laps = 0;
    float bestLap = -1, bestQualifyingLap = -1, bestRaceLap = -1;  // s
};

struct TrackStats {
    std::string trackName, trackFile;
    std::vector<TrackClassRecord> classes;

    TrackClassRecord& FindOrAddClass(std::string_view name);
    void Write(SmartFile& file) const;
    bool ReadLine(CareerReader& reader);  // false when the line is not about the track's times
};

struct CareerStatistics {
    int32_t AbortedSeasons = 0, TotalLaps = 0, TotalRaces = 0, TotalRacesWithAI = 0;
    float TotalPointsScored = 0;
    int32_t TotalChampionships = 0, TotalWins = 0, TotalPoles = 0, TotalLapRecords = 0;
    float AvgStartPosition = 0, AvgFinishPosition = 0, AvgRaceDistance = 0, AvgOpponentStrength = 0;
};

// What the player last chose in this mod. An empty text or a negative number: nothing yet.
struct RememberedChoices {
    std::string SinglePlayerVehicle, SinglePlayerFilter, MultiPlayerFilter;
    float AIAggression = -1;
    int32_t SinglePlayerAIStrength = -1, MultiPlayerAIStrength = -1;

    void TakeFromProfile();
    void GiveToProfile() const;
};

// What the mod pays for each unit of an achievement.
struct CareerRates {
    struct Rate {
        float experience = 1, money = 1;
    };
    struct ByMode {
        Rate single, career, multi;
    };
    Rate lap, championship;
    ByMode pole, win, points;

    void Read();
};

class Career : public CareerStatistics, public RememberedChoices {
  public:
    int32_t Experience = 0, Money = 0;
    bool moneyChanged = false;  // set back by the code that shows the money

    // --- life ---
    void Reset();            // makes an empty career with the settings of the loaded mod, without a file
    void ReadModSettings();  // called when the mod was loaded again, perhaps with another season
    // Call `Reset` before. False when there was no file, which is then made, or when the file was damaged. A
    // damaged file is put aside, the player is told, and the career goes on with what could be read.
    bool Load(std::string_view fileName);
    [[nodiscard]] bool Save(std::string_view fileName);
    const std::string& GetFileName() const { return file; }  // the file that was last loaded or saved

    // --- money and experience ---
    CareerRates rates;
    void AddExperience(int32_t delta);
    void AddMoney(int32_t delta);
    // The functions that give an award return the money that they have added.
    int32_t AwardForMode(const CareerRates::ByMode& rate, float value);
    int32_t AwardLap(float value) { return Award(rates.lap, value); }
    int32_t AwardChampionship(float value) { return Award(rates.championship, value); }
    int32_t AwardPole(float value) { return AwardForMode(rates.pole, value); }
    int32_t AwardWin(float value) { return AwardForMode(rates.win, value); }
    int32_t AwardPoints(float value) { return AwardForMode(rates.points, value); }

    // --- sessions: each counts only once, even if it is ended several times; replays never count ---
    struct Session {
        bool awardsDue = false, lapsDue = false, resultDue = false;
        // Kept here, because the profile may name the next track before the session ends.
        std::string trackFile;
        // Seconds for which the player's vehicle has moved, driven by the player and by the AI. The
        // simulation thread adds to them.
        float ownTime = 0, otherTime = 0;
    } session;
    void BeginSession();
    void CountRaceStart();
    void AwardQualifying();
    void AwardRaceResult();
    void AwardSeasonEnd();
    void AccumulateRaceStats();
    void UpdateTrackStats();

    // --- best times ---
    std::vector<TrackStats> trackStats;
    TrackStats* FindTrackStats(std::string_view trackFile);
    TrackStats* FindOrAddTrackStats(std::string_view trackFile);  // null for an unknown track
    void SortTrackStats();

    // --- seasons ---
    std::vector<std::unique_ptr<CareerSeason>> seasons;
    int32_t CurSeasIndex = 0;
    CareerSeason* GetCurrentSeason() const;
    CareerSeason* FindSeasonInProgress(std::string_view name) const;
    // Makes the season of that name that is in progress the current one.
    bool SelectSeason(std::string_view name);
    bool EnterSeason(std::string_view name, int32_t vehicleID);  // false unless the career owns the vehicle
    void RemoveSeason(const CareerSeason* season);
    int32_t GetCurrentSeasonStatus() const;
    int32_t GetCurrentRaceIndex() const;
    int32_t GetCurrentRaceSession() const;
    int32_t GetCurrentSeasonRaceCount() const;
    SeasonRaceInfo GetCurrentRaceInfo(int race) const;
    void StoreSeasonSettings(const GameModeSettings& settings);
    void GiveSeasonSettings(GameModeSettings& settings) const;  // puts the stored settings back
    bool StartCurrentSeasonRace();  // false when there is no season; see `CareerSeason::StartRace`
    void RecordCurrentSeasonRace();
    void AdvanceSeasonTo(int32_t nextSession);  // called before the game goes on from its session to that one
    // Called when the player leaves a race of a season: gives the awards, writes the results file, and counts
    // points and statistics. True when the player has become champion by it.
    bool EndSeasonRace();
    // Race control calls this when the track is unloaded. A race counts from half its distance on, qualifying
    // once it has ended: a player who comes back goes on after it. What has not got so far is run again.
    void LeaveSeasonSession();

    // --- vehicles ---
    enum Access : int32_t { driveOwned, driveUnlocked, driveAll };
    int32_t DriveAnyUnlocked = driveUnlocked;
    std::vector<std::unique_ptr<CareerVehicle>> vehicles, unavailableVehicles;
    CareerVehicle* FindVehicle(std::string_view vehicleFile) const;  // null when the career does not own it
    CareerVehicle* FindVehicleByID(int32_t id) const;
    bool CanDriveVehicle(const VehicleEntry* entry) const;
    bool CanBuyVehicle(std::string_view vehicleFile) const;
    CareerVehicle* BuyVehicle(std::string_view vehicleFile);  // null when it cannot be bought
    bool SellVehicle(const CareerVehicle& vehicle);
    void GiveStartingVehicle();
    void GrantAllVehicles();
    void SplitVehicles();  // moves those that the catalogue lacks to `unavailableVehicles`, and back
    void SortVehicles();
    // Makes filters see the owned vehicles in the classes that their upgrades give them.
    void RefreshVehicleClasses() const;
    void ClearVehicleClassOverrides() const;  // ends what `RefreshVehicleClasses` has begun

    // --- upgrades; a null type is allowed, and nothing can be done with it ---
    bool CanBuyUpgrade(const CareerVehicle& vehicle, const UpgradeType* type, int level) const;
    bool BuyUpgrade(CareerVehicle& vehicle, const UpgradeType* type, int level);
    bool SellUpgrade(CareerVehicle& vehicle, const UpgradeType* type, int level);
    bool BuyUpgradePackage(CareerVehicle& vehicle, const UpgradeClass& package, bool checkOnly = false);
    bool SellUpgradePackage(CareerVehicle& vehicle, const UpgradeClass& package, bool checkOnly = false);
    void GiveUpgrade(CareerVehicle& vehicle, const UpgradeType* type, int level);
    void GiveUpgradePackage(CareerVehicle& vehicle, const UpgradeClass& package);

  private:
    class FreeOfCharge;

    int32_t Award(const CareerRates::Rate& rate, float value);
    void WriteFile(SmartFile& out) const;
    void ReadFile(CareerReader& reader);
    void KeepDamagedFile();

    std::string file;
    // The file is damaged and could not be put aside, so it must not be overwritten.
    bool fileIsProtected = false;
};

inline Career career;

// Adds without overflow: the result stays within the limits of its type.
[[nodiscard]] int32_t AddSaturating(int32_t value, int64_t delta);
[[nodiscard]] int32_t RoundAmount(double amount);

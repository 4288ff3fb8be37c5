// A season that the player has entered: its drivers with their results, and how far the season has come.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class CareerReader;
class SmartFile;
struct GameModeSettings;

struct SeasonState {
    enum : int32_t { none = 0, notStarted = 1, entered = 2, finished = 3 };
};

struct SeasonDriverRecord {
    static constexpr size_t mostRaces = 48;  // later races add their points, but their results are not kept

    SeasonDriverRecord() { FinishPosition.fill(-1), FinishPoints.fill(-1); }

    std::string Name, VehFile, RCDFile;
    std::array<int32_t, mostRaces> FinishPosition;  // first place: 1; -1: not run
    std::array<float, mostRaces> FinishPoints;
    float SeasonPoints = 0;
    int32_t PointsPosition = 0;  // first place: 0
    int32_t PolesTaken = 0;
    int32_t OriginalGridPosition = 0;  // index of the slot that the driver has for the whole season
    int32_t CurrentGridPosition = 0;   // first place: 0
    int32_t ControlType = -1;
    bool Active = false;

    void Write(SmartFile& file) const;
    void Read(CareerReader& reader);
};

// Empty when the catalogue lacks the driver's vehicle.
[[nodiscard]] std::string GetTeamNameForVehicle(const SeasonDriverRecord& record);
// Empty when the catalogue lacks the vehicle.
[[nodiscard]] std::string GetVehicleNameForFile(std::string_view file);

// The race settings with which a season is run.
struct SeasonSettings {
    std::array<float, 30> values{};

    enum Which { current, saved };
    void Take(const GameModeSettings& settings, Which which);
    void GiveTo(GameModeSettings& settings) const;
    void Write(SmartFile& file) const;
    void ReadLine(CareerReader& reader);
};

struct SeasonRaceInfo {
    std::string trackName, trackFile;  // empty when the season has no such race
    int32_t QualifyLaps = -1, QualifyTime = -1, RaceLaps = -1, RaceTime = -1;
    int32_t finishPosition = -1;  // the player's place in that race
};

class CareerSeason {
  public:
    static constexpr int mostOpponents = 103;

    std::string Name;
    SeasonDriverRecord player;
    std::array<SeasonDriverRecord, mostOpponents> opponents;
    int32_t PlayerVehicleID = -1;
    int32_t SeasonStatus = SeasonState::none;
    int32_t CurrentRace = -1;
    int32_t RaceSession = 1;  // the session that the weekend has reached
    bool RaceOver = false;    // the results of that session have been recorded
    SeasonSettings settings;

    // Call this while the mod is loaded with this season.
    void Create(std::string_view name, int32_t vehicleID, std::string_view vehicleFile);
    SeasonRaceInfo GetRaceInfo(int race) const;  // also makes the race's track the current one
    // Loads the mod with the season, selects the track and fills the slots. For use between sessions only.
    // False when the mod cannot be loaded.
    [[nodiscard]] bool StartRace();
    void AdvanceSession();
    void RecordResults();

    int CountActiveOpponents() const;
    const SeasonDriverRecord* GetOpponent(int i) const;         // null outside the table
    std::vector<const SeasonDriverRecord*> GetDrivers() const;  // the player, then the active opponents
    // Drivers with equal points are sorted by their best finishes, but those with the most share the title.
    std::vector<const SeasonDriverRecord*> GetStandings() const;
    float GetTeamPoints(std::string_view team) const;  // the sum of its drivers' points
    int GetTeamPosition(std::string_view team) const;  // first place: 1

    void Write(SmartFile& file) const;
    bool Read(CareerReader& reader);  // false for a section without lines

  private:
    std::vector<SeasonDriverRecord*> ListDrivers();
    bool IsLastRaceOfWeekend() const;
};

[[nodiscard]] int GetSeasonRaceCount();  // in the season with which the mod is loaded

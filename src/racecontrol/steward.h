// Race control: the phases of a session, the standings, full-course yellows, the grid and the results.
//
// Only the authority decides. It posts each decision as an event, which it and the clients apply with the
// same handlers. Unless a member says otherwise, race control changes only in simulation steps or while those
// are held.
//
// steward/steward.cpp has its life from track to track. Beside that each kind of decision has a file of its
// own. Elsewhere are:
//   racestart.cpp: from the grid to the green flag
//   results/resultsfile.cpp: the results
//   pits/pithorn.cpp: the horn of the pit lane
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "foundation/engineerror.h"
#include "foundation/vector.h"
#include "racecontrol/caution.h"
#include "racecontrol/pits/pitboxes.h"
#include "racecontrol/sessionrules.h"
#include "racecontrol/sessiontypes.h"
#include "racecontrol/standings.h"
#include "racecontrol/trackside/tracklights.h"
#include "racecontrol/trackside/trackworkers.h"

class Instance;
class RaceStart;
class ResultsDocument;
class TrackHelicopter;
class VehicleSlot;
struct GameEvent;

// Seconds of simulation time.
struct SessionTimes {
    float phaseStart = 0, phaseEnd = neverTime;
    float green = 0;             // when the green flag falls or fell; before a start, when the phase began
    float raceTimeLimit = 7200;  // a length; may be `noTimeLimit`
    float countdownStart = neverTime;
    float skipFormation = neverTime;   // when the formation lap is cut short; `doneTime` afterwards
    float pitExitOpening = neverTime;  // when the pit exit opens after the start of a race

    void Begin(float start, float end) { phaseStart = green = start, phaseEnd = end; }
};

class Steward : public GameComponent {
  public:
    Steward();
    ~Steward();

    SessionRules rules;
    SessionTimes times;
    int32_t lapLimit = noLapLimit;  // of the race, or the laps allowed in another session
    int32_t startType = StartType::standing;
    bool halfDistance = false;  // the session has run half its distance or time, so its result counts
    Standings standings;
    Caution caution;
    TrackLights lights;
    TrackWorkers workers;
    PitBoxes pitBoxes;
    float pitEntryDistance = 0;  // m of the lap

    // --- life ---
    void Setup();
    void Init();
    void Restart();
    void LocateTrackside();  // finds lights, workers and the pit entry along the lap, once the path is
                             // measured
    void UpdateFrame();      // main thread, every frame
    void UpdateStep();       // simulation thread, from `Game::StepA`
    void Post();

    // --- the lines on the track ---
    // Scene objects, none where the track lacks one: "XPITIN", "XPITOUT", "XFINISH", "XSECTOR1", "XSECTOR2".
    std::array<Instance*, 5> timingObjects{};
    static constexpr int32_t pitEntryLine = -11, pitExitLine = -25;
    // Where a vehicle touches a line on the track.
    struct LineContact {
        Vec3 point, normal;
        float depth = 0;  // m by which the vehicle is through the line already
    };
    // From the collision pass: a vehicle touches the finish line (0) or the line of a sector (1, 2).
    void OnTimingLine(int32_t slot, int32_t line, const LineContact& contact);
    void OnPitLine(int32_t slot, int32_t line);
    std::optional<Vec3> GetClosedPitExit() const;  // where the exit's light stands while it is red

    // --- phases ---
    static constexpr float beginsNow = std::numeric_limits<float>::min();
    void PostNextPhase(int32_t phase, float endTime, float startTime = beginsNow);
    void ApplyNextPhase(int32_t phase, float endTime, float startTime = beginsNow);
    void ApplyCountDown(const GameEvent& event);
    void SkipFormationWithRunningStart();
    void FinishFirstRunningVehicle();
    [[nodiscard]] bool AllVehiclesFinished() const;
    [[nodiscard]] GameEvent PrepareRaceState() const;  // for a client that joins
    void ApplyRaceState(const GameEvent& event);

    // --- standings ---
    // `index` counts from 0. An empty place gives the first slot in use.
    int32_t GetSlotInPlace(int32_t index) const;
    VehicleSlot& GetLeader() const;
    int32_t GetLeaderLaps() const;
    float GetLeaderProgress() const;                    // laps with their fraction
    int32_t GetPlaceOf(const VehicleSlot& slot) const;  // from 1; outside races it is worked out anew
    // Called when a vehicle has a new best time: to sector line 1 or 2 (sector 0 or 1), or over the lap (2).
    void UpdateSectorLeader(int32_t sector, const VehicleSlot& slot);
    void UpdateLapProgress();                   // for all vehicles
    void UpdateLapProgress(VehicleSlot& slot);  // also updates its lap distance
    void ApplyScoreBoard(const GameEvent& event);
    void ApplyPitExitLight(const GameEvent& event);

    // --- full-course yellow ---
    void UpdateFullCourseYellow(bool wanted);
    void ThrowYellow(int32_t laps);  // for an administrator; the caution lasts so many laps when above 1
    void ApplyYellowFlag(int32_t newState, bool doubleFile);
    void ApplyLuckyDog(const GameEvent& event);
    [[nodiscard]] bool CanGoGreen(bool early);  // `early` for the starter, who has to get ready
    [[nodiscard]] bool PitsClosedWindowPassed(int32_t laps) const;

    // --- the grid ---
    static constexpr int32_t allSlots = -1, byQualifyingTimes = -2;
    void BuildStartingGrid(int32_t target = allSlots);  // for all slots, or for one that joins
    void AssignQualifyingNumbers();
    void StoreSessionBests();
    void DropToBackOfGrid(int32_t slot);

    // --- results ---
    const std::unique_ptr<ResultsDocument> results;
    void WriteResultsFile();   // begins the document
    void WriteRaceSettings();  // begins the session's part of the document
    void WriteSessionResults();
    void FinishResultsFile();
    std::string lastResultsFile;  // path; empty before the first

    float lastPitHorn = doneTime;  // s, when it last sounded for any vehicle

  private:
    const std::unique_ptr<RaceStart> start;
    std::unique_ptr<TrackHelicopter> helicopter;
    int64_t eventStartTime = 0;      // s since 1970
    int32_t lastTimeRemaining = -1;  // whole s

    static void RegisterResponses();
    void FindTimingObjects();
    void SoundPitHorn(const VehicleSlot& slot);

    void BeginSession();
    void BeginTestDay();
    void BeginTimedSession();
    void BeginRace();
    void AdvancePhase();  // by the clock, on every instance
    void AdvanceTimedSession();
    void AdvanceRace();
    void ShowTimeRemaining();
    void DecidePhase();
    static void CheckRestartRaceKey();

    void CountParticipants();
    void UpdateStandings();
    bool SortStandings();  // true when a place has changed
    void GivePlaces();     // gives the new places at once; the event that tells of them comes later
    void PostScoreBoard() const;
    void PostSpeedCompensation();

    static constexpr uint8_t noFileChosen = 255;
    void AdvanceCaution(const VehicleSlot& head, bool wanted);
    void OpenPits(int32_t leaderLaps);
    void AwardLuckyDog(int32_t leaderLaps);
    void PostYellowFlag(int32_t state, uint8_t doubleFile = 0);
    void UpdateCautionLights();
};

inline Steward* steward = nullptr;

// Whether `VehicleSlot::GetStartLocation` puts the vehicle on the grid now; otherwise it puts it in its
// garage.
[[nodiscard]] bool StartsOnGrid(const VehicleSlot& slot);

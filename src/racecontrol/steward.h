// Race control: the phases of a session, the standings, full-course yellows, the grid and the results.
//
// Only the authority decides. It posts each decision as an event, which it and the clients apply with the
// same handlers. Unless a record says otherwise it is changed on the simulation thread, or outside Run.
//
// Its life is in steward/steward.cpp, and beside that each kind of decision in a file of its own. Elsewhere:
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
    float green = 0;             // of the last green flag
    float raceTimeLimit = 7200;  // a length; may be `noTimeLimit`
    float countdownStart = neverTime;
    float skipFormation = neverTime;   // when the formation lap is cut short; then `doneTime`
    float pitExitOpening = neverTime;  // after the start of a race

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
    bool halfDistance = false;  // the session has run half its distance or time, and counts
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
    void LocateTrackside();  // along the lap, once the path has been measured for the session
    void UpdateFrame();      // main thread, every frame
    void UpdateStep();       // simulation thread, step A
    void Post();

    // --- the lines on the track ---
    // Scene objects, none where the track lacks one: "XPITIN", "XPITOUT", "XFINISH", "XSECTOR1", "XSECTOR2".
    std::array<Instance*, 5> timingObjects{};
    static constexpr int32_t pitEntryLine = -11, pitExitLine = -25;
    // From the collision pass: a vehicle touches the finish line (0) or a sector's (1, 2), or one of the pit
    // lane.
    struct LineContact {
        Vec3 point, normal;
        float depth = 0;  // m that it is through already
    };
    void OnTimingLine(int32_t slot, int32_t line, const LineContact& contact);
    void OnPitLine(int32_t slot, int32_t line);
    std::optional<Vec3> GetClosedPitExit() const;  // where its light stands while it is closed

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
    int32_t GetSlotInPlace(int32_t index) const;  // from 0; the first slot in use for an empty place
    VehicleSlot& GetLeader() const;
    int32_t GetLeaderLaps() const;
    float GetLeaderProgress() const;                    // laps with their fraction
    int32_t GetPlaceOf(const VehicleSlot& slot) const;  // from 1; up to the moment outside races
    // After a new best time to sector line 1 or 2 (sector 0, 1) or over the lap (2).
    void UpdateSectorLeader(int32_t sector, const VehicleSlot& slot);
    void UpdateLapProgress();                   // of all vehicles
    void UpdateLapProgress(VehicleSlot& slot);  // also its lap distance
    void ApplyScoreBoard(const GameEvent& event);
    void ApplyPitExitLight(const GameEvent& event);

    // --- full-course yellow ---
    void UpdateFullCourseYellow(bool wanted);
    void ThrowYellow(int32_t laps);  // an administrator's; of so many laps when above 1
    void ApplyYellowFlag(int32_t newState, bool doubleFile);
    void ApplyLuckyDog(const GameEvent& event);
    [[nodiscard]] bool CanGoGreen(bool early);  // early: for the starter, who gets ready
    [[nodiscard]] bool PitsClosedWindowPassed(int32_t laps) const;

    // --- the grid ---
    static constexpr int32_t allSlots = -1, byQualifyingTimes = -2;
    void BuildStartingGrid(int32_t target = allSlots);  // for the current session; or for one slot that joins
    void AssignQualifyingNumbers();
    void StoreSessionBests();
    void DropToBackOfGrid(int32_t slot);

    // --- results ---
    const std::unique_ptr<ResultsDocument> results;
    void WriteResultsFile();   // begins the document
    void WriteRaceSettings();  // begins the session in it
    void WriteSessionResults();
    void FinishResultsFile();
    std::string lastResultsFile;  // path; empty before the first

    float lastPitHorn = doneTime;  // s; sounded by whichever program's vehicle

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
    void GivePlaces();     // by the new order, before the event that tells of it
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

// Where `VehicleSlot::GetStartLocation` puts it now: on the grid, or else in its garage.
[[nodiscard]] bool StartsOnGrid(const VehicleSlot& slot);

// Race control: the phases of a session, the standings, full-course yellows, the grid and the results.
//
// Only the authority decides. It posts each decision as an event, which it and the clients apply with the
// same handlers. Unless a record says otherwise it is changed on the simulation thread, or outside Run.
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
#include "racecontrol/tracklights.h"
#include "racecontrol/trackworkers.h"

class CinematicPlayer;
class Instance;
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
    void UpdateFrame();  // main thread, every frame
    void UpdateStep();   // simulation thread, step A
    void Post();

    // --- the lines on the track ---
    // Scene objects, none where the track lacks one: "XPITIN", "XPITOUT", "XFINISH", "XSECTOR1", "XSECTOR2".
    std::array<Instance*, 5> timingObjects{};
    static constexpr int32_t pitEntryLine = -11, pitExitLine = -25;
    // From the collision pass: a vehicle touches the finish line (0) or a sector's (1, 2), or one of the pit
    // lane.
    void OnTimingLine(int32_t slot, int32_t line, const Vec3& point);
    void OnPitLine(int32_t slot, int32_t line, const Vec3& point);
    std::optional<Vec3> GetClosedPitExit() const;  // where its light stands while it is closed

    // --- phases ---
    void PostNextPhase(int32_t phase, float endTime);
    void ApplyNextPhase(int32_t phase, float endTime, float startTime = 0);  // a start time of 0: now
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
    void WriteResultsFile();   // begins the document
    void WriteRaceSettings();  // begins the session in it
    void WriteSessionResults();
    void FinishResultsFile();
    std::string lastResultsFile;  // path; empty before the first

  private:
    // What the start of a race is waiting for.
    struct StartProcedure {
        bool skipKey = false;           // the player has asked to get on with it
        bool presentationDone = false;  // and the driving view was chosen
        float standingStill = 0;        // s that all who are not in their places have stood
        float gridWait = 0;             // s that the pole sitter has waited
        int32_t lowestCountdown = 999;  // that was sounded
    } start;
    int64_t eventStartTime = 0;  // s since 1970
};

inline Steward* steward = nullptr;

// What race control keeps of a slot: laps, times, place, penalties, and the rules that watch over it.
//
// The simulation thread writes; the displays read single values without a lock. Grid place, taking part and
// ballast are the slot's own `gridNumber`, `inSession` and `penaltyMass`.
//
// Its life is in vehiclescoring.cpp, the rest in rules/:
//   laptimes.cpp, laprecord.cpp, scorepacking.cpp: laps, and the score as it is sent
//   drivingchecks.cpp, contactrules.cpp, falsestart.cpp, formationrules.cpp, pitlanerules.cpp, blueflags.cpp:
//     what is watched
//   penalty.cpp, retirement_disqualification.cpp, chequeredflag.cpp: what comes of it, and how a race ends
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/vector.h"
#include "racecontrol/rules/laprecord.h"
#include "racecontrol/rules/penalty.h"
#include "racecontrol/rules/rulewatches.h"

struct GameEvent;
class Vehicle;
class VehicleSlot;

enum FinishStatus : int32_t { runningVehicle, finishedVehicle, retiredVehicle, disqualifiedVehicle };

// Whether the lap that a vehicle is on counts and gets a time.
enum LapTiming : int32_t { lapNotTimed, lapInvalid, lapTimed };

enum TimingPoint : int32_t { finishLinePoint, sector1Point, sector2Point };

// The phase that the race has for one vehicle: a `SessionPhase`, or one of the last two here.
struct RacePhase {
    enum : int32_t { formationLap = 3, racing = 5, afterCaution = 6, started = 9, followingSafetyCar = 10 };
};

struct RetirementReason {
    enum : int32_t {
        none,
        engine,
        gearbox,
        clutch,
        suspension,
        brakes,
        accident,
        clutch2,
        electronics,
        fuel
    };
};

// The profile's "Flag Rules".
struct FlagRules {
    enum : int32_t { none, penalties, fullCourseYellows };
};

// The occasions on which the formation rules are checked.
enum class FormationCheck { periodic, atGreenFlag, beforeFinish, atPitEntrance };

// What the sessions of a weekend hand on to the later ones.
struct WeekendResults {
    static constexpr float noTime = -1, absent = -2, disqualified = -3;

    float practiceBest = noTime;  // s
    int32_t qualifyingNumber = -1;
    std::array<float, 4> qualifyingBests{noTime, noTime, noTime, noTime};  // s
    std::array<uint8_t, 4> racePlaces{};
    std::array<float, 4> raceTimes{noTime, noTime, noTime, noTime};  // s
};

// All that a new session clears.
struct SessionScore {
    static constexpr float notRetired = std::numeric_limits<float>::lowest();
    static constexpr int pitLapCount = 10;

    int32_t phase = RacePhase::racing;
    int32_t finishStatus = runningVehicle;
    int32_t retirementReason = RetirementReason::none;
    float finishTime = 0;  // s from the start to the chequered flag

    // --- where it is ---
    int32_t laps = 0;                                 // completed
    int32_t cautionLaps = 0;                          // run under caution, less those of the safety car
    int32_t lapsAfterTime = 0;                        // since the race's time ran out
    int32_t sector = 0;                               // 0 to 2
    float lapProgress = 0;                            // laps and the share of the current one
    float lapDistance = 0;                            // m from the finish line
    float retiredLapDistance = notRetired;            // m
    VehicleSlot *ahead = nullptr, *behind = nullptr;  // in the standings

    // --- times ---
    int32_t lapTiming = lapNotTimed;
    // s of simulation time. After some hours a float would no longer hold thousandths, and the lap time is
    // taken from it.
    double lapStart = 0;
    LapTimes current;  // this lap's sector times so far, and the time of the last lap
    float bestSector1 = -1, bestSector2 = -1, bestLap = -1;  // s from a lap's start, maybe of different laps
    LapTimes fastest;                                        // the best lap with its own sector times
    float bestLapStart = -1;                                 // s of simulation time
    std::vector<LapRecord> lapRecords;     // room for the session's laps; later ones are not recorded
    std::vector<std::string> driverNames;  // everybody who drove, in order of appearance
    int32_t driverChanges = 0;

    // --- pits and penalties ---
    int32_t pitStops = 0;
    std::array<int32_t, pitLapCount> pitLaps{-1, -1, -1, -1, -1, -1, -1, -1, -1, -1};
    PenaltyList penalties;
    bool lapBeganUnderCaution = false;  // such a lap does not use up one of those left to serve a penalty

    // --- the rules' memory ---
    PitSpeedWatch pitSpeed;
    WallRidingWatch wallRiding;
    CutWatch cut;
    float wrongWayDistance = 0;  // m
    HeadlightWatch headlights;
    ConductWatch conduct;
    FormationWatch formation;
    BlueFlagWatch blueFlag;
};

class VehicleScoring : public SessionScore {
  public:
    static constexpr int noCompound = -1;
    static constexpr float checkInterval = 0.02f;  // s between two passes of the rules
    static constexpr float wrongWayNoticed = 10;   // m

    VehicleSlot* slot = nullptr;
    int32_t place = -1;  // in the standings, from 1
    WeekendResults weekend;
    bool serverScored = true;
    float pitValue = 0;  // sent with the score; nothing here uses it
    std::array<int32_t, 4> qualifyingCompounds{noCompound, noCompound, noCompound, noCompound};  // by wheel
    uint32_t reportedControlAndAids = 0;  // the slot's `statusBits` at the last timing line

    // --- life ---
    void Init();           // called when the slot is unloaded
    void ForgetWeekend();  // called when a weekend begins, or begins anew
    void PrepareForSlotLoad();
    void ClearSession(bool start);
    void StartSession();  // clears the score, and makes room for the session's laps
    void Reset();         // called when the slot restarts, and when its vehicle has fallen off the track

    bool IsRunning() const { return finishStatus == runningVehicle; }
    bool IsFollowingSafetyCar() const { return phase == RacePhase::followingSafetyCar; }
    int32_t SetPlace(int32_t newPlace) { return place = newPlace; }

    // --- laps; a lap without a record has the time -1 ---
    LapRecord* FindLapRecord(int lap);
    const LapRecord* FindLapRecord(int lap) const;
    float GetLapStart(int lap) const;
    float GetLapTime(int lap) const;
    void SetLapTime(int lap, float time);
    void InvalidateLapInPitLane();
    void AddPitLap();
    int32_t GetPitLap(int i) const;
    // Scores a vehicle that this instance moves, and posts the event by which the other instances score it.
    void CrossTimingLine(double crossingTime, int32_t point);
    void CompleteLap(float elapsed, double crossingTime, int32_t point, int32_t lapsBefore);
    void ApplyCheckPointEvent(const GameEvent& event);

    // --- the end of its session ---
    void SetFinished();
    void PostDNF();
    void ApplyDNFEvent(const GameEvent& event);
    void Disqualify(std::string_view reason);  // the reason may be empty
    void ApplyDisqualifyEvent();
    static std::string_view GetDNFReasonName(int32_t reason);

    // --- penalties: the list changes when the events come back ---
    [[nodiscard]] bool RulesApply(int32_t flagRules) const;
    void GivePenalty(std::string_view reason, int32_t kind, int seconds = 0, int lapsToDeduct = 0,
                     bool live = false);
    int RequestServePenalty(int32_t kind, bool live = false);  // gives the penalty's seconds, 0 without one
    void ApplyPenaltyEvent(const GameEvent& event, bool live);
    void ApplyServeEvent(const GameEvent& event, bool live);
    void ShowWarning(std::string_view text) const;
    int CountStopGoPenalties() const { return penalties.Count(stopGoPenalty); }
    int CountDriveThruPenalties() const { return penalties.Count(driveThruPenalty); }
    int CountLongestLinePenalties() const { return penalties.Count(longestLinePenalty); }
    static std::string_view GetPenaltyKindName(int32_t kind);

    // --- the pit lane's rules ---
    void MeasurePitSpeeding(float step);
    void JudgePitSpeeding();
    void PenalizePitSpeeding(bool major);
    void PenalizePitExitClosed();
    void PenalizePitEntryClosed();

    // --- start, formation and caution ---
    bool CheckStart(bool strict, bool showMessage);  // `strict` at the green light: a fault is penalised
    void CheckFormationRules(float step, FormationCheck occasion);
    // m to the other vehicle, negative when that is behind. Caution laps count, so that a vehicle more than
    // half a lap ahead does not seem to be behind.
    float GetDistanceTo(const VehicleSlot& other) const;
    float GetFollowDistance() const;                  // m to the vehicle that it must follow
    void ShowStayBehind(int32_t target, bool force);  // `target` is a slot, negative for the safety car
    void ShowStayBehindThrottled(int32_t target);
    void SetFollowing(bool on);
    [[nodiscard]] bool IsExcusedFromSlowDriving() const;
    void PenalizePassingUnderYellow(std::string_view reason);
    void PenalizeLappingUnderYellow(int lapsGained);

    // --- simulation thread, every eighth step ---
    void CheckTrackLimits();
    void CheckBlueFlags();
    void CheckUnsportsmanlike(float now);
    // Called by the collision pass before its impulses have moved anything.
    void NoteWallContact(const Vec3& normal);
    void NoteVehicleContact(const VehicleSlot& other);

    // --- for other instances; a record of the wrong size is refused ---
    using Score = std::array<uint8_t, 57>;
    using ScoreWithSession = std::array<uint8_t, 29>;
    Score PackScore() const;
    ScoreWithSession PackScoreWithSession() const;
    bool UnpackScore(std::span<const uint8_t> record);
    bool UnpackScoreWithSession(std::span<const uint8_t> record, bool fromHost);
    void ApplyScoreEvent(const GameEvent& event);
    uint8_t PackQualifyingCompounds() const;  // front and rear
    void UnpackQualifyingCompounds(uint8_t packed);
};

[[nodiscard]] float GetVehicleSpeed(const Vehicle& vehicle);  // m/s

// The AI driver of a slot: it drives the slot's car whenever no person does. Everything runs on the
// simulation thread or under its step lock; drivers read each other's records within one pass.
//
// Its functions lie in files by what it does:
//   step.cpp, states.cpp, raceevents.cpp, takeover.cpp: the order of its work, and what each moment asks
//   pathposition.cpp, drivinglines.cpp, steering.cpp: where it is, and the line that it takes
//   speedplan.cpp, pacebyrank.cpp, formation.cpp, pedals.cpp, gears.cpp: how fast it goes
//   traffic.cpp, following.cpp, passing.cpp, sidebyside.cpp: other cars
//   pitplan.cpp, pitdecision.cpp, tyrechoice.cpp: pit stops
//   drivertalent.cpp, tracklearning.cpp, mistakes.cpp, recovery.cpp: what it can do, and what goes wrong
#pragma once

#include <string_view>

#include "ai/driver/driverchat.h"
#include "ai/driver/driverpace.h"
#include "ai/driver/driverroute.h"
#include "ai/driver/driverstate.h"
#include "ai/driver/drivertalent.h"
#include "ai/driver/pitplan.h"
#include "ai/driver/tracklearning.h"
#include "ai/driver/traffic.h"

class Vehicle;

class AIDriver {
  public:
    static constexpr float stepInterval = 0.02f;  // s
    static constexpr float sessionPitLimit = 18;  // for `SetPitLaneSpeed`: stands for the session's limit

    VehicleSlot* slot = nullptr;

    // --- who it is and what it plans ---
    DriverTalent talent;
    float aggressionMargin = 4;  // m
    PathEstimates estimates;
    PitPlan plan;
    TrackLearning learning;
    DriverChat chat;
    float ownLength = 4, ownWidth = 1.7f;  // m

    // --- how it drives ---
    float driverClock = 0;   // s of simulation time
    float pitWaitUntil = 0;  // s, when it next asks whether it may leave
    DriverRoutine routine;
    DriverControls controls;
    DriverRoute route;
    PathPlace place;
    LineChoice line;
    LateralControl lateral;
    SteeringAim aim;
    SpeedPlan speed;
    SpeedCaps caps;
    PedalControl pedals;
    DriverPace pace;
    DriverMistakes mistakes;
    DriverRecovery recovery;
    DriverStart start;
    DriverTraffic traffic;

    // --- life ---
    void Restart(bool reload);  // before a session, and for a new driver; `reload` reads the talent anew
    void ResetForSession();     // called when the car has been put at its starting place
    void Reset(int path = -1);  // finds the car on that path; below 0: on any
    void Unload();

    // --- called every eighth step: each for all slots, then the next for all ---
    void ClearWaypointOccupancy();
    bool UpdatePathPosition();  // false when the driver is stopped, retired or without a waypoint
    void RegisterWaypointOccupancy();
    void Update();

    // --- state ---
    DriverState GetState() const { return state; }
    const std::array<DriverState, 4>& GetStateHistory() const { return stateHistory; }  // newest first
    std::string_view GetStateName() const { return GetDriverStateName(state); }
    void SetState(DriverState newState);
    void OnRaceEvent(RaceEvent event);
    void StartRacing();
    void HandToPerson();
    void Retire();
    void LeavePit();
    bool IsAtGarageSpot() const;
    bool IsAtPitSpot() const;

    // --- route, line and speed ---
    Waypoint* FindCurrentWaypoint() const;
    void ClearPathHints() { route.lookAhead = {}; }
    void FindPitPath();
    void SetRouteId(int branchId) { route.routeId = branchId; }
    static Waypoint* NextWaypointOnRoute(int routeId, const Waypoint& waypoint);
    static float GetLineOffset(const Waypoint& waypoint, int lineId, float extra = 0);
    float GetBlendedLineOffset(const Waypoint& waypoint, float extra) const;
    // The line that is nearest to the car. When `includeFastest` is false and the AI drives the car, it is
    // the line that the driver follows.
    int FindClosestLine(bool includeFastest) const;
    void SetDrivingLine(int lineId);  // at once, without a blend
    // Blends over to the line by the share `rate` in each step. The driver then keeps to it for `minTime` s,
    // or, when that is not above 0, for a time that depends on its aggression.
    bool ChangeDrivingLine(int lineId, float rate, bool force, float minTime = -1);
    void SetPitLaneSpeed(float limit);
    void LowerSpeedCap(float value, bool hard);

    // --- talent ---
    void SetTalentDefaults();
    void LoadTalent(std::string_view driverName = {});  // empty: the slot's current driver

    // --- pit strategy; a `stop` below 0 means the next one ---
    void PlanPitStops();
    void AllocatePitStops(int count);
    int32_t GetPlannedPitLap(int stop = -1) const;
    void SetPlannedPitLap(int stop, int32_t lap);
    void MarkStopEndsRun(int stop = -1);
    int32_t GetNextStopFlags() const;
    float GetFuelToNextStop(int32_t lapsDone) const;
    int32_t LapsOfFuelLeft() const;
    int32_t LapsPerTank() const;
    void CheckPitStrategy();
    void CheckCondition();
    void RequestPit();
    void CancelPitRequest();
    void DelayPlannedStops(int32_t laps);
    bool PrepareStopAtPit();
    void FinishPitStop();
    bool IsSessionDone() const;  // whether the driver's run or race ends with its next stop
    void ChooseCompoundSlots();
    int32_t ChooseStartCompound();
    int32_t ChooseCompoundFromWetness();

    // --- chat, display and track learning ---
    void OnChatLine(std::string_view text);
    void SendPendingChat();
    void SendChat(std::string_view text) const;  // under the driver's name, to everybody
    void DrawDebugText(int mode) const;
    bool StartTrackLearning();
    void ReportLearningLap();
    void OnLearningChat(std::string_view text);
    float GetLearnedOffset(const Waypoint& waypoint) const;
    float GetLearnedSpeed(const Waypoint& waypoint) const;

    // --- the parts of a step ---
    Vehicle& GetVehicle() const { return *slot->vehicle; }
    bool IsDriving() const;  // the AI has the car, not a person or the network
    LineProjection ProjectOnLine(const Waypoint& from, const Waypoint& to, const AIDriver& car) const;
    void UpdateSteeringTargets();
    void UpdateLateralTarget();
    void ComputeSteering();
    void ResetLateralOffset();  // sets it so that the car keeps its place on the road
    void ChooseStartLine();
    void RaiseAvoidRateScaled(Side side, float rate);

    void PlanSpeed();
    void ComputePedals();
    void ApplySpeedError(float error, float accelBand, float fullBrakeBand, float brakeStartBand);
    // `followed` is none for a car at the head of its line.
    float GetFollowSpeed(const VehicleSlot* followed, const VehicleSlot* alongside);
    void UpdatePaceFactor();

    void ScanTraffic();
    Relation ClassifyNeighbour(const AIDriver& other, float distance, float lateralGap, float predictedGap,
                               float tailDistance);
    void UpdateTraffic();
    void UpdateEdgeSqueeze();
    void CollectObstacles(const Waypoint& waypoint, float scanTime, float reachableSpeed);
    float AvoidObstacles(const Waypoint& waypoint, float reachableSpeed, float scanDistance);
    bool DecideAroundCar(Neighbour& neighbour);  // true when nothing had to be done
    void LimitSpeedBehind(const Neighbour& neighbour, float margin, float scale, bool hard);
    bool TryLineChangeAround(const Neighbour& neighbour);
    void AskToYield(AIDriver& other, Side passing) const;

    void ShiftGears();
    void UpdateLineAndRecovery();
    void HoldOffTrack();

  private:
    bool CheckHold();  // true: the driver does nothing in this step
    void PreStep();
    void ScheduleMistakes();
    void SetStateForPhase();
    void HandlePreRaceState();
    bool HandleRacingState();  // false: the car has to stand still in this step
    void CheckStuck();
    void RecoverFromSpin();
    void ResumeDriving();

    DriverState state = DriverState::stopped;
    std::array<DriverState, 4> stateHistory{};
};

// What race control keeps of a slot: laps, times, place, penalties.
#pragma once

#include <cstdint>
#include <string_view>

struct GameEvent;

class VehicleSlot;

enum FinishStatus : int32_t { runningVehicle, finishedVehicle, retiredVehicle, disqualifiedVehicle };

class VehicleScoring {
  public:
    VehicleScoring();
    ~VehicleScoring();

    VehicleSlot* slot = nullptr;
    int32_t phase = 0;  // the session's, or 9 waiting for the line, 10 following the safety car
    int32_t laps = 0;   // completed
    int32_t finishStatus = runningVehicle;
    int32_t retirementReason = 0;  // 0 none
    int32_t driverChanges = 0;
    float bestLap = -1;    // s
    float finishTime = 0;  // s from the start to the chequered flag

    int32_t cautionLaps = 0;  // behind the safety car

    // Events about the vehicle.
    void ApplyCheckPointEvent(const GameEvent& event);
    void ApplyDNFEvent(const GameEvent& event);
    void ApplyDisqualifyEvent();
    void ApplyPenaltyEvent(const GameEvent& event, bool live);
    void ApplyServeEvent(const GameEvent& event, bool live);
    void ApplyScoreEvent(const GameEvent& event);
    static std::string_view GetDNFReasonName(int32_t reason);

    // Simulation thread, every eighth step.
    void CheckTrackLimits();
    void CheckBlueFlags();
};

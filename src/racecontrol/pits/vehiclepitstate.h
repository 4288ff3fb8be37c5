// What pit stops keep of a slot: where it is in the pits, its pit menu, the stop under way and its crews.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <memory>
#include <string>

#include "racecontrol/pits/pitmenu.h"
#include "racecontrol/pits/pitparams.h"

class ExitWorker;
struct GameEvent;
class GarageSetup;
class PitCrew;
class TireBrand;
class VehicleSlot;

struct PitStatus {
    enum : int32_t {
        none,
        requested,
        approaching,  // in the pit lane, before its stall
        stopped,      // in the stall
        leaving,      // in the pit lane with no stop to make, also in the garage
    };
};

// The stop under way, or the last one. Times are simulation times in s.
struct PitStop {
    bool accepted = false;  // the work has begun
    float start = 0, end = 0;
    float lastDuration = 0;
    std::string description;  // what takes the time
    std::bitset<PitEntry::count> serviced;
    float fuelAtStart = 0, fuelTarget = 0;  // litres
    float fuelFlowStart = 0;
    float tireWorkStart = 0, tireWorkEnd = 0;
    int32_t tenthsShown = -1;  // on the pit timer
};

class VehiclePitState {
  public:
    VehiclePitState();
    ~VehiclePitState();
    void Reset();  // also deletes the crews

    VehicleSlot* slot = nullptr;

    // --- the way through the pits -------------------------------------------------------------------
    int32_t state = PitStatus::none;
    float stateTime = 0;    // s, when the state last changed
    float requestTime = 0;  // s, when the crew began to get ready; 0 once the player knows that it is ready
    bool inPitLane = true;  // between the entry and the exit of the pits
    bool atPitEntry = false;
    bool exitLineAhead = false;  // was in the pit lane, and has not passed the line at its end
    // What has happened in the current visit to the pit lane.
    bool pitsOpen = true, enteredWithoutCaution = true, stopMade = false;
    bool passesStall = false;   // the autopilot drives past the stall, to serve a drive-through penalty
    bool driveThruDue = false;  // a drive-through penalty was open when the vehicle left the lane
    bool pitView = false;       // the player watches the stop

    bool WantsStop() const { return state >= PitStatus::requested && state <= PitStatus::stopped; }
    void SetState(int32_t newState);  // also tells the other instances
    void ApplyPitStateEvent(const GameEvent& event);
    void RequestPitStop();
    void CancelRequest();
    void TogglePitRequest();  // the player has pressed the control for it
    // `SetDriving` and `SetInGarage` are for a vehicle that was put there, or that messages show there. They
    // tell the other instances nothing.
    void SetDriving();
    void SetInGarage();
    [[nodiscard]] bool CanPitNow() const;  // false while a caution has closed the pits to it
    [[nodiscard]] bool IsServiceAvailable() const;
    void EnterPitLane(bool atLine);
    void LeavePitLane(bool atLine);
    void Update(float now);  // called in every step of the vehicle

    // --- the menu -----------------------------------------------------------------------------------
    PitMenu menu;
    PitParams params;
    PlannedStops plan;
    const TireBrand* tireBrand = nullptr;
    uint32_t displayFlags = 0;  // the `GarageDisplayFlags` of the setup

    void LoadPitMenu(const GarageSetup& setup, bool keepCompounds);
    // Only the fuel, tyres and stops that the setup plans, for a car that has made so many stops.
    void LoadStrategy(const GarageSetup& setup, size_t stopsMade);
    bool ArePitStopsAvailable() const { return !menu[PitEntry::pitStops].shown; }
    bool IsStopGoSelected() const { return menu[PitEntry::stopGo].index > 0; }
    void IncrementEntry(int entry);
    void DecrementEntry(int entry);
    void FormatEntryTexts();
    void SetStopGoEntry(bool outstanding);
    void SetDriverEntry(int driver);
    void RaiseDamageRepair(int level);    // raises it to this `RepairLevel` if offered; `none` resets it
    void SetFuelChoice(double litres);    // litres to add or to have after the stop, as the profile says
    void SetFuelAfterStop(float litres);  // chooses the refill that leaves so many litres in the tank
    float GetFuelAfterStop() const;       // litres in the tank after the stop, by the fuel entry
    // Choice 1, 2, ... of a tyre entry as an index in the compounds of the brand; -1 when there is no such
    // choice.
    int GetCompoundChoice(int choice, int entry) const;
    int FindCompoundChoice(int compound, int entry) const;  // 0 when it is not offered
    void CountCompoundChoices();
    // Gives the compound, or the one that the pit menu offers in its place.
    int LegalizeCompound(int wheel, int compound) const;
    void ApplyQualCompoundsEvent(const GameEvent& event);
    void CheckPlannedStops();
    int32_t GetNextPlannedStopLap() const;  // -1 none

    // --- the stop -----------------------------------------------------------------------------------
    PitStop stop;

    void StartPitStop(float now);
    // Does most of the work at once, and gives the time in s for which the vehicle has to stand.
    float ExecutePitStop();
    void StepPitStop(float now);
    void BreakOffStop();  // lets down a vehicle that stands in its stall, and lets it go

    // --- the crews ----------------------------------------------------------------------------------
    std::unique_ptr<PitCrew> normalCrew, tenSecondCrew;
    PitCrew* activeCrew = nullptr;
    std::unique_ptr<ExitWorker> exitWorker;  // only for the player's vehicle

    void LoadPitCrew();  // calls `Reset` first
    void ChooseCrew();
    void SwitchCrew(PitCrew* crew);
    void ShowCrewForStop(bool working);
    void PostExitWorker();  // holds the player's car at the garage until the lane is free
    void UpdateCrews(float frameTime, float now);  // main thread, every frame

  private:
    void TakeState(int32_t newState, float time);
    void EndPitView();
};

void ShowPitSpeedLimit();  // in the message centre; nothing when there is no limit

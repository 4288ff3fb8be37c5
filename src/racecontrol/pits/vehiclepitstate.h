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
    float fuelAtStart = 0, fuelTarget = 0;  // l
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
    float stateTime = 0;    // s, of the last change
    float requestTime = 0;  // s, since when the crew gets ready; 0 once the player was told that it is
    bool inPitLane = true;  // between its entry and its exit
    bool atPitEntry = false;
    bool exitLineAhead = false;  // it was in the pit lane, and has not passed the line at its end
    // Of this visit to the pit lane.
    bool pitsOpen = true, enteredWithoutCaution = true, stopMade = false;
    bool passesStall = false;   // the automatic pit lane does, for only that serves a drive-through
    bool driveThruDue = false;  // as it left the lane, before it is judged for its speed there
    bool pitView = false;       // the player watches the stop

    bool WantsStop() const { return state >= PitStatus::requested && state <= PitStatus::stopped; }
    void SetState(int32_t newState);  // and tells the other instances
    void ApplyPitStateEvent(const GameEvent& event);
    void RequestPitStop();
    void CancelRequest();
    void TogglePitRequest();  // the player's control
    // When the slot restarts; nobody is told.
    void SetDriving();
    void SetInGarage();
    [[nodiscard]] bool CanPitNow() const;  // a caution may have closed the pits
    [[nodiscard]] bool IsServiceAvailable() const;
    void EnterPitLane(bool atLine);
    void LeavePitLane(bool atLine);
    void Update(float now);  // from the vehicle's step

    // --- the menu -----------------------------------------------------------------------------------
    PitMenu menu;
    PitParams params;
    PlannedStops plan;
    const TireBrand* tireBrand = nullptr;
    uint32_t displayFlags = 0;  // the setup's

    void LoadPitMenu(const GarageSetup& setup, bool keepCompounds);
    bool ArePitStopsAvailable() const { return !menu[PitEntry::pitStops].shown; }
    bool IsStopGoSelected() const { return menu[PitEntry::stopGo].index > 0; }
    void IncrementEntry(int entry);
    void DecrementEntry(int entry);
    void FormatEntryTexts();
    void SetStopGoEntry(bool outstanding);
    void SetDriverEntry(int driver);
    void RaiseDamageRepair(int level);    // a `RepairLevel` for the next stop; none resets it
    void SetFuelChoice(double litres);    // to add, or in all, as the profile has it
    void SetFuelAfterStop(float litres);  // asks for as much as is missing
    float GetFuelAfterStop() const;       // l that the fuel entry asks for
    // Index in the brand of a tyre entry's choice 1, 2, ...; -1 for none.
    int GetCompoundChoice(int choice, int entry) const;
    int FindCompoundChoice(int compound, int entry) const;  // 0 when it is not offered
    void CountCompoundChoices();
    // The compound, or the one that the pit menu offers in its place.
    int LegalizeCompound(int wheel, int compound) const;
    void ApplyQualCompoundsEvent(const GameEvent& event);
    void CheckPlannedStops();
    int32_t GetNextPlannedStopLap() const;  // -1 none

    // --- the stop -----------------------------------------------------------------------------------
    PitStop stop;

    void StartPitStop(float now);
    float ExecutePitStop();  // does most of the work at once; gives the seconds that it takes
    void StepPitStop(float now);
    void BreakOffStop();  // lets a vehicle that stands in its stall down and go

    // --- the crews ----------------------------------------------------------------------------------
    std::unique_ptr<PitCrew> normalCrew, tenSecondCrew;
    PitCrew* activeCrew = nullptr;
    std::unique_ptr<ExitWorker> exitWorker;  // of the player's vehicle

    void LoadPitCrew();  // resets all of this record first
    void ChooseCrew();
    void SwitchCrew(PitCrew* crew);
    void ShowCrewForStop(bool working);
    void
    PostExitWorker();  // the player goes from the garage to driving: he holds the car until the lane is free
    void UpdateCrews(float frameTime, float now);  // main thread, every frame

  private:
    void TakeState(int32_t newState, float time);
    void EndPitView();
};

void ShowPitSpeedLimit();  // in the message centre, when there is one

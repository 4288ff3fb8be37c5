// Keeps the vehicle slots in line with the player table and the host's AI: loads the vehicles of those who
// come, and unloads those of who have gone. Loading is the main thread's work, under the game and step locks.
#pragma once

#include <array>
#include <bitset>
#include <span>

#include "game/vehicleslot.h"

struct NetPlayerInfo;

class NetVehicles {
  public:
    void Reset();    // called while no track is loaded: all slots are empty
    void Restart();  // called when a session begins
    void Follow();   // called after a rebuild of the player table; hands what is due to the main thread

    // False when the vehicle cannot be loaded. One that is not installed is refused by a host; a client shows
    // another in its place.
    bool LoadSlot(int slot, const NetPlayerInfo& driver, int node);  // `noNode` for the AI
    bool UnloadSlot(int slot, bool tell = true);  // tells this node that he has left; false for an empty one
    // Whether the slot's driver has left a race; the vehicle stays in its garage, and in the results.
    [[nodiscard]] bool IsStored(int slot) const { return stored[size_t(slot)]; }
    [[nodiscard]] int CountDriven() const;  // all that are loaded, without the stored ones

  private:
    static std::span<VehicleSlot> GetField();

    enum class Task { none, load, unload, store, seatDrivers };
    Task FindTask(const VehicleSlot& slot) const;
    void DoTasks();
    void LoadWanted(int slot);
    void SeatDrivers(VehicleSlot& slot);
    void StoreInGarage(VehicleSlot& slot);
    static void LookAwayFrom(const VehicleSlot& slot);

    using SlotSet = std::bitset<VehicleSlot::fieldCount>;
    SlotSet stored, failed;  // failed: not tried again until its driver has gone
    std::array<int, VehicleSlot::fieldCount> drivenFrom{};  // node of each vehicle's driver; none for the AI
    bool tasksPosted = false;
};

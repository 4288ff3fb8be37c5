// The running order behind the safety car and in the formation lap: one or two lines of vehicles, each of
// which knows whom it follows. The authority keeps it; clients ask for changes and get it sent.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "foundation/boundedlist.h"

struct GameEvent;
class VehicleSlot;

class OrderLine {
  public:
    static constexpr int capacity = 104;
    static constexpr int none = -2;  // for a slot or an index

    struct Entry {
        int16_t slot = none, followed = none;
        float key = -1;  // s, when the vehicle joined
    };

    void Clear() { entries.clear(); }
    int Count() const { return int(entries.size()); }
    int SlotAt(int index) const { return index >= 0 && index < Count() ? EntryAt(index).slot : none; }
    const Entry& EntryAt(int index) const { return entries[size_t(index)]; }
    int Find(int slot) const;
    int FollowedSlotOf(int slot) const;
    // At the end, or before a vehicle that joined up to a second later.
    void Insert(float key, int slot, bool append);
    bool Remove(int slot);
    // Vehicles that have dropped back are passed over. True when one is to follow another that it has not
    // yet got behind.
    bool UpdateFollowing();

    BoundedList<Entry, capacity> entries;
};

class TrackOrder {
  public:
    bool twoLines = false;
    OrderLine first;  // the pole line of a formation, the lead lap at a restart
    OrderLine second;
    float lastChange = 0;  // s
    // s; a refresh waits until a second after it. Scoring moves it ahead when a vehicle takes the caution.
    float lastRefresh = -10;

    void Clear();
    void BuildFromGrid();
    void Add(VehicleSlot& slot, float key);  // the key is the time at which it crossed the line
    void Remove(VehicleSlot& slot);
    void MoveToBack(VehicleSlot& slot);

    const VehicleSlot* GetFollowedSlot(const VehicleSlot& slot) const;  // none for the first one or outside
    const VehicleSlot* GetAlongside(const VehicleSlot& slot) const;     // in the other line, or none
    bool IsInFirstLine(const VehicleSlot& slot) const;
    bool Contains(const VehicleSlot& slot) const;
    bool IsLast(const VehicleSlot& slot) const;  // of its line
    VehicleSlot* SlotAtIndex(int index) const;   // of the first line, else of the second, else none

    // --- the authority ---
    bool SplitLapped(int32_t lapsToGo);  // into the second line; true when there were any
    void RebuildForRestart();            // sends those with a penalty to the end of the longest line
    void SendToEndOfFirstLine(const VehicleSlot& slot);
    void Refresh();
    void Broadcast();

    void ApplyBroadcast(const GameEvent& event);

  private:
    using Payload = BoundedList<uint8_t, 2 * OrderLine::capacity>;
    Payload lastPayload;

    void UpdateFollowing(OrderLine& line);
    OrderLine& GetLongerLine() { return second.Count() > first.Count() ? second : first; }
    void FollowFrozenOrder();
    void NotePayload(std::span<const uint8_t> payload);
};

inline TrackOrder trackOrder;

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
    static constexpr int none = -2;  // no slot, or no index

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
    // Adds a slot that joined at the time `key`: at the end or, unless `append` is set, before the first slot
    // that joined less than a second later.
    void Insert(float key, int slot, bool append);
    bool Remove(int slot);
    // Works out whom each vehicle follows. Those that have dropped back are passed over. True when a vehicle
    // is now to follow another that it has not yet got behind.
    bool UpdateFollowing();

    BoundedList<Entry, capacity> entries;
};

class TrackOrder {
  public:
    bool twoLines = false;
    OrderLine first;  // the line of the foremost grid place in a formation, the lead lap at a restart
    OrderLine second;
    float lastChange = 0;  // s
    // s, when the order was last refreshed; the next refresh comes a second later. Scoring moves this ahead
    // when a vehicle of the queue crosses the finish line, so that the order can settle first.
    float lastRefresh = -10;

    void Clear();
    void BuildFromGrid();
    void Add(VehicleSlot& slot, float key);  // the key is the time at which it crossed the line
    void Remove(VehicleSlot& slot);
    void MoveToBack(VehicleSlot& slot);

    const VehicleSlot* GetFollowedSlot(const VehicleSlot& slot) const;  // none for the head of a line
    const VehicleSlot* GetAlongside(const VehicleSlot& slot) const;     // in the other line; may be none
    bool IsInFirstLine(const VehicleSlot& slot) const;
    bool Contains(const VehicleSlot& slot) const;
    bool IsLast(const VehicleSlot& slot) const;  // in its line
    VehicleSlot* SlotAtIndex(int index) const;   // from the second line when the first is too short

    // --- the authority ---
    bool SplitLapped(int32_t lapsToGo);  // moves lapped vehicles to the second line; true when there are any
    void RebuildForRestart();            // moves vehicles with a longest line penalty to the end of that line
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

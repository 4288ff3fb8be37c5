// The order that is frozen when a yellow comes out.
#pragma once

#include <cstdint>

#include "foundation/boundedlist.h"

class VehicleSlot;

// The field as it ran when the yellow came out, the leader first.
struct FrozenOrder {
    struct Entry {
        int32_t slot = 0;
        double distance = 0;  // m since the start
    };
    BoundedList<Entry, 104> entries;

    void Freeze();
    void DropAbsent();                       // vehicles that have left or are in the pit lane
    void DropBack(const VehicleSlot& slot);  // puts the vehicle behind those that have passed it since
    int Find(int slot) const;                // -1 when the slot is not in the order
};

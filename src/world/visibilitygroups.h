// Groups of a track's objects that are loaded or shown together, by the detail and the session.
#pragma once

#include <cstdint>

// Bits of the visibility groups, switched on and off together.
struct GroupSwitches {
    uint32_t on, off;
};
inline void ApplyGroups(void (*set)(uint32_t, bool), const GroupSwitches& switches) {
    set(switches.on, true);
    set(switches.off, false);
}

// Where a vehicle may open the flap of its rear wing.
#include <algorithm>

#include "game/dynman.h"
#include "game/physicsthread.h"

int DynMan::GetRearFlapState(const VehicleSlot& slot) const {
    if (!rearFlapsInSession) return 0;
    if (rearFlapZones.empty()) return rearFlapMayOpen;
    // The best zone counts: states 0, 2 and 1 give 2.
    int state = 0;
    for (const RearFlapZone& zone : rearFlapZones)
        if (size_t(slot.index) < zone.states.size())
            state = std::max(state, int(zone.states[size_t(slot.index)]));
    return state;
}

void DynMan::ClearRearFlapStates() {
    Expect(HoldsSteps());
    // The zones themselves stay. An emptied list would allow the flap everywhere.
    for (RearFlapZone& zone : rearFlapZones) zone.states.fill(0);
}

// An administrator moves a driver on the grid.
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/adminorder.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/session/netopponents.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "vehicle/vehicle.h"

void MoveOnGrid(int slot, int position) {
    VehicleSlot* moved = field::Find(slot);
    if (!moved || game->GetSession() != SessionNumber::warmup || position < 1 ||
        position > VehicleSlot::fieldCount)
        return;
    const int old = moved->gridNumber;
    for (VehicleSlot& other : field::Slots()) {
        if (other.gridNumber >= position && other.gridNumber < old)
            ++other.gridNumber;
        else if (other.gridNumber > old && other.gridNumber <= position)
            --other.gridNumber;
    }
    moved->gridNumber = position;
    netComm->opponents->MarkGridEdited();
    netComm->chat->SendControlMessage({ControlMessage::movedOnGrid, position, moved->GetDriverName()});
}

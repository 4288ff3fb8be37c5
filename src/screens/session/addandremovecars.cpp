/*
 * Lets the buttons remove a driver from a running session or add an AI opponent to it. In a
 * network game the work is handed to netComm; otherwise the helpers here change the vehicle slots,
 * places and grid themselves. The same checks that disable the buttons are made again on a click.
 * Changes to the slots of an offline game are queued with RunOnMainThread, so they need not be
 * done when OnClick returns.
 */
#include "screens/session/addandremovecars.h"

#include "content/catalogue/vehiclecatalogue.h"
#include "content/opponentfield.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/kicks.h"
#include "multiplayer/session/netopponents.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "screens/session/selectedvehicle.h"
#include "ui/optionsscreens.h"
#include "vehicle/vehicle.h"

namespace {

// Takes the car out of the track order and unloads it before the slot map is rebuilt, then closes
// the gaps that it leaves. The slot's own grid number and place must stay as they are until the
// loop is done, since the others are compared with them.
void RemoveOffline(VehicleSlot& slot) {
    trackOrder.Remove(slot);
    slot.Unload();
    slot.vehicle->SetControlMode(unloadedVehicle);
    dynMan->BuildSlotMap();
    // Those behind move up by one, in grid and place separately. If the car in place 3 of 5 goes,
    // 4 becomes 3 and 5 becomes 4, while 1 and 2 stay.
    for (VehicleSlot& other : field::Slots()) {
        if (other.gridNumber > slot.gridNumber) --other.gridNumber;
        if (other.scoring->place > slot.scoring->place) other.scoring->SetPlace(other.scoring->place - 1);
    }
    // The view must not stay on the emptied slot, so it moves to the player's car, or to slot 0 if
    // that is not active.
    if (dynMan->GetViewedSlot() == &slot)
        dynMan->SetViewedSlot(IsPlayerVehicleActive() ? dynMan->GetPlayerSlot() : dynMan->GetSlot(0));
}

// Puts an AI car into the first slot not in use; the caller must see to it that there is one.
// Returns false if the slot cannot be initialised, after marking it as unloaded again.
bool LoadOpponent(const VehicleEntry& vehicle) {
    VehicleSlot& slot = *std::ranges::find(dynMan->slots, false, &VehicleSlot::IsInUse);
    slot.vehicle->SetControlMode(aiKinematic);
    slot.driverKind = DriverKind::ai;
    slot.playerControl = false;  // a person may have had the slot in an online session
    slot.SetVehicle(vehicle.catalogueIndex);
    AssignAIDriverName(slot);
    dynMan->BuildSlotMap();
    // The count is taken after the slot map has been rebuilt, and serves as both place and grid
    // number, which puts the newcomer last.
    slot.gridNumber = slot.scoring->SetPlace(dynMan->GetActiveCount());
    if (!slot.Init()) {
        slot.vehicle->SetControlMode(unloadedVehicle);
        dynMan->BuildSlotMap();
        return false;
    }
    slot.scoring->StartSession();
    steward->BuildStartingGrid(slot.index);
    slot.Restart(true, true);
    dynMan->ProcessPluginCommentary();
    return true;
}

}  // namespace

// --- out of the field -----------------------------------------------------------------------------

VehicleSlot* Options_KickButton::FindTarget() {
    // Null means that there is nobody to remove: the button is then disabled, and a click has no
    // effect.
    if (!game->IsRunning()) return nullptr;
    if (game->GameMode() == grandPrixMode) return FindSelectedVehicle({APP_Unique_SelBox_RaceGrid});
    if (game->GameMode() != multiplayerMode) return nullptr;
    return FindSelectedVehicle({APP_Unique_SelBox_HostRaceGrid, APP_Unique_SelBox_RaceGrid_Monitor_IRC,
                                APP_Unique_SelBox_HostRaceGrid_IRC});
}

int Options_KickButton::OnClick() {
    // The target is looked up when the main thread gets to this, not at the moment of the click,
    // so a slot that is no longer selected by then is not removed.
    game->RunOnMainThread([] {
        VehicleSlot* slot = FindTarget();
        if (!slot) return;
        if (IsNetworkGame()) {
            // A network game leaves the removal to netComm. Offline, the player's own car and the
            // last car on the track are kept.
            netComm->boots->RemoveSlotOccupant(slot->index, true);
        } else if (!slot->IsPlayer() && dynMan->GetActiveCount() > 1) {
            RemoveOffline(*slot);
        }
    });
    return handled;
}

// --- into it --------------------------------------------------------------------------------------

void Options_AddAIButton::OnPageEnter() {
    Options_ClickButton::OnPageEnter();
    // Read once for each visit to the page. Until the first visit it is 0, which lets no car be
    // added offline.
    slotLimit = NetOpponents::GetMaxVehicles();
}

// Online only the host may add, within what NetOpponents allows. Offline it must be a weekend,
// outside the race, with fewer active cars than slotLimit.
bool Options_AddAIButton::CanAddAI() const {
    if (!game->IsRunning()) return false;
    if (game->GameMode() == multiplayerMode) return netComm->IsHosting() && netComm->opponents->CanAddAI(1);
    return game->GameMode() == grandPrixMode && !game->IsRaceSession() &&
           dynMan->GetActiveCount() < slotLimit;
}

int Options_AddAIButton::OnClick() {
    if (CanAddAI())
        game->GameMode() == multiplayerMode ? netComm->opponents->AddAIToNetGame(1) : AddOffline();
    return handled;
}

// Hands the vehicle files already in the field to GenerateOpponents together with the player's
// filter, and asks for one more. If none comes back, the player is sent to a page that says so.
void Options_AddAIButton::AddOffline() {
    std::vector<std::string> present;
    for (const VehicleSlot& slot : field::Slots()) present.push_back(slot.vehicleFile);
    const VehicleEntry* vehicle =
        GetListedVehicle(GenerateOpponents(1, present, playerFile->GetVehicleFilter()), 0);
    if (!vehicle) {
        constexpr const char* noOpponents = "NO_OPPONENTS";
        if (!GoToPage(noOpponents))
            TRACE(1, "code trying to goto a page that doesn't exist: %s", noOpponents);
        return;
    }
    // Only the pointer is captured, so the entry must still exist when the main thread runs this.
    game->RunOnMainThread([vehicle] {
        if (!LoadOpponent(*vehicle))
            TRACE(1, "Could not generate multiplayer AI opponent with vehicle file \"%s\"",
                  vehicle->file.c_str());
    });
}

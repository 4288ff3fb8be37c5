/*
 * Searches the lists in the order given and returns the first vehicle that one of them has
 * selected, or null. Lists that do not exist or were not shown last are passed over.
 */
#include "screens/session/selectedvehicle.h"

#include "racecontrol/field.h"
#include "screens/frontend.h"
#include "screens/session/standingslist.h"

VehicleSlot* FindSelectedVehicle(std::initializer_list<WidgetType> raceGrids) {
    for (const WidgetType type : raceGrids) {
        const auto* grid = GetUniqueWidget<Options_SelboxRaceGrid>(type);
        if (!grid || !grid->WasShownLast()) continue;
        // No selection becomes -1, and a null from `Find` sends the search on to the next list.
        if (VehicleSlot* slot = field::Find(grid->GetSelectedSlot().value_or(-1))) return slot;
    }
    return nullptr;
}

VehicleSlot* FindSelectedVehicle() {
    return FindSelectedVehicle({APP_Unique_SelBox_RaceGrid, APP_Unique_SelBox_ClientRaceGrid,
                                APP_Unique_SelBox_PostRaceGrid, APP_Unique_SelBox_RaceGrid_Monitor_IRC,
                                APP_Unique_SelBox_HostRaceGrid_IRC, APP_Unique_SelBox_ClientRaceGrid_IRC,
                                APP_Unique_SelBox_HostRaceGrid});
}

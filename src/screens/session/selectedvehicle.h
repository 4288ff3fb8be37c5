// What the player has picked in one of the lists of the session's vehicles.
#pragma once

#include <initializer_list>

#include "screens/widgettype.h"

class VehicleSlot;

// In the first of these lists that has a selection, or in any. Lists on other pages count as long as the page
// that shows has none. None also while a list shows laps.
VehicleSlot* FindSelectedVehicle(std::initializer_list<WidgetType> raceGrids);
VehicleSlot* FindSelectedVehicle();

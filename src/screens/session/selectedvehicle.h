// What the player has picked in one of the lists of the session's vehicles.
#pragma once

#include <initializer_list>

#include "screens/widgettype.h"

class VehicleSlot;

// In the first of these lists that has a selection, or in any. What is selected on a page that is not shown
// was not meant. None also while a list shows laps.
VehicleSlot* FindSelectedVehicle(std::initializer_list<WidgetType> raceGrids);
VehicleSlot* FindSelectedVehicle();

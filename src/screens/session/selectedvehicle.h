// What the player has picked in one of the lists of the session's vehicles.
#pragma once

#include <initializer_list>

#include "screens/widgettype.h"

class VehicleSlot;

// The vehicle that is selected in the first of these lists that has a selection; without an argument, in any
// list. Only lists on the page that shows count, or those on the last page that had any. A list that shows
// laps has no selection.
VehicleSlot* FindSelectedVehicle(std::initializer_list<WidgetType> raceGrids);
VehicleSlot* FindSelectedVehicle();

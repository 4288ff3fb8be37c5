// What the player has picked in one of the lists of the session's vehicles.
#pragma once

#include <initializer_list>

#include "screens/widgettype.h"

class VehicleSlot;

// In the first of these lists that has a selection, or in any. Only those count that stand on the page that
// shows, or on the last one that had any. None also while a list shows laps.
VehicleSlot* FindSelectedVehicle(std::initializer_list<WidgetType> raceGrids);
VehicleSlot* FindSelectedVehicle();

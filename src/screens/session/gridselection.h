// What the player has picked in one of the lists of the session's vehicles.
#pragma once

class Options_BaseGizmo;
class VehicleSlot;

// None without a selection, while the list shows laps, and for a widget of another kind.
VehicleSlot* GetSelectedVehicle(const Options_BaseGizmo& raceGrid);

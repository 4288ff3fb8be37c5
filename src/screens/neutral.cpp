// Answers for what is not built yet: the pieces that stand here are missing.
#include "screens/session/gridselection.h"

VehicleSlot* GetSelectedVehicle(const Options_BaseGizmo&) { return nullptr; }

// Answers for what is not built yet: the pieces that stand here are missing. They need the vehicles.
#include "game/dynman.h"
#include "game/events/locationstate.h"

void DynMan::ControlPass() {}
void DynMan::UpdateFrame() {}
void DynMan::UpdateVehicleFrame(VehicleSlot&) {}
void DynMan::SendPluginTelemetry() {}
void DynMan::ProcessPluginCommentary() {}
void DynMan::DrawFlowDebug() {}

// Reports success, as there is nothing here that could fail.
bool VehicleSlot::Init() { return true; }
void VehicleSlot::Restart(bool, bool) {}
void VehicleSlot::ResetToStart(bool) {}
void VehicleSlot::Unload() {}
void VehicleSlot::ToggleAIControl() {}
void VehicleSlot::SetShown(bool on) { shown = on; }
// Returned by value, so the caller may post it without regard to the slot's lifetime.
GameEvent VehicleSlot::PackState(double time) const {
    GameEvent event;
    // The time is narrowed to float here, and the slot's index goes into the event with it.
    event.Init(Delivery::repeated, EventCategory::location, float(time), LocationState::TypeOfGear(0),
               LocationState::size, index);
    // Writes a default-constructed state, so the events of two vehicles differ only in time and
    // index.
    LocationState().Write(event);
    return event;
}
void VehicleSlot::ApplyState(const GameEvent&, double) {}

bool VehicleSlotFaultA(const VehicleSlot&) { return false; }
bool VehicleSlotFaultB(const VehicleSlot&) { return false; }

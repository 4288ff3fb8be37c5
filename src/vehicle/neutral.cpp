// Answers for what is not built yet: the pieces that stand here are missing.
#include "vehicle/vehicle.h"

Vehicle::Vehicle() = default;
Vehicle::~Vehicle() = default;
void Vehicle::Step(double) {}
void Vehicle::ReadModelState() {}
void Vehicle::UpdateWearAndFailures() {}
void Vehicle::UpdateRecovery() {}
void Vehicle::CheckRetirement() {}
void Vehicle::UpdateBrakeTemperatures() {}
void Vehicle::PostTerrainEvent() {}
void Vehicle::FillFrameState() {}
void Vehicle::SetReferencePose(const Vec3&, const Vec3&, bool) {}
void Vehicle::LinkSlot(VehicleSlot&) {}

// Answers for what is not built yet: the pieces that stand here are missing.
#include "vehicle/vehicle.h"

void Vehicle::ClearCollisionForce() {}
Vehicle::Sphere Vehicle::UpdateCollisionGeometry() { return {}; }
void Vehicle::AddCollisionImpulse(const Vec3&, const Vec3&) {}
void Vehicle::ApplyCollisionDamage() {}
void Vehicle::ApplyCollisionResult() {}
void Vehicle::DetachPart(int) {}
void Vehicle::Step(double) {}
void Vehicle::ReadModelState() {}
void Vehicle::UpdateWearAndFailures() {}
void Vehicle::UpdateRecovery() {}
void Vehicle::CheckRetirement() {}
void Vehicle::UpdateBrakeTemperatures() {}
void Vehicle::PostTerrainEvent() {}
void Vehicle::FillFrameState() {}
void Vehicle::SetReferencePose(const Vec3&, const Vec3&, bool) {}
void Vehicle::ReportModelStatus() {}
void Vehicle::SetFailureReason(FailureReason) {}

void Vehicle::Repair(bool) {}
void Vehicle::ClearFailureReason(FailureReason) {}
void Vehicle::PostShiftSound(bool) {}
void Vehicle::OnDownshift(int) {}
void Vehicle::EmitWheelSparks(int, const Vec3&) {}
Vec3 Vehicle::GetReferencePosition() const { return {}; }
Vec3 Vehicle::GetWorldVelocity() const { return {}; }

// Answers for what is not built yet: the pieces that stand here are missing.
#include "vehicle/highdetailvehicle.h"
#include "vehicle/vehicle.h"

#include "sound/vehiclesound.h"
#include "world/vehiclegraphics.h"

Vehicle::Vehicle() : graphics(std::make_unique<VehicleGraphics>()), sound(std::make_unique<VehicleSound>()) {}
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
void Vehicle::ReportModelStatus() {}
void Vehicle::SetFailureReason(FailureReason) {}

// --- the second half of the high-detail vehicle ----------------------------------------------------
void HighDetailVehicle::Load(VehicleSlot& slot) { owner = &slot; }
void HighDetailVehicle::Release() {}
void HighDetailVehicle::Place(const Vec3d&, const Vec3d&) {}
void HighDetailVehicle::StopMotion() {}
void HighDetailVehicle::Step(double, bool) {}
void HighDetailVehicle::AddCollisionForceAtPoint(const Vec3d&, const Vec3d&) {}
void HighDetailVehicle::MoveBy(const Vec3d&, const Matrix33d&) {}
double HighDetailVehicle::GetFuelPressure() const { return 0; }
void HighDetailVehicle::SetSpeedLimiter(bool, bool) {}
void HighDetailVehicle::AdjustFrontAntiSway(int) {}
void HighDetailVehicle::AdjustRearAntiSway(int) {}
void HighDetailVehicle::AdjustBrakeBias(int) {}
void HighDetailVehicle::AdjustEngineBoost(int) {}
void HighDetailVehicle::ApplyBoostLevel(int) {}
void HighDetailVehicle::RequestGear(int, int) {}
double HighDetailVehicle::GetWheelHeight(int) const { return 0; }
WheelPose HighDetailVehicle::GetWheelPose(int) const { return {}; }
TireRingPose HighDetailVehicle::GetTireRingPose(int) const { return {}; }
void HighDetailVehicle::GetTireContactSamples(int, int, std::span<uint16_t>) const {}
void HighDetailVehicle::GetWheelTelemetry(int, PluginWheelTelemetry&) const {}
Vec3d HighDetailVehicle::GetAngularAcceleration() const { return {}; }
void HighDetailVehicle::StartEngine(bool) {}
void HighDetailVehicle::StopEngine() {}
void HighDetailVehicle::BlowEngine() {}
void HighDetailVehicle::SetVelocity(const Vec3d&) {}
void HighDetailVehicle::SetAnchors(const std::array<double, 4>&) {}
void HighDetailVehicle::SetWheelDamage(int, double) {}
void HighDetailVehicle::SetPackedState(const PackedVehicleState&) {}
PackedVehicleState HighDetailVehicle::GetPackedState() const { return {}; }
void HighDetailVehicle::GetWheelEffects(VehicleEffects&) const {}
void HighDetailVehicle::DrawTireContactDisplay() {}
void HighDetailVehicle::DrawDebugOverlay() {}
void HighDetailVehicle::DrawEditorOverlay(int) {}
void HighDetailVehicle::ComputeTireForce(HighDetailWheel&, double) {}
void HighDetailVehicle::SetWheelAttached(int, bool) {}
bool HighDetailVehicle::CanStartEngine() const { return false; }
void Vehicle::Repair(bool) {}

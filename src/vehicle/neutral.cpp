// Answers for what is not built yet: the pieces that stand here are missing.
#include "vehicle/vehicle.h"

using V = Vehicle;
float VehicleMotion::GetInverseEffectiveMass(const Vec3&, const Vec3&) const { return 0; }
float SimplifiedEngine::GetReferenceEngineTorque(float, float) const { return 0; }
float SimplifiedEngine::GetEngineTorque(float, float, float, float) const { return 0; }
float SimplifiedEngine::GetNeutralThrottle() const { return 0; }
void SimplifiedEngine::SetBoostLevel(int32_t) {}
float SimplifiedGearbox::GetDrivenSpeedRatio() const { return 0; }
float PerformanceTables::Table::At(float) const { return 0; }
float PerformanceTables::GetBrakingDeceleration(float) const { return 0; }
float VehicleWheelState::GetUsableTorque() const { return 0; }
void V::SetControlMode(int32_t mode, bool) { controlMode = mode; }
auto V::Load(bool) -> bool { return {}; }
auto V::BuildCollisionBody() -> void {}
auto V::ClearCollisionBody() -> void {}
auto V::ComputeAIPathSpeeds() -> void {}
auto V::Step(double) -> void {}
auto V::StepSimplified() -> void {}
auto V::ReadModelState() -> void {}
auto V::UpdateWearAndFailures() -> void {}
auto V::UpdateRecovery() -> void {}
auto V::CheckRetirement() -> void {}
auto V::UpdateBrakeTemperatures() -> void {}
auto V::SetWind(const Vec3&, const Vec3&) -> void {}
auto V::ApplyRemoteState(const LocationState&, int32_t) -> void {}
auto V::ApplyRemoteEngineState(float, float, float) -> void {}
auto V::ComputeRemoteDriveForce(const LocationState&, bool) const -> DriveValues { return {}; }
auto V::ShiftToGear(int32_t) -> void {}
auto V::StartEngine(bool) -> void {}
auto V::StopEngine() -> void {}
auto V::StopMotion() -> void {}
auto V::SetForwardSpeed(float) -> void {}
auto V::SetVelocity(const Vec3&) -> void {}
auto V::SetFuel(float) -> void {}
auto V::SetTyreCompound(int, int, bool, bool) -> void {}
auto V::SetTyreCompounds(int, int, bool, bool) -> void {}
auto V::NeedsTyreChange(int) const -> bool { return {}; }
auto V::SetHold(bool) -> void {}
auto V::SetJackLift(const std::array<float, 4>&) -> void {}
auto V::SetPitLimiter(bool) -> void {}
auto V::IsSpeedLimiterOn() const -> bool { return {}; }
auto V::SetModelSetting(int, double) -> void {}
auto V::SetModelWheelSetting(int, int, double) -> void {}
auto V::GetModelEngineValue() const -> float { return {}; }
auto V::GetReferenceOffset() const -> Vec3 { return {}; }
auto V::SetReferencePose(const Vec3&, const Vec3&, bool) -> void {}
auto V::GetPositionForReference(const Vec3&, const Vec3&) const -> Vec3 { return {}; }
auto V::GetWheelbaseCentre() const -> Pose { return {}; }
auto V::GetFrontPoint() const -> Vec3 { return {}; }
auto V::GetNearestWaypointAt(const Vec3&) const -> const Waypoint* { return {}; }
auto V::GetTrackDistance() const -> float { return {}; }
auto V::GetLapDistance() const -> float { return {}; }
auto V::GetLapTimeAtPosition() const -> float { return {}; }
auto V::GetHeadingCosine() const -> float { return {}; }
auto V::IsInGarage() const -> bool { return {}; }
auto V::IsOnPitLane() const -> bool { return {}; }
auto V::IsOffPath() const -> bool { return {}; }
auto V::QueryRideHeight(const Vec3&) -> std::optional<float> { return {}; }
auto V::GetContactStep(const Vec3&, const Vec3&, float) const -> double { return {}; }
auto V::ComputeRightingImpulse(bool) const -> Wrench { return {}; }
auto V::ReturnToGarageAlongPitLane() -> void {}
auto V::ComputePerformanceTables(bool) -> void {}
auto V::ScalePerformance(float) -> void {}
auto V::EstimateAccelerationDetailed(float, float, float, const Vec3&, float) const -> Drive { return {}; }
auto V::EstimateAcceleration(float, float, float, const Vec3&, float) const -> float { return {}; }
auto V::EstimateDeceleration(float, float, float, const Vec3&, float) const -> float { return {}; }
auto V::EstimateCornerSpeed(const Vec3&, float, float, float) const -> float { return {}; }
auto V::GetHoldSpeedThrottle() const -> float { return {}; }
auto V::GetWindDrag() const -> float { return {}; }
auto V::GetLockupBrake() const -> float { return {}; }
auto V::GetTractionThrottle() const -> float { return {}; }
auto V::GetSurfaceGripFactor(const std::array<int32_t, 3>&) const -> SurfaceGrip { return {}; }
auto V::ClearCollisionForce() -> void {}
auto V::UpdateCollisionGeometry() -> Sphere { return {}; }
auto V::SyncCollisionBody() -> void {}
auto V::AddCollisionImpulse(const Vec3&, const Vec3&) -> void {}
auto V::ApplyCollisionDamage() -> void {}
auto V::ApplyCollisionResult() -> void {}
auto V::DetachPart(int) -> void {}
auto V::ReattachPart(int) -> void {}
auto V::AddBodyDamage(float) -> void {}
auto V::DamageZone(Zone, float) -> void {}
auto V::DamageEngine() -> void {}
auto V::Repair(bool) -> void {}
auto V::GetAeroDamage() const -> float { return {}; }
auto V::HasMechanicalDamage() const -> float { return {}; }
auto V::SetFailureReason(FailureReason) -> void {}
auto V::ClearFailureReason(FailureReason) -> void {}
auto V::ReportModelStatus() -> void {}
auto V::FillFrameState() -> void {}
auto V::FillWheelEffects() -> void {}
auto V::FillPluginTelemetry(PluginTelemetry&) const -> void {}
auto V::PostTerrainEvent() -> void {}
auto V::PostShiftSound(bool) -> void {}
auto V::PostBackfireEvent() -> void {}
auto V::TriggerEmitter(size_t, const Vec3&) -> void {}
auto V::EmitWheelSparks(int, const Vec3&) -> void {}
auto V::SetupSimplifiedModel(const VehicleDefinition&) -> void {}
auto V::InitFailureTimers(const VehicleDefinition&) -> void {}
auto V::UpdateKinematicWear() -> void {}
auto V::UpdateMass() -> void {}
auto V::UpdateDrivenWheelSpeed() -> void {}

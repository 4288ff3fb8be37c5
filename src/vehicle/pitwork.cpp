// What the pit crew does to a vehicle: fuel, tyres, settings, the jacks, and holding it until the stop is
// over; and its pit speed limiter.
#include <algorithm>

#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "vehicle/vehicle.h"
#include "world/specialfx.h"

void Vehicle::SetFuel(float litres) {
    Expect(HoldsSteps());
    fuel = litres;
    if (controlMode == localPhysics) model->SetFuel(litres);
}

void Vehicle::SetTyreCompound(int wheel, int newCompound, bool recompute, bool notifyModel) {
    Expect(HoldsSteps());
    const TireCompound* const found = tireBrand ? tireBrand->GetCompound(newCompound) : nullptr;
    if (!found) return;
    VehicleWheelState& state = wheels[size_t(wheel)];
    compound = state.compound = newCompound;
    state.FitTyre(*tireBrand, found->wheels[size_t(wheel)], performance.strength, specialFX->aiTireWear);

    constexpr float insensitive = 1e9f;
    speedSensitivity = 0;
    for (const VehicleWheelState& each : wheels) speedSensitivity += each.speedSensitivity / 4;
    if (std::ranges::count(wheels, 0.f, &VehicleWheelState::speedSensitivity) > 0)
        speedSensitivity = insensitive;
    if (recompute) ComputePerformanceTables();
    // The physics model gets the tyres even while the AI drives: the player may take the car back.
    if (notifyModel) model->SetTireCompound(wheel, newCompound);
}

void Vehicle::SetTyreCompounds(int front, int rear, bool recompute, bool notifyModel) {
    Expect(HoldsSteps());
    for (int wheel = 0; wheel < 4; ++wheel)
        if (const int chosen = wheel < 2 ? front : rear; chosen >= 0)
            SetTyreCompound(wheel, chosen, false, notifyModel);
    if (recompute) ComputePerformanceTables();
}

bool Vehicle::NeedsTyreChange(int wheel) const {
    constexpr float bald = 0.05f;
    return wheels[size_t(wheel)].tread < bald ||
           (controlMode == localPhysics && model->IsTirePunctured(wheel));
}

void Vehicle::SetHold(bool hold) {
    Expect(HoldsSteps());
    if (controlMode == localPhysics)
        model->SetHoldState(hold ? AdvancedVehicleModelBase::heldByCrew : AdvancedVehicleModelBase::notHeld);
    else if (hold)
        velocity = localVelocity = {};
}

void Vehicle::SetJackLift(const std::array<float, 4>& heights) {
    Expect(HoldsSteps());
    for (size_t i = 0; i < wheels.size(); ++i) wheels[i].jackLift = heights[i];
    settling = true;
    if (slot->IsPlayer()) model->SetAnchors({heights[0], heights[1], heights[2], heights[3]});
}

void Vehicle::SetPitLimiter(bool on) {
    Expect(HoldsSteps());
    if (controlMode == localPhysics && model->HasSpeedLimiter()) model->SetSpeedLimiter(on, false);
}

bool Vehicle::IsSpeedLimiterOn() const {
    if (controlMode == localPhysics) return model->IsSpeedLimiterOn();
    if (!hasPitLimiter || slot->pitState->state < PitStatus::approaching) return false;
    return velocity.LengthSquared() >= 1 || !IsInGarage();
}

// The physics model gets its settings even while the AI drives: the player may take the car back.
void Vehicle::SetModelSetting(int kind, double value) { model->SetSetupValue(kind, value); }

void Vehicle::SetModelWheelSetting(int wheel, int kind, double value) {
    Expect(HoldsSteps());
    model->SetWheelSetupValue(wheel, kind, value);
}

float Vehicle::GetModelEngineValue() const {
    return controlMode == localPhysics ? float(model->GetForceFeedbackTorque()) : 0;
}

// The simplified model in the air: drag, downforce and side wind; and the level that holds a car back or
// helps it.
#include "foundation/units.h"
#include "multiplayer/netcomm.h"
#include "vehicle/vehicle.h"

namespace {

// A level above 0 holds the car back, one below helps it.
void ApplyAssist(Vehicle& car) {
    constexpr float offlineLevel = 128.f / 255, strongest = 50;  // level without effect; m/s2
    const float level = car.assistLevel - (IsNetworkGame() ? 0 : offlineLevel), strength = level * car.mass;
    car.performance.scale = 1 - 0.2f * level;  // the AI driver reckons with it
    const float braking = level > 0 ? 0.01f : 0.04f, driving = level > 0 ? 0.04f : 0.01f;
    car.passForce += car.localVelocity * ((car.brake * braking - car.throttle * driving) * strength);

    const float sideways = -0.3f * strength * std::clamp(car.localAcceleration.x, -strongest, strongest);
    const float back = std::clamp(car.localAcceleration.z, -strongest, strongest);
    float along = (back < 0 ? -0.8f : -0.4f) * strength * back;
    if (car.GetForwardSpeed() > 1 && strength > 0) along += std::fabs(sideways) / 2;
    car.passForce += Vec3(sideways, 0, along);
}

float GetPresentDrag(const Vehicle& car) {
    const float front = car.frontAxle.clearance, rear = car.rearAxle.clearance;
    float drag = car.drag - car.heightDrag + std::fabs(front - rear) * car.dragPerRake +
                 (front + rear) / 2 * car.dragPerHeight;
    for (size_t wing : {0, 1})
        if (car.IsPartOff(Vehicle::frontWingPart + wing)) drag -= car.wingDrag[wing];
    return drag;
}

}  // namespace

void Vehicle::ApplySimplifiedAeroAndAssist() {
    const Vec3 localWind = orientation.TransposeTimes(wind), air = localVelocity - localWind;
    ramAirSpeed = ramDraftScale * localWind.z - localVelocity.z;
    passForce -= orientation.Row(1) * (gravityF * mass);
    passForce.x -= sideDrag * air.x * std::fabs(air.x);
    passForce.y -= verticalDrag * air.y * std::fabs(air.y);

    const float pressure = air.z * air.z;
    if (localVelocity.z < 0) {
        const float back = GetPresentDrag(*this) * pressure, down = downforce * pressure;
        passForce += Vec3(0, -down, back);
        passTorque.x += pressureCentre * down + dragCentreHeight * back;
    } else {
        passForce.z -= drag * pressure;
    }
    performance.scale = 1;
    if (assistLevel != 0) ApplyAssist(*this);
}

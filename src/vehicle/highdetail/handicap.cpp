// Forces that hold a car back or help it, as its level in the race asks, or while the game drives it.
#include "game/game.h"
#include "game/vehicleslot.h"
#include "multiplayer/netcomm.h"
#include "vehicle/highdetail/highdetailvehicle.h"

namespace {

double ClampAcceleration(float acceleration) { return std::clamp(double(acceleration), -50.0, 50.0); }
// Whether the vehicle goes ahead at more than 1 m/s.
bool GoesAhead(const Vehicle& vehicle) { return vehicle.localVelocity.z < -1; }

}  // namespace

// A level above 0 holds the car back, one below helps it.
void HighDetailVehicle::ApplyLevelForces() {
    if (!owner || owner->vehicle->assistLevel == 0) return;
    const Vehicle& vehicle = *owner->vehicle;
    constexpr double offlineLevel = 128.0 / 255;
    const double level = double(vehicle.assistLevel) - (netComm->GetNetworkRole() == 0 ? offlineLevel : 0);
    const double strength = double(vehicle.mass) * level;
    const Vec3d offset = chassis->orientation * referencePoint;
    const double braking = level > 0 ? 0.01 : 0.04, driving = level > 0 ? -0.04 : -0.01;
    chassis->AddForceAtPoint(offset, chassis->velocity * (strength * (brake * braking + throttle * driving)));

    const double sideways = ClampAcceleration(vehicle.localAcceleration.x) * -0.3 * strength;
    const double back = ClampAcceleration(vehicle.localAcceleration.z);
    double along = back * strength * (back < 0 ? -0.8 : -0.4);
    if (GoesAhead(vehicle) && strength > 0) along += 0.5 * std::fabs(sideways);
    chassis->AddForceAtPoint(offset, chassis->orientation * Vec3d(sideways, 0, along));
}

void HighDetailVehicle::ApplySpecialControlForces() {
    if (!owner) return;
    const Vehicle& vehicle = *owner->vehicle;
    const double mass = double(vehicle.mass);
    const Vec3d offset = chassis->orientation * referencePoint;
    chassis->AddForceAtPoint(offset, chassis->velocity * (mass * throttle * 0.035));
    const double sideways = ClampAcceleration(vehicle.localAcceleration.x) * mass * 0.05;
    const double along = GoesAhead(vehicle) ? std::fabs(sideways) : 0;
    chassis->AddForceAtPoint(offset, chassis->orientation * Vec3d(sideways, 0, along));
}

// The fuel: how fast the engine burns it, what an almost empty tank does to the engine, and the tank's
// weight, which hangs on a spring in the car.
#include <algorithm>
#include <cmath>

#include "foundation/random.h"
#include "game/vehicleslot.h"
#include "vehicle/highdetail/highdetailvehicle.h"

namespace {

// Smooth noise from the random table. The same position always gives the same value.
double TableNoise(double position) {
    const double whole = std::floor(position);
    const size_t i = size_t(std::fmod(whole, randomTableSize) + randomTableSize) % randomTableSize;
    const auto& table = GetRandomTables().unit;
    const double a = double(table[i]), b = double(table[(i + 1) % randomTableSize]);
    return a + (b - a) * (position - whole);
}

}  // namespace

double HighDetailVehicle::SmoothNoise() const { return TableNoise(4 * simTime); }

// An almost empty tank starves the engine now and then, and a damaged one misfires in time with its speed.
void HighDetailVehicle::FeedEngine() {
    constexpr double enough = 0.9;  // l
    const double fuel = tank.fuel;
    engine.fuelFeed = !engine.running || fuel <= 0 ? 0
                      : fuel >= enough             ? 1
                                                   : std::min(1.0, fuel + 0.1 + 1.5 * SmoothNoise());
    if (condition.extraWear > 0) {
        const double noise =
            TableNoise(std::fmod(std::fabs(simTime / engine.revLimit * engine.speed * 11.5), 2147483647.0));
        engine.fuelFeed *= 1 - condition.extraWear * noise * noise;
    }
    if (!engine.HasConditions()) throttle *= engine.fuelFeed;
}

double HighDetailVehicle::GetFuelPressure() const {
    constexpr double full = 58.5, enough = 4.4;  // kPa, l
    const double fuel = tank.fuel;
    if (fuel <= 0) return 0;
    if (fuel >= enough) return full;
    const double low = 0.25 * std::max(0.0, fuel - 0.4), high = 0.25 * std::min(fuel, 4.0);
    return full * (low + SmoothNoise() * (high - low));
}

// Burns fuel and updates the tank's weight. Returns the rate of burning, which also heats the engine.
double HighDetailVehicle::BurnFuel(double speed) {
    if (tank.fuel <= 0) return 0;
    const double rate = engine.HasConditions() ? engine.fuelInUse * tank.consumption * speed
                                               : engine.GetFuelFactor() * tank.consumption * throttle * speed;
    tank.fuel -= tank.consumptionScale * rate;
    if (tank.fuel <= 0) {
        tank.fuel = 0;
        if (owner) owner->vehicle->SetFailureReason(FailureReason::fuel);
    }
    if (tank.body) {
        double mass = tank.FindMass() + (owner ? double(owner->penaltyMass) : 0);
        for (size_t aid = 0; aid < aids.size(); ++aid) {
            const auto& levels = aidTuning.penalties[aid];
            mass += levels[std::min(size_t(aids[aid]), levels.size() - 1)];
        }
        tank.SetMass(mass);
    }
    return rate;
}

// --- the tank -------------------------------------------------------------------------------------

double FuelTank::FindMass() const {
    constexpr double emptyTank = 0.5;  // kg
    return density * fuel + emptyTank;
}

void FuelTank::SetMass(double mass) {
    body->mass = mass;
    body->inverseMass = 1 / mass;
}

void FuelTank::AddForces(pmModelBody& chassis) {
    if (!body) return;
    const double stiffness = spring * body->mass;
    const double damper = std::sqrt(stiffness * body->mass) * damping;
    const Vec3d offset = chassis.orientation * place;
    const Vec3d force = (chassis.position + offset - body->position) * stiffness +
                        (chassis.GetVelocityAt(offset) - body->velocity) * damper;
    body->force += force;
    chassis.SubtractForceAtPoint(offset, force);
}

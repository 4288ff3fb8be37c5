// Condenses a vehicle into its performance tables.
#include "foundation/units.h"
#include "game/settings/plrfile.h"
#include "vehicle/vehicle.h"

namespace {

// Entry k of the braking deceleration holds the value at 3k m/s. FillBraking writes by this step
// and GetBrakingDeceleration reads by it, so both must use the same one.
constexpr float speedPerEntry = 3;  // m/s between two entries of the braking deceleration
// The tables are filled from entry 0 to entry 14, both included, so each needs room for 15 values.
constexpr size_t intervals = 14;    // of each table but that of the braking deceleration

// The forces that the tyres give at a vertical load. They shift the load between the wheels, which is counted
// in.
class GripModel {
  public:
    explicit GripModel(const Vehicle& vehicle) : car(vehicle) {
        const auto& w = car.wheels;
        const auto track = [&](size_t left) {
            return std::fabs(w[left].wheelPosition.x - w[left + 1].wheelPosition.x);
        };
        // An axle resists roll with its bar and both springs, weighted by the load that it carries
        // and by its track.
        const auto stiffness = [&](size_t left, float antiRoll) {
            return (antiRoll + w[left].springRate + w[left + 1].springRate) * GetAxleWeight(left) *
                   track(left);
        };
        const float front = stiffness(0, car.frontAxle.antiRoll), rear = stiffness(2, car.rearAxle.antiRoll);
        frontRollShare = front / (front + rear);
        meanTrack = (track(0) + track(2)) / 2;
        wheelbase = std::fabs(w[0].wheelPosition.z + w[1].wheelPosition.z - w[2].wheelPosition.z -
                              w[3].wheelPosition.z) /
                    2;

        // A downforce of 0.2 gives 0.5 here, and 0.36 or more gives the full 0.9. The drag is
        // scaled by the same factor to keep its proportion to the downforce, and zero downforce
        // skips the division.
        const float lifting = std::clamp(2.5f * car.downforce, 0.f, 0.9f);
        const float dragging = car.downforce > 0 ? car.drag / car.downforce * lifting : 0;
        const float moment = car.dragCentreHeight * dragging + car.pressureCentre * lifting;
        // Positive moves load to the front wheels. The front has negative z, so a pressure centre
        // ahead of the origin gives a positive pitch, while drag acting high up takes from it. A
        // wheel gains or loses at most a tenth of the load above the car's weight.
        aeroPitch = std::clamp(-0.25f * moment / wheelbase, -0.1f, 0.1f);
    }

    // Must be called before GetLongitudinal and GetLateral, which work with the load and plain
    // force left here.
    void SetLoad(float newLoad) {
        load = newLoad;
        // What exceeds the car's weight is taken to be downforce. A load at or below the weight
        // shifts nothing.
        aeroShift = std::max(0.f, load - car.mass * gravityF) * aeroPitch;
        plainForce = 0;
        for (const VehicleWheelState& wheel : car.wheels) {
            // First estimate of the grip with load moved between the wheels: a wheel with 3000 N
            // of its own is sampled at 1500 N and 4500 N, and the mean is taken.
            const float own = wheel.staticWeight * load;
            plainForce += (wheel.GetGripForce(0.5f * own) + wheel.GetGripForce(1.5f * own)) / 2;
        }
    }
    // Direction: 1 braking with all wheels, -1 driving.
    float GetLongitudinal(float direction) const {
        // The load that one wheel gains or loses. A plain force of 10000 N at a height of 0.5 m
        // over a wheelbase of 2.5 m moves 2000 N between the axles, so 1000 N per wheel.
        const float toFront = direction * car.centreHeight * plainForce / wheelbase / 2;
        float sum = 0;
        for (size_t i = 0; i < car.wheels.size(); ++i)
            if (direction > 0 || car.IsDriven(i)) sum += GetForce(i, i < 2 ? toFront : -toFront);
        return sum;
    }
    // Side: 1 with the left wheels outside, -1 with the right ones. The weaker axle counts most.
    float GetLateral(float side) const {
        float result = plainForce;
        // The load shift depends on the force and the force on the shift, so the first round
        // starts from the plain force and the second repeats the sum with the better value.
        for (int round = 0; round < 2; ++round) {
            const float toLeft = side * car.centreHeight * result / meanTrack;
            const auto axle = [&](size_t left, float share) {
                return GetForce(left, toLeft * share) + GetForce(left + 1, -toLeft * share);
            };
            const float front = axle(0, frontRollShare), rear = axle(2, 1 - frontRollShare);
            // What the whole car could hold if each axle had to carry its share of the weight.
            // With 5400 N at a front share of 0.45 and 6050 N at a rear share of 0.55, the axles
            // allow 12000 N and 11000 N. The result is 11450 N moved by 0.8 towards 11000 N, so
            // 11090 N.
            const float balanced = std::min(front / GetAxleWeight(0), rear / GetAxleWeight(2));
            result = front + rear + 0.8f * (balanced - front - rear);
        }
        return result;
    }

  private:
    float GetAxleWeight(size_t left) const {
        return car.wheels[left].staticWeight + car.wheels[left + 1].staticWeight;
    }
    // Both shifts add to some wheels what they take from others, so the four loads still sum to
    // the load that was set.
    float GetForce(size_t i, float transfer) const {
        const VehicleWheelState& wheel = car.wheels[i];
        return wheel.GetGripForce(wheel.staticWeight * load + (i < 2 ? aeroShift : -aeroShift) + transfer);
    }

    const Vehicle& car;
    float frontRollShare, meanTrack, wheelbase, aeroPitch;
    float load = 0, aeroShift = 0, plainForce = 0;  // N
};

struct Usage {
    float deceleration, topGear, braking, cornering, traction;
};

// The share of its limits that a driver uses. The nominal shares are for the path's speeds, which are the
// same for drivers of every strength.
Usage GetUsage(const Vehicle& car, bool nominal) {
    // ScalePerformance multiplies the wheels' grip by the strength, and dividing the three grip
    // shares by it takes that out again. The two decelerations come from brake torque instead of
    // grip and stay undivided. The strength must not be zero.
    const auto& own = car.tableUsage;
    const float k = 1 / car.performance.strength;
    return nominal ? Usage{0.94f, 0.95f, 0.95f * k, 0.93f * k, 0.96f * k}
                   : Usage{own[0], own[0], own[1], own[2], 0.97f};
}

void FillGripTables(Vehicle& car, const Usage& usage) {
    PerformanceTables& tables = car.performance;
    // Entries per newton: with a range of 28000 N the entries lie 2000 N apart.
    const float scale = float(intervals) / car.tableRange[0];
    tables.brakingGrip.scale = tables.tractionGrip.scale = scale;
    tables.corneringGrip1.scale = tables.corneringGrip2.scale = scale;
    GripModel grip(car);
    for (size_t i = 0; i <= intervals; ++i) {
        grip.SetLoad(float(i) / scale);
        tables.brakingGrip.values[i] = grip.GetLongitudinal(1) * usage.braking;
        tables.tractionGrip.values[i] = grip.GetLongitudinal(-1) * usage.traction;
        // The first table has the right wheels outside, the second the left ones.
        tables.corneringGrip1.values[i] = grip.GetLateral(-1) * usage.cornering;
        tables.corneringGrip2.values[i] = grip.GetLateral(1) * usage.cornering;
    }
}

// The mass in kg that is slowed down in a gear, with all that turns.
float GetMovingMass(const Vehicle& car, int32_t gear) {
    // Engine-side inertia counts at the wheels with the ratio squared. With 0.1 kg m2 and a ratio
    // of 10 it is 10 kg m2, or 5 for each of two driven wheels, and at a radius of 0.5 m each adds
    // 20 kg.
    const float ratio = car.GetRatio(gear),
                drivetrain = car.rotatingInertia * ratio * ratio / car.CountDrivenWheels();
    float mass = car.mass;
    for (size_t i = 0; i < car.wheels.size(); ++i) {
        const VehicleWheelState& wheel = car.wheels[i];
        mass += (wheel.inertia + (car.IsDriven(i) ? drivetrain : 0)) /
                (wheel.rollingRadius * wheel.rollingRadius);
    }
    return mass;
}

// Needs drivenWheelRadius to be set. Neither air drag nor the tyres' grip enters these values.
void FillBraking(Vehicle& car, const Usage& usage) {
    PerformanceTables& tables = car.performance;
    float brakeForce = 0;
    for (size_t i = 0; i < car.wheels.size(); ++i)
        brakeForce += car.GetBrake(i).torque / car.wheels[i].rollingRadius;
    tables.topGearDeceleration = brakeForce / GetMovingMass(car, car.forwardGears) * usage.topGear;

    const float perRadius = car.MeanOfDriven([&](size_t i) { return 1 / car.wheels[i].rollingRadius; });
    for (size_t k = 0; k < tables.brakingDeceleration.size(); ++k) {
        const float speed = float(k) * speedPerEntry, spin = speed / tables.drivenWheelRadius;
        // Starts in top gear and shifts down for as long as the engine would turn below that
        // gear's downshift speed. First gear is kept down to standstill.
        int32_t gear = car.forwardGears;
        while (gear > 1 && spin * car.GetRatio(gear) < car.downshiftSpeeds[size_t(gear)]) --gear;
        const float ratio = car.GetRatio(gear), lowness = 1 - float(gear) / float(car.forwardGears);
        // With six gears this gives 0.91 in sixth, 0.845 in third and about 0.73 in first.
        const float efficiency = 0.91f - 0.26f * lowness * lowness;
        // The engine's torque is subtracted from the brake force, so a negative one adds to the
        // braking. The limit keeps the lookup within the engine's revs when a low gear would
        // overspeed it.
        const float engine = car.GetEngineTorque(std::min(spin * ratio, car.revLimit), 0, speed);
        tables.brakingDeceleration[k] = (brakeForce - efficiency * ratio * engine * perRadius) /
                                        GetMovingMass(car, gear) * usage.deceleration;
    }
}

// Searches for the speed at which grip just equals what the corner needs. It reads the cornering
// tables, so FillGripTables must have run.
float FindCornerSpeed(const Vehicle& car, float curvature) {
    const PerformanceTables& tables = car.performance;
    struct Trial {
        float speed = 0, reserve = 0;  // grip over what is needed
    } last, previous;
    const auto attempt = [&](float speed) {
        constexpr float plenty = 1024;
        const float needed = car.mass * speed * speed * curvature;
        const float load = car.downforce * speed * speed + gravityF * car.mass;
        // The side with more grip decides. The last factor lowers the grip with speed and halves
        // it when the speed equals speedSensitivity.
        const float grip = std::max(tables.corneringGrip1.At(load), tables.corneringGrip2.At(load)) *
                           car.speedSensitivity / (speed + car.speedSensitivity);
        previous = std::exchange(last, {speed, needed != 0 ? grip / needed : plenty});
    };
    attempt(0);
    // Halves the step from 128 down to 0.5 m/s, going up while grip suffices. For a limit of 60.3
    // the trials are 0, 128, 64, 32, 48, 56, 60, 62, 61 and 60.5. Without curvature it climbs to
    // 255.5, the highest speed it can try.
    for (float step = 128; step >= 0.4f; step /= 2) attempt(last.speed + (last.reserve >= 1 ? step : -step));
    // Equal reserves, as on a straight, would divide by zero below.
    if (last.reserve == previous.reserve) return last.speed;
    // Draws a line through the last two trials to a reserve of 1. With 0.996 at 60.5 and 0.98 at
    // 61 the share is -0.25, which gives 60.375. The limits keep the result within 1 m/s of the
    // last trial.
    const float share = std::clamp((last.reserve - 1) / (last.reserve - previous.reserve), -1.f, 2.f);
    return std::max(0.f, last.speed + (previous.speed - last.speed) * share);
}

// Expresses the rolling resistance as a factor of speed squared, like drag. The part due to weight
// doesn't grow with speed, so it is matched at 64 m/s and comes out too small below that.
float GetEffectiveDrag(const Vehicle& car) {
    constexpr float pressure = 64 * 64;  // (m/s)2
    float rolling = 0;
    for (size_t i = 0; i < car.wheels.size(); ++i)
        rolling += (i < 2 ? 0.225f : 0.275f) * car.wheels[i].rollingResistance / car.wheels[i].rollingRadius;
    return car.drag + rolling * (car.downforce + car.mass * gravityF / pressure);
}

float GetPeakPower(const Vehicle& car) {
    constexpr int steps = 128;
    float power = 0;
    for (int i = 0; i < steps; ++i) {
        const float speed = float(i) * car.revLimit / steps;
        power = std::max(power, speed * car.GetReferenceEngineTorque(speed, 1));
    }
    return power;
}

}  // namespace

// Past the last entry the line through the last two is continued, so index 13 is the highest used
// as a start. At 2000 N per entry, 5000 N reads halfway between entries 2 and 3.
float PerformanceTables::Table::At(float value) const {
    const float place = value * scale;
    // Written as a negation so that NaN ends here too, before the conversion to an index.
    if (!(place >= 0)) return values[0];
    const auto i = size_t(std::min(place, float(intervals - 1)));
    return values[i] + (values[i + 1] - values[i]) * (place - float(i));
}

// Unlike Table::At, this holds the last value at higher speeds. At 10 m/s it reads a third of the
// way from entry 3 to entry 4.
float PerformanceTables::GetBrakingDeceleration(float speed) const {
    const auto& values = brakingDeceleration;
    const float place = speed / speedPerEntry;
    if (!(place >= 0)) return values.front();
    if (place >= float(values.size() - 1)) return values.back();
    const auto i = size_t(place);
    return values[i] + (values[i + 1] - values[i]) * (place - float(i));
}

// The order matters: FillBraking divides by the driven wheels' radius, and FindCornerSpeed reads
// the grip tables.
void Vehicle::ComputePerformanceTables(bool nominal) {
    if (!IsLoaded()) return;
    const Usage usage = GetUsage(*this, nominal);
    performance.drivenWheelRadius = MeanOfDriven([&](size_t i) { return wheels[i].rollingRadius; });
    FillGripTables(*this, usage);
    FillBraking(*this, usage);
    performance.effectiveDrag = GetEffectiveDrag(*this);
    PerformanceTables::Table& speeds = performance.cornerSpeed;
    // The second range is the tightest radius in metres, so the last entry stands for a curvature
    // of one over it and entry 0 for a straight.
    speeds.scale = float(intervals) * tableRange[1];
    for (size_t i = 0; i <= intervals; ++i)
        speeds.values[i] = FindCornerSpeed(*this, float(i) / speeds.scale);
    performance.specificPower = GetPeakPower(*this) * inverseMass;
}

// Works on the change from the present strength, so repeated calls don't pile up: going from 1 to
// 1.1 and then to 1.05 ends with the grip of 1.05. Zero, negative and NaN strengths change
// nothing.
void Vehicle::ScalePerformance(float strength) {
    if (!(strength > 0)) return;
    enum Calibration { power = 1, gearing = 2, fuelUse = 4 };
    const int32_t calibration = playerFile->aiPowerCalibration;
    const float change = strength / performance.strength;
    for (VehicleWheelState& wheel : wheels) wheel.grip *= change;
    // A change of 1.1 gives about 4.4% more power, ratios about 2.5% lower and 2.4% more fuel use,
    // each only if its bit is set.
    if (change != 1 && calibration & power) ScaleEnginePower(std::pow(change, 0.45f));
    if (calibration & gearing)
        for (float& ratio : gearRatios) ratio /= std::pow(change, 0.27f);
    if (calibration & fuelUse) fuelConsumption *= std::pow(change, 0.25f);
    // Stored after the change was taken from the old value and before the tables are computed,
    // since GetUsage reads it.
    performance.strength = strength;
    ComputePerformanceTables();
}

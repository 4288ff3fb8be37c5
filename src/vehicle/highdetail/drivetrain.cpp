// The drivetrain: engine, clutch, gear mesh, differentials, brakes and the spin of the four wheels.
//
// Every coupling either holds (both sides turn alike, with whatever torque that takes) or slips (its torque
// is known and brakes the difference). A stage is cut where a slipping coupling comes to hold.
#include <cfloat>

#include "foundation/linear.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicledata/definition/vehicledefinition.h"

namespace {

// The first four equal the wheel numbers, so wheel k's brake is unknown k.
enum Unknown { brake0, brake1, brake2, brake3, mesh, clutch, unknownCount };

// The state of a coupling, from the difference in speed between its sides: 0 when it holds, else the sign of
// the torque with which it slips.
int SlipSign(double difference) { return difference == 0 ? 0 : difference > 0 ? -1 : 1; }

// The time until a difference is closed, if `rate` is the speed at which it shrinks. A spin of 6
// with an acceleration of -30 is passed as -6 and -30 and gives 0.2 s. A difference that grows,
// stays or is 0 already gives DBL_MAX, which means no event.
double EventTime(double difference, double rate) {
    const double time = rate != 0 ? difference / rate : 0;
    return time > 0 ? time : DBL_MAX;
}

}  // namespace

void CarDrivetrain::Setup(const VehicleDefinition& definition, const GarageSetup& setup, double step) {
    layout = definition.WheelDrive;
    speed = wheelTorque = meshTorque = 0;
    inverseInertia = 1 / definition.ClutchInertia;
    clutchTorque = definition.ClutchTorque;
    clutchFriction = definition.ClutchFriction;
    // Turned from a rate for each second into one for each step, so `step` has to be the length
    // with which the car is really stepped.
    clutchEngageRate = definition.ClutchEngageRate * step;
    clutchEngineSpeeds = definition.ClutchEngineRPM;
    baulkTorque = definition.BaulkTorque;
    // An aggregate: the values go by position and must keep the order of the fields.
    differential = {setup.GetValue(GarageSetup::DiffPump) * definition.DiffPumpTorque,
                    setup.GetValue(GarageSetup::DiffPower),
                    setup.GetValue(GarageSetup::DiffCoast),
                    setup.GetValue(GarageSetup::DiffPreload),
                    setup.GetValue(GarageSetup::RearSplit),
                    definition.Pump4WDEffect,
                    definition.Power4WDEffect,
                    definition.Coast4WDEffect,
                    definition.Preload4WDEffect};
}

// With two driven wheels the comparison of two truths picks the axle: for front drive it holds for
// wheels 0 and 1, for rear drive for 2 and 3.
bool CarDrivetrain::IsDriven(size_t wheel) const {
    return layout == VehicleDefinition::fourWheelDrive ||
           (wheel < 2) == (layout == VehicleDefinition::frontDrive);
}

// What the six couplings do to wheels, driveline and engine.
struct HighDetailVehicle::Couplings {
    std::array<double, 4> wheelTorque{};     // N m about the axles, without brakes and drive
    std::array<double, 4> inverseInertia{};  // 1/(kg m2)
    std::array<double, 4> brakeLimit{};      // N m
    std::array<bool, 4> driven{};
    double drivelineTorque = 0, engineTorque = 0;
    double inverseDriveline = 0, inverseEngine = 0;
    double gearFactor = 0;  // driveline speed = factor x sum of the driven wheels' spins; 0 in neutral
    double baulkTorque = 0, clutchCapacity = 0;
    // As SlipSign gives them: 0 for a coupling that holds, else the sign of its torque.
    std::array<int, 4> wheelState{};
    int gearState = 0, clutchState = 0;

    std::array<double, unknownCount> torque{};  // N m: the solution
    std::array<double, 4> wheelAcceleration{}, wheelTotal{};
    double drivelineAcceleration = 0, engineAcceleration = 0;

    double SumOfDriven(const std::array<double, 4>& values) const {
        double sum = 0;
        for (size_t k = 0; k < 4; ++k)
            if (driven[k]) sum += values[k];
        return sum;
    }
    void Solve();
    bool ReleaseOverloaded();
    void FindAccelerations();
};

// Sets up one equation for each unknown torque. A slipping coupling simply gets its sign times its
// capacity. A holding one gets the condition that both of its sides accelerate alike, which ties
// its torque to those of its neighbours.
void HighDetailVehicle::Couplings::Solve() {
    double storage[unknownCount][unknownCount + 1] = {};
    double* rows[unknownCount];
    for (int i = 0; i < unknownCount; ++i) rows[i] = storage[i];
    for (size_t k = 0; k < 4; ++k) {
        double* row = rows[k];
        row[k] = 1;
        if (wheelState[k] != 0) {
            row[unknownCount] = wheelState[k] * brakeLimit[k];
        } else {
            // For a wheel that stands, brake, mesh and outer torque must add up to 0.
            if (driven[k]) row[mesh] = gearFactor;
            row[unknownCount] = -wheelTorque[k];
        }
    }
    double* gear = rows[mesh];
    if (gearState != 0) {
        gear[mesh] = 1;
        gear[unknownCount] = gearState * baulkTorque;
    } else {
        // A holding gear: the driveline's acceleration equals gearFactor times the sum of the
        // driven wheels' accelerations. With the torques sorted by unknown, the mesh acts on the
        // driveline and, through the squared factor, on each driven wheel.
        gear[mesh] = gear[clutch] = inverseDriveline;
        gear[unknownCount] = drivelineTorque * inverseDriveline;
        for (size_t k = 0; k < 4; ++k) {
            if (!driven[k]) continue;
            gear[k] = gearFactor * inverseInertia[k];
            gear[mesh] += gearFactor * gearFactor * inverseInertia[k];
            gear[unknownCount] -= gearFactor * inverseInertia[k] * wheelTorque[k];
        }
    }
    double* last = rows[clutch];
    if (clutchState != 0) {
        last[clutch] = 1;
        last[unknownCount] = clutchState * clutchCapacity;
    } else {
        // A holding clutch: driveline and engine accelerate alike. The clutch torque slows the one
        // and speeds up the other, hence the sum of both inverse inertias.
        last[mesh] = inverseDriveline;
        last[clutch] = inverseDriveline + inverseEngine;
        last[unknownCount] = drivelineTorque * inverseDriveline - engineTorque * inverseEngine;
    }
    static_cast<void>(SolveLinearSystem(rows, unknownCount));  // never fails, as all inertias are above 0
    for (int i = 0; i < unknownCount; ++i) torque[size_t(i)] = rows[i][unknownCount];
}

// Lets those couplings slip that would have to hold more than they can. False when there are none.
bool HighDetailVehicle::Couplings::ReleaseOverloaded() {
    // An overloaded coupling takes the sign of the torque it was asked for, so the next Solve
    // gives its limit in the same direction: a brake that needs 900 with a limit of 600 then gives
    // 600. A free wheel with a limit of 0 starts to roll this way. The mesh is not tested, so an
    // engaged gear carries any load.
    bool released = false;
    for (size_t k = 0; k < 4; ++k) {
        if (wheelState[k] != 0 || std::fabs(torque[k]) <= brakeLimit[k]) continue;
        wheelState[k] = torque[k] > 0 ? 1 : -1;
        released = true;
    }
    if (clutchState == 0 && std::fabs(torque[clutch]) > clutchCapacity) {
        clutchState = torque[clutch] > 0 ? 1 : -1;
        released = true;
    }
    return released;
}

void HighDetailVehicle::Couplings::FindAccelerations() {
    for (size_t k = 0; k < 4; ++k) {
        // The signs must match the equations in Solve: the mesh torque reaches each driven wheel
        // times gearFactor and is taken from the driveline, and the clutch takes from the
        // driveline what it gives the engine.
        wheelTotal[k] = wheelTorque[k] + torque[k] + (driven[k] ? gearFactor * torque[mesh] : 0);
        wheelAcceleration[k] = wheelTotal[k] * inverseInertia[k];
    }
    drivelineAcceleration = (drivelineTorque - torque[mesh] - torque[clutch]) * inverseDriveline;
    engineAcceleration = (engineTorque + torque[clutch]) * inverseEngine;
}

// --- differentials --------------------------------------------------------------------------------

namespace {

struct Locking {
    double pump, power, coast, preload;
};

// The torque that a limited-slip differential moves against a speed difference, given the torque through it.
double LockTorque(const Locking& locking, double difference, double through) {
    if (difference == 0) return 0;
    // Both ramps come out positive, as `through` is not above 0 on the coast side. With a preload
    // of 50, power 0.3 and coast 0.2, a torque of 400 gives 170 and one of -400 gives 130.
    const double ramp = (through > 0 ? locking.power * through : -locking.coast * through) + locking.preload;
    return locking.pump * difference + (difference > 0 ? ramp : -ramp);
}

// Limits the torque of a differential: it may bring the two speeds together, but not past each other.
double LimitLock(double torque, double difference, double remaining) {
    // A remaining difference of the opposite sign means that the torque went too far. From a
    // difference of 4 to -1 it closed 5, so 4/5 of it closes exactly 4. Without this the
    // differential would swing from side to side.
    return difference * remaining < 0 ? torque * difference / (difference - remaining) : torque;
}

}  // namespace

void HighDetailVehicle::ApplyDifferentials(Couplings& c, double step) const {
    // The speed in the middle of the step, from the torques found so far. As it reads the changing
    // wheel torques, the axle differentials see what the centre has already moved.
    const auto predicted = [&](size_t k) {
        return At(int(k)).spinRate + c.inverseInertia[k] * c.wheelTorque[k] * step / 2;
    };
    const auto lockPair = [&](size_t a, const Locking& locking, double through) {
        const size_t b = a + 1;
        const double difference = predicted(a) - predicted(b);
        const double half = LockTorque(locking, difference, through) / 2;
        // Moves half of the lock torque from the one wheel to the other, so the axle's total stays
        // the same. The difference that is left is checked over the same half step as the
        // prediction.
        const double remaining = difference - (c.inverseInertia[a] + c.inverseInertia[b]) * half * step / 2;
        const double moved = LimitLock(half, difference, remaining);
        c.wheelTorque[a] -= moved;
        c.wheelTorque[b] += moved;
    };
    const CarDrivetrain::Differential& d = drivetrain.differential;
    if (drivetrain.layout != VehicleDefinition::fourWheelDrive) {
        // `wheelTorque` is what the drive gave each wheel in the last stage of the previous step,
        // and 0 after Setup. The sign is turned because gearFactor is negative for a positive
        // ratio.
        lockPair(drivetrain.layout == VehicleDefinition::rearDrive ? 2 : 0,
                 {d.pump, d.power, d.coast, d.preload}, -2 * drivetrain.wheelTorque);
        return;
    }

    const double through = -4 * drivetrain.wheelTorque;
    // Moves torque between the axles before any locking. With 1000 through the centre and a rear
    // split of 0.6 the shift is 50: the front wheels drop from 250 to 200 each and the rear ones
    // rise to 300, so 400 and 600 reach the axles.
    const double shift = 0.5 * through * (d.rearSplit - 0.5);
    c.wheelTorque[0] += shift, c.wheelTorque[1] += shift;
    c.wheelTorque[2] -= shift, c.wheelTorque[3] -= shift;
    const auto locking = [&](size_t j) {
        return Locking{d.pumpEffect[j] * d.pump, d.powerEffect[j] * d.power, d.coastEffect[j] * d.coast,
                       d.preloadEffect[j] * d.preload};
    };
    // The mean speed of the front wheels less that of the rear ones.
    const double difference = (predicted(0) + predicted(1) - predicted(2) - predicted(3)) / 2;
    double centre = LockTorque(locking(0), difference, through);
    // A handbrake loosens the centre over the second half of its way to `release`. With a release
    // of 1, a pull up to 0.5 leaves the full torque, 0.75 leaves half and 1 leaves none. The
    // default of 2 turns this off.
    const auto releaseBy = [&](double handbrake, double release) {
        if (handbrake != 0 && release < 2)
            centre *= std::clamp(2 * (release - handbrake) / release, 0.0, 1.0);
    };
    releaseBy(brakeSystem.frontHandbrake, brakeSystem.frontHandbrakeRelease);
    releaseBy(brakeSystem.rearHandbrake, brakeSystem.rearHandbrakeRelease);
    const auto& inverse = c.inverseInertia;
    // The 16 comes from a quarter of the torque for each wheel, the half in the difference of
    // means and the half step.
    const double remaining =
        difference - (inverse[0] + inverse[1] + inverse[2] + inverse[3]) * centre * step / 16;
    centre = LimitLock(centre, difference, remaining) / 4;
    c.wheelTorque[0] -= centre, c.wheelTorque[1] -= centre;
    c.wheelTorque[2] += centre, c.wheelTorque[3] += centre;
    lockPair(0, locking(1), through * (1 - d.rearSplit));
    lockPair(2, locking(2), through * d.rearSplit);
}

// --- one stage ------------------------------------------------------------------------------------

HighDetailVehicle::Couplings HighDetailVehicle::PrepareCouplings(double step) {
    // Runs once for each step: the outer torques, the engine's torque and the differentials stay
    // fixed through all stages, while the states and speeds change.
    Couplings c;
    int drivenCount = 0;
    for (size_t k = 0; k < 4; ++k) {
        HighDetailWheel& wheel = wheels[k];
        c.wheelTorque[k] = wheel.TakeAxleTorque();
        c.inverseInertia[k] = wheel.inverseSpinInertia;
        c.brakeLimit[k] = wheel.brakeLimit;
        c.wheelState[k] = SlipSign(wheel.spinRate);
        c.driven[k] = drivetrain.IsDriven(k);
        drivenCount += c.driven[k];
    }
    constexpr double neutralShare = 0.35, slowest = 2;  // share of the friction; rad/s
    const double friction = drivetrain.clutchFriction * (gearbox.gear == 0 ? neutralShare : 1);
    // Friction grows with speed up to 2 rad/s and is constant beyond, so it fades as the driveline
    // comes to rest instead of flipping its sign. At 0.5 rad/s it has a quarter of its strength.
    c.drivelineTorque = -friction * std::clamp(drivetrain.speed / slowest, -1.0, 1.0);
    c.engineTorque = engine.torque = engine.FindTorque(throttle, condition.IsFailed(), step);
    c.inverseDriveline = drivetrain.inverseInertia, c.inverseEngine = engine.inverseInertia;
    chassis->torque += chassis->orientation.Column(2) * (c.engineTorque + c.drivelineTorque);

    // Pedal and gearbox each open the clutch by themselves. Both at 0.5 leave a quarter of the
    // torque, and either at 1 leaves none.
    c.clutchCapacity = (1 - driverClutch) * (1 - gearboxClutch) * drivetrain.clutchTorque;
    c.clutchState = SlipSign(engine.speed - drivetrain.speed);
    if (gearbox.gear == 0) {
        c.gearState = 1;  // slips without any torque
    } else {
        c.baulkTorque = drivetrain.baulkTorque;
        // The division makes the driveline follow the mean of the driven wheels. A ratio of 10
        // with two wheels gives -5, and spins of -30 and -34 then ask for 320 rad/s.
        c.gearFactor = -gearbox.GetRatio(gearbox.gear) / drivenCount;
        const double difference = c.gearFactor * SumOfDrivenSpins(c) - drivetrain.speed;
        // The speeds come from different sums, so a difference as small as rounding leaves counts
        // as engaged.
        c.gearState = std::fabs(difference) < 1e-9 ? 0 : difference > 0 ? -1 : 1;
    }
    // Must come after the loop, as it needs the torques and inertias of all wheels, and before
    // Solve, which reads the torques it changes.
    ApplyDifferentials(c, step);
    return c;
}

double HighDetailVehicle::SumOfDrivenSpins(const Couplings& c) const {
    return c.SumOfDriven({wheels[0].spinRate, wheels[1].spinRate, wheels[2].spinRate, wheels[3].spinRate});
}

// Turns the drivetrain until the time is over or a slipping coupling comes to hold. Returns the time that
// this took.
double HighDetailVehicle::TurnDrivetrain(Couplings& c, double timeLeft) {
    std::array<double, 4> stops;
    double time = timeLeft;
    for (size_t k = 0; k < 4; ++k) {
        // The time until the spin reaches 0. A wheel that stands already gives no event here, as
        // its difference is 0.
        stops[k] = EventTime(-wheels[k].spinRate, c.wheelAcceleration[k]);
        time = std::min(time, stops[k]);
    }
    double engages = DBL_MAX, locks = DBL_MAX;
    // In neutral both factors are 0, and without a baulk torque nothing can bring the gear to
    // engage.
    if (c.gearFactor != 0 && c.baulkTorque != 0)
        engages = EventTime(c.gearFactor * SumOfDrivenSpins(c) - drivetrain.speed,
                            c.drivelineAcceleration - c.gearFactor * c.SumOfDriven(c.wheelAcceleration));
    // An open clutch may pass through equal speeds without catching.
    if (c.clutchCapacity != 0)
        locks = EventTime(engine.speed - drivetrain.speed, c.drivelineAcceleration - c.engineAcceleration);
    time = std::min({time, engages, locks});

    for (size_t k = 0; k < 4; ++k) {
        HighDetailWheel& wheel = wheels[k];
        // Uses the spin from before the stage, so it has to precede the change of speed.
        wheel.spinAngle += wheel.spinRate * time;
        // Exact comparison works because `time` is a copy of the smallest event. Setting the spin
        // to 0 outright leaves no remainder that SlipSign would take for slipping. If the brake
        // cannot hold the wheel, the next ReleaseOverloaded lets it go again.
        if (c.wheelState[k] == 0 || time == stops[k])
            wheel.spinRate = 0, c.wheelState[k] = 0;
        else
            wheel.spinRate += c.wheelAcceleration[k] * time;
    }
    // Needs the wheels' new spins, and the engine below needs the driveline's new speed, so the
    // three must keep this order.
    if (c.gearState == 0 || time == engages)
        drivetrain.speed = c.gearFactor * SumOfDrivenSpins(c), c.gearState = 0;
    else
        drivetrain.speed += c.drivelineAcceleration * time;
    if (c.clutchState == 0 || time == locks)
        engine.speed = drivetrain.speed, c.clutchState = 0;
    else
        engine.speed += c.engineAcceleration * time;
    return time;
}

// Applies the torques that turned the wheels to their bodies, and the opposite ones to the chassis and the
// axle, which hold against them.
void HighDetailVehicle::ApplyDrivetrainReactions(const Couplings& c, double share) {
    const double meshTorque = c.torque[mesh] * share, perWheel = c.gearFactor * meshTorque;
    // Kept for the next step, in which ApplyDifferentials takes the torque through the
    // differentials from it.
    drivetrain.wheelTorque = perWheel;
    double drivenCount = 0;
    Vec3d axles;
    for (size_t k = 0; k < 4; ++k) {
        HighDetailWheel& wheel = wheels[k];
        const Vec3d axle = wheel.wheelBody->orientation.Column(0);
        if (c.driven[k]) axles += axle, ++drivenCount;
        // The brake is mounted on the carrier, which takes its torque in the opposite direction.
        wheel.carrier->torque -= axle * (c.torque[k] * share);
        wheel.wheelBody->torque += axle * (c.wheelTotal[k] * share);
    }
    // The torque on the shaft before the final drive: the sum on the wheels with the final drive's
    // ratio taken out.
    const double propeller = -perWheel * drivenCount * gearbox.inverseFinalDrive;
    const Vec3d chassisAxis = chassis->orientation.Column(2);
    // With rear drive and a rigid rear axle the final drive sits in the axle, so that body takes
    // its reaction. Where the housing is the chassis itself, the two propeller terms below cancel
    // out.
    pmModelBody& housing =
        rearAxle && drivetrain.layout == VehicleDefinition::rearDrive ? *rearAxle : *chassis;
    housing.torque -= housing.orientation.Column(2) * propeller + axles * perWheel;
    chassis->torque -= chassisAxis * meshTorque - housing.orientation.Column(2) * propeller;
}

void HighDetailVehicle::StepDrivetrain(double step) {
    Couplings c = PrepareCouplings(step);
    for (double timeLeft = step;;) {
        // Releasing only turns a state of 0 into a sign, and only four brakes and the clutch can
        // be released. The loop therefore ends after at most six solutions.
        do c.Solve();
        while (c.ReleaseOverloaded());
        c.FindAccelerations();
        // What the brake alone contributes, without the friction that is in the same coupling, and
        // not below 0.
        for (size_t k = 0; k < 4; ++k)
            wheels[k].brakeTorque = std::max(0.0, std::fabs(c.torque[k]) - wheels[k].frictionTorque);
        drivetrain.meshTorque = c.torque[mesh];
        const double time = TurnDrivetrain(c, timeLeft);
        ApplyDrivetrainReactions(c, time / timeLeft);
        // TurnDrivetrain returns `timeLeft` unchanged when no coupling comes to hold earlier, so
        // the exact comparison ends the loop. Otherwise the new states are solved for the rest of
        // the step.
        if (time == timeLeft) return;
        timeLeft -= time;
    }
}

// What the garage expects of a car with the setup in hand: acceleration, top speed, cornering.
#include <cmath>

#include "foundation/text.h"
#include "foundation/units.h"
#include "game/settings/plrfile.h"
#include "game/settings/speedunit.h"
#include "tyre/tiremanager.h"
#include "vehicle/loadsensitivity.h"
#include "vehicledata/setup/garagesetup.h"
#include "vehicledata/setup/setupselection.h"

namespace {

constexpr double lowestHeight = 0.025;  // m: the ride height at speed
constexpr double loadedShare = 0.98;    // of a tyre's radius, under the car's weight
constexpr double speedStep = 0.135;     // m/s
constexpr double fastestSpeed = 400;    // m/s: no car gets there
constexpr double testedRadius = 100;    // m, of the corner
// Under full throttle an axle carries this much of its weight at rest.
constexpr double frontShareOnPower = 0.82, rearShareOnPower = 1.18;

// The tyres of an axle, as far as the estimates need them.
struct AxleTires {
    const TireParameters* tire = nullptr;
    LoadSensitivityCurve lateral, longitudinal;

    void Take(const TireCompound& compound, int wheel) {
        tire = &compound.wheels[size_t(wheel)];
        const auto &a = tire->LoadSensLat, &b = tire->LoadSensLong;
        (void)lateral.Fit(a[2], 1, a[0], a[1]);
        (void)longitudinal.Fit(b[2], 1, b[0], b[1]);
    }
    static double AtSpeed(double grip, double speedFactor, double speed) {
        return speedFactor > 0 ? grip * speedFactor / (speedFactor + speed) : grip;
    }
};

// Works out what a car does with one setup.
class Estimator {
    using G = GarageSetup;

  public:
    Estimator(const GarageSetup& garageSetup, const VehicleDefinition& definition)
        : setup(garageSetup), car(definition) {
        const TireBrand* brand = tireManager.FindBrand(setup.tireBrand, setup.tireQualifier);
        const auto compound = [&](G::General k) {
            return brand ? brand->GetCompound(setup.general[k].chosen) : nullptr;
        };
        const TireCompound *frontTires = compound(G::FrontTireCompound),
                           *rearTires = compound(G::RearTireCompound);
        if (!frontTires || !rearTires) return;
        front.Take(*frontTires, 0), rear.Take(*rearTires, 2);
        mass = setup.GetValue(G::Fuel) * car.engine.FuelDensity + car.Mass;
        rearShare = setup.GetValue(G::CGRear);
        for (int gear = 0; gear < setup.CountForwardGears(); ++gear)
            gearRatios.push_back(setup.GetGearRatio(G::Gear1 + gear));
        ComputeAeroTotals();
    }
    bool IsPossible() const { return mass > 0 && rear.tire; }

    double EstimateLateralAccel(double speed) const {
        const double load = mass * gravity - lift * speed * speed;
        const double frontLoad = load * (1 - rearShare), rearLoad = load * rearShare;
        const auto grip = [&](const AxleTires& axle) {
            return AxleTires::AtSpeed(axle.tire->DryLat, axle.tire->SpeedEffects[0], speed);
        };
        const double frontGrip = grip(front), rearGrip = grip(rear);
        constexpr double perTrackWidth = 1.1764705882352942;
        const double transfer = (setup.GetValue(G::CGHeight) + lowestHeight) *
                                (rearGrip * rearLoad + frontGrip * frontLoad) * perTrackWidth;
        const auto force = [&](const AxleTires& axle, double axleLoad, double axleGrip, double share) {
            double outer = (axleLoad + transfer * share) / 2, inner = (axleLoad - transfer * share) / 2;
            if (inner < 0) outer += inner, inner = 0;
            return (axle.lateral.At(outer) * outer + axle.lateral.At(inner) * inner) * axleGrip;
        };
        return (force(front, frontLoad, frontGrip, 1 - rearShare) +
                force(rear, rearLoad, rearGrip, rearShare)) /
               mass;
    }

    struct Acceleration {
        double value = 0;  // m/s^2
        int gear = 1;
    };
    Acceleration EstimateLongitudinalAccel(double speed) const {
        const DrivenAxle driven = GetDrivenAxle(speed);
        if (!(driven.radius > 0)) return {};
        const double airLoad = lift * speed * speed;
        const double axleLoad = mass * driven.loadShare * gravity - airLoad * driven.airShare;
        const double traction = driven.LoadFactor(axleLoad / driven.tires) * axleLoad * driven.grip;

        double best = 0;
        int bestGear = 1;
        const double revLimit = setup.GetValue(G::RevLimit);
        for (size_t gear = 0; gear < gearRatios.size(); ++gear) {
            const double ratio = gearRatios[gear];
            if (!(ratio > 0)) return {};
            const double engineSpeed = ratio / driven.radius * speed;
            if (engineSpeed > revLimit) continue;
            const double torque = gear == 0 ? LaunchTorque(engineSpeed, revLimit) : Torque(engineSpeed);
            const double force = std::min(traction, torque * ratio / driven.radius);
            if (force > best) best = force, bestGear = int(gear) + 1;
        }
        return {(best - drag * speed * speed - RollingResistance(speed)) / mass, bestGear};
    }

  private:
    struct DrivenAxle {
        double radius = 0, loadShare = 0, airShare = 0, grip = 0, tires = 2;
        const LoadSensitivityCurve *curve = nullptr, *otherCurve = nullptr;

        double LoadFactor(double load) const {
            return otherCurve ? (curve->At(load) + otherCurve->At(load)) / 2 : curve->At(load);
        }
    };

    void ComputeAeroTotals() {
        const AeroForces parts[] = {
            car.leftFender.Forces(setup.GetValue(G::LeftFenderFlare)),
            car.rightFender.Forces(setup.GetValue(G::RightFenderFlare)),
            car.frontWing.FrontWingForces(lowestHeight, setup.GetValue(G::FW)),
            car.rearWing.RearWingForces(setup.GetValue(G::RW)),
            car.body.BodyForces(setup.GetValue(G::BrakeDuct), setup.GetValue(G::Radiator), lowestHeight,
                                lowestHeight)};
        for (const AeroForces& part : parts) drag += double(part.drag), lift += double(part.lift);
        lift += car.diffuser.DiffuserDownforce(lowestHeight, lowestHeight);
    }

    DrivenAxle GetDrivenAxle(double speed) const {
        const double frontLoad = (1 - rearShare) * frontShareOnPower, rearLoad = rearShare * rearShareOnPower;
        const TireParameters &f = *front.tire, &r = *rear.tire;
        const double frontFactor = f.SpeedEffects[0], rearFactor = r.SpeedEffects[0];
        DrivenAxle axle;
        if (car.WheelDrive == VehicleDefinition::rearDrive) {
            axle = {r.Radius * loadedShare,
                    rearLoad,
                    rearShare,
                    AxleTires::AtSpeed(r.DryLong, rearFactor, speed),
                    2,
                    &rear.longitudinal};
        } else if (car.WheelDrive == VehicleDefinition::frontDrive) {
            axle = {f.Radius,
                    frontLoad,
                    1 - rearShare,
                    AxleTires::AtSpeed(f.DryLong, frontFactor, speed),
                    2,
                    &front.longitudinal};
        } else {
            const double both = frontFactor > 0 && rearFactor > 0 ? (frontFactor + rearFactor) / 2 : 0;
            const double grip = AxleTires::AtSpeed(r.DryLong * rearLoad + f.DryLong * frontLoad, both, speed);
            axle = {
                (f.Radius + r.Radius) / 2, 1, 1, grip * 0.5 / (frontLoad + rearLoad), 4, &rear.longitudinal,
                &front.longitudinal};
        }
        axle.radius *= loadedShare;
        return axle;
    }

    double Torque(double engineSpeed) const {
        return car.engine.ComputeEngineTorque(engineSpeed, 0, setup.GetValue(G::EngineBoost)).full;
    }
    // At the start the clutch slips, so the engine may turn faster than the wheels: its best torque counts.
    double LaunchTorque(double engineSpeed, double revLimit) const {
        const double base = car.engine.LaunchRPMLogic[0], launch = base + 0.1 * (revLimit - base);
        const double gap = launch - engineSpeed;
        double torque = Torque(engineSpeed);
        if (gap > 0)
            for (int i = 1; i <= 10; ++i) torque = std::max(torque, Torque(engineSpeed + gap * i / 10));
        return torque;
    }

    double RollingResistance(double speed) const {
        const double load = mass * gravity - lift * speed * speed;
        double force = 0;
        for (int wheel = 0; wheel < 4; ++wheel) {
            const bool isFront = wheel < 2;
            const TireParameters& tire = *(isFront ? front : rear).tire;
            const double wheelLoad = load * (isFront ? 1 - rearShare : rearShare) / 2;
            const double stiffness = tire.GetSpringRate(setup.GetValue(wheel, G::Pressure));
            if (stiffness != 0 && tire.Radius > 0)
                force +=
                    std::fabs(tire.RollingResistance / stiffness * wheelLoad / (tire.Radius * loadedShare));
        }
        return force;
    }

    const GarageSetup& setup;
    const VehicleDefinition& car;
    AxleTires front, rear;
    std::vector<double> gearRatios;
    double mass = 0, rearShare = 0, drag = 0, lift = 0;  // negative lift presses the car down
};

// The time in s to reach a speed, in midpoint steps; none for a car that never gets there.
std::optional<double> EstimateAccelerationTime(const Estimator& car, double target) {
    constexpr double step = 0.04, longest = 120;  // s
    double speed = 0, time = 0;
    while (time < longest) {
        const double middle = speed + step / 2 * car.EstimateLongitudinalAccel(speed).value;
        const Estimator::Acceleration now = car.EstimateLongitudinalAccel(middle);
        const double gain = step * now.value;
        if (!(gain > 0)) return {};
        if (speed + gain > target)
            return time + step * (target - speed) / gain + (now.gear - 1) * GarageDefinition.UpshiftDelay;
        speed += gain, time += step;
    }
    return {};
}

// The most that the car corners at the tested radius, in m/s^2. It lies between the last two speeds that were
// tried.
double EstimateCornering(const Estimator& car, double topSpeed) {
    double last = 0, previous = 0, speed = 0;
    for (;; speed += speedStep) {
        const double lateral = car.EstimateLateralAccel(speed);
        if (!(lateral > 0)) break;
        previous = last;
        last = speed * speed / lateral;
        if (last > testedRadius || speed >= topSpeed - 0.0001) break;
    }
    if (!(last > previous)) return 0;
    const double fastest = speed - speedStep + speedStep * (testedRadius - previous) / (last - previous);
    return fastest * fastest / testedRadius;
}

}  // namespace

void GarageSetup::UpdateEstimates() {
    const SpeedUnit& speedUnit = GetSpeedUnit();
    const int timedSpeed = playerFile->speedUnits ? 150 : 100;
    const std::string colon = TranslateText(":"), unit = TranslateText(speedUnit.name);
    estimateLabels[0] = FormatText("%s (0-%d %s)%s", TranslateText("EST. ACCEL.").c_str(), timedSpeed,
                                   unit.c_str(), colon.c_str());
    estimateLabels[1] = TranslateText("EST. TOP SPEED") + colon;
    estimateLabels[2] = TranslateText("EST. CORNERING") + colon;
    estimates.fill(TranslateText("N/A"));

    const Estimator car(*this, GarageDefinition);
    if (!car.IsPossible()) return;
    if (const auto time = EstimateAccelerationTime(car, timedSpeed / speedUnit.perMeterPerSecond))
        estimates[0] = FormatText("%.2f %s", *time, TranslateText("s").c_str());
    double topSpeed = 0;
    while (topSpeed < fastestSpeed && car.EstimateLongitudinalAccel(topSpeed).value > 0)
        topSpeed += speedStep;
    estimates[1] = FormatText("%d %s", int(std::lrint(topSpeed * speedUnit.perMeterPerSecond)), unit.c_str());
    constexpr double shownGravities = 0.1019367991845056;
    estimates[2] =
        FormatText("%.2f %s", EstimateCornering(car, topSpeed) * shownGravities, TranslateText("g").c_str());
}

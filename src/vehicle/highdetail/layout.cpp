// Lays the car out when it is loaded: moves and weighs the bodies of the physics model file so that they fit
// the wheels of the graphics, the vehicle file and the garage setup.
//
// Two frames are in use: that of the graphics, in which the wheels are given, and that of the chassis, whose
// origin is the chassis's centre of mass.
#include <cfloat>

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "foundation/units.h"
#include "game/vehicleslot.h"
#include "input/controller.h"
#include "input/hwinput.h"
#include "tyre/tirebrand.h"
#include "tyre/tiremanager.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicle/wheelplaces.h"
#include "vehicledata/definition/vehicledefinition.h"

namespace {

// The rate does a second duty in MountSpring: it replaces a spring rate of zero or less, by which
// the rest length could not be divided.
constexpr double usualTireRadius = 0.325, usualTireRate = 275000;  // m, N/m: for a car without a tyre

double Middle(double a, double b) { return (a + b) / 2; }

// The pointers lead into the bar itself, so writing through them moves the bar. They hold only as
// long as the model's bars stay where they are in memory.
struct BarEnds {
    Vec3d *onA, *onB;  // world points
};
// The ends of a bar between two bodies; none for a bar that ties other bodies.
std::optional<BarEnds> GetEnds(pmModelBar& bar, const pmModelBody* a, const pmModelBody* b) {
    // A wheel on a rigid axle has no upright, so b may be null; such a call yields no ends and the
    // loops over the bars pass on.
    if (!b || !bar.Connects(a, b)) return {};
    return bar.positiveBody == a ? BarEnds{&bar.positiveEnd, &bar.negativeEnd}
                                 : BarEnds{&bar.negativeEnd, &bar.positiveEnd};
}

}  // namespace

// Works for the length of one Run on references to the caller's objects. The definition is not
// const because MountSpring writes the motion ratio and static deflection back into it.
class HighDetailVehicle::Layout {
  public:
    Layout(HighDetailVehicle& vehicle, const GarageSetup& garageSetup, VehicleDefinition& vehicleDefinition,
           const Vehicle::GraphicsLayout& graphicsLayout)
        : car(vehicle), setup(garageSetup), definition(vehicleDefinition), graphics(graphicsLayout) {}

    // The order matters. BalanceMasses turns the planned places into chassis coordinates,
    // FindLoads needs those and the new masses, and MoveAxle needs the wheel bodies still unmoved.
    // Inertia depends on the final distances, and the springs are measured by solving the finished
    // model, so they come after the links are reset.
    void Run() {
        // ToWorld and the plain differences of positions further down hold only while the chassis
        // is unturned.
        car.chassis->SetOrientationEuler({});
        PlanWheels();
        BalanceMasses();
        FindLoads();
        MoveAxle();
        MoveWheels();
        SetChassisInertia();
        car.ApplyCaster(setup);
        car.SetupSteeringGeometry(setup, definition);
        car.model.ResetLinks();
        for (int i = 0; i < 4; ++i) MountSpring(i);
        car.wedge = 0;
        // MountSpring stores the square of the travel ratio, so the root gives back the spring's
        // travel per metre of wheel travel. The left rear wheel's spring must therefore be mounted
        // before this line.
        car.wedgePushrodRate = -std::sqrt(definition.wheels[2].motionRatio) * definition.WedgePushrod;
        car.ApplyWedge(setup.GetValue(GarageSetup::Wedge));
        // The tank is placed from the rear wheels, so they must have moved by now.
        PlaceTank();
    }

  private:
    // Null when the car has no compound for this wheel; radius and rate then fall back on the
    // usual values.
    const TireParameters* GetTire(int wheel) const {
        const TireCompound* const compound = car.GetCompound(wheel);
        return compound ? &compound->wheels[size_t(wheel)] : nullptr;
    }
    double GetTireRadius(int wheel) const {
        const TireParameters* const tire = GetTire(wheel);
        return tire ? tire->Radius : usualTireRadius;
    }
    // Turns a point of the chassis frame into one of the world. The chassis has its place there, but is not
    // turned yet.
    Vec3d ToWorld(const Vec3d& point) const { return car.chassis->position + point; }

    void PlanWheels() {
        places = PlanWheelPlaces(graphics, definition, setup);
        referenceHeight = double(graphics.bodyBottom) - definition.GraphicalOffset.y;
        // The ground lies the ride height below the floor, and the wheel's centre one unloaded
        // radius above the ground: a floor at 0.10 m, a ride height of 0.05 m and a radius of
        // 0.325 m give 0.375 m. This height serves the balance of masses only; FindLoads replaces
        // it once the tyre's deflection is known.
        for (int i = 0; i < 4; ++i)
            places[i].y = referenceHeight - setup.GetValue(i, GarageSetup::RideHeight) + GetTireRadius(i);
    }

    // Places the centre of mass of the sprung car so that the whole car has its own where the setup wants it.
    void BalanceMasses() {
        // The tank counts as empty here, and its mass must be set before the chassis is given what
        // the other bodies leave over.
        if (car.tank.body)
            car.tank.body->mass = VehicleFuel::emptyTankMass,
            car.tank.body->inverseMass = 1 / VehicleFuel::emptyTankMass;
        // The definition's mass is that of the whole car. The head body is not subtracted, so its
        // mass comes on top.
        double chassisMass = definition.Mass;
        for (const pmModelBody& body : car.model.bodies)
            if (&body != car.chassis && &body != car.headBody) chassisMass -= body.mass;
        if (chassisMass <= 0) {
            TRACE(1, "Vehicle has no mass left beside its wheels and suspension (%s)",
                  definition.fileName.c_str());
            // A mass of zero or less could not be inverted, so the chassis keeps the one it had.
            chassisMass = car.chassis->mass;
        }
        car.chassis->mass = chassisMass;
        car.chassis->inverseMass = 1 / chassisMass;

        double mass = 0;
        Vec3d moment;
        // Sums mass and first moment of the bodies beside the chassis, at their planned places
        // rather than where they stand now. Null bodies are passed over, so callers need not ask
        // whether there is an upright or a tank.
        const auto add = [&](const pmModelBody* body, const Vec3d& place) {
            if (!body) return;
            mass += body->mass;
            moment += place * body->mass;
        };
        for (const HighDetailWheel& wheel : car.wheels) {
            add(wheel.wheelBody, places[wheel.wheelIndex]);
            add(wheel.suspensionBody, places[wheel.wheelIndex]);
        }
        const Vec3d rearMiddle = (places[2] + places[3]) * 0.5;
        // The offset from the middle of the wheels is read from bodies that have not been moved
        // yet.
        if (car.rearAxle)  // the axle keeps its place between its wheels
            add(car.rearAxle, rearMiddle + car.rearAxle->position -
                                  (car.At(2).wheelBody->position + car.At(3).wheelBody->position) * 0.5);
        // Sideways and lengthwise the tank is given from the middle of the rear wheels, but in
        // height from the floor.
        const Vec3d tank(definition.FuelTankPos.x + rearMiddle.x,
                         definition.FuelTankPos.y + referenceHeight - TankSag(),
                         definition.FuelTankPos.z + rearMiddle.z);
        add(car.tank.body, tank);

        const double left = Middle(places[0].x, places[2].x), right = Middle(places[1].x, places[3].x);
        const double front = Middle(places[0].z, places[1].z), rear = Middle(places[2].z, places[3].z);
        // In spite of the name this includes the tank, which is a body of its own here.
        const Vec3d unsprung = moment / mass;
        // The setup gives shares of the track and wheelbase: with the front at 0, the rear at 2.8
        // m and a share of 0.52, the target lies at 1.456 m.
        const Vec3d target(left + setup.GetValue(GarageSetup::CGRight) * (right - left), 0,
                           front + setup.GetValue(GarageSetup::CGRear) * (rear - front));
        // The chassis balances the other bodies about the target. If 200 kg have their centre 0.5
        // m behind it, a chassis of 1000 kg must have its own 0.1 m ahead of it.
        Vec3d centre = target - (unsprung - target) * (mass / chassisMass);
        car.cgHeight = setup.GetValue(GarageSetup::CGHeight);
        // Height is not balanced: the setup's value is that of the chassis's own centre above the
        // floor, and it replaces the y computed above.
        centre.y = referenceHeight + car.cgHeight;

        const Vec3d& offset = definition.GraphicalOffset;
        // The whole car's centre of mass, seen from the chassis's. In the example above the two
        // centres are 0.6 m apart, and 0.6 * 200 / 1200 = 0.1 m leads back to the target.
        car.referencePoint = (unsprung - centre) * (mass / (mass + chassisMass));
        // The offset's y is not added here because centre.y already contains it, by way of
        // referenceHeight.
        car.bodyOrigin = {offset.x - centre.x, -centre.y, offset.z - centre.z};
        // From here on the places are in the chassis frame.
        for (Vec3d& place : places) place += car.bodyOrigin;
        tankPlace = tank + car.bodyOrigin;
    }

    // The motion value acts as a stiffness per kilogram, so the sag does not depend on the tank's
    // mass: 500 gives about 9.8 / 500, or 2 cm. Zero or less means no sag, which also avoids the
    // division.
    double TankSag() const {
        return definition.FuelTankMotion[0] > 0 ? gravity / definition.FuelTankMotion[0] : 0;
    }

    void FindLoads() {
        const double tankMass = car.tank.body ? car.tank.body->mass : 0, mass = car.chassis->mass + tankMass;
        const Vec3d sprung = tankPlace * (tankMass / mass);  // the chassis's own centre of mass is the origin
        const double left = Middle(places[0].x, places[2].x), right = Middle(places[1].x, places[3].x);
        const double front = Middle(places[0].z, places[1].z), rear = Middle(places[2].z, places[3].z);
        // The law of the lever: with the front wheels at z = -1.2, the rear ones at 1.6 and the
        // sprung mass at 0, the rear carries -1.2 / -2.8, about 0.43. The formula works whichever
        // way the axis points.
        const double rearShare = (front - sprung.z) / (front - rear);
        const double rightShare = (left - sprung.x) / (left - right);
        for (int i = 0; i < 4; ++i) {
            HighDetailWheel& wheel = car.At(i);
            const bool isRear = i >= 2, isRight = i % 2 == 1;
            // Multiplying the two shares makes the four loads add up to the sprung weight. For
            // 1000 kg, 0.43 to the rear and 0.5 to the right, the right rear spring carries about
            // 2110 N.
            loads[i] = mass * gravity * (isRear ? rearShare : 1 - rearShare) *
                       (isRight ? rightShare : 1 - rightShare);

            double unsprung = wheel.wheelBody->mass;
            if (wheel.suspensionBody)
                unsprung += wheel.suspensionBody->mass;
            else if (car.rearAxle)
                unsprung += car.rearAxle->mass / 2;
            const double radius = GetTireRadius(i);
            // The tyre bears the wheel's own parts as well as the spring's load: 294 N and 2106 N
            // on a rate of 275000 N/m press it in by about 8.7 mm.
            const double deflection = (unsprung * gravity + loads[i]) / GetTireRate(i);
            loadedRadius[i] = radius - deflection;
            // The floor lies cgHeight below the origin and the ground a ride height below that. A
            // loaded radius of 0.316 m, a ride height of 0.05 m and a centre at 0.25 m put the
            // wheel at 0.016 m.
            places[i].y = loadedRadius[i] - setup.GetValue(i, GarageSetup::RideHeight) - car.cgHeight;

            // The setup's toe belongs to the pair, so each wheel takes half, with opposite signs
            // left and right. Camber is set per wheel and only mirrored.
            const double toe = setup.GetValue(isRear ? GarageSetup::RearToeIn : GarageSetup::FrontToeIn) / 2;
            const double camber = setup.GetValue(i, GarageSetup::Camber);
            // A rotation vector: its direction is the axis and its length the angle, which is how
            // MoveWheels takes it apart.
            wheel.alignment = isRight ? Vec3d(0, -toe, camber) : Vec3d(0, toe, -camber);
        }
    }

    double GetTireRate(int wheel) const {
        const TireParameters* const tire = GetTire(wheel);
        if (!tire) return usualTireRate;
        double pressure = setup.GetValue(wheel, GarageSetup::Pressure);
        // A gas at constant volume gains pressure with absolute temperature: from 27 to 87 degrees
        // Celsius the factor is 360 / 300, or 1.2.
        if (definition.OldMotionRatio)
            pressure *= (tire->OptimumTemp + celsiusZero) / (tire->ReferenceTemp + celsiusZero);
        return tire->SpringBase + tire->SpringkPa * pressure;
    }

    // Moves the rear axle to its wheels. The joints and bars between it and the chassis move along.
    void MoveAxle() {
        pmModelBody* const axle = car.rearAxle;
        if (!axle) return;
        // The mean of the ways the two rear wheels still have to go. After MoveWheels it would be
        // zero and the axle would stay behind.
        const Vec3d shift = (ToWorld(places[2]) - car.At(2).wheelBody->position + ToWorld(places[3]) -
                             car.At(3).wheelBody->position) *
                            0.5;
        axle->position += shift;
        for (pmModelJoint& joint : car.model.joints)
            if (joint.Connects(car.chassis, axle)) joint.point += shift;
        for (pmModelBar& bar : car.model.bars)
            if (bar.Connects(car.chassis, axle)) bar.positiveEnd += shift, bar.negativeEnd += shift;

        // The rear wheels may stand at different heights, so the axle can lean. The cross product
        // with the vertical keeps its z axis level, and the second one completes a right-handed
        // frame.
        const Vec3d along = (places[2] - places[3]).Normalized();  // the axle's x axis
        const Vec3d back = Cross(along, Vec3d(0, 1, 0)).Normalized();
        axle->orientation.SetColumn(0, along);
        axle->orientation.SetColumn(1, Cross(back, along));
        axle->orientation.SetColumn(2, back);
        // The orientation was written column by column, so the inertia in world axes has to be
        // brought up to date by hand.
        axle->UpdateWorldInverseInertia();

        // The track bar's ends stand at their heights above the line between the wheels' ground points.
        for (pmModelBar& bar : car.model.bars) {
            const auto ends = GetEnds(bar, car.chassis, axle);
            if (!ends || !TextEqualNoCase(bar.name, "track_bar")) continue;
            // Interpolates between the two ground points, in world coordinates: the share is 1 at
            // the left wheel and 0 at the right. With ground at -0.28 m left and -0.30 m right, a
            // point midway gets -0.29 m.
            const auto ground = [&](double x) {
                const double left = places[2].y - loadedRadius[2], right = places[3].y - loadedRadius[3];
                const double share =
                    (x - car.chassis->position.x - places[3].x) / (places[2].x - places[3].x);
                return car.chassis->position.y + right + (left - right) * share;
            };
            // The right setting belongs to the chassis end, the left one to the axle end.
            ends->onA->y = ground(ends->onA->x) + setup.GetValue(GarageSetup::RightTrackBar);
            ends->onB->y = ground(ends->onB->x) + setup.GetValue(GarageSetup::LeftTrackBar);
            // Stored without the setup value, as the height in the chassis frame that the end has
            // at a setting of zero.
            car.trackBarHeight =
                ends->onA->y - car.chassis->position.y - setup.GetValue(GarageSetup::RightTrackBar);
        }
    }

    // A corner moves as a unit with its wheel. Toe and camber are the upright's, or those of the wheel on a
    // rigid axle.
    void MoveWheels() {
        for (HighDetailWheel& wheel : car.wheels) {
            const int i = wheel.wheelIndex;
            pmModelBody& body = *wheel.wheelBody;
            const Vec3d shift = ToWorld(places[i]) - body.position;
            Vec3d innerShift = shift;
            // -1 stands for not given. The fixed value is itself the vertical shift of the chassis
            // ends, not a height to reach; the corrected one replaces it when both are given.
            if (definition.FixInnerSuspHeight != -1) innerShift.y = definition.FixInnerSuspHeight;
            if (definition.CorrectedInnerSuspHeight != -1)
                innerShift.y = definition.CorrectedInnerSuspHeight - car.cgHeight;
            // Without an upright GetEnds finds nothing, so the bars of a rigid axle, which
            // MoveAxle has already shifted, are not moved twice.
            for (pmModelBar& bar : car.model.bars)
                if (const auto ends = GetEnds(bar, car.chassis, wheel.suspensionBody))
                    *ends->onA += innerShift, *ends->onB += shift;
            body.position += shift;

            Matrix33d turned;
            // An alignment of zero has no axis, and dividing by its length would give no number.
            if (const double angle = wheel.alignment.Length(); angle > 0)
                turned.RotateAxisAngle(angle, wheel.alignment / angle);
            wheel.staticPosition = places[i];
            wheel.setupAngles = {};
            if (pmModelBody* const upright = wheel.suspensionBody) {
                upright->position += shift;
                upright->orientation = turned;
                upright->UpdateWorldInverseInertia();
                // Kept in the chassis frame, because GuardUprights puts a displaced upright back
                // from it.
                wheel.uprightPosition = upright->position - car.chassis->position;
            } else {
                wheel.setupAngles = wheel.alignment;
            }
            wheel.currentAngles = wheel.setupAngles;
            wheel.alignmentSet = wheel.setupAngles != Vec3d();
            // The wheel spins about its x axis, so only that moment comes from the definition; the
            // other two stay as they are.
            body.SetInertia({definition.wheels[size_t(i)].SpinInertia, body.inertia.y, body.inertia.z});
            wheel.UpdateBody();
            for (pmModelJoint& joint : car.model.joints)
                if (joint.positiveBody == &body || joint.negativeBody == &body ||
                    (wheel.suspensionBody && joint.Connects(car.chassis, wheel.suspensionBody)))
                    joint.point += shift;
            // Must follow UpdateBody, so that the hinge gets the axis of the wheel as it now
            // stands.
            for (pmModelHinge& hinge : car.model.hinges)
                if (hinge.positiveBody == &body || hinge.negativeBody == &body)
                    hinge.axis = body.orientation.Column(0);
        }
    }

    // Gives the chassis what the other bodies leave of the whole car's inertia.
    void SetChassisInertia() {
        // Uses the parallel axis theorem: a body takes its own inertia plus its mass times the
        // squared distance from the axis. A wheel of 20 kg at x = 0.8 and z = 1.2 takes 20 * 2.08
        // = 41.6 kg m² about the vertical, beside its own. Tank and head are skipped, so their
        // part stays with the chassis.
        Vec3d rest = definition.Inertia;
        for (const pmModelBody& body : car.model.bodies) {
            if (&body == car.chassis || &body == car.tank.body || &body == car.headBody) continue;
            const Vec3d d = body.position - car.chassis->position;
            const Vec3d squares(d.y * d.y + d.z * d.z, d.x * d.x + d.z * d.z, d.x * d.x + d.y * d.y);
            for (int k = 0; k < 3; ++k)
                rest[k] -= body.inertia[k] +
                           body.mass * (definition.OldMotionRatio ? std::sqrt(squares[k]) : squares[k]);
        }
        if (std::min({rest.x, rest.y, rest.z}) <= 0) {
            TRACE(1, "Vehicle has zero or negative inertia in at least one direction (%s)",
                  definition.fileName.c_str());
            // The floor applies to the three axes alike once one has failed: of a definition's
            // 500, a remainder of -20 becomes 50. Inertia must stay positive since its inverse is
            // used.
            for (int k = 0; k < 3; ++k) rest[k] = std::max({rest[k], 0.1 * definition.Inertia[k], 1.0});
        }
        car.chassis->SetInertia(rest);
        car.chassis->UpdateWorldInverseInertia();
    }

    void MountSpring(int i) {
        HighDetailWheel& wheel = car.At(i);
        WheelDefinition& section = definition.wheels[size_t(i)];
        const pmModelBody& carrier = *wheel.carrier;
        // Both spring mounts are given from the wheel's centre, so they are taken after the wheel
        // has moved. They are then stored in the frames of the bodies that carry them, to follow
        // those in motion.
        const Vec3d lower = wheel.wheelBody->position + section.PushrodSpindle;
        const Vec3d upper = wheel.wheelBody->position + section.PushrodBody;
        wheel.springOnSuspension = carrier.orientation.TransposeTimes(lower - carrier.position);
        wheel.springOnChassis = upper - car.chassis->position;
        const double length = (lower - upper).Length();
        const Vec3d direction = (lower - upper).Normalized();
        if (upper.y <= lower.y)
            TRACE(1, "The spring of wheel %d carries nothing: PushrodBody is not above PushrodSpindle (%s)",
                  i, definition.fileName.c_str());

        // The old way takes the upright part of the spring's direction for the ratio: a spring
        // along (0.6, 0.8, 0) counts as moving 0.8 m per metre of wheel travel.
        const double travel = definition.OldMotionRatio ? std::fabs(direction.y)
                                                        : MeasureTravelRatio(wheel, carrier, direction);
        // Squared because the lever acts on both travel and force: at 0.8 the wheel feels 0.64 of
        // the spring's rate.
        section.motionRatio = wheel.motionRatio = travel * travel;
        // With `AdjustSuspRates` the third spring's half is divided by the motion ratio as well, though that
        // spring works at the wheel's own rate: a car that has one stands some millimetres lower than its
        // garage says. It stays so, since cars are tuned to where they stand.
        const double third =
            setup.GetValue(i < 2 ? GarageSetup::Front3rdSpring : GarageSetup::Rear3rdSpring) / 2;
        double rate = setup.GetValue(i, GarageSetup::Spring) * section.SpringMult + third;
        if (rate <= 0) {
            TRACE(1, "Vehicle has no spring at wheel %d (%s)", i, definition.fileName.c_str());
            rate = usualTireRate;
        }
        // Must come before the division below, while the rate is still the one from the setup:
        // 2400 N on 80000 N/m give 30 mm.
        section.staticDeflection = loads[i] / rate;
        if (definition.AdjustSuspRates) rate /= wheel.motionRatio;
        // The spring must push with load / travel for the load to reach the wheel. At 2400 N, a
        // travel of 0.8 and 100000 N/m it pushes with 3000 N, so it is 0.03 m longer when free.
        wheel.springRestLength = length + loads[i] / (rate * travel);
    }

    // How far the spring moves for each metre that the wheel does: from the accelerations that a push on the
    // wheel gives to the resting car.
    double MeasureTravelRatio(HighDetailWheel& wheel, const pmModelBody& carrier, const Vec3d& direction) {
        // The size of the push cancels out, since the result is a quotient of two accelerations
        // that both grow with it.
        constexpr double push = 1000;  // N
        car.model.ClearForces();
        wheel.wheelBody->force.y = push;
        car.model.Solve();
        car.model.ApplyConstraintForces();
        // Holds for a body at rest only: there is no term for the spin it already has.
        const auto acceleration = [](const pmModelBody& body, const Vec3d& point) {
            return body.force * body.inverseMass +
                   Cross(body.worldInverseInertia * body.torque, point - body.position);
        };
        const Vec3d centre = wheel.wheelBody->position;
        // The push lifts the chassis too, so its share is taken off to leave the wheel's travel
        // against the car.
        const double wheelRise = (acceleration(carrier, centre) - acceleration(*car.chassis, centre)).y;
        const Vec3d lower = carrier.position + carrier.orientation * wheel.springOnSuspension;
        const Vec3d upper = car.chassis->position + wheel.springOnChassis;
        const double springGrowth =
            Dot(acceleration(carrier, lower) - acceleration(*car.chassis, upper), direction);
        // Otherwise the push and the constraint forces would stay on the bodies.
        car.model.ClearForces();
        const double ratio = std::fabs(springGrowth / wheelRise);
        // A spring that takes less of the wheel's travel than this lies across it, and carries nothing.
        constexpr double least = 0.05;
        // A wheel that does not rise gives no finite quotient and falls through. The lower limit
        // also bounds the division by the squared ratio in MountSpring: 0.05 already multiplies
        // the rate by 400.
        if (std::isfinite(ratio) && ratio >= least) return ratio;
        TRACE(1, "The spring of wheel %d does not follow the wheel", wheel.wheelIndex);
        return 1;
    }

    // Uses the same position and sag as BalanceMasses, so the body ends up where its weight was
    // counted.
    void PlaceTank() {
        if (!car.tank.body) return;
        car.tank.body->position =
            ToWorld(car.FromAxle(definition.FuelTankPos, false) - Vec3d(0, TankSag(), 0));
    }

    HighDetailVehicle& car;
    const GarageSetup& setup;
    VehicleDefinition& definition;
    const Vehicle::GraphicsLayout& graphics;

    std::array<Vec3d, 4> places;  // of the wheels: first in the graphics' frame, then in the chassis's
    std::array<double, 4> loads{}, loadedRadius{};  // N that the springs carry; m
    double referenceHeight = 0;                     // of the floor, in the graphics' frame
    Vec3d tankPlace;                                // chassis frame
};

// Checks the bodies before anything is moved, as Layout uses them without asking; on false the
// model is as it was.
bool HighDetailVehicle::BuildChassisLayout(const GarageSetup& setup, VehicleDefinition& definition,
                                           const Vehicle::GraphicsLayout& graphics) {
    for (const HighDetailWheel& wheel : wheels)
        if (!chassis || !wheel.wheelBody || !wheel.carrier) {
            TRACE(1, "The physics model lacks a body that the vehicle needs");
            return false;
        }
    // Brand and compounds must be chosen before Run, which reads the tyres' radius and rate
    // through GetCompound.
    tireBrand = tireManager.FindBrand(definition.TireBrand, definition.qualifier);
    frontCompound = setup.general[GarageSetup::FrontTireCompound].chosen;
    rearCompound = setup.general[GarageSetup::RearTireCompound].chosen;
    Layout(*this, setup, definition, graphics).Run();
    // Both terms are in the chassis frame; their difference is the graphics' origin as seen from
    // the whole car's centre of mass.
    if (owner) owner->vehicle->bodyOrigin = Vec3(bodyOrigin - referencePoint);
    return true;
}

const TireCompound* HighDetailVehicle::GetCompound(int wheel) const {
    return tireBrand ? tireBrand->GetCompound(wheel < 2 ? frontCompound : rearCompound) : nullptr;
}

// The transposed orientation undoes the chassis's rotation, so the result also holds once the car
// has turned.
Vec3d HighDetailVehicle::AxleCentre(bool front) const {
    const int left = front ? 0 : 2;
    return chassis->orientation.TransposeTimes(
        (At(left).wheelBody->position + At(left + 1).wheelBody->position) * 0.5 - chassis->position);
}

// Only x and z count from the axle. Height counts from the floor, cgHeight below the origin: 0.3 m
// with a centre at 0.25 m becomes 0.05 m.
Vec3d HighDetailVehicle::FromAxle(const Vec3d& point, bool front) const {
    const Vec3d centre = AxleCentre(front);
    return {point.x + centre.x, point.y - cgHeight, point.z + centre.z};
}

// Gives a pointer to the world point at this body's end, or null when no bar has the name or the
// bar is not fastened to the body.
Vec3d* HighDetailVehicle::FindSuspensionBarPoint(const pmModelBody& body, std::string_view name) {
    pmModelBar* const bar = model.FindBar(name);
    if (bar && bar->positiveBody == &body) return &bar->positiveEnd;
    if (bar && bar->negativeBody == &body) return &bar->negativeEnd;
    TRACE(1, "Could not find suspension bar %.*s", int(name.size()), name.data());
    return nullptr;
}

// Sets the caster absolutely, from the ball joints as they stand, so a second call with the same
// setup would shift them by nothing. It must run after MoveWheels and before the links are reset.
void HighDetailVehicle::ApplyCaster(const GarageSetup& setup) {
    for (int side = 0; side < 2; ++side) {
        const pmModelBody* const upright = At(side).suspensionBody;
        if (!upright) continue;
        std::vector<Vec3d*> ends;
        for (pmModelBar& bar : model.bars)
            if (const auto found = GetEnds(bar, chassis, upright);
                found && &bar != steeringGear.bars[side].bar)
                ends.push_back(found->onA), ends.push_back(found->onB);
        // Four wishbone bars with two ends each make eight; the steering bar is the fifth and is
        // left out above. Other counts are only reported, but fewer than four ends cannot form two
        // joints.
        if (ends.size() != 8) TRACE(1, "Sorry, only support independent 5-link front suspensions right now");
        if (ends.size() < 4) continue;

        // A wishbone's two bars meet at its ball joint: the two closest pairs of ends are the joints.
        std::array<Vec3d*, 2> joints[2];
        for (auto& joint : joints) {
            size_t first = 0, second = 1;
            double closest = DBL_MAX;
            for (size_t a = 0; a < ends.size(); ++a)
                for (size_t b = a + 1; b < ends.size(); ++b)
                    if (const double d = (*ends[a] - *ends[b]).LengthSquared(); d < closest)
                        closest = d, first = a, second = b;
            joint = {ends[first], ends[second]};
            // The later index goes first, since erasing the earlier one would move it.
            ends.erase(ends.begin() + int(second));
            ends.erase(ends.begin() + int(first));
        }
        const auto middle = [](const std::array<Vec3d*, 2>& joint) { return (*joint[0] + *joint[1]) * 0.5; };
        if (middle(joints[0]).y < middle(joints[1]).y) std::swap(joints[0], joints[1]);
        const Vec3d rise = middle(joints[0]) - middle(joints[1]);  // from the lower to the upper ball joint
        const double caster = setup.GetValue(side == 0 ? GarageSetup::LeftCaster : GarageSetup::RightCaster);
        // The upper joint should stand tan(caster) * rise.y along z from the lower. Each takes
        // half of the difference, which keeps their middle in place: for 0.3 m of rise, a tangent
        // of 0.1 and no offset yet, each moves 0.015 m.
        const double shift = (std::tan(caster) * rise.y - rise.z) / 2;
        for (int k = 0; k < 2; ++k) joints[0][size_t(k)]->z += shift, joints[1][size_t(k)]->z -= shift;
    }
}

void HighDetailVehicle::SetupSteeringGeometry(const GarageSetup& setup, const VehicleDefinition& definition) {
    const GarageParameter& lock = setup.general[GarageSetup::SteerLock];
    SteeringGear::Lock& gear = steeringGear.lock = {};
    gear.set = gear.current = lock.GetValue();
    gear.maximum = lock.GetMaximum();
    // With a lock of zero the inverse keeps its reset value instead of dividing by zero.
    if (gear.maximum > 0) gear.inverseMaximum = 1 / gear.maximum;
    gear.fraction = gear.set * gear.inverseMaximum;

    constexpr std::string_view upperBars[] = {"fl_fore_upper", "fr_fore_upper"};
    constexpr std::string_view lowerBars[] = {"fl_fore_lower", "fr_fore_lower"};
    for (int side = 0; side < 2; ++side) {
        SteeringGear::Bar& steeringBar = steeringGear.bars[side];
        const pmModelBody* const upright = At(side).suspensionBody;
        if (!upright || !steeringBar.bar) continue;
        // Measured with the wheels aligned and in place, so this must not run before MoveWheels.
        steeringBar.restLength = (steeringBar.bar->positiveEnd - steeringBar.bar->negativeEnd).Length();
        const auto ends = GetEnds(*steeringBar.bar, chassis, upright);
        const Vec3d* const upper = FindSuspensionBarPoint(*upright, upperBars[side]);
        const Vec3d* const lower = FindSuspensionBarPoint(*upright, lowerBars[side]);
        if (!ends) continue;
        // An upright that lacks its upper or lower front bar turns about its own middle.
        const bool hasJoints = upper && lower;
        const Vec3d axis = hasJoints ? (*upper - *lower).Normalized() : Vec3d(0, 1, 0);
        const Vec3d& pivot = hasJoints ? *upper : upright->position;
        // How far the arm's end moves sideways when the upright is turned to the right.
        const double arm = Cross(axis, *ends->onB - pivot).x * std::fabs(std::sin(steeringGear.lock.maximum));
        // The sign depends on which side of the chassis end the arm's end lies, so a symmetric car
        // has opposite signs left and right.
        steeringGear.lock.rackTravel[size_t(side)] = ends->onB->x > ends->onA->x ? arm : -arm;
    }
    // Half the turns times a full circle: 3 turns from lock to lock are 1.5 to either side, about
    // 9.42 rad.
    const double turn = definition.TurnsLockToLock * pi;  // of the steering wheel, to either side
    // The signs are opposite, so half the difference is the mean rack travel, here per radian of
    // the steering wheel.
    steeringGear.ratio =
        turn != 0 ? (steeringGear.lock.rackTravel[1] - steeringGear.lock.rackTravel[0]) / 2 / turn : 0;

    if (controller->rangeFromVehicle) {
        // In degrees over the full range, so 3 turns ask for 1080.
        controller->steeringWheelRange.SetClamped(int32_t(std::lrint(definition.TurnsLockToLock * 360)));
        hwInput->SetWheelRange();
    }
}

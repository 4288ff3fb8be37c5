// The high-detail vehicle's life, its bodies by name, and the simple questions of its interface.
#include "vehicle/highdetail/highdetailvehicle.h"

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "vehicle/highdetail/debugdisplays.h"
#include "vehicledata/definition/vehicledefinition.h"

HighDetailVehicle::HighDetailVehicle() {
    // The index is the wheel's place in the array, in the order front left, front right, rear
    // left, rear right.
    for (int i = 0; i < 4; ++i) At(i).wheelIndex = i;
    Release();
}

HighDetailVehicle::~HighDetailVehicle() { Release(); }

// The pointers set here lead into the model's own bodies, joints and bars, so they must be bound
// anew whenever the model is loaded.
void HighDetailVehicle::BindModelBodies(std::string_view modelFile) {
    static_cast<void>(model.Load(modelFile));  // a faulty file is reported there, and leaves the model empty
    // One entry for each body, so the size is known only after loading.
    savedForces.assign(model.bodies.size(), {});
    chassis = model.FindBody("body");
    rearAxle = model.FindBody("rear_axle");
    tank.body = model.FindBody("fuel_tank");
    headBody = model.FindBody("driver_head");
    steeringGear.bars = {SteeringGear::Bar{model.FindBar("fl_steering")},
                         SteeringGear::Bar{model.FindBar("fr_steering")}};

    constexpr std::string_view corners[] = {"fl", "fr", "rl", "rr"};
    for (int i = 0; i < 4; ++i) {
        HighDetailWheel& wheel = At(i);
        wheel.wheelBody = model.FindBody(std::string(corners[i]) + "_wheel");
        wheel.suspensionBody = model.FindBody(std::string(corners[i]) + "_spindle");
        // A wheel without a spindle of its own rides on the rigid axle. Without that axle either,
        // the carrier is null.
        wheel.carrier = wheel.suspensionBody ? wheel.suspensionBody : rearAxle;
        wheel.wheelJoint = nullptr;
        // If several joints tie the wheel to its spindle, the last one counts.
        for (pmModelJoint& joint : model.joints)
            if (joint.Connects(wheel.wheelBody, wheel.suspensionBody)) wheel.wheelJoint = &joint;
    }

    // A rigid axle is held sideways by one bar, which the setup may raise and lower.
    constexpr char trackBar[] = "track_bar";
    std::vector<pmModelBar*> axleBars;
    for (pmModelBar& bar : model.bars)
        if (rearAxle && bar.Connects(chassis, rearAxle)) axleBars.push_back(&bar);
    // A lone bar without a name can only be the track bar, so it gets the name. One that has a
    // name keeps it.
    if (axleBars.size() == 1 && axleBars[0]->name.empty()) axleBars[0]->name = UpperCase(trackBar);
    if (axleBars.size() > 1) {
        // Counts the name among all bars of the model, ignoring case. A wrong count is only
        // logged, and loading goes on.
        const auto found = std::count_if(model.bars.begin(), model.bars.end(), [&](const pmModelBar& bar) {
            return TextEqualNoCase(bar.name, trackBar);
        });
        if (found != 1)
            TRACE(1,
                  "Found %d bars named \"%s\", expected 1 (but this may be okay if suspension doesn't have a "
                  "track bar?)",
                  int(found), trackBar);
    }
}

// Averages the two wheels of each driven axle. With 90 and 94 in front and 100 and 104 at the
// rear, rear drive gives 102, front drive 92, and other layouts 97.
double HighDetailVehicle::MeanDrivenSpin() const {
    const double front = (At(0).spinRate + At(1).spinRate) / 2, rear = (At(2).spinRate + At(3).spinRate) / 2;
    switch (drivetrain.layout) {
        case VehicleDefinition::rearDrive:
            return rear;
        case VehicleDefinition::frontDrive:
            return front;
        default:
            return (front + rear) / 2;
    }
}

double HighDetailVehicle::GetForceFeedbackTorque() const {
    // The wheel stays without torque while the car is under special control.
    return specialControl ? 0 : steeringGear.ratio * steeringGear.torque * steeringGear.scale;
}

double HighDetailVehicle::GetTireTemperature(int wheel, int zone) const {
    return At(wheel).treadTemperature[size_t(zone)] - celsiusZero;
}

double HighDetailVehicle::GetTireTemperatureMean(int wheel) const {
    const auto& zones = At(wheel).treadTemperature;
    return (zones[0] + zones[1] + zones[2]) / 3 - celsiusZero;
}

void HighDetailVehicle::RequestEngineStart() {
    // StartEngine itself doesn't ask whether the engine may start, so a request is checked here.
    if (CanStartEngine()) StartEngine(false);
}

// --- chassis --------------------------------------------------------------------------------------

Vec3d HighDetailVehicle::GetReferencePointWorld() const {
    // Without a chassis there is no frame to turn by, and the point comes back as it is stored.
    return chassis ? chassis->orientation * referencePoint + chassis->position : referencePoint;
}

const Matrix33d& HighDetailVehicle::GetOrientation() const {
    return chassis ? chassis->orientation : AdvancedVehicleModelBase::GetOrientation();
}

// With a chassis the reference leads to its live value, which changes as the car moves: copy it to
// keep it.
const Vec3d& HighDetailVehicle::GetVelocity() const {
    return chassis ? chassis->velocity : AdvancedVehicleModelBase::GetVelocity();
}

const Vec3d& HighDetailVehicle::GetAngularVelocity() const {
    return chassis ? chassis->angularVelocity : AdvancedVehicleModelBase::GetAngularVelocity();
}

Vec3d HighDetailVehicle::GetAcceleration() const {
    // Comes from the force now stored on the chassis body and that body's mass alone, not the
    // whole car's.
    return chassis ? chassis->force * chassis->inverseMass : Vec3d();
}

double HighDetailVehicle::GetForwardSpeed() const {
    // Ahead is the chassis' negative z axis, hence the sign: positive going ahead, negative in
    // reverse. Unlike the getters above, it needs a chassis.
    return -Dot(chassis->velocity, chassis->orientation.Column(2));
}

// The high-detail vehicle's life, its bodies by name, and the simple questions of its interface.
#include "vehicle/highdetail/highdetailvehicle.h"

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "vehicle/enginetorquetable.h"
#include "vehicle/highdetail/debugdisplays.h"
#include "vehicledata/definition/vehicledefinition.h"

HighDetailVehicle::HighDetailVehicle() {
    for (int i = 0; i < 4; ++i) At(i).wheelIndex = i;
    Release();
}

HighDetailVehicle::~HighDetailVehicle() { Release(); }

void HighDetailVehicle::BindModelBodies(std::string_view modelFile) {
    static_cast<void>(model.Load(modelFile));  // it reports by itself, and is empty when the file is faulty
    savedForces.assign(model.bodies.size(), {});
    chassis = model.FindBody("body");
    rearAxle = model.FindBody("rear_axle");
    fuelTank = model.FindBody("fuel_tank");
    headBody = model.FindBody("driver_head");
    steeringBars = {SteeringBar{model.FindBar("fl_steering")}, SteeringBar{model.FindBar("fr_steering")}};

    constexpr std::string_view corners[] = {"fl", "fr", "rl", "rr"};
    for (int i = 0; i < 4; ++i) {
        HighDetailWheel& wheel = At(i);
        wheel.wheelBody = model.FindBody(std::string(corners[i]) + "_wheel");
        wheel.suspensionBody = model.FindBody(std::string(corners[i]) + "_spindle");
        wheel.wheelJoint = nullptr;
        for (pmModelJoint& joint : model.joints)
            if (joint.Connects(wheel.wheelBody, wheel.suspensionBody)) wheel.wheelJoint = &joint;
    }

    // A rigid axle is held sideways by one bar, which the setup may raise and lower.
    constexpr char trackBar[] = "track_bar";
    std::vector<pmModelBar*> axleBars;
    for (pmModelBar& bar : model.bars)
        if (rearAxle && bar.Connects(chassis, rearAxle)) axleBars.push_back(&bar);
    if (axleBars.size() == 1 && axleBars[0]->name.empty()) axleBars[0]->name = UpperCase(trackBar);
    if (axleBars.size() > 1) {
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

double HighDetailVehicle::GetSteeringBarForce(int side) const {
    const pmModelBar* const bar = steeringBars[size_t(side)].bar;
    if (!bar) return 0;
    return model.GetLinkForce(bar->positiveBody == chassis ? *bar->positiveLink : *bar->negativeLink);
}

double HighDetailVehicle::MeanReadout(double AeroReadout::*value) const {
    double sum = 0;
    for (const AeroReadout& readout : readouts) sum += readout.*value;
    return sum / double(readouts.size());
}

double HighDetailVehicle::MeanDrivenSpin() const {
    const double front = (At(0).spinRate + At(1).spinRate) / 2, rear = (At(2).spinRate + At(3).spinRate) / 2;
    switch (driveLayout) {
        case VehicleDefinition::rearDrive:
            return rear;
        case VehicleDefinition::frontDrive:
            return front;
        default:
            return (front + rear) / 2;
    }
}

double HighDetailVehicle::GetDrivelineRPM() const { return drivelineSpeed * rpmPerRadPerSec; }

double HighDetailVehicle::GetEngineSpeedLimited() const {
    return engineSpeed > 0 ? std::min(engineSpeed, clampSpeed) : 0;
}

double HighDetailVehicle::GetForceFeedbackTorque() const {
    return specialControl ? 0 : steeringRatio * steeringTorque * steeringScale;
}

double HighDetailVehicle::GetTireTemperature(int wheel, int zone) const {
    return At(wheel).treadTemperature[size_t(zone)] - celsiusZero;
}

double HighDetailVehicle::GetTireTemperatureMean(int wheel) const {
    const auto& zones = At(wheel).treadTemperature;
    return (zones[0] + zones[1] + zones[2]) / 3 - celsiusZero;
}

double HighDetailVehicle::GetBrakeTemperature(int wheel) const {
    return At(wheel).brakeTemperature - celsiusZero;
}

double HighDetailVehicle::GetOilTemperature() const { return oilTemperature - celsiusZero; }
double HighDetailVehicle::GetWaterTemperature() const { return waterTemperature - celsiusZero; }

void HighDetailVehicle::ToggleSpeedLimiter() {
    if (engineRunning && aids[aidAutopit] == 0 && speedLimiterFitted) SetSpeedLimiter(!speedLimiterOn, false);
}

void HighDetailVehicle::ApplyMaxEngineBoost() {
    const int last = boostSetting.choices - 1;
    if (boostAvailable && boostLevel != last) ApplyBoostLevel(last);
}

void HighDetailVehicle::ApplySelectedEngineBoost() {
    if (boostLevel != boostSetting.chosen) ApplyBoostLevel(boostSetting.chosen);
}

void HighDetailVehicle::RequestEngineStart() {
    if (CanStartEngine()) StartEngine(false);
}

// --- chassis --------------------------------------------------------------------------------------

Vec3d HighDetailVehicle::GetReferencePointWorld() const {
    return chassis ? chassis->orientation * referencePoint + chassis->position : referencePoint;
}

const Matrix33d& HighDetailVehicle::GetOrientation() const {
    return chassis ? chassis->orientation : AdvancedVehicleModelBase::GetOrientation();
}

const Vec3d& HighDetailVehicle::GetVelocity() const {
    return chassis ? chassis->velocity : AdvancedVehicleModelBase::GetVelocity();
}

const Vec3d& HighDetailVehicle::GetAngularVelocity() const {
    return chassis ? chassis->angularVelocity : AdvancedVehicleModelBase::GetAngularVelocity();
}

Vec3d HighDetailVehicle::GetAcceleration() const {
    return chassis ? chassis->force * chassis->inverseMass : Vec3d();
}

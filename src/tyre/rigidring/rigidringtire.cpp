// The state of the realtime tyre, its step, and what it shows of itself.
#include "tyre/rigidring/rigidringtire.h"

void RigidRingTire::ResetState(const Vec3d& position, const Vec3d& angles, const Vec3d& velocity,
                               const Vec3d& angularVelocity) {
    for (TreadElement& element : elements) {
        element.listed = false;
        element.state = TreadElement::inAir;
        element.road = {};  // the track may be another one
    }
    contacts.clear();
    Matrix33d orientation;
    orientation.SetEuler(angles);
    ring.SetPose(orientation, position);
    ring.velocity = velocity;
    ring.angularVelocity = angularVelocity;
    ring.UpdateAngularMomentum();
}

void RigidRingTire::SetWear(double left) {
    if (!IsLoaded()) return;
    const double now = GetReadings().wear;
    for (auto& row : heat.columns)
        for (size_t k = 1; k <= treadStrips; ++k) {
            const LateralZone& zone = heat.zones[k];
            const double depth = now > 0 ? row[k].remainingDepth * (left / now) : left * zone.wearableDepth;
            row[k].SetRemainingDepth(std::min(depth, zone.wearableDepth), zone);
        }
}

void RigidRingTire::Restore(double gaugePressure, double temperature, double wearLeft) {
    if (!IsLoaded()) return;
    lookup.Interpolate(block, {gaugePressure, temperature, 0});
    lastReport = {.radius = FindRadius()};
    StartHeat(gaugePressure, temperature);
    SetWear(wearLeft);
}

void RigidRingTire::Weaken(double stiffness, double damping, double grip) {
    RigidRingRealtimeParameters::Bristle& spring = parameters.bristleSpring;
    spring = {spring.lateral * stiffness, spring.normal * stiffness, spring.longitudinal * stiffness};
    parameters.bristleDamper.normal *= damping;
    parameters.staticBaseCoefficient *= grip, parameters.slidingBaseCoefficient *= grip;
}

void RigidRingTire::Step(pTavik::pmRigidBody* rim, const CollisionMesh* ground, bool report, double step,
                         double contactInterval) {
    if (!IsLoaded()) return;
    double carcassHeat = 0;
    for (const ThermalSection& section : heat.sections) carcassHeat += section.carcassHeat;
    heat.carcassTemperature = carcassHeat * heat.inverseCarcassMass;
    const double spinSquared = ring.angularVelocity.LengthSquared(), spin = std::sqrt(spinSquared);

    if (contactInterval != 0) {
        lookup.Interpolate(block, {heat.gas.GaugePressure(), heat.carcassTemperature, spinSquared});
        FindContacts(ground, std::max(step, contactInterval) - step, spin);
    }
    StepHeat(step, spin);
    ComputeTreadForces(report, step);
    if (thermodynamics) UpdateGas(spinSquared);
    if (rim) ApplyRimCoupling(*rim, step);
    if (!ringDynamics) return;
    ring.IntegrateVelocity(step);
    ring.IntegratePosition(step);
}

// --- what it shows --------------------------------------------------------------------------------

double RigidRingTire::FindRadius() const {
    double radius = 0;
    for (size_t strip = 0; strip < treadStrips; ++strip) radius = std::max(radius, -GetStrip(strip).y);
    return radius;
}

RigidRingTire::ProfilePoint RigidRingTire::GetProfilePoint(int strip) const {
    return profile.at(size_t(strip));
}

RigidRingTire::Readings RigidRingTire::GetReadings() const {
    if (!IsLoaded()) return {};
    const double perLoad = lastReport.load > 0 ? 1 / lastReport.load : 0;
    Readings readings{.surface = lastReport.surface,
                      .normal = lastReport.normal,
                      .gripLimit = lastReport.grip,
                      .slideSpeed = lastReport.slideSpeed * perLoad,
                      .gripUsed = lastReport.sticking * perLoad,
                      .lateralSlide = lastReport.lateralSlide * perLoad,
                      .longitudinalSlide = lastReport.longitudinalSlide * perLoad,
                      .wear = 0,
                      .carcassTemperature = heat.carcassTemperature,
                      .gasTemperature = heat.gas.temperature,
                      .gasPressure = heat.gas.pressure,
                      .smoke = lastReport.burning / std::max(parameters.ignition.most, tyre_physics::tiny),
                      .load = totalLoad};
    constexpr size_t sampledAngles = 4, sampledStrips[] = {1, 3, 5};
    for (size_t i = 0; i < std::size(sampledStrips); ++i)
        for (size_t angle = 0; angle < ringAngles; angle += ringAngles / sampledAngles) {
            const size_t zone = sampledStrips[i] + 1;
            const ThermalColumn& column = heat.columns[angle][zone];
            readings.treadTemperatures[i] += column.Surface() / sampledAngles;
            readings.wear += column.remainingDepth / heat.zones[zone].wearableDepth;
        }
    readings.wear /= sampledAngles * std::size(sampledStrips);
    return readings;
}

RigidRingTire::Pose RigidRingTire::GetPose() const {
    return {ring.position, ring.orientation, lastReport.radius, lastReport.sideLoad,
            lastReport.axleTorqueLoad};
}

RigidRingTire::NodeSample RigidRingTire::GetNodeSample(int index) const {
    if (size_t(index) >= elements.size()) return {};
    const TreadElement& element = elements[size_t(index)];
    const double whole = heat.zones[element.strip + 1u].wearableDepth;
    const double worn = whole - ColumnOf(element).remainingDepth;
    return {ColumnOf(element).Surface(), worn, worn / whole};
}

bool RigidRingTire::GetContactNode(int index, ContactNode& node) const {
    if (size_t(index) >= elements.size()) return false;
    const TreadElement& element = elements[size_t(index)];
    if (!element.listed || element.state == TreadElement::inAir) return false;
    node = {element.anchor, ColumnOf(element).Surface(), element.angle, element.strip};
    return true;
}

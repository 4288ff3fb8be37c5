// What graphics, sound, telemetry and plug-ins are shown of the wheels, the chassis and the engine.
#include <cstring>

#include "foundation/random.h"
#include "game/vehicleslot.h"
#include "tyre/rigidring/rigidringtire.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicle/plugintelemetry.h"
#include "vehicledata/definition/enginedefinition.h"
#include "world/terrainmaterial.h"

namespace {

// Rises from 0 at the start to 1 at a distance of 1 / scale.
double Ramp(double value, double start, double scale) {
    // Ramp(0.75, 0.6, 3.333334) gives 0.15 * 3.333334 = 0.5; from 0.9 on the result stays 1, and
    // below 0.6 it stays 0.
    return std::clamp((value - start) * scale, 0.0, 1.0);
}

}  // namespace

double HighDetailVehicle::GetWheelHeight(int index) const {
    const HighDetailWheel& wheel = At(index);
    if (!wheel.wheelBody) return 0;
    // The offset is projected on the chassis's own up axis, so the height does not change when the
    // car rolls or pitches as a whole. For an attached wheel it equals position.y of GetWheelPose.
    return Dot(wheel.wheelBody->position - chassis->position, chassis->orientation.Column(1)) -
           referencePoint.y;
}

WheelPose HighDetailVehicle::GetWheelPose(int index) const {
    const HighDetailWheel& wheel = At(index);
    if (!wheel.wheelBody) return {};
    WheelPose pose;
    if (wheel.detached) {
        pose.position = wheel.wheelBody->position;
        // A detached wheel is given in world coordinates, not relative to the chassis, and its
        // matrices are all zero, which is no rotation. Users of the pose must tell the two cases
        // apart.
        pose.orientation = pose.upright = Matrix33d{{{0, 0, 0}, {0, 0, 0}, {0, 0, 0}}};
        return pose;
    }
    pose.position =
        chassis->orientation.TransposeTimes(wheel.wheelBody->position - chassis->position) - referencePoint;
    pose.orientation.SetTransposeProduct(chassis->orientation, wheel.wheelBody->orientation);
    pose.upright.SetTransposeProduct(chassis->orientation, wheel.carrier->orientation);
    pose.spin = wheel.spinRate;
    return pose;
}

TireRingPose HighDetailVehicle::GetTireRingPose(int index) const {
    const HighDetailWheel& wheel = At(index);
    TireRingPose pose;
    if (wheel.ringTire && wheel.ringTire->IsLoaded()) {
        const RigidRingTire::Pose ring = wheel.ringTire->GetPose();
        const pmModelBody& body = *wheel.wheelBody;
        // Relative to the wheel body, whereas GetWheelPose is relative to the chassis.
        pose.position = body.orientation.TransposeTimes(ring.position - body.position);
        pose.orientation.SetTransposeProduct(body.orientation, ring.orientation);
        pose.loadedRadius = ring.radius;
        pose.sideLoad = ring.sideLoad, pose.axleTorqueLoad = ring.axleTorqueLoad;
        return pose;
    }
    // Without a loaded ring tyre the radius shrinks by load over spring rate: 4000 / 200000 takes
    // off 0.02. With a spring rate of 0 nothing is taken off, which avoids the division.
    pose.loadedRadius = wheel.tireRadius - (wheel.tireSpring > 0 ? wheel.tireLoad / wheel.tireSpring : 0);
    return pose;
}

// Each sample holds in bits 9 to 13 the temperature from 425 to 575 K, in bits 5 to 8 how much of the tread
// has worn off in mm, and in bits 0 to 4 the same as a share of the tread.
void HighDetailVehicle::GetTireContactSamples(int index, int first, std::span<uint16_t> out) const {
    const HighDetailWheel& wheel = At(index);
    for (size_t i = 0; i < out.size(); ++i) {
        out[i] = 0;
        if (!wheel.ringTire || !wheel.ringTire->IsLoaded()) continue;
        // The node number wraps round the ring, so first + i may pass the last node. first must
        // not be negative, as % would then give a negative node.
        const auto node = wheel.ringTire->GetNodeSample((first + int(i)) % RigidRingTire::nodeCount);
        const auto field = [](double value, int most) {
            // Clamping keeps a value inside its own bits; a larger one would spill into the next
            // field.
            return uint16_t(std::clamp(std::lrint(value), 0L, long(most)));
        };
        // 575 K gives 31, 3 mm worn gives 3 and a worn share of 0.4 gives 12: 31 * 512 + 3 * 32 +
        // 12 = 15980.
        out[i] = uint16_t(field((node.temperature - 425) * 0.2066666666666667, 31) << 9 |
                          field(node.wornDepth * 1000, 15) << 5 | field(node.worn * 31, 31));
    }
}

void HighDetailVehicle::GetWheelTelemetry(int index, PluginWheelTelemetry& out) const {
    out = {};
    const HighDetailWheel& wheel = At(index);
    if (!wheel.wheelBody) return;
    out.springTravel = wheel.springTravel;
    out.springForce = wheel.springForce;
    out.rideHeight = floor.points[size_t(index)].height;
    // The brake temperature is passed on in degrees Celsius; the tread temperatures below are
    // copied in kelvin, as stored.
    out.brakeTemperature = wheel.brakeTemperature - celsiusZero;
    out.brakeTorque = wheel.brakeTorque;
    out.spin = wheel.spinRate;
    out.lateralSlide = wheel.lateralSlideVelocity, out.longitudinalSlide = wheel.longitudinalSlideVelocity;
    out.lateralVelocity = wheel.lateralVelocity, out.longitudinalVelocity = wheel.longitudinalVelocity;
    out.camber = wheel.camber;
    out.lateralForce = wheel.lateralForce, out.longitudinalForce = wheel.longitudinalForce;
    out.tireLoad = wheel.tireLoad;
    out.gripUsed = wheel.gripUsed;
    out.pressure = wheel.tirePressure;
    std::copy(wheel.treadTemperature.begin(), wheel.treadTemperature.end(), out.temperatures);
    out.wear = wheel.tireWear;
    if (wheel.surface) {
        const std::string& name = wheel.surface->materialNames;
        // At most size - 1 characters are copied. The last byte stays 0 from out = {}, so a long
        // name is cut but still ends properly.
        std::memcpy(out.surfaceName, name.data(), std::min(name.size(), sizeof out.surfaceName - 1));
        out.surfaceKind = uint8_t(wheel.surface->roadSound - TerrainMaterial::dry);
    }
    out.flat = wheel.punctured;
    out.detached = wheel.detached;
    out.tireDeflection = wheel.tireSpring > 0 ? wheel.tireLoad / wheel.tireSpring : 0;
    out.wheelHeight = GetWheelHeight(index);
    const Matrix33d upright = GetWheelPose(index).upright;
    // For a detached wheel the matrix is all zero, and atan2(0, 0) gives 0.
    out.chassisCamber = std::atan2(upright[1][0], upright[1][1]);
}

AdvancedVehicleModelBase::HeadPose HighDetailVehicle::GetDriverHeadPose() const {
    if (!chassis) return {};
    const HeadModel::Pose pose = head.GetPose(*chassis, true);
    return {Vec3(pose.offset), Vec3(pose.angles)};
}

Vec3d HighDetailVehicle::GetAngularAcceleration() const {
    if (!chassis) return {};
    // The inverse inertia is held for each chassis axis, so the world torque is turned into that
    // frame before the axes are multiplied one by one.
    const Vec3d torque = chassis->orientation.TransposeTimes(chassis->torque);
    const Vec3d& inverse = chassis->inverseInertia;
    return {torque.x * inverse.x, torque.y * inverse.y, torque.z * inverse.z};
}

void HighDetailVehicle::GetWheelEffects(VehicleEffects& out) const {
    for (size_t i = 0; i < wheels.size(); ++i) {
        const HighDetailWheel& wheel = wheels[i];
        VehicleEffects::Wheel& effects = out.wheels[i];
        const bool loaded = wheel.tireLoad > 0;
        const double sliding = loaded ? 1 - wheel.gripUsed : 0;
        // A rigid-ring tyre knows by itself how much it smokes.
        const bool hasRing = !UsesSlipCurves() && !wheel.detached;
        effects.skid = float(hasRing ? std::min(1.0, wheel.ringTire->GetReadings().smoke)
                                     : Ramp(sliding, 0.6, 3.333334));
        // Squeal sets in at a sliding share of 0.4, before the ramp for skid does at 0.6; both are
        // full at 0.9.
        effects.squeal = float(Ramp(sliding, 0.4, 2.0000002));
        effects.squealSteps = int(effects.squeal * 16);
        effects.surface = loaded ? wheel.surface : nullptr;
        // Tyres leave no rubber on wet and loose ground.
        const bool wet = wheel.surface && wheel.surface->roadSound == TerrainMaterial::wet;
        if (wet || wheel.IsOnLooseGround()) effects.skid = 0;
        effects.slideSpeed = loaded ? float(wheel.wheelBody->velocity.Length() - 2) : 0;
        effects.brakeGlow = float(Ramp(wheel.brakeTemperature, wheel.brakeGlowStart, wheel.brakeGlowScale));
    }

    out.exhaust = {};
    if (!condition.ShowsFailure() && !engine.running) return;
    // Runs from 0 at closed throttle to -1 at full throttle and revLimit.
    const double coasting = std::clamp(-(engine.speed / engine.revLimit) * throttle, -1.0, 0.0);
    for (size_t i = 0; i < out.exhaust.size(); ++i) {
        const double failure = condition.failureEffects[i];
        // A positive value is shown as it is. A negative one depends on the load: -0.5 with
        // coasting at -0.8 gives 0.4.
        out.exhaust[i] = float(failure > 0 ? failure : failure * coasting);
    }
    if (!engine.running) return;
    // White smoke: a little under full load, and more of an engine that is too hot.
    constexpr double mostByHeat = 0.25;
    const double byHeat = std::min(mostByHeat, (condition.oilTemperature - condition.oilLimit) * 0.05);
    // At full load coasting is -1 and adds 0.2. Oil 3 K over the limit adds up to 0.15, and from 5
    // K on the cap of 0.25 holds. With cooler oil byHeat is negative and lowers the sum, but max
    // keeps the value set above from falling.
    out.exhaust[0] = std::max(out.exhaust[0], float(double(NextRandomUnit()) * byHeat - 0.2 * coasting));
}

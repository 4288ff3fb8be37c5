/*
 * Turns the state of a vehicle into the flat record for plug-ins. FillPluginTelemetry clears the
 * record, adds the session and what the vehicle itself knows, and ends with one of two sources:
 * the physics model under local physics, or else the simplified state. These last steps come after
 * the shared ones because the simplified one reads the engine speed back from the record. What a
 * source doesn't know stays at its first value.
 */
#include "vehicle/plugintelemetry.h"

#include "content/catalogue/trackcatalogue.h"
#include "game/dynman.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/sessiontypes.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "world/terrainmaterial.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

// The record's doubles are not aligned, so they are written as bytes.
void Put(void* to, const Vec3& vector) {
    // `to` must have room for three doubles, 24 bytes.
    const double values[] = {vector.x, vector.y, vector.z};
    std::memcpy(to, values, sizeof values);
}

template <size_t size>
void Put(char (&to)[size], std::string_view text) {
    // Leaves the last byte alone, so the text ends with the zero that clearing the record put
    // there. A surface name of 16 bytes holds 15 characters.
    text.copy(to, size - 1);
}

double ToRpm(float speed) { return float(speed * rpmPerRadPerSec); }

void FillPluginWheel(PluginWheelTelemetry& out, const Vehicle& car, size_t i) {
    const VehicleWheelState& wheel = car.wheels[i];
    out.springTravel = wheel.travel;
    // Wheels 0 and 1 are on the front axle. The body sinks by as much as the spring is compressed.
    out.rideHeight = (i < 2 ? car.frontAxle : car.rearAxle).unloadedHeight - wheel.compression;
    out.springForce = out.tireLoad = wheel.load;
    out.brakeTemperature = wheel.brakeTemperature - celsiusZero;
    // The brake's torque in proportion to the pedal: 2000 N m at half pedal gives 1000.
    out.brakeTorque = car.brake * car.GetBrake(i).torque;
    out.spin = wheel.spinSpeed;
    out.lateralForce = wheel.lateralForce, out.longitudinalForce = wheel.force.z;
    out.gripUsed = wheel.saturation;
    out.wear = wheel.tread;
    // A wheel may have no surface; its name then stays empty and its kind 0.
    if (wheel.surface) {
        Put(out.surfaceName, wheel.surface->materialNames);
        // The kinds are counted from `dry`, so the order of the road sounds is part of the plug-in
        // interface.
        out.surfaceKind = uint8_t(wheel.surface->roadSound - TerrainMaterial::dry);
    }
    out.detached = car.IsPartOff(i);
    // radiusDeflection is for each newton of load: 2 * 4000 N * 0.0000025 gives 0.02 m.
    out.tireDeflection = 2 * wheel.load * wheel.radiusDeflection;
    out.wheelHeight = wheel.wheelPosition.y;
}

void FillTelemetryFromSimplified(PluginTelemetry& out, const Vehicle& car) {
    const Vec3 &torque = car.passTorque, &inverse = car.inverseInertia;
    // Torque times inverse inertia, axis by axis: 1000 N m with an inverse of 0.001 gives 1
    // rad/s2.
    Put(out.localAngularAcceleration, {torque.x * inverse.x, torque.y * inverse.y, torque.z * inverse.z});
    // Here the clutch turns with the engine. The caller must have set engineRpm before.
    out.clutchRpm = out.engineRpm;
    // Nothing filters the pedals here, so what is requested is what is applied. The clutch is
    // given as 0.
    out.requested = out.applied = {car.throttle, car.brake, car.steering, 0};
    out.engineTorque = car.outputTorque;
    // The left wheel stands for its axle.
    out.frontCompound = uint8_t(car.wheels[0].compound), out.rearCompound = uint8_t(car.wheels[2].compound);
    for (size_t i = 0; i < car.wheels.size(); ++i) FillPluginWheel(out.wheels[i], car, i);
}

void FillTelemetryFromModel(PluginTelemetry& out, const AdvancedVehicleModelBase& model) {
    Put(out.localAngularAcceleration, Vec3(model.GetAngularAcceleration()));
    out.clutchRpm = model.GetDrivelineRPM();
    // The model tells the driver's raw inputs from those that take effect, so the two sets can
    // differ.
    out.requested = {model.GetUnfilteredThrottle(), model.GetUnfilteredBrake(), model.GetUnfilteredSteering(),
                     model.GetUnfilteredClutch()};
    out.applied = {model.GetThrottle(), model.GetBrake(), model.GetSteering(), model.GetClutch()};
    out.steeringForce = model.GetSteeringTorque();
    out.frontSpringTravel = (model.GetSpringTravel(0) + model.GetSpringTravel(1)) / 2;
    out.rearSpringTravel = (model.GetSpringTravel(2) + model.GetSpringTravel(3)) / 2;
    out.frontWingHeight = model.GetFrontWingHeight();
    out.frontRideHeight = model.GetFrontRideHeight(), out.rearRideHeight = model.GetRearRideHeight();
    out.drag = model.GetDrag();
    out.frontDownforce = model.GetFrontDownforce(), out.rearDownforce = model.GetRearDownforce();
    out.overheating = model.IsOilOverheated();
    out.engineTorque = model.GetEngineTorque();
    out.frontCompound = uint8_t(model.GetFrontCompound()),
    out.rearCompound = uint8_t(model.GetRearCompound());
    // The model fills the wheels itself, so FillPluginWheel has no part in this.
    for (int i = 0; i < 4; ++i) model.GetWheelTelemetry(i, out.wheels[i]);
}

void FillSession(PluginTelemetry& out, const VehicleSlot& slot) {
    constexpr uint32_t inPitLane = 1u << 31;
    out.slot = slot.index;
    out.lap = slot.scoring->laps;
    // noTimeLimit stands for a start that isn't settled; the record then keeps its 0.
    if (slot.scoring->lapStart < noTimeLimit) out.lapStart = slot.scoring->lapStart;
    Put(out.vehicleName, slot.vehicleDescription);
    Put(out.trackName, GetTrackName());
    out.plannedStops = uint8_t(slot.pitState->plan.count);
    // The source must not have more than the 8 entries of `dents`.
    std::ranges::copy(slot.vehicle->graphics->impactSectors, out.dents);
    // The pit lane flag shares the number with the sector: sector 2 in the pit lane is 0x80000002.
    // Readers must mask bit 31 off.
    out.sector = uint32_t(slot.scoring->sector) | (slot.pitState->inPitLane ? inPitLane : 0);
    out.rearFlapState = uint8_t(dynMan->GetRearFlapState(slot));
}

}  // namespace

void Vehicle::FillPluginTelemetry(PluginTelemetry& out) const {
    // Clears what an earlier call left, as many fields below are filled under a condition.
    out = {};
    FillSession(out, *slot);
    out.deltaTime = 0.01f, out.time = lastStepTime;
    Put(out.position, position);
    Put(out.localVelocity, localVelocity);
    Put(out.localAcceleration, localAcceleration);
    for (int row = 0; row < 3; ++row) Put(out.orientation[row], orientation.Row(row));
    Put(out.localAngularVelocity, angularVelocity);
    out.gear = gear, out.forwardGears = uint8_t(forwardGears);
    out.engineRpm = ToRpm(engineSpeed), out.revLimitRpm = ToRpm(revLimit);
    // Read from the model whoever drives, unlike the rest of its values.
    out.waterTemperature = model->GetWaterTemperature(), out.oilTemperature = model->GetOilTemperature();
    out.fuel = fuel, out.fuelCapacity = fuelCapacity;
    // Counts from the front wing on, so parts before it don't set this flag.
    out.partDetached = std::count(partStates.begin() + frontWingPart, partStates.end(), partOff) > 0;
    out.headlights = headlightsOn, out.pitLimiter = IsSpeedLimiterOn();
    out.frontFlap = frontFlapOpen, out.rearFlap = rearFlapOpen;
    out.lastImpactTime = lastImpact.time, out.lastImpactMagnitude = lastImpact.impulse.Length();
    Put(out.lastImpactPosition, lastImpact.point);
    if (controlMode == localPhysics)
        FillTelemetryFromModel(out, *model);
    else
        FillTelemetryFromSimplified(out, *this);
}

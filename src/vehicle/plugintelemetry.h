// What plug-ins are told of a vehicle. The layout is part of the plug-in interface.
//
// Axes: y is up, a car's left is +x, and it looks along -z, so its velocity is negative in z when it drives
// forward. `orientation` times one of its own vectors gives that of the world. Wheels: front left, front
// right, rear left, rear right. Plug-ins get the record on the simulation thread, 100 times a second: they
// should copy it and do slow work elsewhere. For a car that the AI drives, even the player's own, tyres and
// suspension are known in part only: their pressures and temperatures are 0. For a car that another computer
// drives, only movement, pedals, gear, engine speed, lap and sector are true; fuel, wear and the rest keep
// their first values. Cars of both kinds move 50 times a second, so every second record repeats the one
// before, with its `time`.
#pragma once

#include <cstdint>

#pragma pack(push, 4)
struct PluginWheelTelemetry {
    double springTravel = 0;      // m
    double rideHeight = 0;        // m
    double springForce = 0;       // N
    double brakeTemperature = 0;  // degrees Celsius
    double brakeTorque = 0;       // N m
    double spin = 0;              // rad/s, negative when it rolls forward
    // In m/s: how the tyre slides over the ground, and how the wheel's centre moves.
    double lateralSlide = 0, longitudinalSlide = 0, lateralVelocity = 0, longitudinalVelocity = 0;
    double camber = 0;                               // rad, to the ground; the top to the right is positive
    double lateralForce = 0, longitudinalForce = 0;  // N
    double tireLoad = 0;                             // N
    double gripUsed = 0;                             // in fact the share that sticks: 1 rolling, 0 sliding
    double pressure = 0;                             // kPa
    double temperatures[3] = {};                     // K, across the tread, from the left
    double wear = 0;                                 // 1 new, 0 worn through
    char surfaceName[16] = {};
    uint8_t surfaceKind = 0;  // 0 dry, 1 wet, 2 grass, 3 dirt, 4 gravel, 5 rumble strip
    uint8_t flat = 0, detached = 0, unused = 0;
    double tireDeflection = 0;  // m
    double wheelHeight = 0;     // m, relative to the chassis
    double chassisCamber = 0;   // rad, of the upright to the chassis
    uint8_t reserved[56] = {};
};

struct PluginTelemetry {
    int32_t slot = 0;
    double deltaTime = 0, time = 0;  // s
    int32_t lap = 0;                 // completed laps
    double lapStart = 0;             // s; 0 while the start of a race is not settled
    char vehicleName[64] = {}, trackName[64] = {};
    // The acceleration is without gravity: 0 in a car that stands.
    double position[3] = {}, localVelocity[3] = {}, localAcceleration[3] = {};  // m, m/s, m/s2
    double orientation[3][3] = {};
    // A turn to the right is positive around y.
    double localAngularVelocity[3] = {}, localAngularAcceleration[3] = {};
    int32_t gear = 0;
    double engineRpm = 0;
    double waterTemperature = 0, oilTemperature = 0;  // degrees Celsius
    double clutchRpm = 0;
    struct Inputs {
        double throttle = 0, brake = 0, steering = 0, clutch = 0;  // steering: positive to the right
    } requested, applied;
    double steeringForce = 0;                                             // N on the steering rack
    double frontSpringTravel = 0, rearSpringTravel = 0;                   // m
    double frontWingHeight = 0, frontRideHeight = 0, rearRideHeight = 0;  // m
    double drag = 0, frontDownforce = 0, rearDownforce = 0;               // N
    double fuel = 0;                                                      // l
    double revLimitRpm = 0;
    uint8_t plannedStops = 0, overheating = 0, partDetached = 0, headlights = 0;
    uint8_t dents[8] = {};
    double lastImpactTime = 0, lastImpactMagnitude = 0, lastImpactPosition[3] = {};
    double engineTorque = 0;  // N m
    uint32_t sector = 0;      // from 0; bit 31: in the pit lane
    uint8_t pitLimiter = 0, forwardGears = 0, frontCompound = 0, rearCompound = 0;
    double fuelCapacity = 0;  // l
    // Whether the flaps are open. An AI driver opens the rear one on the straights, even if his car has none.
    uint8_t frontFlap = 0, rearFlap = 0, rearFlapState = 0, unused = 0;
    uint8_t reserved[228] = {};
    PluginWheelTelemetry wheels[4];
};
#pragma pack(pop)
static_assert(sizeof(PluginTelemetry) == 1888);
static_assert(sizeof(PluginWheelTelemetry) == 260);

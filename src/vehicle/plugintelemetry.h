// What plug-ins are told of a vehicle. The layout is part of the plug-in interface.
#pragma once

#include <cstdint>

#pragma pack(push, 4)
struct PluginWheelTelemetry {
    double springTravel = 0;      // m
    double rideHeight = 0;        // m
    double springForce = 0;       // N
    double brakeTemperature = 0;  // degrees Celsius
    double brakeTorque = 0;       // N m
    double spin = 0;              // rad/s
    // Of the tyre over the ground, and of the wheel's centre, m/s.
    double lateralSlide = 0, longitudinalSlide = 0, lateralVelocity = 0, longitudinalVelocity = 0;
    double camber = 0;                               // rad, to the ground
    double lateralForce = 0, longitudinalForce = 0;  // N
    double tireLoad = 0;                             // N
    double gripUsed = 0;                             // 0 to 1
    double pressure = 0;                             // kPa
    double temperatures[3] = {};                     // K, across the tread
    double wear = 0;                                 // 1 new, 0 worn through
    char surfaceName[16] = {};
    uint8_t surfaceKind = 0;  // 0 dry, 1 wet, 2 grass, 3 dirt, 4 gravel, 5 rumble strip
    uint8_t flat = 0, detached = 0, unused = 0;
    double tireDeflection = 0;  // m
    double wheelHeight = 0;     // m, to the chassis
    double chassisCamber = 0;   // rad, of the upright to the chassis
    uint8_t reserved[56] = {};
};
#pragma pack(pop)
static_assert(sizeof(PluginWheelTelemetry) == 260);

// What collisions do to a car, from its damage file. Names are the keys of the file.
#pragma once

#include <array>
#include <cfloat>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/vector.h"

// A part that has come off: its body as a loose object.
struct PartMassInertia {
    float mass = 10;  // kg
    std::array<float, 3> inertia{1, 1, 1};
    std::array<float, 3> collision{2500, 60, 0.7f};  // spring, damper, friction
};

struct DetachablePart {
    float Detach = 0, Random = 0;  // impact that takes it off, and its spread
    Vec3 Pos;
    PartMassInertia massInertia;
};

struct DamageDefinition {
    float RadiusAdd = 0, RadiusMult = 0, RadiusMax = 0, Engine = 0, AeroDiv = 0, AeroMin = 0, VertMult = 0;
    DetachablePart frontWing, rearWing;
    std::array<float, 2> TireCutDull{8000, 0.3f}, TireCutSharp{1000, 0.6f};
    float WheelBend = 0, WheelDetach = 0, WheelRandom = 0;
    std::array<PartMassInertia, 4> wheels;
    std::array<std::string, 4> suspensionInstances;  // FLSuspIns and so on, at most 31 characters
    std::array<DetachablePart, 12> parts;
    std::string RadiatorCoverInstance, DeactivateInstance, ActivateInstance;
    float WallSkidThresh = FLT_MAX;
};

// Takes over the values that the file gives, and leaves the others. False when it cannot be opened.
[[nodiscard]] bool ReadDamageFile(std::string_view fileName, DamageDefinition& damage);

// Cross-section of a wheel with its tyre, for the collision body.
struct WheelCollisionProfile {
    struct Point {
        float lateral = 0, radial = 0;
    };
    float rimSize = 0.2f, radius = 0.3f;  // m
    int count = 0;                        // angles around the wheel; 72 when the tyre has a profile
    std::vector<Point> points;            // 7 or none
};
std::array<WheelCollisionProfile, 4> ReadWheelCollisionProfiles(std::string_view vehicleFile,
                                                                std::string_view qualifier);

// What a full vehicle location (Location types 7 to 17) says about a car, and its 15-byte form.
#pragma once

#include <array>
#include <cstdint>

#include "foundation/vector.h"
#include "game/events/eventpayload.h"

struct LocationState {
    static constexpr int size = 61;  // bytes of the payload
    // Offsets in the payload, for a replay that reads only one of these values.
    static constexpr int partFlagsAt = 4, velocityAt = 24, positionAt = 37, anglesAt = 49;

    // The event's type tells the gear: -1 reverse, 0 neutral, 1 to 9.
    static constexpr int TypeOfGear(int gear) { return 8 + (gear < -1 ? -1 : gear > 9 ? 9 : gear); }
    static constexpr int GearOfType(int type) { return type - 8; }

    float steering = 0;             // -1 to 1
    float throttle = 0, brake = 0;  // 0 to 1
    float engineSpeed = 0;          // rad/s
    uint32_t partFlags = 0;         // one bit for each of the 18 parts
    bool driverShown = false, onPitLane = false;
    bool headLights = false, pitLimiter = false, rainLight = false, frontFlap = false;
    bool inPlace = false;  // keeps its place in a formation
    bool safetyCarStatus = false;
    bool warningLight = false;
    int wiperState = 0;                       // 0 to 2
    float rearFlap = 0;                       // 0 to 1 in thirds
    float fadeDistance = 0, fadeAmount = 0;   // m, 0 to 1
    std::array<float, 4> suspensionTravel{};  // m
    std::array<float, 4> wheelSpin{};         // rad/s
    Vec3 velocity;                            // m/s
    Vec3 angularVelocity;                     // rad/s, of the vehicle's axes
    Vec3 acceleration;                        // m/s^2, horizontal
    Vec3 position, angles;

    void Write(GameEvent& event) const;  // into the event's payload, which must have 61 bytes
    static LocationState Read(const GameEvent& event);
};

// What the location of a loose object (types 0 to 5) says.
struct ObjectLocation {
    static constexpr int length = 24;
    int16_t index = 0;  // number among the loose objects of its kind
    Vec3 position;
    Quaternion orientation;
    Vec3 velocity;         // m/s
    Vec3 angularMomentum;  // kg m2/s

    void Write(GameEvent& event) const;
    static ObjectLocation Read(const GameEvent& event);
};

// The short form of a location, which is sent for far vehicles.
inline constexpr int simpleLocationSize = 15;
using SimpleLocation = std::array<uint8_t, simpleLocationSize>;
// The type of the event that carries a short location tells how fast the vehicle turns, in rad/s.
[[nodiscard]] int SimpleTypeOfSpin(float spin);
[[nodiscard]] float SpinOfSimpleType(int type);
[[nodiscard]] SimpleLocation PackSimpleLocation(const LocationState& state);
// `ExpandSimpleLocation` makes a full location from a short one, with the gear in neutral.
// `MergeSimpleLocation` updates a full location by a short one.
[[nodiscard]] GameEvent ExpandSimpleLocation(int slot, const SimpleLocation& location, float time);
void MergeSimpleLocation(const SimpleLocation& location, GameEvent& full, float time);
void MergeSimpleLocation(const SimpleLocation& location, LocationState& state);

// What is drawn of a vehicle.
#pragma once

#include <array>
#include <cstdint>

#include "foundation/vector.h"

class VehicleSlot;

class VehicleGraphics {
  public:
    VehicleSlot* slot = nullptr;
    int32_t controlMode = -1;  // the vehicle's, as the last frame had it
    // Dirt, smoke and glow as they are sent, and the simulation time that they are of.
    std::array<uint8_t, 16> packedState{};
    float packedStateTime = 0;  // s

    // The body as it is drawn, in the world.
    Vec3 bodyPosition;
    Matrix33 bodyOrientation;
    // Middles of the edges of what the mirror shows, in the vehicle's axes: left, right, top, bottom.
    std::array<Vec3, 4> mirrorEdges;
    struct EyePoint {
        Vec3 position, angles;
    };
    EyePoint GetDriverEyePoint() const;  // of the cockpit camera, in the world

    void StartBackfire();
    void AddImpact(const Vec3& point, const Vec3& impulse);  // a dent
    void ClearImpacts();
    void SoftenImpacts();
};

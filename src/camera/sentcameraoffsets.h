// The points from which a driver sees the track, as a host with a forced view sends them to him.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "foundation/vector.h"

class VehicleGraphics;
class VehicleSlot;
struct VehicleCameras;

// The slot, then five points of three little-endian 16-bit numbers: the cockpit camera's offset, the eye
// point, the nose camera's offset, the TV cockpit camera's offset and the TV cockpit point.
using PackedCameraOffsets = std::array<uint8_t, 31>;

[[nodiscard]] std::array<int16_t, 3> PackVec3ToShorts(const Vec3& point);  // in 1/2048 m, up to 16 m
[[nodiscard]] PackedCameraOffsets PackViewedCameraOffsets(const VehicleSlot& slot);
void UnpackViewedCameraOffsets(const PackedCameraOffsets& record);
// Replaces the offsets in a vehicle's cameras by those that the host has sent in this session.
void ApplySentCameraOffsets(const VehicleGraphics& graphics, VehicleCameras& cameras);

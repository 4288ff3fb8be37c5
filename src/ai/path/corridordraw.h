// Lines that show the makers of a track what a waypoint near the camera knows.
#pragma once

#include <cstdint>

struct Waypoint;

constexpr float corridorSight = 150;  // m from the camera
constexpr uint32_t red = 0xFF0000, blue = 0x0000FF, white = 0xFFFFFF;

enum class CorridorKind { cutTrack, road, collision };

void DrawWaypointCorridor(const Waypoint& waypoint, CorridorKind kind);
void DrawLineOrientation(int line, const Waypoint& waypoint);  // a car's outline, on the main path

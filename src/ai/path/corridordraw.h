// Lines that show the makers of a track what a waypoint near the camera knows.
#pragma once

struct Waypoint;

constexpr float corridorSight = 150;  // m from the camera

enum class CorridorKind { cutTrack, road, collision };

void DrawWaypointCorridor(const Waypoint& waypoint, CorridorKind kind);
void DrawLineOrientation(int line, const Waypoint& waypoint);  // a car's outline, on the main path

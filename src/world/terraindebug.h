// For makers of tracks: the ground around a vehicle as its wheels and its body meet it.
#pragma once

class Vehicle;

enum class TerrainDebugView { heightGrid = 1, collisionTriangles = 2 };

void DrawTerrainDebug(TerrainDebugView view, const Vehicle& vehicle);

// Paths and places from the spline shapes in a modelling tool's text export (.ase). A shape is a line with
// its name and, later, a list of vertices; each reader takes the next list of the file.
#pragma once

#include <string_view>

#include "ai/path/aidatabase.h"

class SmartFile;

// Reads on to the shape of that name; false, and at the end of the file, when there is none.
[[nodiscard]] bool SkipToShape(SmartFile& file, std::string_view name);
bool ImportLocationsFromASE(AIDatabase& path, SmartFile& file, AIDatabase::ImportedLocations kind);

// The angles of a car that has its tail in that direction.
[[nodiscard]] Vec3 FaceAwayFrom(Vec3 direction);

// A track's path file: the waypoints of lap and pit lane with three driving lines, the grid, the stalls and
// garages, and the places of the safety car.
#pragma once

#include <string>

class TrackLine;

void WritePathFile(const std::string& fileName, const TrackLine& track);  // throws std::runtime_error

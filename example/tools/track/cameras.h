// A track's cameras, placed along its middle line.
#pragma once

#include <string>

class TrackLine;

void WriteCameraFile(const std::string& fileName, const TrackLine& track);  // throws std::runtime_error

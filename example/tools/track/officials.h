// What race control works around a track: the starter, the marshals with their flags, the officials at both
// ends of the pit lane, the caution lights, and each pit's door, stand and board.
#pragma once

#include <string>

class TrackLine;

// Also writes OFFICIALS.INC, which the track's scene file includes.
void BuildOfficials(const std::string& folder, const TrackLine& track);

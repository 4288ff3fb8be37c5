// What race control works around a track: the starter, the marshals with their flags, the officials at both
// ends of the pit lane, the caution lights, and each pit's door, stand and board.
#pragma once

#include <string>
#include <vector>

class TrackLine;

// Where marshals and caution lights stand behind the left rail, in m after the start line.
std::vector<float> FindMarshalPosts(const TrackLine& track);
std::vector<float> FindCautionLights(const TrackLine& track);

// Also writes OFFICIALS.INC, which the track's scene file includes.
void BuildOfficials(const std::string& folder, const TrackLine& track);

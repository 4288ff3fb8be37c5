// The talents of the AI drivers: the trees of all talent files of the loaded mod.
#pragma once

#include "foundation/keyvalue.h"

inline KeyValueTree talentTree;

// What a section holds for the current track; none when the section has nothing for that track.
[[nodiscard]] KeyValueNode* FindTrackTalent(const KeyValueNode& section);
// None when the key is missing, or, with a line in the log, when it holds no number.
[[nodiscard]] std::optional<float> ReadTalentNumber(const KeyValueNode& section, std::string_view key);
// The index of a driving line among the track's lines.
[[nodiscard]] std::optional<int> FindDrivingLine(std::string_view name);

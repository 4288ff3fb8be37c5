// The tracks that the loaded mod admits.
#pragma once

#include <optional>
#include <string>
#include <string_view>

class KeyValueNode;
class PlayerFile;

struct TrackEntry {
    std::string path;  // of the scene file, without its extension
    std::string name;
};
const TrackEntry* GetCurrentTrackEntry();  // none without tracks
const TrackEntry* GetTrackEntry(int i);    // none outside the catalogue

void BuildTrackCatalogue();
// Makes the first track of that name current; without one the current track stays.
void SelectTrackByName(std::string_view name);
// Stores the current track's files in the profile; nothing without one.
void SetCurrentTrackFiles(PlayerFile& profile);
// A property that the mod definition gives a track; none when the track or the property is missing. Without a
// name the current track's.
[[nodiscard]] std::optional<std::string> GetTrackProperty(std::string_view key,
                                                          std::string_view trackName = {});
// What the mod definition holds of a track, or without a name of the current one; none when it has nothing.
[[nodiscard]] const KeyValueNode* GetSeasonRacesNode(std::string_view trackName = {});

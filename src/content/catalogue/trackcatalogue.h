// The tracks that the loaded mod admits, sorted by venue and event. Their databases (".gdb") lie in the
// content settings below the node "SeasonRaces".
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "vehicledata/upgrades/upgradeconfig.h"

class KeyValueNode;
class PlayerFile;

struct TrackEntry {
    std::string path;  // the scene file's path, without its extension
    std::string name;
    std::string venue;
    std::string archive;  // the archive in which the database lies
    int32_t checksum = -1;
    std::vector<UpgradeConfig> vehicleConfigs;
};

void BuildTrackCatalogue();

// --- finding: null or -1 when there is no such track ---
[[nodiscard]] int GetTrackCount();
const TrackEntry* GetCurrentTrackEntry();
const TrackEntry* GetTrackEntry(int i);
[[nodiscard]] int FindTrackIndexByFile(std::string_view path);  // the folder and the extension are ignored
const TrackEntry* FindTrackEntryByFile(std::string_view path);
[[nodiscard]] bool IsTrackName(std::string_view name);

// --- selecting: an unknown name or file leaves the current track selected ---
void SetCurrentTrackIndex(int i);
void SelectTrackByName(std::string_view name);
void SelectTrackByFile(std::string_view path);
// Stores the current track's files in the profile. Does nothing when there is no current track.
void SetCurrentTrackFiles(PlayerFile& profile);

// --- properties: of the named track, or without a name of the current one ---
[[nodiscard]] const KeyValueNode* GetSeasonRacesNode(std::string_view trackName = {});
[[nodiscard]] std::optional<std::string> GetTrackProperty(std::string_view key,
                                                          std::string_view trackName = {});
[[nodiscard]] std::string GetEventName();
[[nodiscard]] std::string GetTrackName();  // the current track's; without a name, that of its file
[[nodiscard]] std::string GetVenueName();

// The checksum of the track database that belongs to the path. Two installations with the same checksum have
// the same track. -1 when there is no database.
[[nodiscard]] int32_t GetTrackChecksum(std::string_view path);

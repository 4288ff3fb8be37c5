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
    std::string path;  // of the scene file, without its extension
    std::string name;
    std::string venue;
    std::string archive;  // the one that holds the database
    int32_t checksum = -1;
    std::vector<UpgradeConfig> vehicleConfigs;
};

void BuildTrackCatalogue();

// --- finding: none or -1 when there is no such track ---
[[nodiscard]] int GetTrackCount();
const TrackEntry* GetCurrentTrackEntry();
const TrackEntry* GetTrackEntry(int i);
[[nodiscard]] int FindTrackIndexByFile(std::string_view path);  // folder and extension do not count
const TrackEntry* FindTrackEntryByFile(std::string_view path);
[[nodiscard]] bool IsTrackName(std::string_view name);

// --- selecting: without such a track the current one stays ---
void SetCurrentTrackIndex(int i);
void SelectTrackByName(std::string_view name);
void SelectTrackByFile(std::string_view path);
// Stores the current track's files in the profile; nothing without one.
void SetCurrentTrackFiles(PlayerFile& profile);

// --- properties: of the named track, or without a name of the current one ---
[[nodiscard]] const KeyValueNode* GetSeasonRacesNode(std::string_view trackName = {});
[[nodiscard]] std::optional<std::string> GetTrackProperty(std::string_view key,
                                                          std::string_view trackName = {});
[[nodiscard]] std::string GetEventName();
[[nodiscard]] std::string GetTrackName();  // without one, that of its file
[[nodiscard]] std::string GetVenueName();

// Of the database beside the path; tells whether two installations hold the same. -1 without one.
[[nodiscard]] int32_t GetTrackChecksum(std::string_view path);

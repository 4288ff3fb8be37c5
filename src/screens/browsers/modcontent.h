// What the loaded mod offers the browsers and their pictures.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "content/catalogue/filteredvehiclelist.h"

struct TrackEntry;
struct VehicleEntry;
struct VehicleSkin;

[[nodiscard]] bool MayChangeMod();  // not while a session is loaded
// Loads a mod of the manager's list, and gives the player a track and a vehicle of it. False when the mod may
// not be changed now, and, with a message, when it cannot be loaded.
bool ChooseMod(int index);
void ChooseSkin(const VehicleEntry& vehicle, const VehicleSkin& skin);  // the career remembers the skin

// The tracks that pass the mod's "Track Filter".
[[nodiscard]] std::vector<const TrackEntry*> ListOfferedTracks(std::optional<std::string_view> venue = {});
// Lists the vehicles that pass the mod's "Vehicle Filter" and that the player may drive. Returns their
// number.
int ListOfferedVehicles(FilteredVehicleList& list = filteredVehicles);
// The track's name in a list. Two tracks may share it, so rows are told apart by `TrackEntry::name`.
[[nodiscard]] std::string GetTrackLabel(const TrackEntry& track);
// A value of the track's database; empty when that lacks the key.
[[nodiscard]] std::string GetTrackText(const TrackEntry& track, std::string_view key);
// A file that belongs to a mod: "Cup.kvn" and "icon.dds" give the mod folder's "Cupicon.dds".
[[nodiscard]] std::string MakeModFileName(std::string_view modFile, std::string_view ending);

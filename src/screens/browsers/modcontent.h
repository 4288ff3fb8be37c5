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
// Loads that mod of the manager's list, and gives the player a track and a vehicle of it. False when it may
// not be changed, and, with a message, when it cannot be loaded.
bool ChooseMod(int index);
void ChooseSkin(const VehicleEntry& vehicle, const VehicleSkin& skin);  // the career remembers it

// Those that pass its "Track Filter".
[[nodiscard]] std::vector<const TrackEntry*> ListOfferedTracks(std::optional<std::string_view> venue = {});
// Those that pass its "Vehicle Filter" and that the player may drive. Gives their number.
int ListOfferedVehicles(FilteredVehicleList& list = filteredVehicles);
// What a list calls it: two tracks may have the same one, so rows go by the track's name.
[[nodiscard]] std::string GetTrackLabel(const TrackEntry& track);
// Of a track's database; empty without the key.
[[nodiscard]] std::string GetTrackText(const TrackEntry& track, std::string_view key);
// A file that belongs to a mod: "Cup.kvn" and "icon.dds" give the mod folder's "Cupicon.dds".
[[nodiscard]] std::string MakeModFileName(std::string_view modFile, std::string_view ending);

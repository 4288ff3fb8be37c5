// The tracks that the loaded mod admits.
#pragma once

#include <optional>
#include <string>
#include <string_view>

void BuildTrackCatalogue();
// Makes the first track of that name current; without one the current track stays.
void SelectTrackByName(std::string_view name);
// A property that the mod definition gives a track; none when the track or the property is missing. Without a
// name the current track's.
[[nodiscard]] std::optional<std::string> GetTrackProperty(std::string_view key,
                                                          std::string_view trackName = {});

// The tracks that the loaded mod admits.
#pragma once

#include <string_view>

void BuildTrackCatalogue();
// Makes the first track of that name current; without one the current track stays.
void SelectTrackByName(std::string_view name);

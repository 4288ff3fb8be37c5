// The tracks of the catalogue that pass a filter, for menus and the dedicated server to choose from.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct TrackEntry;

struct FilteredTrackList {
    struct Item {
        int trackIndex = 0;
        std::string filterProperties;
        // The track's place in the mod's "SceneOrder"; the largest value when that lacks it, 0 in a mod
        // without such a list.
        int32_t sceneOrder = 0;
    };
    std::string filterText;
    std::vector<Item> items;
    int position = 0;

    int GetCount() const { return int(items.size()); }
    void SetPosition(int newPosition);  // does nothing for a position outside the list
};

// Fills the list and gives the number of its tracks. A track without "Filter Properties" is never listed.
int BuildFilteredTrackList(FilteredTrackList& list, std::string_view filter,
                           std::optional<std::string_view> venue = {});
// Moves the list to that position. Null for a position outside the list.
const TrackEntry* GetFilteredTrackEntry(FilteredTrackList& list, int position);

#include "content/catalogue/filteredtracklist.h"

#include "content/catalogue/filterexpression.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"

namespace {

int32_t FindSceneOrder(std::string_view trackName) {
    const KeyValueNode* order = FindSeasonKey("SceneOrder");
    if (!order) return 0;
    for (int i = 0; i < order->CountChildren(); ++i)
        if (TextEqualNoCase(order->GetChild(i)->name, trackName)) return i;
    return std::numeric_limits<int32_t>::max();
}

}  // namespace

void FilteredTrackList::SetPosition(int newPosition) {
    if (newPosition >= 0 && newPosition < GetCount()) position = newPosition;
}

int BuildFilteredTrackList(FilteredTrackList& list, std::string_view filter,
                           std::optional<std::string_view> venue) {
    FilteredTrackList built;  // built apart from `list`, because `filter` may point into that
    built.filterText = filter;
    for (int i = 0; const TrackEntry* track = GetTrackEntry(i); ++i) {
        std::string properties = GetTrackProperty("Filter Properties", track->name).value_or("");
        if ((!venue || track->venue == *venue) && ParseFilterExpression(properties, filter))
            built.items.push_back({i, std::move(properties), FindSceneOrder(track->name)});
    }
    list = std::move(built);
    return list.GetCount();
}

const TrackEntry* GetFilteredTrackEntry(FilteredTrackList& list, int position) {
    list.SetPosition(position);
    if (list.items.empty() || list.position != position) return nullptr;
    return GetTrackEntry(list.items[size_t(position)].trackIndex);
}

#include "screens/browsers/tracklist.h"

#include "content/catalogue/trackcatalogue.h"
#include "game/settings/plrfile.h"
#include "screens/browsers/modcontent.h"

namespace {

bool IsCurrentTrack(const Options_SelectBoxItem* row) {
    const TrackEntry* track = GetCurrentTrackEntry();
    return track && row->data2 == track->name;
}

}  // namespace

void Options_TrackList::OnPageEnter() {
    ClearItems();
    for (const TrackEntry* track : ListOfferedTracks())
        AddItem(GetTrackLabel(*track), {.data2 = track->name});
    Layout();
    SelectProfileTrack();
}

void Options_TrackList::SelectProfileTrack() {
    SelectTrackByName(playerFile->sceneDescription.current);
    int row = 0;
    while (row < GetItemCount() && !IsCurrentTrack(GetItem(row))) ++row;
    SelectIndex(row, true);
}

// When another widget has changed the current track, the profile's becomes the current one again.
void Options_TrackList::SyncSelection() {
    if (!GetSelectedItem() || IsCurrentTrack(GetSelectedItem())) return;
    const int row = selectedRow;
    SelectProfileTrack();
    SelectIndex(row);
}

int Options_TrackList::OnMousePress() {
    const int answer = Options_ScrollingSelect::OnMousePress();
    if (GetSelectedItem()) {
        SelectTrackByName(GetSelectedData());
        SetCurrentTrackFiles(*playerFile);
    }
    return answer;
}

void Options_TrackList::Update() {
    constexpr float syncInterval = 3.5f;  // s
    Options_ScrollingSelect::Update();
    if ((untilSync -= GetFrameTime()) > 0) return;
    SyncSelection();
    untilSync = syncInterval;
}

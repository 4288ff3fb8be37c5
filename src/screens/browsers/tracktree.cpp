#include "screens/browsers/tracktree.h"

#include "content/catalogue/trackcatalogue.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "screens/browsers/modcontent.h"
#include "screens/menustate.h"

void Options_TrackListTreeScrollBox::FillTree() {
    Clear();
    shownTrack = playerFile->sceneFile;
    chosen = !menuState.PendingTrack.empty();
    if (chosen) SelectTrackByName(std::exchange(menuState.PendingTrack, {}));
    for (const TrackEntry* track : ListOfferedTracks())
        AddRow(Row::leafLevel + AddHeaders(track->venue), GetTrackLabel(*track), track->name);
    const TrackEntry* current = GetCurrentTrackEntry();
    Reveal(std::max(current ? FindLeaf(TextEqualNoCase, current->name) : 0, 0));
}

void Options_TrackListTreeScrollBox::OnPageEnter() {
    SelectTrackByFile(playerFile->sceneFile.current);
    FillTree();
}

// Follows the profile's track when another widget of the page has chosen one.
void Options_TrackListTreeScrollBox::Update() {
    Options_PathTreeScrollBox::Update();
    if (shownTrack != playerFile->sceneFile.current) OnPageEnter();
}

void Options_TrackListTreeScrollBox::OnLeafSelected(const Row& leaf) {
    SelectTrackByName(leaf.data);
    chosen = true;
}

// Opening a venue selects its first event, unless one of its events is selected already.
void Options_TrackListTreeScrollBox::OnHeaderPressed(int index) {
    const Row &header = *GetItem<Row>(index), *selected = GetSelectedLeaf();
    Row* const first = GetItem<Row>(index + 1);
    if (header.state == Row::off || !first || !first->IsLeaf()) return;
    for (const Row* row; (row = GetItem<Row>(++index)) && row->GetDepth() > header.GetDepth();)
        if (row == selected) return;
    for (index = 0; Row* row = GetItem<Row>(index); ++index)
        if (row->IsLeaf()) SetItemFrame(*row, row == first ? selectedLeafFrame : leafFrame);
    OnLeafSelected(*first);
}

void Options_TrackListTreeScrollBox::Apply() {
    const PageAction action = menuState.PageOutAction;
    const Row* leaf = GetSelectedLeaf();
    if (!leaf || !chosen || action == PageAction::cancel)
        return SelectTrackByFile(playerFile->sceneFile.current);
    SelectTrackByName(leaf->data);
    if (action == PageAction::normal)
        SetCurrentTrackFiles(*playerFile);
    else
        menuState.PendingTrack = leaf->data;
}

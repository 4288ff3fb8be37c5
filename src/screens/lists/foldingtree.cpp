#include "screens/lists/foldingtree.h"

#include <algorithm>

int Options_TreeScrollBox::GetFrameOf(const Row& row) {
    if (row.IsLeaf()) return row.state == Row::on ? selectedLeafFrame : leafFrame;
    return row.state == Row::on ? openHeaderFrame : closedHeaderFrame;
}

void Options_TreeScrollBox::SetItemFrame(Row& row, int frame) {
    if (!ShowFrame(row, frame)) return;
    const int atRest = frame - frame % 2;
    row.state = atRest == selectedLeafFrame || atRest == openHeaderFrame ? Row::on : Row::off;
    if (row.shown && row.x >= area.left) row.width = area.right - row.x;
}

Options_TreeScrollBox::Row& Options_TreeScrollBox::AddRow(int level, std::string_view text,
                                                          std::string_view data) {
    Row& row = AddItem<Row>(level);
    row.text = text, row.data = data;
    SetItemFrame(row, row.IsLeaf() ? leafFrame : closedHeaderFrame);
    return row;
}

void Options_TreeScrollBox::PositionItems() {
    constexpr int indentPerLevel = 10;
    std::vector<Row*> unfolded;
    int openDepth = 0;
    for (int i = 0; i < GetItemCount(); ++i) {
        Row* row = GetItem<Row>(i);
        if (!row) continue;
        row->x = row->y = 0;
        row->SetShown(false);
        if (row->GetDepth() > openDepth) continue;
        if (!row->IsLeaf()) openDepth = row->GetDepth() + (row->state == Row::on);
        unfolded.push_back(row);
    }
    maxScrollOffset = std::max((int(unfolded.size()) - GetRowsThatFit()) * GetRowPitch(), 0);
    scrollOffset = std::clamp(scrollOffset, 0, maxScrollOffset);
    for (int y = area.top - scrollOffset; Row * row : unfolded) {
        row->x = area.left + indentPerLevel * row->GetDepth(), row->y = y;
        row->width = area.right - row->x;
        row->SetShown(IsWhollyInside(*row));
        y += GetRowPitch();
    }
}

int Options_TreeScrollBox::GetRowsThatFit() const { return CountSteps(area.Height(), GetRowPitch()); }

// Scrolls until the leaves below the header show, or until the header stands at the top.
void Options_TreeScrollBox::RevealLeaves(int header) {
    const Row& opened = *GetItem<Row>(header);
    int leaves = 0;
    for (const Row* row;
         (row = GetItem<Row>(header + leaves + 1)) && row->IsLeaf() && row->GetDepth() > opened.GetDepth();)
        ++leaves;
    const int line = CountSteps(opened.y - area.top, GetRowPitch());
    const int missing = std::min(line + leaves - (GetRowsThatFit() - 1), line);
    if (missing > 0) ScrollTo(scrollOffset + missing * GetRowPitch());
}

int Options_TreeScrollBox::OnMousePress() {
    if (disabled) return refused;
    lastSelectedRow = currentIndex;
    const int answer = Options_ScrollBox::OnMousePress();
    Row* row = GetItemAtPointer<Row>();
    if (!row) return answer;
    if (row->IsLeaf()) {
        for (int i = 0; i < GetItemCount(); ++i)
            if (Row* other = GetItem<Row>(i); other && other->IsLeaf()) SetItemFrame(*other, leafFrame);
        SetItemFrame(*row, selectedLeafFrame + hoveredFrame);
        return answer;
    }
    currentIndex = -1;
    const bool opens = row->state == Row::off;
    SetItemFrame(*row, (opens ? openHeaderFrame : closedHeaderFrame) + hoveredFrame);
    PositionItems();
    if (opens) RevealLeaves(hoveredIndex);
    return answer;
}

void Options_TreeScrollBox::AfterUpdate() {
    const HoverChange change = TakeHoverChange();
    if (Row* row = GetItem<Row>(change.left)) SetItemFrame(*row, GetFrameOf(*row));
    if (Row* row = GetItem<Row>(change.entered)) SetItemFrame(*row, GetFrameOf(*row) + hoveredFrame);
}

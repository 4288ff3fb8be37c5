#include "screens/lists/rowlists.h"

#include <algorithm>
#include <bit>

// --- the base -------------------------------------------------------------------------------------

void Options_OvalRacingScrollBox::Initialize() {
    Options_ScrollBox::Initialize();
    snap = true;
    scrollStep = 1;
}

void Options_OvalRacingScrollBox::AfterUpdate() {
    constexpr int plainFont = 1, hoveredFont = 2, currentFont = 3;
    const auto setFont = [&](int index, int font) {
        if (auto* row = GetItem<Options_MenuItemText>(index)) row->SetFont(GetFontName(font));
    };
    if (!IsUnderPointer()) hoveredIndex = -1;
    if (currentIndex != lastSelectedRow) setFont(lastSelectedRow, plainFont);
    setFont(lastHoveredRow, plainFont);
    setFont(currentIndex, currentFont);
    if (hovering) setFont(hoveredIndex, hoveredFont);
    lastSelectedRow = currentIndex, lastHoveredRow = hoveredIndex;
}

void Options_SelectableScrollBox::DrawHighlight(OptionsSurface* surface, int x, int y) {
    if (drawHighlights && currentHighlight) DrawCropped(surface, x, y, area);
}

bool Options_SelectableScrollBox::ShowFrame(Options_SelectableData& row, int frame) {
    const bool ofRow = frame >= firstRowFrame && frame <= lastRowFrame;
    if (ofRow) row.SetSurface(GetStateSurface(*this, frame));
    row.SetFont(ofRow ? GetFontName(frame % 2 == hoveredFrame ? 2 : 1) : std::string_view());
    return ofRow;
}

Options_SelectableScrollBox::HoverChange Options_SelectableScrollBox::TakeHoverChange() {
    const int now = hovering ? hoveredIndex : -1;
    return now == lastHoveredRow ? HoverChange() : HoverChange{std::exchange(lastHoveredRow, now), now};
}

// --- the check-list -------------------------------------------------------------------------------

int Options_FilterScrollBox::GetFrameOf(int rowState) {
    return std::min<int>(wantedFrame + 2 * std::countr_zero(unsigned(rowState)), unusedFrame);
}

void Options_FilterScrollBox::SetItemFrame(Row& row, int frame) {
    if (ShowFrame(row, frame)) row.state = 1 << (frame - wantedFrame) / 2;
}

Options_FilterScrollBox::Row& Options_FilterScrollBox::AddRow(std::string_view text, int rowState) {
    Row& row = AddItem<Row>();
    row.text = row.data = text;
    SetItemFrame(row, GetFrameOf(rowState));
    return row;
}

std::string Options_FilterScrollBox::BuildFilterExpression() const {
    std::string expression;
    for (int i = 0; const Row* row = GetItem<Row>(i); ++i)
        if (row->state != Row::unused)
            expression += (row->state == Row::wanted     ? '|'
                           : row->state == Row::demanded ? '&'
                                                         : '!') +
                          row->data;
    return expression;
}

bool Options_FilterScrollBox::IsAnotherInUse(const Row& row) const {
    for (int i = 0; i < GetItemCount(); ++i)
        if (const Row* other = GetItem<Row>(i); other && other != &row && other->state != Row::unused)
            return true;
    return false;
}

int Options_FilterScrollBox::OnMousePress() {
    if (disabled) return refused;
    const int answer = Options_ScrollBox::OnMousePress();
    Row* row = GetItemAtPointer<Row>();
    if (row && (allowAllOff || row->PeekNextState() != Row::unused || IsAnotherInUse(*row)))
        SetItemFrame(*row, GetFrameOf(row->NextState()) + hoveredFrame);
    return answer;
}

void Options_FilterScrollBox::AfterUpdate() {
    const HoverChange change = TakeHoverChange();
    if (Row* row = GetItem<Row>(change.left)) SetItemFrame(*row, GetFrameOf(row->state));
    if (Row* row = GetItem<Row>(change.entered)) SetItemFrame(*row, GetFrameOf(row->state) + hoveredFrame);
}

// --- the tree -------------------------------------------------------------------------------------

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

// Scrolls until the leaves below it show, or it stands at the top.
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

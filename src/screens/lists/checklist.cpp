#include "screens/lists/checklist.h"

#include <algorithm>
#include <bit>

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

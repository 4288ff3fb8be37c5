#include "screens/browsers/pathtree.h"

#include "foundation/text.h"

void Options_PathTreeScrollBox::Clear() {
    ClearItems();
    lastPath.clear();
    lastHoveredRow = -1;
    scrollOffset = 0;
}

int Options_PathTreeScrollBox::AddHeaders(std::string_view path) {
    constexpr size_t deepest = Row::leafLevel - 1;
    std::vector<std::string> elements;
    while (!path.empty() && elements.size() < deepest) {
        const std::string_view element = path.substr(0, path.find(','));
        path.remove_prefix(std::min(element.size() + 1, path.size()));
        if (!element.empty()) elements.emplace_back(TrimBlanks(element));
    }
    for (auto element = std::ranges::mismatch(elements, lastPath).in1; element != elements.end(); ++element)
        AddRow(int(element - elements.begin()), *element);
    lastPath = std::move(elements);
    return int(lastPath.size());
}

int Options_PathTreeScrollBox::FindLeaf(bool (*equal)(std::string_view, std::string_view),
                                        std::string_view data) const {
    for (int i = 0; const Row* row = GetItem<Row>(i); ++i)
        if (row->IsLeaf() && equal(row->data, data)) return i;
    return -1;
}

const Options_PathTreeScrollBox::Row* Options_PathTreeScrollBox::GetSelectedLeaf() const {
    for (int i = 0; const Row* row = GetItem<Row>(i); ++i)
        if (row->IsLeaf() && row->state == Row::on) return row;
    return nullptr;
}

void Options_PathTreeScrollBox::Reveal(int index) {
    currentIndex = index;
    int linesAbove = 0;
    if (Row* row = GetItem<Row>(index); row && row->IsLeaf()) {
        SetItemFrame(*row, selectedLeafFrame);
        for (int depth = row->GetDepth(); (row = GetItem<Row>(--index));) {
            if (row->GetDepth() > depth) continue;  // the row is under a header that stays closed
            ++linesAbove;
            if (row->GetDepth() == depth) continue;
            depth = row->GetDepth();
            SetItemFrame(*row, openHeaderFrame);
        }
    }
    LayoutItems();
    ScrollTo(linesAbove * GetRowPitch());
}

int Options_PathTreeScrollBox::OnMousePress() {
    const int answer = Options_TreeScrollBox::OnMousePress();
    if (const Row* row = GetItemAtPointer<Row>(); row && !disabled)
        row->IsLeaf() ? OnLeafSelected(*row) : OnHeaderPressed(hoveredIndex);
    return answer;
}

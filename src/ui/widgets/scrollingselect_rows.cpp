// The rows of a list box and its selection.
#include <algorithm>
#include <optional>

#include "foundation/text.h"
#include "ui/widgets/scrollingselect.h"

namespace {

// The text of a column; several tabs in a row count as one. None when the text has fewer columns.
std::optional<std::string_view> FindColumn(std::string_view text, int column) {
    constexpr size_t longestRow = 126, longestColumn = 79;
    for (text = text.substr(0, longestRow); !text.empty();)
        if (const std::string_view field = TakeField(text); !field.empty() && column-- == 0)
            return field.substr(0, longestColumn);
    return std::nullopt;
}

// As many whole words as fit on a line. If even the first word is too long, as many of its characters as fit,
// but at least one.
template <class Fits>
std::string_view GetFirstLine(std::string_view text, Fits fits) {
    size_t length = 1, tooLong = std::min(text.size(), Options_SelectBoxItem::longestText) + 1;
    while (tooLong - length > 1) {  // halving is quick: in a narrow box a description has hundreds of lines
        const size_t middle = (length + tooLong) / 2;
        (fits(text.substr(0, middle)) ? length : tooLong) = middle;
    }
    const size_t blank = text.rfind(' ', length);
    return text.substr(0, blank == text.npos || blank == 0 ? length : blank);
}

}  // namespace

// --- adding and changing --------------------------------------------------------------------------

void Options_ScrollingSelect::AddItem(std::string_view text, const RowOptions& options) {
    rowGap = LeadingInt(caption3);
    auto row = std::make_unique<Options_SelectBoxItem>();
    row->caption1 = text;
    row->caption2 = options.layout.empty() ? std::string_view(caption2) : options.layout;
    row->data1 = options.data1, row->data2 = options.data2;
    row->value = options.value, row->icon = options.icon;
    rows.insert(options.atFront ? rows.begin() : rows.end(), std::move(row));
    while (maxRows >= 0 && GetItemCount() > maxRows) rows.pop_front();
    OnItemAdded(text);
}

void Options_ScrollingSelect::AddWrappedText(std::string_view text, uint32_t value, OptionsSurface* icon) {
    constexpr size_t longest = 700;
    const MenuPen pen = screens ? GetPen() : MenuPen();
    const auto [x1, x2] = GetRowTextRange();
    const auto fits = [&, width = x2 - x1](std::string_view line) {
        return line.size() <= Options_SelectBoxItem::longestText &&
               pen.Measure(translateItems ? Translated(line) : line).width <=
                   width - (icon ? icon->width : 0);
    };
    text = text.substr(0, longest);
    do {
        const std::string_view line = text.empty() || fits(text) ? text : GetFirstLine(text, fits);
        AddItem(line, {.value = value, .icon = std::exchange(icon, nullptr)});
        text.remove_prefix(std::min(text.find_first_not_of(' ', line.size()), text.size()));
    } while (!text.empty());
    Layout();
}

bool Options_ScrollingSelect::SetItem(int index, std::string_view text, std::string_view data1,
                                      std::string_view data2, uint32_t value) {
    Options_SelectBoxItem* row = GetItem(index);
    if (!row) return false;
    row->caption1 = text, row->caption2 = caption2;
    if (!data1.empty()) row->data1 = data1;
    if (!data2.empty()) row->data2 = data2;
    if (value != 0) row->value = value;
    return true;
}

void Options_ScrollingSelect::RemoveItemAt(int index) {
    if (GetItem(index)) rows.erase(rows.begin() + index);
}

void Options_ScrollingSelect::RemoveItemByText(std::string_view text) {
    const int index = FindText(text);
    if (index < 0) return;
    RemoveItemAt(index);
    SelectIndex(0);
}

void Options_ScrollingSelect::ClearItems() {
    rows.clear();
    selectedRow = -1;
}

// The row with the largest number in the column comes first. The selected row stays selected. A row without
// that column counts as 0 for the rows after it, but is never moved up itself.
void Options_ScrollingSelect::SortByColumn(int column) {
    struct Entry {
        std::unique_ptr<Options_SelectBoxItem> row;
        std::optional<int> number;
    };
    const Options_SelectBoxItem* selected = GetSelectedItem();
    std::vector<Entry> entries;
    for (auto& row : rows) {
        const auto text = FindColumn(row->caption1, column);
        entries.push_back({std::move(row), text ? std::optional(LeadingInt(*text)) : std::nullopt});
    }
    rows.clear();
    for (auto first = entries.begin(); first != entries.end(); ++first) {
        auto best = first;
        for (auto other = first + 1; other != entries.end(); ++other)
            if (other->number && *other->number > best->number.value_or(0)) best = other;
        std::rotate(first, best, best + 1);
        if (first->row.get() == selected) selectedRow = GetItemCount();
        rows.push_back(std::move(first->row));
    }
}

// --- finding and selecting ------------------------------------------------------------------------

Options_SelectBoxItem* Options_ScrollingSelect::GetItem(int index) const {
    return index >= 0 && index < GetItemCount() ? rows[size_t(index)].get() : nullptr;
}

std::string_view Options_ScrollingSelect::GetItemText(int index) const {
    const Options_SelectBoxItem* row = GetItem(index);
    return row ? std::string_view(row->caption1) : std::string_view();
}

int Options_ScrollingSelect::FindText(std::string_view text) const {
    for (int i = 0; i < GetItemCount(); ++i)
        if (TextEqualNoCase(GetItemText(i), text)) return i;
    return -1;
}

std::string_view Options_ScrollingSelect::GetSelectedData() const {
    const Options_SelectBoxItem* row = GetSelectedItem();
    return row ? std::string_view(row->data2) : std::string_view();
}

std::string_view Options_ScrollingSelect::GetSelectedColumnText(int column) const {
    return FindColumn(GetSelectedText(), column).value_or("");
}

bool Options_ScrollingSelect::SelectIndex(int index, bool scrollIntoView) {
    const Options_SelectBoxItem* row = GetItem(index);
    selectedRow = row ? index : -1;
    if (!row) return false;
    if (scrollIntoView && (index < topRow || index >= topRow + visibleRows)) ScrollTo(index);
    OnSelect(*row);
    return true;
}

bool Options_ScrollingSelect::SelectByText(std::string_view text, bool scrollIntoView) {
    const int index = FindText(text);
    return index >= 0 && SelectIndex(index, scrollIntoView);
}

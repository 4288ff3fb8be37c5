#include "ui/widgets/selectboxitem.h"

#include <algorithm>

namespace {

struct RowColumn {
    int offset = 0, margin = 0;
    int alignment = Justify::left;
};

RowColumn TakeColumn(std::string_view& layout) {
    const std::string_view word = TakeWord(layout);
    RowColumn column{LeadingInt(word)};
    const auto letter = std::ranges::find_if(word, [](unsigned char c) { return std::isalpha(c); });
    if (letter == word.end()) return column;
    column.alignment = ParseAlignment({letter, letter + 1}, Justify::left);
    column.margin = LeadingInt({letter + 1, word.end()});
    return column;
}

}  // namespace

void Options_SelectBoxItem::Draw() { DrawWith(GetPen()); }

void Options_SelectBoxItem::DrawWith(const MenuPen& pen) const {
    constexpr size_t longestLayout = 63;
    constexpr int mostColumns = 15;
    DrawSprite(GetStateFrame(0), left, top);
    DrawSprite(icon, left, top);
    const int origin = left + (icon ? icon->width : 0);
    std::string_view layout = std::string_view(caption2).substr(0, longestLayout);
    std::string_view texts = std::string_view(caption1).substr(0, longestText);
    RowColumn next = TakeColumn(layout);
    for (int i = 0; i < mostColumns && !texts.empty(); ++i) {
        const RowColumn column = std::exchange(next, TakeColumn(layout));
        const std::string_view text = TakeField(texts);
        if (text.empty()) continue;
        const MenuRect box{origin + column.offset, top,
                           next.offset > 0 ? origin + next.offset - column.margin : right, bottom};
        if (box.Width() < 0) return;
        DrawFittedText(pen, text, box, box.Width(), column.alignment, translate);
    }
}

#include "hud/race/pitmenulist.h"

#include "foundation/boundedlist.h"
#include "game/dynman.h"
#include "game/physicsthread.h"
#include "hud/drawing/hudstring.h"
#include "hud/hudstate.h"
#include "hud/onscreen.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "render/engine.h"
#include "render/textures/texture.h"

namespace {

struct Selection {
    int top = 0, bottom = 0;
    int right = 0;  // right end of the longest value
};

struct Row {
    int entry = 0;
    HudString value;
};

// The entries that fit into the room, beginning with `first`. That is scrolled so that the selected entry is
// among them.
BoundedList<Row, PitEntry::count> CollectRows(VehiclePitState& pit, int32_t& first, int room) {
    const StepLock lock;
    const PitMenu& menu = pit.menu;
    pit.FormatEntryTexts();
    // From a hidden entry the selection goes down: at first it is on the fuel, near the top of the menu.
    if (const PitMenuEntry& selected = menu[size_t(onScreen->pitMenuItem)];
        !selected.shown || selected.count <= 1)
        StepPitMenuSelection(selected.shown);
    first = ScrollPitMenu(menu, first, onScreen->pitMenuItem, room);
    BoundedList<Row, PitEntry::count> rows;
    for (int entry = first; entry < PitEntry::count && int(rows.size()) < room; ++entry)
        if (menu[size_t(entry)].shown) rows.push_back({entry, HudString(menu[size_t(entry)].valueText)});
    return rows;
}

std::optional<Selection> DrawEntries(int x, int y, const TextPen& pen, int32_t& first, uint32_t labelColour,
                                     uint32_t valueColour) {
    constexpr size_t longestText = 31;
    constexpr int labelLetters = 11;
    const VehicleSlot* const player = dynMan->GetPlayerSlot();
    const Font::Extent sample = pen.Measure("WIJS");
    if (!player || sample.height <= 0) return {};
    const int letter = sample.width / 4, middle = x + labelLetters * letter;
    const int labelX = middle - letter / 2, valueX = middle + letter / 2;
    const FlatRect area = pen.GetArea();
    const int room = (ToPixel(area.y + area.height) - y) / sample.height;

    std::optional<Selection> selection;
    int right = 0;
    for (const Row& row : CollectRows(*player->pitState, first, room)) {
        const std::string_view value = row.value.View().substr(0, longestText);
        pen.DrawLabelValuePixels(labelX, valueX, y,
                                 Translated(GetPitMenuEntryName(row.entry)).substr(0, longestText), value,
                                 labelColour, valueColour);
        right = std::max(right, valueX + pen.Measure(value).width);
        if (row.entry == onScreen->pitMenuItem) selection = Selection{y, y + sample.height};
        y += sample.height;
    }
    if (selection) selection->right = right;
    return selection;
}

// The outline is two pixels thick above and below, and one at the sides.
void DrawOutline(Texture& target, int left, const Selection& row, uint32_t colour) {
    const auto line = [&](int x0, int y0, int x1, int y1) {
        return ScreenLine{{float(x0), float(y0), 0}, {float(x1), float(y1), 0}, colour, colour};
    };
    const auto& [top, bottom, right] = row;
    const ScreenLine lines[] = {line(left, top, right, top),       line(left, top - 1, right, top - 1),
                                line(left, top - 1, left, bottom), line(right, bottom, right, top),
                                line(right, bottom, left, bottom), line(right, bottom + 1, left, bottom + 1)};
    DrawScreenRects(target, lines, colour);
}

}  // namespace

int32_t ScrollPitMenu(const PitMenu& menu, int32_t first, int32_t selected, int rows) {
    const auto countAbove = [&] {
        return std::count_if(&menu[size_t(first)], &menu[size_t(selected)],
                             std::mem_fn(&PitMenuEntry::shown));
    };
    first = std::min(first, selected);
    while (first < selected && countAbove() >= rows) ++first;
    return first;
}

void DrawPitPanel(float x, float y, const TextPen& pen) {
    constexpr uint32_t outlineColour = 0xFFFF80;
    const FlatRect place = pen.GetArea().Part({x, y});
    if (const auto selection = DrawEntries(ToPixel(place.x), ToPixel(place.y), pen,
                                           onScreen->pitPanelFirstItem, HudState::gold, HudState::yellow))
        DrawOutline(pen.target ? *pen.target : *GetScreenTarget(), ToPixel(place.x), *selection,
                    outlineColour);
}

void DrawPitMenuList(int x, int y, uint32_t colour, const TextPen& pen) {
    constexpr int wideTarget = 300, margin = 15, narrowOutline = 250;  // pixels
    if (!pen.target) return;
    auto selection = DrawEntries(x, y, pen, onScreen->pitMenuFirstItem, colour, colour);
    if (!selection) return;
    selection->right = pen.target->width >= wideTarget ? pen.target->width - margin : x + narrowOutline;
    DrawOutline(*pen.target, x, *selection, colour);
}

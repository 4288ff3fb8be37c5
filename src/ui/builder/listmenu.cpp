// The list menu that all of the builder's menus and pickers are made of.
#include <algorithm>
#include <cmath>

#include "foundation/text.h"
#include "input/scancodes.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/builder/prompts.h"
#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"

namespace {

// Runs a modal list menu steered by keys or mouse and gives the index of the picked line, or -1.
// RunMenu makes sure there is an entry to pick; the ListMenu constructor then measures the lines
// and fixes the layout. In each frame Run reads the keys, lets the mouse act only if no key moved
// the selection, scrolls the list to the selection and draws. selection and firstShown count from
// the first header, so neither may be less than headerCount when a frame is drawn.
constexpr float frameTime = 1.0f / 60;  // s

class ListMenu {
  public:
    ListMenu(Options_Screens& owner, std::span<const std::string> menuLines, int headers);
    int Run();

  private:
    bool MoveByKeys();
    bool MoveByMouse();  // true when an entry was clicked
    void Draw(bool withPointer);
    void DrawPointer();

    Options_Screens& screens;
    // Only a view: the caller's strings must outlive the menu. RunMenu sees to that by running it
    // to its end before returning.
    const std::span<const std::string> lines;
    const int headerCount, last;
    BuilderSettings::MenuColours colours;
    int pageSize = 1, lineHeight = 1;
    MenuRect inner, entryArea;
    int selection, firstShown;
    // The pointer selects nothing before it leaves this place, where it was when the menu opened or a key was
    // last pressed.
    MenuPoint restingPointer;
    float scrollTimer = 0, pulseClock = 0;  // s
};

ListMenu::ListMenu(Options_Screens& owner, std::span<const std::string> menuLines, int headers)
    : screens(owner),
      lines(menuLines),
      headerCount(headers),
      last(int(lines.size()) - 1),
      selection(headers),
      firstShown(headers),
      restingPointer(owner.GetMousePosition()) {
    constexpr int roomForNumbers = 60;
    const BuilderSettings& settings = screens.builderSettings;
    colours = screens.builder->FlipColourSet() ? settings.coloursA : settings.coloursB;
    // Headers use up part of maxMenuItems: 20 lines with 2 headers and a limit of 15 leave 13
    // entries a page. At least one entry remains, however many headers there are.
    pageSize = std::max(std::min(last + 1, settings.maxMenuItems) - headerCount, 1);
    int width = 0;
    for (const std::string& line : lines) {
        const MenuSize size = screens.MeasureTextWithFont({}, line);
        // lineHeight starts at 1 and only grows, so MoveByMouse can divide by it.
        width = std::max(width, size.width), lineHeight = std::max(lineHeight, size.height);
    }
    const int height = lineHeight * (headerCount + pageSize);
    width += roomForNumbers;
    inner = MenuRect::At(std::max((designSize.width - width) / 2, 0), (designSize.height - height) / 2, width,
                         height);
    entryArea = {inner.left, inner.top + lineHeight * headerCount, inner.right, inner.bottom};
}

int ListMenu::Run() {
    // The click that opened this menu must end first, or it would pick an entry at once.
    if (!WaitForButtonsUp()) return -1;
    while (TakeModalFrame() && !WasTyped(ScanCode::escape)) {
        const bool byKeys = MoveByKeys();
        // The buttons are waited for again before the answer is given, so that the same click does
        // not act on whatever comes next.
        if ((!byKeys && MoveByMouse()) || WasTyped(ScanCode::enter))
            return WaitForButtonsUp() ? selection : -1;
        // Scrolls no further than needed: with 13 entries a page and selection 20, firstShown is
        // kept within 8 to 20.
        firstShown = std::clamp(firstShown, selection - pageSize + 1, selection);
        Draw(!byKeys);
    }
    return -1;
}

bool ListMenu::MoveByKeys() {
    const int step = WasTyped(ScanCode::down) - WasTyped(ScanCode::up) +
                     pageSize * (WasTyped(ScanCode::pageDown) - WasTyped(ScanCode::pageUp));
    if (step == 0) return false;
    selection += step;
    // A step past either end lands on the opposite end, whatever its size. Page down near the
    // bottom therefore goes to the first entry, not the last.
    selection = selection < headerCount ? last : selection > last ? headerCount : selection;
    // The pointer's place is noted again, so a mouse lying still does not take the selection back
    // in the next frame.
    restingPointer = screens.GetMousePosition();
    return true;
}

bool ListMenu::MoveByMouse() {
    constexpr float scrollInterval = 0.025f;  // s
    const MenuPointer& pointer = screens.GetCursorState();
    if (pointer.position == restingPointer && !pointer.left && !pointer.middle && !pointer.right)
        return false;
    // With a place off the screen stored here, the mouse keeps control even while it rests, until
    // the next key that moves the selection.
    restingPointer = {-1, -1};
    const int y = pointer.position.y;
    if (y >= entryArea.top && y < entryArea.bottom)
        selection = firstShown + (y - entryArea.top) / lineHeight;
    else if ((scrollTimer += frameTime) > scrollInterval)
        selection += y < entryArea.top ? -1 : 1, scrollTimer = 0;
    // The middle button goes a page forward and the right one a page back.
    const int wanted = selection + pageSize * (pointer.middle - pointer.right);
    selection = std::clamp(wanted, headerCount, last);
    // A click counts only if the clamp changed nothing, so a step past the first or last entry
    // moves the selection there without picking it.
    return pointer.left && selection == wanted;
}

void ListMenu::Draw(bool withPointer) {
    constexpr int border = 5, numberWidth = 35;
    constexpr uint32_t nearlyBlack = 0x080808;
    constexpr double builderVersion = 0.35;
    FillScreen(nearlyBlack);
    screens.DrawTextWithFont({}, FormatText("Options Builder v%1.3f", builderVersion), 0, 0);
    FillRect({inner.left - border, inner.top - border, inner.right + border, inner.bottom + border},
             colours.outside);
    FillRect(inner, colours.inside);
    FillRect(entryArea, colours.selection);
    FillRect(MenuRect::At(inner.left, entryArea.top + (selection - firstShown) * lineHeight, inner.Width(),
                          lineHeight),
             screens.builderSettings.highlightedSection);
    for (int line = 0; line < headerCount; ++line)
        screens.DrawTextWithFont({}, lines[size_t(line)], inner.left, inner.top + line * lineHeight);
    for (int line = firstShown; line < firstShown + pageSize && line <= last; ++line) {
        const int y = entryArea.top + (line - firstShown) * lineHeight;
        screens.DrawTextWithFont({}, std::to_string(line - headerCount + 1), inner.left, y);
        screens.DrawTextWithFont({}, lines[size_t(line)], inner.left + numberWidth, y);
    }
    if (withPointer) DrawPointer();
    PresentModalFrame();
}

// Draws the pointer. When it lies outside the entries, the edges of the list that it has passed pulse.
void ListMenu::DrawPointer() {
    constexpr uint32_t shadow = 0x222222, white = 0xFFFFFF;
    // The brightness climbs from 0 to 255 in one second, wraps to 0 in the cast, reaches about 62
    // and starts over at 1.25 s. The factor 0x010101 puts the same byte in all three colours,
    // which makes a grey.
    const uint32_t pulse = 0x010101 * uint8_t(int(255 * std::fmod(pulseClock += frameTime, 1.25f)));
    const auto [x, y] = screens.GetMousePosition();
    const auto [left, top, right, bottom] = entryArea;
    if (y < top) FillRect({left, top, right, top + 2}, pulse);
    if (y > bottom) FillRect({left, bottom - 2, right, bottom}, pulse);
    if (x < left) FillRect({left, top, left + 2, bottom}, pulse);
    if (x > right) FillRect({right - 2, top, right, bottom}, pulse);
    if (!entryArea.Holds({x, y})) return;
    // The shadow is drawn first, one pixel up and to the left, so that the white cross lies on top
    // of it.
    for (const auto& [shift, colour] : {std::pair(1, shadow), {0, white}}) {
        DrawLine({x - 3, y - shift}, {x + 4, y - shift}, colour);
        DrawLine({x - shift, y - 3}, {x - shift, y + 4}, colour);
    }
}

}  // namespace

int RunMenu(std::span<const std::string> lines, int headerCount) {
    // When all lines are headers there is nothing to select, and the answer is the same -1 as for
    // Escape. The check also keeps headerCount at or below last, which the clamp in MoveByMouse
    // requires.
    if (!optionsScreens || int(lines.size()) <= headerCount) return -1;
    optionsScreens->MarkChanged();
    return ListMenu(*optionsScreens, lines, headerCount).Run();
}

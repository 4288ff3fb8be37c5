/*
 * Turns the acts of a person at the menus into changes of `mouse` and calls of `SendKey`, which
 * take effect as frames run. `Look` finds a widget by words and turns to the other half of a
 * divided page if need be; `Find` throws where `Look` gives null. Clicks are built from `MoveTo`,
 * `Press` and `Release`, and each of these runs its own frames. `Press` may lengthen one frame
 * through `nextFrameTime`, which falls back to `frameTime` once `TakeFrameTime` has handed it out.
 */
#include "support/menuuser.h"

#include <algorithm>
#include <cmath>

#include "support/pagedivision.h"

void MenuUser::Wait(float seconds) {
    // Rounds to whole frames: 0.1 s makes five, and less than half a frame's time makes none.
    for (int64_t left = std::lround(seconds / frameTime); left > 0; --left) Frame();
}

void MenuUser::GoTo(std::string_view page) {
    if (!Screens().GoToPage(page)) throw std::runtime_error("no such page: " + std::string(page));
    Frame();
}

std::string MenuUser::Page() const {
    std::string name(Screens().GetCurrentPageName());
    if (name.ends_with(secondHalf)) name.resize(name.size() - secondHalf.size());
    return name;
}

Options_BaseGizmo* MenuUser::Look(std::string_view what) const {
    if (Options_BaseGizmo* here = LookOnShownPage(what)) return here;
    const std::string first = Page();
    const bool showsFirst = first == Screens().GetCurrentPageName();
    // `Page` gives the first half's name for both halves, so from "MAIN" this seeks "MAIN
    // BUTTONS", and from "MAIN BUTTONS" it seeks "MAIN".
    Options_Page* const other = Screens().FindPage(showsFirst ? first + std::string(secondHalf) : first);
    if (!other || !Screens().ShowPage(other, false)) return nullptr;  // "back" leaves the whole page
    const_cast<MenuUser*>(this)->Frame();  // the page is entered, and its buttons know whether they are on
    return LookOnShownPage(what);
}

Options_BaseGizmo* MenuUser::LookOnShownPage(std::string_view what) const {
    std::vector<Options_BaseGizmo*> shown = Screens().GetShownGizmos();
    // The later of the two stable partitions weighs more: visible widgets that are not text come
    // first, and within each group those of a page come before those that belong to the layer
    // alone.
    std::ranges::stable_partition(shown,
                                  [](const Options_BaseGizmo* gizmo) { return gizmo->page != nullptr; });
    // Puts a button before a heading with the same words.
    std::ranges::stable_partition(shown, [](const Options_BaseGizmo* gizmo) {
        return gizmo->IsVisible() && !gizmo->typeName.starts_with("GENERIC_TEXT_ALIGN");
    });
    for (Options_BaseGizmo* gizmo : shown)
        if (gizmo->HasName(what)) return gizmo;
    // All captions are compared before any type name, so a type counts only where no caption fits.
    for (const auto text : {&Options_BaseGizmo::caption1, &Options_BaseGizmo::typeName})
        for (Options_BaseGizmo* gizmo : shown)
            if (TextEqualNoCase(gizmo->*text, what)) return gizmo;
    return nullptr;
}

MenuPoint MenuUser::Inside(std::string_view what, int x, int y) const {
    return {Find(what).left + x, Find(what).top + y};
}

MenuPoint MenuUser::Middle(std::string_view what) const {
    return Inside(what, Find(what).Width() / 2, Find(what).Height() / 2);
}

void MenuUser::MoveTo(MenuPoint point) {
    mouse.position = point;
    Frame();
}

// Runs a long frame first, so that two presses never make a double click.
void MenuUser::Press() {
    const float pause = MenuPointer::doublePressTime - Screens().GetCursorState().pressInterval;
    if (pause > 0) nextFrameTime += pause, Frame();
    // In a session frames are not as long as the test asks, so the interval is also set by hand.
    const_cast<MenuPointer&>(Screens().GetCursorState()).pressInterval = MenuPointer::longPressInterval;
    mouse.left = true;
    Frame();
}

// Runs a second frame, in which a new page is entered.
void MenuUser::Release() {
    mouse.left = false;
    Frame();
    Frame();
}

void MenuUser::Click(MenuPoint point) {
    MoveTo(point);
    Press();
    Release();
}

void MenuUser::Click(std::string_view what) {
    MoveTo(Middle(what));
    // Checked before the press, so that a covered widget throws instead of the click landing on
    // what lies above it.
    if (Screens().GizmoAtPointer() != &Find(what))
        throw std::runtime_error("hidden or covered on page " + Page() + ": " + std::string(what));
    Press();
    Release();
}

void MenuUser::DoubleClick(MenuPoint point) {
    Click(point);
    // Set by hand, because `Press` would first let the double-click time pass and so make two
    // single clicks.
    mouse.left = true;
    Frame();
    Release();
}

void MenuUser::RightClick(MenuPoint point) {
    MoveTo(point);
    for (const bool down : {true, false}) mouse.right = down, Frame();
}

void MenuUser::Drag(MenuPoint from, MenuPoint to) {
    MoveTo(from);
    Press();
    Frame();
    MoveTo(to);
    Release();
}

void MenuUser::Wheel(int notches) {
    // One notch a frame: -3 runs three frames with -1 each.
    for (int i = 0; i < std::abs(notches); ++i) mouse.wheel = notches > 0 ? 1 : -1, Frame();
}

void MenuUser::Key(uint16_t code) {
    SendKey(code);
    Frame();
    Frame();
}

uint16_t MenuUser::FindKey(char character) const {
    // Plain keys are tried first, so shift is added only for a character that no plain key gives.
    for (const uint16_t modifier : {uint16_t(0), TypedKey::shift})
        for (uint16_t key = 1; key <= ScanCode::space; ++key)
            if (Screens().host.ScanCodeToChar(key | modifier) == character) return key | modifier;
    throw std::runtime_error(std::string("no key for ") + character);
}

void MenuUser::Type(std::string_view text) {
    for (const char character : text) Key(FindKey(character));
}

/*
 * Lays out, slides and draws a column of tabs in which the open menu pushes the tabs after it
 * down. A click or `SelectMenu` goes through `Open` or `Close` to `FindOpenMenu`, which compares
 * the menu now selected with the last one and starts a slide if they differ. `Update` then takes
 * `fraction` from 1 to 0, and `Slide` places the tabs between the two layouts.
 */
#include "screens/general/verticalnavbar.h"

#include <cmath>

#include "ui/layer.h"

namespace {
constexpr float slideTime = 0.25f;  // s
}

// --- places ---------------------------------------------------------------------------------------

void Options_Vertical_Nav_Bar::LayoutTabs(OptionsNavTab& tab, int x, int y, bool isChild) {
    if (layoutMode != dropDownLayout) return Options_TabNavBar::LayoutTabs(tab, x, y, isChild);
    PlaceChildren(tab, x, y, true);
}

// How far a first-level tab stands below the bar's top while the tab `open` is open.
int Options_Vertical_Nav_Bar::GetMenuOffset(int index, int open) const {
    // Only the tabs after the open one move. With a height of 20 and a space of 5, tab 2 stands at
    // 2 * 25 = 50, and at 50 + 3 * 20 = 110 while tab 0 is open with three children.
    const int rowsOfOpenMenu =
        open >= 0 && open < index ? int(root->children[size_t(open)]->children.size()) : 0;
    return index * (look.height + look.spaceVertical) + rowsOfOpenMenu * look.height;
}

void Options_Vertical_Nav_Bar::PlaceChildren(OptionsNavTab& tab, int x, int y, bool load) {
    for (int i = 0; const auto& child : tab.children) {
        if (!tab.parent) {
            // A fraction of 1 gives the old layout and 0 the new one. A tab on its way from 50 to
            // 110 stands at 80 when the fraction is 0.5.
            const float offset =
                std::lerp(float(GetMenuOffset(i, openMenu)), float(GetMenuOffset(i, previousMenu)), fraction);
            child->x = x, child->y = y + int(offset);
        } else if (tab.parent == root.get()) {
            // Row 0 is the menu's own, so its children begin one row lower.
            child->x = x, child->y = y + (i + 1) * look.height;
        } else {
            // Deeper levels open to the right of their parent, level with it.
            child->x = x + look.width + look.spaceHorizontal, child->y = y + i * look.height;
        }
        // A slide only moves the tabs; setting them up belongs to `LayoutTabs`.
        if (load) SetUpTab(*child, child->x, child->y);
        PlaceFriend(*child);
        PlaceChildren(*child, child->x, child->y, load);
        ++i;
    }
}

// Places the widget beside the bar that belongs to the tab.
void Options_Vertical_Nav_Bar::PlaceFriend(OptionsNavTab& tab) {
    if (!layer) return;
    for (const GizmoPointer& gizmo : page ? page->gizmos : layer->gizmos) {
        if (gizmo.get() == this || !gizmo->HasName(tab.friendName)) continue;
        if (openMenu < 0) gizmo->SetState(0);
        gizmo->MoveTo({tab.x + tab.friendX, tab.y + tab.friendY});
    }
}

void Options_Vertical_Nav_Bar::Slide() {
    if (!root || layoutMode != dropDownLayout) return;
    PlaceChildren(*root, left, top, false);
    FitBounds();
}

// Lays the bar out again in its first frame, because widgets beside it may come later in the script, and
// whenever a page has moved it.
void Options_Vertical_Nav_Bar::Update() {
    // The first tab has an offset of 0 whichever menu is open, so it differs from the bar's corner
    // only when the bar itself has moved.
    const bool displaced = root && !root->children.empty() &&
                           (root->children.front()->x != left || root->children.front()->y != top);
    // The fraction is tested too, because the time can run out in a frame that was still drawn
    // part of the way; one more pass is needed to bring the fraction to 0. With frames of 0.1 s it
    // goes 1, 0.6, 0.2, 0.
    if (timeLeft <= 0 && fraction == 0 && !displaced && std::exchange(settled, true)) return;
    fraction = std::max(timeLeft, 0.f) / slideTime;
    timeLeft -= GetFrameTime();
    Slide();
}

// --- opening and closing --------------------------------------------------------------------------

void Options_Vertical_Nav_Bar::FindOpenMenu() {
    previousMenu = std::exchange(openMenu, -1);
    for (int i = 0; const auto& menu : root->children) {
        if (menu->state == OptionsNavTab::selected) openMenu = i;
        ++i;
    }
    // The fraction is set before `Slide` is called, so the tabs start from their old places and do
    // not jump.
    if (openMenu != previousMenu) timeLeft = slideTime, fraction = 1;
    Slide();
}

void Options_Vertical_Nav_Bar::Open(OptionsNavTab& tab, bool runActions) {
    openTab = &tab;
    shownRows.clear();
    tab.UnselectChildren();
    ShowRow(tab);
    SelectTab(tab, true, false, runActions);
    // `FindOpenMenu` goes by the states of the tabs, so it has to follow the selection.
    if (tab.parent == root.get()) FindOpenMenu();
}

void Options_Vertical_Nav_Bar::Close(OptionsNavTab& menu) {
    menu.UnselectChildren();
    ResetRows();
    FindOpenMenu();
}

int Options_Vertical_Nav_Bar::OnMouseRelease() {
    // Clicks are refused during a slide, while the tabs are still moving under the pointer.
    OptionsNavTab* tab = fraction == 0 && !disabled ? TabAtPointer() : nullptr;
    if (!tab || tab->state == OptionsNavTab::disabled) return refused;
    // Only a first-level tab closes on a second click. A selected child is opened again, with its
    // actions.
    if (tab->parent == root.get() && tab->state == OptionsNavTab::selected)
        Close(*tab);
    else
        Open(*tab, true);
    return handled;
}

bool Options_Vertical_Nav_Bar::SelectMenu(int index) {
    // As a `size_t` a negative index becomes huge, so this one test refuses it as well.
    if (!root || size_t(index) >= root->children.size()) return false;
    OptionsNavTab& menu = *root->children[size_t(index)];
    if (menu.state != OptionsNavTab::selected) {
        Open(menu, false);
    } else {
        Close(menu);
        GoToPage("KV2_MAIN");
    }
    return true;
}

void Options_Vertical_Nav_Bar::Reset() {
    // With both menus at -1 and no time left, the bar takes its closed layout without a slide.
    openMenu = previousMenu = -1;
    timeLeft = fraction = 0;
    // The base is named because this class overrides `OnPageEnter` with an empty body.
    Options_TabNavBar::OnPageEnter();
    Slide();
}

// --- drawing --------------------------------------------------------------------------------------

// A menu's children appear only when the slide has made room for them.
void Options_Vertical_Nav_Bar::Draw() {
    for (OptionsNavTab* parent : shownRows)
        if (fraction == 0 || parent == root.get()) DrawRow(*parent);
}

void Options_Vertical_Nav_Bar::DrawRow(OptionsNavTab& parent) {
    constexpr float menuScale = 1.5f;
    const bool vertical = layoutMode == dropDownLayout;
    for (const auto& tab : parent.children) {
        const bool selected = tab->state == OptionsNavTab::selected;
        // A script can only say whether a tab shows while it is not selected.
        if (!selected && !(tab->visibility & OptionsNavTab::visibleOnUnselect)) continue;
        DrawTab(*tab, GetTabColours(*tab), {vertical ? 0 : 0.5f, 0.5f},
                vertical ? Anchor::middleLeft : Anchor::centre, &parent == root.get() ? menuScale : 1);
    }
}

// How the bar of tabs is laid out, drawn and worked.
#include "ui/widgets/tabnavbar.h"

#include <algorithm>
#include <cmath>

#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"

// --- a tab ----------------------------------------------------------------------------------------

OptionsNavTab& OptionsNavTab::AddChild(std::string_view childName) {
    OptionsNavTab& child = *children.emplace_back(std::make_unique<OptionsNavTab>());
    child.name = childName;
    child.parent = this;
    return child;
}

OptionsNavTab* OptionsNavTab::FindChild(std::string_view childName) const {
    for (const auto& child : children)
        if (!childName.empty() && child->name == childName) return child.get();
    return nullptr;
}

void OptionsNavTab::UnselectChildren() {
    for (const auto& child : children) child->state = notSelected;
}

namespace {

void UnselectTree(OptionsNavTab& tab) {
    if (tab.state == OptionsNavTab::disabled) return;
    tab.state = OptionsNavTab::notSelected;
    for (const auto& child : tab.children) UnselectTree(*child);
}

}  // namespace

// --- the layout -----------------------------------------------------------------------------------

void Options_TabNavBar::OnLoaded() {
    if (!root) {
        root = std::make_unique<OptionsNavTab>();
        root->name = "Root";
        root->AddChild("Empty");
    }
    LayoutTabs(*root, left, top, false);
    ShowRow(*root);
    if (OptionsNavTab* first = root->FindChild(root->autoSelectChild)) SelectTab(*first, false, true, true);
}

// Where a row of children begins, so that the whole row stays on the screen.
int Options_TabNavBar::GetRowStart(const OptionsNavTab& tab, int x, bool centred) const {
    constexpr int mostShifts = 99;
    const int pitch = std::max(look.width + look.spaceHorizontal, 1), count = int(tab.children.size());
    int start = centred ? x - pitch * ((count - 1) / 2) : x;
    if (const int beyond = start + pitch * count - designSize.width; beyond > 0)
        start -= pitch * (beyond / pitch + 1);
    if (start < left) start += pitch * std::clamp((left - start) / pitch, 1, mostShifts);
    return start;
}

void Options_TabNavBar::LayoutTabs(OptionsNavTab& tab, int x, int y, bool isChild) {
    if (layoutMode != rowsLayout && layoutMode != dropDownLayout) {
        layoutMode = dropDownLayout;
        return;
    }
    const int pitch = look.width + look.spaceHorizontal, rowStep = look.height + look.spaceVertical;
    const bool inRow = layoutMode == rowsLayout || !tab.parent;
    MenuPoint next{x, y + rowStep};
    if (layoutMode == rowsLayout)
        next.x = GetRowStart(tab, x, isChild);
    else if (tab.parent && tab.parent != root.get())
        next = {x + pitch, y};
    for (const auto& child : tab.children) {
        LayoutTabs(*child, next.x, next.y, true);
        inRow ? next.x += pitch : next.y += rowStep;
    }
    if (isChild) SetUpTab(tab, x, y);
}

void Options_TabNavBar::SetUpTab(OptionsNavTab& tab, int x, int y) {
    tab.x = x, tab.y = y;
    tab.picture = look.texture.empty() ? nullptr : screens->LoadSurface(look.texture);
}

MenuRect Options_TabNavBar::GetTabZone(const OptionsNavTab& tab) const {
    return At(tab.x, tab.y, look.width, look.height);
}

void Options_TabNavBar::FitBounds() {
    if (shownRows.empty()) return;
    // At least this size, since the script's reader would replace an empty one.
    right = left + 1, bottom = top + 1;
    for (const OptionsNavTab* row : shownRows)
        for (const auto& tab : row->children) {
            right = std::max(right, GetTabZone(*tab).right);
            bottom = std::max(bottom, GetTabZone(*tab).bottom);
        }
}

// --- selecting ------------------------------------------------------------------------------------

void Options_TabNavBar::ShowRow(OptionsNavTab& parent) {
    if (parent.children.empty()) return;
    if (std::ranges::find(shownRows, &parent) == shownRows.end()) shownRows.push_back(&parent);
    FitBounds();
}

void Options_TabNavBar::ResetRows() {
    shownRows.clear();
    if (!root) return;
    root->UnselectChildren();
    ShowRow(*root);
}

void Options_TabNavBar::SelectTab(OptionsNavTab& tab, bool selectAncestors, bool autoSelect,
                                  bool runActions) {
    if (OptionsNavTab* parent = tab.parent) {
        parent->UnselectChildren();
        ShowRow(*parent);
        if (selectAncestors && parent != root.get()) SelectTab(*parent, true, false, false);
    }
    tab.state = OptionsNavTab::selected;
    if (OptionsNavTab* child = autoSelect ? tab.FindChild(tab.autoSelectChild) : nullptr)
        SelectTab(*child, false, runActions, true);
    else
        ShowRow(tab);
    if (runActions) RunActions(tab.actions);
}

OptionsNavTab* Options_TabNavBar::TabAtPointer() const {
    for (const OptionsNavTab* row : shownRows)
        for (const auto& tab : row->children)
            if (GetTabZone(*tab).Holds(GetPointer())) return tab.get();
    return nullptr;
}

int Options_TabNavBar::OnMouseRelease() {
    OptionsNavTab* tab = TabAtPointer();
    if (!tab) return handled;
    openTab = tab;
    shownRows.clear();
    tab->UnselectChildren();
    ShowRow(*tab);
    SelectTab(*tab, true, false, true);
    if (OptionsNavTab* child = tab->FindChild(tab->autoSelectChild)) SelectTab(*child, false, true, true);
    return handled;
}

void Options_TabNavBar::OnPageEnter() {
    ResetRows();
    if (root) UnselectTree(*root);
}

void Options_TabNavBar::Update() {
    if (left != laidOutLeft || top != laidOutTop) {
        laidOutLeft = left, laidOutTop = top;
        OnLoaded();
    }
    if (layoutMode == dropDownLayout) FollowPointer();
}

void Options_TabNavBar::FollowPointer() {
    constexpr int reach = 2;  // in sizes of a tab, from the middle of the open one
    if (OptionsNavTab* tab = TabAtPointer()) {
        if (tab == openTab) {
            ResetRows();
            SelectTab(*tab, true, false, false);
        }
        if (toolTip.lines[0] != tab->toolTip) screens->RestartHoverTime();
        toolTip.lines[0] = tab->toolTip;
    } else if (openTab) {
        const bool near = std::abs(GetPointer().x - (openTab->x + look.width / 2)) < reach * look.width &&
                          std::abs(GetPointer().y - (openTab->y + look.height / 2)) < reach * look.height;
        if (collapse && near) return;
        if (collapse) openTab = nullptr;
        ResetRows();
    }
}

// --- drawing --------------------------------------------------------------------------------------

void Options_TabNavBar::Draw() {
    for (OptionsNavTab* row : shownRows) DrawRow(*row);
}

float Options_TabNavBar::GetPulse() const {
    const float period = look.rolloverPulseTime;
    return period > 0 ? 1 - std::abs(2 * std::fmod(screens->GetTotalTime(), period) / period - 1) : 0;
}

Options_TabNavBar::TabColours Options_TabNavBar::GetTabColours(const OptionsNavTab& tab) const {
    const auto& [box, font] = std::tie(look.box, look.font);
    if (tab.state == OptionsNavTab::disabled) return {box.disabled, font.disabled};
    if (GetTabZone(tab).Holds(GetPointer())) {
        if (layoutMode == rowsLayout) return {box.rollover, font.rollover};
        return {LerpColor(box.selected, box.rollover, GetPulse()),
                LerpColor(font.selected, font.notSelected, GetPulse())};
    }
    if (tab.state == OptionsNavTab::selected) return {box.selected, font.selected};
    return {box.notSelected, font.notSelected};
}

void Options_TabNavBar::DrawRow(OptionsNavTab& parent) {
    const bool centred = layoutMode == dropDownLayout;
    for (const auto& tab : parent.children)
        DrawTab(*tab, GetTabColours(*tab), {0.5f, centred ? 0.5f : 1.1f},
                centred ? Anchor::centre : Anchor::bottomCentre);
}

void Options_TabNavBar::DrawTab(const OptionsNavTab& tab, TabColours colours, FlatPoint place, int anchor,
                                float scale) const {
    const MenuRect zone = GetTabZone(tab);
    if (tab.picture)
        DrawSurface(tab.picture, zone, colours.box);
    else
        BlendRect(zone, colours.box);
    const OptionsFont* font = screens->FindFont(GetFontName(1));
    if (!font) return;
    const FlatRect viewport = GetMenuViewport(), pixels = ToPixels(zone),
                   at = pixels.Part({place.x, place.y});
    const TextPen pen{font->font.get(), viewport.width / float(designSize.width) * look.fontScale * scale,
                      viewport.height / float(designSize.height) * look.fontScale * scale};
    pen.Draw(pen.Fit(Translated(tab.name), pixels.width), ToPixel(at.x), ToPixel(at.y), colours.text, anchor);
}

#include "ui/basegizmo.h"

#include <algorithm>

#include "ui/optionsscreens.h"

namespace {

std::string_view GetText(const std::vector<std::string>& texts, int index) {
    return size_t(index) < texts.size() ? texts[size_t(index)] : std::string_view();
}

}  // namespace

Options_BaseGizmo::Options_BaseGizmo() = default;
Options_BaseGizmo::~Options_BaseGizmo() = default;

// --- state ----------------------------------------------------------------------------------------

void Options_BaseGizmo::SetDisabled(bool on) {
    disabled = on;
    for (const GizmoPointer& child : children) child->SetDisabled(on);
}

void Options_BaseGizmo::SetVisible(bool on) {
    visible = on;
    for (const GizmoPointer& child : children) child->SetVisible(on);
}

void Options_BaseGizmo::OnPageEnter() {
    const OptionsFrame* frame = GetStateFrame(state);
    if (frame && frame->animationRule == OptionsFrame::playOnPageEnter) frameIndex = 0;
}

// --- places ---------------------------------------------------------------------------------------

std::optional<MenuPoint> Options_BaseGizmo::GetOffsetPoint(int index) const {
    const auto& pairs =
        size_t(index) < offsetPairs.size() || !attributes ? offsetPairs : attributes->offsetPairs;
    if (size_t(index) >= pairs.size()) return std::nullopt;
    return MenuPoint{left + pairs[size_t(index)].x, top + pairs[size_t(index)].y};
}

std::optional<MenuRect> Options_BaseGizmo::GetOffsetRect(int first) const {
    const auto from = GetOffsetPoint(first), to = GetOffsetPoint(first + 1);
    if (!from || !to) return std::nullopt;
    return MenuRect{from->x, from->y, to->x, to->y};
}

int Options_BaseGizmo::GetOffsetPairX(int index) const {
    return GetOffsetPoint(index).value_or(MenuPoint{noPoint, noPoint}).x;
}

int Options_BaseGizmo::GetOffsetPairY(int index) const {
    return GetOffsetPoint(index).value_or(MenuPoint{noPoint, noPoint}).y;
}

void Options_BaseGizmo::MoveBy(int dx, int dy) {
    Offset(dx, dy);
    for (const GizmoPointer& child : children) child->MoveBy(dx, dy);
    Initialize();
}

void Options_BaseGizmo::ApplyAttributeLayout(bool useSize, bool useOffsets) {
    if (!attributes) return;
    const auto [width, height] = attributes->GetSize();
    if (useSize && width > 0 && height > 0) SetSize(width, height);
    const MenuRect offsets = attributes->GetSecondaryOffsets().value_or(MenuRect{});
    if (useOffsets && offsets != MenuRect{}) secondaryOffsets = offsets;
}

// --- the attribute set and the screen manager -----------------------------------------------------

const OptionsFrame* Options_BaseGizmo::GetStateFrame(int index) const {
    return attributes ? attributes->GetFrame(index) : nullptr;
}

std::string_view Options_BaseGizmo::GetFontName(int number) const {
    const size_t index = size_t(number - 1);
    return attributes && index < attributes->fonts.size() ? attributes->fonts[index] : std::string_view();
}

MenuPen Options_BaseGizmo::GetPen(int number) const {
    if (!screens) return {};
    screens->SelectFont(GetFontName(number));
    return screens->GetCurrentPen();
}

std::string_view Options_BaseGizmo::GetSoundName(int index) const {
    return attributes ? attributes->GetSound(index) : std::string_view();
}

void Options_BaseGizmo::PlaySound(int index) const {
    if (screens) screens->PlayOptionsSound(screens->FindSound(GetSoundName(index)));
}

MenuPoint Options_BaseGizmo::GetPointer() const {
    return screens ? screens->GetMousePosition() : MenuPoint{};
}
bool Options_BaseGizmo::IsUnderPointer() const { return screens && Contains(GetPointer().x, GetPointer().y); }
float Options_BaseGizmo::GetFrameTime() const { return screens ? screens->GetFrameTime() : 0; }
bool Options_BaseGizmo::HasKeyFocus() const { return screens && screens->GetKeyFocus() == this; }
bool Options_BaseGizmo::GoToPage(std::string_view pageName) { return screens && screens->GoToPage(pageName); }

void Options_BaseGizmo::RunActions(const ActionList& actions) {
    for (const OptionsAction& action : actions) action.Execute(*this);
}

// --- children and texts ---------------------------------------------------------------------------

Options_BaseGizmo& Options_BaseGizmo::AddChild(GizmoPointer child, bool atFront) {
    child->Attach(screens, layer, page);
    return **children.insert(atFront ? children.begin() : children.end(), std::move(child));
}

Options_BaseGizmo* Options_BaseGizmo::GetChild(int index) const {
    return size_t(index) < children.size() ? children[size_t(index)].get() : nullptr;
}

GizmoPointer RemoveGizmo(GizmoList& list, const Options_BaseGizmo* gizmo) {
    const auto found = std::ranges::find(list, gizmo, &GizmoPointer::get);
    if (found == list.end()) return nullptr;
    GizmoPointer removed = std::move(*found);
    list.erase(found);
    return removed;
}

std::string_view Options_BaseGizmo::GetString(int index) const { return GetText(strings, index); }

std::string_view Options_BaseGizmo::GetFriendGizmoName(int index) const {
    return GetText(friendGizmoNames, index);
}

// --- for the script reader and the builder --------------------------------------------------------

void Options_BaseGizmo::Attach(Options_Screens* owner, Options_Layer* onLayer, Options_Page* onPage) {
    screens = owner, layer = onLayer, page = onPage;
    for (const GizmoPointer& child : children) child->Attach(owner, onLayer, onPage);
}

void Options_BaseGizmo::LoadedFromScript() {
    RebuildSprites();
    OnLoaded();
}

void Options_BaseGizmo::CopyFrom(const Options_BaseGizmo& source) {
    SetRect(source);
    secondaryOffsets = source.secondaryOffsets;
    Attach(source.screens, source.layer, source.page);
    caption1 = source.caption1, caption2 = source.caption2, caption3 = source.caption3;
    toolTip = source.toolTip;
    givenTexts = source.givenTexts;
    attributes = source.attributes;
    typeName = source.typeName;
    for (const auto list : {&Options_BaseGizmo::clickActions, &Options_BaseGizmo::releaseActions,
                            &Options_BaseGizmo::focusActions, &Options_BaseGizmo::lostFocusActions})
        (this->*list).insert((this->*list).end(), (source.*list).begin(), (source.*list).end());
}

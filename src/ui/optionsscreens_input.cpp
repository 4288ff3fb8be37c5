// The screen manager turns each frame's mouse and keys into calls on the widgets.
#include <algorithm>
#include <ranges>

#include "input/scancodes.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/drawing/tooltipdisplay.h"
#include "ui/optionsscreens.h"

namespace {

constexpr uint16_t quitKey = TypedKey::ctrl | TypedKey::alt | ScanCode::backspace;
constexpr uint16_t frameRateKey = TypedKey::ctrl | ScanCode::f;

// Whether the event goes to the widget under the pointer. Others go to the widget on which the button was
// pressed.
bool SeeksGizmo(MouseEvent event) {
    using enum MouseEvent;
    return event == Hover || event == LeftPress || event == LeftDoublePress || event == RightPress ||
           event == MiddlePress;
}

Options_BaseGizmo* FindUppermost(const GizmoList& gizmos, MenuPoint point) {
    for (const GizmoPointer& gizmo : gizmos | std::views::reverse)
        if (gizmo->Contains(point.x, point.y)) return gizmo.get();
    return nullptr;
}

// A place outside all widgets. The button is released there, without a click, when a key or the end of the
// session has closed its page meanwhile.
constexpr MenuPoint nowhere{-10000, -10000};

// A widget's loop of its own takes new frames of input while these are gone through.
std::vector<uint16_t> Copy(KeyCodes keys) { return {keys.begin(), keys.end()}; }

}  // namespace

void Options_Screens::ProcessInput() {
    frameTime = host.GetFrameTime();
    totalTime += frameTime;
    // A dialog that has closed leaves the page below it there, and the way back from it would lead nowhere.
    if (!history.empty() && history.back() == GetCurrentPage()) history.pop_back();
    ReadMouse();
    pointer.ClassifyMouseEvent(frameTime);
    DropStrayClick();
    const bool arrived = TrackHoveredGizmo();
    if (pointer.event == MouseEvent::LeftPress) ReleaseKeyFocus();
    if (hovered && builderSettings.active)
        builder->OnMouseEvent(pointer.event, *hovered);
    else if (hovered)
        DeliverMouseEvent(*hovered, arrived);
    ProcessKeys();
    if (menuResult == MenuResult::reloadUI) return;
    if (menuResult == MenuResult::stay) RefreshTopLayer();
    CountFrame();
    // A press may lead to a page itself, and is still to be followed by its release.
    if (pointer.event != MouseEvent::Hover && SeeksGizmo(pointer.event)) pressPage = GetCurrentPage();
    pointer.EndFrame(frameTime);
}

// --- mouse ----------------------------------------------------------------------------------------

void Options_Screens::ReadMouse() { static_cast<MenuMouse&>(pointer) = host.ReadMouse(); }

void Options_Screens::SetCursor(int shape) { host.SetCursorShape(shape); }

// The first click of a double click may have led to another page; the second must not press a widget there.
void Options_Screens::DropStrayClick() {
    using enum MouseEvent;
    const MouseEvent event = pointer.event;
    if (event == LeftPress) clickPage = GetCurrentPage();
    strayClick |= event == LeftDoublePress && clickPage != GetCurrentPage();
    if (!strayClick) return;
    pointer.event = Hover;
    strayClick = event != LeftRelease && event != Hover;
}

Options_BaseGizmo* Options_Screens::GizmoAtPointer() const {
    if (stack.empty()) return nullptr;
    if (Options_BaseGizmo* gizmo = FindUppermost(stack.back()->gizmos, pointer.position)) return gizmo;
    Options_Page* page = GetCurrentPage();
    return page ? FindUppermost(page->GetFinalPage().gizmos, pointer.position) : nullptr;
}

Options_BaseGizmo* Options_Screens::GetToolTipGizmo() const { return toolTip->GetGizmo(); }
void Options_Screens::RestartHoverTime() { toolTip->Reset(); }

// True when the pointer has come to another widget.
bool Options_Screens::TrackHoveredGizmo() {
    Options_BaseGizmo* const before = hovered;
    if (!hovered || SeeksGizmo(pointer.event)) hovered = GizmoAtPointer();
    if (hovered && hovered == before) return toolTip->Rest(frameTime), false;
    toolTip->Reset();
    if (before) before->OnLostFocus();
    return true;
}

void Options_Screens::DeliverMouseEvent(Options_BaseGizmo& gizmo, bool arrived) {
    using enum MouseEvent;
    const auto answer = [&](int result, int sound) {
        if (result == Options_BaseGizmo::handled) gizmo.PlaySound(sound);
    };
    activating.push_back(&gizmo);
    switch (pointer.event) {
        case Hover:
            if (arrived) answer(gizmo.OnFocus(), GizmoSound::focus);
            break;
        case LeftPress:
        case LeftDoublePress:
            answer(gizmo.OnMousePress(), GizmoSound::click);
            if (pointer.event == LeftDoublePress) gizmo.OnDoubleClick();
            break;
        case RightPress:
            answer(gizmo.OnRightPress(), GizmoSound::click);
            break;
        case LeftRelease:
        case RightRelease: {
            const MenuPoint position = pointer.position;
            if (pressPage != GetCurrentPage() && !std::ranges::count(GetShownGizmos(), &gizmo))
                pointer.position = nowhere;
            answer(pointer.event == LeftRelease ? gizmo.OnMouseRelease() : gizmo.OnRightRelease(),
                   GizmoSound::release);
            pointer.position = position;
            Drop();
            break;
        }
        case LeftHeld:
        case RightHeld:
            if (pointer.dragTime == 0) gizmo.BeginDrag();
            gizmo.OnMouseMove();
            gizmo.PlaySound(GizmoSound::drag);
            break;
        case WheelForward:
            gizmo.OnWheelUp();
            break;
        case WheelBack:
            gizmo.OnWheelDown();
            break;
        default:
            break;
    }
    activating.pop_back();
}

void Options_Screens::StartDrag(std::string_view kind, std::string_view payload, int value,
                                OptionsSurface* icon) {
    if (!kind.empty()) drag = {std::string(kind), std::string(payload), value, icon};
}

void Options_Screens::Drop() {
    const Drag item = std::exchange(drag, {});
    Options_BaseGizmo* target = item.kind.empty() ? nullptr : GizmoAtPointer();
    if (target && target->CanAcceptDrop(item.kind)) target->AcceptDrop(item.kind, item.payload, item.value);
}

// Widgets that click each other in a circle stop at the first that comes round again.
int Options_Screens::ActivateGizmo(Options_BaseGizmo& gizmo) {
    constexpr size_t longestChain = 16;
    if (activating.size() >= longestChain || std::ranges::count(activating, &gizmo))
        return Options_BaseGizmo::refused;
    activating.push_back(&gizmo);
    const MenuPoint position = std::exchange(pointer.position, {gizmo.left, gizmo.top});
    gizmo.OnMousePress();
    if (gizmo.AcceptsKeyboardFocus()) SetKeyFocus(&gizmo);
    const int result = gizmo.OnMouseRelease();
    pointer.position = position;
    activating.pop_back();
    return result;
}

int Options_Screens::ActivateGizmoByName(std::string_view name) {
    Options_BaseGizmo* gizmo = GetCurrentPage() ? FindGizmo(name) : nullptr;
    return gizmo ? ActivateGizmo(*gizmo) : Options_BaseGizmo::refused;
}

// --- keyboard -------------------------------------------------------------------------------------

void Options_Screens::SetKeyFocus(Options_BaseGizmo* gizmo) {
    if (!gizmo) return ReleaseKeyFocus(true);
    keyFocus = gizmo;
    host.SetTextEntry(true);
}

void Options_Screens::ReleaseKeyFocus(bool force) {
    if (std::exchange(keyFocus, nullptr) || force) host.SetTextEntry(false);
}

void Options_Screens::ProcessKeys() {
    constexpr int quitPause = 500;  // ms for which the message can be read
    const std::vector<uint16_t> keys = Copy(host.GetMenuKeys());
    keyPage = GetCurrentPage();
    if (std::ranges::count(keys, quitKey)) {
        ShowMessage("Quiting");
        menuResult = MenuResult::quit;
        host.Pause(quitPause);
    }
    const bool consumed = keyFocus && !builderSettings.active && keyFocus->OnKeys(Copy(host.GetTextKeys()));
    ActivateTargets(keys);
    OnKeys(keys, consumed);
    builder->OnKeys(keys);
    if (std::ranges::count(keys, frameRateKey)) frameRate = {.shown = !frameRate.shown};
}

void Options_Screens::ActivateTargets(KeyCodes keys) {
    for (auto typed = keys.begin(); typed != keys.end(); ++typed) {
        const uint16_t key = *typed;
        const Options_Page* page = GetCurrentPage();
        if (!page || builderSettings.active) break;
        // A frame that loads a page may be so long that it holds the press and repeats of it.
        if (!host.WasKeyPressed(key & TypedKey::scanCodeMask) || std::find(keys.begin(), typed, key) != typed)
            continue;
        if (key == ScanCode::escape) ActivateGizmoByName(page->escapeTarget);
        if (key == ScanCode::enter) ActivateGizmoByName(page->enterTarget);
    }
}

void Options_Screens::CountFrame() {
    constexpr float window = 0.5f;  // s
    if (!frameRate.shown) return;
    ++frameRate.frames;
    if ((frameRate.seconds += frameTime) > window)
        frameRate = {.shown = true, .value = RoundToPixel(float(frameRate.frames) / frameRate.seconds)};
}

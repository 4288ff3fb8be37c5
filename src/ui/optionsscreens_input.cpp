// The screen manager turns the mouse of each frame into calls on the widgets.
#include <algorithm>
#include <ranges>

#include "ui/builder/optionsbuilder.h"
#include "ui/drawing/tooltipdisplay.h"
#include "ui/optionsscreens.h"

namespace {

// Whether the event goes to the widget under the pointer. Other events go to the widget on which the button
// was pressed.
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

// A place outside all widgets. When a key or the end of the session has closed a page while the button was
// held, the widget gets the release here, where it counts as no click.
constexpr MenuPoint nowhere{-10000, -10000};

}  // namespace

void Options_Screens::ProcessInput() {
    frameTime = host.GetFrameTime();
    totalTime += frameTime;
    // Closing a dialog shows the page below it, which is still the latest of the history. Going back from
    // that page would lead to the page itself.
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
    // A press may itself lead to another page. Its release still belongs to it, so the page is noted after
    // the press.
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

// Moves the focus to the widget under the pointer. True when that is another widget than before, or none.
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

// A chain of widgets that click each other ends at the first widget that is clicked for the second time.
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

// The builder's keys and mouse.
#include "ui/builder/optionsbuilder.h"

#include <algorithm>

#include "foundation/text.h"
#include "input/scancodes.h"
#include "ui/builder/prompts.h"
#include "ui/optionsscreens.h"

namespace {

using Key = ScanCode;
// Turns key presses and mouse events into edits of the menus. OnKeys switches the builder on and
// off and, while it is active, hands the keys one by one to HandleKey, which tries the arrows
// first and then looks the key up in a switch. OnMouseEvent drags a widget or opens its menu. A
// key is a scan code joined with bits for ctrl, alt and shift, so each combination is a case of
// its own.
constexpr uint16_t ctrl = TypedKey::ctrl, alt = TypedKey::alt, shift = TypedKey::shift;

// With the Num Lock bit left in, the cases in HandleKey would not match while the lock is on.
uint16_t WithoutLocks(uint16_t key) { return key & ~TypedKey::numLock; }

// Moves an offset pair of the widget. A pair that comes from the attribute set is first copied into the
// widget, so that other widgets with that set stay as they are.
void MoveOffsetPair(Options_BaseGizmo& gizmo, size_t index, MenuPoint step) {
    // Pairs are filled in from the first missing one up to index: moving pair 1 of a widget that
    // has none copies pair 0 as well. GetOffsetPoint's answer is made relative to the widget's
    // corner; where it has none, the new pair is 0, 0.
    while (gizmo.offsetPairs.size() <= index) {
        const MenuPoint point =
            gizmo.GetOffsetPoint(int(gizmo.offsetPairs.size())).value_or(MenuPoint{gizmo.left, gizmo.top});
        gizmo.offsetPairs.push_back({point.x - gizmo.left, point.y - gizmo.top});
    }
    gizmo.offsetPairs[index].x += step.x, gizmo.offsetPairs[index].y += step.y;
}

}  // namespace

GizmoList* FindHoldingList(const Options_BaseGizmo& gizmo) {
    // The page goes before the layer, as a widget on a page has both. Null means it has neither.
    return gizmo.page ? &gizmo.page->gizmos : gizmo.layer ? &gizmo.layer->gizmos : nullptr;
}

OptionsBuilder::OptionsBuilder(Options_Screens& owner) : screens(owner) {}
OptionsBuilder::~OptionsBuilder() = default;

void OptionsBuilder::Note(const std::string& text) {
    if (screens.builderSettings.verbose) screens.AddStatusLine(text);
}

// --- keys and mouse -------------------------------------------------------------------------------

void OptionsBuilder::OnKeys(KeyCodes keys) {
    BuilderSettings& settings = screens.builderSettings;
    // Testing for more than none means that two Ctrl+D in one batch still switch once, not there
    // and back.
    const bool switched = std::ranges::count(keys, ctrl | Key::d, WithoutLocks) > 0;
    settings.active ^= switched;
    if (!settings.active) return;
    settings.developmentMode = true;
    screens.ReleaseKeyFocus();  // a text input of the page would otherwise keep the keys from coming here
    // Other keys that came in the same batch as the switch are dropped.
    if (switched) return;
    for (const uint16_t key : keys) HandleKey(WithoutLocks(key));
}

void OptionsBuilder::HandleKey(uint16_t key) {
    // HandleArrow takes an arrow key only when a widget is hovered; otherwise the key goes on to
    // the switch, which has no case for it.
    if (HandleArrow(key)) return;
    switch (key) {
        case Key::escape:
            return MainMenu();
        case Key::del:
            return CutGizmo(false);
        case Key::padMinus:
            return CutGizmo(true);
        case Key::padPlus:
        case ctrl | Key::c:
            return void(CopyGizmo(screens.GizmoAtPointer()));
        case Key::insert:
        case ctrl | Key::v:
            return void(PasteGizmo(Target::page, true));
        case ctrl | Key::insert:
            return void(PasteGizmo(Target::page, false));
        case shift | Key::insert:
            return void(PasteGizmo(Target::layer, true));
        case ctrl | shift | Key::insert:
            return void(PasteGizmo(Target::layer, false));
        case Key::f1:
            return CopyAreaToClipboard();
        // Each paste takes one entry off the clipboard, so the loop ends when it is empty, or at
        // once if there is no page to paste to.
        case Key::f2:
            while (PasteGizmo(Target::page, false)) continue;
            return;
        case ctrl | Key::f5:
            return ClearClipboard();
        case ctrl | Key::p:
            return NewGizmoOnPage(screens.GetCurrentPage());
        case ctrl | Key::l:
            return NewGizmoOnLayer(screens.GetTopLayer());
        case Key::f12:
            return MovePage(screens.GetCurrentPage());
        case ctrl | shift | Key::del:
            return DeletePage(screens.GetCurrentPage());
        case ctrl | Key::z:
            return screens.AddStatusLine((screens.builderSettings.verbose ^= true) ? "Verbose on"
                                                                                   : "Verbose off");
        case Key::q:
            return MoveInfoBox();
        case Key::f:
            return screens.ToggleBuilderFrameRate();
        case Key::m:
            showsMouse ^= true;
    }
}

bool OptionsBuilder::HandleArrow(uint16_t key) {
    const int code = key & TypedKey::scanCodeMask;
    // Each comparison gives 0 or 1, so left and up become -1, right and down 1, and any other key
    // a zero step.
    const MenuPoint step{(code == Key::right) - (code == Key::left), (code == Key::down) - (code == Key::up)};
    Options_BaseGizmo* const gizmo = screens.GetHoveredGizmo();
    if (step == MenuPoint{} || !gizmo) return false;
    // Ctrl changes the size, never below 1, and wins over the others. Alt moves offset pair 0 and
    // shift pair 1; with both held, alt decides.
    if (key & ctrl)
        gizmo->SetSize(std::max(gizmo->Width() + step.x, 1), std::max(gizmo->Height() + step.y, 1));
    else if (key & (alt | shift))
        MoveOffsetPair(*gizmo, key & alt ? 0 : 1, step);
    else
        gizmo->MoveBy(step.x, step.y);
    gizmo->Initialize();
    return true;
}

void OptionsBuilder::OnMouseEvent(MouseEvent event, Options_BaseGizmo& gizmo) {
    const MenuPointer& pointer = screens.GetCursorState();
    const MenuPoint now = pointer.position, before = pointer.previous.position;
    // Moving by the pointer's travel since its previous position keeps the widget under the
    // pointer where it was taken hold of, instead of pulling its corner there.
    if (event == MouseEvent::LeftHeld && now != before) gizmo.MoveBy(now.x - before.x, now.y - before.y);
    if (event != MouseEvent::RightPress) return;
    EditGizmo(&gizmo);
    (void)TakeModalFrame();  // the Escape that closed the widget's menu must not open the main menu
}

void OptionsBuilder::MoveInfoBox() {
    while (TakeModalFrame() && !screens.GetCursorState().left) {
        screens.AddStatusLine("Click on new upper left of info box");
        screens.Draw();
    }
    const auto [x, y] = screens.GetMousePosition();
    // The corner stops at three quarters of the design size, which leaves at least a quarter for
    // the box: on a width of 640 it goes no further right than 480.
    infoBoxCorner = {std::min(x, designSize.width * 3 / 4), std::min(y, designSize.height * 3 / 4)};
    (void)WaitForButtonsUp();
}

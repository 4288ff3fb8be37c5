// The builder's keys and mouse, and its clipboard.
#include "ui/builder/optionsbuilder.h"

#include <algorithm>

#include "foundation/text.h"
#include "input/scancodes.h"
#include "ui/builder/prompts.h"
#include "ui/optionsscreens.h"
#include "ui/script/oscreader.h"

namespace {

using Key = ScanCode;
constexpr uint16_t ctrl = TypedKey::ctrl, alt = TypedKey::alt, shift = TypedKey::shift;

uint16_t WithoutLocks(uint16_t key) { return key & ~TypedKey::numLock; }

// A pair of its attribute set becomes its own first, so that the others with that set stay as they are.
void MoveOffsetPair(Options_BaseGizmo& gizmo, size_t index, MenuPoint step) {
    while (gizmo.offsetPairs.size() <= index) {
        const MenuPoint point =
            gizmo.GetOffsetPoint(int(gizmo.offsetPairs.size())).value_or(MenuPoint{gizmo.left, gizmo.top});
        gizmo.offsetPairs.push_back({point.x - gizmo.left, point.y - gizmo.top});
    }
    gizmo.offsetPairs[index].x += step.x, gizmo.offsetPairs[index].y += step.y;
}

bool Overlap(const MenuRect& a, const MenuRect& b) {
    return std::min(a.right, b.right) > std::max(a.left, b.left) &&
           std::min(a.bottom, b.bottom) > std::max(a.top, b.top);
}

}  // namespace

GizmoList* FindHoldingList(const Options_BaseGizmo& gizmo) {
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
    const bool switched = std::ranges::count(keys, ctrl | Key::d, WithoutLocks) > 0;
    settings.active ^= switched;
    if (!settings.active) return;
    settings.developmentMode = true;
    screens.ReleaseKeyFocus();  // else a text input of the page would keep the keys from coming here
    if (switched) return;
    for (const uint16_t key : keys) HandleKey(WithoutLocks(key));
}

void OptionsBuilder::HandleKey(uint16_t key) {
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
    const MenuPoint step{(code == Key::right) - (code == Key::left), (code == Key::down) - (code == Key::up)};
    Options_BaseGizmo* const gizmo = screens.GetHoveredGizmo();
    if (step == MenuPoint{} || !gizmo) return false;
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
    if (event == MouseEvent::LeftHeld && now != before) gizmo.MoveBy(now.x - before.x, now.y - before.y);
    if (event != MouseEvent::RightPress) return;
    EditGizmo(&gizmo);
    (void)TakeModalFrame();  // the Escape that left its menu must not open the main menu
}

void OptionsBuilder::MoveInfoBox() {
    while (TakeModalFrame() && !screens.GetCursorState().left) {
        screens.AddStatusLine("Click on new upper left of info box");
        screens.Draw();
    }
    const auto [x, y] = screens.GetMousePosition();
    infoBoxCorner = {std::min(x, designSize.width * 3 / 4), std::min(y, designSize.height * 3 / 4)};
    (void)WaitForButtonsUp();
}

// --- the clipboard --------------------------------------------------------------------------------

void OptionsBuilder::CutGizmo(bool keep) {
    if (!screens.GetTopLayer()) return screens.AddStatusLine("No List To Cut From");
    const Options_BaseGizmo* const gizmo = screens.GizmoAtPointer();
    if (!gizmo) return screens.AddStatusLine("No Gizmo Under Cursor!");
    GizmoPointer cut = RemoveGizmo(*FindHoldingList(*gizmo), gizmo);
    if (!cut) return screens.AddStatusLine("Cannot Cut Gizmo From list!");
    Unlink(*cut);
    Note(keep ? FormatText("Gizmo cut and placed clipboard: (type \"%s\")", cut->typeName.c_str())
              : FormatText("Gizmo deleted. (type: \"%s\")", cut->typeName.c_str()));
    if (!keep) return Discard(std::move(cut));
    // Only the toolkit forgets the widget. For the application it stays the one of its type, since it may be
    // pasted again.
    screens.Options_Screens::ForgetGizmo(*cut);
    clipboard.push_back(std::move(cut));
}

bool OptionsBuilder::CopyGizmo(const Options_BaseGizmo* gizmo) {
    if (!gizmo) return false;
    GizmoPointer copy = screens.reader->CreateGizmo(gizmo->typeName);
    if (!copy) return screens.AddStatusLine("Cannot Copy This Gizmo!"), false;
    copy->CopyFrom(*gizmo);
    copy->LoadedFromScript();
    Note(FormatText("Gizmo copied to clipboard (type: \"%s\")", copy->typeName.c_str()));
    clipboard.push_back(std::move(copy));
    return true;
}

void OptionsBuilder::CopyAreaToClipboard() {
    constexpr int mostGizmos = 128;
    constexpr float noteTime = 8;  // s
    const MenuRect area = SelectArea();
    int copied = 0;
    if (Options_Page* page = screens.GetCurrentPage())
        for (const GizmoPointer& gizmo : page->GetFinalPage().gizmos)
            if (copied < mostGizmos && Overlap(*gizmo, area)) copied += CopyGizmo(gizmo.get());
    screens.statusLines.Add(FormatText("%d gizmos copied", copied), noteTime);
}

bool OptionsBuilder::PasteGizmo(Target target, bool atPointer) {
    constexpr int margin = 2;
    Options_Layer* const layer = screens.GetTopLayer();
    if (!layer || clipboard.empty()) return false;
    if (target == Target::page && !screens.GetCurrentPage())
        return screens.AddStatusLine("No List to paste to!"), false;
    Options_Page* const page = target == Target::page ? &screens.GetCurrentPage()->GetFinalPage() : nullptr;
    Options_BaseGizmo& gizmo =
        *(page ? page->gizmos : layer->gizmos).emplace_back(std::move(clipboard.back()));
    clipboard.pop_back();
    gizmo.Attach(&screens, page ? page->parent : layer, page);

    const MenuRect& room = page ? page->GetRect() : layer->GetRect();
    const MenuPoint wanted = atPointer ? screens.GetMousePosition() : MenuPoint{gizmo.left, gizmo.top};
    gizmo.MoveBy(std::min(std::max(wanted.x, room.left), room.right - gizmo.Width() - margin) - gizmo.left,
                 std::min(std::max(wanted.y, room.top), room.bottom - gizmo.Height() - margin) - gizmo.top);
    gizmo.OnPageEnter();
    return true;
}

void OptionsBuilder::ClearClipboard() {
    screens.AddStatusLine(FormatText("Clipboard Cleared (%d gizmos removed)", int(clipboard.size())));
    for (GizmoPointer& gizmo : std::exchange(clipboard, {})) Discard(std::move(gizmo));
}

void OptionsBuilder::Discard(GizmoPointer gizmo) {
    screens.ForgetGizmo(*gizmo);
    deletedGizmos.push_back(std::move(gizmo));
}

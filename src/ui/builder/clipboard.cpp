// Cutting, copying and pasting widgets in the builder.
#include <algorithm>

#include "foundation/text.h"
#include "input/scancodes.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/builder/prompts.h"
#include "ui/optionsscreens.h"
#include "ui/script/oscreader.h"

namespace {

// Moves widgets between the pages and layers, the clipboard and the list of deleted ones. Cutting
// takes the owning pointer out of its list and puts it on the clipboard or, through Discard, into
// deletedGizmos, where the widget stays alive. Copying builds a new widget of the same type and
// fills it from the old one. Pasting takes the last clipboard entry first and moves it out, so
// each entry can be pasted once.
bool Overlap(const MenuRect& a, const MenuRect& b) {
    return std::min(a.right, b.right) > std::max(a.left, b.left) &&
           std::min(a.bottom, b.bottom) > std::max(a.top, b.top);
}

}  // namespace

// The widget must be attached first, as its page, or else its layer, gives the room. The right and
// bottom limits are applied last and win: in a room from 0 to 640, a widget 100 wide asked to go
// to 600 lands at 538.
void PlaceInside(Options_BaseGizmo& gizmo, MenuPoint corner) {
    constexpr int margin = 2;
    const MenuRect& room = gizmo.page ? gizmo.page->GetRect() : gizmo.layer->GetRect();
    gizmo.MoveBy(std::min(std::max(corner.x, room.left), room.right - gizmo.Width() - margin) - gizmo.left,
                 std::min(std::max(corner.y, room.top), room.bottom - gizmo.Height() - margin) - gizmo.top);
}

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
    // Not the application's override, which would forget that the menus have a widget of this unique type:
    // the cut widget may be pasted again, and a second one must not be made meanwhile.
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
    // Only the page's own list is gone through, not the children of its widgets. A failed copy
    // adds 0, so it does not use up one of the 128 places.
    int copied = 0;
    if (Options_Page* page = screens.GetCurrentPage())
        for (const GizmoPointer& gizmo : page->GetFinalPage().gizmos)
            if (copied < mostGizmos && Overlap(*gizmo, area)) copied += CopyGizmo(gizmo.get());
    screens.statusLines.Add(FormatText("%d gizmos copied", copied), noteTime);
}

bool OptionsBuilder::PasteGizmo(Target target, bool atPointer) {
    Options_Layer* const layer = screens.GetTopLayer();
    if (!layer || clipboard.empty()) return false;
    // Refused before anything leaves the clipboard, so the widget is still there for another try.
    if (target == Target::page && !screens.GetCurrentPage())
        return screens.AddStatusLine("No List to paste to!"), false;
    Options_Page* const page = target == Target::page ? &screens.GetCurrentPage()->GetFinalPage() : nullptr;
    Options_BaseGizmo& gizmo =
        *(page ? page->gizmos : layer->gizmos).emplace_back(std::move(clipboard.back()));
    clipboard.pop_back();
    // Attach has to come before PlaceInside, which reads the page and layer of the widget.
    gizmo.Attach(&screens, page ? page->parent : layer, page);
    PlaceInside(gizmo, atPointer ? screens.GetMousePosition() : MenuPoint{gizmo.left, gizmo.top});
    gizmo.OnPageEnter();
    return true;
}

void OptionsBuilder::ClearClipboard() {
    // The count is reported first, because the exchange below leaves the clipboard empty.
    screens.AddStatusLine(FormatText("Clipboard Cleared (%d gizmos removed)", int(clipboard.size())));
    for (GizmoPointer& gizmo : std::exchange(clipboard, {})) Discard(std::move(gizmo));
}

void OptionsBuilder::Discard(GizmoPointer gizmo) {
    // ForgetGizmo needs the widget, and the pointer is empty once it has been moved into the list.
    screens.ForgetGizmo(*gizmo);
    deletedGizmos.push_back(std::move(gizmo));
}

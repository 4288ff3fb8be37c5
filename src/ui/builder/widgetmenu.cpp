// Editing a widget, and making a new one.
#include <algorithm>

#include "foundation/text.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/builder/pickers.h"
#include "ui/builder/prompts.h"
#include "ui/optionsscreens.h"
#include "ui/script/oscreader.h"
#include "ui/script/scriptkeys.h"
#include "ui/widgets/widgettext.h"

namespace {

constexpr size_t longestText = 127;

std::string_view GetJustificationName(int justification) {
    // The position in the list is the number of the justification, so the order of the names must
    // not change.
    return PickName({"JUSTIFY_UPPER_LEFT", "JUSTIFY_UPPER_RIGHT", "JUSTIFY_UPPER_CENTER",
                     "JUSTIFY_LOWER_LEFT", "JUSTIFY_LOWER_RIGHT", "JUSTIFY_LOWER_CENTER",
                     "JUSTIFY_CENTER_LEFT", "JUSTIFY_CENTER_RIGHT", "JUSTIFY_CENTER_CENTER"},
                    justification);
}

void EnsureMinimumSize(Options_BaseLocation& location) {
    constexpr int smallest = 4;
    // One side without extent is enough to replace both: 0 by 50 becomes 4 by 4.
    if (location.Width() <= 0 || location.Height() <= 0) location.SetSize(smallest, smallest);
}

// The new set must be assigned before the steps that follow, as they bring layout and pictures
// into line with it. Without a choice the widget stays untouched, and the result is false.
bool ChangeAttributeSet(Options_BaseGizmo& gizmo) {
    Options_GizmoBaseAttributes* const set = PickAttributeSet();
    if (!set) return false;
    gizmo.attributes = set;
    gizmo.ApplyAttributeLayout(true, true);
    gizmo.RebuildSprites();
    gizmo.RequestInitialize();
    return true;
}

void ChangeSize(Options_BaseGizmo& gizmo) {
    // The answer is relative to the top left corner of the picture, so the point is also the size:
    // a click 100 to the right and 50 below gives 100 by 50. A click left of the corner or above
    // it gives no usable size, which the minimum then replaces.
    const auto [answer, point] = PickPoint({"Set new gizmo size", gizmo.GetStateFrame(0)});
    if (answer == PickedPoint::clicked) gizmo.SetSize(point.x, point.y);
    EnsureMinimumSize(gizmo);
    gizmo.Initialize();
}

// Lets the user place new offset points on the widget's picture. Space shows the picture of the next state.
void AddOffsets(Options_BaseGizmo& gizmo) {
    // The widget starts with an empty list, while the old points serve as marks on the picture.
    // Only points confirmed in this round are kept: with three old ones and one click before
    // Escape, one remains.
    const std::vector<MenuPoint> old = std::exchange(gizmo.offsetPairs, {});
    // At least 1, also without a set or with a set that has no frames, so that the remainder below
    // never divides by zero.
    const int frameCount = gizmo.attributes ? std::max(int(gizmo.attributes->frames.size()), 1) : 1;
    for (int frame = 0;;) {
        const size_t number = gizmo.offsetPairs.size();
        const auto [answer, point] =
            PickPoint({.prompt = FormatText("Place offset %d (ESC to stop adding)", int(number) + 1),
                       .backdropFrame = gizmo.GetStateFrame(frame),
                       .reference = number < old.size() ? std::optional(old[number]) : std::nullopt});
        if (answer == PickedPoint::escape) return gizmo.Initialize();
        // Space adds no point, so the same number is asked for again on the next picture.
        // `skipped` takes over the old point; it can only be answered when a reference was given,
        // and so `number` is within `old`.
        if (answer == PickedPoint::space)
            frame = (frame + 1) % frameCount;
        else
            gizmo.offsetPairs.push_back(answer == PickedPoint::clicked ? point : old[number]);
    }
}

// Moves the widget to the front or the back of its list. The widget at the end of the list is drawn last, and
// so in front.
void Restack(const Options_BaseGizmo& gizmo, bool toFront) {
    GizmoList* const list = FindHoldingList(gizmo);
    // The owning pointer is taken out and put back, so the widget lives on and references to it
    // stay valid. The ends of the list are asked for only after the removal, which may invalidate
    // earlier iterators. A widget that is in no list is left alone.
    if (GizmoPointer moved = list ? RemoveGizmo(*list, &gizmo) : nullptr)
        list->insert(toFront ? list->end() : list->begin(), std::move(moved));
}

void AddTextEntries(BuilderMenu& menu, Options_BaseGizmo& gizmo) {
    std::string& tip = gizmo.toolTip.lines[0];
    menu.Add("Change Gizmo Name (" + gizmo.GetName() + ')',
             [&] { gizmo.SetName(PromptForText(gizmo.GetName(), "Edit Gizmo Name", longestText)); });
    menu.Add("Change ToolTip (" + tip + ')', [&] {
        ChangeText(gizmo, toolTipKeys[0], tip, PromptForText(tip, "Edit Tooltip", longestText));
    });
    menu.Add("Change gizmo type (takes effect next time OSC is loaded)",
             [&] { gizmo.typeName = UpperCase(PickGizmoType().value_or(gizmo.typeName)); });
    // One entry for each caption key; the key names the pointer to the member of the widget that
    // holds the text.
    for (const CaptionKey& each : captionKeys) {
        // The name is copied into the action, because this variable ends with its turn of the
        // loop.
        const std::string key(each.key);
        menu.Add("Change " + key + " (" + gizmo.*each.caption + ')', [&, key] {
            std::string& text = gizmo.*each.caption;
            ChangeText(gizmo, each.key, text, PromptForText(text, "Edit " + key, longestText));
            gizmo.RequestInitialize();
        });
    }
    menu.Add(
        std::string("Change Text Justification (").append(GetJustificationName(gizmo.justification)) + ')',
        [&] {
            // Only left, right and centre can be written to a script.
            const bool last = gizmo.justification == Justify::centre;
            // Steps to the next value and returns to left after centre. A value further below left
            // is raised to left, so the first press already gives one that can be written. The
            // unary plus gives std::max a plain int to compare.
            gizmo.justification = last ? Justify::left : std::max(gizmo.justification + 1, +Justify::left);
            gizmo.RequestInitialize();
        });
}

// --- a new widget ---

struct NewGizmo {
    std::string type;
    // Not owned, and not null in a value that AskForNewGizmo returns.
    Options_GizmoBaseAttributes* set;
};

// Asks for everything before the widget is made: for some types, making a widget or dropping it again changes
// the widgets on show.
std::optional<NewGizmo> AskForNewGizmo() {
    const std::optional<std::string> type = PickGizmoType();
    // Leaving the list of types ends the questions silently, whereas a missing attribute set is
    // reported.
    if (!type) return std::nullopt;
    Options_GizmoBaseAttributes* const set = PickAttributeSet();
    if (!set) return ShowSystemMessage("No attribute set selected, gizmo not added"), std::nullopt;
    return NewGizmo{*type, set};
}

// The picture of the first state decides; without one, the size of the first caption in the
// widget's own pen is used.
MenuSize GetSizeOfContent(const Options_BaseGizmo& gizmo) {
    const OptionsFrame* const picture = gizmo.GetStateFrame(0);
    return picture ? MenuSize{picture->Width(), picture->Height()} : gizmo.GetPen().Measure(gizmo.caption1);
}

// Gives null if the reader makes no widget of this type. The size comes from the first source that
// has one: the layout of the set, then the content, then the default extent.
GizmoPointer MakeNewGizmo(const Options_OSC_Reader& reader, const NewGizmo& wanted) {
    GizmoPointer gizmo = reader.CreateGizmo(wanted.type);
    if (!gizmo) return nullptr;
    gizmo->attributes = wanted.set;
    gizmo->ApplyAttributeLayout(true, true);
    if (gizmo->Width() > 0 && gizmo->Height() > 0) return gizmo;
    const auto [width, height] = GetSizeOfContent(*gizmo);
    // Both sides must be positive, or neither is used: a content of 120 by 0 gives the default
    // extent for width and height.
    const bool seen = width > 0 && height > 0;
    gizmo->SetSize(seen ? width : defaultExtent, seen ? height : defaultExtent);
    return gizmo;
}

}  // namespace

// Does nothing without a widget. The actions keep a reference to the widget, so it must exist
// until the menu is left.
void OptionsBuilder::EditGizmo(Options_BaseGizmo* selected) {
    if (!selected) return;
    Options_BaseGizmo& gizmo = *selected;
    BuilderMenu::Run([&](BuilderMenu& menu) {
        // Read anew each time the menu is built, so that the labels follow a change of the set.
        const Options_GizmoBaseAttributes* set = gizmo.attributes;
        menu.AddHeaders(
            {"Options Editor Sub Menu - Gizmo",
             FormatText("Gizmo: \"%s\" of type \"%s\"", gizmo.GetName().c_str(), gizmo.typeName.c_str())});
        AddTextEntries(menu, gizmo);
        menu.Add(FormatText("Change Gizmo Size (%d, %d)", gizmo.Width(), gizmo.Height()),
                 [&] { ChangeSize(gizmo); });
        menu.Add(FormatText("Add Offsets (%d at gizmo level, %d in attributeset)",
                            int(gizmo.offsetPairs.size()), set ? int(set->offsetPairs.size()) : 0),
                 [&] { AddOffsets(gizmo); });
        menu.Add("Bring Gizmo To Front", [&] { Restack(gizmo, true); });
        menu.Add("Send Gizmo To Rear", [&] { Restack(gizmo, false); });
        menu.Add("Edit custom gizmo data", [&] { gizmo.EditCustomData(); });
        menu.Add("Add gizmo click action", [&] { EditActions(gizmo.clickActions, "click"); });
        menu.Add("Add gizmo release action", [&] { EditActions(gizmo.releaseActions, "release"); });
        menu.Add("Remove all gizmo release actions", [&] { gizmo.releaseActions.clear(); });
        menu.Add(
            FormatText("Sub Menu - Change AttributeSet (%s)", set ? set->name.c_str() : "NO ATTRIBUTESET"),
            [&] { ChangeAttributeSet(gizmo); });
        menu.Add("Add Friend Gizmo", [&] {
            // The friend is kept by name and not by pointer. If no widget is selected, the list
            // stays as it is.
            if (const Options_BaseGizmo* other = SelectGizmo()) gizmo.AddFriendGizmo(other->GetName());
        });
        menu.Add("Empty Friend List", [&] { gizmo.friendGizmoNames.clear(); });
        menu.AddLast("Back");
    });
}

// --- new widgets ----------------------------------------------------------------------------------

// The new widget appears under the pointer, where it can be taken hold of, or else in the middle of its page.
void OptionsBuilder::BringToLife(Options_BaseGizmo& gizmo) {
    PlaceInside(gizmo, screens.GetMousePosition());
    // If the screens find another widget or none under the pointer, the new one could not be taken
    // hold of there.
    if (screens.GizmoAtPointer() != &gizmo) {
        // A widget without a page is centred in its layer instead.
        const MenuRect& room = gizmo.page ? gizmo.page->GetRect() : gizmo.layer->GetRect();
        // Half of the room that is left over goes to each side: from 0 to 800, a widget 100 wide
        // starts at 350.
        PlaceInside(gizmo, {(room.left + room.right - gizmo.Width()) / 2,
                            (room.top + room.bottom - gizmo.Height()) / 2});
    }
    // Called only after the widget has got its place, because a tab bar lays out its tabs from there.
    gizmo.LoadedFromScript();
    gizmo.Initialize();
    gizmo.OnPageEnter();
}

void OptionsBuilder::NewGizmoOnPage(Options_Page* page) {
    const std::optional<NewGizmo> wanted = AskForNewGizmo();
    // A page is asked for only when the caller gave none and the other questions were answered.
    // Nothing has been made up to here, so leaving any of them needs no cleaning up.
    if (wanted && !page) page = PickPage();
    GizmoPointer gizmo = wanted && page ? MakeNewGizmo(*screens.reader, *wanted) : nullptr;
    if (!gizmo) return;
    // The page takes over the widget, and `gizmo` is empty from here on. The returned reference is
    // what the remaining steps use.
    BringToLife(screens.AddGizmoToPage(std::move(gizmo), *page));
    ShowIfVerbose("Gizmo added to page");
}

// Follows the same order as NewGizmoOnPage: first all the questions, then making the widget, then
// handing it over, and only then placing and starting it.
void OptionsBuilder::NewGizmoOnLayer(Options_Layer* layer) {
    const std::optional<NewGizmo> wanted = AskForNewGizmo();
    if (wanted && !layer) layer = PickLayer();
    GizmoPointer gizmo = wanted && layer ? MakeNewGizmo(*screens.reader, *wanted) : nullptr;
    if (!gizmo) return;
    BringToLife(screens.AddGizmoToLayer(std::move(gizmo), *layer));
    ShowIfVerbose("Gizmo added to layer");
}

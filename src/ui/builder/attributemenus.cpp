// Editing attribute sets: their sounds, fonts, measures and pictures.
#include <algorithm>

#include "foundation/directoryscan.h"
#include "foundation/text.h"
#include "input/scancodes.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/builder/pickers.h"
#include "ui/builder/prompts.h"
#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"

namespace {

using AttributeSet = Options_GizmoBaseAttributes;
// Runs the builder's menus for attribute sets, which hold the sounds, fonts, size, offsets and
// pictures that widgets share. EditAttributeSet opens the menu and hands the larger jobs to
// helpers that change the set directly. Widgets refer to their set by a plain pointer, so
// ChangeUsers finds them by comparing addresses, and RemoveAttributeSet clears that pointer in the
// widgets the builder keeps aside before the set goes. AddAttributeSet checks the name, appends
// the set and opens the same menu on it.
constexpr size_t longestSetName = 32;

// index is the place in the set's sounds, while event only supplies the word for the heading.
// Picking a file both stores its name in the set and registers the sound.
void ChangeSound(Options_Screens& screens, AttributeSet& set, int index, const char* event) {
    constexpr int mostFiles = 48;
    DirectoryScan scan;
    scan.Scan("*.wav", screens.host.GetUIFolder());
    BuilderMenu menu;
    menu.AddHeaders({FormatText("Pick a %s sound...", LowerCase(event).c_str())});
    menu.Add("-NONE-", [&] { set.SetSound(index, ""); });
    // The entries run from RunOnce, after this loop has ended, so they capture i by value. Files
    // beyond the first 48 are not offered.
    for (int i = 0; i < std::min(scan.Count(), mostFiles); ++i)
        menu.Add(std::string(scan.GetName(i)), [&, i] {
            set.SetSound(index, scan.GetName(i));
            screens.RegisterSound(scan.GetName(i));
        });
    menu.RunOnce();
}

// Works in two passes, first the size and then the offsets. Escape in the first pass leaves both
// untouched; an answer that is neither Escape nor a click keeps the size and goes on to the
// offsets.
void SetDimensions(AttributeSet& set) {
    const auto [width, height] = set.GetSize();
    const PickedPoint corner = PickPoint(
        {.prompt = "Click on lower right corner of frame 1 (to set size)",
         .backdropFrame = set.GetFrame(0),
         .reference = width > 0 && height > 0 ? std::optional(MenuPoint{width, height}) : std::nullopt});
    if (corner.answer == PickedPoint::escape) return;
    if (corner.answer == PickedPoint::clicked && corner.point.x >= 0 && corner.point.y >= 0)
        set.SetSize(corner.point.x, corner.point.y);

    // The old pairs are moved out and the set starts again with none, so stopping early drops the
    // rest: with 3 old pairs and Escape at the prompt for offset 2, one pair is left.
    for (const std::vector<MenuPoint> old = std::exchange(set.offsetPairs, {});;) {
        const size_t number = set.offsetPairs.size();
        const auto reference = number < old.size() ? std::optional(old[number]) : std::nullopt;
        const auto [answer, point] =
            PickPoint({.prompt = FormatText("Set offset %d (ESC to stop adding offsets)", int(number) + 1),
                       .backdropFrame = set.GetFrame(0),
                       .reference = reference});
        if (answer == PickedPoint::escape) return;
        // An answer other than a click takes over the old pair with this number. Where there is
        // none, nothing is added and the same number is asked for again.
        if (answer == PickedPoint::clicked || reference)
            set.offsetPairs.push_back(answer == PickedPoint::clicked ? point : *reference);
    }
}

// Applies the change to every widget that uses the set. Gives the number of these widgets.
template <class Change>
int ChangeUsers(Options_Screens& screens, const AttributeSet& set, Change change) {
    int count = 0;
    for (Options_BaseGizmo* gizmo : screens.GetAllGizmos())
        if (gizmo->attributes == &set) change(*gizmo), gizmo->RequestInitialize(), ++count;
    return count;
}

// Children are searched whether or not their parent uses the set, since each widget has its own
// pointer.
void TakeSetFrom(const GizmoList& gizmos, const AttributeSet* set) {
    for (const GizmoPointer& gizmo : gizmos) {
        if (gizmo->attributes == set) gizmo->attributes = nullptr;
        TakeSetFrom(gizmo->children, set);
    }
}

// Of the pictures, BASE0000, BASE0100, BASE0200... show the states, and BASE0001, BASE0002... the steps of
// the first state's animation.
int LoadArtwork(AttributeSet& set, std::string_view name) {
    constexpr int mostStates = 32, mostSteps = 99;
    const std::string base(StripExtension(name));
    // The extension is what StripExtension cut off the end, and .bmp when it cut nothing.
    const std::string extension(base.size() < name.size() ? name.substr(base.size()) : ".bmp");
    const auto add = [&](const OptionsFrame* parent, int state, int step) {
        return set.AddFrame(parent, {},
                            FormatText("%s%2.2d%2.2d%s", base.c_str(), state, step, extension.c_str()));
    };
    int steps = 0;
    // The first picture that cannot be added ends its run. With BASE0000, BASE0001, BASE0002 and
    // BASE0100 this makes two states and returns 2 steps; a BASE0300 after the gap is not tried.
    // GetFrame(state) finds the right parent only if the set had no frames at the start.
    for (int state = 0; state < mostStates && add(nullptr, state, 0); ++state)
        for (int step = 1; step <= mostSteps && add(set.GetFrame(state), state, step); ++step) ++steps;
    return steps;
}

void AskForAnimation(OptionsFrame& frame, int number, int count) {
    const std::string prompt =
        FormatText("Set anim rate for frame %d of %d (blank for default %3.1ffps):", number, count,
                   1 / OptionsFrame::defaultStep);
    // The rate is held between 0.5 and 60 pictures a second and then turned into seconds per step:
    // 10 gives 0.1 s, 200 gives 1/60 s, and text that is no number reads as 0 and gives 2 s. A
    // blank answer leaves the step alone.
    if (const std::string rate = PromptForText({}, prompt, longestSetName); !rate.empty())
        frame.animationStep = 1 / std::min(std::max(0.5f, std::strtof(rate.c_str(), nullptr)), 60.0f);
    const std::string rules[] = {"Select an animation type for this frame:", "Run once", "Loop",
                                 "Loop Once Every Page In"};
    frame.animationRule = std::max(RunMenu(rules, 1) - 1, 0);
}

// When no picture has the entered name, the set keeps its old ones.
void AddArtworkSet(Options_Screens& screens, AttributeSet& set) {
    std::string name = PickArtworkBaseName().value_or("");
    if (name.empty()) name = PromptForText({}, "Enter new art set base name", longestSetName);
    screens.MountFolder(screens.host.GetOptionsFolder() + "Maps\\");
    AttributeSet loaded(screens);
    const int steps = name.empty() ? 0 : LoadArtwork(loaded, name), states = int(loaded.frames.size());
    if (states > 0) {
        set.frames = std::move(loaded.frames);
        set.SetSize(set.frames[0].Width(), set.frames[0].Height());
        // The widgets' sprites point to the surfaces of the frames just replaced, so they are
        // rebuilt after the new frames are in the set.
        ChangeUsers(screens, set, [](Options_BaseGizmo& gizmo) { gizmo.RebuildSprites(); });
    }
    // Asked only when some state has animation steps, and then for each state, even one without
    // any. The frames already lie in set by now, so the answers are stored there.
    for (int state = 0; steps > 0 && state < states; ++state)
        AskForAnimation(set.frames[size_t(state)], state + 1, states);
    ShowSystemMessage(
        FormatText("%d Frames Added, %d Sub-Anim Frames, %d Total", states, steps, states + steps));
}

void ViewArtworkSet(const Options_Screens& screens, const AttributeSet& set) {
    constexpr int numberWidth = 30, gap = 2;
    constexpr uint32_t nightBlue = 0x000010;
    while (TakeModalFrame() && !WasTyped(ScanCode::escape)) {
        FillScreen(nightBlue);
        int x = 0, y = 0, columnWidth = 0;
        for (int number = 0; const OptionsFrame& frame : set.frames) {
            // A picture that would cross the bottom edge starts a new column. The exchange moves x
            // on by the widest picture of the finished column and sets that width back to 0 for
            // the next.
            if (y + frame.Height() > designSize.height) x += std::exchange(columnWidth, 0), y = 0;
            columnWidth = std::max(columnWidth, frame.Width() + numberWidth);
            DrawSurface(frame.surface, MenuRect::At(x + numberWidth, y, frame.Width(), frame.Height()));
            screens.DrawTextWithFont({}, FormatText("%d.", ++number), x, y);
            y += frame.Height() + gap;
        }
        PresentModalFrame();
    }
}

}  // namespace

void OptionsBuilder::EditAttributeSet(AttributeSet* picked) {
    if (!picked) return;
    AttributeSet& set = *picked;
    BuilderMenu::Run([&](BuilderMenu& menu) {
        menu.AddTitle("Options Editor Sub Menu - Edit Attribute Set", 31);
        menu.Add("Change Name (" + set.name + ')', [&] {
            const std::string name = PromptForText(set.name, "Enter New AttributeSet Name:", longestSetName);
            // The set's own name does not count as taken, so it can be confirmed unchanged. An
            // empty answer changes nothing.
            if (const AttributeSet* other = screens.FindAttributeSet(name); other && other != &set)
                ShowSystemMessage("Name is already used by another attribute set");
            else if (!name.empty())
                set.name = name;
        });
        for (int index = 0; const char* event : {"Click", "Release", "Focus"}) {
            menu.Add(FormatText("Change %s Sound (%s)", event, set.sounds[size_t(index)].c_str()),
                     [&, index, event] { ChangeSound(screens, set, index, event); });
            ++index;
        }
        // font refers to the string inside the set, so the handler writes straight into it;
        // value_or keeps the old font when none is picked.
        for (int number = 0; std::string & font : set.fonts)
            menu.Add(FormatText("Change Font %d (%s)", ++number, font.c_str()),
                     [&] { font = PickFont().value_or(font); });
        menu.Add(FormatText("Set Dimensions (%d offsets)", int(set.offsetPairs.size())),
                 [&] { SetDimensions(set); });
        menu.Add("Apply Dimensions to all gizmos using this attribute set", [&] {
            const int count = ChangeUsers(
                screens, set, [](Options_BaseGizmo& gizmo) { gizmo.ApplyAttributeLayout(true, true); });
            ShowSystemMessage(FormatText("%d gizmos affected", count));
        });
        menu.Add(FormatText("Add Artwork Set (currently %d frames)", int(set.frames.size())),
                 [&] { AddArtworkSet(screens, set); });
        menu.Add("View current Artwork Set", [&] { ViewArtworkSet(screens, set); });
        menu.AddLast("Back");
    });
}

void OptionsBuilder::AddAttributeSet() {
    const std::string name = PromptForText({}, "Enter New AttributeSet Name:", longestSetName);
    if (name.empty()) return void(ShowSystemMessage("No attribute set name specified"));
    if (screens.FindAttributeSet(name))
        return void(ShowSystemMessage("Name is already used by another attribute set"));
    // The set is appended before its menu opens, so leaving that menu does not take it back.
    EditAttributeSet(&screens.AppendAttributeSet(name));
    ShowSystemMessage("Attribute set added");
}

void OptionsBuilder::DeleteAttributeSet() {
    const AttributeSet* const set = PickAttributeSet();
    if (!set) return;
    BuilderMenu menu;
    menu.AddHeaders({FormatText("Delete attributeset \"%s\"?", set->name.c_str()), ""});
    menu.Add("Cancel");
    menu.Add("Delete", [&] { RemoveAttributeSet(set); });
    menu.RunOnce();
}

// The clipboard and the deleted widgets, pages and layers are lists of the builder's own. Their
// pointers to the set are cleared before screens removes it; otherwise a later paste could bring
// back a widget that still points to the removed set.
void OptionsBuilder::RemoveAttributeSet(const AttributeSet* set) {
    TakeSetFrom(clipboard, set);
    TakeSetFrom(deletedGizmos, set);
    for (const auto& page : deletedPages) TakeSetFrom(page->gizmos, set);
    for (const auto& layer : deletedLayers) TakeSetFrom(layer->gizmos, set);
    screens.RemoveAttributeSet(set);
}

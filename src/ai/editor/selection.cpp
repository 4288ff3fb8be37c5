// Selects waypoints with a rectangle of the mouse, and has the page with the commands for them.
#include <algorithm>

#include "ai/editor/editorcommands.h"
#include "ai/editor/selectionedits.h"
#include "ai/editor/waypointeditor.h"
#include "ai/path/restructure.h"
#include "camera/cameramanager.h"
#include "foundation/text.h"
#include "hud/editormessages.h"
#include "racecontrol/steward.h"
#include "scene/instance.h"

namespace {

using Command = EditorCommand;

ReverbValues ReadReverb(AIDatabase& path) {
    // Not const, since a filter view can only be asked for its first element when it may be
    // changed. The first selected waypoint speaks for the whole selection; with none selected the
    // values are the defaults.
    auto selected = SelectedWaypoints(path);
    if (selected.empty()) return {};
    const WaypointReverb& word = selected.front().reverb;
    return {word.GetReverbRight(), word.GetReverbLeft(), word.GetReverbDelay(), word.GetReverbDecay(),
            word.GetReverbDamping()};
}

void ApplyReverb(AIDatabase& path, const ReverbValues& values) {
    // One side is enough: right 0 with left 4 is written, 0 with 0 leaves the waypoints as they
    // are.
    if (values.right <= 0 && values.left <= 0) return;
    for (Waypoint& waypoint : SelectedWaypoints(path)) {
        waypoint.reverb.SetReverbRight(values.right);
        waypoint.reverb.SetReverbLeft(values.left);
        waypoint.reverb.SetReverbDecay(values.decay);
        waypoint.reverb.SetReverbDelay(values.delay);
        waypoint.reverb.SetReverbDamping(values.damping);
    }
}

void MarkTeleportSpot(AIDatabase& path) {
    // The index comes from the link of the waypoint before. For the start of a branch that is the
    // next waypoint of the chain it forks from, not the selected one. Of several selected
    // waypoints the last with a prev counts; without one the old spot stays.
    for (const Waypoint& waypoint : SelectedWaypoints(path))
        if (waypoint.prev) path.teleportwp = waypoint.prev->nextIndex;
    WaypointEditor::BuildTeleportPlaces(path);
}

}  // namespace

void WaypointEditor::SelectInRectangle() {
    // With waypoints hidden, flag stations cannot be selected either.
    if (!display.Shows(EditorDisplay::allWaypoints)) return;
    const std::optional<MouseRectangle::Area> area = selection.drag.Follow();
    if (!area) return;
    const View* const view = cameraManager->GetActiveView();
    // Without a view nothing is inside: the waypoints keep their state, but the flag station is
    // unselected below.
    const auto isInside = [&](const Vec3& position) { return view && area->Covers(*view, position); };

    // The rectangle toggles, so drawing it again over the same waypoints unselects them.
    for (Waypoint& waypoint : aiDatabase->waypoints)
        if (display.Shows(waypoint) && isInside(waypoint.position)) waypoint.selected = !waypoint.selected;
    RefreshMarkers();

    int32_t station = -1;
    // The index counts workers without a figure too, as DrawFlagStations expects. If several
    // stations are inside, the last one is taken.
    for (int32_t i = 0; const TrackWorker& worker : steward->workers.workers) {
        if (display.Shows(EditorDisplay::flagStations) && worker.figure &&
            isInside(worker.figure->GetPosition()))
            station = i;
        ++i;
    }
    // With station 3 selected, a rectangle around 3 gives -1, one around 5 gives 5, and one
    // without a station gives -1.
    selection.flagStation = station == selection.flagStation ? -1 : station;

    // The page is built anew after each rectangle, because its texts and reverb values depend on
    // the selection. A flag station alone does not open it. The main menu returns only from this
    // page, so that another page is not closed by an empty rectangle.
    if (!SelectedWaypoints(*aiDatabase).empty()) {
        state = EditorState::selectedWaypoints;
        ShowSelectedMenu();
    } else if (state == EditorState::selectedWaypoints) {
        ReturnToMainMenu();
    }
}

void WaypointEditor::ShowSelectedMenu() {
    constexpr int32_t loudest = 16;
    constexpr float least = 0.1f, step = 0.1f;
    const float marked = MarkedFraction(*aiDatabase);
    const bool stationSelected = selection.flagStation >= 0;
    const auto addTeleportButton = [&] {
        toolBox.AddItem("", Command::markTeleportSpot, "Mark as Teleport Spot");
    };
    // Read again whenever the page is built. Values that were set but not applied are therefore
    // lost, for instance when the slowdown is toggled.
    reverb = ReadReverb(*aiDatabase);

    toolBox.Reset("Selected Waypoint Menu");
    toolBox.AddItem("", Command::unselectAll, "unselect all");
    toolBox.AddItem("", Command::findCorridors, "find corridors");
    toolBox.AddItem("", Command::toggleSlowdown,
                    marked == 1  ? "Special Slowdown (ALL marked)"
                    : marked > 0 ? "Special Slowdown (SOME marked)"
                                 : "Special Slowdown (NONE marked)");
    // The teleport button is added once in either case; a selected flag station just moves it up,
    // ahead of the reverb values.
    if (stationSelected) addTeleportButton();
    toolBox.AddIntVar("Reverb Right", reverb.right, loudest, "Reverb");
    toolBox.AddIntVar("Reverb Left", reverb.left, loudest, "Reverb");
    toolBox.AddFloatVar("Reverb Delay", reverb.delay, least, 3, step, "Reverb");
    toolBox.AddFloatVar("Reverb Decay", reverb.decay, least, 5, step, "Reverb");
    toolBox.AddFloatVar("Reverb Damping", reverb.damping, least, 2, step, "Reverb");
    toolBox.AddItem("Reverb", Command::applyReverb, "Apply Reverb");
    if (!stationSelected) addTeleportButton();
    toolBox.AddItem("", Command::capSegment, "cap end of path segment");
    toolBox.AddItem("connections", Command::joinToMain, "join to main track");
    toolBox.AddItem("connections", Command::joinAsBranch, "join as a branch");
    toolBox.AddItem("connections", Command::deleteLink, "delete a branch");
    toolBox.AddItem("manipulations", Command::blendWidths, "normalize blocks");
    toolBox.AddItem("manipulations", Command::resetLine, "reset current line");
    toolBox.AddItem("manipulations", Command::normalizeOrientations, "Normalize Oriantations");
    toolBox.AddItem("manipulations", Command::resetOrientations, "Reset Oriantations");
    toolBox.AddItem("manipulations", Command::normalizeCurve, "normalize curve");
    toolBox.AddItem(
        "manipulations", Command::toggleInterpolation,
        linearInterpolation ? "linear Interpalation enabled" : "non-linear Interpalation enabled");
    toolBox.AddItem("manipulations", Command::copyLine, "Copy Path 2 (g) onto Path 1 (w)");
    toolBox.AddItem("unsupported", Command::deleteSelected, "delete waypoints");
    toolBox.AddItem("unsupported", Command::insertBetween, "add between");
    // These names must match the groups given to AddItem above. The reverb group is not among
    // them.
    for (const char* group : {"connections", "manipulations", "unsupported"})
        toolBox.Define(FormatText("/%s close ", group));
}

void WaypointEditor::RunSelectedCommand(int32_t command) {
    AIDatabase& path = *aiDatabase;
    // Shape commands are tried first. One that gives false has no case below, so it ends without
    // any change being noted.
    if (RunShapeCommand(command)) return NoteMovedLines();
    switch (command) {
        case Command::findCorridors:
            // The corridors need the selection, so they are computed before the fall through to
            // the next case clears it.
            RecomputeSelectedCorridors(path);
            NoteMovedLines();
            [[fallthrough]];
        case Command::unselectAll:
            for (Waypoint& waypoint : path.waypoints) waypoint.Deselect();
            RefreshMarkers();
            return ReturnToMainMenu();
        case Command::deleteSelected:
            DeleteSelected(path);
            return NoteNewLinks();
        case Command::insertBetween:
            if (InsertBetween(path)) NoteNewLinks();
            return;
        case Command::joinToMain:
        case Command::joinAsBranch:
            if (!JoinSelected(path, command == Command::joinAsBranch)) return;
            // Joining the last waypoint to the first may close the lap. A branch cannot do that,
            // so it is not checked.
            if (command == Command::joinToMain && IsMainPathClosed(path))
                path.trackState |= TrackState::mainPathComplete;
            return NoteNewLinks();
        case Command::deleteLink:
            if (DeleteLink(path)) NoteNewLinks();
            return;
        case Command::capSegment:
            // A cap is a link back to the waypoint itself. As prev is then not null, StartsPath no
            // longer holds for it, and walks along prev must be limited by a count, as in the
            // overlay.
            for (Waypoint& waypoint : SelectedWaypoints(path)) waypoint.SetPrev(&waypoint);
            return NoteChange();
        case Command::markTeleportSpot:
            MarkTeleportSpot(path);
            return NoteChange();
        case Command::copyLine:
            return CopyLine(true);
        case Command::toggleInterpolation:
            linearInterpolation = !linearInterpolation;
            return ShowSelectedMenu();
        case Command::toggleSlowdown:
            // Marks the selection only if nothing in it is marked. With 2 of 5 marked the fraction
            // is 0.5, and all 5 are cleared.
            SetSpecialKind(path, MarkedFraction(path) == 0 ? Waypoint::speedLimit : Waypoint::noEvent);
            NoteChange();
            // The page is built again, since the button's text tells how many are marked.
            return ShowSelectedMenu();
        case Command::applyReverb:
            ApplyReverb(path, reverb);
            NoteChange();
            return ShowSelectedMenu();
    }
}

// True when the command has changed the road or a line.
bool WaypointEditor::RunShapeCommand(int32_t command) {
    AIDatabase& path = *aiDatabase;
    // Line commands work on the line in the first slot, the one drawn in white.
    const int32_t visible = display.visibleLines[0];
    switch (command) {
        case Command::blendWidths:
            BlendSelectedWidths(path);
            return true;
        case Command::resetLine:
            if (visible == EditorDisplay::noLine) return false;
            // Only the selected waypoints lose their offset; the rest of the line stays where it
            // is.
            for (Waypoint& waypoint : SelectedWaypoints(path)) waypoint.lines[size_t(visible)].lateral = 0;
            return true;
        case Command::normalizeCurve:
            if (visible != EditorDisplay::noLine)
                return NormalizeCurve(path, size_t(visible), linearInterpolation);
            ShowEditorMessage("you need to make a path visible so I know what to work on");
            return false;
        case Command::normalizeOrientations:
        case Command::resetOrientations:
            // Turning waypoints is refused while their orientation is hidden. These commands use
            // currentLine, the line whose orientation is drawn, and not the one in the first slot.
            if (!display.Shows(EditorDisplay::orientation)) {
                ShowEditorMessage("you need to show oriantion 1st");
                return false;
            }
            (command == Command::resetOrientations ? ResetOrientations : NormalizeOrientations)(
                path, size_t(display.currentLine));
            return true;
        default:
            return false;
    }
}

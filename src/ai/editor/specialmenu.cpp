// The page of the path editor with its rarer commands and settings.
#include <algorithm>

#include "ai/editor/editorcommands.h"
#include "ai/editor/waypointeditor.h"
#include "ai/path/restructure.h"
#include "foundation/text.h"

namespace {

using Command = EditorCommand;

// The modes of an automatic grid: it is off, follows the main path, or follows the pit lane. Its button shows
// the mode and steps to the next.
struct GridMode {
    int32_t command, nextMode;
    const char* label;
};
using GridModes = std::array<GridMode, 3>;
constexpr GridModes gridModes{{{Command::gridFollowsMain, 0, "Auto grid Gen Off"},
                               {Command::gridFollowsPit, 1, "Auto grid gen follows main"},
                               {Command::gridOff, -1, "Auto grid gen follows pit"}}};
constexpr GridModes altGridModes{{{Command::altGridFollowsMain, 0, "Auto altgrid Gen Off"},
                                  {Command::altGridFollowsPit, 1, "Auto altgrid gen follows main"},
                                  {Command::altGridOff, -1, "Auto altgrid gen follows pit"}}};

void AddGridMode(DevToolBox& toolBox, const GridModes& modes, int32_t mode) {
    const GridMode& shown = modes[size_t(std::clamp(mode, -1, 1) + 1)];
    toolBox.AddItem("", shown.command, shown.label);
}

bool StepGridMode(const GridModes& modes, int32_t command, int32_t& mode) {
    const auto pressed = std::ranges::find(modes, command, &GridMode::command);
    if (pressed != modes.end()) mode = pressed->nextMode;
    return pressed != modes.end();
}

void ResetCutCorridors(AIDatabase& path) {
    for (Waypoint& waypoint : path.waypoints) {
        waypoint.cutLeft = waypoint.cutRight = 0;
        waypoint.cutEdgeLeft = waypoint.roadLeft;
        waypoint.cutEdgeRight = waypoint.roadRight;
    }
}

// True when the command was one that changes what the path file holds.
bool ChangeTrackSetting(AIDatabase& path, int32_t command) {
    constexpr float spacingStep = 0.05f, widestSpacing = 20;  // m
    switch (command) {
        case Command::resetCutCorridors:
            ResetCutCorridors(path);
            return true;
        case Command::recalculateGroove:
            path.trackState &= ~TrackState::grooveComputed;
            return true;
        case Command::simulateFuel:
            path.FuelUse = path.fuelPerLapEstimate;
            return true;
        case Command::widenSpacing:
            path.waypointspan = std::min(path.waypointspan + spacingStep, widestSpacing);
            return true;
        case Command::narrowSpacing:
            path.waypointspan = std::max(path.waypointspan - spacingStep, 0.0f);
            return true;
        default:
            return StepGridMode(gridModes, command, path.autogengrid[0]) ||
                   StepGridMode(altGridModes, command, path.autogenaltgrid[0]);
    }
}

}  // namespace

void WaypointEditor::ShowSpecialMenu() {
    const AIDatabase& path = *aiDatabase;
    toolBox.Reset("Special Options Menu");
    toolBox.AddItem("", Command::loadMenu, "Load AIW path menu");
    if (path.trackState & TrackState::hasLocationWaypoints)
        toolBox.AddItem("", Command::resetSpecialWaypoints, "reset special waypoints");
    toolBox.AddItem("", Command::classifyTurns, "Calculate Abstract Turns");
    AddGridMode(toolBox, gridModes, path.autogengrid[0]);
    AddGridMode(toolBox, altGridModes, path.autogenaltgrid[0]);
    toolBox.AddItem("", Command::resetCutCorridors, "Reset cut corridors");
    toolBox.AddItem("", Command::recalculateGroove, "ReCalculate Groove on save");
    toolBox.AddItem("", Command::simulateFuel,
                    FormatText("Simulate Fuel Usage (%d->%d)", int(std::lround(path.FuelUse)),
                               int(std::lround(path.fuelPerLapEstimate))));
    toolBox.AddItem("", Command::deleteAllWaypoints, "delete all waypoints");
    toolBox.AddItem("", Command::forceNextLine,
                    "ForceLine: " + (forcedLine < 0 ? "none" : path.drivingLines[size_t(forcedLine)].name));
    toolBox.AddItem("", Command::widenSpacing,
                    FormatText("Increase Waypoint distance (%.2f)", path.waypointspan));
    toolBox.AddItem("", Command::narrowSpacing,
                    FormatText("Decrease Waypoint distance (%.2f)", path.waypointspan));
    toolBox.AddItem("", Command::toggleQuickKeys,
                    toolBox.hotKeys ? "turn off quick keys" : "turn on quick keys");
    toolBox.AddItem("", Command::back, backLabel);
}

bool WaypointEditor::RunSpecialCommand(int32_t command) {
    AIDatabase& path = *aiDatabase;
    switch (command) {
        case Command::resetSpecialWaypoints:
            NoteChange();
            ResetSpecialWaypoints(path);
            return true;
        case Command::deleteAllWaypoints:
            Ask("delete main path and pit lanes?", Command::deleteWhenSure, Command::specialMenu);
            return true;
        case Command::deleteWhenSure:
            DeleteAllWaypoints();
            return true;
        case Command::classifyTurns:
            path.ClassifyTurns();
            break;
        case Command::forceNextLine:
            if (++forcedLine >= std::ssize(path.drivingLines)) forcedLine = -1;
            break;
        case Command::toggleQuickKeys:
            toolBox.hotKeys = !toolBox.hotKeys;
            break;
        case Command::specialMenu:
            break;
        default:
            if (!ChangeTrackSetting(path, command)) return false;
            NoteChange();
    }
    ShowSpecialMenu();
    return true;
}

void WaypointEditor::DeleteAllWaypoints() {
    aiDatabase->ReleaseWaypoints();
    aiDatabase->trackState = 0;
    recording = {};
    markers.DestroyMarkers();
    timing = {};
    NoteNewLinks();
}

// The page of the path editor that switches what it shows.
#include <algorithm>

#include "ai/editor/editorcommands.h"
#include "ai/editor/waypointeditor.h"

namespace {

using Command = EditorCommand;
using Display = EditorDisplay;

struct Switch {
    int32_t command;
    uint32_t flag;
    const char *hide, *show;
};

constexpr Switch switches[] = {
    {51, Display::mainWaypoints, "hide main waypoints", "show main waypoints"},
    {52, Display::pitWaypoints, "hide pit waypoints", "show pit waypoints"},
    {53, Display::specialWaypoints, "hide special waypoints", "show special waypoints"},
    {54, Display::connections, "hide wp connections", "show wp connections"},
    {55, Display::flagStations, "hide flag stations", "show flag stations"},
    {57, Display::corridors, "hide corridors", "show corridors"},
    {56, Display::cutTrack, "hide cut track ", "show cut track"},
    {58, Display::alphaValues, "hide alpha values", "show alpha values"},
    {59, Display::orientation, "hide oriantation", "show oriantation"},
    {60, Display::collisionCorridors, "hide collision corridors", "show collision corridors"},
    {64, Display::garageSpots, "hide garage spots", "show garage spots"},
    {63, Display::pitSpots, "hide pit spots", "show pit spots"},
    {61, Display::gridPositions, "hide grid positions", "show grid positions"},
    {62, Display::altGridPositions, "hide alt grid positions", "show alt grid positions"},
    {65, Display::waypointIndex, "hide waypoint index", "show waypoint index"},
};

}  // namespace

void WaypointEditor::ShowShowHideMenu() {
    toolBox.Reset("Show Hide Menu");
    for (const Switch& item : switches)
        toolBox.AddItem("", item.command, display.Shows(item.flag) ? item.hide : item.show);
    toolBox.AddItem("", Command::toggleDriverStats, "toggle driver stats");
    toolBox.AddItem("", Command::back, backLabel);
}

bool WaypointEditor::RunShowHideCommand(int32_t command) {
    constexpr int statisticsModes = 3;
    if (command == Command::toggleDriverStats) {
        display.driverStatistics = (display.driverStatistics + 1) % statisticsModes;
        return true;
    }
    if (const Switch* pressed = std::ranges::find(switches, command, &Switch::command);
        pressed != std::end(switches)) {
        display.flags ^= pressed->flag;
        RefreshMarkers();
        if (pressed->flag & Display::allWaypoints)
            markers.ShowRecording(display.Shows(pressed->flag) ? recording : std::vector<Vec3>());
    } else if (command != Command::showHideMenu) {
        return false;
    }
    ShowShowHideMenu();
    return true;
}

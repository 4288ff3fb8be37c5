// What the path editor draws over the scene: links, lines and corridors, and the labels of waypoints and
// places.
#include <algorithm>
#include <cfloat>

#include "ai/driver/aidriver.h"
#include "ai/editor/speedtext.h"
#include "ai/editor/waypointeditor.h"
#include "ai/path/aidatabase.h"
#include "ai/path/corridordraw.h"
#include "ai/path/ground.h"
#include "camera/cameramanager.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/framelock.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "hud/editormessages.h"
#include "hud/onscreen.h"
#include "racecontrol/steward.h"
#include "render/renderdevice.h"
#include "scene/instance.h"
#include "scene/view.h"

namespace {

using Display = EditorDisplay;

constexpr uint32_t black = 0, green = 0x00FF00;
constexpr uint32_t ownTextColor = 0, opaqueRed = 0xFFFF0000, lockedRed = 0xCDFF0000;

// Lines are gathered in a batch, while labels, boxes and corridors are drawn at once. The
// destructor draws nothing, so lines added after the last FlushLines would be lost.
class Overlay {
  public:
    Overlay(View& activeView, const Display& shown) : view(activeView), display(shown) {}

    void DrawConnections() {
        constexpr uint32_t mainColor = 0xFF00FF, pitColor = 0x00FFEF, forkColor = 0xFF2020;
        uint32_t color = green;  // a spur keeps the colour of the waypoint before it
        for (const Waypoint& w : path.waypoints) {
            if (!display.Shows(w)) continue;
            // The order of the array matters here: a branch number from gridStart on keeps the
            // colour that the last shown waypoint left. After a main path waypoint a spur is drawn
            // in mainColor; with no shown waypoint before it, it is green.
            if (w.branchId < path.gridStart)
                color = w.branchId == Waypoint::mainPath       ? mainColor
                        : w.branchId == Waypoint::firstPitLane ? pitColor
                                                               : green;
            // The white end lies at the waypoint that is led to, so the direction of a link can be
            // seen.
            if (w.next) AddLine(w.position, w.next->position, color, white);
            if (w.branch) AddLine(w.position, w.branch->position, forkColor, white);
        }
    }

    void DrawFlagStations(int32_t selected) {
        const std::vector<TrackWorker>& workers = steward->workers.workers;
        const std::vector<const Waypoint*> beside = FindBeside(workers);
        // Workers without a figure are counted too, as in SelectInRectangle; otherwise the numbers
        // would not match the selection. A selection of -1 matches none.
        for (int32_t i = 0; i < std::ssize(workers); ++i) {
            const TrackWorker& worker = workers[size_t(i)];
            if (!worker.figure) continue;
            Vec3 position = worker.figure->GetPosition();
            Label(position, std::to_string(i), i == selected ? opaqueRed : ownTextColor);
            const Waypoint* const nearest = beside[size_t(i)];
            if (!nearest) continue;
            // The line starts no lower than the waypoint: with the worker at y = 2 and the
            // waypoint at y = 5 it starts at 5. The label above still uses the figure's own
            // height.
            position.y = std::max(position.y, nearest->position.y);
            AddLine(position, nearest->position, i == selected ? red : black, white);
        }
    }

    void DrawVisibleLines() {
        constexpr uint32_t colors[] = {white, green, red};
        for (size_t slot = 0; slot < std::size(colors); ++slot) {
            if (display.visibleLines[slot] == Display::noLine) continue;
            const auto line = size_t(display.visibleLines[slot]);
            for (const Waypoint& w : path.waypoints)
                if (display.Shows(w) && w.next)
                    AddLine(w.lines[line].point, w.next->lines[line].point, colors[slot], colors[slot]);
        }
    }

    void DrawAlphaPoints() {
        constexpr float height = 0.15f;  // m of a stroke that stands for a point
        for (const Waypoint& w : path.waypoints)
            if (display.Shows(w)) AddLine(w.position, w.position + straightUp * height, blue, blue);
    }

    void FlushLines() {
        if (lineCount == 0) return;
        // The exchange passes the count on and empties the batch in one go: of 30 lines the device
        // gets 30, and the next AddLine writes to slot 0 again.
        renderDevice->DrawWorldLines(&view, renderDevice->GetActiveColorTarget(),
                                     {lines.data(), std::exchange(lineCount, 0)}, ownLineColors);
    }

    void DrawOrientationsAndCorridors() const {
        const bool cuts = display.Shows(Display::cutTrack) && path.trackState & TrackState::corridorsFound;
        for (const Waypoint& w : path.InUse()) {
            if ((w.position - view.eyePoint).LengthSquared() > corridorSight * corridorSight) continue;
            if (display.Shows(Display::orientation) && display.Shows(w))
                DrawLineOrientation(display.currentLine, w);
            // Unlike the orientation, corridors are drawn even for a waypoint that the display
            // does not show.
            if (display.Shows(Display::corridors)) DrawWaypointCorridor(w, CorridorKind::road);
            if (display.Shows(Display::collisionCorridors)) DrawWaypointCorridor(w, CorridorKind::collision);
            if (cuts) DrawWaypointCorridor(w, CorridorKind::cutTrack);
        }
    }

    void DrawSpeedTexts(const Waypoint& hint, const Vehicle& car) const {
        constexpr int behind = 20, labelled = 80;
        const Waypoint* at = &hint;
        // Goes back at most 20 waypoints without leaving the hint's branch, then labels forward
        // from there. With 20 behind, the 80 steps cover those, the hint and 59 ahead; with 5
        // behind, 74 ahead. The counts also end the walk on a closed lap. Hidden waypoints use up
        // steps as well.
        for (int i = 0; i < behind && at->prev && at->prev->branchId == hint.branchId; ++i) at = at->prev;
        for (int i = 0; i < labelled && at; ++i, at = at->IsChainEnd() ? nullptr : at->next) {
            if (!display.Shows(*at)) continue;
            // The text depends on the car, which the physics thread changes, so it is made between
            // two steps. The drawing is kept outside.
            const SpeedText label = ReadBetweenSteps([&] { return DescribeWaypoint(*at, display, car); });
            Label(at->position, label.text, label.setByHand ? lockedRed : ownTextColor);
        }
    }

    void DrawIndices(const Waypoint& hint) const {
        constexpr int eachWay = 20;
        // The walk backwards begins at hint.prev, or the hint would be labelled twice. So there
        // are up to 20 labels from the hint onwards and 20 before it.
        for (auto [at, link] : {std::pair{&hint, &Waypoint::next}, {hint.prev, &Waypoint::prev}})
            for (int i = 0; i < eachWay && at; ++i, at = at->*link)
                Label(at->position, std::to_string(at->index));
    }

    void DrawPlaces() const {
        constexpr int32_t gridPlaces = TrackLocations::minGridPlaces;
        // A position of all zeros stands for a place that is not set. These labels count from 0,
        // those of DrawBoxes from 1.
        for (int32_t i = 0; display.Shows(Display::altGridPositions) && i < gridPlaces; ++i)
            if (const Vec3& place = path.altGrid[size_t(i)].position; place != Vec3())
                Label(place, std::to_string(i));
        if (display.Shows(Display::gridPositions)) DrawBoxes(std::span(path.grid).first(gridPlaces), false);
        if (display.Shows(Display::pitSpots)) DrawBoxes(path.pits, true);
        // With 30 pitspots, garage 65 is labelled "6 / 3": 65 % 30 + 1 and 65 / 30 + 1. pitspots
        // must not be 0 once a garage has a position.
        for (int32_t i = 0; display.Shows(Display::garageSpots) && i < std::ssize(path.garages); ++i)
            if (const Vec3& place = path.garages[size_t(i)].position; place != Vec3())
                Label(place, FormatText("%d / %d", i % path.pitspots + 1, i / path.pitspots + 1));
    }

  private:
    void AddLine(const Vec3& from, const Vec3& to, uint32_t fromColor, uint32_t toColor) {
        constexpr Vec3 lift = straightUp * 0.1f;  // out of the road's surface
        lines[lineCount++] = {from + lift, to + lift, fromColor, toColor};
        // A full batch is drawn at once, so that the next call finds a free slot.
        if (lineCount == lines.size()) FlushLines();
    }

    void Label(const Vec3& point, std::string_view text, uint32_t color = ownTextColor) const {
        constexpr float plainSizeFrom = 15;  // m; labels that are nearer grow
        const std::optional<ProjectedPoint> at = WaypointEditor::ProjectToScreen(view, point);
        if (!at || std::fabs(at->x - float(view.centerX)) > float(view.width) / 2 ||
            std::fabs(at->y - float(view.centerY)) > float(view.height) / 2)
            return;
        // The scale is 15 / distance but at least 1: a label 5 m away is drawn at 3, one 30 m away
        // at 1.
        DrawDebugText(text, int(at->x), int(at->y), std::max(plainSizeFrom / at->distance, 1.0f), color);
    }

    void DrawBoxes(std::span<const LocationEntry> places, bool pits) const {
        for (int32_t i = 0; i < std::ssize(places); ++i) {
            if (places[size_t(i)].position == Vec3()) continue;
            // The outline is found by index alone, so the span must begin at the first entry of
            // its array.
            DrawBoxOutline(i, pits);
            Label(places[size_t(i)].position, std::to_string(i + 1));
        }
    }

    // For each track worker the waypoint that is nearest along the lap. One pass finds them all, since the
    // path is long.
    std::vector<const Waypoint*> FindBeside(const std::vector<TrackWorker>& workers) const {
        std::vector<const Waypoint*> nearest(workers.size());
        std::vector<float> gaps(workers.size(), FLT_MAX);
        // Of two waypoints with the same gap the earlier one stays. With no waypoint in use the
        // entries remain null, which DrawFlagStations checks.
        for (const Waypoint& w : path.InUse())
            for (size_t i = 0; i < workers.size(); ++i)
                if (const float gap = std::fabs(w.lapDistance - workers[i].lapDistance); gap < gaps[i])
                    gaps[i] = gap, nearest[i] = &w;
        return nearest;
    }

    AIDatabase& path = *aiDatabase;
    View& view;
    const Display& display;
    std::array<ScreenLine, 512> lines;
    size_t lineCount = 0;
};

}  // namespace

std::optional<ProjectedPoint> WaypointEditor::ProjectToScreen(const View& view, const Vec3& point) {
    ScreenPoint at;
    // The leading colons pick the global function; without them the member's own name would be
    // found.
    if (!::ProjectToScreen(point, view, FLT_MAX, 0, at)) return std::nullopt;
    return ProjectedPoint{at.x, at.y, at.distance};
}

void WaypointEditor::DrawOverlay() {
    Expect(!physicsThread->IsCurrentThread());
    View* const view = active ? cameraManager->GetActiveView() : nullptr;
    if (!view) return;
    const VehicleSlot* const viewed = dynMan->GetViewedSlot();
    const Waypoint* hint = nullptr;
    // The driver is read under the lock, which ends with this block. The hint stays null without a
    // viewed car, so the later uses of *viewed need no check of their own.
    if (viewed) {
        const StepLock lock;
        if (display.driverStatistics != 0) viewed->aiDriver->DrawDebugText(display.driverStatistics);
        hint = viewed->aiDriver->route.Behind();
    }

    Overlay overlay(*view, display);
    if (display.Shows(Display::connections)) overlay.DrawConnections();
    if (display.Shows(Display::flagStations)) overlay.DrawFlagStations(selection.flagStation);
    overlay.DrawVisibleLines();
    if (display.Shows(Display::alphaValues)) overlay.DrawAlphaPoints();
    // The calls above fill the batch. It has to be emptied here, as no later step does it, and the
    // drag rectangle is drawn after the lines.
    overlay.FlushLines();
    selection.drag.Draw();
    overlay.DrawOrientationsAndCorridors();
    if (hint && display.Shows(Display::speedText)) overlay.DrawSpeedTexts(*hint, *viewed->vehicle);
    if (hint && display.Shows(Display::waypointIndex)) overlay.DrawIndices(*hint);
    overlay.DrawPlaces();
}

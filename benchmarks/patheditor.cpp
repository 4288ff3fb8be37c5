// What the path editor's overlay costs the processor on a long track with everything shown. The graphics
// driver does nothing here.
#include "ai/editor/waypointeditor.h"
#include "ai/path/restructure.h"
#include "support/figure.h"
#include "support/idledriver.h"
#include "support/race.h"

namespace {

// Adds a piece of path that leads away from the track, until the path has `count` waypoints.
void LengthenPath(size_t count) {
    constexpr float spacing = 5;  // m
    std::vector<Vec3> points{aiDatabase->waypoints.front().position};
    const auto inUse = size_t(std::ranges::distance(aiDatabase->InUse()));
    while (inUse + points.size() < count) points.push_back(points.back() + Vec3(spacing, 0, 0));
    AppendChain(*aiDatabase, points, Waypoint::mainPath, false);
    VoidWaypointPointers(*aiDatabase);
    RecomputeDerivedValues(*aiDatabase);
}

}  // namespace

int main() {
    Session session(1, {}, Session::inSmallWindow);
    session.SetUpRace(1, 10);
    LoadOrThrow(session);
    LengthenPath(5000);
    EnterWaypointEditor();
    waypointEditor->display.flags = ~0u;
    waypointEditor->display.visibleLines = {0, 1, 2};
    session.Run(0.1);
    MakeDriverIdle();
    return RunFigures({{.room = "ai",
                        .name = "the path editor's overlay of 5,000 waypoints, a frame",
                        .unit = "ms",
                        .aim = 2,
                        .run = [](benchmark::State& state) {
                            for (auto _ : state) waypointEditor->DrawOverlay();
                        }}});
}

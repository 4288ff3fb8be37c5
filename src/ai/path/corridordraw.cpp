#include "ai/path/corridordraw.h"

#include "ai/path/ground.h"
#include "ai/path/waypoint.h"
#include "camera/cameramanager.h"
#include "render/renderdevice.h"
#include "scene/view.h"

namespace {

constexpr uint32_t yellow = 0xFFFF00, red = 0xFF0000, blue = 0x0000FF, white = 0xFFFFFF;

// None when it is too far away.
View* FindViewOn(const Waypoint& waypoint) {
    constexpr float farthest = 150;  // m
    View* const view = cameraManager->GetActiveView();
    return view && (waypoint.position - view->eyePoint).Length() < farthest ? view : nullptr;
}

void DrawLine(View& view, const Vec3& from, const Vec3& to, uint32_t fromColor, uint32_t toColor) {
    constexpr Vec3 lift = straightUp * 0.1f;
    const ScreenLine line{from + lift, to + lift, fromColor, toColor};
    renderDevice->DrawWorldLines(&view, renderDevice->GetActiveColorTarget(), {&line, 1}, ownLineColors);
}

}  // namespace

void DrawWaypointCorridor(const Waypoint& waypoint, CorridorKind kind) {
    View* const view = FindViewOn(waypoint);
    if (!view) return;
    const auto across = [&](float from, float to, uint32_t fromColor, uint32_t toColor) {
        DrawLine(*view, waypoint.position + waypoint.perpendicular * from,
                 waypoint.position + waypoint.perpendicular * to, fromColor, toColor);
    };
    switch (kind) {
        case CorridorKind::cutTrack:
            across(-waypoint.roadLeft - waypoint.cutLeft, waypoint.roadRight + waypoint.cutRight, yellow,
                   yellow);
            break;
        case CorridorKind::road:
            across(-waypoint.roadLeft, waypoint.roadRight, red, red);
            across(-waypoint.roadLeft, -waypoint.wallLeft, blue, white);
            across(waypoint.roadRight, waypoint.wallRight, blue, white);
            break;
        case CorridorKind::collision:
            across(-waypoint.wallLeft, waypoint.wallRight, blue, blue);
            break;
    }
}

void DrawLineOrientation(int line, const Waypoint& waypoint) {
    constexpr float length = 4;
    View* const view = FindViewOn(waypoint);
    if (!view || waypoint.branchId != Waypoint::mainPath || size_t(line) >= waypoint.lines.size()) return;
    const WaypointLine& entry = waypoint.lines[size_t(line)];
    const OrientationAxes axes =
        entry.orientation == Vec3()
            ? OrientationAxes{entry.direction, waypoint.normal, waypoint.perpendicular}
            : AxesFromOrientation(entry.orientation);
    const Vec3 front = entry.point, rear = front - axes.forward * length;
    const Vec3 corners[] = {front - axes.side, front + axes.side, rear + axes.side, rear - axes.side};
    for (int i = 0; i < 4; ++i) DrawLine(*view, corners[i], corners[(i + 1) % 4], white, white);
}

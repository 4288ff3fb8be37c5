#include "ai/path/corridordraw.h"

#include "ai/path/ground.h"
#include "ai/path/waypoint.h"
#include "camera/cameramanager.h"
#include "render/renderdevice.h"
#include "scene/view.h"

namespace {

constexpr uint32_t yellow = 0xFFFF00;

// The view in which the waypoint is drawn; none when it is too far from the camera.
View* FindViewOn(const Waypoint& waypoint) {
    View* const view = cameraManager->GetActiveView();
    return view && (waypoint.position - view->eyePoint).Length() < corridorSight ? view : nullptr;
}

ScreenLine Raised(const Vec3& from, const Vec3& to, uint32_t fromColor, uint32_t toColor) {
    constexpr Vec3 lift = straightUp * 0.1f;
    return {from + lift, to + lift, fromColor, toColor};
}

void Draw(View& view, std::initializer_list<ScreenLine> lines) {
    renderDevice->DrawWorldLines(&view, renderDevice->GetActiveColorTarget(), lines, ownLineColors);
}

}  // namespace

void DrawWaypointCorridor(const Waypoint& w, CorridorKind kind) {
    View* const view = FindViewOn(w);
    if (!view) return;
    const auto across = [&](float from, float to, uint32_t fromColor, uint32_t toColor) {
        return Raised(w.position + w.perpendicular * from, w.position + w.perpendicular * to, fromColor,
                      toColor);
    };
    switch (kind) {
        case CorridorKind::cutTrack:
            return Draw(*view, {across(-w.roadLeft - w.cutLeft, w.roadRight + w.cutRight, yellow, yellow)});
        case CorridorKind::road:
            return Draw(*view, {across(-w.roadLeft, w.roadRight, red, red),
                                across(-w.roadLeft, -w.wallLeft, blue, white),
                                across(w.roadRight, w.wallRight, blue, white)});
        case CorridorKind::collision:
            return Draw(*view, {across(-w.wallLeft, w.wallRight, blue, blue)});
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
    const auto edge = [&](int i) { return Raised(corners[i], corners[(i + 1) % 4], white, white); };
    Draw(*view, {edge(0), edge(1), edge(2), edge(3)});
}

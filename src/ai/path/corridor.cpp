// Measures on the track how a waypoint lies, and how much road and free ground there is beside it.
#include "ai/editor/waypointeditor.h"
#include "ai/path/aidatabase.h"
#include "ai/path/ground.h"
#include "foundation/text.h"
#include "racecontrol/steward.h"
#include "render/font.h"
#include "render/renderdevice.h"
#include "world/specialfx.h"
#include "world/terrainmaterial.h"

namespace {

constexpr float probeRange = 0.1f;  // m

bool IsRoad(const GroundHit& ground) {
    if (!ground) return false;
    const TerrainMaterial* const terrain = GetTerrain(*ground.triangle);
    return !terrain || terrain->legal;
}

Vec3 UnitOrUp(const Vec3& v) { return v.LengthSquared() > 0 ? v.Normalized() : straightUp; }

// The nearest obstacle beside a stretch of 8 m, so that a post between two waypoints is not missed.
float MeasureWall(const Vec3& ground, const Vec3& forward, const Vec3& outward) {
    constexpr int stations = 19;
    constexpr float halfStretch = 4, lift = 0.325f;  // m
    float nearest = farthestWall;
    for (int i = 0; i < stations; ++i) {
        const float along = halfStretch * (2 * float(i) / (stations - 1) - 1);
        for (const float height : {0.15f, 0.32f, 0.5f})
            nearest =
                MeasureFreeDistance(ground + straightUp * lift + forward * along, outward, height, nearest);
    }
    return nearest;
}

// Probes outwards in long steps until the road is left, then back in short ones.
float MeasureRoad(const Vec3& ground, const Vec3& outward, float wall) {
    constexpr float shortStep = 0.025f, lift = 0.25f;  // m
    constexpr int longStep = 20;                       // as a number of short steps
    int steps = 0;
    float height = ground.y + lift;
    const auto probe = [&] {
        const Vec3 point = ground + outward * (float(steps) * shortStep);
        return ProbeGround({point.x, height, point.z}, probeRange);
    };
    do {
        steps += longStep;
        const GroundHit hit = probe();
        if (!IsRoad(hit)) break;
        height = float(hit.height) + lift;
    } while (float(steps - longStep) * shortStep < wall);
    do --steps;
    while (steps > 0 && !IsRoad(probe()));
    return std::min(float(steps) * shortStep, wall);
}

// Shows how far the measuring has come: a box that grows lighter, with the count in it.
class ProgressDisplay {
  public:
    ProgressDisplay() = default;
    ProgressDisplay(const ProgressDisplay&) = delete;
    ~ProgressDisplay() {
        if (font) ReleaseFont(font);
    }

    void Show(int32_t done, int32_t count) {
        constexpr int x = 400, y = 10, width = 200, height = 50;
        constexpr int fontHeight = 12, fontWeight = 800;
        constexpr uint32_t black = 0xFF000000, red = 0xFFFF0000;
        Texture* const target = renderDevice ? renderDevice->GetActiveColorTarget() : nullptr;
        if (!target) return;
        if (!font)
            font = LoadFont("ARIAL.TTF", "ARIAL", fontHeight, fontWeight, red, black, Font::deviceDrawn);
        const auto grey = uint32_t(255 * done / count);
        renderDevice->BeginScene();
        renderDevice->FillRect(*target, x, y, width, height, black | grey * 0x010101);
        if (font) font->DrawText(FormatText("%d / %d waypoints", done, count), x, y, target);
        renderDevice->EndScene();
        renderDevice->Present(false);
    }

  private:
    Font* font = nullptr;
};

}  // namespace

void Waypoint::ComputeFrameAndWidths(bool frameOnly) {
    Vec3 ground = position, up = straightUp;
    if (const GroundHit hit = ProbeGround(position, probeRange)) {
        ground.y = float(hit.height);
        up = Vec3(hit.normal);
        if (!IsRoad(hit)) Select();
    }
    if (!next) return;
    const Vec3 way = next->position - (prev ? prev->position : position);
    if (way.LengthSquared() == 0) return;
    perpendicular = UnitOrUp(Cross(up, way));
    normal = UnitOrUp(up);
    if (frameOnly) return;

    const Vec3 forward = UnitOrUp(Cross(perpendicular, up));
    wallRight = MeasureWall(ground, forward, perpendicular);
    wallLeft = MeasureWall(ground, forward, -perpendicular);
    roadRight = MeasureRoad(ground, perpendicular, wallRight);
    roadLeft = MeasureRoad(ground, -perpendicular, wallLeft);
    cutEdgeLeft = roadLeft + cutLeft;
    cutEdgeRight = roadRight + cutRight;
}

void WaypointEditor::FindAllCorridors(AIDatabase& path, bool frameOnly) {
    constexpr int32_t shownEvery = 4;
    if (path.waypoints.empty()) return;
    steward->pitBoxes.ShowAllPitBoxObjects();
    ProgressDisplay progress;
    for (Waypoint& waypoint : path.InUse()) {
        waypoint.ComputeFrameAndWidths(frameOnly);
        if (waypoint.index % shownEvery == 0) progress.Show(waypoint.index, path.WaypointCount());
    }
    steward->pitBoxes.UpdatePitBoxObjects();
    path.trackState |= TrackState::corridorsFound;
    path.pathState = PathState::changed;
}

#include "world/terraindebug.h"

#include "camera/cameramanager.h"
#include "collision/objects/collisionobject.h"
#include "collision/objects/searchgrid.h"
#include "collision/trackheight.h"
#include "foundation/text.h"
#include "game/framelock.h"
#include "hud/onscreen.h"
#include "render/engine.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehiclecollision.h"
#include "world/road/gripline.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/weather/weather.h"

namespace {

std::optional<float> FindBumpyHeight(const Vec3& point) {
    const GroundHit hit = QueryTrackGroundHeight(Vec3d(point), 0.5);
    if (!hit) return std::nullopt;
    const size_t surface = hit.triangle->surface;
    const auto& materials = specialFX->materials;
    return float(hit.height +
                 (surface < materials.size() ? SampleSurfaceNoise(point.x, point.z, materials[surface]) : 0));
}

// A net that floats over the ground, brighter by a step for every millimetre that it lies above its mean.
void DrawHeightGrid(const Vec3& centre) {
    constexpr int side = 75;
    constexpr float spacing = 0.1f, lift = 0.1f;  // m
    std::vector<Vec3> points;
    double sum = 0;
    int found = 0;
    for (int i = 0; i < side; ++i)
        for (int k = 0; k < side; ++k) {
            Vec3& point =
                points.emplace_back(centre + Vec3(float(i - side / 2), 0, float(k - side / 2)) * spacing);
            const std::optional<float> height = FindBumpyHeight(point);
            if (!height) continue;
            point.y = *height + lift;
            sum += *height, ++found;
        }
    const float level = (found > 0 ? float(sum / found) : 0) + lift;
    const auto color = [&](const Vec3& point) {
        const uint32_t red = uint32_t(std::clamp(RoundFloatToInt((point.y - level) * 1000 + 128), 0, 255));
        return red << 16 | red / 2;
    };
    const auto join = [&](size_t a, size_t b) {
        colorBatch.push_back({points[a], points[b], color(points[a]), color(points[b])});
    };
    for (size_t n = 0; n < points.size(); ++n) {
        if ((n + 1) % side != 0) join(n, n + 1);
        if (n + side < points.size()) join(n, n + side);
    }
    FlushColorBatch(*cameraManager->GetActiveView());
}

// The shapes of the vehicles and of what has been hit, as the last collision pass had them.
void DrawActiveObjects(const FloatBox& box) {
    constexpr uint32_t vehicleColor = 0x007FFF, looseColor = 0xFFFF00;
    for (const CollisionObject* entry : collisionObjects.active) {
        if (entry->loose) {
            entry->loose->mesh.DrawInBox(looseColor, box);
            continue;
        }
        for (CollisionPart& part : entry->vehicle->collision->parts)
            if (part.way.GetBounds().Overlaps(box)) part.PlaceMesh().DrawInBox(vehicleColor, box);
    }
}

void DrawCollisionTriangles(const Vec3& centre) {
    constexpr Vec3 reach{10, 10, 10};  // m
    constexpr uint32_t trackColor = 0xFF0000, timingLineColor = 0x9F3FFF;
    FloatBox box;
    box.Add(Vec3d(centre - reach)), box.Add(Vec3d(centre + reach));
    TrackCollisionMesh.DrawInBox(trackColor, box);
    TimingLineMesh.DrawInBox(timingLineColor, box);
    const StepLock lock;
    DrawActiveObjects(box);
    searchGrid->DrawRestingInBox(box);
    weather->gripline->DrawFootprints();
}

}  // namespace

void DrawTerrainDebug(TerrainDebugView view, const Vehicle& vehicle) {
    if (!cameraManager->GetActiveView()) return;
    const Vec3 at = vehicle.graphics->referencePosition;
    view == TerrainDebugView::heightGrid ? DrawHeightGrid(at) : DrawCollisionTriangles(at);
    RemoveMessageCenterMessage("VehPos", true);
    const float distance = ReadBetweenSteps([&] { return vehicle.GetTrackDistance(); });
    AddMessageCenterMessage(FormatText("VehPos=(%.2f,%.2f,%.2f) LapDist=%.1f", at.x, at.y, at.z, distance),
                            3);
}

#include "vehicle/groundpoint.h"

#include "collision/trackheight.h"
#include "world/specialfx.h"
#include "world/weather/weather.h"
#include "world/weather/weathersample.h"

std::optional<GroundPoint> FindGround(const Vec3d& point, double range) {
    const GroundHit hit = QueryTrackGroundHeight(point, range);
    if (!hit) return {};
    GroundPoint ground{hit.height, hit.normal, nullptr, hit.triangle};
    const auto& materials = specialFX->materials;
    if (hit.triangle->surface < materials.size()) {
        ground.surface = &materials[hit.triangle->surface];
        ground.height += SampleSurfaceNoise(point.x, point.z, *ground.surface);
    }
    return ground;
}

RoadState FindRoadState(const CollisionTriangle& triangle) {
    if (weather && triangle.flags & CollisionTriangleAttributes::wetRoad) {
        std::array<int, 3> sums{};  // over the triangle's corners
        bool complete = true;
        for (const uint32_t vertex : triangle.vertices) {
            const uint32_t cell = TrackCollisionMesh.vertices[vertex].surfaceCell;
            complete = complete && cell < weather->roadCells.size();
            for (size_t k = 0; complete && k < sums.size(); ++k) sums[k] += weather->roadCells[cell][k];
        }
        constexpr double most = 3 * 255;
        if (complete) return {sums[0] / most, sums[1] / most, sums[2] / most};
    }
    return {0, 0, GetPhysicsWeather().GetWetness()};
}

// The road under the tread of a rigid-ring tyre: its kind of ground, rubber and water.
#include "tyre/rigidring/tread.h"

#include <numbers>

#include "collision/mesh/collisionmesh.h"
#include "world/specialfx.h"
#include "world/weather/weather.h"

// Evenly spaced angles over one turn, starting at 0; the last one stops a step short of the full
// circle. The order is sine, then cosine, as `MakeTread` unpacks it.
const std::array<RingAngle, ringAngles> ringAngleTable = [] {
    std::array<RingAngle, ringAngles> table;
    for (size_t a = 0; a < ringAngles; ++a) {
        const double angle = 2 * std::numbers::pi * double(a) / ringAngles;
        table[a] = {std::sin(angle), std::cos(angle)};
    }
    return table;
}();

const TerrainMaterial& RoadPatch::FindTerrain(uint32_t surface) {
    // An index beyond the list, or no list at all, gives the plain ground below with a dry grip of
    // 1.
    if (specialFX && surface < specialFX->materials.size()) return specialFX->materials[surface];
    static const TerrainMaterial plain = [] {
        TerrainMaterial terrain;
        terrain.dryGrip = 1;
        return terrain;
    }();
    return plain;
}

void RoadPatch::Set(const CollisionMesh* mesh, const CollisionTriangle* triangle) {
    // An element that stays on its triangle keeps its patch, which saves working out the weights
    // again.
    if (triangle == source) return;
    *this = {};
    source = triangle;
    if (!triangle) return;
    surface = triangle->surface;
    // Other triangles keep `hasCells` false, so `GetCondition` takes the weather's wetness for
    // them. The mesh is read only past this point.
    if (!(triangle->flags & CollisionTriangleAttributes::wetRoad)) return;

    const Vec3d origin = mesh->GetCorner(*triangle, 0);
    const Vec3d second = mesh->GetCorner(*triangle, 1) - origin,
                third = mesh->GetCorner(*triangle, 2) - origin;
    // Inverts the two edges as seen from above, to turn x and z into corner weights. `area` is
    // twice the triangle's, with a sign. For an upright triangle the scale is 0, and the first
    // corner then has all the weight.
    const double area = second.x * third.z - second.z * third.x, scale = area != 0 ? 1 / area : 0;
    originX = origin.x, originZ = origin.z;
    secondByX = third.z * scale, secondByZ = -third.x * scale;
    thirdByX = -second.z * scale, thirdByZ = second.x * scale;
    for (size_t k = 0; k < cells.size(); ++k) cells[k] = mesh->vertices[triangle->vertices[k]].surfaceCell;
    hasCells = true;
}

RoadCondition RoadPatch::GetCondition(const Vec3d& point) const {
    const auto makeCondition = [](double groove, double marbles, double water) {
        // Water of 0.7 gives 1 for the soaked part and 0.4 for the standing part; 0.3 gives 0.6
        // and 0.
        const double soaked = std::min(water, 0.5);  // the rest of the water stands on the road
        return RoadCondition{groove, marbles, 2 * soaked, 2 * (water - soaked)};
    };
    // Ground that keeps no water of its own is as wet as the weather.
    if (!hasCells || !weather || std::ranges::max(cells) >= weather->roadCells.size())
        return makeCondition(0, 0, GetPhysicsWeather().GetWetness());
    const double x = point.x - originX, z = point.z - originZ;
    // The clamps keep all three weights from going below 0 and their sum at 1, also for a point
    // beyond the edge: 0.8 and 0.5 become 0.8 and 0.2, which leaves the first corner 0.
    const double second = std::clamp(secondByX * x + secondByZ * z, 0.0, 1.0);
    const double third = std::clamp(thirdByX * x + thirdByZ * z, 0.0, 1 - second);
    const auto &a = weather->roadCells[cells[0]], &b = weather->roadCells[cells[1]],
               &c = weather->roadCells[cells[2]];
    const auto channel = [&](size_t i) {
        return ((1 - second - third) * a[i] + second * b[i] + third * c[i]) * (1.0 / 255);
    };
    RoadCondition road = makeCondition(channel(0), channel(1), channel(2));
    // The fourth channel spans 265.15 K at 0 to 350.15 K at 255.
    road.temperature = 265.15 + 85 * channel(3);
    return road;
}

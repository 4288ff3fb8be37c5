#include "world/road/roadwiper.h"

#include "world/road/roadvalues.h"

namespace {

constexpr float halfPath = 1, marbleReach = 4;  // m from a vehicle's middle
constexpr float heightReach = 4;                // m
// The share by which the value at a triangle's corner changes, for each radian of that corner, when the whole
// triangle is covered.
constexpr float wipingRate = 1e6f / (1 << 24);
constexpr float marbleClearing = 1.3f, waterClearing = 2.5f;

bool IsRoad(const CollisionTriangle& triangle) {
    return triangle.flags & CollisionTriangleAttributes::wetRoad;
}

PlanePoint FromAbove(const Vec3& point) { return {point.x, point.z}; }
PlaneTriangle FromAbove(const Vec3& a, const Vec3& b, const Vec3& c) {
    return {FromAbove(a), FromAbove(b), FromAbove(c)};
}

std::array<float, 3> MeasureAngles(const CollisionMesh& ground, const CollisionTriangle& triangle) {
    std::array<Vec3d, 3> edges;
    for (int k = 0; k < 3; ++k)
        edges[size_t(k)] =
            (ground.GetCorner(triangle, (k + 1) % 3) - ground.GetCorner(triangle, k)).Normalized();
    std::array<float, 3> angles;
    for (size_t k = 0; k < 3; ++k)
        angles[k] = float(std::acos(std::clamp(-Dot(edges[k], edges[(k + 2) % 3]), -1.0, 1.0)));
    return angles;
}

// The range that some points cover along a horizontal direction. By this most triangles near a vehicle are
// found to lie outside its footprint.
struct Extent {
    float low = FloatBox::largest, high = -FloatBox::largest;

    void Include(const PlaneTriangle& triangle, const PlanePoint& direction) {
        for (const PlanePoint& corner : triangle) {
            const float place = corner.x * direction.x + corner.y * direction.y;
            low = std::min(low, place), high = std::max(high, place);
        }
    }
    bool Meets(const Extent& other) const { return low <= other.high && other.low <= high; }
};

// The ground between a vehicle's last place and its present one, as two triangles.
struct Strip {
    std::array<PlaneTriangle, 2> halves;
    Extent along, across;

    Strip(const PlaneTriangle& first, const PlaneTriangle& second, const Vec3& side) : halves{first, second} {
        for (const PlaneTriangle& half : halves)
            along.Include(half, {side.z, -side.x}), across.Include(half, FromAbove(side));
    }
};

}  // namespace

// A vehicle's way since its last wiping.
struct RoadWiper::Stroke {
    Vec3 side;
    Strip path, beside;
    float grooving, throwing;
};

RoadWiper::RoadWiper(const CollisionMesh& trackGround) : ground(trackGround) {
    patches.reserve(ground.triangles.size());
    for (const CollisionTriangle& triangle : ground.triangles) {
        Patch& patch = patches.emplace_back();
        if (!IsRoad(triangle)) continue;
        patch.angles = MeasureAngles(ground, triangle);
        for (size_t k = 0; k < 3; ++k) {
            const CollisionVertex& vertex = ground.vertices[triangle.vertices[k]];
            patch.corners[k] = FromAbove(Vec3(vertex.surface)), patch.cells[k] = vertex.surfaceCell;
        }
    }
}

void RoadWiper::WipeVehicle(RoadValues& values, VehicleTrail& trail, const Vec3& position,
                            const Vec3& velocity) {
    // m. A vehicle that only trembles has no direction, and one that was put somewhere else has not driven
    // there.
    constexpr float shortestWay = 0.001f, longestWay = 20;
    const Vec3 from = trail.position.value_or(position), way{position.x - from.x, 0, position.z - from.z};
    const float distance = way.Length();
    if (!(distance >= shortestWay && distance <= longestWay && velocity.IsFinite())) {
        trail = {distance < shortestWay ? from : position, {}};
        return;
    }
    const Vec3 oldSide = trail.side, side = Vec3{-way.z, 0, way.x} / distance;
    trail = {position, side};

    const Vec3 left0 = from - oldSide * halfPath, right0 = from + oldSide * halfPath;
    const Vec3 left1 = position - side * halfPath, right1 = position + side * halfPath;
    Remember({left0, right0, left1, right1});

    // Marbles fly to the outside of a bend.
    const float sideways = Dot(velocity, side);
    const bool toLeft = sideways > 0;
    const float reach = toLeft ? -marbleReach : marbleReach;
    const Vec3 outer0 = from + oldSide * reach, outer1 = position + side * reach;
    const Stroke stroke{
        .side = side,
        .path = {FromAbove(left0, right0, left1), FromAbove(right0, left1, right1), side},
        .beside = toLeft ? Strip(FromAbove(outer0, left0, outer1), FromAbove(left0, outer1, left1), side)
                         : Strip(FromAbove(right0, outer0, right1), FromAbove(outer0, right1, outer1), side),
        .grooving = Vec3{velocity.x, 0, velocity.z}.Length() / 48 + 0.035f,
        .throwing = std::sqrt(std::fabs(sideways)) / 120};

    FloatBox box;
    for (const Vec3& corner : {toLeft ? right0 : left0, toLeft ? right1 : left1, outer0, outer1})
        box.Add(Vec3d(corner));
    const float height = (from.y + position.y) / 2;
    box.min[1] = height - heightReach, box.max[1] = height + heightReach;
    bool onRoad = false;
    VisitLeaves(
        ground.nodes, [&](const FloatBox& nodeBox) { return nodeBox.Overlaps(box); },
        [&](const CollisionNode& leaf) {
            for (uint32_t t = leaf.link; t < leaf.link + leaf.LeafCount(); ++t)
                onRoad |= WipePatch(values, patches[t], stroke);
        });

    // After a long step off the road, the next footprint begins as a point.
    constexpr float longStep = 3;  // m², for twice the area of the path's first triangle
    if (!onRoad && std::fabs(GetSignedTwiceArea(stroke.path.halves[0])) > longStep) {
        Remember({left1, right1, position, position});
        trail.side = {};
    }
}

// Changes the values at a triangle's corners. True when the first half of the vehicle's path lies on it.
bool RoadWiper::WipePatch(RoadValues& values, const Patch& patch, const Stroke& stroke) {
    const auto& [road, cells, angles] = patch;
    if (std::ranges::max(cells) >= values.GetVertexCount()) return false;
    Extent along, across;
    along.Include(road, {stroke.side.z, -stroke.side.x}), across.Include(road, FromAbove(stroke.side));

    const auto wipe = [&](const Strip& strip, size_t half, auto change) {
        if (!along.Meets(strip.along) || !across.Meets(strip.across)) return false;
        TriangleOverlap overlap;
        if (!TriangleOverlapWeights(road, strip.halves[half], overlap)) return false;
        const float covered = wipingRate * overlap.area / overlap.firstArea;
        for (size_t k = 0; k < 3; ++k)
            change(cells[k], std::sqrt(std::max(0.0f, overlap.weights[k])) * covered * angles[k]);
        return true;
    };
    const auto driveOver = [&](size_t cell, float share) {
        values.At(RoadChannel::groove, cell).Fill(share * stroke.grooving);
        values.At(RoadChannel::marbles, cell).Drain(share * marbleClearing);
        values.At(RoadChannel::water, cell).Drain(share * waterClearing);
    };
    const auto throwMarbles = [&](size_t cell, float share) {
        values.At(RoadChannel::marbles, cell).Fill(share * stroke.throwing);
    };
    const bool met = wipe(stroke.path, 0, driveOver);
    wipe(stroke.path, 1, driveOver);
    wipe(stroke.beside, 0, throwMarbles);
    wipe(stroke.beside, 1, throwMarbles);
    return met;
}

void RoadWiper::Remember(const Footprint& footprint) {
    footprints[nextFootprint] = footprint;
    nextFootprint = (nextFootprint + 1) % footprints.size();
}

// Filtering and simplifying meshes, and the tree of segments.
#include <gtest/gtest.h>

#include <numbers>

#include "collision/mesh/segmenttree.h"
#include "terrain.h"

namespace {

// A long roof whose two sides meet at an angle (rad) along x = 0.
TriangleMeshBuilder MakeRoof(double angle) {
    // Each side falls at half the angle, so the normals of the two sides differ by the whole of
    // it. For 0.05 rad the slope is tan(0.025), or 2.5 cm per metre.
    TriangleMeshBuilder builder;
    AddTerrain(builder, 4, 1, [&](double x, double) { return -std::fabs(x) * std::tan(angle / 2); });
    builder.Finish();
    return builder;
}

TEST(HeightFilter, RoundsShallowCreasesOnly) {
    // A flat roof has nothing to round, and a crease of 0.5 rad is too sharp to be rounded, so
    // neither may sink. With a limit of 0.0005 the ridge of 0.05 rad sinks by exactly that much.
    const struct {
        double angle, limit, lowest, highest;  // rad, m, and from where to where the ridge may sink in m
    } cases[] = {{0, 1, 0, 0}, {0.05, 1, 0.001, 0.02}, {0.05, 0.0005, 0.0005, 0.0005}, {0.5, 1, 0, 0}};
    for (const auto& c : cases) {
        TriangleMeshBuilder builder = MakeRoof(c.angle);
        builder.FilterHeights(c.limit);
        for (const auto& corner : builder.Corners()) {
            // Four squares of 1 m reach from -2 to 2, so this leaves the ridge corners at z = -1,
            // 0 and 1. The two ends of the ridge lie on the rim and are passed over.
            if (corner.position.x != 0 || std::fabs(corner.position.z) > 1.5) continue;
            const double sunk = -(corner.finalPosition.y - corner.position.y);
            EXPECT_GE(sunk, c.lowest - 1e-9) << c.angle;
            EXPECT_LE(sunk, c.highest + 1e-9) << c.angle;
        }
        builder.FilterHeightsAgain(c.limit);
        CollisionMesh mesh;
        mesh.BuildFromBuilder(builder);
        EXPECT_EQ(mesh.triangles.size(), 32u);
    }
}

TEST(Simplify, KeepsTheShape) {
    TriangleMeshBuilder builder;
    AddBox(builder, {2, 1, 1}, 4);
    // Four squares along each edge make 6 * 16 * 2 = 192 triangles, and 125 - 27 = 98 points of
    // the 5 * 5 * 5 lattice lie on the surface. Asking for 98 corners therefore removes nothing.
    ASSERT_EQ(builder.Corners().size(), 98u);
    TriangleMeshBuilder untouched = builder;
    untouched.Simplify(98, 0);
    EXPECT_EQ(untouched.Triangles().size(), 192u);

    builder.Simplify(8, 1e-9);
    EXPECT_LE(builder.Corners().size(), 10u);
    builder.Finish();
    double volume = 0;
    for (const auto& triangle : builder.Triangles()) {
        const auto corner = [&](int k) { return builder.Corners()[triangle.corners[k]].position; };
        // Sums the signed volumes of the tetrahedra between the origin and each triangle. Corners
        // 2 and 1 are swapped because outward triangles are wound so that (c - a) x (b - a) points
        // out; a hole or a flipped triangle would spoil the sum of 2 * 1 * 1.
        volume += Dot(corner(0), Cross(corner(2), corner(1))) / 6;
    }
    EXPECT_NEAR(volume, 2, 1e-6);
}

TEST(Simplify, LeavesAnOpeningWhereItIs) {
    TriangleMeshBuilder builder;  // a cone without a floor
    constexpr int sides = 16, rings = 6;
    const auto point = [](int ring, int side) {
        // Ring 0 has radius 0, so its points are all the apex, which is why the second triangle is
        // left out there. The remainder makes side 16 give exactly the numbers of side 0, so the
        // seam closes when corners are welded.
        const double radius = 0.2 * ring / rings, angle = 2 * std::numbers::pi * (side % sides) / sides;
        return Vec3d(radius * std::cos(angle), 0.5 - 0.5 * ring / rings, radius * std::sin(angle));
    };
    for (int ring = 0; ring < rings; ++ring)
        for (int side = 0; side < sides; ++side) {
            builder.AddTriangle(point(ring, side), point(ring + 1, side + 1), point(ring + 1, side));
            if (ring > 0)
                builder.AddTriangle(point(ring, side), point(ring, side + 1), point(ring + 1, side + 1));
        }
    builder.Simplify(50, 0.001);
    EXPECT_LT(builder.Corners().size(), 51u);
    Vec3d low(1, 1, 1), high = -low;
    for (const auto& corner : builder.Corners())
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], corner.position[axis]);
            high[axis] = std::max(high[axis], corner.position[axis]);
        }
    EXPECT_LT((low - Vec3d(-0.2, 0, -0.2)).Length(), 0.03);
    EXPECT_LT((high - Vec3d(0.2, 0.5, 0.2)).Length(), 0.03);
}

TEST(SegmentTree, FindsWhatPiercesATriangle) {
    SegmentTree tree;
    tree.Allocate(100);
    for (int i = 0; i < 100; ++i) {
        // The integer division comes first: segment 37 stands at x = 0.3, z = 0.7 and ends at y =
        // -0.14.
        const double x = i / 10 * 0.1, z = i % 10 * 0.1;
        // The first segment of each row ends on the plane of the triangle.
        tree.segments[size_t(i)] = {{x, 0.1, z}, {x, -0.02 * (i % 10), z}};
    }
    ASSERT_TRUE(tree.Build());
    const Vec3d a{-0.05, 0, -0.05}, b{0.66, 0, -0.05}, c{-0.05, 0, 0.66};
    std::vector<SegmentHit> hits;
    tree.IntersectTriangle(a, c, b, hits);  // from behind
    EXPECT_TRUE(hits.empty());
    // The long side of the triangle is the line x + z = 0.61, so row plus column may be 6 at most,
    // and 7 + 6 + ... + 1 = 28 segments pierce it. Those of column 0 count with depth 0.
    tree.IntersectTriangle(a, b, c, hits);
    EXPECT_EQ(hits.size(), 28u);
    for (const SegmentHit& hit : hits) {
        EXPECT_LE(hit.segment / 10 + hit.segment % 10, 6u);
        EXPECT_NEAR(hit.depth, 0.02 * (hit.segment % 10), 1e-12);
        EXPECT_NEAR(hit.point.x, hit.segment / 10 * 0.1, 1e-12);
        EXPECT_EQ(hit.normal, Vec3d(0, 1, 0));
    }

    // Building sorts the segments, so toTree leads from an original number to the place in the
    // tree. Segment 55 now spans y = 4.9 to 5.1, and the boxes must be refitted before a search
    // can find it there.
    Segment& moved = tree.segments[tree.toTree[55]];
    moved.start.y += 5, moved.end.y += 5;
    tree.RefitBounds();
    FloatBox high;
    high.Add(Vec3d(0, 4, 0)), high.Add(Vec3d(1, 6, 1));
    std::vector<uint16_t> places;
    tree.CollectInBox(high, places);
    ASSERT_FALSE(places.empty());
    // The search yields candidates by their boxes, so up to two neighbours may come along with the
    // segment wanted.
    EXPECT_LE(places.size(), 3u);
    EXPECT_NE(std::find(places.begin(), places.end(), tree.toTree[55]), places.end());

    tree.Allocate(SegmentTree::segmentLimit + 1);
    EXPECT_FALSE(tree.Build());
}

}  // namespace

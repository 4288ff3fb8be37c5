/*
 * Checks collision meshes and their builder against results worked out by hand or by trying every
 * triangle. A builder welds corners and gathers triangles, MakeGround turns it into a mesh, and
 * height queries on that mesh go through a height grid that is shared between meshes and belongs
 * to one of them at a time. A change to a triangle's bulges therefore needs the grid built again
 * before it is queried. Moving a mesh has an order of its own: local copy, new placement, world
 * vertices, then bounds.
 */
#include "collision/mesh/collisionmesh.h"

#include <gtest/gtest.h>

#include <random>

#include "terrain.h"

namespace {

// The order of a triangle's corners decides which of its sides is ground.
TEST(CollisionMesh, QuadFacesUp) {
    TriangleMeshBuilder builder;
    AddQuad(builder, {-1, 2, -1}, 2, 2);
    CollisionMesh mesh;
    MakeGround(mesh, builder);
    // The place asked about lies 0.1 below the quad. The reach of 0.5 lets a query find ground
    // above its own point.
    const GroundHit hit = mesh.QueryHeight({0.3, 1.9, 0.2}, 0.5);
    ASSERT_TRUE(hit);
    EXPECT_DOUBLE_EQ(hit.height, 2);
    EXPECT_EQ(hit.normal, Vec3d(0, 1, 0));
}

// The height of the highest triangle at a place, found by trying all of them.
double DirectHeight(const CollisionMesh& mesh, double x, double z) {
    // This start value is also the result where no triangle covers the place, so callers compare
    // only places inside the terrain.
    double highest = -1e9;
    for (const CollisionTriangle& t : mesh.triangles) {
        const Vec3d a = mesh.GetCorner(t, 0), b = mesh.GetCorner(t, 1), c = mesh.GetCorner(t, 2);
        // Twice the signed area seen from above. The weights are divided by it, so they come out
        // positive inside the triangle whichever way it is wound. With a = (0, 0), b = (4, 0), c =
        // (4, 3) and the place (3, 1), it is 12, wb is 5/12 and wc is 1/3, leaving 1/4 for a.
        const double area = (b.x - a.x) * (c.z - a.z) - (b.z - a.z) * (c.x - a.x);
        const double wb = ((x - a.x) * (c.z - a.z) - (z - a.z) * (c.x - a.x)) / area;
        const double wc = ((b.x - a.x) * (z - a.z) - (b.z - a.z) * (x - a.x)) / area;
        if (wb < 0 || wc < 0 || wb + wc > 1) continue;
        highest = std::max(highest, a.y + wb * (b.y - a.y) + wc * (c.y - a.y));
    }
    return highest;
}

// Random places compare the height grid with the direct search, and a regular walk then tries
// places on edges, where a rounding error could leave a gap between two triangles. The walk's step
// of 0.9375 is 15/16 and so exact in binary: 128 steps lead from -60 to precisely 60.
TEST(HeightQuery, AgreesWithEveryTriangle) {
    TriangleMeshBuilder builder;
    AddTerrain(builder, 60, 2, Hills);
    CollisionMesh mesh;
    MakeGround(mesh, builder);
    ASSERT_EQ(mesh.triangles.size(), 7200u);
    std::mt19937 random(1);
    // Sixty squares of 2 m reach from -60 to 60. Drawing up to 65 also tries places outside, which
    // must find nothing.
    std::uniform_real_distribution<double> place(-65, 65);
    for (int i = 0; i < 1000; ++i) {
        const double x = place(random), z = place(random);
        const GroundHit hit = mesh.QueryHeight({x, 10, z}, 1);
        const bool inside = std::fabs(x) <= 60 && std::fabs(z) <= 60;
        ASSERT_EQ(bool(hit), inside) << x << " " << z;
        if (inside) {
            EXPECT_NEAR(hit.height, DirectHeight(mesh, x, z), 1e-9);
        }
    }
    // Places on the edges of triangles and of the height grid's cells have a height, too.
    for (double x = -60; x <= 60; x += 0.9375)
        for (double z = -60; z <= 60; z += 7.5) ASSERT_TRUE(mesh.QueryHeight({x, 10, z}, 1)) << x << " " << z;
    // Coordinates that are no number, or too large for any cell index, must give an empty hit and
    // not reach into the grid.
    EXPECT_FALSE(mesh.QueryHeight({std::nan(""), 0, 0}, 1));
    EXPECT_FALSE(mesh.QueryHeight({1e300, 0, -1e300}, 1));
}

TEST(HeightQuery, ChoosesTheNearestGroundWithinReach) {
    TriangleMeshBuilder builder;
    AddQuad(builder, {-10, 0, -10}, 20, 20);
    AddQuad(builder, {-10, 3, -10}, 20, 20, GroundAttributes(7));  // a bridge
    CollisionTriangleAttributes wall;
    AddQuad(builder, {-10, 1, -10}, 20, 20, wall);  // a wall is no ground
    CollisionMesh mesh;
    MakeGround(mesh, builder);
    // The list holds an offset for surface 0 alone. Surface 7 of the bridge lies beyond its end
    // and keeps its height of 3.
    mesh.surfaceOffsets = {0.25f};
    // The highest ground strictly below y + range wins. From 2.5 the bridge is 0.5 away, so a
    // range of 0.4 misses it and 0.6 finds it; 2.9 + 0.1 only just equals 3 and still gives the
    // lower ground. The offset counts before the comparison: -1 + 1 = 0 finds ground at -0.25.
    const struct {
        double y, range, height;
    } cases[] = {{0.1, 1.2, -0.25}, {2.5, 0.4, -0.25}, {2.5, 0.6, 3}, {2.9, 0.1, -0.25},
                 {3, 0, -0.25},     {3.1, 0, 3},       {100, 0.5, 3}, {-1, 1, -0.25}};
    for (const auto& c : cases)
        EXPECT_DOUBLE_EQ(mesh.QueryHeight({1, c.y, 2}, c.range).height, c.height) << c.y << " " << c.range;
    // Here the limit is -1 + 0.7 = -0.3, just under the lowered ground at -0.25.
    EXPECT_FALSE(mesh.QueryHeight({1, -1, 2}, 0.7));
    EXPECT_EQ(mesh.QueryHeight({1, 3.5, 2}, 1).triangle->surface, 7);
    CollisionMesh other = mesh;
    EXPECT_FALSE(other.QueryHeight({1, 1, 2}, 1));  // the height grid is the first mesh's
}

TEST(HeightQuery, EdgesBulge) {
    TriangleMeshBuilder builder;
    builder.AddTriangle({0, 0, 0}, {4, 0, 0}, {4, 0, 3}, GroundAttributes());
    CollisionMesh mesh;
    MakeGround(mesh, builder);
    CollisionTriangle& triangle = mesh.triangles[0];
    for (int edge = 0; edge < 3; ++edge) {
        // The other bulges are cleared so that the height measured comes from a single edge.
        triangle.bulges[0] = triangle.bulges[1] = triangle.bulges[2] = 0;
        triangle.SetEdgeBulge(edge, 1);
        mesh.BuildHeightGrid(heightGrid);
        // A bulge of 1 is far more than the signed byte can hold, so it is stored as its largest
        // value, 127.
        EXPECT_EQ(triangle.bulges[edge], 127);
        // Edge k runs from corner k to the next one, and edge 2 leads back to corner 0. The flat
        // triangle is at height 0, so whatever is found at the middle is the bulge alone: 0.5 *
        // 127 / 8192, or about 7.8 mm.
        const Vec3d middle =
            (mesh.GetCorner(triangle, edge) + mesh.GetCorner(triangle, (edge + 1) % 3)) * 0.5;
        EXPECT_NEAR(mesh.QueryHeight(middle + Vec3d(0, 1, 0), 0).height, 0.5 * 127 / 8192, 1e-7);
    }
}

TEST(HeightQuery, SamplesASquare) {
    TriangleMeshBuilder builder;
    AddQuad(builder, {0, 0, 0}, 2, 10);
    AddQuad(builder, {2, 0.1, 0}, 2, 10, GroundAttributes(3));  // a kerb
    CollisionTriangleAttributes wall;
    builder.AddTriangle({1, 0, 1}, {1, 1, 1}, {1, 0, 2}, wall);
    CollisionMesh mesh;
    MakeGround(mesh, builder);
    constexpr int n = 4;
    const Vec3d corner{0.5, 0.5, 1};
    Vec3d samples[n * n];
    const CollisionTriangle* triangles[n * n] = {};
    // Row i steps along x and column j along z. The height of 77 belongs to no ground here, so a
    // sample that was not written would show.
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) samples[i * n + j] = {corner.x + i, 77, corner.z + j};
    TriangleList walls;
    mesh.SampleHeightGrid(corner, n, 1, samples, triangles, walls);
    // Rows 0 and 1 stand at x = 0.5 and 1.5 on the lower quad, rows 2 and 3 at 2.5 and 3.5 on the
    // kerb. The upright triangle at x = 1 has no height to give and is handed out in the list of
    // walls.
    for (int i = 0; i < n; ++i) {
        const Vec3d& sample = samples[i * n + 1];
        EXPECT_DOUBLE_EQ(sample.y, i < 2 ? 0 : 0.1);
        EXPECT_EQ(triangles[i * n + 1]->surface, i < 2 ? 0 : 3);
    }
    EXPECT_EQ(walls.size(), 1u);
}

TEST(TriangleMeshBuilder, WeldsCornersAndDropsWhatIsNoTriangle) {
    TriangleMeshBuilder builder;
    CollisionTriangleAttributes late = GroundAttributes(1), early = GroundAttributes(2);
    early.filterId = 3;
    builder.AddTriangle({0, 0, 0}, {1, 0, 0}, {1, 0, 1}, late);
    // The same triangle once more is dropped, but its attributes count: they have the lower filter id.
    builder.AddTriangle({1, 0, 1}, {-0.0, 0, 0}, {1, 0, 0}, early);
    // The triangle above started at another corner and used -0.0, and was still known as the same
    // one. These two fail for other reasons: one has two equal corners, the other a coordinate
    // that is no number.
    builder.AddTriangle({0, 0, 0}, {0, 0, 0}, {1, 0, 1}, late);
    builder.AddTriangle({0, 0, 0}, {std::nan(""), 0, 0}, {1, 0, 1}, late);
    ASSERT_EQ(builder.Triangles().size(), 1u);
    EXPECT_EQ(builder.Triangles()[0].attributes.surface, 2);
    // It shares the edge from (0, 0, 0) to (1, 0, 1), so it adds one corner to three and two edge
    // midpoints to three.
    builder.AddTriangle({0, 0, 0}, {1, 0, 1}, {0, 0, 1}, late);
    EXPECT_EQ(builder.Corners().size(), 4u);
    EXPECT_EQ(builder.Midpoints().size(), 5u);
}

TEST(TriangleMeshBuilder, ParesSheetsAndBowTies) {
    TriangleMeshBuilder sheet;
    AddQuad(sheet, {0, 1, 0}, 1, 1);
    // The same square again, wound the other way, gives one sheet with two sides that share their
    // corners.
    sheet.AddTriangle({0, 1, 0}, {1, 1, 1}, {1, 1, 0});
    sheet.AddTriangle({0, 1, 0}, {0, 1, 1}, {1, 1, 1});
    sheet.Finish();
    // Finishing gives each side its own four corners and moves them 0.05 along their normals, so
    // the sheet becomes about 0.1 thick. The product below is positive only if a corner moved to
    // the side it faces.
    ASSERT_EQ(sheet.Corners().size(), 8u);
    for (const auto& corner : sheet.Corners()) {
        EXPECT_NEAR(std::fabs(corner.position.y - 1), 0.05, 1e-4);
        EXPECT_GT((corner.position.y - 1) * corner.normal.y, 0);
    }

    TriangleMeshBuilder bowTie;
    AddQuad(bowTie, {0, 0, 0}, 1, 1);
    AddQuad(bowTie, {1, 0, 1}, 1, 1);  // touches the first quad in one corner
    // The shared corner is welded at first, 4 + 4 - 1 = 7. Finishing splits it, as the two quads
    // have no edge in common there.
    EXPECT_EQ(bowTie.Corners().size(), 7u);
    bowTie.Finish();
    EXPECT_EQ(bowTie.Corners().size(), 8u);
}

TEST(CollisionMesh, TreeAndEdgesAreWhole) {
    // Three triangles fit into one leaf and a fourth splits it. A tree whose inner nodes have two
    // children each has one node less than twice its leaves: 7 triangles make 3 leaves and 5
    // nodes.
    const struct {
        uint32_t triangles, nodes, leaves;
    } counts[] = {{1, 1, 1}, {3, 1, 1}, {4, 3, 2}, {5, 3, 2}, {7, 5, 3}};
    for (const auto& c : counts) {
        EXPECT_EQ(CountTreeNodes(c.triangles), c.nodes);
        EXPECT_EQ(CountTreeLeaves(c.triangles), c.leaves);
    }
    TriangleMeshBuilder builder;
    AddTerrain(builder, 9, 1, Hills);
    CollisionMesh mesh;
    MakeGround(mesh, builder);
    EXPECT_EQ(mesh.nodes.size(), CountTreeNodes(162));
    uint32_t inLeaves = 0;
    for (const CollisionNode& node : mesh.nodes) inLeaves += node.LeafCount();
    EXPECT_EQ(inLeaves, 162u);

    int owned = 0;
    for (const CollisionTriangle& t : mesh.triangles) {
        // The low three bits mark the edges a triangle owns. An edge between two triangles has one
        // owner, so the sum is the number of edges in the terrain: 9 * 10 in each direction and 81
        // diagonals.
        owned += std::popcount(unsigned(t.flags & 7));
        // Corners are turned so that the edge from corner 1 to corner 2 is the shortest.
        const double shortest = (mesh.GetCorner(t, 1) - mesh.GetCorner(t, 2)).Length();
        EXPECT_LE(shortest, (mesh.GetCorner(t, 0) - mesh.GetCorner(t, 1)).Length());
        EXPECT_LE(shortest, (mesh.GetCorner(t, 0) - mesh.GetCorner(t, 2)).Length());
    }
    EXPECT_EQ(owned, 9 * 10 * 2 + 9 * 9);
    // Every vertex lists the triangles around it. Each listed triangle must really use that
    // vertex, and the total of three per triangle shows that no entry is lost or doubled.
    uint32_t uses = 0;
    for (uint32_t v = 0; v < mesh.vertices.size(); ++v)
        for (uint32_t k = 0; k < mesh.vertices[v].triangleCount; ++k, ++uses) {
            const auto& corners = mesh.triangles[mesh.GetVertexTriangle(mesh.vertices[v], k)].vertices;
            EXPECT_NE(std::find(corners, corners + 3, v), corners + 3);
        }
    EXPECT_EQ(uses, 162u * 3);
}

TEST(CollisionMesh, MovesWithItsPlacement) {
    TriangleMeshBuilder builder;
    AddTerrain(builder, 5, 1, Hills);
    CollisionMesh mesh;
    MakeGround(mesh, builder);
    const std::vector<CollisionNode> before = mesh.nodes;
    // The local copy is taken before the mesh moves, because the world vertices are then worked
    // out from it and the placement. The bounds come last, since they enclose the moved vertices.
    mesh.MakeLocalCopy();
    mesh.position = {1, 0, 0};
    mesh.UpdateWorldVertices();
    mesh.UpdateWorldInnerVertices();
    mesh.RefitBounds();
    for (size_t i = 0; i < before.size(); ++i) {
        EXPECT_NEAR(mesh.nodes[i].box.min[0], before[i].box.min[0] + 1, 1e-5);
        EXPECT_EQ(mesh.nodes[i].box.max[2], before[i].box.max[2]);
    }
    EXPECT_GT(mesh.GetBoundingRadius(), 3.5 / 2);
    // An emptied mesh must still survive refitting and building the grid, and then has no ground
    // anywhere.
    mesh.Clear();
    mesh.RefitBounds();
    mesh.BuildHeightGrid(heightGrid);
    EXPECT_FALSE(mesh.QueryHeight({0, 0, 0}, 10));
}

}  // namespace

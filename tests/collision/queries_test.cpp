// Boxes, segments, draping and the cache file.
#include <gtest/gtest.h>

#include <set>

#include "foundation/smartfile.h"
#include "support/tempfolder.h"
#include "terrain.h"

namespace {

TEST(CollisionQueries, BoxesAndSegmentsFindWhatTheyTouch) {
    TriangleMeshBuilder builder;
    AddTerrain(builder, 20, 1, [](double, double) { return 0.0; });
    CollisionMesh mesh;
    MakeGround(mesh, builder);
    const auto covers = [&](const TriangleList& list, double x, double z) {
        return std::find(list.begin(), list.end(), mesh.FindGround({x, 1, z}, 2).triangle) != list.end();
    };
    TriangleList list;
    FloatBox box;
    box.Add(Vec3d(2.1, -1, 3.1)), box.Add(Vec3d(2.9, 0, 3.9));
    mesh.CollectTrianglesInBox(box, list);
    EXPECT_TRUE(covers(list, 2.5, 3.2) && covers(list, 2.2, 3.8));
    EXPECT_LT(list.size(), 30u);
    box.max[1] = -0.06f;  // below the shell of the ground
    mesh.CollectTrianglesInBox(box, list);
    EXPECT_TRUE(list.empty());

    const Vec3d from{-9.5, 0.5, -8.5}, to{8.5, -0.1, 7.5};
    mesh.CollectTrianglesAlongSegment(from, (to - from) * 0.5, list);
    const Vec3d crossing = from + (to - from) * (0.5 / 0.6);
    EXPECT_TRUE(covers(list, crossing.x, crossing.z));
    EXPECT_LT(list.size(), 200u);
    mesh.CollectTrianglesAlongSegment(from, Vec3d(1, 0, 1), list);  // stays above the ground
    EXPECT_TRUE(list.empty());
}

TEST(CollisionQueries, DistanceBesideATriangle) {
    TriangleMeshBuilder builder;
    builder.AddTriangle({0, 0, 0}, {4, 0, 0}, {4, 0, 4}, GroundAttributes());
    CollisionMesh mesh;
    MakeGround(mesh, builder);
    const CollisionTriangle& triangle = mesh.triangles[0];
    EXPECT_DOUBLE_EQ(mesh.HorizontalDistanceOutside(triangle, {2, 7, -1}), 1);
    EXPECT_DOUBLE_EQ(mesh.HorizontalDistanceOutside(triangle, {6, 7, 2}), 2);
    EXPECT_LT(mesh.HorizontalDistanceOutside(triangle, {3, 7, 1}), 0);
}

TEST(CollisionQueries, LayersAreLaidOntoTheGround) {
    TriangleMeshBuilder builder;
    AddQuad(builder, {-10, 0, -10}, 20, 20);
    const CollisionTriangleAttributes layer;  // no ground itself
    builder.AddTriangle({0, -0.1, 0}, {2, 0.1, 0}, {2, 0.3, 2}, layer);
    CollisionMesh mesh;
    MakeGround(mesh, builder);
    for (CollisionTriangle& triangle : mesh.triangles) {
        if (triangle.IsGround()) continue;
        mesh.DrapeTriangle(triangle, 0.01, 0.002, std::vector<bool>(mesh.vertices.size()));
        for (int k = 0; k < 3; ++k) {
            const Vec3d& corner = mesh.GetCorner(triangle, k);
            // One corner is too far above the ground and stays where it is.
            EXPECT_DOUBLE_EQ(corner.y, corner.z == 2 ? 0.3 : 0.012);
        }
    }
}

class CollisionCache : public testing::Test {
  protected:
    void Build(bool moving) {
        TriangleMeshBuilder builder;
        CollisionSource source{"Road", "road.gmt", "", nullptr, nullptr, nullptr};
        builder.AddTriangle({-50, 0, -50}, {-49, 0, -50}, {-49, 0, -49}, GroundAttributes(2), source, 5);
        AddTerrain(builder, 6, 1, Hills);
        MakeGround(mesh, builder);
        if (moving)
            mesh.MakeLocalCopy();
        else
            mesh.surfaceOffsets = {0.5f, 0, 0.25f};
        mesh.sourceChecksum = 77;
        mesh.ComputeContentChecksum();
        ASSERT_TRUE(mesh.WriteCache("track.cbash"));
        bytes = folder.Read("track.cbash");
    }
    TempFolder folder;
    CollisionMesh mesh;
    std::string bytes;
};

TEST_F(CollisionCache, ReadsBackTheSameMesh) {
    for (const bool moving : {false, true}) {
        Build(moving);
        CollisionMesh read;
        ASSERT_TRUE(read.ReadCache("track.cbash"));
        EXPECT_EQ(read.sourceChecksum, 77u);
        EXPECT_EQ(read.sources[0].instanceName, "Road");
        EXPECT_EQ(read.surfaceOffsets, mesh.surfaceOffsets);
        EXPECT_EQ(read.leafVertices, mesh.leafVertices);
        EXPECT_EQ(read.localVertices.size(), mesh.localVertices.size());
        for (double x = -3; x <= 3; x += 0.37)
            for (double z = -3; z <= 3; z += 0.41) {
                const GroundHit a = mesh.FindGround({x, 9, z}, 1), b = read.FindGround({x, 9, z}, 1);
                ASSERT_TRUE(a && b);
                EXPECT_EQ(a.height, b.height);
                EXPECT_EQ(a.triangle - mesh.triangles.data(), b.triangle - read.triangles.data());
            }
    }
}

TEST_F(CollisionCache, RefusesDamage) {
    Build(false);
    CollisionMesh read;
    const auto isRead = [&](const std::string& content) {
        folder.Write("bad.cbash", content);
        const bool result = read.ReadCache("bad.cbash");
        EXPECT_EQ(read.IsEmpty(), !result);
        return result;
    };
    EXPECT_TRUE(isRead(bytes));
    EXPECT_FALSE(isRead(bytes + "x"));
    EXPECT_FALSE(read.ReadCache("none.cbash"));
    for (size_t length = 0; length < bytes.size(); length += length < 100 ? 1 : 61)
        EXPECT_FALSE(isRead(bytes.substr(0, length))) << length;
    // A change is noticed anywhere but in the reserved word and the name at the end of the file.
    const size_t checked = bytes.size() - 4 - sizeof "track.cbash";
    for (size_t i = 0; i < checked; i += i < 100 ? 1 : 13)
        for (const char change : {'\x01', '\x80'}) {
            std::string bad = bytes;
            bad[i] ^= change;
            EXPECT_FALSE(isRead(bad)) << i;
        }
}

}  // namespace

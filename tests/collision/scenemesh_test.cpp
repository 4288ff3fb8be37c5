// Collision meshes out of a scene, and the track's cache.
#include <gtest/gtest.h>

#include <numbers>

#include "foundation/folderregistry.h"
#include "game/settings/plrfile.h"
#include "loosetrack.h"
#include "racecontrol/steward.h"

namespace {

double GetVolume(const CollisionMesh& mesh) {
    double volume = 0;
    for (const CollisionTriangle& t : mesh.triangles)
        volume -= Dot(mesh.GetCorner(t, 0), Cross(mesh.GetCorner(t, 1), mesh.GetCorner(t, 2))) / 6;
    return volume;
}

TEST(SceneMesh, TakesWhatStandsStill) {
    LooseTrack track;
    Instance& road = track.AddBox("ROAD", {0, 0, 0}, {10, 1, 10}, false);
    Mesh& surface = *road.meshes[0];
    surface.flags |= Mesh::groundTarget;
    Instance& line = track.AddBox("XFINISH", {0, 0, 5}, {10, 1, 0.1f}, false);
    track.AddBox("CONE1", {0, 1, 0}, {1, 1, 1});
    track.AddBox("TREE", {20, 1, 0}, {1, 1, 1}, false).meshes[0]->flags &= ~Mesh::collisionTarget;
    steward->timingObjects[2] = &line;

    TrackCollisionMesh.BuildFromScene(track.world.scene, CollisionBuildKind::Track);
    ASSERT_EQ(TrackCollisionMesh.triangles.size(), 12u);
    EXPECT_EQ(TrackCollisionMesh.sources[0].instance, &road);
    TrackCollisionMesh.BuildHeightGrid(heightGrid);
    EXPECT_NEAR(TrackCollisionMesh.QueryHeight({1, 1, 1}, 1).height, 0.5, 1e-6);

    TimingLineMesh.BuildFromScene(track.world.scene, CollisionBuildKind::TimingLines);
    ASSERT_EQ(TimingLineMesh.triangles.size(), 12u);
    EXPECT_EQ(TimingLineMesh.triangles[0].flags & ~7, CollisionTriangleAttributes::timingLine);
}

TEST(SceneMesh, ComesFromItsCacheWhileThatFits) {
    LooseTrack track;
    track.world.folder.Write("Core\\data.path", ".\\\n");
    ASSERT_TRUE(FolderRegistry::Get().Prepare());
    Instance& road = track.AddBox("ROAD", {0, 0, 0}, {10, 1, 10}, false);
    const TrackFiles files{"Track.scn", "terrain.tdf"};
    const std::filesystem::path cache = platform::DiskPath(MakePath(Folder::log) + "CBash\\Track.cbash");
    const auto now = std::filesystem::file_time_type::clock::now();
    const auto write = [&](const std::string& name, int age) {
        track.world.folder.Write(name, "");
        std::filesystem::last_write_time(name, now - std::chrono::seconds(age));
    };
    write("Track.scn", 100);
    write("terrain.tdf", 100);

    CollisionMesh mesh;
    mesh.BuildFromScene(track.world.scene, CollisionBuildKind::Track, files);
    const uint32_t checksum = mesh.contentChecksum;
    ASSERT_TRUE(std::filesystem::exists(cache));
    const auto isRebuilt = [&] {
        const auto mark = now - std::chrono::seconds(50);
        std::filesystem::last_write_time(cache, mark);
        mesh.Clear();
        mesh.BuildFromScene(track.world.scene, CollisionBuildKind::Track, files);
        EXPECT_EQ(mesh.triangles.size(), 12u);
        EXPECT_EQ(mesh.sources[0].mesh, road.meshes[0].get());
        return std::filesystem::last_write_time(cache) != mark;
    };
    EXPECT_FALSE(isRebuilt());
    EXPECT_EQ(mesh.contentChecksum, checksum);
    write("Track.scn", 10);
    EXPECT_TRUE(isRebuilt()) << "the scene file is newer";
    write("Track.scn", 100);
    EXPECT_FALSE(isRebuilt());
    road.meshes[0]->name = "other";
    EXPECT_TRUE(isRebuilt()) << "the scene is another one";
    std::filesystem::resize_file(cache, 300);
    EXPECT_TRUE(isRebuilt()) << "damaged";
    playerFile->alwaysRebuildCollision.current = true;
    EXPECT_TRUE(isRebuilt());
    playerFile->alwaysRebuildCollision.current = false;
    std::filesystem::remove("terrain.tdf");
    EXPECT_TRUE(isRebuilt()) << "nobody knows how old the terrain is";
}

TEST(SceneMesh, ALayerLiesOnTheGroundAndDoesNotLiftTheRoadBesideIt) {
    const LooseTrack track;
    specialFX->materials.assign(2, {});
    specialFX->materials[1].onTop = 0.02f;
    TriangleMeshBuilder builder;
    for (int i = 0; i < 4; ++i) {
        AddQuad(builder, {-2, 0, 2.0 * i}, 2, 2);                      // road
        AddQuad(builder, {0, 0, 2.0 * i}, 2, 2, GroundAttributes(1));  // gravel beside the road
        AddQuad(builder, {0.5, -0.1, 2.0 * i}, 3, 2);                  // the ground below the gravel
    }
    CollisionMesh mesh;
    MakeGround(mesh, builder);
    mesh.DrapeLayers();
    for (const CollisionTriangle& triangle : mesh.triangles)
        for (int k = 0; k < 3; ++k) {
            const Vec3d& corner = mesh.GetCorner(triangle, k);
            const bool isLaid = triangle.surface == 1 && corner.x == 2;
            if (isLaid || corner.x <= 0) {
                EXPECT_NEAR(corner.y, isLaid ? -0.08 : 0, 1e-7);
            }
        }
}

TEST(SceneMesh, InstancesWithoutOneGetTheirHull) {
    LooseTrack track;
    Instance& box = track.AddBox("CONE1", {5, 0, 0}, {1, 2, 3});
    CollisionMesh mesh;
    constexpr uint32_t anySize = INT32_MAX;
    mesh.BuildFromInstances(anySize, 0, CollisionBuildKind::Track, box);
    const uint32_t own = mesh.sourceChecksum;
    EXPECT_NEAR(GetVolume(mesh), 6, 1e-5);

    box.meshes[0]->flags &= ~Mesh::collisionTarget;
    mesh.BuildFromInstances(anySize, 0, CollisionBuildKind::Track, box);
    EXPECT_EQ(mesh.triangles.size(), 12u);
    EXPECT_NEAR(GetVolume(mesh), 6, 1e-5);
    EXPECT_NE(mesh.sourceChecksum, own);
    mesh.BuildFromInstances(anySize, 0, CollisionBuildKind::ShadowCasters, box);
    EXPECT_TRUE(mesh.IsEmpty());

    ScaleInstanceVertices(box, {1, 0, 1});  // a sheet
    mesh.BuildFromInstances(anySize, 0, CollisionBuildKind::Track, box);
    EXPECT_EQ(mesh.triangles.size(), 4u);
}

TEST(SceneMesh, AShapeIsNoSheetThoughItsFirstTriangleHasNoArea) {
    LooseTrack track;
    Instance& box = track.AddBox("CONE1", {5, 0, 0}, {1, 2, 3});
    Mesh& shape = *box.meshes[0];
    const auto& corners = shape.triangles[0].vertices;
    shape.SetVertexPosition(
        corners[2], Vec3Lerp(shape.GetVertexPosition(corners[0]), shape.GetVertexPosition(corners[1]), 0.5f));
    CollisionMesh mesh;
    mesh.BuildFromInstances(INT32_MAX, 0, CollisionBuildKind::Track, box);
    EXPECT_EQ(mesh.sources[0].instance, &box) << "it has a hull around it";
}

TEST(SceneMesh, CylindersAreClosed) {
    for (const int segments : {3, 12}) {
        CollisionMesh mesh;
        mesh.BuildCylinder(segments, 0.3, 0.25);
        EXPECT_EQ(mesh.triangles.size(), size_t(4 * segments - 4));
        EXPECT_NEAR(mesh.GetBoundingRadius(), std::hypot(0.3, 0.125), 1e-9);
        const double area = 0.5 * segments * std::sin(2 * std::numbers::pi / segments) * 0.3 * 0.3;
        EXPECT_NEAR(GetVolume(mesh), area * 0.25, 1e-9);
    }
}

// What is seen of an instance stays where it is while its origin moves to its middle.
TEST(SceneMesh, InstancesAreCentredInPlace) {
    LooseTrack track;
    Instance& cone = track.AddBox("CONE1", {5, 1, 2}, {1, 1, 1});
    TranslateInstanceVertices(cone, {0, -0.5f, 0.25f});
    cone.SetOrientation({0.3f, 1, -0.2f});
    const auto getWorld = [&] {
        return TransformPoint(cone.meshes[0]->GetVertexPosition(3), cone.transform.matrix);
    };
    const Vec3 before = getWorld();
    CentreInstance(cone, 0.7f);
    EXPECT_LT((getWorld() - before).Length(), 1e-5f);
    EXPECT_LT(std::fabs(GetVertexBox(cone).max[1] - 0.5f), 1e-5f);
    // The same angles turn a rigid body and an instance the same way.
    Matrix33d orientation;
    orientation.SetEuler(Vec3d(cone.GetOrientation()));
    const Vec3d turned =
        orientation * Vec3d(cone.meshes[0]->GetVertexPosition(3)) + Vec3d(cone.GetPosition());
    EXPECT_LT((turned - Vec3d(before)).Length(), 1e-5);
}

}  // namespace

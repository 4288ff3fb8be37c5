/*
 * Tests how the terrain file becomes a list of ground materials and how the loaded track uses that
 * list. The TerrainFile tests write a small text, read it back for a track called North and look
 * at the values and at the trace. The SpecialFX tests go through the global specialFX, whose
 * materials are indexed by the surface number of each collision triangle and searched by material
 * name. The noise test stands apart and checks the function alone.
 */
#include <gmock/gmock.h>

#include <regex>

#include "ai/path/aidatabase.h"
#include "collision/trackheight.h"
#include "support/session.h"
#include "world/specialfx.h"
#include "world/terraindata.h"

using testing::HasSubstr;

namespace {

struct TerrainFile : testing::Test {
    DataRoot root;
    TerrainData Read(std::string_view text) {
        root.Write("test.tdf", text);
        // A file that cannot be read has no value here, so value() throws and the test fails at
        // once.
        return ReadTerrainData(root.Path() + "test.tdf", "North").value();
    }
};

TEST_F(TerrainFile, GivesSurfacesInOrderAndThenTheDefault) {
    const TerrainData data = Read(R"(HATFilterPasses=0
[TRACKVARS]
Grip=0.5
Grip=0.9

[FEEDBACK]
Dry=Grip Wet=0.6 Roughness=(0.8, 0.7) BumpAmp=(0.1) BumpWavelen=0.01 TopSpeed=0
// no end of the section
Legal=true Sparks=1 Sound=Gravel InsideColl=thud.wav FilterID=3
Materials=" road , kerb ,,"

[FEEDBACK]
Dry=0.3
Materials="road,grass"
)");
    // Two sections and the default, which comes last. An empty line ends a section and a comment
    // line does not, so Legal and Materials still belong to the first one.
    ASSERT_EQ(data.materials.size(), 3u);
    EXPECT_EQ(data.heightFilterPasses, 0);
    const TerrainMaterial& road = data.materials[0];
    // Names are trimmed and put in upper case, and empty entries are dropped.
    EXPECT_EQ(road.materialNames, "ROAD,KERB");
    // Grip is set twice and the later value counts, so Dry=Grip gives 0.9. Wet=0.6 is stored as
    // the loss from it, 0.3.
    EXPECT_FLOAT_EQ(road.dryGrip, 0.9f);
    EXPECT_FLOAT_EQ(road.dryGrip - road.wetLoss, 0.6f);
    EXPECT_NEAR(road.roughnessB, 0.2f, 1e-6);
    EXPECT_FLOAT_EQ(road.bumpAmplitude, 0.062f);
    EXPECT_FLOAT_EQ(road.bumpFrequency, 7);
    EXPECT_EQ(road.topSpeedFactor, 1);
    EXPECT_TRUE(road.legal && road.sparks && !road.isWall);
    EXPECT_EQ(road.roadSound, TerrainMaterial::gravel);
    EXPECT_EQ(road.collisionSound, TerrainMaterial::customCollision);
    EXPECT_EQ(data.sounds.insideCollision, "THUD.WAV");

    EXPECT_EQ(specialFX->FindTerrainMaterial("road"), -1);
    specialFX->materials = data.materials;
    // A name matches by its beginning, without regard to case, and the first section that fits
    // wins. "GrassRoad" starts with GRASS, which the second section lists; "offroad" has ROAD at
    // its end and falls to the default.
    EXPECT_EQ(specialFX->FindTerrainMaterial("road_asphalt"), 0);
    EXPECT_EQ(specialFX->FindTerrainMaterial("GrassRoad"), 1);
    EXPECT_EQ(specialFX->FindTerrainMaterial("offroad"), 2);
}

TEST_F(TerrainFile, TakesOnlyTheSectionsOfItsTrack) {
    // The track is North. An include list applies when it begins with that name, so the order of
    // its entries matters; an exclude list ignores case.
    const std::pair<const char*, bool> cases[] = {{"IncludeTracks=NorthLoop,SouthLoop", true},
                                                  {"IncludeTracks=SouthLoop,NorthLoop", false},
                                                  {"ExcludeTracks=north", false},
                                                  {"ExcludeTracks=South", true}};
    for (const auto& [line, applies] : cases) {
        const TerrainData data = Read(std::string("[FEEDBACK]\nDry=1\n") + line + "\n\n[FEEDBACK]\nDry=2\n");
        // If the first section does not apply, it is skipped and the second one, with a grip of 2,
        // moves to the front.
        EXPECT_EQ(data.materials.front().dryGrip, applies ? 1 : 2) << line;
    }
    // Without an empty line the new heading does not start a section, so the default is left
    // alone.
    EXPECT_EQ(Read("[TRACKVARS]\nA=1\n[FEEDBACK]\nDry=1\n").materials.size(), 1u) << "no empty line between";
}

TEST_F(TerrainFile, NamesTheLineOfAMistakeAndGoesOn) {
    // The mistakes stand in for numbers out of range, an unknown variable and a value too large
    // for a double. Each is reported and leaves 0 in the fields checked here, while Wear on the
    // same line is still read.
    const TerrainData data = Read(
        "HATFilterMethod=7\nHATFilterMaxOffset=-1\n[FEEDBACK]\nDry=+3\nFilterID=255\nSpring=1e999 "
        "Wear=2\n");
    EXPECT_EQ(data.heightFilterMaxOffset, 0);
    EXPECT_EQ(data.materials[0].dryGrip, 0);
    EXPECT_EQ(data.materials[0].spring, 0);
    EXPECT_EQ(data.materials[0].wear, 2);
    for (const char* part : {"between 0 and 2", "track variable \"+3\"", "test.tdf, line 4",
                             "between 0 and 254", "SPRING needs a number"})
        EXPECT_THAT(root.ReadTrace(), HasSubstr(part));
}

TEST_F(TerrainFile, ReadsColoursAndBlendModes) {
    EXPECT_EQ(ParseHexNumber("0x80ff00A1"), 0x80FF00A1u);
    EXPECT_EQ(ParseBlendMode("InvSrcAlpha"), 6u);
    // An unknown name gives 1.
    EXPECT_EQ(ParseBlendMode("pink"), 1u);
}

TEST(SurfaceNoise, IsSmoothBoundedAndZeroOnItsLattice) {
    double highest = 0;
    for (int x = -5; x <= 5; ++x) {
        EXPECT_EQ(GradientNoise2D(x, 3), 0);
        EXPECT_NEAR(GradientNoise2D(x - 1e-7, 0.3), GradientNoise2D(x + 1e-7, 0.3), 1e-6);
        // x + 0.4 lies between lattice lines, where the noise is not bound to be zero, so the
        // sweep can find its real height.
        for (double z = -20; z < 20; z += 0.13)
            highest = std::max(highest, std::fabs(GradientNoise2D(x + 0.4, z)));
    }
    EXPECT_THAT(highest, testing::AllOf(testing::Gt(0.6), testing::Le(1)));
    // The pattern repeats after 256 in both directions: 0.25 + 256 = 256.25 and 0.75 - 256 =
    // -255.25.
    EXPECT_EQ(GradientNoise2D(0.25, 0.75), GradientNoise2D(256.25, -255.25));
    EXPECT_EQ(SampleSurfaceNoise(1.23, 4.56, {}), 0);
}

TEST(SpecialFX, GivesTheTrackItsGround) {
    Session session;
    ASSERT_TRUE(session.Load());
    const Vec3 pole = aiDatabase->GetGridLocation(0).position;
    const GroundHit hit = QueryTrackGroundHeight(Vec3d(pole), 1);
    ASSERT_TRUE(hit);
    EXPECT_NEAR(hit.height, pole.y, 0.1);
    EXPECT_EQ(&specialFX->materials.at(hit.triangle->surface), specialFX->roadMaterial);
    EXPECT_TRUE(specialFX->roadMaterial->legal);
    EXPECT_FALSE(TimingLineMesh.IsEmpty());
    for (const CollisionTriangle& triangle : TrackCollisionMesh.triangles)
        ASSERT_GT(specialFX->materials.at(triangle.surface).dryGrip, 0) << "a surface that the file lacks";

    // Unloading must take away both the collision mesh and the material names, or later queries
    // would meet the old track.
    session.Unload();
    EXPECT_FALSE(QueryTrackGroundHeight(Vec3d(pole), 1));
    EXPECT_EQ(specialFX->FindTerrainMaterial("ROAD"), -1);
}

TEST(SpecialFX, TellsOnceOfEachGroundThatHasNoGrip) {
    Session session(1, [](StartFolder& folder) {
        const std::string track = "Forgeyard/Locations/Larkfield/Larkfield.gdb",
                          ground = "Forgeyard/Locations/terrain.tdf";
        // The track is made to name a terrain file that does not exist, and the common file loses
        // ROAD from its names and a DRY value. Both texts are edited before the session loads
        // them.
        folder.Write(track, std::regex_replace(folder.Read(track), std::regex("RaceLaps"),
                                               "TerrainDataFile = Absent.tdf\n  RaceLaps"));
        folder.Write(ground, std::regex_replace(folder.Read(ground), std::regex("\"ROAD,|DRY=0.6"), "\""));
    });
    ASSERT_TRUE(session.Load());
    const std::string trace = session.ReadTrace();
    EXPECT_THAT(trace, HasSubstr("Absent.tdf, the track's TerrainDataFile: the common one counts"));
    EXPECT_THAT(trace, testing::ContainsRegex("ground \"GRASS\" .*its surface has no DRY \\(.*terrain.tdf"));
    const size_t first = trace.find("The ground \"ROAD\"");
    ASSERT_NE(first, std::string::npos);
    // Many triangles can lie on the same ground, but the message about it may come once.
    EXPECT_EQ(trace.find("The ground \"ROAD\"", first + 1), std::string::npos);
}

TEST(SpecialFX, GoesOnWithoutATerrainFile) {
    const DataRoot root;
    specialFX->Init();
    EXPECT_THAT(root.ReadTrace(), testing::ContainsRegex("Could not open .*terrain.tdf"));
    EXPECT_TRUE(specialFX->materials.empty());
    // Update has to cope with an empty material list.
    specialFX->Update();
}

}  // namespace

// The living road of Larkfield: its points, what cars and rain do to it, its events, files and look.
#include <gmock/gmock.h>

#include <set>

#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "collision/trackheight.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "render/renderdevice.h"
#include "scene/scene.h"
#include "support/picture.h"
#include "support/session.h"
#include "tyre/tirebrand.h"
#include "vehicle/groundpoint.h"
#include "vehicle/vehicle.h"
#include "world/road/gripline.h"
#include "world/road/roadsurface.h"
#include "world/road/roadvalues.h"
#include "world/road/roadwiper.h"
#include "world/sky/weathergfx.h"
#include "world/weather/weather.h"
#include "world/weather/weatherschedule.h"

using testing::HasSubstr;

namespace {

// Loads whole sessions on a track and checks the road from several sides: its points against the
// collision mesh, its bytes after driving, rain and restarts, its events, its files and its drawn
// picture. Several tests set up a race, load, run, and then count the points of weather->roadCells
// whose byte passes a level; others write bytes there and follow them to a vertex colour or a
// file. The road hangs off global objects, so it can be reached only once Load has succeeded, and
// settings are made before the load that reads them.
constexpr size_t groove = RoadChannel::groove, marbles = RoadChannel::marbles, water = RoadChannel::water;

struct LivingRoad : testing::Test {
    Session session;
    // Looked up anew on each call, because a test may unload the session and load another; a kept
    // reference would then point at the old road.
    static WetRoad& Road() { return *weather->gfx->wetRoad; }
    // The comparison is strict: level 0 counts points with the least trace of the channel, level
    // 254 just those that are full.
    static int CountAbove(size_t channel, int level) {
        return int(std::ranges::count_if(weather->roadCells,
                                         [&](const RoadCell& cell) { return cell[channel] > level; }));
    }
    // Static and public, so that the picture test, which has a session of its own and not this
    // fixture, can call it too.
    static uint32_t GetFirstColor() {
        return weather->gfx->scene.FindInstance("RACESURFACE_ROAD0")->meshes[0]->vertices[0].color;
    }
};

TEST_F(LivingRoad, HasOnePointForTheVerticesOfAPlace) {
    ASSERT_TRUE(session.Load());
    for (const CollisionTriangle& triangle : TrackCollisionMesh.triangles) {
        const bool isRoad =
            TrackCollisionMesh.sources[triangle.source].instanceName.starts_with("RACESURFACE");
        ASSERT_EQ(bool(triangle.flags & CollisionTriangleAttributes::wetRoad), isRoad);
        for (const uint32_t corner : triangle.vertices) {
            const CollisionVertex& vertex = TrackCollisionMesh.vertices[corner];
            // The test for isRoad comes first and cuts the expression short, so surfaceCell is
            // used as an index for road triangles alone.
            ASSERT_TRUE(!isRoad ||
                        (Vec3(vertex.surface) - Road().GetPoints()[vertex.surfaceCell]).Length() < 0.2);
        }
    }

    Scene scene;
    Instance* const instance = scene.CreateEmptyInstance("MY_RACESURFACE", 0);
    ASSERT_TRUE(instance);
    // Places the vertices at 3, 3.005, 3.001 and 3.02 on each axis. The first three are near
    // enough to share one point, the last is not, so four vertices must give two cells.
    for (const float shift : {0.0f, 0.005f, 0.001f, 0.02f}) {
        Mesh& mesh = *instance->meshes.emplace_back(std::make_unique<Mesh>());
        mesh.vertices.emplace_back().position = Vec3{1, 1, 1} * (3 + shift);
    }
    Road().Clear();
    WetRoad road(scene);
    ASSERT_EQ(road.Init(), 0);
    ASSERT_EQ(road.cells, std::vector(2, cleanRoadCell));
    road.cells[0][groove] = 255;
    // A full groove byte takes red from 255 to 0. The three vertices that share cell 0 must all
    // turn to that colour, though each belongs to another mesh, while the fourth stays white.
    road.ApplyVertexBytes(WetRoad::allPoints, 0, road.cells);
    for (size_t i = 0; i < 4; ++i)
        EXPECT_EQ(instance->meshes[i]->vertices[0].color, i < 3 ? 0xFF00FFFF : 0xFFFFFFFF);
}

TEST_F(LivingRoad, IsWipedOnlyWhereAVehicleDrives) {
    session.SetUpRace(0, 1);
    ASSERT_TRUE(session.Load());
    const std::span<const Vec3> points = Road().GetPoints();
    const Vec3 start = session.Car().position;  // the car stands on a straight along z
    // Byte b stands for b * 0x010101 on the finer scale of RoadValue, so 128 becomes 8421504. The
    // values start exactly there, in mid-range, which leaves room to see both rises and drops.
    constexpr int half = 128 * 0x010101;
    RoadValues values(std::vector<RoadCell>(points.size(), {128, 128, 128, 99}));
    RoadWiper wiper(TrackCollisionMesh);
    VehicleTrail trail;
    // How far to the side of the car the road has changed.
    const auto findChanged = [&](size_t channel, int sign) {
        // Sign 1 picks points that rose and -1 points that fell. The straight runs along z, so the
        // difference in x alone is the distance to the side.
        std::set<float> places;
        for (size_t point = 0; point < points.size(); ++point)
            if ((values.At(channel, point).Get() - half) * sign > 0) places.insert(points[point].x - start.x);
        return places;
    };

    // A car that is put down, trembles on its place or is put elsewhere leaves no trail.
    for (const Vec3& offset : {Vec3{0, 0, -90}, {0.0005f, 0, -90}, {0, 0, -90.0005f}, {0, 0, -45}, {0, 0, 0}})
        wiper.WipeVehicle(values, trail, start + offset, {});
    EXPECT_THAT(findChanged(groove, 1), testing::IsEmpty());

    // The trail still holds the last position from above, at offset 0, so the first step is one
    // metre long like those after it. That lies between the trembling of 0.0005 and the jumps of
    // 45, which left nothing.
    for (int metre = 1; metre < 30; ++metre)
        wiper.WipeVehicle(values, trail, start - Vec3{0, 0, float(metre)}, {-1, 0, -50});
    // Each holds for an empty set as well, so the check for emptiness is needed to prove that the
    // car wiped anything.
    const auto inPath =
        testing::AllOf(testing::Not(testing::IsEmpty()), testing::Each(testing::FloatNear(0, 2.3f)));
    EXPECT_THAT(findChanged(groove, 1), inPath);
    EXPECT_THAT(findChanged(water, -1), inPath);
    EXPECT_THAT(findChanged(marbles, -1), inPath);
    // The range runs from -0.1 to 5.3, so new marbles lie on one side of the car only, while those
    // in its path became fewer.
    EXPECT_THAT(findChanged(marbles, 1), testing::AllOf(testing::Not(testing::IsEmpty()),
                                                        testing::Each(testing::FloatNear(2.6f, 2.7f))));
}

TEST_F(LivingRoad, GathersRubberThatTyresFeelAndThatStaysForTheNextSession) {
    session.SetUpRace(5, 3);
    session.stepsPerFrame = 80;
    ASSERT_TRUE(session.Load());
    session.HandPlayerToAI();
    ASSERT_TRUE(session.RunUntil([&] { return session.Car().GetSpeed() > 30; }, 60));
    session.Run(3);
    // Remembers a spot the car has just driven over. The car then drives on, and the spot is
    // probed afterwards for the grip state that tyres get from the triangle there.
    const Vec3d passed(session.Car().position);
    session.Run(12);
    EXPECT_GT(FindRoadState(*QueryTrackGroundHeight(passed, 1).triangle).groove, 0.05);
    // Rubber has to stay in a narrow band: if a quarter of the points or more were above 20, it
    // would be spreading over the road instead of following the cars.
    const int rubbered = CountAbove(groove, 20);
    EXPECT_LT(rubbered, int(weather->roadCells.size() / 4));
    EXPECT_EQ(CountAbove(water, 0), 0);

    session.Restart();
    session.Run(5);
    // The second session has run for a much shorter time than the first, so a higher count means
    // that it began with the old rubber and added to it.
    EXPECT_GT(CountAbove(groove, 20), rubbered);
}

TEST_F(LivingRoad, IsDryAgainInTheNextSessionOfADryDayAndKeepsItsRubber) {
    session.SetUpWeekend(5, 3);
    session.stepsPerFrame = 80;
    playerFile->Current().weather.SetClamped(WeatherSetting::scripted);
    ASSERT_TRUE(session.Load([] {
        // The order matters: fill gives every list dry weather, and the practice list is replaced
        // with rain afterwards. The other way round the rain would be lost.
        weatherSchedule.lists.fill({{.Temperature = 20}});
        weatherSchedule.lists[WeatherSchedule::practice] = {
            {.Sky = 8, .RainChange = 100, .RainDensity = 2, .Temperature = 20}};
    }));
    session.Run(60);
    const int points = int(weather->roadCells.size());
    // Makes sure that the road was really wet, since the check for a dry road in the race would
    // otherwise prove nothing.
    ASSERT_GT(CountAbove(water, 100), points / 2);
    for (RoadCell& cell : Road().cells) cell[groove] = 255;
    Road().notify(WetRoad::Access::beforeLoad);
    Road().notify(WetRoad::Access::afterLoad);

    while (!game->IsRaceSession()) ASSERT_TRUE(session.Advance());
    EXPECT_EQ(CountAbove(water, 0), 0);
    // With a level of 254 this asks for a byte of 255 at every point, so drying between the
    // sessions must not take off any of the rubber written above.
    EXPECT_EQ(CountAbove(groove, 254), points);
    for (int i = 0; i < 6; ++i)
        EXPECT_FALSE(session.Car(i).tireBrand->GetCompound(session.Car(i).wheels[0].compound)->WetWeather)
            << i;
}

TEST_F(LivingRoad, GetsWetUnderTheOpenSkyAndItsReplayShowsThat) {
    session.SetUpRace(0, 1);
    playerFile->Current().weather.SetClamped(WeatherSetting::scripted);
    weatherSchedule.lists.fill({{.Sky = 8, .RainChange = 100, .RainDensity = 2, .Temperature = 15}});
    playerFile->griplineSystem.current = false;  // this only leaves the road's state out of the picture
    session.stepsPerFrame = 400;
    ASSERT_TRUE(session.Load());
    session.HandPlayerToAI();
    const int points = int(weather->roadCells.size());
    ASSERT_TRUE(session.RunUntil([&] { return CountAbove(water, 100) > points * 0.9; }, 60));
    EXPECT_LT(CountAbove(water, 0), points) << "the garages stay dry";
    // A copy, because the cells go on changing while the session runs and are replaced when it is
    // loaded again. The time belongs to this copy and later finds the same moment in the replay.
    const std::vector<RoadCell> live = weather->roadCells;
    const double time = session.Time();
    // Runs on a little, so that the recording reaches beyond the moment that is compared.
    session.Run(2);

    session.Unload();
    ASSERT_TRUE(session.Load([] {
        replayMan->playbackFile = replayMan->lastSavedName;
        replayMan->state = ReplayMan::playback;
    }));
    ASSERT_TRUE(session.RunUntil([&] { return replayMan->GetTargetTime() > time - 0.5; }, time + 5));
    int largestDifference = 0;
    for (size_t point = 0; point < live.size(); ++point)
        largestDifference =
            std::max(largestDifference, std::abs(Road().replayCells[point][water] - live[point][water]));
    // Coarse blocks hold only multiples of 17, so 17 is one step of their scale. A replay may be
    // off by that much at any point.
    EXPECT_LE(largestDifference, 17);
    // The replay keeps its water in replayCells; the cells of the live session must not be touched
    // by it.
    EXPECT_EQ(CountAbove(water, 0), 0);
}

TEST_F(LivingRoad, TakesOnlySoundEventsOfItsSession) {
    ASSERT_TRUE(session.Load());
    Road().manual.marbles = true;  // so the road sends no events of its own
    Road().ApplyManualValues();
    EXPECT_EQ(GetFirstColor(), 0xFFFF00FF);
    // Builds a sound event, makes one change to it and tells whether water reached the road, so
    // that each refusal has a single cause.
    const auto isTaken = [&](void (*change)(GameEvent&)) {
        RoadValues wet(std::vector<RoadCell>(1000, {0, 0, 255, 99}));
        GameEvent event{};
        // BuildPayload runs as an argument, so the payload is already filled when Init begins, and
        // Init has to leave those bytes alone.
        event.Init(Delivery::reliable, EventCategory::misc, 0, MiscEvent::Gripline,
                   int(wet.BuildPayload(std::span(event.payload).first<384>())));
        change(event);
        weather->ReceiveGripline(event);
        weather->GriplineStep(1, 6);
        return CountAbove(water, 0) > 0;
    };
    // The spoilt events must come before the sound one: water from an accepted event would stay on
    // the road and make every later call report true.
    EXPECT_FALSE(isTaken([](GameEvent& event) { ++event.session; }));
    EXPECT_FALSE(isTaken([](GameEvent& event) { --event.payloadLength; }));
    EXPECT_FALSE(isTaken([](GameEvent& event) { event.payloadLength = 396; }));
    EXPECT_FALSE(isTaken([](GameEvent& event) { event.payload[2] = 0xFF; }));
    EXPECT_FALSE(isTaken([](GameEvent& event) { event.time = NAN; }));
    EXPECT_THAT(session.ReadTrace(), HasSubstr("Gripline event is damaged"));
    EXPECT_TRUE(isTaken([](GameEvent&) {}));
}

TEST_F(LivingRoad, ComesBackFromItsFile) {
    const std::string name = "Forgeyard\\Locations\\Larkfield\\DefaultGripline.bin";
    session.SetUpRace(0, 1);
    ASSERT_TRUE(session.Load());
    EXPECT_FALSE(Road().LoadGripline());
    std::vector<RoadCell>& cells = weather->roadCells;
    // The groove byte counts 1, 2, 3 and wraps to 0 after 255. Neighbouring points thus differ,
    // and cells read back in another order or shifted by one would be noticed.
    for (size_t point = 0; point < cells.size(); ++point) cells[point] = {uint8_t(point + 1), 7, 0, 99};
    const std::vector<RoadCell> saved = cells, clean(cells.size(), cleanRoadCell);
    ASSERT_TRUE(Road().SaveGripline());
    // These two bytes open a gzip file. Read gives the file as it lies on the disk, while
    // ReadWholeFile gives the unpacked content, whose exact size is checked next.
    EXPECT_TRUE(session.Read(name).starts_with("\x1F\x8B"));
    const std::string content = ReadWholeFile(name).value();
    EXPECT_EQ(content.size(), 14 + 4 * cells.size());
    EXPECT_EQ(content.substr(0, 10), std::string("0.113\0\4\0\0\0", 10));

    cells = clean;
    ASSERT_TRUE(Road().LoadGripline());
    EXPECT_EQ(GetFirstColor(), GetRoadColor(saved[0]));
    session.Run(2);  // the session goes on from the loaded state
    EXPECT_EQ(cells, saved);

    cells = clean;
    // One copy lacks its last byte, one carries another version text, and one has a changed byte
    // in the last four of the 14 header bytes. After each the cells must still be clean, so a
    // failed load may not leave half a road behind.
    for (const std::string& damaged : {content.substr(0, content.size() - 1), "0.114" + content.substr(5),
                                       std::string(content).replace(12, 1, "\1")}) {
        session.Write(name, damaged);
        EXPECT_FALSE(Road().LoadGripline());
        EXPECT_EQ(cells, clean);
    }
    EXPECT_THAT(session.ReadTrace(), HasSubstr("DefaultGripline.bin is damaged"));
}

TEST_F(LivingRoad, UsesItsShadowCacheAndMakesADamagedOneAnew) {
    ASSERT_TRUE(session.Load());
    const std::string name = MakePath(Folder::log, "CBash\\Larkfield.rrshd");
    const std::string made = ReadWholeFile(name).value();
    ASSERT_EQ(made.size(), 417 + 4 * weather->roadCells.size());
    const auto loadWith = [&](const std::string& content) {
        session.Unload();
        EXPECT_TRUE(WriteBinaryFile(name, content) && session.Load());
        return ReadWholeFile(name);
    };
    // The changed byte belongs to the word of the last point and leaves the length right, so the
    // file is accepted. Finding it unchanged after the load shows that the shade was read and not
    // computed again.
    const std::string changed = made.substr(0, made.size() - 1) + "x";
    EXPECT_TRUE(loadWith(changed) == changed);
    // 500 bytes hold the whole head of 417 and a part of the words. The shade is then made anew
    // and must equal the first one byte for byte.
    EXPECT_TRUE(loadWith(made.substr(0, 500)) == made);
    EXPECT_THAT(session.ReadTrace(), HasSubstr("Larkfield.rrshd is damaged"));
}

// From left to right: standing water, a damp lane, the dry line with its rubber, and marbles.
TEST(RoadPicture, ShowsWaterRubberAndMarbles) {
    Session session(1, {}, Session::inSmallWindow);
    config->UseHDRProcess = config->UsePostFX = false;
    ASSERT_TRUE(session.Load());
    session.Run(0.02);
    WetRoad& road = *weatherGfx->wetRoad;
    // Water of 255 and of 127 are both painted because they look different: up to 127 only blue
    // fades, beyond that alpha does. No Run follows, so the simulation cannot alter the painted
    // cells before they are drawn.
    for (size_t point = 0; point < road.cells.size(); ++point) {
        const float x = road.GetPoints()[point].x;
        road.cells[point] = x < -3   ? RoadCell{0, 0, 255, 0}
                            : x < -1 ? RoadCell{0, 0, 127, 0}
                            : x < 2  ? RoadCell{255, 0, 0, 0}
                                     : RoadCell{0, 255, 0, 0};
    }
    View& view = *cameraManager->GetActiveView();
    view.SetPositionAndOrientation(-Vec3{0, 2.5f, -60}, {0, 0, 0});
    for (int frame = 0; frame < 120; ++frame) weather->gripline->UploadVertexBytes();
    weatherGfx->scene.Render(false);
    renderDevice->Present();
    const platform::ImageRef picture = platform::CreateSystemImage({.width = 320, .height = 120});
    // The rectangle is 320 by 120 like the image, so pixels are copied one to one. It is taken
    // from the front buffer, which is why Present has to come first.
    const platform::Rect lowerHalf{0, 120, 320, 240};
    ASSERT_TRUE(platform::CopyPixels({picture}, nullptr, {renderDevice->GetD3DDevice()->GetFrontBuffer()},
                                     &lowerHalf, platform::Filter::none));
    ExpectPicture(picture, "world/pictures/road");

    const uint32_t color = LivingRoad::GetFirstColor();
    weatherGfx->switches.griplineSystem = false;
    // The painted cells leave red at 0 or 255, while a groove of 99 would make it 156. An upload
    // that ignored the switch would therefore show in the first colour.
    std::ranges::fill(road.cells, RoadCell{99, 99, 99, 0});
    for (int frame = 0; frame < 120; ++frame) weather->gripline->UploadVertexBytes();
    EXPECT_EQ(LivingRoad::GetFirstColor(), color) << "the player does not want to see it";
}

}  // namespace

/*
 * Checks what the world shows after the simulation has run: turning objects, the choice of cars to
 * draw, the player's steering and a lost wing. Most tests load a session, change the state of the
 * cars or the input, let time pass and read the result from the scene. The row of cars moves only
 * the graphics and asks for the choice directly. The tests of the loading screens do without a
 * session: they enter the video manager themselves and read colours from the front buffer.
 */
#include "world/render.h"

#include <gmock/gmock.h>

#include "collision/objects/looseobjects.h"
#include "collision/trackheight.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "foundation/units.h"
#include "game/dynman.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "render/renderdevice.h"
#include "scene/scene.h"
#include "support/picture.h"
#include "support/session.h"
#include "support/testinput.h"
#include "vehicle/vehicle.h"
#include "world/scenemovers.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

namespace {

// The number is in turns per minute: 30 gives 30 * 2 pi / 60 = pi radians per second, so P90, a
// quarter turn, takes 0.5 s, and D2 is the pause. With no underscore after the number the factor 2
// pi is missing, and 12 gives 12 / 60 = 0.2. Without an axis letter the axis is y. At speed 0 the
// run time stays at 1e12 instead of being divided by zero.
TEST(Rotator, TakesItsMotionFromItsName) {
    const struct {
        const char* name;
        int axis;
        float speed, runTime, pause;
    } cases[] = {{"ROTATEY30_P90_D2", 1, piF, 0.5f, 2},
                 {"ROTATEX12", 0, 0.2f, 1e12f, 0},
                 {"MILL_ROTATEZ-60_", 2, -2 * piF, 1e12f, 0},
                 {"ROTATE0_P90", 1, 0, 1e12f, 0}};
    for (const auto& c : cases) {
        Rotator rotator;
        rotator.ReadName(c.name);
        EXPECT_EQ(rotator.axis, c.axis) << c.name;
        EXPECT_FLOAT_EQ(rotator.speed, c.speed) << c.name;
        EXPECT_FLOAT_EQ(rotator.runTime, c.runTime) << c.name;
        EXPECT_EQ(rotator.pause, c.pause) << c.name;
    }
}

TEST(Render, TurnsRotatorsWithTheSimulationTime) {
    Session session(1, [](StartFolder& folder) {
        const char* scene = "Forgeyard\\Locations\\Larkfield\\Larkfield.scn";
        std::string text = folder.Read(scene);
        for (const char* name : {"ROTATEZ6_", "ROTATEY30_P30_D1"})
            text += FormatText("INSTANCE=%s {\nMOVEABLE=TRUE\nMESHFILE=STAND.GMT\n}\n", name);
        folder.Write(scene, text);
    });
    ASSERT_TRUE(session.Load());
    session.Run(2);
    const Scene& scene = *vidMan->trackScene;
    // Six turns per minute are 0.628 radians per second, which makes 1.26 after 2 s.
    EXPECT_NEAR(scene.FindInstance("ROTATEZ6_")->GetOrientation().z, 1.26, 0.05);
    // A turn of 30 degrees takes 1/6 s and the pause 1 s. Within 2 s there are two turns, the
    // second ending at about 1.33 s, and the object rests at 60 degrees.
    EXPECT_NEAR(scene.FindInstance("ROTATEY30_P30_D1")->GetOrientation().y, piF / 3, 0.001) << "two turns";
}

TEST(Render, ChangesTheWantedFramerateOnceForEachPress) {
    Session session;
    ASSERT_TRUE(session.Load());
    // Holds the controls for 0.1 s and then lets go for as long, so each call is one complete
    // press. The release matters: without it the next call would find the control already down.
    const auto press = [&](std::initializer_list<Control> controls) {
        for (const bool down : {true, false}) {
            for (const Control control : controls) HoldControl(control, down);
            session.Run(0.1);
        }
        return playerFile->autoDetailFramerate.current;
    };
    EXPECT_EQ(press({CC_BiasRearward}), 0);
    HoldKey(ScanCode::leftCtrl, true);
    EXPECT_EQ(press({CC_BiasRearward}), 1);
    // Both directions at once cancel each other and leave the setting at 1.
    EXPECT_EQ(press({CC_BiasRearward, CC_BiasForward}), 1);
    EXPECT_EQ(press({CC_BiasForward}), 0);
}

// The cars stand in a row, 10 m apart; the viewed one is the first.
struct RowOfCars : testing::Test {
    static constexpr int count = 12;
    Session session;

    void SetUp() override {
        // The first number counts the opponents, so with the player there are twelve cars.
        session.SetUpRace(count - 1, 1);
        ASSERT_TRUE(session.Load());
        for (int i = 0; i < count; ++i) Put(i, float(i) * 10);
    }
    // Moves only what is drawn. No simulation step may run between this and the check, or the
    // cars' real places could come back.
    void Put(int car, float x) { session.Car(car).graphics->SetVehicleTransform({}, {x, 0, 0}, {}); }
    // Makes the choice anew and gives one letter for each car in order, x for drawn and - for
    // hidden.
    std::string ListDrawn() {
        render->UpdateVisibleVehicles();
        std::string drawn;
        for (int i = 0; i < count; ++i)
            drawn += session.Car(i).graphics->body.instance->IsRendered() ? 'x' : '-';
        return drawn;
    }
};

TEST_F(RowOfCars, OnlyTheNearestAreDrawn) {
    EXPECT_EQ(ListDrawn(), "xxxxxxxxxxxx");
    playerFile->maxVisibleVehicles.current = 8;
    EXPECT_EQ(ListDrawn(), "xxxxxxxx----");
    // Car 7 stands at 70 and is drawn. At 68 car 11 is nearer by 2, but a car that is already
    // shown keeps its place against so small a lead, which prevents flicker between two that are
    // about equally far.
    Put(11, 68);
    EXPECT_EQ(ListDrawn(), "xxxxxxxx----") << "a little nearer is not enough";
    // At 5 only the viewed car is nearer, so car 11 comes in and car 7, the farthest of those
    // shown, goes.
    Put(11, 5);
    EXPECT_EQ(ListDrawn(), "xxxxxxx----x");
    // Half of 8 would be 4, but the limit stops at 6: cars 0 to 4 and car 11.
    vidMan->detailScale = 0.5f;
    EXPECT_EQ(ListDrawn(), "xxxxx------x") << "never fewer than six";
}

TEST_F(RowOfCars, OneThatIsNotShownCastsNoShadow) {
    // One mesh registered as a caster is enough to count. The shadow is asked for apart from the
    // drawing, since a hidden car could otherwise leave its shadow on the road.
    const auto castsShadow = [&] {
        return std::ranges::any_of(session.Car(3).graphics->body.instance->meshes, [](const auto& mesh) {
            return (mesh->flags & Mesh::registeredCaster) != 0;
        });
    };
    EXPECT_EQ(ListDrawn(), "xxxxxxxxxxxx");
    EXPECT_TRUE(castsShadow());
    session.Slot(3).SetShown(false);
    EXPECT_EQ(ListDrawn(), "xxx-xxxxxxxx");
    EXPECT_FALSE(castsShadow());
}

TEST_F(RowOfCars, SmokeFindsThoseAroundIt) {
    // The search works on the list that this call sorts, so it has to come first and again after
    // cars have moved.
    specialFX->SortVehiclesForFlow();
    const auto near = specialFX->FindVehiclesNear(25, 15);
    ASSERT_EQ(near.size(), 3u);
    EXPECT_EQ(near.front().vehicle, &session.Car(2));
    // The last car stands at 110. A place far beyond it gives an empty range.
    EXPECT_TRUE(specialFX->FindVehiclesNear(500, 15).empty());
}

TEST(Render, ShowsThePlayersSteering) {
    Session session;
    session.SetUpRace(0, 1);
    ASSERT_TRUE(session.Load());
    TestWheel wheel;
    wheel.Drive(0.5, 0, 1);
    session.Run(1);
    const VehicleGraphics& car = *session.Car().graphics;
    const Instance& shown = *vidMan->trackScene->FindInstance("WHEEL", car.body.instance);
    // The car's right is -x.
    EXPECT_LT(RotateVector({0, 1, 0}, shown.transform.matrix).x, -0.5f) << "the top of the steering wheel";
    EXPECT_LT((car.wheels[0].spindle.orientation * Vec3(0, 0, -1)).x, -0.05f) << "the front of a front wheel";
    for (const WheelGraphics& each : car.wheels) {
        // The tyre's position is relative to the car, so it goes to world coordinates before the
        // road below it is looked up. The expected height of 0.3 is the tyre's radius.
        const Vec3 hub = car.ToWorld(each.tyre.instance->GetPosition());
        EXPECT_NEAR(hub.y - QueryTrackGroundHeight(Vec3d(hub), 1).height, 0.3, 0.025)
            << "it stands on the road";
    }
}

TEST(Render, LeavesALostWingOnTheRoadAndTakesAPictureOfIt) {
    Session session(1, {}, Session::inSmallWindow);
    session.SetUpRace(0, 1);
    session.stepsPerFrame = 200;
    ASSERT_TRUE(session.Load());
    const Scene& scene = *vidMan->trackScene;
    EXPECT_TRUE(scene.shadowMaps && scene.FindView("MAINVIEW")->mask == ~0u)
        << "the choice of shadows hides no objects";
    VehiclePart& wing = session.Car().graphics->rearWing;
    // The wing is first taken off the car and then launched as a loose part, 2.5 to the side and
    // 0.5 up, with the session's present time as its start.
    session.Car().DetachPart(Vehicle::rearWingPart);
    PartLaunch launch;
    launch.time = float(session.Time());
    launch.position = Vec3d(session.Car().position + Vec3(2.5f, 0.5f, 0));
    SpawnVehiclePart(0, Vehicle::rearWingPart, session.Car().damage.rearWing.massInertia, launch);
    session.Run(2);
    EXPECT_TRUE(wing.IsDetached());
    const Vec3 place = wing.instance->GetPosition();
    // It may slide or tumble a little but has to stay near where it was launched, and at most 0.5
    // from the height of the road.
    EXPECT_LT((place - Vec3(launch.position)).Length(), 1.5);
    EXPECT_NEAR(place.y, QueryTrackGroundHeight(Vec3d(place), 1).height, 0.5);

    TapControl(CC_Screenshot);
    session.Run(1);
    DirectoryScan pictures;
    pictures.Scan("GRAB_*", MakePath(Folder::screenshots));
    EXPECT_EQ(pictures.Count(), 1);
}

struct Screens : testing::Test {
    DataRoot root;

    void SetUp() override {
        root.AddExampleContent();
        config->CustomVidRes = {320, 240};
        playerFile->sceneFile.Set(MakePath(Folder::locations, "Larkfield\\Larkfield.scn"));
        // The screen size and the scene file are set before entering, because no session does it
        // here. Tests of this fixture stop if entering fails.
        ASSERT_EQ(vidMan->Enter(), 0);
    }
    void TearDown() override {
        vidMan->Post();
        vidMan->Exit();
    }
    static uint32_t ColorAt(int x, int y) {
        // Masks out the top byte, so that only the colour is compared.
        return GetPixel(renderDevice->GetD3DDevice()->GetFrontBuffer(), x, y) & 0xFFFFFF;
    }
};

TEST_F(Screens, TheLoadingBarOnlyGrowsOverTheTracksPicture) {
    constexpr int barRow = 230;
    // This file has a picture's name but no picture in it. The track's blue one must still appear.
    root.Write("Forgeyard\\Locations\\Larkfield\\Larkfield_LOADING2.JPG", "no picture");
    vidMan->SetLoadingBarLayout();
    VidMan::LoadingScreen(0.5f, true);
    // A smaller fraction doesn't draw the bar back. At 320 wide, 0.5 ends at 160: column 150 is
    // filled and 170 isn't.
    VidMan::LoadingScreen(0.2f, false);
    EXPECT_EQ(ColorAt(150, barRow), 0xF4C430u);
    EXPECT_NE(ColorAt(170, barRow), 0xF4C430u);
    EXPECT_GT(ColorAt(120, 120) & 0xFF, 0x30u) << "the picture is blue";

    VidMan::LoadingScreen(1, false);
    contentSettings.ReadText("Loading Bar Color = 255", "mod");
    // The colour is set before a call with true, which begins a new bar. At 0.1 it reaches column
    // 32, so column 30 is just inside.
    VidMan::LoadingScreen(0.1f, true);
    EXPECT_EQ(ColorAt(30, barRow), 0x0000FFu);

    VidMan::LoadingScreen(1, false);
    contentSettings.Clear();  // another mod leaves the bar's colour to the player
    playerFile->loadingBarColor.SetClamped(0x00FF00);
    VidMan::LoadingScreen(0.1f, true);
    EXPECT_EQ(ColorAt(30, barRow), 0x00FF00u);
}

TEST_F(Screens, ShowsAStillPicture) {
    EXPECT_FALSE(vidMan->ShowImage("nothing.tga", 0, false));
    // After the missing file the gamma ramp is black, and after the picture that loads it is the
    // identity.
    EXPECT_EQ(render->gammaRamp, GammaRamp::black);
    EXPECT_TRUE(vidMan->ShowImage(MakePath(Folder::vehicles, "Wren\\PLAIN.TGA"), 0, true));
    EXPECT_EQ(render->gammaRamp, GammaRamp::identity);
    EXPECT_EQ(ColorAt(10, 10), 0xFFFFFFu);
}

}  // namespace

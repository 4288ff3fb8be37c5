/*
 * Tests the sky, its fog, the sun's light and the rain, from date arithmetic and settings files up
 * to whole pictures. Where a Session is used it is loaded first, since the tests then reach their
 * objects through globals such as weatherGfx and cameraManager. They set a public field or a time,
 * run an update or a draw, and read the outcome from the scene, the sun or the atmosphere. The
 * picture tests choose weather and time, render, and compare the presented image with a stored
 * one.
 */
#include <gmock/gmock.h>

#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "render/renderdevice.h"
#include "render/shaders/shader.h"
#include "scene/scene.h"
#include "support/picture.h"
#include "support/session.h"
#include "world/sky/raindrops.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/skyresourceloader.h"
#include "world/sky/sunocclusion.h"
#include "world/sky/weathergfx.h"
#include "world/weather/weather.h"

using platform::LocalTime;
using testing::HasSubstr;

namespace {

// 1900 is no leap year and 2400 is one, by the Gregorian rule for centuries. The last case starts
// before 1582: the year is raised to 1582, month and day are kept, and then the day is added.
TEST(SkyTime, FarYearsKeepTheirOwnLeapDays) {
    const struct {
        LocalTime from, aDayLater;
    } cases[] = {{{1900, 2, 28}, {1900, 3, 1}},
                 {{2400, 2, 28}, {2400, 2, 29}},
                 {{1950, 12, 31}, {1951, 1, 1}},
                 {{2012, 2, 28}, {2012, 2, 29}},
                 {{1400, 5, 1}, {1582, 5, 2}}};
    for (const auto& c : cases) EXPECT_EQ(GetLaterTime(c.from, 86400), c.aDayLater) << c.from.year;
}

TEST(SkyResources, AreFoundWithAnySeparators) {
    DataRoot root;
    root.Write("Core/sky/Settings/a.sky", "brightness = 2 # twice");
    const SkyResourceLoader loader("Core//sky\\");
    EXPECT_THAT(loader.List("Settings"), testing::ElementsAre("a.sky"));
    // The text has 22 characters. With true as the second argument a zero is appended, which makes
    // 23 and lets the buffer be read as a C string.
    EXPECT_EQ(loader.Load("/Settings\\\\a.sky", false).value().size(), 22u);
    const std::vector<char> text = loader.Load("Settings/a.sky", true).value();
    EXPECT_EQ(text.size(), 23u);
    EXPECT_EQ(text.back(), 0);
    EXPECT_FALSE(loader.Load("b.sky", true));

    platform::Atmosphere air;
    // Initialize fails with nothing but this one file to load from, yet the settings are read by
    // then, without the remark after the hash sign.
    EXPECT_FALSE(air.Initialize(loader));
    EXPECT_EQ(air.GetNumber("brightness"), 2);
}

TEST(Sky, FollowsTheClockInSteps) {
    Session session;
    ASSERT_TRUE(session.Load());
    WeatherGfx& gfx = *weatherGfx;
    SkyRenderer& sky = *gfx.sky;
    const auto& told = sky.GetAtmosphere()->conditions;
    const Light& sun = *gfx.scene.GetSun();
    sky.SetTimeOfDaySeconds(13 * 3600 + 5 * 60);
    sky.dirty = true, sky.turbidity = 25;
    gfx.Restart();
    sky.Update(0);
    // After a restart and one update the sky stands 11 seconds before the set time. The second
    // update reaches 13:05:00, which the label shows an hour ahead.
    EXPECT_EQ(sky.GetTimeOfDaySeconds(), 13 * 3600 + 5 * 60 - 11);
    sky.Update(0);
    // Turbidity is held between 1.8 and 20 on its way to the atmosphere: 25 arrives as 20, and the
    // 1 set below as 1.8.
    EXPECT_EQ(told.turbidity, 20);
    EXPECT_EQ(sky.GetTimeLabel(), " label='Time 14:05:00.00'");
    // The light shines away from the sun, so its direction and the direction to the sun cancel
    // out.
    EXPECT_LT((sun.GetDirection() + gfx.GetSunDirection(gfx.GetTime())).Length(), 1e-4);

    sky.turbidity = 1;
    // 9.5 seconds are too few for a step: the displayed clock moves on while the atmosphere still
    // has second 0. At 11 seconds it gets the new time and the new turbidity together.
    sky.Update(9.5);
    EXPECT_EQ(sky.GetDisplayedClock().seconds, 9.5);
    EXPECT_EQ(told.time.seconds, 0);
    sky.Update(11);
    EXPECT_EQ(told.time.seconds, 11);
    EXPECT_EQ(told.turbidity, 1.8);

    constexpr double night = 11.5 * 3600;
    EXPECT_EQ(gfx.GetDayLight(-5), 1);
    EXPECT_LT(gfx.GetDayLight(night), 0.15);
    // One second before a full day is over, daylight is back at its first value, so the cycle
    // closes without a jump.
    EXPECT_NEAR(gfx.GetDayLight(86399), gfx.GetDayLight(0), 0.001);
    const Vec3 dayColor = sun.GetColor(2);
    // Disabled, the sky keeps the sun's daytime colour even when it is updated to the night.
    // Enabled again, the same update brings the dark.
    sky.enabled = false;
    sky.Update(night);
    EXPECT_EQ(sun.GetColor(2), dayColor);
    sky.enabled = true;
    sky.Update(night);
    EXPECT_FALSE(gfx.IsSunUp());
    EXPECT_LT(gfx.scene.GetAmbientColor().y, 0.25);
}

TEST(Sky, GivesTheFogTheColorOfTheHorizon) {
    Session session;
    ASSERT_TRUE(session.Load());
    session.Run(0.1);
    SkyRenderer& sky = *weatherGfx->sky;
    Scene& scene = weatherGfx->scene;
    const View& view = *cameraManager->GetActiveView();
    sky.fogOverride = 0;
    sky.ApplyFog(view);
    const Vec3 horizon = scene.GetFogColor();
    EXPECT_GT(horizon.z, horizon.x);

    // Negative parts are cut off before the colour is scaled to the horizon's brightness: {1, 0,
    // -1} becomes {1, 0, 0} and then {length, 0, 0}. Scaling first would leave about 0.71 of the
    // length.
    sky.fogOverride = 1, sky.fogOverrideColor = {1, 0, -1};
    sky.ApplyFog(view);
    EXPECT_LT((sky.GetFogColor() - Vec3{horizon.Length(), 0, 0}).Length(), 0.001);

    sky.fogMode = Scene::fogNone;
    sky.ApplyFog(view);
    EXPECT_EQ(scene.GetFogMode(), Scene::fogNone);
    EXPECT_EQ(sky.GetAtmosphere()->GetFog().density + sky.GetAtmosphere()->haze.density, 0);
}

TEST(Sky, SideScreensHaveTheFogOfTheMainOneInTheFrameOfACutToo) {
    Session session;
    ASSERT_TRUE(session.Load());
    session.Run(0.1);
    SkyRenderer& sky = *weatherGfx->sky;
    sky.SetTimeOfDaySeconds(19 * 3600);  // the horizon is brightest where the sun goes down
    sky.dirty = true;
    sky.Update(0);
    View& main = *cameraManager->GetActiveView();
    cameraManager->attached->sideViews.SetupSideViews(main);
    std::vector<Vec3> colors;
    // The side view is drawn first after each turn of the main view, so it has to take the fog for
    // the new heading and not the one left from the last draw.
    for (const float heading : {0.f, 1.5f, 3.f}) {
        main.SetOrientation({0, heading, 0});
        sky.DrawSky(*main.children.back());
        colors.push_back(sky.GetFogColor());
        sky.DrawSky(main);
        EXPECT_EQ(sky.GetFogColor(), colors.back()) << heading;
    }
    // Equal colours would prove nothing if the fog were the same in all directions.
    EXPECT_GT((colors[0] - colors[2]).Length(), 0.01);
}

TEST(Sky, WhatIsMissingOrDamagedIsLeftOut) {
    Session session(1, [](StartFolder& folder) {
        folder.Write("Core/slresources/Settings/mine.sky", "\nbrightness\n");
        std::filesystem::remove("Core/slresources/RAINDROP.DDS");
    });
    ASSERT_TRUE(session.Load());
    session.Run(0.5);
    EXPECT_FALSE(weatherGfx->sky);
    EXPECT_FALSE(weatherGfx->rain);
    EXPECT_TRUE(weatherGfx->sunOcclusion);
    EXPECT_THAT(session.ReadTrace(), HasSubstr("mine.sky, line 2"));
    EXPECT_THAT(session.ReadTrace(), HasSubstr("RAINDROP.DDS is missing"));
}

TEST(Sky, IsSeenInTheReflectionsThatThePlayerWants) {
    Session session;
    playerFile->roadReflections.current = false;
    ASSERT_TRUE(session.Load());
    Scene scene;
    ReflectionMapper* road =
        scene.CreateReflectionMapper("REFLECTEDENV", ReflectionMapper::planar, 64, nullptr);
    ReflectionMapper* cube = scene.CreateReflectionMapper("REFMAP0", ReflectionMapper::cubic, 64, nullptr);
    ASSERT_TRUE(road && cube);
    road->Enable(), cube->Enable();
    scene.SetFogMode(Scene::fogExp);
    // The session's own weather graphics go before a second WeatherGfx is set up on a scene of the
    // test's own.
    weather->gfx->Destroy();
    WeatherGfx gfx(scene);
    gfx.Setup("", "Core\\slresources", "");
    EXPECT_FALSE(road->flags & ReflectionMapper::enabled);
    EXPECT_TRUE(cube->flags & ReflectionMapper::enabled);
    // The player turned road reflections off, so Setup disables that mapper and its callbacks
    // leave the fog black. The cube's callback draws the sky and thereby sets the fog colour.
    road->views.front()->RunPreDrawCallbacks();
    EXPECT_EQ(scene.GetFogColor(), Vec3());
    cube->views.back()->RunPreDrawCallbacks();
    EXPECT_GT(scene.GetFogColor().z, 0.5);
}

TEST(Rain, LayersFallThroughTheirBoxesAndKeepOutOfDryZones) {
    Session session;
    ASSERT_TRUE(session.Load());
    Scene& scene = weatherGfx->scene;
    for (int i = 0; i < 30; ++i)  // each zone is nearer than the one before
        scene.CreateEmptyInstance("A_NoRainZone" + std::to_string(i), 0)
            ->box.SetFromMinMax({float(300 - 10 * i), 0, 0}, {float(302 - 10 * i), 2, 2});
    RainDrops rain(scene);
    ASSERT_EQ(rain.Init(""), 0);
    EXPECT_FALSE(rain.IsShown());
    rain.Show(true);
    // Offsets wrap within a box 22.5 long in x and z: 25 - 22.5 = 2.5 and -1 + 22.5 = 21.5. The 3
    // in y is within range and stays.
    rain.layers[0].offset = {25, 3, -1};
    const Vec3 vehicle;
    rain.Update(0, &vehicle);
    EXPECT_EQ(rain.layers[0].offset, Vec3(2.5f, 3, 21.5f));
    rain.Update(0.5f, &vehicle);
    EXPECT_FLOAT_EQ(rain.layers[0].offset.y, 3 + 4 * rain.layers[0].speedFactor);
    EXPECT_EQ(rain.layers[2].sizeFactor, 1);
    EXPECT_FLOAT_EQ(rain.layers[5].sizeFactor, 1.3f * 1.3f * 1.3f);

    // 28 of the 30 zones are kept, those created first. The nearest of them is number 27, from x =
    // 300 - 270 = 30 to 32, and it has to come first in the list.
    ASSERT_EQ(rain.dryZones.size(), 28u);
    const auto isInNearest = [&](const Vec3& point) {
        return std::ranges::all_of(rain.dryZones[0],
                                   [&](const Plane& side) { return side.Distance(point) < 0; });
    };
    EXPECT_TRUE(isInNearest({31, 1, 1}));
    // The zone reaches 1 from its centre each way, so a shift of 1.1 along one axis must put the
    // point outside.
    for (int axis = 0; axis < 3; ++axis)
        for (const float way : {-1.1f, 1.1f}) {
            Vec3 point{31, 1, 1};
            point[axis] += way;
            EXPECT_FALSE(isInNearest(point)) << axis << " " << way;
        }
}

TEST(Rain, GustsAreSmooth) {
    EXPECT_NEAR(SmoothNoise1D(0), 1266122899.0 / (1 << 30) - 1, 1e-6);
    // The range crosses zero, because integer division and remainder behave differently for
    // negative positions and could leave a break there.
    for (int32_t position = -200000; position < 200000; position += 1000)
        EXPECT_NEAR(SmoothNoise1D(position), SmoothNoise1D(position + 1000), 0.05);
}

// Draws the track from a field, in weather of the test's choice.
struct SkyPictures : testing::Test {
    // Leaves a single picture for each kind of low cloud, so the stored pictures do not depend on
    // which one is chosen.
    static void LeaveNoChoiceOfClouds(StartFolder&) {
        for (const char* kind : {"Thick", "Thin"})
            std::filesystem::remove(std::string("Core/slresources/Cloud") + kind + "Lower02.DDS");
    }
    Session session{1, LeaveNoChoiceOfClouds, Session::inSmallWindow};

    void SetUp() override {
        config->UseHDRProcess = config->UsePostFX = false;
        ASSERT_TRUE(session.Load());
        session.Run(0.02);
        view = cameraManager->GetActiveView();
    }
    void SetWeather(uint8_t lowClouds, uint8_t highClouds, double rain) {
        // Emptied first, so that nothing of the weather set before remains in fields that are not
        // filled here.
        WeatherSample& sample = weather->frameSample = {};
        sample.clouds.cells.fill(lowClouds), sample.clouds.cirrus[1] = highClouds;
        for (WeatherSample::Zone& zone : sample.zones) zone.rainDensity = zone.dampness = rain;
    }
    // The heading is in radians from the north to the west.
    platform::ImageRef Draw(int day, int hour, int minute, float heading, bool withDrops = false) {
        const Vec3 eye{330, 22, 150};
        // The view takes the negated eye position, while the sun occlusion takes the eye itself.
        view->SetPositionAndOrientation(-eye, {0.25f, heading, 0});
        weatherGfx->SetTime({2007, 7, day, hour, minute, 0, 1});
        weatherGfx->sunOcclusion->cameraPosition = eye;
        for (int frame = 0; frame < 2; ++frame) {  // haze and light depend on each other's last frame
            weather->UpdateSkyAndRain();
            // Called after UpdateSkyAndRain, so that the test's choice is the one in force when
            // the scene is rendered.
            weatherGfx->rain->Show(withDrops);
            weatherGfx->sky->dirty = true;
            weatherGfx->Update(0.02f, 0);
            weatherGfx->scene.Render(false);
            renderDevice->Present();
        }
        return renderDevice->GetD3DDevice()->GetFrontBuffer();
    }
    View* view = nullptr;
};

TEST_F(SkyPictures, NoonSunsetNightAndRain) {
    using Clouds = WeatherSample::Clouds;
    SetWeather(Clouds::thickLower + 2, Clouds::firstCirrus, 0);
    ExpectPicture(Draw(12, 12, 30, 0), "world/pictures/noon");
    ExpectPicture(Draw(12, 19, 36, 1.0f), "world/pictures/sunset");
    ExpectPicture(Draw(29, 0, 20, 2.9f), "world/pictures/night");

    // A flat mirror on the ground has the sunset upside down.
    Scene& scene = weatherGfx->scene;
    scene.SetReflectPlane(0, 1, 0, 0);
    ReflectionMapper& mirror = *scene.CreateReflectionMapper("POND", ReflectionMapper::planar, 128, nullptr);
    mirror.AddPreDrawCallback(SkyDrawCallback, weatherGfx);
    mirror.reflectors = {scene.CreateEmptyInstance("NOTHING", 0)};
    mirror.Enable();
    Draw(12, 19, 36, 1.0f);
    ASSERT_TRUE(mirror.GetTexture());
    // The mirror's texture goes through the back buffer to the front one, so it can be compared
    // like the other pictures.
    renderDevice->CopyTexture(*mirror.GetTexture(), nullptr, *renderDevice->backBuffer, nullptr);
    renderDevice->Present();
    ExpectPicture(renderDevice->GetD3DDevice()->GetFrontBuffer(), "world/pictures/reflectedsky");
    mirror.Disable();

    // The fields are darker under rain clouds, which hide the sun.
    SetWeather(Clouds::darkRain, Clouds::none, 0);
    const auto fieldGreen = [&] { return int(GetPixel(Draw(12, 12, 30, 0), 160, 215) >> 8 & 255); };
    const int shaded = fieldGreen();
    // With the occlusion scaled to 0 the clouds no longer take away sunlight. The scale goes back
    // to 1 afterwards, since the rain picture needs the shade.
    weatherGfx->sunOcclusion->intensityScale = 0;
    EXPECT_GT(fieldGreen(), shaded + 25);
    weatherGfx->sunOcclusion->intensityScale = 1;

    // The drops lie elsewhere in every run, so the picture itself is drawn without them.
    SetWeather(Clouds::darkRain, Clouds::none, 0.7);
    Draw(12, 12, 30, 0);
    const platform::ImageRef murk = Draw(12, 12, 30, 0);
    ExpectPicture(murk, "world/pictures/rain");
    // The drops must change the picture visibly, by more than 0.01, without covering it.
    EXPECT_THAT(CompareColors(murk, Draw(12, 12, 30, 0, true)),
                testing::AllOf(testing::Gt(0.01), testing::Lt(0.3)));
}

// Side screens and reflections draw the drops too, before the view that the driver looks through.
TEST_F(SkyPictures, RainFliesPastAMovingCameraInEveryView) {
    SetWeather(WeatherSample::Clouds::darkRain, WeatherSample::Clouds::none, 0.7);
    Draw(12, 12, 30, 0, true);
    View& beside = *weatherGfx->scene.CreateView("BESIDE", View::frontOfList);
    beside.SetViewport(0, 0, 0.5f, 1, View::fractionOfBackBuffer);
    beside.SetEnabled(true);
    const Vec3 position = view->GetPosition();
    // The first round gives the rain a camera position to measure from, the second moves both
    // views by 5 along x. The driver's view is drawn last, so the register holds its streak. Had
    // the view beside it used up the movement, the streak would be upright instead of mostly
    // sideways.
    for (const float moved : {0.0f, 5.0f}) {
        for (View* each : {&beside, view}) each->SetPosition(position + Vec3(moved, 0, 0));
        weatherGfx->rain->Update(0.02f, nullptr);
        weatherGfx->scene.Render(false);
    }
    constexpr int streakRegister = 15;
    float streak[4] = {};
    GetVertexShaderConstants(streakRegister, streak, 1);
    EXPECT_GT(std::abs(streak[0]), std::abs(streak[1]));
}

}  // namespace

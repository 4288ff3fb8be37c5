// The weather in a session: whose plan counts, what a client learns, and what it switches in the scene.
#include "world/weather/weather.h"

#include <gtest/gtest.h>

#include "ai/path/aidatabase.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "screens/widgetfactory.h"
#include "support/session.h"
#include "vehicledata/setup/setupselection.h"
#include "world/specialfx.h"
#include "world/vidman.h"
#include "world/weather/cloudtextureset.h"
#include "world/weather/nightlights.h"
#include "world/weather/weatherschedule.h"

namespace {

constexpr WeatherNode fair{.Sky = 1, .Temperature = 25, .WindSpeed = 5};
constexpr WeatherNode pouring{.Sky = 8, .RainChange = 100, .RainDensity = 2, .Temperature = 10};

struct WeatherSession : testing::Test {
    Session session;
    std::vector<GameEvent> posted;

    // Notes the events that each step has posted. They wait in the queue until the next step.
    void SetUp() override {
        session.beforeStep = [this] {
            int position = 0;
            while (const GameEvent* event = eventQueues->stepB.ReadNext(position)) posted.push_back(*event);
        };
    }
    static void Plan(const std::vector<WeatherNode>& nodes) {
        playerFile->Current().weather.SetClamped(WeatherSetting::scripted);
        weatherSchedule.lists.fill(nodes);
    }
    std::vector<GameEvent> Posted(EventCategory category, int type) const {
        std::vector<GameEvent> found = posted;
        std::erase_if(found, [&](const GameEvent& event) { return !event.Is(category, type); });
        return found;
    }
};

TEST_F(WeatherSession, TheSettingChoosesAmongPresetsAndThePlansOfTrackAndPlayer) {
    ASSERT_TRUE(session.Load());
    session.Run(0.1);
    EXPECT_NEAR(GetPhysicsWeather().airTemperature, 293.15, 1e-9) << "the track's plan";
    EXPECT_FALSE(weather->HasRained());
    EXPECT_NEAR(weather->GetTimeOfDay(), steward->rules.startTimeOfDay, 1);

    const auto temperatureWith = [](int32_t setting) {
        weatherSchedule.SetDefaults();
        weatherSchedule.ApplyPreset(setting);
        return weatherSchedule.lists[WeatherSchedule::race].front().Temperature;
    };
    EXPECT_EQ(temperatureWith(WeatherSetting::clouds), 26);
    EXPECT_EQ(temperatureWith(WeatherSetting::playersPlan), 20) << "the player has none";
    Plan({pouring});
    ASSERT_TRUE(
        weatherSchedule.Write(playerFile->GetProfileFolder() + "Settings\\Larkfield\\Larkfields.wet"));
    EXPECT_EQ(temperatureWith(WeatherSetting::playersPlan), 10);
    EXPECT_EQ(temperatureWith(WeatherSetting::tracksPlan), 20);

    Plan({pouring});
    ASSERT_TRUE(platform::RemoveFile(WeatherSchedule::GetTrackPlanPath()));
    weatherSchedule.ApplyPreset(WeatherSetting::tracksPlan);
    EXPECT_EQ(weatherSchedule.lists[WeatherSchedule::race].front().Temperature, 29) << "a track without one";
}

TEST_F(WeatherSession, GoesByTheRacesTimeScaleOnlyWhenAsked) {
    for (const bool scaled : {true, false}) {
        session.SetUpRace(0, 2);
        ASSERT_TRUE(session.Load([&] {
            playerFile->Current().raceTimeScale.SetClamped(20);
            playerFile->Current().timeScaledWeather.SetClamped(scaled);
        }));
        session.Run(0.1);
        EXPECT_EQ(weather->GetTimeScale(), scaled ? 20 : 1);
        session.Unload();
    }
}

TEST_F(WeatherSession, RainInARaceFreesTheSetupAndChangesSoundsAndFog) {
    session.SetUpRace(0, 3);
    Plan({pouring});
    ASSERT_TRUE(session.Load());
    steward->rules.parcFerme = 2;
    setupSelection.ImposedSetupFreeSettings = 0;
    weather->SetWetWeekend(false);
    session.Run(1.1);
    weather->UpdateSkyAndRain();
    EXPECT_TRUE(weather->HasRained() && weather->IsWetWeekend());
    EXPECT_EQ(setupSelection.ImposedSetupFreeSettings, SetupSelection::everythingFree);
    EXPECT_EQ(specialFX->roadMaterial->roadSound, TerrainMaterial::wet);
    EXPECT_NEAR(vidMan->trackScene->GetFogDensity(), 0.0003 + 0.004, 1e-6);

    contentSettings.ReadText("LimitWeather = 0", "test", const_cast<KeyValueNode*>(GetSeasonRacesNode()));
    session.Restart();
    session.Run(0.2);
    EXPECT_FALSE(weather->HasRained());
    EXPECT_TRUE(weather->IsWetWeekend());
    EXPECT_EQ(specialFX->roadMaterial->roadSound, TerrainMaterial::dry);
}

// A test track may have no path, which tells how long a lap takes. There a lap counts as one minute.
TEST_F(WeatherSession, ThePlanOfARaceIsSpreadOverItsLaps) {
    constexpr int laps = 20;
    const std::string paths = "Forgeyard\\Locations\\Larkfield\\Larkfield.aiw";
    for (const bool hasPath : {true, false}) {
        if (!hasPath) session.Write(paths, "");
        session.SetUpRace(0, laps);
        Plan({fair, fair, fair, fair, pouring});
        ASSERT_TRUE(session.Load());
        const float lap = hasPath ? aiDatabase->lapTimeEstimate : 60;
        ASSERT_GT(lap, 40);
        WeatherSample sample;
        uint32_t cursor = 0;
        float rainStart = 0;
        while (sample.GetRainDensity() == 0 && rainStart < laps * lap)
            weather->SampleTimeline(sample, cursor, rainStart += 10);
        EXPECT_NEAR(rainStart / lap, 0.7 * laps, 0.11 * laps);
        weather->SampleTimeline(sample, cursor, 1.4 * laps * lap);
        EXPECT_NEAR(sample.time, 1.4 * laps * lap, 10) << "a slow race has weather to its end";
        session.Unload();
    }
}

TEST_F(WeatherSession, BeginsAnewWithTheFirstFrameOfASession) {
    ASSERT_TRUE(session.Load());
    session.Run(2);
    session.Restart();  // this also draws one frame
    EXPECT_LT(weather->frameSample.time, 0.1);
}

TEST_F(WeatherSession, TheMenusTellWhatItIsLikeAndWhatIsComing) {
    session.SetUpRace(0, 3);
    Plan({fair, pouring});
    ASSERT_TRUE(session.Load());
    session.Run(0.1);
    const auto shown = [](WidgetType type) {
        const NewWidget widget = CreateWidget(type);
        widget->Update();
        return widget->caption1;
    };
    EXPECT_EQ(shown(APP_TextValue_WeatherCurrent), "Sunny");
    EXPECT_EQ(shown(APP_TextValue_WeatherProjected), "Raining");

    session.Unload();
    session.SetUpRace(0, 3);
    Plan({fair});
    ASSERT_TRUE(session.Load([] { playerFile->Current().raceStartingTime.SetClamped(23 * 60); }));
    EXPECT_EQ(shown(APP_TextValue_WeatherCurrent), "Clear");

    Plan({pouring});
    steward->rules.startTimeOfDay = 21 * 3600;
    weather->Restart();  // no step follows, since the race waits for its player
    EXPECT_EQ(shown(APP_TextValue_WeatherCurrent), "Raining");
    EXPECT_EQ(shown(APP_TextValue_WeatherAmbientTemp), "10 C.");
    EXPECT_EQ(weather->GetTimeOfDay(), 21 * 3600);
}

TEST_F(WeatherSession, RandomWeatherIsDrawnForEachSessionOfItsKind) {
    Plan({fair, fair, fair, fair, fair});
    const std::vector<WeatherNode> planned = weatherSchedule.lists[WeatherSchedule::race];
    weatherSchedule.random = {true};
    ASSERT_TRUE(session.Load());
    const auto skies = [] {
        std::vector<int32_t> drawn;
        for (const WeatherNode& node : weatherSchedule.lists[WeatherSchedule::practice])
            drawn.push_back(node.Sky);
        return drawn;
    };
    const std::vector<int32_t> first = skies();
    EXPECT_NE(first, std::vector(5, fair.Sky));
    session.Restart();
    EXPECT_NE(skies(), first);
    EXPECT_EQ(weatherSchedule.lists[WeatherSchedule::race], planned);
}

TEST_F(WeatherSession, AClientGetsTheHostsWeatherFromItsEvents) {
    session.SetUpRace(0, 1);
    Plan({fair, pouring, fair});
    ASSERT_TRUE(session.Load());
    std::vector<WeatherSample> hosts;
    for (int i = 0; i < 10; ++i) session.Run(2), hosts.push_back(weather->GetCurrentSample());
    std::vector<GameEvent> events = Posted(EventCategory::misc, MiscEvent::Weather);
    EXPECT_THAT(events.size(), testing::AnyOf(6u, 7u))
        << "one for each sample, and one if rain begins between";
    EXPECT_EQ(Posted(EventCategory::vfx, VfxEvent::CloudMap).size(), 1u);

    game->SetSessionMode(Game::sessionModeClient);
    const float start = std::exchange(steward->rules.startTimeOfDay, 0);
    weather->Restart();
    weather->SetWetWeekend(false);
    const auto at = [](double time) {
        WeatherSample sample;
        uint32_t cursor = 0;
        weather->SampleTimeline(sample, cursor, time);
        return sample;
    };
    GameEvent cut = events.front(), noTime = events.front();
    cut.payloadLength = 73;
    noTime.Put(0, NAN);
    DispatchEvent(cut), DispatchEvent(noTime);
    EXPECT_EQ(at(0).time, WeatherSample().time);

    std::swap(events[1], events[3]);
    for (const GameEvent& event : events) DispatchEvent(event);
    for (const WeatherSample& host : std::span(hosts).subspan(1, 8)) {
        EXPECT_NEAR(at(host.time).GetRainDensity(), host.GetRainDensity(), 0.003);
        EXPECT_NEAR(at(host.time).airTemperature, host.airTemperature, 0.07);
        EXPECT_NEAR(at(host.time).clouds.gridOffsetU, host.clouds.gridOffsetU, 0.01);
    }
    EXPECT_EQ(steward->rules.startTimeOfDay, start);
    EXPECT_TRUE(weather->IsWetWeekend());
    game->SetSessionMode(Game::sessionModeAuthority);
}

TEST_F(WeatherSession, WithoutNodesAStormComesWhoseFlashesLastOneFrame) {
    playerFile->Current().weather.SetClamped(WeatherSetting::rain);
    ASSERT_TRUE(session.Load());
    weatherSchedule.lists.fill({});  // a host may have plans without nodes
    session.Restart();
    const Light* light = vidMan->trackScene->FindLight("LIGHTNING0");
    ASSERT_TRUE(light);
    game->AdvanceStepCounter(105 * Game::stepsPerSecond);
    std::vector<float> flashes;
    session.RunUntil(
        [&] {
            if (light->IsActive()) flashes.push_back(std::round(light->GetColor(2).x * 10));
            return false;
        },
        6);
    EXPECT_EQ(flashes, (std::vector<float>{7, 5}));
    const std::vector<GameEvent> thunder = Posted(EventCategory::vfx, VfxEvent::Thunder);
    ASSERT_EQ(thunder.size(), 1u);
    EXPECT_NEAR(thunder[0].time, 110, 0.01);
    EXPECT_EQ(thunder[0].Get<uint8_t>(0), 178);
}

TEST_F(WeatherSession, FloodlightsFlickerOnAndGoOffOneAfterAnother) {
    ASSERT_TRUE(session.Load());
    Scene& scene = *vidMan->trackScene;
    const auto isOn = [&](const std::string& name) {
        EXPECT_EQ(scene.FindLight(name)->IsActive(), scene.FindInstance(name + "GLOW")->IsVisible());
        return scene.FindLight(name)->IsActive();
    };
    NightLights lights;
    lights.Update(scene, false, 0);
    lights.Update(scene, false, 100);
    for (const auto& [since, on] :
         {std::pair{2.2, false}, {2.32, true}, {2.5, false}, {2.7, true}, {2.9, false}, {3.0, true}}) {
        lights.Update(scene, true, 100 + since);
        EXPECT_EQ(isOn("NIGHTLIGHT00"), on) << since;
        EXPECT_TRUE(isOn("NIGHTLIGHT01") && !isOn("NIGHTLIGHT02"));
    }
    lights.Update(scene, true, 106);
    lights.Update(scene, true, 200);
    lights.Update(scene, false, 202);
    EXPECT_TRUE(isOn("NIGHTLIGHT00") && !isOn("NIGHTLIGHT01") && isOn("NIGHTLIGHT02"));
    lights.Update(scene, false, 205);
    EXPECT_EQ(scene.omniLightCount, 0);
}

TEST_F(WeatherSession, TheSunsetSwitchesLampsWindowsAndScenery) {
    constexpr uint32_t day = 0x200, night = 0x400;
    session.SetUpRace(0, 1);
    playerFile->Current().raceStartingTime.SetClamped(19 * 60);
    ASSERT_TRUE(session.Load());
    const auto seen = [] {
        return std::tuple(vidMan->trackScene->FindLight("NIGHTLIGHT00")->IsActive(),
                          GetVisGroups() & (day | night),
                          GetMaterialLibrary().FindMaterial("WALLNIGHT_GLASS")->GetColor(4).g);
    };
    session.Run(0.1);
    EXPECT_EQ(seen(), std::tuple(false, day, 0));
    EXPECT_GT(GetAmbientLightLevel(), GetNightLightThreshold());

    weather->SetStartTimeOfDay(22 * 3600);
    session.Run(3.2);
    EXPECT_EQ(seen(), std::tuple(true, night, 1));
    EXPECT_LT(GetAmbientLightLevel(), GetNightLightThreshold());
    EXPECT_EQ(weather->GetDisplayedClock().hours, 22);

    const Material* late = GetMaterialLibrary().CreateMaterial("NIGHT_DIALS", 0, 0, "", "L2DIFFUSET0");
    session.Run(0.1);
    EXPECT_EQ(late->GetColor(4).g, 1) << "a car has joined";
}

TEST_F(WeatherSession, CloudsOverTheTrackTakeLightAway) {
    WeatherSample sample;
    EXPECT_EQ(weather->ComputeLightLevel(sample, 0), 1);
    sample.clouds.Cell(2, 1) = WeatherSample::Clouds::darkRain;
    EXPECT_FLOAT_EQ(weather->ComputeLightLevel(sample, 0), 0.95f);
    sample.clouds.gridOffsetU = 6000, sample.clouds.gridOffsetV = -6000;
    EXPECT_FLOAT_EQ(weather->ComputeLightLevel(sample, 0), 0.8f);
}

TEST(WeatherGraphics, GoBeforeTheEngineWhenTheProgramEndsWithATrackLoaded) {
    for (const bool carLoads : {false, true}) {
        Session session(1, {}, carLoads ? Session::withoutScreen : Session::inSmallWindow);
        if (!carLoads) session.Write("Forgeyard\\Vehicles\\Wren\\wren.pm", "");
        ASSERT_EQ(game->Setup(), 0);
        ASSERT_EQ(game->Init() == 0, carLoads);
        ASSERT_TRUE(weather->gfx);
    }
}

TEST(CloudTextureSet, ItsChoiceReachesOthersButNotOutOfTheirFolder) {
    DataRoot root;
    for (const char* name : {"DarkRainA.dds", "DarkRainA_b.dds", "DarkRainB.dds", "ThinCirrus7.DDS"})
        root.Write(std::string("Core\\slresources\\Cloud") + name, "");
    CloudTextureSet host, client;
    host.ChooseTextures();
    EXPECT_TRUE(host.GetPath(0).ends_with("\\CloudDarkRainA.dds"));
    host.SendCloudMap(1);
    int position = 0;
    GameEvent event = *eventQueues->stepB.ReadNext(position);
    ASSERT_EQ(event.payloadLength, 5 + 12 + 4);
    EXPECT_EQ(event.Get<float>(1), 2000);

    GameEvent sly = event;
    sly.PutText(5, "\\..\\x");
    client.ReceiveCloudMap(sly, nullptr, true);
    EXPECT_EQ(client.GetPath(0), "");
    client.ReceiveCloudMap(event, nullptr, true);
    for (const size_t type : {0, 1, 10, 11})
        EXPECT_TRUE(TextEqualNoCase(client.GetPath(type), host.GetPath(type)));
}

}  // namespace

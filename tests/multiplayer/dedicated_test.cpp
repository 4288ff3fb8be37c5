// The dedicated server: its file, its way through the weekend, and its pages as the operator works them.
#include <gmock/gmock.h>
#include <signal.h>

#include "content/catalogue/trackcatalogue.h"
#include "game/pluginmanager.h"
#include "multiplayer/dedicated/frontend.h"
#include "multiplayer/session/netopponents.h"
#include "platform/termination.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "serverrig.h"
#include "support/plainseries.h"
#include "vehicle/vehicle.h"

using namespace testing;
using platform::DialogEvent;

namespace {

const std::string configFile = "Forgeyard/UserData/Operator/Dedicatedexample.ini";

// --- the file -------------------------------------------------------------------------------------

TEST(ServerConfig, IsWrittenForPeopleAndReadBack) {
    ServerRig rig;
    ServerConfig config;
    config.ReadConfig();
    EXPECT_THAT(config.GetRotation(), ElementsAre("Larkfield", "Rookmoor"));
    config.MaxClients = 12;
    config.SetRotation({"Rookmoor", "Larkfield"});
    config.WriteConfig();
    EXPECT_THAT(rig.Read(configFile), AllOf(HasSubstr("\n[SETTINGS]\nMaxClients=12  // use this"),
                                            EndsWith("\n[TRACKS]\nRookmoor //callvote event Rookmoor "
                                                     "50\nLarkfield //callvote event Larkfield Trophy\n")));
    ServerConfig again;
    again.ReadConfig();
    EXPECT_EQ(again.MaxClients, 12);
    for (const char* track : {"Rookmoor", "Larkfield", "Rookmoor"}) EXPECT_EQ(again.TakeNextEvent(), track);
    EXPECT_THAT(rig.ReadTrace(), Not(HasSubstr(".ini, line")));

    config.SetRotation(
        {"\xD6sterring", "\xC4\x8C\xC3\xA1slav"});  // the second name has a letter outside of Latin-1
    config.WriteConfig();
    for (const char* line : {"\n\xC3\x96sterring //", "\n\xC4\x8C\xC3\xA1slav //"})
        EXPECT_THAT(rig.Read(configFile), HasSubstr(line)) << "in UTF-8";
}

TEST(ServerConfig, RunsASeriesWithoutATrackFilterAndTellsEventsOfOneNameApart) {
    ServerRig rig;
    AddPlainSeries(rig);
    ASSERT_TRUE(game->LoadMod("plain"));
    rig.Start();
    EXPECT_THAT(dedicatedServer->config.GetRotation(), IsSupersetOf({"PlainOne", "PlainTwo"}));
    std::set<std::string> labels;
    for (int i = 0; const TrackEntry* track = GetTrackEntry(i); ++i) {
        EXPECT_EQ(FindTrackByEventLabel(GetEventLabel(track->name)), track);
        labels.insert(GetEventLabel(track->name));
    }
    EXPECT_THAT(labels, ElementsAre("Grand Prix (PlainOne)", "Grand Prix (PlainTwo)", "Larkfield Trophy",
                                    "Rookmoor 50"));
}

TEST(ServerConfig, ADamagedOneIsReportedAndKept) {
    ServerRig rig;
    const std::string damaged =
        "MaxClients=many\r\n[TRACKS]\r\n Larkfield\r\nrookmoor \t// the oval\r\nAtlantis";
    rig.Write(configFile, damaged);
    rig.Start();
    EXPECT_EQ(GetCurrentTrackEntry()->name, "Rookmoor");
    EXPECT_THAT(rig.ReadTrace(),
                AllOf(HasSubstr(".ini, line 1:"), HasSubstr(".ini, line 3:"), HasSubstr(".ini, line 5:")));
    EXPECT_EQ(rig.Read(configFile + ".damaged"), damaged);
}

// --- running --------------------------------------------------------------------------------------

TEST(DedicatedServer, RunsWithoutADisplayUntilItIsToldToEnd) {
    unsetenv("DISPLAY");
    ServerRig rig("+nowindow +maxplayers 104");
    std::jthread terminator([] {
        Eventually([] { return game->GetState() == GameState::Run; });
        raise(SIGTERM);
    });
    testing::internal::CaptureStderr();
    EXPECT_TRUE(dedicatedServer->Run());
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("The server listens on the ports "));
    EXPECT_EQ(game->GetState(), GameState::Post);
    EXPECT_EQ(mpFile->maxMPPlayers, 104);
    EXPECT_EQ(DedicatedServer::CountSkippedTicks(0.2), 0);
    EXPECT_EQ(DedicatedServer::CountSkippedTicks(0.3), 20);
}

TEST(DedicatedServer, AClosedTerminalSaysSoTwiceAndEndsItInOrder) {
    signal(SIGHUP, SIG_DFL);  // the tests may have been started with nohup
    const platform::TerminationWatch termination;
    for (int i = 0; i < 2; ++i) raise(SIGHUP);
    EXPECT_TRUE(termination.IsRequested());
}

TEST(DedicatedServer, APluginFollowsItsResultsAndCanEndIt) {
    struct : PluginObject {
        std::string results;
        void ReceiveStreamText(const char* text) override { results += text; }
        bool HasHardwareControl() const override { return true; }
        bool OverrideControl(const char* control, double& value) override {
            return std::string_view(control) == "AlternateEsc" && (value = 1);
        }
    } quitter;
    ServerRig rig;
    rig.Start();
    PluginRecord& record = *pluginManager->GetPlugins().emplace_back(std::make_unique<PluginRecord>());
    record.version = 1, record.object = &quitter;
    pluginManager->CollectStreamText("<Chat/>");
    EXPECT_TRUE(dedicatedServer->Tick());
    EXPECT_THAT(quitter.results, HasSubstr("<Chat/>"));
    EXPECT_FALSE(dedicatedServer->Tick());
    pluginManager->GetPlugins().clear();
}

TEST(DedicatedServer, FailsWithoutADisplayForItsPagesOrWithoutAnEvent) {
    unsetenv("DISPLAY");
    {
        const ServerRig rig("");
        EXPECT_FALSE(dedicatedServer->Run());
    }
    const ServerRig rig;
    rig.Write("Forgeyard/KVN/example.kvn", "Mod Name = Empty\nTrack Filter = NOWHERE\n");
    ASSERT_TRUE(game->LoadMod("example"));
    EXPECT_FALSE(dedicatedServer->Run());
    EXPECT_THAT(rig.ReadTrace(), HasSubstr("no event to run"));
}

TEST(DedicatedServer, TakesItsNameAndPasswordFromTheCommandLine) {
    ServerRig rig("+nowindow +gamename Club +password sesame");
    rig.Start();
    EXPECT_EQ(netComm->GetSessionSettings()->serverName, "Club");
    EXPECT_EQ(netComm->GetSessionPassword(), "sesame");
}

TEST(DedicatedServer, WaitsForPlayersAndThenGoesThroughTheWeekendByItself) {
    ServerRig rig;
    mpFile->delayBetweenSessions.SetClamped(2);
    mpFile->delayAfterRace.SetClamped(3);
    rig.Start();
    const double paused = rig.Time();
    rig.Tick(1);
    EXPECT_EQ(rig.Time(), paused);
    EXPECT_EQ(game->GetContinuousSimTime(), paused) << "who joins would be told another time";

    Guest &ann = rig.AddGuest("Ann"), &tom = rig.AddGuest("Tom");
    rig.Settle();
    steward->times.phaseEnd = float(rig.Time());
    rig.Tick(1.9);
    EXPECT_EQ(game->GetSession(), SessionNumber::practice);
    rig.Settle();
    EXPECT_EQ(game->GetSession(), SessionNumber::race);  // qualifying and warm-up are off

    for (Guest* guest : {&ann, &tom}) guest->Slot().scoring->finishStatus = retiredVehicle;
    rig.Tick(4.9);
    EXPECT_EQ(GetCurrentTrackEntry()->name, "Larkfield");
    rig.Settle();
    EXPECT_EQ(GetCurrentTrackEntry()->name, "Rookmoor");
    EXPECT_EQ(game->GetSession(), SessionNumber::practice);

    rig.Command({DedicatedCommand::straightToRace});
    ASSERT_TRUE(rig.Dismiss(ann) && rig.Dismiss(tom));
    rig.Settle();
    EXPECT_EQ(GetCurrentTrackEntry()->name, "Larkfield");
}

TEST(DedicatedServer, ATestDayThatIsOverBeginsAnewForItsClientsToo) {
    ServerRig rig;
    mpFile->testDay.SetClamped(true);
    mpFile->delayBetweenSessions.SetClamped(0);
    rig.Start();
    Guest& ann = rig.AddGuest("Ann");
    steward->times.phaseEnd = float(rig.Time());
    const std::optional<GameEvent> restart = ann.Await(EventCategory::system, SystemEvent::NetRestart);
    ASSERT_TRUE(restart);
    EXPECT_EQ(restart->Get<int8_t>(0), SessionNumber::testDay);
}

TEST(DedicatedServer, GivesThoseWhoStillDriveTheirTime) {
    ServerRig rig;
    mpFile->minimumAI.SetClamped(2);
    mpFile->allowHotlapCompletion.SetClamped(1);
    rig.Start();
    ASSERT_EQ(dynMan->GetActiveCount(), 2);
    VehicleScoring &leader = *dynMan->GetSlot(0)->scoring, &chaser = *dynMan->GetSlot(1)->scoring;
    const auto endsAt = [](double time, float speed) {
        dynMan->GetSlot(1)->vehicle->velocity = {speed, 0, 0};
        const auto isComplete = [](double at) {
            return game->SetSimTime(at), SessionEndWatch().IsSessionComplete();
        };
        return !isComplete(time - 1) && isComplete(time + 1);
    };
    steward->times.phaseEnd = 1000;
    chaser.lapTiming = lapTimed;
    EXPECT_TRUE(endsAt(1600, 30)) << "nobody has set a lap";
    leader.bestLap = 100;
    EXPECT_TRUE(endsAt(1000, 0));
    EXPECT_TRUE(endsAt(1300, 30));
    leader.bestLap = 250;
    EXPECT_TRUE(endsAt(1600, 30));

    mpFile->pauseWhileZeroPlayers.SetClamped(false);
    game->SetSimTime(0);
    rig.Command({DedicatedCommand::straightToRace});
    EXPECT_TRUE(endsAt(300, 0));
    steward->times.phaseStart = 80;
    leader.finishStatus = finishedVehicle, leader.finishTime = 400, leader.bestLap = 100;
    EXPECT_TRUE(endsAt(530, 0));
    EXPECT_TRUE(endsAt(730, 30));
}

// --- the pages ------------------------------------------------------------------------------------

class Pages : public Test {
  protected:
    void SetUp() override { dedicatedServer->Start(); }

    static ServerFrontEnd::Pages& All() { return *dedicatedServer->frontEnd->pages; }
    static ServerPage& Shown() {
        for (ServerPage* page :
             std::initializer_list<ServerPage*>{&All().exitQuestion, &All().profile, &All().vehicles,
                                                &All().events, &All().options, &All().weather, &All().status})
            if (page->IsShown()) return *page;
        return All().closing;
    }
    static const platform::DialogControl& Get(std::string_view name) {
        return Shown().dialog.controls.at(size_t(Shown().FindControl(name)));
    }
    static void Work(std::string_view name, DialogEvent event) {
        dedicatedServer->frontEnd->Refresh(true);
        event.control = Shown().FindControl(name);
        ASSERT_GE(event.control, 0) << name;
        Shown().Handle(event);
    }
    static void Press(std::string_view name) { Work(name, {}); }
    static void Set(std::string_view name, int value) { Work(name, {.value = value}); }
    static void Type(std::string_view name, std::string text) { Work(name, {.text = std::move(text)}); }
    static void Select(std::string_view name, std::vector<int> items) {
        Work(name, {.selection = std::move(items)});
    }
    static void Choose(std::string_view name, std::string_view item) {
        const std::vector<std::string>& items = Get(name).items;
        ASSERT_THAT(items, Contains(item));
        Set(name, int(std::ranges::find(items, item) - items.begin()));
    }
    static void GoToEvents() { Press("Vehicles >>"), Press("Config >>"); }

    const int withoutDisplay = unsetenv("DISPLAY");
    ServerRig rig{""};
    GameModeSettings& rules = playerFile->mode[multiplayerMode];
};

TEST_F(Pages, LeadFromTheProfileToARunningServer) {
    EXPECT_THAT(Get("Select which player file to use for this server:").items, Contains("Operator"));
    EXPECT_THAT(Get("Select which game database to use for this server:").items, Contains("example v1.0"));
    Type("Administrator Password:", "secret\r\nmore");
    Press("Vehicles >>");
    EXPECT_EQ(mpFile->adminPassword.current, "secret");

    ASSERT_THAT(Get("Selected Vehicle Filters:").items, Contains("WREN"));
    std::vector<int> all(Get("Selected Vehicle Filters:").items.size());
    std::iota(all.begin(), all.end(), 0);
    Select("Selected Vehicle Filters:", all), Press("<< Remove");
    const Lines words = Get("Available Vehicle Filters:").items;
    Select("Available Vehicle Filters:", {int(std::ranges::find(words, "WREN") - words.begin())}),
        Press("Add >>");
    EXPECT_EQ(rules.allowedVehicles.current, "|WREN");
    EXPECT_THAT(Get("Available Opponents:").items, SizeIs(Gt(10u)));
    Press("Config >>");

    Select("Selected Events:", {1});
    EXPECT_EQ(Get("Selected Event Track Type").text, "Short Track Oval, 1.1 km");
    Press("Rotate To Top");
    Set("Players:", 5);
    Press("Options >>");
    Type("Race Name", "Sunday");
    Set("Minimum # of AI", 4), Set("Maximum # of AI", 2);
    Press("Load Track >>");
    rig.Settle();
    EXPECT_EQ(GetCurrentTrackEntry()->name, "Rookmoor");
    EXPECT_EQ(netComm->opponents->GetAICount(), 2);

    rig.AddGuest("Ann");
    ASSERT_TRUE(TickUntil([] { return Get("Vehicles:").items.size() == 3; }));
    EXPECT_EQ(Get("Game Name:").text, "Sunday");
    EXPECT_EQ(Get("Clients:").text, "1 / 5");
    EXPECT_EQ(Get("Session Info:").text, "Practice 1");
    ASSERT_THAT(Get("Vehicles:").items.front(), HasSubstr("(AI)  id="));
    Select("Vehicles:", {0});
    EXPECT_FALSE(Get("Ban").enabled);
    Press("Boot");
    EXPECT_FALSE(Get("Boot").enabled);
    rig.Settle();
    EXPECT_EQ(netComm->opponents->GetAICount(), 1);

    Type("Chat entry", "/apwd other"), Press("Send Chat");
    EXPECT_EQ(Get("Chat:").items.back(), "> /apwd ***");
    for (int line = 0; line < 130; ++line) dedicatedServer->AddChatLine(std::to_string(line));
    EXPECT_EQ(Get("Chat:").items.front(), "2");

    Press("Exit"), Press("No");
    EXPECT_TRUE(dedicatedServer->Tick());
    Press("Exit"), Press("Yes");
    EXPECT_FALSE(dedicatedServer->Tick());
}

TEST_F(Pages, NobodyCanBeRemovedWhoHasLeftTheRace) {
    mpFile->raceClientWait.SetClamped(0);
    GoToEvents(), Press("Options >>"), Press("Load Track >>");
    rig.Settle();
    rig.AddGuest("Ann");
    Guest& tom = rig.AddGuest("Tom");
    rig.Command({DedicatedCommand::straightToRace});
    rig.Tick(6);
    // The page fills its list anew by the clock on the wall. So the test waits until Tom stands there.
    const auto selectTom = [](auto isHe) {
        int row = 0;
        const auto isListed = [&] {
            const Lines& rows = Get("Vehicles:").items;
            row = int(std::ranges::find_if(rows, isHe) - rows.begin());
            return row < int(rows.size());
        };
        ASSERT_TRUE(TickUntil(isListed));
        Select("Vehicles:", {row});
    };
    selectTom([](const std::string& text) { return text.starts_with("Tom"); });
    EXPECT_TRUE(Get("Boot").enabled && Get("Ban").enabled);
    ASSERT_TRUE(rig.Dismiss(tom));
    selectTom([](const std::string& text) { return text == "Tom  id=1"; });  // his latency is no longer shown
    EXPECT_FALSE(Get("Boot").enabled || Get("Ban").enabled);
}

TEST_F(Pages, BeginWithTheVersionOfTheModThatIsLoaded) {
    rig.Write("Forgeyard/KVN/next/example.kvn", "Mod Name = Wren Cup\nMod Version = 1.1\n");
    All().profile.Init();
    const platform::DialogControl& mods = Get("Select which game database to use for this server:");
    EXPECT_THAT(mods.items, Contains("example v1.1"));
    EXPECT_EQ(mods.items.at(size_t(mods.value)), "example v1.0");
}

TEST_F(Pages, TheLineLimitsThePlayers) {
    GoToEvents();
    const struct {
        const char* line;
        bool lessened;
        int players;
    } cases[] = {{"ISDN", false, 12},
                 {"Cable/DSL 256 kbps upload", false, 31},
                 {"LAN", false, 104},
                 {"ISDN", true, 20},
                 {"Cable/DSL 256 kbps upload", true, 49}};
    for (const auto& [line, lessened, players] : cases) {
        mpFile->lessenRestrictions.SetClamped(lessened);
        Choose("Connection Type:", line);
        EXPECT_EQ(Get("Players:").maximum, players) << line;
        EXPECT_FALSE(Get("Upload Speed:").enabled);
    }
    mpFile->lessenRestrictions.SetClamped(false);
    Choose("Connection Type:", "Custom");
    Set("Upload Speed:", 4);
    EXPECT_EQ(Get("Upload Speed: text").text, "14 kbps");
    EXPECT_EQ(mpFile->maxMPPlayers, 3);
}

TEST_F(Pages, OptionsGoIntoTheSettingsAndComeBack) {
    GoToEvents(), Press("Options >>");
    const struct {
        const char *name, *item;
        const PFLong& setting;
        int value;
    } cases[] = {
        {"Practice Time", "Use Track Default", mpFile->practice1Time, 0},
        {"Qualify Time", "105 minutes", mpFile->qualifyingTime, 105},
        {"Qualify Time", "Skip Session", rules.numQualSessions, 0},
        {"Warmup Time", "1 minute", mpFile->warmupTime, 1},
        {"Qualify Laps", "15 laps", mpFile->qualifyingLaps, 15},
        {"Qualify Laps", "Unlimited", mpFile->qualifyingLaps, 255},
        {"Qualify Laps", "Use Track Default", mpFile->qualifyingLaps, 0},
        {"Race Start Time", "Track Default", rules.raceStartingTime, -1},
        {"Race Start Time", "12:30 AM", rules.raceStartingTime, 30},
        {"Race Start Time", "11:30 PM", rules.raceStartingTime, 1410},
        {"Race Time Scale", "x45", rules.raceTimeScale, 45},
        {"Race Length", "Laps and Time", rules.raceFinishCriteria, 3},
    };
    for (const auto& [name, item, setting, value] : cases) {
        Choose(name, item);
        EXPECT_EQ(setting, value) << item;
        Shown().Init();
        EXPECT_EQ(Get(name).items.at(size_t(Get(name).value)), item);
    }
    for (const auto& [typed, shown] : {std::pair{"1:30:45", "1:31:00"},
                                       {"1:30:15", "1:30:00"},
                                       {"2", "0:03:00"},
                                       {"99999999999:1", "24:00:00"}}) {
        Type("Race Time", typed);
        EXPECT_EQ(Get("Race Time").text, shown);
    }
    Choose("Race Length", "% Track Laps");
    Type("Race Laps", "999");
    EXPECT_EQ(Get("Race Laps").text, "200%");
    EXPECT_EQ(Get("Race Time").text, "N/A");
}

TEST_F(Pages, AWeatherPlanIsSavedForItsTrack) {
    GoToEvents();
    Select("Selected Events:", {0}), Press("Weather");
    const auto named = [](WeatherSchedule::Field field) {
        return std::string(GetNodeFieldName(field)) + " 2";
    };
    Choose("Session", "Qualifying");
    Choose(named(WeatherSchedule::sky), "Clear");
    EXPECT_FALSE(Get(named(WeatherSchedule::rainChange)).enabled);
    Choose(named(WeatherSchedule::sky), "Overcast & Rain");
    Press("Save");
    WeatherSchedule plan;
    ASSERT_TRUE(plan.Read(playerFile->GetProfileFolder() + "Settings\\Larkfield\\Larkfields.wet"));
    EXPECT_EQ(plan.GetNodeValue(2, WeatherSchedule::qualifying, WeatherSchedule::rainChange), 100);
    EXPECT_EQ(rules.weather, WeatherSetting::playersPlan);

    // A setting that the next track's file leaves out is not taken over from this track's.
    rig.Write("Forgeyard/UserData/Operator/Settings/Rookmoor/Rookmoors.wet",
              "[Weather Info]\n[Race Info]\nStartTime=(840)\nSky=(3)\n");
    Select("Selected Events:", {1}), Press("Weather");
    EXPECT_EQ(Get(named(WeatherSchedule::rainChange)).value, 0);
}

TEST(StatusPage, TellsTheUptimeInItsTwoLargestUnits) {
    for (const auto& [seconds, text] : {std::pair{59, "59 seconds"},
                                        {61, "1 minute 01 second"},
                                        {7200, "2 hours 00 minutes"},
                                        {90000, "1 day 01 hour"}})
        EXPECT_EQ(StatusPage::FormatUptime(seconds), text);
}

}  // namespace

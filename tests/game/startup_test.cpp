#include "game/startup.h"

#include <epoxy/gl.h>
#include <gmock/gmock.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <csignal>
#include <set>
#include <thread>

#include "camera/presentation/letterboxandlogos.h"
#include "content/career/career.h"
#include "game/automode.h"
#include "game/commandline.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/guardedplugin.h"
#include "game/osman.h"
#include "game/pluginmanager.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "hud/hudstate.h"
#include "racecontrol/results/results.h"
#include "support/gamemenus.h"
#include "support/session.h"
#include "support/testinput.h"
#include "ui/options.h"
#include "vehicle/plugintelemetry.h"
#include "world/vidman.h"

namespace {

using testing::ContainsRegex, testing::HasSubstr;

TEST(Startup, JoinsArgumentsSoThatValuesKeepTheirBlanks) {
    const char* arguments[] = {"program", "+path=C:\\My Race", "+profile", "Jörg Doe", "+multiple"};
    EXPECT_EQ(JoinArguments(5, arguments), "+path=\"C:\\My Race\" +profile \"J\xF6rg Doe\" +multiple");
}

TEST(Startup, EndsWithAMessageWithoutADataFolder) {
    const StartFolder folder;
    std::filesystem::remove_all(folder.folder / "Core");
    folder.Write("commandline.txt", "");
    testing::internal::CaptureStderr();
    EXPECT_EQ(RunProgram("+multiple"), 1);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("data.path"));
    EXPECT_EQ(GetCommandLineText(), "+multiple") << "an empty file has no line in its place";
}

TEST(Startup, EndsWithAMessageWithoutAMod) {
    const StartFolder folder;
    testing::internal::CaptureStderr();
    EXPECT_EQ(RunProgram("+multiple"), 1);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("There is no mod in"));
}

TEST(Startup, RefusesASecondInstance) {
    const StartFolder folder;
    platform::NamedLock first;
    // In real life another process holds the lock. Here it is the test itself: a second opening of the lock
    // file is refused all the same.
    ASSERT_TRUE(first.Take("Global\\Kelvane2Editor_APP_MUTEX_"));
    testing::internal::CaptureStderr();
    EXPECT_EQ(RunProgram("trace=2"), 1);
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                HasSubstr("Error: Another instance of Kelvane2Editor is already running."));
}

TEST(Startup, TakesNoMissingFolderForASecondInstance) {
    for (const char* variable : {"XDG_RUNTIME_DIR", "TMPDIR"}) setenv(variable, "/nowhere", 1);
    platform::NamedLock lock;
    EXPECT_TRUE(lock.Take("Test"));
}

TEST(Startup, TakesTheCommandLineFromItsFileAndTheStartFolderFromThere) {
    const StartFolder folder;
    folder.Write("inner/Core/data.path", "data\n");
    folder.AddExampleContent("inner/data");
    folder.Write("commandline.txt", "+multiple +skipoptions +path=inner trace=2\nsecond line\n");
    const std::string trace = "inner/data/Forgeyard/UserData/Log/trace.txt";
    // Asks the running program to end, from outside as the operating system does. Not from a thread: while
    // that reads the log it may hold the sanitizers' memory lock. A shader compiler that is forked in that
    // moment waits for it for ever.
    const pid_t program = getpid();
    if (fork() == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        while (folder.Read(trace).find("VidMan::Restart") == std::string::npos) std::this_thread::yield();
        _exit(kill(program, SIGTERM));
    }
    EXPECT_EQ(RunProgram("+ignored"), 0);
    EXPECT_EQ(GetCommandLineText(), "+multiple +skipoptions +path=inner trace=2");
    EXPECT_THAT(folder.Read(trace), HasSubstr("The program ends with code 0"));
}

TEST(Startup, TheLogNamesTheTrackAndTheVehicleThatAreNotThere) {
    const GameMenus menus({.commandLine = "+profile Ann +scene nowhere.scn +vehicle none.veh"});
    EXPECT_THAT(menus.ReadTrace(), HasSubstr("The mod has no track \"nowhere.scn\""));
    EXPECT_THAT(menus.ReadTrace(), HasSubstr("The mod has no vehicle \"none.veh\""));
}

TEST(PluginManager, LoadsLibrariesAndTellsThemWhatHappens) {
    const DataRoot root;
    std::filesystem::create_directory(root.folder / "Plugins");
    std::filesystem::copy(KELVANE_TEST_PLUGIN, root.folder / "Plugins/notes.dll");
    root.Write("Plugins/broken.dll", "no library");
    pluginManager->LoadAll();
    ASSERT_EQ(pluginManager->GetPlugins().size(), 1u);
    EXPECT_EQ(pluginManager->GetPlugins()[0]->name, "Notes");
    EXPECT_TRUE(pluginManager->hasUnapproved);

    pluginManager->NotifyEnterDriving();
    pluginManager->CollectStreamText("<Lap/>");
    pluginManager->CollectStreamText(std::string(100000, 'x'));  // too long a text, which is dropped
    pluginManager->UpdateFrame();
    pluginManager->UpdateFrame();
    pluginManager->WriteCustomOptions();
    pluginManager->CollectStreamText("<Last/>");
    pluginManager->NotifySessionEnd();
    pluginManager->NotifyLeaveDriving();
    EXPECT_EQ(root.Read("plugin.txt"), "enter driving\n<Lap/>\n" +
                                           platform::DiskPath(playerFile->GetProfileFolder()) +
                                           "CustomPluginOptions.ini\n<Last/>\nend session\nleave driving\n");
    EXPECT_THAT(root.ReadTrace(), ContainsRegex("It cannot be loaded: .*broken.dll"));

    root.Write("Plugins/approved.txt", "other.dll\nNOTES.DLL\n");
    pluginManager->UnloadAll();
    pluginManager->LoadAll();
    EXPECT_FALSE(pluginManager->hasUnapproved);
}

TEST(PluginManager, APluginThatThrowsIsNamedAndNotCalledAgain) {
    const DataRoot root;
    struct Unlicensed : PluginObject {
        void UpdateFrame() override { throw std::runtime_error("no licence"); }
        TelemetryWish WantsTelemetry() const override { return TelemetryWish::all; }
    } plugin;
    GuardedPlugin guard(plugin, "Plugins\\paid.so");
    EXPECT_EQ(guard.WantsTelemetry(), TelemetryWish::all);
    guard.UpdateFrame();
    EXPECT_EQ(guard.WantsTelemetry(), TelemetryWish::none);
    EXPECT_THAT(root.ReadTrace(), ContainsRegex("paid.so\" failed.*: no licence"));
}

// A plug-in that wants all that there is, and notes which of its operations are called.
struct CuriousPlugin : PluginObject {
    std::set<std::string> calls;
    std::set<int32_t> vehicles;
    std::set<int> drawTargets;
    PluginScreenInfo screen;

    void Note(const char* call) { calls.insert(call); }
    void EnterDriving() override { Note("enter"); }
    void LeaveDriving() override { Note("leave"); }
    void EndSession() override { Note("end"); }
    void UpdateFrame() override { Note("frame"); }
    bool WantsCamera(PluginCameraRequest& request) override { return request.slot = 1, true; }
    void ReceiveStreamText(const char*) override { Note("stream"); }
    TelemetryWish WantsTelemetry() const override { return TelemetryWish::all; }
    void ReceiveTelemetry(const PluginTelemetry& record) override { vehicles.insert(record.slot); }
    bool HasHardwareControl() const override { return true; }
    bool OverrideControl(const char*, double&) override { return Note("control"), false; }
    bool RequestCommentary(PluginCommentaryRequest&) override { return Note("commentary"), false; }
    void ReceiveDrivingAids(const DrivingAidInfo&) override { Note("aids"); }
    void ScreenCreated(const PluginScreenInfo&) override { Note("created"); }
    void ScreenReleased(const PluginScreenInfo&) override { Note("released"); }
    void BeforeOverlays(const PluginScreenInfo& info) override { screen = info, NoteDraw("before"); }
    void AfterOverlays(const PluginScreenInfo&) override { NoteDraw("after"); }
    void NoteDraw(const char* call) {
        Note(call);
        int target = 0;
        glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &target);
        drawTargets.insert(target);
    }
};

TEST(PluginManager, APluginTakesPartInAWholeSession) {
    CuriousPlugin plugin;
    Session session(1, {}, Session::inSmallWindow);
    PluginRecord& record = *pluginManager->GetPlugins().emplace_back(std::make_unique<PluginRecord>());
    record.version = pluginInterfaceVersion, record.object = &plugin, record.destroy = [](PluginObject*) {};
    session.SetUpRace(1, 2);
    ASSERT_TRUE(session.Load());
    AddResultsStreamEntry("Chat", "", "Hello");
    session.Run(0.1);
    EXPECT_EQ(dynMan->GetViewedSlot(), &session.Slot(1));
    EXPECT_THAT(plugin.vehicles, testing::ElementsAre(0, 1));
    EXPECT_TRUE(plugin.screen.window && plugin.screen.device && plugin.screen.renderTarget);
    EXPECT_EQ(plugin.screen.width, vidMan->screenWidth);
    EXPECT_EQ(plugin.drawTargets.size(), 1u) << "the screen, never what the displays have drawn into";
    session.Unload();
    EXPECT_THAT(plugin.calls,
                testing::IsSupersetOf({"aids", "created", "enter", "control", "commentary", "frame", "stream",
                                       "before", "after", "leave", "end", "released"}));
}

TEST(PluginManager, ADriveBeginsAndEndsOnceAlsoWhenTheSessionEndsInTheCar) {
    struct : PluginObject {
        std::string told;
        void EnterDriving() override { told += "enter "; }
        void LeaveDriving() override { told += "leave "; }
    } plugin;
    Session session;
    PluginRecord& record = *pluginManager->GetPlugins().emplace_back(std::make_unique<PluginRecord>());
    record.version = 1, record.object = &plugin, record.destroy = [](PluginObject*) {};
    ASSERT_TRUE(session.Load());
    session.Restart();
    options->skipOptions = false;  // as for a client with menus whose host has gone
    session.Unload();
    EXPECT_EQ(plugin.told, "enter leave enter leave ") << "one drive for each session";
}

TEST(PluginManager, AKeyTakesPluginsOutOfUseAndBack) {
    struct : PluginObject {
        int records = 0;
        TelemetryWish WantsTelemetry() const override { return TelemetryWish::player; }
        void ReceiveTelemetry(const PluginTelemetry&) override { ++records; }
    } plugin;
    Session session;
    PluginRecord& record = *pluginManager->GetPlugins().emplace_back(std::make_unique<PluginRecord>());
    record.object = &plugin, record.destroy = [](PluginObject*) {};
    ASSERT_TRUE(session.Load());
    for (const bool used : {true, false, true}) {
        plugin.records = 0;
        session.Run(0.2);
        EXPECT_EQ(plugin.records > 0, used);
        TapControl(CC_Toggle_HWPlugin);
        session.Run(0.1);
    }
}

TEST(AutoMode, StartsARaceWhenNobodyTouchesAnything) {
    const DataRoot root;
    autoMode->Reset();
    autoMode->Update();
    EXPECT_FALSE(autoMode->IsActive());  // the automatic start is off
    config->Mode = Config::QuickRace;
    config->LaunchTime = 1000;
    autoMode->Update();
    EXPECT_FALSE(autoMode->IsActive());
    config->LaunchTime = 0;
    playerFile->runPractice1.SetClamped(true);
    autoMode->Update();
    EXPECT_FALSE(playerFile->runPractice1);
    EXPECT_TRUE(autoMode->IsQuickRaceOrReplay());
    EXPECT_TRUE(options->startSession);
    EXPECT_EQ(playerFile->Current().numRaceSessions, 1);
    game->SetState(GameState::Run);
    autoMode->End();
    EXPECT_FALSE(autoMode->IsActive());
    EXPECT_EQ(game->GetState(), GameState::Post);
    autoMode->ReturnProfile();
    EXPECT_TRUE(playerFile->runPractice1) << "the person finds his weekend as he left it";
    // Without a replay there is nothing to start.
    config->Mode = Config::Replay;
    autoMode->Update();
    EXPECT_FALSE(autoMode->IsActive());
}

TEST(AutoMode, TheRaceBeginsUnderItsTitle) {
    Session session;
    config->Mode = Config::QuickRace;
    ASSERT_TRUE(session.Load());
    session.Run(0.5);
    EXPECT_TRUE(hudState.overlay.headerRunning);
    EXPECT_TRUE(letterboxFade.IsShowing());
    EXPECT_EQ(session.Slot().GetControlMode(), aiKinematic);
    EXPECT_TRUE(session.RunUntil([] { return !hudState.overlay.headerRunning; }, 20));
    EXPECT_EQ(career.TotalRaces, 0) << "it is none of the player's";
}

}  // namespace

// Network games through the menus: the list of servers, joining, hosting, and the monitor's buttons.
#include <gmock/gmock.h>

#include "../multiplayer/scriptedhost.h"
#include "../net/servicedouble.h"
#include "camera/cameramanager.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "hud/messagecenter.h"
#include "multiplayer/browser/serverbrowser.h"
#include "multiplayer/session/netopponents.h"
#include "racecontrol/field.h"
#include "racecontrol/racelength.h"
#include "racecontrol/trackorder.h"
#include "screens/gamemessage.h"
#include "screens/menustate.h"
#include "screens/multiplayer/rulestexts.h"
#include "screens/multiplayer/serverlist.h"
#include "screens/session/selectedvehicle.h"
#include "support/gamemenus.h"
#include "support/testinput.h"
#include "ui/options.h"
#include "ui/widgets/checkbox.h"
#include "ui/widgets/scrollingselect.h"
#include "ui/widgets/spinbox.h"
#include "ui/widgets/textinputbox.h"
#include "world/weather/weatherschedule.h"

using namespace testing;

namespace {

constexpr auto sys = EventCategory::system;
constexpr std::string_view joinPage = "KV2_MULTI_JOIN_MAIN";
constexpr WidgetType serverList = APP_Unique_Selbox_Multiplayer_GameList;

class NetworkMenus : public Test, public GameMenus {
  protected:
    NetworkMenus() : GameMenus({.prepare = [](StartFolder&) { netComm->anyPort = true; }}) {
        stepHost = [this] { Frame(); };
        Click("Multiplayer");
    }

    Lines Rows(WidgetType type) const {
        const auto& list = Find<Options_ScrollingSelect>(type);
        Lines rows;
        for (int i = 0; i < list.GetItemCount(); ++i) rows.emplace_back(list.GetItemText(i));
        return rows;
    }
    MenuPoint RowAt(WidgetType type, int row) const {
        const auto& list = Find<Options_ScrollingSelect>(type);
        return {list.left + 60, list.GetRowTop(row) + 4};
    }
    void Select(WidgetType type, std::string_view text) {
        Frame();
        const Lines rows = Rows(type);
        const auto row = std::ranges::find_if(rows, [&](auto& each) { return each.find(text) != each.npos; });
        ASSERT_NE(row, rows.end()) << text;
        Click(RowAt(type, int(row - rows.begin())));
    }
    void Fill(WidgetType input, std::string_view text) {
        Click(input);
        Type(text);
    }
    std::string Shown(WidgetType spinBox) const { return Find<Options_SpinBox>(spinBox).GetText(); }
    bool Reaches(std::string_view page) {
        return TickUntil([&] { return Page() == page; });
    }

    void ListServers(const std::string& entries) {
        ServiceDouble service;
        mpFile->matchmakerAddress.Set("127.0.0.1");
        mpFile->matchmakerTCPPort.SetClamped(service.Port());
        GoTo("MPSETTINGS");
        Fill(TextInput_Multi_OV_Email, "ada");
        Fill(TextInput_Multi_OV_Password, "secret");
        GoTo(joinPage);
        EXPECT_EQ(Find(APP_TextValue_MP_Enum_Status).caption1, "Query Running");
        request = service.Answer("[" + entries + "]");
        ASSERT_TRUE(TickUntil([] { return !netComm->browser->IsQueryRunning(); }));
        Frame();
    }

    void JoinAsDriver(ScriptedHost& host) {
        Fill(TextInput_Multi_Host_IP_Address, EndpointText(Loopback(host.Port())));
        Click(APP_Button_Multiplayer_Join);
        ASSERT_TRUE(Reaches("CLIENT TEAM SELECT"));
        Click(APP_Button_TeamDriver);
        ASSERT_TRUE(TickUntil([&] { return host.Take(sys, SystemEvent::PlayerReady).has_value(); }));
        host.Tell(SystemEvent::PlayerVerify, Hex("01 00 00 05"));
        ASSERT_TRUE(TickUntil([] { return IsPlayerVehicleActive() && dynMan->GetActiveCount() == 2; }));
    }

    void StartHosting() {
        Click("Host");
        Click(APP_Button_CircuitSelect);
        Click(APP_Button_TeamDriver);
        Click(APP_Button_Multiplayer_SettingsOKButton);
        ASSERT_TRUE(TickUntil([] { return IsPlayerVehicleActive(); }));
        Frame();
    }

    std::string request;  // the last one that the matchmaker has got
};

// --- the list of servers --------------------------------------------------------------------------

TEST_F(NetworkMenus, ListsSortsAndDescribesTheMatchmakersServers) {
    EXPECT_THAT(Rows(serverList), ElementsAre("No Games Available"));
    Click(RowAt(serverList, 0));
    EXPECT_EQ(Find<Options_ScrollingSelect>(serverList).GetSelectedIndex(), -1);

    GoTo("SERVER_FILTER");
    Spin(APP_SpinBox_MultiFilterResultsField, 5);
    Spin(APP_SpinBox_MultiFilterResultsOperand, 9);
    Spin(APP_SpinBox_MultiGameSortType);
    Fill(TextInput_Multi_FilterValue, "lark");
    Click(APP_CheckBox_Multiplayer_ShowPasswordGames);
    ServiceDouble server;
    ListServers(
        Entry(R"("server_name": "B", "version": "1.07")") + "," + Entry(R"("server_name": "")") + "," +
        Entry(FormatText(R"("server_name": "A", "has_password": 1, "in_development": true, "session": 5,
                                    "version": "1.08", "wan_ip": "127.0.0.1", "http_port": %d)",
                         server.Port())));
    EXPECT_THAT(request, AllOf(HasSubstr("/decend/track_name/gt/lark/exclusive/"), HasSubstr("secret")));

    Select(serverList, "B");
    EXPECT_THAT(Rows(APP_Selbox_SessionDescription),
                IsSupersetOf({"Version: 1.07", "Drivers: 8", "Series Installed: No", "Mod not found",
                              "Server and client versions do not match"}));
    for (const char* first : {"\xB9\tA\tM\tT\t8/20\t\xBB\t", " \tB\tM\tT\t8/20\t\xBA\t"}) {
        Click(APP_Button_Multiplayer_Sort_By_Name);
        EXPECT_THAT(Rows(serverList), Contains(first));
        EXPECT_EQ(Rows(serverList)[first[0] == ' ' ? 0 : 1], first);
        EXPECT_THAT(Find<Options_ScrollingSelect>(serverList).GetSelectedText(), HasSubstr("\tB\t"));
    }

    mpFile->spectatorMode.SetClamped(true);
    Select(serverList, "\tA\t");
    const ServerDetails details{.gameName = "",
                                .password = "",
                                .aids = 0b101 | 2 << 13,
                                .numAI = 3,
                                .rules = 1,
                                .lapsLeft = 0x3FFFFFFF,
                                .timeLeft = 3725,
                                .fixedSetups = true};
    server.Answer(details.ToJson());
    ASSERT_TRUE(TickUntil([&] { return Rows(APP_Selbox_SessionDescription).back() == "Number of AI: 3"; }));
    EXPECT_THAT(
        Rows(APP_Selbox_SessionDescription),
        IsSupersetOf({"Series Installed: Yes", "Fixed Setups: Yes", "Forced Driving View: Nose, Cockpit"}));
    Frame();
    EXPECT_TRUE(Find(APP_SpinBox_MultiGameSpectate).IsDisabled() && !mpFile->spectatorMode);

    Click("Server details");
    Frame();
    for (const auto& [type, text] : {std::pair(APP_TextValues_MPInfo_Session, "Qualifying"),
                                     {APP_TextValues_MPInfo_Laps, "N/A"},
                                     {APP_TextValues_MPInfo_Time, "1:02:05"},
                                     {APP_TextValues_MPInfo_FlagRules, "Black Only"}})
        EXPECT_EQ(Find(type).caption1, text);
    for (const auto& [type, takenAway] : {std::pair(APP_CheckBox_DrivingAid_ThrottleControl, false),
                                          {APP_CheckBox_DrivingAid_AntilockBrakes, true},
                                          {APP_CheckBox_FreeDrivingViews, true}})
        EXPECT_EQ(Find<Options_CheckBox>(type).IsChecked(), takenAway) << type;
    Select(APP_Selbox_Multiplayer_Gamelist_Slave, "\tB\t");
    EXPECT_EQ(Find(APP_TextValues_MPInfo_Session).caption1, "Race") << "both lists select together";
    EXPECT_EQ(Find(APP_TextValues_MPInfo_Laps).caption1, "") << "it has told nothing";
}

TEST_F(NetworkMenus, OfTwoServersThatLookAlikeEachCanBeChosen) {
    const std::string entry = Entry(R"("server_name": "My Server")");
    ListServers(entry + "," + entry);
    for (const int row : {1, 0}) {
        Click(RowAt(serverList, row));
        Frame();
        EXPECT_EQ(Find<Options_ScrollingSelect>(serverList).GetSelectedIndex(), row);
    }
}

// --- joining --------------------------------------------------------------------------------------

TEST_F(NetworkMenus, ARefusedJoinerIsToldWhyAndMayTryAgain) {
    ScriptedHost host;
    host->SetPassword("sesame");
    Click(APP_Button_Multiplayer_AddServer);
    Click(APP_Button_Multiplayer_Join);
    EXPECT_EQ(Page(), joinPage);
    EXPECT_THAT(GetGameMessage(), HasSubstr("Type the address"));

    const std::string address = EndpointText(Loopback(host.Port()));
    Fill(TextInput_Multi_Host_IP_Address, address);
    Key(ScanCode::enter);
    EXPECT_FALSE(IsNetworkGame()) << "the password is still to be typed";
    Click(APP_Button_Multiplayer_AddServer);
    EXPECT_THAT(Rows(serverList), ElementsAre(HasSubstr(address)));
    Click(TextInput_MultiGamePassword);
    Key(ScanCode::escape);
    EXPECT_EQ(Page(), joinPage) << "to leave an input is not to join";
    const auto expectRefusal = [&](std::string_view reason) {
        Click(APP_Button_Multiplayer_Join);
        ASSERT_TRUE(Reaches("AUTOJOIN FAILURE PAGE"));
        Frame();
        EXPECT_THAT(Find(APP_TextValue_MP_Join_Failure_Message).caption1, HasSubstr(std::string(reason)));
        Click("OK");
        EXPECT_EQ(Page(), joinPage);
        EXPECT_FALSE(IsNetworkGame());
    };
    expectRefusal("The password is wrong.");

    Fill(TextInput_MultiGamePassword, "sesame");
    const std::string track = std::exchange(host.settings.track, "Nowhere");
    host.Publish();
    expectRefusal("Nowhere");

    host.settings.track = track;
    host.Publish();
    Click(APP_Button_Multiplayer_Join);
    ASSERT_TRUE(Reaches("CLIENT TEAM SELECT"));
    Click("Back");
    EXPECT_EQ(Page(), joinPage);
    EXPECT_TRUE(host.Counts(1)) << "who backs out has left";
}

TEST_F(NetworkMenus, WhoJoinsAListedServerDuringARefreshDoesNotGetToTheTypedAddress) {
    ScriptedHost host;
    ListServers(Entry(R"("server_name": "A")"));
    Fill(TextInput_Multi_Host_IP_Address, EndpointText(Loopback(host.Port())));
    Select(serverList, "\tA\t");
    ServiceDouble slow;
    mpFile->matchmakerTCPPort.SetClamped(slow.Port());
    Click(APP_Button_Multiplayer_RefreshGameList);
    Click(APP_Button_Multiplayer_Join);
    EXPECT_FALSE(IsNetworkGame());
    EXPECT_THAT(GetGameMessage(), HasSubstr("Query Running"));
}

TEST_F(NetworkMenus, AJoinerWhoseHostGoesWhileHeChoosesACarIsToldSo) {
    ScriptedHost host;
    Fill(TextInput_Multi_Host_IP_Address, EndpointText(Loopback(host.Port())));
    Click(TextInput_MultiGamePassword);
    Key(ScanCode::enter);
    ASSERT_TRUE(Reaches("CLIENT TEAM SELECT"));
    host->LeaveSession();
    ASSERT_TRUE(Reaches("AUTOJOIN FAILURE PAGE"));
    EXPECT_FALSE(IsNetworkGame());
}

TEST_F(NetworkMenus, WhoLeavesAHostFindsHisOwnTrackAgain) {
    const auto track = [] { return GetCurrentTrackEntry()->name; };
    const std::string own = track();
    ScriptedHost host;
    host.settings.track = "Rookmoor";
    host.Publish();
    Fill(TextInput_Multi_Host_IP_Address, EndpointText(Loopback(host.Port())));
    Click(APP_Button_Multiplayer_Join);
    ASSERT_TRUE(Reaches("CLIENT TEAM SELECT"));
    EXPECT_EQ(track(), "Rookmoor");
    GoTo(joinPage);
    EXPECT_EQ(track(), own);
}

TEST_F(NetworkMenus, AClientChatsVotesAndReadsTheRules) {
    GameModeSettings& rules = playerFile->mode[multiplayerMode];
    rules.raceLaps.SetClamped(12), rules.raceTime.SetClamped(90), rules.raceStartingTime.SetClamped(750);
    rules.tireWearMultiplier.SetClamped(3), rules.formationLap.SetClamped(2);
    mpFile->allowedAutoShift.SetClamped(2);
    ScriptedHost host;
    mpFile->allowedAutoShift.SetClamped(0);
    host.settings.switches |= NetSessionSettings::dedicated;
    host.Publish();
    JoinAsDriver(host);
    ASSERT_EQ(Page(), "MPCLIENTGRID");
    const auto await = [&](EventCategory category, int type) {
        std::optional<GameEvent> event;
        EXPECT_TRUE(TickUntil([&] { return event || (event = host.Take(category, type)); })) << type;
        return std::string(event ? event->GetText() : "");
    };

    Type("hello");
    Key(ScanCode::enter);
    EXPECT_EQ(await(sys, SystemEvent::ChatMsg), "hello");
    EXPECT_TRUE(Find(APP_Button_GotoAdminPage).IsDisabled());
    host.Tell(OtherEvent::AdminStatus, Hex("02"), EventCategory::other);
    ASSERT_TRUE(TickUntil([&] { return !Find(APP_Button_GotoAdminPage).IsDisabled(); }));
    Click(APP_Button_GotoAdminPage);
    EXPECT_EQ(Page(), "ADMIN");
    EXPECT_THAT(Rows(APP_Selbox_MultiplayerChat), Contains("Your new admin status is: Super"));

    Click("Timing");
    Select(APP_Unique_SelBox_ClientRaceGrid, "Host");
    Click(APP_Button_Whisper);
    EXPECT_EQ(Find<Options_TextInputBox>(TextInput_Multi_ChatInput).GetText(), "/whisper Host ");
    Click("Votes");
    EXPECT_TRUE(Find(APP_Button_Multiplayer_Call_Vote_Kick).IsDisabled()) << "he is selected on another page";
    Select(APP_Unique_SelBox_ClientRaceGrid_IRC, "Host");
    Click(APP_Button_Multiplayer_Call_Vote_Kick);
    EXPECT_EQ(await(sys, SystemEvent::ChatMsg), "/callvote kick Host");
    EXPECT_TRUE(Find(APP_Button_Multiplayer_Call_Vote_Kick).IsDisabled()) << "it rests";
    for (const auto& [button, message] :
         {std::pair(APP_Button_Multiplayer_Call_Vote_Restart_Race, ControlMessage::callRestartRace),
          {APP_Button_Multiplayer_Vote_No, ControlMessage::voteNo}}) {
        Click(button);
        await(EventCategory::other, message);
    }

    const auto rule = [&](WidgetType type) { return Find<Options_MultiplayerSettings>(type).GetValueText(); };
    Click("Rules");
    for (const auto& [type, text] : {std::pair(APP_TextValue_MPSetting_RaceLength, "12 laps"),
                                     {APP_TextValue_MPSetting_RaceStartTime, "12:30 PM"},
                                     {APP_TextValue_MPSetting_RaceStartType, "Rolling"},
                                     {APP_TextValue_MPSetting_TyreWear, "3x"}})
        EXPECT_EQ(rule(type), text);
    for (const auto& [criteria, text] :
         {std::pair(RaceFinish::time, "1.5 hours"), {RaceFinish::lapsAndTime, "12 laps, 1.5 hours"}}) {
        playerFile->Current().raceFinishCriteria.SetClamped(criteria);
        Frame();
        EXPECT_EQ(rule(APP_TextValue_MPSetting_RaceLength), text);
    }
    Click("Aids");
    EXPECT_EQ(rule(APP_TextValue_MPSetting_ShiftingAssist), "Up or Down Only") << "the host's, not his own";

    host.Tell(SystemEvent::ClientKick, Hex("01 00 00 00") + "Too quick" + Hex("00"));
    ASSERT_TRUE(Reaches("AUTOJOIN FAILURE PAGE"));
    Frame();
    EXPECT_THAT(Find(APP_TextValue_MP_Join_Failure_Message).caption1, HasSubstr("Too quick"));
}

TEST_F(NetworkMenus, AClientDrivesAndChatsFromTheCar) {
    playerFile->oldTireModel.SetClamped(true);
    ScriptedHost host;
    host.settings.switches |= NetSessionSettings::dedicated;
    host.Publish();
    JoinAsDriver(host);
    Drive();
    const auto heard = [&] {
        std::optional<GameEvent> line;
        TickUntil([&] { return line || (line = host.Take(sys, SystemEvent::ChatMsg)); });
        return std::string(line ? line->GetText() : "");
    };

    Key(ScanCode::t);
    Type("it isx");  // "i" would hand the car to the AI
    Key(ScanCode::backspace);
    EXPECT_TRUE(messageCenter.chat.active);
    Key(ScanCode::enter);
    EXPECT_EQ(heard(), "it is");
    EXPECT_EQ(dynMan->GetPlayerSlot()->GetControlMode(), localPhysics);

    Key(ScanCode::t);
    Type("never mind");
    HoldKey(ScanCode::escape, true);
    Wait(0.8f);
    HoldKey(ScanCode::escape, false);
    EXPECT_FALSE(messageCenter.chat.active || options->monitorMode);
    EXPECT_EQ(options->RealtimeExitRequest, RealtimeExit::driving) << "the key has done its work";
    Key(ScanCode::n1);
    EXPECT_EQ(heard(), "/vote yes");

    Key(ScanCode::t);
    host.session = SessionNumber::warmup;
    host.Tell(SystemEvent::NetRestart, Hex("09"));
    ASSERT_TRUE(TickUntil([] { return game->GetSession() == SessionNumber::warmup; }));
    Wait(0.1f);
    EXPECT_FALSE(messageCenter.chat.active);
    Fill(TextInput_Multi_ChatInput, "at the monitor");
    Key(ScanCode::enter);
    EXPECT_EQ(heard(), "at the monitor");
}

TEST_F(NetworkMenus, WhoLetsTheAIDriveSeesTheStartFromHisCar) {
    ScriptedHost host;
    JoinAsDriver(host);
    Drive();
    Key(ScanCode::i);
    ASSERT_TRUE(TickUntil([] { return dynMan->GetPlayerSlot()->GetControlMode() == aiKinematic; }));
    cameraManager->RequestStartingView();  // as race control does
    Frame();
    EXPECT_FALSE(cameraManager->IsTracksideCurrent());
}

TEST_F(NetworkMenus, WhoBacksOutOfAJoinByTheCommandLineHasLeftToo) {
    ScriptedHost host;
    GoTo("KV2_MAIN");
    netComm->ParseCommandLine("+connect " + EndpointText(Loopback(host.Port())));
    netComm->AutoJoin();
    ASSERT_TRUE(Reaches("CLIENT TEAM SELECT"));
    Click("Back");
    EXPECT_FALSE(IsNetworkGame());
}

TEST_F(NetworkMenus, WhoTurnsFromAJoinedGameToARaceOfHisOwnHasLeftIt) {
    ScriptedHost host;
    host.settings.track = "Rookmoor";
    host.Publish();
    netComm->ParseCommandLine("+connect " + EndpointText(Loopback(host.Port())));
    for (const char* way : {"Home", "Host"}) {
        netComm->AutoJoin();
        ASSERT_TRUE(Reaches("CLIENT TEAM SELECT"));
        for (const char* page : {"Settings", "Controls", "Calibration", "Force feedback", "Display", "Sound",
                                 "Other", "Video", "HUD"})
            Click(page);
        for (int i = 0; i < 9; ++i) Click("Back");
        Click("As a list");
        EXPECT_TRUE(IsNetworkGame()) << "he still chooses a car for it";
        Click(way);
        EXPECT_FALSE(IsNetworkGame()) << way;
    }
    Select(APP_Selbox_TrackList, "Rookmoor");
    StartHosting();
    EXPECT_EQ(netComm->GetSessionSettings()->track, "Rookmoor") << "he has chosen it himself now";
}

// All players may come to the server at its opening, and choose their cars at the same time.
TEST_F(NetworkMenus, ACarThatSomebodyTakesMeanwhileIsNotTakenTwice) {
    mpFile->uniqueVehicleCheck.SetClamped(true);
    ScriptedHost host;
    const auto hostTakes = [&](std::string_view car) {
        host.info.vehicle.file = StripExtension(GetPathFileName(car));
        host.net->SetLocalNodeData(AsNetBytes(host.info.Write()));
        ASSERT_TRUE(TickUntil([&] { return IsTakenByAnother(car); }));
        Frame();
    };
    netComm->ParseCommandLine("+connect " + EndpointText(Loopback(host.Port())));
    netComm->AutoJoin();
    ASSERT_TRUE(Reaches("CLIENT TEAM SELECT"));
    const std::string own = playerFile->vehicleFile.current;
    hostTakes(own);
    Click("As a list");
    const std::string second = menuState.PreviewVehicleFile;
    EXPECT_NE(second, own);
    EXPECT_EQ(GetCurrentVehicleEntry()->file, second) << "its figures are shown beside the list";
    hostTakes(second);
    Click(APP_Button_TeamDriver);
    EXPECT_THAT(playerFile->vehicleFile.current, AllOf(Ne(own), Ne(second)));
}

// Other menus may offer hosting on the page for joining, and beside the cars.
TEST(OtherNetworkMenus, WhoJoinsWhereHostingIsOfferedTooStaysJoined) {
    const std::string join = "ACTIONS=RELEASE { RUN_CODE=\"Initiate multiplayer Join\" ; }";
    const std::string host = Gizmo("APP_Button_CircuitSelect", {}, {400, 100});
    const std::string pages = PageBlock("KV2_MAIN", Gizmo("Generic_Button_Normal", join)) +
                              PageBlock("KV2_MULTI_JOIN_MAIN", Gizmo("APP_Button_Multiplayer_Join") + host) +
                              PageBlock("CLIENT TEAM SELECT", Gizmo("APP_Button_TeamDriver") + host);
    GameMenus menus({.script = ScriptOf(LayerBlock("ALL", pages)),
                     .prepare = [](StartFolder&) { netComm->anyPort = true; }});
    stepHost = [&] { menus.Frame(); };
    ScriptedHost server;
    menuState.hostAddress = EndpointText(Loopback(server.Port()));
    menus.Click("Generic_Button_Normal");
    ASSERT_TRUE(TickUntil([&] { return menus.Page() == "CLIENT TEAM SELECT"; }));
    menus.Frame();
    EXPECT_TRUE(IsNetworkGame());
    menus.Click(APP_Button_CircuitSelect);
    EXPECT_FALSE(IsNetworkGame()) << "now he turns to a game of his own";
    EXPECT_EQ(menus.Page(), "CLIENT TEAM SELECT") << "for which he takes a car";
}

// Other menus may have the join button on another page than the servers.
TEST(OtherNetworkMenus, AJoinGoesOnAndEndsWhateverPageShows) {
    const std::string pages =
        PageBlock("KV2_MAIN",
                  Gizmo("APP_Button_Multiplayer_Join", "ACTIONS=RELEASE { DO_PAGE=\"ELSEWHERE\" ; }")) +
        PageBlock("AUTOJOIN FAILURE PAGE") +
        PageBlock("KV2_MULTI_JOIN_MAIN", Gizmo("APP_Unique_Selbox_Multiplayer_GameList") +
                                             Gizmo("TextInput_Multi_Host_IP_Address", {}, {400, 100})) +
        PageBlock("CLIENT TEAM SELECT",
                  Gizmo("APP_Button_TeamDriver") + Gizmo("APP_Button_Multiplayer_Join", {}, {400, 100})) +
        PageBlock("ELSEWHERE");
    GameMenus menus({.script = ScriptOf(LayerBlock("ALL", pages)),
                     .prepare = [](StartFolder&) { netComm->anyPort = true; }});
    stepHost = [&] { menus.Frame(); };
    const auto reaches = [&](std::string_view page) {
        return TickUntil([&] { return menus.Page() == page; });
    };
    ScriptedHost server;
    Options_MultiGameList::AddTypedAddress("127.0.0.1:1");
    menus.GoTo(joinPage);
    menus.Click(TextInput_Multi_Host_IP_Address);
    menus.Type(EndpointText(Loopback(server.Port())));
    const auto join = [&] {
        menus.GoTo("KV2_MAIN");
        menus.Wait(1);  // two clicks in a row would be a double click
        menus.Click(APP_Button_Multiplayer_Join);
    };
    server->SetPassword("sesame");
    join();
    EXPECT_TRUE(reaches("AUTOJOIN FAILURE PAGE"));
    EXPECT_EQ(netComm->failureText, "The password is wrong.") << "the typed address was asked";

    join();
    menus.GoTo("CLIENT TEAM SELECT");
    EXPECT_FALSE(IsNetworkGame()) << "he does not wait for the answer";

    server->SetPassword("");
    join();
    ASSERT_TRUE(reaches("CLIENT TEAM SELECT"));
    menus.GoTo("ELSEWHERE");
    EXPECT_TRUE(IsNetworkGame());
    menus.GoTo(joinPage);
    EXPECT_FALSE(IsNetworkGame()) << "he looks for another server";
}

TEST_F(NetworkMenus, TheCommandLineJoinsAListedServerByItsName) {
    ScriptedHost host;
    host->SetPassword("sesame");
    ServiceDouble service;
    mpFile->matchmakerAddress.Set("127.0.0.1");
    mpFile->matchmakerTCPPort.SetClamped(service.Port());
    setenv("KELVANE_MATCHMAKER_EMAIL", "ada", true);
    setenv("KELVANE_MATCHMAKER_PASSWORD", "secret", true);
    const auto autoJoin = [&](const std::string& entries) {
        std::jthread answering([&] { request = service.Answer("[" + entries + "]"); });
        netComm->ParseCommandLine("+autojoin=\"kv2://Sunday club\" +password sesame");
        netComm->AutoJoin();
    };
    autoJoin("");
    EXPECT_THAT(request, HasSubstr("/server_name/is/Sunday%20club/"));
    EXPECT_TRUE(Reaches("AUTOJOIN FAILURE PAGE"));
    Click("OK");

    autoJoin(Entry(FormatText(R"("server_name": "Sunday club", "wan_ip": "127.0.0.1", "wan_join_port": %d,
                                 "version": "1.08", "is_closed": false)",
                              host.Port())));
    EXPECT_TRUE(Reaches("CLIENT TEAM SELECT")) << GetGameMessage();
}

// --- hosting --------------------------------------------------------------------------------------

TEST_F(NetworkMenus, TheSettingsOfLineAndHostStepAsTheyShould) {
    GoTo("MPSETTINGS");
    const struct {
        int from, steps, to;
    } rates[] = {{99, 2, 105},   {500, -1, 495},   {10, -1, 10000},
                 {10000, 1, 10}, {1001, -1, 1000}, {64, -1, 63}};
    for (const auto [from, steps, to] : rates) {
        mpFile->upstreamRatedKBPS.SetClamped(from);
        Spin(APP_SpinBox_MultPlay_Upstream, steps);
        EXPECT_EQ(Shown(APP_SpinBox_MultPlay_Upstream), FormatText("%d kbps", to));
    }
    EXPECT_EQ(Shown(APP_SpinBox_MultPlay_ConnectionType), "Custom");
    Spin(APP_SpinBox_MultPlay_ConnectionType);
    EXPECT_EQ(Shown(APP_SpinBox_MultPlay_Downstream), "14 kbps");

    mpFile->announceAllowed.SetClamped(false);
    Spin(APP_SpinBox_MultiGameAnnounce, 2);
    EXPECT_FALSE(mpFile->announceHost) << "it turns off, but not on again";
    GoTo("MPSETTINGS");
    EXPECT_THAT(Rows(APP_Unique_Selbox_Multiplayer_Settings), ElementsAre(HasSubstr("Hosting Test")));

    playerFile->SetGameMode(multiplayerMode);
    GoTo("MPSESSIONS");
    const int32_t minutes = mpFile->practice1Time;
    Spin(APP_SpinBox_RaceCond_PracticeLength);
    EXPECT_GT(mpFile->practice1Time, minutes);
    Spin(APP_SpinBox_RaceCond_Weather, -1);
    EXPECT_EQ(playerFile->mode[multiplayerMode].weather, WeatherSetting::rain);

    GoTo("MPRULESSETTINGS");
    for (const char* level : {"Disallowed", "Low Allowed", "Medium Allowed", "Allowed"}) {
        Spin(APP_SpinBox_MultiAllowedAid_Throttle);
        EXPECT_EQ(Shown(APP_SpinBox_MultiAllowedAid_Throttle), level);
    }
    Spin(APP_SpinBox_MultiForceDrivingView, -3);
    EXPECT_EQ(Shown(APP_SpinBox_MultiForceDrivingView), "Nose, Cockpit");
}

TEST_F(NetworkMenus, AHostLetsAGuestInKeepsOrderAndGoesOnToAnotherTrack) {
    playerFile->mode[multiplayerMode].damageMultiplier.SetClamped(77);
    StartHosting();
    ASSERT_EQ(Page(), "MPHOSTGRID");
    EXPECT_EQ(netComm->GetSessionSettings()->damageMultiplier, 77);
    EXPECT_EQ(netComm->GetSessionSettings()->serverName, playerFile->GetDriverName());

    Guest guest("Ben", 100);
    ASSERT_TRUE(guest.Connect(PlayerKind::driver) && guest.TakeSlot());
    guest.Say("good evening");
    Frame();
    EXPECT_THAT(Rows(APP_Unique_Selbox_Multiplayer_ChatOutput_Host), Contains("Ben: good evening"));
    EXPECT_TRUE(Find(APP_Button_Multiplayer_Kick).IsDisabled());
    Select(APP_Unique_SelBox_HostRaceGrid, "Ben");
    Click(APP_Button_Multiplayer_Send_Setup);
    EXPECT_TRUE(guest.Await(EventCategory::other, OtherEvent::Setup));
    Click(APP_Button_Multiplayer_Kick);
    EXPECT_TRUE(guest.Await(sys, SystemEvent::ClientKick));

    const std::string first = netComm->GetSessionSettings()->track;
    const auto chooseOther = [&] {
        Click("Another track");
        auto& tree = Find(APP_Selbox_TrackTreeList);
        for (int y = tree.top + 12; y < tree.bottom && netComm->GetSessionSettings()->NamesCurrentTrack();
             y += 26)
            Click(MenuPoint{tree.left + 120, y});
        ASSERT_FALSE(netComm->GetSessionSettings()->NamesCurrentTrack());
    };
    chooseOther();
    Click("Cancel");
    EXPECT_TRUE(netComm->GetSessionSettings()->NamesCurrentTrack());
    chooseOther();
    Click(APP_Button_Multiplayer_SettingsOKButton);
    EXPECT_NE(netComm->GetSessionSettings()->track, first);
    EXPECT_TRUE(options->networkSessionEnded || !IsInSession()) << "the old track is left";
    EXPECT_EQ(Page(), "MPHOSTGRID");
}

TEST_F(NetworkMenus, APasswordStaysWithItsServerAndThatOfTheOwnGameIsAnother) {
    constexpr std::string_view hostPage = "MULTIPLAYER_CREATEGAME";
    const auto choose = [&](std::string_view address) {
        Click(TextInput_Multi_Host_IP_Address);
        while (!menuState.hostAddress.empty()) Key(ScanCode::backspace);
        Type(address);
        Key(ScanCode::tab);
        Frame();
        return Find<Options_TextInputBox>(TextInput_MultiGamePassword).GetText();
    };
    choose("10.0.0.1");
    Fill(TextInput_MultiGamePassword, "sesame");
    GoTo(hostPage);
    EXPECT_EQ(Find<Options_TextInputBox>(TextInput_MultiGamePassword).GetText(), "");
    Fill(TextInput_MultiGamePassword, "own");
    GoTo(joinPage);
    EXPECT_EQ(choose("10.0.0.2"), "");
    EXPECT_EQ(choose("10.0.0.1"), "sesame");
    StartHosting();
    EXPECT_EQ(netComm->GetSessionPassword(), "own");
}

TEST_F(NetworkMenus, AHostAddsOpponentsAndArrangesTheGrid) {
    constexpr WidgetType left = APP_Selbox_Multiplayer_QualOrder_LeftPane,
                         right = APP_Selbox_Multiplayer_QualOrder_RightPane;
    playerFile->runWarmup.SetClamped(true);
    StartHosting();
    Click(APP_Button_Multiplayer_AddAI);
    Click(APP_Button_Multiplayer_AddAI);
    ASSERT_EQ(dynMan->GetActiveCount(), 3);
    // The first click opens a dialog, the second one confirms it. Then the button rests for two seconds, as
    // another click would still be meant for the session before.
    const auto end = [&](WidgetType button) {
        Wait(2);
        Click(button), Click(button), Wait(0.2f);
        EXPECT_TRUE(Find(button).IsDisabled());
    };
    const auto nextSession = [&] { end(APP_Button_NextSession); };
    for (int i = 0; i < 3 && game->GetSession() != SessionNumber::warmup; ++i) {
        EXPECT_TRUE(Find(APP_Button_GotoMultiplayerEnactQualPositions).IsDisabled());
        nextSession();
    }
    Click(APP_Button_GotoMultiplayerEnactQualPositions);
    const Lines names = Rows(left);
    ASSERT_EQ(names.size(), 3u);
    const auto& list = Find<Options_ScrollingSelect>(left);
    DoubleClick({list.right - 8, list.GetRowTop(0) + 4});
    EXPECT_EQ(Rows(left), names) << "quick clicks on the scroll bar move nobody";
    EXPECT_TRUE(Find(APP_Button_MultiplayerEnactQualPositions).IsDisabled());
    for (const int row : {2, 0}) Wait(1), DoubleClick(RowAt(left, row));
    Wait(1);
    Drag(RowAt(left, 0), RowAt(right, 1));
    Frame();
    EXPECT_THAT(Rows(right), ElementsAre(names[2], names[1], names[0]));
    Click(APP_Button_MultiplayerEnactQualPositions);

    nextSession();
    ASSERT_TRUE(game->IsRaceSession());
    for (int i = 0; i < 3; ++i) EXPECT_EQ(dynMan->GetSlot(i)->gridNumber, 3 - i);
    EXPECT_TRUE(Find(APP_Button_Multiplayer_AddAI).IsDisabled());
    end(APP_Button_Multiplayer_Restart_Event);
    EXPECT_FALSE(game->IsRaceSession());
}

TEST_F(NetworkMenus, WhoRacesAloneChangesTheFieldAtTheMonitor) {
    Click("Race");
    playerFile->mode[grandPrixMode].opponents.SetClamped(1);
    playerFile->runPractice1.SetClamped(true);
    StartSession();
    Frame();
    EXPECT_TRUE(Find(APP_Button_Multiplayer_Restart_Race).IsDisabled());
    dynMan->slots[2].playerControl = true;  // as an online session leaves it
    Click(APP_Button_Multiplayer_AddAI);
    ASSERT_EQ(dynMan->GetActiveCount(), 3);
    const VehicleSlot& added = *dynMan->GetSlot(2);
    EXPECT_TRUE(added.inSession && added.GetControlMode() == aiKinematic && !added.playerControl);

    Select(APP_Unique_SelBox_RaceGrid, playerFile->GetDriverName());
    Click(APP_Button_Multiplayer_Kick);
    EXPECT_EQ(dynMan->GetActiveCount(), 3) << "not the player";
    const VehicleSlot& removed = *dynMan->GetSlot(1);
    Select(APP_Unique_SelBox_RaceGrid, removed.GetDriverName());
    const std::string name = removed.GetDriverName();
    EXPECT_EQ(FindSelectedVehicle(), &removed);
    dynMan->GetSlot(1)->SetDriverName("Somebody else");
    EXPECT_EQ(FindSelectedVehicle(), nullptr);
    dynMan->GetSlot(1)->SetDriverName(name);
    GoTo("MPHOSTGRID");
    Select(APP_Unique_SelBox_HostRaceGrid, playerFile->GetDriverName());
    GoTo("GARAGE");
    EXPECT_EQ(FindSelectedVehicle(), dynMan->GetPlayerSlot()) << "in the list that was shown last";
    GoTo("MONITORPAGE");
    Select(APP_Unique_SelBox_RaceGrid, name);
    Click(APP_Button_Multiplayer_Kick);
    EXPECT_EQ(dynMan->GetActiveCount(), 2);
    EXPECT_EQ(dynMan->GetViewedSlot(), dynMan->GetPlayerSlot());
    EXPECT_FALSE(trackOrder.Contains(removed)) << "the next one in that slot would have its place";
    Drive();
    Wait(2);
    EXPECT_THAT((std::array{added.scoring->place, field::Player()->scoring->place}),
                UnorderedElementsAre(1, 2));
}

}  // namespace

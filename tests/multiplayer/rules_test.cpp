// Chat, commands, votes, rights, bans and setups, as the clients of a dedicated server meet them.
#include <gmock/gmock.h>

#include "camera/cameramanager.h"
#include "content/catalogue/trackcatalogue.h"
#include "game/events/eventqueue.h"
#include "multiplayer/rules/banlist.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/rules/consistency.h"
#include "multiplayer/rules/kicks.h"
#include "multiplayer/rules/sharedsetups.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/sessionchanges.h"
#include "multiplayer/traffic/latency.h"
#include "multiplayer/traffic/throttle.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/results/resultsdocument.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "serverrig.h"
#include "vehicle/advancedvehiclemodelbase.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/garagesetup.h"

using namespace testing;

namespace {

constexpr EventCategory systemEvent = EventCategory::system, other = EventCategory::other;

std::string PayloadOf(const GameEvent& event) {
    return {event.payload.begin(), event.payload.begin() + event.payloadLength};
}

std::string TakeResults() {
    if (steward->results->EndStream()) steward->results->EndSession("");
    return steward->results->Close().value_or("");
}

TEST(ControlMessages, TravelAsTheirBytesAndReadAsSentences) {
    using M = ControlMessage;
    using namespace std::string_literals;
    const struct {
        M message;
        std::string payload, text;
    } cases[] = {
        {{M::callAddFiveAI}, "", "/callvote add5ai"},
        {{M::alreadyVoted}, "", "Vote ignored: You can only vote once per issue"},
        {{M::votedYes, 5, "Ann", 2}, "\5\2Ann", "Ann voted YES to restart race (2 more to pass)"},
        {{M::votedNo, 200, "Ann"}, "\310Ann", "Ann voted NO to <no issue>"},
        {{M::voteJustEnded, 1}, "\1", "Cannot call vote: vote just ended (wait 1 second)"},
        {{M::proposed, 11, "Ann", 1, "Tom"},
         "\13\1Ann\377Tom",
         "kick Tom proposed by Ann (1 vote needed to pass)"},
        {{M::proposed, 8, "Ann"}, "\10\0Ann"s, "add AI proposed by Ann (vote PASSED)"},
        {{M::mismatch, 1, "Ann", 0, "wren.hdv"},
         "\1Ann\0wren.hdv"s,
         "Ann wren.hdv mismatch: will be kicked from race"},
        {{M::administration, M::becameAdmin, "Ann"}, "\0Ann\0"s, "Ann has become an administrator"},
        {{M::administration, M::adminPasswordReset}, "\5", "Administrator password has been reset"},
        {{M::administration, 77}, "M", ""},
        {{M::movedOnGrid, 3, "Ann"}, "\3Ann", "Ann moved to position 3 on the grid by the administrator"},
        {{M::longestLine, 255}, "\377", "Longest line penalties being served"},
        {{M::unthrottled}, "", "Unthrottled Client: N/A"},
    };
    const DataRoot root;
    for (const auto& [message, payload, text] : cases) {
        const GameEvent event = message.MakeEvent();
        EXPECT_EQ(PayloadOf(event), payload) << text;
        EXPECT_EQ(M::Read(event)->GetText(), text);
    }
}

// --- the ban list ---------------------------------------------------------------------------------

TEST(BanList, KnowsAPlayerByEnoughOfHim) {
    const BanEntry ban{"10.1.2.3", 77, "Ann"};
    for (const auto& [player, known] : {std::pair{BanEntry{"10.1.2.3", 1, "Tom"}, true},
                                        {{"10.1.2.30", 1, "Tom"}, false},
                                        {{"10.1.9.9", 1, "Ann"}, true},
                                        {{"10.11.2.3", 77, "Tom"}, false},
                                        {{"9.9.9.9", 77, "Ann"}, true}})
        EXPECT_EQ(ban.Recognises(player), known) << player.address;
    EXPECT_FALSE((BanEntry{"10.1.2.3", 0, "Ann"}.Recognises({"10.1.9.9", 0, "Tom"})));
}

TEST(BanList, ADamagedFileIsReportedAndLosesNothing) {
    const DataRoot root;
    const std::string file = "Forgeyard/UserData/bans.txt",
                      old = "10.0.0.1\n10.0.0.2 5\r\n\1\2 junk\n10.0.0.3 -7 Ann Smith\n";
    root.Write(file, old);
    BanList bans;
    bans.LoadBans();
    bans.SaveBans();
    EXPECT_THAT(bans.GetEntries(),
                ElementsAre(BanEntry{"10.0.0.2", -1, ""}, BanEntry{"10.0.0.3", -7, "Ann Smith"}));
    EXPECT_THAT(root.ReadTrace(), AllOf(HasSubstr("bans.txt, line 1:"), HasSubstr("bans.txt, line 3:")));
    EXPECT_EQ(root.Read(file), old);

    root.Write(file, old + "10.0.0.4 4 By hand\n");
    for (const char* name : {"Tom", "Tom", "Tim"}) bans.AddBan({"10.0.0.5", 5, name});
    EXPECT_EQ(root.Read(file),
              "10.0.0.1\n\1\2 junk\n10.0.0.2 -1 \n10.0.0.3 -7 Ann Smith\n10.0.0.4 4 By hand\n10.0.0.5 5 "
              "Tom\n10.0.0.5 5 Tim\n");

    const std::string unreadable = "\xFF\xFE[";  // saved by hand as UTF-16
    root.Write(file, unreadable);
    bans.AddBan({"10.0.0.6", 6, "Ted"});
    EXPECT_EQ(root.Read(file), unreadable);
}

// --- on a server ----------------------------------------------------------------------------------

class Rules : public Test {
  protected:
    void SetUp() override {
        playerFile->runWarmup.SetClamped(true);
        rig.Start();
        ann = &rig.AddGuest("Ann Whitcombe"), tom = &rig.AddGuest("Tom"), eva = &rig.AddGuest("Eva");
    }
    static void LogIn(Guest& guest) {
        mpFile->adminPassword.Set("secret");
        ASSERT_THAT(guest.Say("/admin secret"),
                    ElementsAre(guest.info.name + " has become an administrator"));
    }
    static int TakeAdminLevel(Guest& guest) {
        const auto status = guest.Take(other, OtherEvent::AdminStatus);
        return status ? status->Get<uint8_t>(0) : -1;
    }
    void Order(const std::string& line) { ann->Say(line), rig.Settle(); }

    ServerRig rig;
    Guest *ann, *tom, *eva;
};

TEST_F(Rules, ChatGoesToAllAWhisperToOneAndACommandToNobody) {
    Guest& watcher = rig.AddGuest("Watcher", PlayerKind::spectator);
    tom->Hear(), eva->Hear();
    EXPECT_THAT(ann->Say("one\ntwo"), ElementsAre("Ann Whitcombe: one two"));
    for (const char* line : {"/W to psst", "/whisper Eva hush", "/w Zed lost", "/nonsense"}) ann->Say(line);
    mpFile->received.allowSpectatorChat = false;
    watcher.Send(systemEvent, SystemEvent::ChatMsg, "boo");
    dedicatedServer->TypeChat("welcome");
    rig.Settle();
    EXPECT_THAT(tom->Hear(),
                ElementsAre("Ann Whitcombe: one two", "Ann Whitcombe: /w psst", "[Server]: welcome"));
    EXPECT_THAT(eva->Hear(),
                ElementsAre("Ann Whitcombe: one two", "Ann Whitcombe: /w hush", "[Server]: welcome"));
}

TEST_F(Rules, VotesThatMayNotBeCalledSayWhy) {
    const struct {
        const char *line, *answer;
        PFLong* setting = nullptr;
        int value = 0;
    } cases[] = {
        {"/vote yes", "There is no vote in progress"},
        {"/callvote restartrace", "cannot restart race before race starts"},
        {"/callvote restartrace", "no more race restarts allowed", &mpFile->voteMaxRaceRestarts, 0},
        {"/restartwarmup", "cannot restart warmup before warmup starts"},
        {"/callvote kick Nobody", "player specified not found"},
        {"/callvote event Ro", "circuit not found"},
        {"/callvote event Larkfield", "circuit not found"},  // it is the current one
        {"/callvote event Rookmoor", "circuit not found", &mpFile->allowAnyEvent, 0},
        {"/callvote add5ai", "no more AIs can be added", &mpFile->maximumAI, 4},
        {"/CALLVOTE STR", "4 voters required", &mpFile->voteMinVoters, 4},
        {"/callvote nextrace", "voting for load next circuit is disabled", &mpFile->votePercentageOther, 100},
        {"/admin x", "Administrator password is not set"},
    };
    for (const auto& [line, answer, setting, value] : cases) {
        const int before = setting ? std::exchange(setting->current, value) : 0;
        EXPECT_THAT(tom->Say(line), ElementsAre(HasSubstr(answer))) << line;
        if (setting) setting->current = before;
    }
    Guest& watcher = rig.AddGuest("Watcher", PlayerKind::spectator);
    EXPECT_THAT(watcher.Say("/callvote addai"),
                ElementsAre(HasSubstr("must be server or active participant")));
    EXPECT_THAT(watcher.Say("/vote no"), ElementsAre(HasSubstr("Only active participants may vote")));
}

TEST_F(Rules, AFloodOfLinesIsCutShortButNotAnAdministratorsBatch) {
    constexpr int flood = 1000, batch = 300;
    const auto count = [&](std::string_view start) {
        eva->Poll();
        return std::ranges::count_if(eva->received, [&](const GameEvent& event) {
            return event.Is(systemEvent, SystemEvent::ChatMsg) && event.GetText().starts_with(start);
        });
    };
    for (int i = 0; i < flood; ++i) tom->Send(systemEvent, SystemEvent::ChatMsg, "hello");
    EXPECT_TRUE(TickUntil([&] { return rig.ReadTrace().find("sends too much") != std::string::npos; }));
    mpFile->adminPassword.Set("secret");
    ann->Send(systemEvent, SystemEvent::ChatMsg, "/admin secret");
    ASSERT_TRUE(TickUntil([&] { return dedicatedServer->IsAdministrator(ann->Id()); }));
    for (int i = 0; i < batch; ++i) ann->Send(systemEvent, SystemEvent::ChatMsg, "welcome");
    EXPECT_TRUE(TickUntil([&] { return count("Ann Whitcombe: ") == batch; }));
    EXPECT_LT(count("Tom: "), flood);
}

TEST_F(Rules, AVotePassesWithEnoughDifferentDrivers) {
    ann->Hear();
    ann->Send(other, ControlMessage::callNextSession);  // as a button in the menus does
    EXPECT_THAT(ann->Hear(),
                ElementsAre("advance to next session proposed by Ann Whitcombe (1 vote needed to pass)"));
    EXPECT_EQ(dedicatedServer->votes.Describe(), "Next Session - 1/0 (2)");
    EXPECT_THAT(ann->Say("/vote yes"), ElementsAre(HasSubstr("only vote once")));
    EXPECT_THAT(tom->Say("/callvote addai"), ElementsAre(HasSubstr("there is a vote in progress")));
    EXPECT_EQ(game->GetSession(), SessionNumber::practice);
    EXPECT_THAT(tom->Say("/vote yes"), ElementsAre("Tom voted YES to advance to next session (vote PASSED)"));
    rig.Tick(2);
    EXPECT_EQ(game->GetSession(), SessionNumber::warmup);

    EXPECT_THAT(tom->Say("/callvote event roo"),
                ElementsAre(HasSubstr("load circuit Rookmoor 50 proposed by Tom (2 votes")));
    ann->Say("/vote yes");
    eva->Send(other, ControlMessage::voteYes);
    EXPECT_TRUE(TickUntil([] { return GetCurrentTrackEntry()->name == "Rookmoor"; }));
}

TEST_F(Rules, AVoteFailsByNoesOrByTimeAndThenAllMustWait) {
    ann->Say("/callvote kick tom");
    EXPECT_THAT(tom->Say("/vote no"), ElementsAre("Tom voted NO to kick"));
    rig.Settle();
    EXPECT_THAT(tom->Hear(), ElementsAre("[Server]: The vote has failed"));
    EXPECT_THAT(ann->Say("/callvote addai"), ElementsAre(HasSubstr("vote just ended (wait 1")));
    rig.Tick(15);
    ann->Say("/callvote addai");
    rig.Tick(46);
    tom->Hear();
    EXPECT_THAT(tom->Say("/vote yes"), ElementsAre(HasSubstr("no vote in progress")));
    EXPECT_EQ(netComm->opponents->GetAICount(), 0);
    EXPECT_FALSE(netComm->boots->IsBeingBooted(tom->Id()));
}

TEST_F(Rules, AnAdministratorOverrulesAsTheSettingsSay) {
    LogIn(*ann);
    mpFile->adminFunctionality.SetClamped(0);
    EXPECT_THAT(tom->Say("/callvote addai"),
                ElementsAre("Non-administrators cannot call votes on this server"));
    mpFile->adminFunctionality.SetClamped(1);
    EXPECT_THAT(tom->Say("/callvote addai"), ElementsAre(EndsWith("when administrator is present")));
    mpFile->adminFunctionality.SetClamped(3);
    tom->Say("/callvote addai");
    EXPECT_THAT(ann->Say("/vote no"), ElementsAre("Ann Whitcombe voted NO to add AI"));
    EXPECT_EQ(dedicatedServer->votes.Describe(), "Add AI - 1/1 (2)");
    EXPECT_THAT(ann->Say("/callvote add5ai"),
                ElementsAre("add 5 AI proposed by Ann Whitcombe (ADMIN) (vote PASSED)"));
    rig.Tick(2);
    EXPECT_EQ(netComm->opponents->GetAICount(), 5);

    mpFile->adminFunctionality.SetClamped(2);
    tom->Say("/callvote addai");
    ann->Say("/vote no");
    EXPECT_EQ(dedicatedServer->votes.Describe(), "No vote in progress");

    // Calls from a batch file come together. One that begins a new session or event does not void those
    // behind it. The test hands them over directly: if it sent them, the first could arrive a step earlier.
    const auto callTogether = [&](const Lines& calls) {
        const StepLock sameStep;
        for (const std::string& call : calls)
            EXPECT_TRUE(dedicatedServer->HandleChatCommand("/callvote " + call, ann->info.name, ann->Id()));
    };
    callTogether({"nextsession", "addai", "kick Tom", "addai"});
    EXPECT_TRUE(tom->Await(systemEvent, SystemEvent::ClientKick));
    EXPECT_TRUE(TickUntil([] { return netComm->opponents->GetAICount() == 7; }));
    callTogether({"nextrace", "nextrace", "addai", "nextsession"});  // the second call replaces the first
    EXPECT_TRUE(TickUntil([] {
        return game->GetSession() == SessionNumber::warmup && GetCurrentTrackEntry()->name == "Rookmoor";
    }));
    EXPECT_EQ(netComm->opponents->GetAICount(), 1);
}

TEST_F(Rules, RightsComeWithAPasswordAndEndWithTheConnection) {
    const Administrators& admins = dedicatedServer->admins;
    mpFile->superAdminPassword.Set("hunter2");
    LogIn(*ann);
    EXPECT_EQ(TakeAdminLevel(*ann), 1);
    for (const char* line :
         {"/admin Secret", "/admin secretsecret", "/admin", "/apwd stolen", "/shutdownserver"})
        tom->Say(line);
    for (int wrong = 0; wrong < 3; ++wrong) EXPECT_EQ(TakeAdminLevel(*tom), 0) << "he waits for an answer";
    EXPECT_FALSE(admins.IsAdmin(tom->Id()));
    EXPECT_EQ(mpFile->adminPassword.current, "secret");

    EXPECT_THAT(tom->Say("/admin hunter2"), IsEmpty());
    EXPECT_EQ(TakeAdminLevel(*tom), 2);
    eva->Say("/admin hunter2");  // there can be only one super administrator
    EXPECT_THAT(tom->Say("/apwd changed"), ElementsAre("Administrator password has been reset"));
    ann->Hear();
    EXPECT_EQ(TakeAdminLevel(*ann), 0);
    EXPECT_FALSE(admins.IsAdmin(ann->Id()) || admins.IsAdmin(eva->Id()));
    eva->Say("/admin changed");
    EXPECT_THAT(eva->Say("/admin wrong"), ElementsAre("Eva is no longer an administrator"));

    const int id = tom->Id();
    ASSERT_TRUE(rig.Dismiss(*tom));
    Guest& heir = rig.AddGuest("\"<Heir>");
    EXPECT_EQ(heir.Id(), id);
    EXPECT_FALSE(admins.ArePresent());
    heir.Say("/vote no");
    dedicatedServer->TypeChat("/apwd changedagain");
    rig.Settle();
    EXPECT_EQ(mpFile->adminPassword.current, "changedagain");
    for (int guess = 0; guess < 10; ++guess) heir.Say("/admin guess");
    heir.Say("/admin changedagain");
    EXPECT_FALSE(admins.IsAdmin(heir.Id()));
    const std::string results = TakeResults();
    EXPECT_THAT(results, AllOf(HasSubstr("/admin ***"), HasSubstr("from=\"&quot;&lt;Heir&gt;\"")));
    for (const char* password : {"secret", "hunter2", "stolen", "changed"})
        EXPECT_THAT(results + rig.ReadTrace(), Not(HasSubstr(password)));
}

TEST_F(Rules, OrdersAreReadStrictly) {
    const int whitcombe = ann->Slot().index;
    const struct {
        const char* line;
        std::optional<std::pair<int, int>> numberAndSlot;
    } cases[] = {
        {"/changelaps -10 t", {{-10, tom->Slot().index}}},
        {"/changelaps +3 ANN", {{3, whitcombe}}},
        {"/changelaps 0 Tom", {}},
        {"/changelaps -11 Tom", {}},
        {"/changelaps 1x Tom", {}},
        {"/changelaps 1", {}},
        {"/changelaps 4294967297 Tom", {}},
        {"/addpenalty -3 Tom", {}},
        {"/addpenalty 5 Zed", {}},
        {"/subpenalty 4 Tom", {}},
        {"/editgrid 1 Ann Whitco", {{1, whitcombe}}},
        {"/editgrid 1 Ann Whitc", {}},
        {"/editgrid 1 tom", {{1, tom->Slot().index}}},
        {"/setmass 256 Tom", {}},
        {"/throwyellow 6", {{6, -1}}},
        {"/racelength -2 120", {{-2, -1}}},
        {"/racelength -2 300", {}},
        {"/racelength 3 20 2000", {}},
        {"/racelength 4 20", {}},
    };
    for (const auto& [line, expected] : cases) {
        const std::optional<AdminOrder> order = AdminOrder::Parse(line);
        EXPECT_EQ(order ? std::optional(std::pair(order->number, order->slot)) : std::nullopt, expected)
            << line;
    }
}

TEST_F(Rules, WhoIsBackInARaceIsMeantInTheCarThatHeDrives) {
    LogIn(*ann);
    mpFile->closedRaceSessions.SetClamped(0);
    netComm->changes->ChangeSession(SessionNumber::race);
    rig.Settle();
    ASSERT_TRUE(rig.Dismiss(*tom));
    rig.Settle();
    Guest& back = rig.AddGuest("Tom");
    EXPECT_EQ(AdminOrder::Parse("/addpenalty 5 Tom")->slot, back.info.vehicle.slot);
    Order("/unscore Tom");
    EXPECT_FALSE(back.Slot().scoring->serverScored);
    EXPECT_THAT(ann->Say("/callvote kick Tom"), Contains(HasSubstr("kick Tom proposed by Ann")));
    EXPECT_TRUE(back.Await(systemEvent, SystemEvent::ClientKick));
}

TEST_F(Rules, OnlyAnAdministratorsOrdersAreCarriedOut) {
    VehicleSlot& car = tom->Slot();
    const VehicleScoring& scoring = *car.scoring;
    const float mass = car.vehicle->mass;
    Order("/setmass 40 Tom");
    EXPECT_EQ(car.penaltyMass, 0);
    LogIn(*ann);
    Order("/setmass 40 Tom");
    EXPECT_NEAR(car.vehicle->mass, mass + 40, 0.01);
    EXPECT_EQ(PayloadOf(*eva->Await(EventCategory::misc, MiscEvent::SetPenaltyMass)),
              (std::string{char(car.index), 40}));
    car.scoring->FindLapRecord(0)->start = 7;
    Order("/changelaps 2 Tom");
    EXPECT_EQ(scoring.laps, 2);
    EXPECT_EQ(scoring.GetLapStart(2), 7) << "he is still on the lap that he had begun";
    Order("/changelaps -5 Tom");
    EXPECT_EQ(scoring.laps, 0);
    for (const char* line :
         {"/addpenalty 7 Tom", "/addpenalty -1 Tom", "/addpenalty -1 Tom", "/subpenalty 1 Tom"})
        Order(line);
    EXPECT_EQ(scoring.penalties.Count(), 2);
    EXPECT_EQ(scoring.penalties.First().seconds, 7);
    Order("/subpenalty 3 Tom");
    EXPECT_TRUE(scoring.penalties.IsEmpty());
    Order("/unscore Ann Whitcomb-Smith");
    EXPECT_FALSE(ann->Slot().scoring->serverScored);

    const uint32_t lengthBefore = netComm->GetSessionSettings()->raceLengthWord;
    Order("/racelength 3 20 45");
    EXPECT_EQ(playerFile->Current().raceLaps, 20);
    EXPECT_EQ(playerFile->Current().raceTime, 45);
    EXPECT_NE(netComm->GetSessionSettings()->raceLengthWord, lengthBefore);

    EXPECT_THAT(ann->Say("/unthrottle eva"), ElementsAre("Unthrottled Client: Eva"));
    rig.Settle();
    EXPECT_GT(netComm->throttle->NodeRate(eva->Id()), netComm->throttle->NodeRate(tom->Id()));

    rig.Command({DedicatedCommand::nextSession});
    VehicleSlot *first = ListByGridPlace().front(), *last = ListByGridPlace().back();
    eva->Hear();
    Order("/editgrid 4 " + last->GetDriverName());
    Order("/editgrid 1 " + last->GetDriverName());
    EXPECT_THAT(ListByGridPlace(), ElementsAre(last, first, _));
    EXPECT_THAT(eva->Hear(), ElementsAre(EndsWith("moved to position 1 on the grid by the administrator")));

    ann->Send(systemEvent, SystemEvent::ChatMsg, "/shutdownserver");
    EXPECT_TRUE(Eventually([] { return !dedicatedServer->Tick(); }));
}

TEST_F(Rules, ABatchFileIsRunLineByLine) {
    rig.Write(
        "Forgeyard/UserData/Log/Results/grid.ini",
        "//setmass 1 Eva\n  /setmass 20 Tom\r\nchatter\n/batch grid\n/set upload 9\n/set download 10000\n");
    dedicatedServer->TypeChat("/batch grid");
    dedicatedServer->TypeChat("/batch missing");
    rig.Settle();
    EXPECT_EQ(tom->Slot().penaltyMass, 20);
    EXPECT_EQ(eva->Slot().penaltyMass, 0);
    EXPECT_EQ(mpFile->upstreamRatedKBPS, 5000);
    EXPECT_EQ(netComm->GetMyPlayerInfo()->rateCode, 255);
    EXPECT_THAT(TakeResults(),
                AllOf(HasSubstr("Could not find batch file"), HasSubstr("Upload range is 10 to 10000 kbps"),
                      HasSubstr("20.0 kg penalty mass applied to Tom")));
}

// --- boots and bans -------------------------------------------------------------------------------

TEST_F(Rules, ABannedDriverIsAskedToLeaveThenCutOffAndKeptOut) {
    LogIn(*ann);
    double now = 0;
    netComm->boots->clock = [&] { return now; };
    const int id = tom->Id();
    rig.Command({DedicatedCommand::ban, tom->Slot().index});
    EXPECT_EQ(PayloadOf(*eva->Await(systemEvent, SystemEvent::ClientKick)),
              std::string(1, char(id)) + std::string(4, '\0'));
    EXPECT_EQ(rig.Read("Forgeyard/UserData/bans.txt"), "127.0.0.1 101 Tom\n");
    EXPECT_TRUE(netComm->players->GetPlayerInfoOfNode(id));
    now = 3.1;
    EXPECT_TRUE(TickUntil([&] { return !tom->Slot().IsInUse(); }));
    EXPECT_TRUE(ann->TakeSlot()) << "an administrator may have the same address";

    Guest again("Other", 5);
    EXPECT_FALSE(again.Connect(PlayerKind::driver));
    EXPECT_EQ(again.node->GetJoinFailure(), JoinFailure::banned);
    netComm->boots->clock = platform::PerformanceTime;
}

TEST_F(Rules, ASilentDriverIsBootedUnlessHeHasNoPartInTheSession) {
    eva->Slot().inSession = false;
    for (Guest* guest : {tom, eva}) netComm->stats->slots[size_t(guest->Slot().index)].followTimer = 299.9f;
    rig.Settle();
    EXPECT_EQ(ann->Await(systemEvent, SystemEvent::ClientKick)->GetText(4),
              "Server is not receiving updates from client");
    EXPECT_TRUE(netComm->boots->IsBeingBooted(tom->Id()));
    EXPECT_FALSE(netComm->boots->IsBeingBooted(eva->Id()));
}

TEST_F(Rules, AForcedViewIsSentOnceAndEqualCarsHaveEqualSums) {
    mpFile->forcedDrivingView.SetClamped(3);
    for (int i = 0; i < 2; ++i) tom->Send(systemEvent, SystemEvent::AuthResponse, std::string(23, '\0'));
    tom->Hear();
    EXPECT_EQ(tom->Take(systemEvent, SystemEvent::DrivingView)->Get<uint8_t>(0), tom->Slot().index);
    EXPECT_FALSE(tom->Take(systemEvent, SystemEvent::DrivingView));

    Guest quick("Quick", 7);  // he asks before the host has loaded his vehicle
    ASSERT_TRUE(quick.Connect(PlayerKind::driver));
    quick.Send(systemEvent, SystemEvent::PlayerReady, std::string("\3\7\0Quick", 8));
    ASSERT_TRUE(quick.Await(systemEvent, SystemEvent::PlayerVerify));
    quick.Send(systemEvent, SystemEvent::AuthResponse, std::string(23, '\0'));
    quick.Hear();
    EXPECT_FALSE(quick.Take(systemEvent, SystemEvent::DrivingView));
    ASSERT_TRUE(quick.TakeSlot());
    EXPECT_TRUE(quick.Await(systemEvent, SystemEvent::DrivingView));

    ConsistencyRecord& sums = *netComm->consistency;
    const auto &toms = sums.slots[size_t(tom->Slot().index)], &evas = sums.slots[size_t(eva->Slot().index)];
    EXPECT_EQ(toms.withUpgrades, evas.withUpgrades);
    const std::string physics = "Forgeyard/Vehicles/Wren/wren.hdv";
    rig.Write(physics, rig.Read(physics) + "Mass=1\n");
    sums.OnSlotLoaded(tom->Slot().index);
    EXPECT_NE(toms.definition, evas.definition);
    EXPECT_NE(toms.withUpgrades, evas.withUpgrades);
}

// --- setups and driver changes --------------------------------------------------------------------

TEST_F(Rules, ASetupGoesToThoseItIsMeantFor) {
    ann->Send(other, OtherEvent::Setup, char(tom->Slot().index) + std::string("for Tom"));
    ann->Send(other, OtherEvent::Setup, "\377to all");
    for (Guest* guest : {ann, tom, eva}) guest->Hear();
    EXPECT_EQ(PayloadOf(*tom->Take(other, OtherEvent::Setup)), "for Tom");
    EXPECT_EQ(PayloadOf(*eva->Take(other, OtherEvent::Setup)), "to all");
    EXPECT_FALSE(ann->Take(other, OtherEvent::Setup));

    playerFile->fixedSetups.SetClamped(true);
    EXPECT_TRUE(rig.AddGuest("Late").Await(other, OtherEvent::FixedSetup));
}

TEST_F(Rules, AVehicleIsHandedOnlyToItsPassengerAndWithItsParcFerme) {
    Guest& partner = rig.AddGuest("Partner", PlayerKind::spectator);
    const std::string state(120, 's');
    ann->Send(other, OtherEvent::ParcFerme, "old head..setup");
    ann->Send(other, OtherEvent::ParcFerme, "new head..");
    ann->Send(systemEvent, SystemEvent::DriverChange, char(partner.Id()) + state);
    ann->Hear(), partner.Hear();
    EXPECT_FALSE(partner.Take(systemEvent, SystemEvent::DriverChange));

    partner.info.kind = PlayerKind::passenger;
    partner.info.vehicle = ann->info.vehicle;
    ASSERT_TRUE(partner.Publish());
    mpFile->received.allowHotswaps = false;
    ann->Send(systemEvent, SystemEvent::DriverChange, char(partner.Id()) + state);
    ann->Hear(), partner.Hear();
    EXPECT_FALSE(partner.Take(systemEvent, SystemEvent::DriverChange));
    mpFile->received.allowHotswaps = true;
    playerFile->fixedSetups.SetClamped(true);
    ann->Send(systemEvent, SystemEvent::DriverChange, char(partner.Id()) + state);
    ASSERT_TRUE(partner.Await(systemEvent, SystemEvent::DriverChange));
    EXPECT_EQ(PayloadOf(*partner.Take(other, OtherEvent::ParcFerme)), "new head..setup");
    EXPECT_TRUE(partner.Take(other, OtherEvent::FixedSetup)) << "his garage would be free";
    partner.info.kind = PlayerKind::driver;
    ASSERT_TRUE(partner.Publish());
    EXPECT_TRUE(TickUntil([&] { return ann->Slot().GetDriverName() == "Partner"; }));
}

Lines TakeShown() {
    Lines lines;
    eventQueues->stepB.MergePending();
    for (int position = 0; const GameEvent* event = eventQueues->stepB.ReadNext(position);)
        if (event->Is(EventCategory::vfx, VfxEvent::AddMessage)) lines.emplace_back(event->GetText());
    eventQueues->stepB.Clear();
    return lines;
}

// --- on a host with a player ----------------------------------------------------------------------

class Hosting : public Test {
  protected:
    void SetUp() override {
        playerFile->playerName.Set("Ann");
        playerFile->oldTireModel.SetClamped(true);
        mpFile->driverHotswapDelay.SetClamped(1);
        stepHost = [this] { session.Step(); };
        ASSERT_TRUE(session.Load([] { ASSERT_TRUE(netComm->Host(false)); }));
        ASSERT_TRUE(TickUntil(IsPlayerVehicleActive));
        ASSERT_TRUE(tom.Connect(PlayerKind::spectator));
    }
    static Lines ShownFor(std::string_view typed) {
        eventQueues->stepB.Clear();
        netComm->SendChat(typed);
        return TakeShown();
    }

    Session session{1, [](StartFolder&) { netComm->anyPort = true; }};
    Guest tom{"Tom", 7};
};

TEST_F(Hosting, TypedCommandsAnswerAndStayHere) {
    const std::pair<const char*, Lines> cases[] = {
        {"/ping", {"Ping: N/A"}},
        {"/callvote str", {"Voting not available on non-dedicated servers"}},
        {"/set upload 10", {"Set upstream data rate to: 10 kbps"}},
        {"/set download 10001", {"Download range is 10 to 10000 kbps"}},
        {"/set upload fast", {}},
        {"/set nagle 1", {"Nagle Algorithm ON"}},
        {"/unthrottle tom", {"Unthrottled Client: Tom"}},
        {"/unthrottle", {"Unthrottled Client: N/A"}},
        {"/admin secret", {}},
        {" /admin secret", {}},
        {"/w Ann note", {"Ann: /w note"}},
        {"hello", {"Ann: hello"}},
    };
    for (const auto& [typed, shown] : cases) EXPECT_EQ(ShownFor(typed), shown) << typed;
    EXPECT_THAT(tom.Hear(), ElementsAre("Ann: hello"));

    GameEvent line = MakeNetEvent(systemEvent, SystemEvent::ChatMsg, 13);
    line.PutText(0, "/admin secret");
    line.sender = tom.Id();
    eventQueues->stepB.Clear();
    netComm->chat->HandleChat(line);
    EXPECT_THAT(TakeShown(), ElementsAre("Tom: /admin ***"));

    netComm->SendChat("/set latency 20 60");
    session.Step();
    EXPECT_THAT(TakeShown(), ElementsAre("Simulating Internet: sync=0ms lat=20-60ms drop=0%"));
    EXPECT_EQ(tom.Await(other, OtherEvent::SimulateInternet)->Get<float>(8), 0.06f);
}

TEST_F(Hosting, TheVehicleGoesToTheCoDriverAndComesBackAsHeLeftIt) {
    VehicleSlot& slot = *dynMan->GetPlayerSlot();
    EXPECT_FALSE(netComm->SendDriverChange(1, true));
    // A host drops what a player sends about this session until he has said that he is ready.
    tom.Send(systemEvent, SystemEvent::PlayerReady,
             std::string{char(tom.info.kind), char(tom.info.uniqueId), 0} + tom.info.name);
    tom.info.kind = PlayerKind::passenger;
    tom.info.vehicle.slot = slot.index;
    ASSERT_TRUE(tom.Publish() && TickUntil([&] { return slot.driversUsed == 2; }));
    const PitMenuEntry& nextDriver = slot.pitState->menu[PitEntry::driver];
    slot.pitState->IncrementEntry(PitEntry::driver);
    EXPECT_EQ(nextDriver.index, 1);
    slot.vehicle->model->SetFuel(11);
    slot.vehicle->model->AdjustBrakeBias(2);
    const int bias = slot.vehicle->model->GetBrakeBiasSetting();
    slot.vehicle->setup->custom = false;  // the setup is made with the sliders
    GarageParameter& differential = slot.vehicle->setup->general[GarageSetup::DiffPower];
    differential.Choose(7);
    slot.vehicle->setup->SetValue(12, GarageSetup::Pitstop1);

    const auto time = float(session.Time() + 1);
    ASSERT_TRUE(netComm->SendDriverChangeNotify(1, time));
    dynMan->pendingDriverChange = {true, time, 1};
    EXPECT_EQ(tom.Await(systemEvent, SystemEvent::DriverChangeNotify)->Get<float>(1), time);
    std::string handOver = PayloadOf(*tom.Await(systemEvent, SystemEvent::DriverChange));
    EXPECT_GE(session.Time(), time);
    EXPECT_TRUE(tom.Await(other, OtherEvent::BasicScoreHotSwap));
    tom.info.kind = PlayerKind::driver;
    ASSERT_TRUE(tom.Publish());
    ASSERT_TRUE(TickUntil([] { return netComm->players->GetPassengerCount() == 1; }));
    EXPECT_EQ(slot.GetControlMode(), remoteVehicle);
    EXPECT_EQ(slot.GetDriverName(), "Tom");
    EXPECT_FALSE(nextDriver.IsChanged());

    ASSERT_TRUE(cameraManager->SelectView(ViewType::trackside1, false));
    tom.Send(other, OtherEvent::PitState, std::string(1, char(PitStatus::stopped)));
    tom.Send(other, OtherEvent::PitState, std::string(1, char(PitStatus::leaving)));
    differential.Choose(2);
    slot.vehicle->model->SetFuel(50);
    for (int i = 0; i < 3; ++i) slot.vehicle->model->AdjustBrakeBias(-1);
    handOver[0] = char(netComm->GetLocalNodeId());
    tom.Send(systemEvent, SystemEvent::DriverChange, handOver);
    ASSERT_TRUE(TickUntil([&] { return slot.GetControlMode() == localPhysics; }));
    session.Run(0.5);
    EXPECT_EQ(slot.GetDriverName(), "Ann");
    EXPECT_EQ(nextDriver.index, 0);
    EXPECT_FALSE(nextDriver.IsChanged()) << "the next stop would give the car away again";
    EXPECT_NEAR(slot.vehicle->fuel, 11, 0.1);
    EXPECT_EQ(slot.vehicle->model->GetBrakeBiasSetting(), bias);
    EXPECT_EQ(differential.chosen, 7) << "the car comes with its setup";
    EXPECT_EQ(slot.pitState->menu[PitEntry::fuel].GetValue(), 12) << "the next stop is as planned in it";
    EXPECT_TRUE(slot.pitState->stopMade) << "the exit would count as a drive-through";
    EXPECT_TRUE(cameraManager->IsAttachedCurrent());
}

TEST_F(Hosting, OnlyWhoRidesAlongTakesOverHoweverManyDidBefore) {
    VehicleSlot& slot = *dynMan->GetPlayerSlot();
    PitMenuEntry& nextDriver = slot.pitState->menu[PitEntry::driver];
    const auto findSeat = [&] {
        return int(std::ranges::find(slot.drivers, tom.info.name, &SlotDriver::name) - slot.drivers.begin());
    };
    tom.info.kind = PlayerKind::passenger;
    tom.info.vehicle.slot = slot.index;
    for (const char* name : {"Tom", "Tim", "Eva", "Ben", "Zoe"}) {
        tom.info.name = name;
        ASSERT_TRUE(tom.Publish());
        ASSERT_TRUE(TickUntil([&] { return findSeat() < VehicleSlot::driverCount; })) << name;
    }
    EXPECT_TRUE(netComm->SendDriverChange(findSeat(), true));
    EXPECT_EQ(slot.GetDriverName(), "Ann");

    session.HandPlayerToAI();
    nextDriver.Select(findSeat());
    (void)slot.pitState->ExecutePitStop();
    EXPECT_THAT(TakeShown(), Contains("Take the car back from the AI before you hand it over"));
    slot.ToggleAIControl();

    nextDriver.Select(findSeat());
    ASSERT_TRUE(nextDriver.IsChanged());
    tom.info.kind = PlayerKind::spectator;
    tom.info.vehicle = {};
    ASSERT_TRUE(tom.Publish());
    (void)slot.pitState->ExecutePitStop();
    EXPECT_EQ(slot.GetDriverName(), "Ann") << "she still drives, and so the results must say";
    EXPECT_FALSE(nextDriver.IsChanged());

    dynMan->pendingDriverChange = {true, 3600, 1};
    session.Restart();
    EXPECT_FALSE(dynMan->pendingDriverChange.pending) << "or she would hand over an hour into this session";
}

TEST_F(Hosting, ParcFermeHoldsForTheRaceAndEndsWithTheWeekend) {
    steward->rules.parcFerme = 1;
    netComm->SendParcFerme(*dynMan->GetPlayerSlot());
    game->SetRaceGridPlaces(SessionNumber::race);
    EXPECT_TRUE(netComm->GetReceivedParcFermeSetup());
    game->SetRaceGridPlaces(SessionNumber::practice);
    EXPECT_FALSE(netComm->GetReceivedParcFermeSetup());
}

TEST(SharedSetups, AreKeptInTheReceivedFolderWhateverTheSenderIsCalled) {
    Session session;
    ASSERT_TRUE(playerFile->CreateProfile("Keeper"));
    session.SetOpponents(1);
    ASSERT_TRUE(session.Load());
    session.Slot(1).SetDriverName("..\\..\\up");
    GarageSetup setup = *session.Car(1).setup;
    setup.general[GarageSetup::RW].Choose(setup.general[GarageSetup::RW].chosen == 0);
    GameEvent event;
    const int length = setup.Pack(event.payload);
    event.Init(Delivery::reliable, other, 0, OtherEvent::Setup, length, 1);
    const std::string folder = GarageSetup::GetReceivedSetupsPath() + '\\';

    playerFile->keepReceivedSetups.SetClamped(0);
    SharedSetups::ReceiveSetup(event);
    EXPECT_THAT(platform::ListFolder(folder), IsEmpty());
    playerFile->keepReceivedSetups.SetClamped(1);
    playerFile->measurementUnits.SetClamped(1);
    for (int i = 0; i < 2; ++i) SharedSetups::ReceiveSetup(event);
    EXPECT_THAT(session.Read(folder + "______up02.svm"), AllOf(HasSubstr(" psi"), Not(HasSubstr(" kPa"))));
    GarageSetup kept = *session.Car(1).setup;
    ASSERT_TRUE(kept.ReadFile(folder + "______up02.svm"));
    EXPECT_EQ(kept.general[GarageSetup::RW].chosen, setup.general[GarageSetup::RW].chosen);
    SharedSetups::EmptyReceivedFolder();
    EXPECT_THAT(platform::ListFolder(folder), IsEmpty());

    platform::RemoveFolderTree(folder);
    session.Write(GarageSetup::GetReceivedSetupsPath(), "in the way");
    SharedSetups::ReceiveSetup(event);
    EXPECT_THAT(TakeShown(), Contains(HasSubstr("sent a garage setup, but it cannot be saved")));
}

TEST(SharedSetups, ParcFermeKeepsTheSetupWhenOnlyTheWearHasChanged) {
    Session session;
    ASSERT_TRUE(session.Load());
    netComm->SendParcFerme(session.Slot());
    EXPECT_FALSE(netComm->GetReceivedParcFermeSetup());
    steward->rules.parcFerme = 1;
    const auto first = netComm->GetReceivedParcFermeSetup();
    ASSERT_TRUE(first);
    EXPECT_NEAR(first->fuel, session.Car().fuel / session.Car().fuelCapacity, 1e-4);
    session.Car().model->SetTireWear(2, 0.5);
    netComm->SendParcFerme(session.Slot());
    EXPECT_NEAR(netComm->GetReceivedParcFermeSetup()->tireWear[2], 0.5, 1e-4);
    EXPECT_EQ(netComm->GetReceivedParcFermeSetup()->packedSetup, first->packedSetup);
}

}  // namespace

// The whole game as a client of a host that says what the test tells it to.
#include <gtest/gtest.h>

#include "content/career/career.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "game/events/locationstate.h"
#include "input/hwinput.h"
#include "messagemutator.h"
#include "multiplayer/messages/netreceiver.h"
#include "multiplayer/messages/netsender.h"
#include "multiplayer/rules/kicks.h"
#include "multiplayer/session/qualifyingorder.h"
#include "multiplayer/session/sessionchanges.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "screens/gamemessage.h"
#include "scriptedhost.h"
#include "serverrig.h"
#include "support/gamemenus.h"
#include "support/testinput.h"
#include "ui/flow/exitmenu.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"

namespace {

constexpr auto sys = EventCategory::system;

class NetClient : public testing::Test {
  protected:
    NetComm::JoinState Join(std::string_view password = {}, const std::string& address = "127.0.0.1") {
        NetComm::JoinState state = NetComm::JoinState::failed;
        if (netComm->Join(address + ":" + std::to_string(host.Port()), password))
            Eventually([&] { return (state = netComm->PollJoin()) != NetComm::JoinState::waiting; });
        return state;
    }

    // Runs the client until the condition holds, and follows the game from state to state as the program
    // does.
    bool Until(const std::function<bool()>& done) {
        return Eventually([&] {
            if (done()) return true;
            if (game->GetState() == GameState::Run) client.Run(0.02);
            if (game->GetState() == GameState::Restart) {
                game->EndRun();
                EXPECT_EQ(game->Restart(), 0);
                game->BeginRun();
            } else if (game->GetState() == GameState::Post) {
                client.Unload();
                if (IsNetworkGame() && !client.Load()) ADD_FAILURE() << client.ReadTrace();
            }
            return false;
        });
    }
    GameEvent Await(EventCategory category, int type) {
        std::optional<GameEvent> event;
        Until([&] { return (event = host.Take(category, type)).has_value(); });
        return event.value();
    }

    void TakeSlot() {
        Await(sys, SystemEvent::PlayerReady);
        host.Tell(SystemEvent::PlayerVerify, Hex("01 00 00 05  3c f0 18 00"));
        ASSERT_TRUE(Until([&] { return client.Slot(5).IsPlayer() && !netComm->IsBusy(); }));
    }
    void Enter() {
        ASSERT_EQ(Join(), NetComm::JoinState::joined);
        ASSERT_TRUE(client.Load());
        TakeSlot();
    }

    // Tells the client where the host's car is: in its garage, or at `offset` from there on the track.
    void HearOfHost(const Vec3& offset) {
        const VehicleSlot& slot = client.Slot(0);
        ASSERT_TRUE(Until([&] { return slot.IsInUse(); }));
        GameEvent event = client.Slot(5).PackState(client.Time());
        event.SetHeader(event.category, event.session, event.delivery, slot.index, event.type,
                        event.payloadLength);
        LocationState state = LocationState::Read(event);
        state.position = slot.vehicle->position + offset;
        state.angles = slot.vehicle->angles;
        state.onPitLane = offset == Vec3();
        state.Write(event);
        ASSERT_TRUE(netComm->receiver->Receive(WireMessage(event).GetBytes(), 0));
    }

    Session client{1, [](StartFolder&) { netComm->anyPort = true; }};
    ScriptedHost host;
};

}  // namespace

TEST_F(NetClient, IsToldWhyItCannotJoin) {
    const auto expectRefusal = [&](std::string_view reason) {
        EXPECT_EQ(Join("right"), NetComm::JoinState::failed);
        EXPECT_EQ(netComm->failureText, reason);
        EXPECT_FALSE(IsNetworkGame());
    };
    host.settings.track = "Elsewhere";
    host.Publish();
    host->SetPassword("right");
    expectRefusal("The server's track is not installed: Elsewhere");
    host->SetPassword("other");
    expectRefusal("The password is wrong.");
    host->SetPassword("right");
    host->SetAcceptMode(AcceptMode::closed);
    expectRefusal("The server lets nobody join during this session.");
    host->SetAcceptMode(AcceptMode::open);
    SessionDesc full = host->GetSessionDesc();
    full.maxPlayers = 1;
    host->SetSessionDesc(full);
    expectRefusal("The server is full.");
    full.maxPlayers = 2;
    host->SetSessionDesc(full);
    host->AddBan("127.0.0.1");
    expectRefusal("Banned from server.");
}

TEST_F(NetClient, FindsAHostByItsName) {
    EXPECT_EQ(Join({}, "a..b"), NetComm::JoinState::failed);  // such a name is wrong on any network
    EXPECT_EQ(netComm->failureText, "Cannot reach the address a..b:" + std::to_string(host.Port()));

    ASSERT_TRUE(netComm->Join("localhost:1", {}));
    netComm->LeaveSession();
    EXPECT_EQ(netComm->PollJoin(), NetComm::JoinState::failed) << "the player has given up";
    EXPECT_EQ(Join({}, "localhost"), NetComm::JoinState::joined);
}

TEST_F(NetClient, WhoClosesTheWindowDuringAJoinByTheCommandLineNeedNotWaitForTheHost) {
    platform::Socket silent = platform::Socket::Datagram();
    ASSERT_EQ(silent.Bind(Loopback(0)), platform::SocketError::none);
    netComm->ParseCommandLine("+connect " + EndpointText(silent.GetLocal()));
    options->endProgram = true;
    netComm->AutoJoin();
    EXPECT_EQ(netComm->failureText, "") << "the host's time-out came first";
    EXPECT_FALSE(IsNetworkGame());
}

// While their tracks load, two players can have the same car confirmed.
TEST_F(NetClient, TakesAnotherCarWhereSomebodyElseWasFirstAndCopiesAreForbidden) {
    career.vehicles.clear();  // a car that the career owns would bring its own livery
    ValidateSelectedSkin();
    const std::string livery = playerFile->playerLivery.current;
    for (const bool forbidden : {false, true}) {
        mpFile->uniqueVehicleCheck.SetClamped(forbidden);
        host.settings.FillFromLocal();
        host.Publish();
        ASSERT_EQ(Join(), NetComm::JoinState::joined);
        const std::string own = playerFile->vehicleFile.current;
        ASSERT_TRUE(client.Load());
        host.info.vehicle.file = StripExtension(GetPathFileName(own));
        host.net->SetLocalNodeData(AsNetBytes(host.info.Write()));
        TakeSlot();
        EXPECT_EQ(client.Slot(5).vehicleFile == own, !forbidden);
        EXPECT_EQ(playerFile->vehicleFile.current, client.Slot(5).vehicleFile);
        EXPECT_EQ(playerFile->playerLivery.current == livery, !forbidden);
        netComm->LeaveSession();
        client.Unload();
    }
}

TEST_F(NetClient, FindsTheHostsSessionAndFieldAndDrivesItsOwnSlot) {
    playerFile->playerName.Set("Ada");
    playerFile->uniqueID.SetClamped(258);
    host.session = SessionNumber::warmup;
    host.settings.aiSlotMask = 2;
    host.Publish();
    ASSERT_EQ(Join(), NetComm::JoinState::joined);
    ASSERT_TRUE(client.Load());

    const GameEvent ready = Await(sys, SystemEvent::PlayerReady);
    EXPECT_EQ(ready.GetText(), "\3\2\1Ada");
    EXPECT_EQ(Await(sys, SystemEvent::NetAIRequest).Get<uint32_t>(0), 2u);
    host.Tell(SystemEvent::ScoreBoard, Hex("03  00 00 00 00 00 00 00 00 00  49 00 05"));
    host.Tell(SystemEvent::NetAIInfo, Hex("49  00 00 10 00  00 00 00 00 00 00 00 00") + "Robo" +
                                          Hex("00 02") + "not_here" + Hex("00 00"));
    TakeSlot();
    ASSERT_TRUE(Until([] { return dynMan->GetActiveCount() == 3; }));
    for (int place = 0; const int slot : {73, 0, 5}) EXPECT_EQ(client.Slot(slot).scoring->place, ++place);
    EXPECT_EQ(std::tuple(client.Slot(0).GetDriverName(), client.Slot(0).scoring->laps,
                         client.Slot(0).scoring->bestLap),
              std::tuple("Host", 3, 61.5f));
    EXPECT_EQ(std::tuple(client.Slot(73).GetDriverName(), client.Slot(73).scoring->laps,
                         client.Slot(73).GetControlMode()),
              std::tuple("Robo", 2, remoteVehicle));
    EXPECT_EQ(client.Slot(5).GetControlMode(), localPhysics);
    EXPECT_EQ(Await(EventCategory::location, LocationEvent::ZipLocN).slot, 5);

    netComm->boots->RemoveSlotOccupant(73, true);
    EXPECT_TRUE(client.Slot(73).IsInUse()) << "only the host removes it";
    host.settings.aiSlotMask = 0;
    host.Publish();
    EXPECT_TRUE(Until([&] { return !client.Slot(73).IsInUse(); }));
}

TEST_F(NetClient, SendsItsLocationAsOftenAsBothLinesAllow) {
    constexpr struct {
        int ownKbps, hostKbps, drivers;
        double rate;
    } cases[] = {{64, 64, 2, 14}, {64, 64, 12, 4}, {5000, 5000, 2, 635}, {5000, 5000, 104, 23}};
    for (const auto& [ownKbps, hostKbps, drivers, rate] : cases) {
        mpFile->upstreamRatedKBPS.SetClamped(ownKbps);
        netComm->sender->UpdateLocationSendInterval(EncodeRateCode(hostKbps), drivers);
        EXPECT_NEAR(1 / netComm->GetLocationSendInterval(0), rate, 1) << ownKbps << " " << drivers;
    }
}

TEST_F(NetClient, KnowsThatNothingIsHeardOfACarAnyMore) {
    Enter();
    const VehicleSlot& other = client.Slot(0);
    HearOfHost({});
    client.Run(0.1);
    EXPECT_FALSE(field::IsSilent(other, 1.5f));
    EXPECT_TRUE(Until([&] { return field::IsSilent(other, 1.5f); })) << "it brings out the yellow flag";
}

TEST_F(NetClient, SeesThatACarHasLeftThePitsBeforeItJoined) {
    Enter();
    const VehiclePitState& pits = *client.Slot(0).pitState;
    HearOfHost({});
    client.Run(0.1);
    EXPECT_TRUE(pits.inPitLane);
    EXPECT_TRUE(Until([&] {
        HearOfHost({50, 0, 0});
        return !pits.inPitLane;
    }));
}

TEST_F(NetClient, TellsOfEachSectorOverALineThatLosesDatagrams) {
    Enter();
    GameEvent line = MakeNetEvent(EventCategory::other, OtherEvent::SimulateInternet, 16);
    line.Put(12, 1.0f);
    netComm->SetSimulatedInternet(line);
    game->SetSessionPhase(SessionPhase::green);
    VehicleScoring& scoring = *client.Slot(5).scoring;
    scoring.sector = finishLinePoint;
    scoring.CrossTimingLine(float(client.Time()), sector1Point);
    EXPECT_EQ(Await(sys, SystemEvent::CheckPoint).slot, 5);
}

TEST_F(NetClient, FollowsToTheGridOfARaceAndOnToTheNextTrack) {
    Enter();
    host.session = SessionNumber::race;
    host.Tell(SystemEvent::SyncNotify, Hex("03  ff 05 00"));
    TakeSlot();
    EXPECT_EQ(game->GetSession(), SessionNumber::race);
    EXPECT_EQ(std::pair(client.Slot(5).gridNumber, client.Slot(0).gridNumber), std::pair(2, 3));

    host.Tell(SystemEvent::SyncNotify, Hex("01  00"));
    host.Tell(SystemEvent::NetRestart, Hex("0a"));
    TakeSlot();
    EXPECT_EQ(client.Slot(5).gridNumber, 2);  // the host's grid lacks this car, so it is last

    host.Tell(SystemEvent::TrackToLoad);
    host.settings.track = "Rookmoor";
    host.Publish();
    ASSERT_TRUE(Until(
        [&] { return netComm->IsTrackChangePending() && netComm->GetSessionSettings() == host.settings; }));
    // After 12.5 s the client loads the track without the host's word. Then a message of the old race still
    // arrives.
    netComm->changes->Advance(13);
    ASSERT_TRUE(Until([] { return game->GetSession() == SessionNumber::practice; }));
    GameEvent late = MakeNetEvent(sys, SystemEvent::ChatMsg);
    late.SetHeader(sys, SessionNumber::race, Delivery::reliable, GameEvent::noSlot, SystemEvent::ChatMsg, 1);
    EXPECT_TRUE(netComm->receiver->Receive(WireMessage(late).GetBytes(), 0));
    EXPECT_EQ(game->GetSession(), SessionNumber::practice);
    host.session = SessionNumber::practice;
    host.Tell(SystemEvent::TrackOpened);
    TakeSlot();
    EXPECT_EQ(GetVenueName(), "Rookmoor");
    EXPECT_EQ(dynMan->GetActiveCount(), 2);
}

TEST_F(NetClient, HasTheHostsSetupForTheNextTrackToo) {
    Enter();
    host.Tell(SystemEvent::TrackToLoad);
    host.settings.track = "Rookmoor";
    host.Publish();
    ASSERT_TRUE(Until(
        [&] { return netComm->IsTrackChangePending() && netComm->GetSessionSettings() == host.settings; }));
    // The host has loaded the new track already, while the player is still on the old one.
    host.Tell(SystemEvent::TrackOpened);
    host.Tell(OtherEvent::FixedSetup, "setup", EventCategory::other);
    TakeSlot();
    EXPECT_EQ(GetVenueName(), "Rookmoor");
    EXPECT_TRUE(netComm->GetReceivedFixedSetup());
}

TEST_F(NetClient, WhoJoinsARunningRaceHasTheHostsGridAndStandsBehindIt) {
    host.session = SessionNumber::race;
    host.settings.aiSlotMask = 2;
    host.Publish();
    ASSERT_EQ(Join(), NetComm::JoinState::joined);
    ASSERT_TRUE(client.Load());
    ASSERT_TRUE(Until([] { return game->IsRaceSession() && game->GetState() == GameState::Run; }));
    host.Tell(SystemEvent::SyncNotify, Hex("02  49 00"));
    ASSERT_TRUE(Until([] { return netComm->qualifying->Lists(73); }));
    game->SetSessionPhase(SessionPhase::green);
    TakeSlot();
    host.Tell(SystemEvent::NetAIInfo, Hex("49  00 00 10 00  00 00 00 00 00 00 00 00") + "Robo" +
                                          Hex("00 02") + "not_here" + Hex("00 00"));
    ASSERT_TRUE(Until([] { return dynMan->GetActiveCount() == 3; }));
    EXPECT_EQ(std::tuple(client.Slot(73).gridNumber, client.Slot(0).gridNumber, client.Slot(5).gridNumber),
              std::tuple(1, 2, 3));
}

TEST_F(NetClient, ARaceThatIsBegunAnewDoesNotGoOnWithTheClockOfTheOneBefore) {
    host.session = SessionNumber::race;
    Enter();
    client.Run(5);
    const auto countAnswers = [&] { return host.Count("Responded To Sync Request"); };
    const size_t before = countAnswers();
    netComm->net->SendSyncRequest();
    ASSERT_TRUE(Eventually([&] { return countAnswers() > before; }));
    netComm->changes->ChangeSession(SessionNumber::race);
    ASSERT_TRUE(Until([] { return !netComm->changes->IsRestartPending(); }));
    client.Run(0.1);
    EXPECT_LT(client.Time(), 1);
}

TEST_F(NetClient, DoesNotLeaveTheTrackForOneThatWasAnnouncedBeforeItWasChosen) {
    ASSERT_EQ(Join(), NetComm::JoinState::joined);
    host.Tell(SystemEvent::TrackToLoad);
    host.settings.serverName = "Later";
    host.Publish();
    ASSERT_TRUE(Eventually([&] { return netComm->GetSessionSettings() == host.settings; }));
    NetReceiver::SkipToPresent();
    ASSERT_TRUE(client.Load());
    client.Run(0.1);
    EXPECT_FALSE(netComm->IsTrackChangePending());
    TakeSlot();
}

TEST_F(NetClient, ASpectatorRidesAlongUntilThatDriverLeaves) {
    mpFile->spectatorMode.SetClamped(true);
    ASSERT_EQ(Join(), NetComm::JoinState::joined);
    ASSERT_TRUE(client.Load());
    ASSERT_TRUE(Until([&] { return dynMan->GetViewedSlot() == &client.Slot(0); }));
    netComm->SelectNextPassenger();
    const GameEvent ride = Await(sys, SystemEvent::RideAlong);
    EXPECT_EQ(AsNetText(std::span(ride.payload).first(6)), Hex("01 00  00 00  ff ff"));
    EXPECT_TRUE(Until([] { return netComm->GetMyDriverIndex() == 1; }));
    OnPlayerFinished(client.Slot(0));
    EXPECT_EQ(client.Slot(0).GetControlMode(), remoteVehicle) << "the AI takes only the player's own car";

    host.info.vehicle = {};
    host->SetLocalNodeData(AsNetBytes(host.info.Write()));
    EXPECT_TRUE(Until([] { return netComm->GetMyPlayerRole() == 0; }));
    client.Run(1);
    EXPECT_EQ(dynMan->GetViewedSlot(), nullptr);

    mpFile->spectatorMode.SetClamped(false);
    host.session = SessionNumber::warmup;
    host.Tell(SystemEvent::NetRestart, Hex("09"));
    EXPECT_EQ(Await(sys, SystemEvent::PlayerReady).Get<uint8_t>(0), uint8_t(PlayerKind::driver));
}

TEST_F(NetClient, EndsItsSessionWithItsResultsWhenTheHostGoes) {
    Enter();
    client.Run(6);
    host->LeaveSession();
    ASSERT_TRUE(Until([] { return !IsNetworkGame(); }));
    EXPECT_EQ(netComm->failureText, "The connection to the server has been lost.");
    EXPECT_FALSE(netComm->HasRunFailed());
    EXPECT_NE(client.Read(steward->lastResultsFile).find("<Name>Host<"), std::string::npos);

    playerFile->SetupTestDay();
    ASSERT_TRUE(client.Load());
    EXPECT_TRUE(client.Slot(0).IsPlayer() && game->HasAuthority());
}

TEST(NetClientWithMenus, GoesToTheMonitorForANewSessionAndToTheMenusWhenTheHostGoes) {
    GameMenus menus({.prepare = [](StartFolder&) { netComm->anyPort = true; }});
    ScriptedHost host;
    const auto until = [&](const std::function<bool()>& done) {
        return Eventually([&] { return done() || (menus.Frame(), false); });
    };
    const auto takeSlot = [&] {
        ASSERT_TRUE(until([&] { return host.Take(sys, SystemEvent::PlayerReady).has_value(); }));
        host.Tell(SystemEvent::PlayerVerify, Hex("01 00 00 05"));
        ASSERT_TRUE(until([] { return IsPlayerVehicleActive() && !netComm->IsBusy(); }));
    };
    netComm->ParseCommandLine("+connect " + EndpointText(Loopback(host.Port())));
    netComm->AutoJoin();
    ASSERT_EQ(netComm->GetNetworkRole(), NetworkRole::client);
    menus.Frame();
    menus.Click(APP_Button_TeamDriver);
    takeSlot();
    menus.Drive();

    host.session = SessionNumber::warmup;
    host.Tell(SystemEvent::NetRestart, Hex("09"));
    takeSlot();
    EXPECT_TRUE(options->monitorMode);

    menus.GoTo("SESSION_REPLAY");
    menus.GoTo("REPLAY_FULLSCREEN");
    ASSERT_TRUE(until([] { return game->GetSimTime() > 2; }));
    EXPECT_EQ(menus.Page(), "REPLAY_FULLSCREEN");
    host.session = SessionNumber::race;
    host.Tell(SystemEvent::NetRestart, Hex("0a"));
    takeSlot();
    EXPECT_EQ(menus.Page(), "SESSION_REPLAY") << "he would take the picture for his own view";

    host->LeaveSession();
    ASSERT_TRUE(until([&] { return !menus.IsInSession(); }));
    menus.Frame();
    EXPECT_FALSE(IsNetworkGame() || menus.HasEnded());
    EXPECT_EQ(GetGameMessage(), "The connection to the server has been lost.");
    EXPECT_TRUE(until([&] { return menus.Page() == "AUTOJOIN FAILURE PAGE"; }));
}

TEST(NetClientWithMenus, WhoWatchesFromThePitsIsPutIntoTheCarThatIsHandedToHim) {
    GameMenus menus({.prepare = [](StartFolder&) { netComm->anyPort = true; }});
    ScriptedHost host;
    const auto until = [&](const std::function<bool()>& done) {
        return Eventually([&] { return done() || (menus.Frame(), false); });
    };
    mpFile->spectatorMode.SetClamped(true);
    netComm->ParseCommandLine("+connect " + EndpointText(Loopback(host.Port())));
    netComm->AutoJoin();
    VehicleSlot& slot = dynMan->slots[0];
    ASSERT_TRUE(until([&] { return dynMan->GetViewedSlot() == &slot; })) << "a watcher chooses no car";
    netComm->SelectNextPassenger();
    ASSERT_TRUE(until([] { return netComm->GetMyDriverIndex() == 1; }));
    ASSERT_TRUE(options->monitorMode);

    host.info.driverChangeRequested = true;
    host->SetLocalNodeData(AsNetBytes(host.info.Write()));
    constexpr int packedState = 120;  // bytes, after the one for the node that takes over
    GameEvent change = MakeNetEvent(sys, SystemEvent::DriverChange, 1 + packedState, slot.index);
    change.payload.fill(0);
    change.Put(0, uint8_t(netComm->GetLocalNodeId()));
    (void)host->SendAppData(WireMessage(change).GetBytes(), nullptr, {.reliable = true});
    ASSERT_TRUE(until([&] { return slot.GetControlMode() == localPhysics; }));
    EXPECT_FALSE(options->monitorMode);
    EXPECT_EQ(dynMan->GetViewedSlot(), &slot);
}

TEST_F(NetClient, TheHostDecidesWhetherACarMustStandToLeave) {
    constexpr uint8_t mustBeStopped = 4;
    host.settings.failureByte |= mustBeStopped;
    host.Publish();
    mpFile->mustBeStopped.SetClamped(false);
    Enter();
    const auto leavesAt = [&](float speed) {
        ExitMenu menu;
        options->RealtimeExitRequest = RealtimeExit::driving;
        client.Car(5).velocity = {speed, 0, 0};
        for (const bool down : {true, false}) {
            HoldKey(ScanCode::escape, down);
            hwInput->Sample(Game::stepLength, client.Time());
            hwInput->Update();
            menu.Update();
        }
        return options->RealtimeExitRequest != RealtimeExit::driving;
    };
    EXPECT_FALSE(leavesAt(3));
    EXPECT_TRUE(leavesAt(2));
}

TEST_F(NetClient, LeavesWhenItIsBootedAndBeginsAfreshWithTheNextHost) {
    Enter();
    host.Tell(SystemEvent::TrackClosed);
    host.Tell(SystemEvent::ClientKick, Hex("01 00 00 00") + "Too quick" + Hex("00"));
    ASSERT_TRUE(Until([] { return !IsNetworkGame(); }));
    EXPECT_EQ(netComm->failureText, "You have been booted: Too quick");
    EXPECT_TRUE(host.Counts(1));

    Enter();
    EXPECT_EQ(Await(sys, SystemEvent::AuthResponse).payloadLength, 23);
}

TEST_F(NetClient, SaysWhyItEndsWhenNoMenuCan) {
    netComm->ParseCommandLine("+connect " + EndpointText(Loopback(host.Port())));
    options->skipOptions = true;
    Enter();
    testing::internal::CaptureStderr();
    host.Tell(SystemEvent::ClientKick, Hex("01 00 00 00 00"));
    const bool left = Until([] { return !IsNetworkGame(); });
    const std::string said = testing::internal::GetCapturedStderr();
    EXPECT_TRUE(left && options->endProgram);
    EXPECT_NE(said.find("You have been booted"), said.npos) << said;
}

TEST_F(NetClient, NoMessageOfAnyContentBringsItDown) {
    host.session = SessionNumber::race;
    Enter();
    MessageMutator mutator;
    for (int round = 0; round < 40; ++round)
        for (const MessageRule& rule : GetMessageRules()) {
            // Messages that would rightly end the session are left out.
            const std::string bytes = mutator.Make(rule);
            GameEvent event;
            if (WireMessage::Read(AsNetBytes(bytes), 0, event) &&
                (event.Is(sys, SystemEvent::TrackToLoad) || event.Is(sys, SystemEvent::NetRestart) ||
                 (event.Is(sys, SystemEvent::ClientKick) && event.Get<int32_t>(0) == 1)))
                continue;
            netComm->receiver->Receive(AsNetBytes(bytes), 0);
            client.Step();
        }
    EXPECT_TRUE(netComm->IsSessionActive());
}

// A host among guests that behave, and guests that don't.
#include <gtest/gtest.h>

#include "foundation/keyvalue.h"
#include "game/events/locationstate.h"
#include "messagemutator.h"
#include "multiplayer/dedicated/sessionend.h"
#include "multiplayer/departeddriver.h"
#include "multiplayer/messages/messagerules.h"
#include "multiplayer/messages/netreceiver.h"
#include "multiplayer/messages/netsender.h"
#include "multiplayer/messages/sessionmessages.h"
#include "multiplayer/rules/adminorder.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/netvehicles.h"
#include "multiplayer/session/sessionchanges.h"
#include "multiplayer/traffic/throttle.h"
#include "racecontrol/field.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "serverrig.h"
#include "vehicle/vehicle.h"

namespace {

constexpr auto sys = EventCategory::system, other = EventCategory::other, misc = EventCategory::misc,
               vfx = EventCategory::vfx, location = EventCategory::location;

std::string GetPayload(const GameEvent& event) {
    return std::string(AsNetText(std::span(event.payload).first(event.payloadLength)));
}

bool Offer(const GameEvent& event, const Guest& from) {
    return netComm->receiver->Receive(WireMessage(event).GetBytes(), from.Id());
}

void SayReady(Guest& guest) {
    guest.Send(sys, SystemEvent::PlayerReady, std::string{char(guest.info.kind), 1, 0} + guest.info.name);
}

class NetHost : public testing::Test {
  protected:
    void SetUp() override { rig.Start(); }
    void GoToRace() {
        netComm->changes->ChangeSession(SessionNumber::warmup);
        netComm->changes->ChangeSession(SessionNumber::race);
        rig.Settle();
    }
    ServerRig rig;
};

}  // namespace

// --- coming and going -----------------------------------------------------------------------------

TEST_F(NetHost, ANewcomerIsToldHisSlotTheScoresAndTheOpponents) {
    VehicleScoring& first = *rig.AddGuest("Ada").Slot().scoring;
    first.laps = 70, first.bestLap = 61.5f;
    first.penalties.Add({.kind = driveThruPenalty, .seconds = 10}, false);
    netComm->opponents->AddAIToNetGame(1);
    Guest& ben = rig.AddGuest("Ben", PlayerKind::spectator);
    ben.info.kind = PlayerKind::driver;
    SayReady(ben);

    const std::string verify = GetPayload(ben.Await(sys, SystemEvent::PlayerVerify).value());
    EXPECT_EQ(verify[0], 1);
    EXPECT_EQ(verify.substr(3), Hex("01  3c f0 f8 01  00 00 00 90"));  // 63 laps are the most that fit
    EXPECT_EQ(ben.Await(other, OtherEvent::BasicScoreClient).value().Get<int16_t>(4), 70);
    EXPECT_EQ(GetPayload(ben.Await(misc, MiscEvent::Penalty).value()), Hex("4a"));
    EXPECT_TRUE(ben.Await(vfx, VfxEvent::CloudMap)) << "his sky would stay without clouds";
    SayReady(ben);  // once more, as over a line on which the answer takes long
    EXPECT_TRUE(ben.Await(vfx, VfxEvent::CloudMap));
    EXPECT_FALSE(ben.Take(misc, MiscEvent::Penalty)) << "he would count it twice";

    EXPECT_EQ(netComm->GetSessionSettings()->aiSlotMask, 1u);
    const GameEvent info = [&] {
        std::optional<GameEvent> answer;
        TickUntil([&] {  // the host does not repeat its answer within two seconds
            ben.Send(sys, SystemEvent::NetAIRequest, Hex("01 00 00 00"));
            return answer || (answer = ben.Take(sys, SystemEvent::NetAIInfo));
        });
        return answer.value();
    }();
    EXPECT_EQ(info.Get<uint8_t>(0), 72);
    EXPECT_EQ(info.GetText(13), rig.Slot(72).GetDriverName());
}

TEST_F(NetHost, WhoLeavesFreesHisSlotLastAndFindsHisLapsWhenHeIsBack) {
    rig.AddGuest("Ada");
    Guest& ben = rig.AddGuest("Ben");
    ben.Slot().scoring->laps = 3, ben.Slot().scoring->bestLap = 62;
    ASSERT_TRUE(rig.Dismiss(ben));
    ASSERT_TRUE(TickUntil([&] { return !rig.Slot(1).IsInUse(); }));
    ASSERT_EQ(departedDrivers.size(), 1u);
    EXPECT_FALSE(netComm->vehicles->UnloadSlot(1));

    ben.info.vehicle = {};
    ASSERT_TRUE(ben.Connect(PlayerKind::driver) && ben.TakeSlot());
    EXPECT_EQ(ben.info.vehicle.slot, 2);
    EXPECT_EQ(std::pair(ben.Slot().scoring->laps, ben.Slot().scoring->bestLap), std::pair(3, 62.0f));
    EXPECT_FALSE(departedDrivers[0].active);
}

TEST_F(NetHost, WhoIsBackBeforeTheLossOfHisConnectionIsNoticedFindsHisLapsToo) {
    Guest& lost = rig.AddGuest("Ada");
    lost.Slot().scoring->laps = 3, lost.Slot().scoring->bestLap = 62;
    Guest back("Ada", lost.info.uniqueId);
    ASSERT_TRUE(back.Connect(PlayerKind::driver) && back.TakeSlot());
    EXPECT_EQ(back.Slot().scoring->laps, 0);
    ASSERT_TRUE(rig.Dismiss(lost));
    ASSERT_TRUE(TickUntil([&] { return !rig.Slot(0).IsInUse(); }));
    EXPECT_EQ(std::pair(back.Slot().scoring->laps, back.Slot().scoring->bestLap), std::pair(3, 62.0f));
    EXPECT_FALSE(departedDrivers[0].active);
}

TEST_F(NetHost, TeamMatesHaveTheGaragesThatTheirSlotsGiveThemWhoeverCameFirst) {
    contentSettings.ReadText("PitGroupOrder\n{\nPitGroup = 2, Larkfield Works\n}\n", "test");
    steward->pitBoxes.Clear();  // the list is read anew
    Guest& ada = rig.AddGuest("Ada");
    const Guest& ben = rig.AddGuest("Ben");
    ASSERT_TRUE(rig.Dismiss(ada));
    ASSERT_TRUE(TickUntil([&] { return !rig.Slot(0).IsInUse(); }));
    const Guest& cy = rig.AddGuest("Cy");
    EXPECT_EQ(std::pair(ben.Slot().garageSpot, cy.Slot().garageSpot), std::pair(0, 1));
}

TEST_F(NetHost, WhoComesWithOthersGetsAVehicleInHisTurnAndNoneWhenHeHasGone) {
    std::list<Guest> guests;
    for (const char* name : {"Ada", "Ben", "Cy"}) {
        guests.emplace_back(name, int16_t(1 + guests.size()));
        ASSERT_TRUE(guests.back().Connect(PlayerKind::driver));
    }
    const auto slotOf = [](const Guest& guest) { return netComm->players->GetSlotOfNode(guest.Id()); };
    for (const Guest& guest : guests) {
        const PlayerReady ready{uint8_t(PlayerKind::driver), guest.info.uniqueId, guest.info.name};
        ASSERT_TRUE(Offer(MakeNetEvent(sys, SystemEvent::PlayerReady, ready), guest));
    }
    EXPECT_EQ(slotOf(guests.front()), 0);
    EXPECT_EQ(slotOf(guests.back()), PlayerTable::noSlot);
    EXPECT_TRUE(netComm->net->RemoveNode(std::next(guests.begin())->Id()));
    rig.Tick(0.2);
    EXPECT_EQ(slotOf(guests.back()), PlayerTable::noSlot);
    (StepLock(), game->AdvanceStepCounter(Game::stepsPerSecond));  // an overloaded server skips steps
    rig.Tick(0.1);
    EXPECT_EQ(slotOf(guests.back()), 1);
}

TEST_F(NetHost, WhoStillWaitsForHisVehicleHasHisShareOfTheLine) {
    const Guest& ada = rig.AddGuest("Ada");
    Guest ben("Ben", 7);
    ASSERT_TRUE(ben.Connect(PlayerKind::driver));
    rig.Settle();
    EXPECT_EQ(netComm->throttle->NodeRate(ada.Id()), NetCommThrottle::RateFromKbps(5000) / 2);
}

TEST_F(NetHost, WhoStillWaitsForHisVehicleWhenTheRaceBeginsDrivesInIt) {
    Guest ada{"Ada", 1}, ben{"Ben", 2};
    for (Guest* guest : {&ada, &ben}) {
        ASSERT_TRUE(guest->Connect(PlayerKind::driver));
        const PlayerReady ready{uint8_t(PlayerKind::driver), guest->info.uniqueId, guest->info.name};
        ASSERT_TRUE(Offer(MakeNetEvent(sys, SystemEvent::PlayerReady, ready), *guest));
    }
    ASSERT_EQ(netComm->players->GetSlotOfNode(ben.Id()), PlayerTable::noSlot);
    // The warm-up ends before Ben can say anything in it.
    for (const int session : {SessionNumber::warmup, SessionNumber::race})
        netComm->changes->ChangeSession(session);
    EXPECT_TRUE(ben.TakeSlot());
}

TEST_F(NetHost, SlotsRunOutInTheirOrder) {
    PlayerTable& table = *netComm->players;
    std::vector<int> given;
    for (int slot; (slot = table.PickFreeSlot()) >= 0; given.push_back(slot)) table.SetSlotOwner(0, slot);
    ASSERT_EQ(given.size(), 104u);
    EXPECT_EQ(std::tuple(given[70], given[71], given[103]), std::tuple(70, 72, 71));
}

TEST_F(NetHost, AIComesUpToTheLimitsAndMakesRoomForAPerson) {
    FindSeasonKey("Max Opponents")->value = "2";
    netComm->opponents->AddAIToNetGame(5);
    EXPECT_EQ(netComm->GetSessionSettings()->aiSlotMask, 7u);
    rig.AddGuest("Ada");
    EXPECT_EQ(dynMan->GetActiveCount(), 3);
    EXPECT_EQ(std::popcount(netComm->GetSessionSettings()->aiSlotMask), 2);

    FindSeasonKey("Max Opponents")->value = "20";
    EXPECT_TRUE(netComm->opponents->CanAddAI(1));
    GoToRace();
    EXPECT_FALSE(netComm->opponents->CanAddAI(1));
}

TEST_F(NetHost, WhoIsBackInAFullRaceTakesNoOpponentsPlace) {
    FindSeasonKey("Max Opponents")->value = "3";
    mpFile->closedRaceSessions.SetClamped(0);
    rig.AddGuest("Ada");
    Guest& ben = rig.AddGuest("Ben");
    netComm->opponents->AddAIToNetGame(2);
    GoToRace();
    rig.Tick(6);
    ASSERT_TRUE(rig.Dismiss(ben));
    rig.Settle();
    EXPECT_EQ(std::pair(CountHumanVehicles(), dynMan->GetActiveCount()), std::pair(1, 4));
    ben.info.vehicle = {};
    ASSERT_TRUE(ben.Connect(PlayerKind::driver) && ben.TakeSlot());
    rig.Settle();
    EXPECT_EQ(netComm->opponents->GetAICount(), 2);
}

TEST_F(NetHost, AVehicleThatComesDuringASessionHasCrossedNoLine) {
    netComm->opponents->AddAIToNetGame(3);
    for (int i = 0; const VehicleSlot* slot = dynMan->GetSlot(i); ++i) {
        EXPECT_EQ(slot->scoring->laps, 0);
    }
}

TEST_F(NetHost, WhoJoinsTheWarmupStartsLastAndLeavesAnEditedGridAsItIs) {
    playerFile->runWarmup.SetClamped(true);
    Guest &ada = rig.AddGuest("Ada"), &ben = rig.AddGuest("Ben");
    netComm->changes->ChangeSession(SessionNumber::warmup);
    MoveOnGrid(ben.Slot().index, 1);
    const Guest& cy = rig.AddGuest("Cy");
    EXPECT_EQ(std::tuple(ben.Slot().gridNumber, ada.Slot().gridNumber, cy.Slot().gridNumber),
              std::tuple(1, 2, 3));
}

TEST_F(NetHost, QualifyingHasNoLimitOfLapsUnlessTheHostSetsOne) {
    for (const auto& [chosen, limit] : {std::pair(255, noLapLimit), {6, 6}}) {
        mpFile->qualifyingLaps.SetClamped(chosen);
        NetSessionSettings settings = *netComm->GetSessionSettings();
        settings.FillFromLocal();
        settings.ApplyRules();
        netComm->changes->ChangeSession(SessionNumber::qualifying);
        EXPECT_EQ(steward->lapLimit, limit);
    }
}

TEST_F(NetHost, TheGridGoesToAllAndALateDriverWaitsOrIsTurnedAway) {
    Guest &ada = rig.AddGuest("Ada"), &ben = rig.AddGuest("Ben"), &cy = rig.AddGuest("Cy");
    Guest& late = rig.AddGuest("Dot", PlayerKind::spectator);
    late.info.kind = PlayerKind::driver;
    ASSERT_TRUE(late.Publish());
    netComm->changes->ChangeSession(SessionNumber::warmup);
    ada.Slot().gridNumber = 2, ben.Slot().gridNumber = 1, cy.Slot().gridNumber = 2;
    netComm->changes->ChangeSession(SessionNumber::race);
    EXPECT_EQ(GetPayload(ada.Await(sys, SystemEvent::SyncNotify).value()), Hex("04  01 02 00 ff"));

    SayReady(ada);
    EXPECT_EQ(ada.Await(sys, SystemEvent::PlayerVerify).value().Get<uint8_t>(3), 0);
    SayReady(late);
    EXPECT_EQ(late.Await(sys, SystemEvent::PlayerVerify).value().Get<uint8_t>(3), 255);
    EXPECT_TRUE(late.Await(other, OtherEvent::RaceState) && late.Await(other, OtherEvent::DisableDrive));
    EXPECT_EQ(ada.Hear(), Lines{"[Server]: \"Dot\" Is Pending An Open Session"});

    mpFile->closedRaceSessions.SetClamped(2);
    SayReady(late);
    EXPECT_EQ(late.Await(sys, SystemEvent::ClientKick).value().GetText(4), "Not Ready In Time For Race");
}

TEST_F(NetHost, WhoHasLostHisLineInARaceDrivesInTheOneThatIsBegunAnew) {
    rig.AddGuest("Ada");
    Guest& ben = rig.AddGuest("Ben");
    GoToRace();
    rig.Tick(6);
    ASSERT_TRUE(rig.Dismiss(ben));
    rig.Settle();
    ben.info.vehicle = {};
    ASSERT_TRUE(ben.Connect(PlayerKind::driver));
    SayReady(ben);
    EXPECT_TRUE(ben.Await(other, OtherEvent::DisableDrive));
    ben.received.clear();

    netComm->changes->ChangeSession(SessionNumber::race);
    ASSERT_TRUE(ben.TakeSlot());
    EXPECT_EQ(std::pair(ben.Slot().gridNumber, ben.Slot().scoring->laps), std::pair(2, 0));
    Guest& late = rig.AddGuest("Cy", PlayerKind::spectator);
    late.info.kind = PlayerKind::driver;
    SayReady(late);
    EXPECT_TRUE(late.Await(other, OtherEvent::DisableDrive)) << "this one was not there yet";
}

TEST_F(NetHost, ARaceBeginsWhenTheTimeToGetReadyIsOver) {
    Guest& ada = rig.AddGuest("Ada");
    GoToRace();
    SayReady(ada);
    EXPECT_TRUE(TickUntil([] {
        return steward->times.countdownStart < neverTime ||
               game->GetSessionPhase() == SessionPhase::formationLap;
    }));
    EXPECT_NEAR(game->GetSimTime(), mpFile->raceClientWait.current, 0.5);
}

TEST_F(NetHost, WhoJoinsUnderCautionHearsOfTheGridTheSafetyCarAndTheLapsThatItHasAdded) {
    rig.AddGuest("Ada");
    GoToRace();
    const uint32_t usual = netComm->GetSessionSettings()->raceLengthWord;
    safetyCar.deployed = true;
    steward->lapLimit += 2;
    netComm->changes->PublishLongerRace();
    Guest& late = rig.AddGuest("Ben", PlayerKind::spectator);
    late.info.kind = PlayerKind::driver;
    SayReady(late);
    EXPECT_EQ(GetPayload(late.Await(sys, SystemEvent::SyncNotify).value()), Hex("01  00"));
    EXPECT_TRUE(late.Await(sys, SystemEvent::SafetyCarOn));
    netComm->GetSessionSettings()->ApplyRules();  // as the newcomer does
    EXPECT_EQ(GetChosenRaceLength().laps, steward->lapLimit);

    netComm->changes->ChangeSession(SessionNumber::race);
    EXPECT_EQ(netComm->GetSessionSettings()->raceLengthWord, usual);
}

TEST_F(NetHost, WhoJoinsARaceSeesThoseWhoHaveLeftItAndThatTheyGo) {
    rig.AddGuest("Ada");
    Guest& quitter = rig.AddGuest("Ben");
    GoToRace();
    rig.Tick(6);
    ASSERT_TRUE(rig.Dismiss(quitter));
    rig.Settle();
    Guest& late = rig.AddGuest("Cy", PlayerKind::spectator);
    const auto findQuitter = [&] { return late.node->GetManager().CopyNodeById(maxNodes - 1); };
    EXPECT_FALSE(findQuitter());
    SayReady(late);
    ASSERT_TRUE(TickUntil([&] { return findQuitter().has_value(); }));
    NetPlayerInfo known;
    ASSERT_TRUE(known.Read(findQuitter()->data));
    EXPECT_EQ(std::tuple(known.name, known.kind, known.vehicle.slot, known.vehicle.file),
              std::tuple("Ben", PlayerKind::driver, 1, "WREN"));
    rig.Tick(10);
    EXPECT_TRUE(TickUntil([&] { return !findQuitter(); })) << "his car would stay on the track";
}

TEST_F(NetHost, WhoLeavesARaceStaysInItsResults) {
    rig.AddGuest("Ada");
    Guest &finisher = rig.AddGuest("Ben"), &quitter = rig.AddGuest("Cy");
    GoToRace();
    rig.Tick(6);
    finisher.Slot().scoring->finishStatus = finishedVehicle;
    ASSERT_TRUE(rig.Dismiss(finisher) && rig.Dismiss(quitter));
    rig.Settle();
    EXPECT_EQ(finisher.Slot().scoring->finishStatus, finishedVehicle);
    EXPECT_EQ(quitter.Slot().scoring->finishStatus, retiredVehicle);

    netComm->changes->ChangeSession(SessionNumber::warmup);
    const std::string results = rig.Read(steward->lastResultsFile);
    for (const char* name : {"<Name>Ben<", "<Name>Cy<"})
        EXPECT_NE(results.find(name), std::string::npos) << name;
    EXPECT_EQ(dynMan->GetActiveCount(), 1);
    ASSERT_EQ(departedDrivers.size(), 2u);
    for (const DepartedDriver& driver : departedDrivers)
        EXPECT_NE(driver.session, SessionNumber::warmup) << "these were no laps of the warm-up";
}

TEST_F(NetHost, WhoRetiredBeforeTheRaceWasRestartedTakesPartInTheNewOne) {
    Guest& ada = rig.AddGuest("Ada");
    GoToRace();
    netComm->changes->ChangeSession(SessionNumber::race);
    const GameEvent retirement = MakeNetEvent(sys, SystemEvent::DNF, 5);
    EXPECT_FALSE(Offer(retirement, ada)) << "she has not heard of the new race yet";
    SayReady(ada);
    ASSERT_TRUE(ada.Await(sys, SystemEvent::PlayerVerify));
    EXPECT_TRUE(Offer(retirement, ada));
}

TEST_F(NetHost, ADriverWhoseVehicleIsNotInstalledIsToldSo) {
    Guest& guest = rig.AddGuest("Ada", PlayerKind::spectator);
    guest.info.kind = PlayerKind::driver;
    SayReady(guest);
    guest.info.vehicle.slot = guest.Await(sys, SystemEvent::PlayerVerify).value().Get<uint8_t>(3);
    guest.info.vehicle.file = "..\\Wren\\wren";
    guest.node->SetLocalNodeData(AsNetBytes(guest.info.Write()));
    EXPECT_EQ(guest.Await(sys, SystemEvent::ClientKick).value().GetText(4),
              "The server does not have your vehicle");
    EXPECT_EQ(dynMan->GetActiveCount(), 0);
}

// --- sending --------------------------------------------------------------------------------------

TEST_F(NetHost, AnImitatedLineDelaysAllAndLosesOnlyWhatIsUnreliable) {
    Guest &ada = rig.AddGuest("Ada"), &ben = rig.AddGuest("Ben");
    GameEvent marker = MakeNetEvent(EventCategory::comm, 1, 20);
    (void)netComm->sender->TakeBytesSent();
    netComm->SendEvent(marker);
    EXPECT_EQ(netComm->sender->TakeBytesSent(), 2 * 26u);

    GameEvent line = MakeNetEvent(other, OtherEvent::SimulateInternet, 16);
    line.Put(4, 1.0f), line.Put(8, 3.0f), line.Put(12, 1.0f);
    (StepLock(), netComm->SetSimulatedInternet(line));
    marker.Init(Delivery::repeated, EventCategory::comm, 0, 2);
    netComm->SendEvent(marker);
    netComm->SendEvent(MakeNetEvent(EventCategory::comm, 3));
    rig.Tick(1.99);
    EXPECT_EQ(netComm->sender->TakeBytesSent(), 0u);
    rig.Tick(0.02);
    EXPECT_GT(netComm->sender->TakeBytesSent(), 0u);
    EXPECT_TRUE(ada.Await(EventCategory::comm, 3) && ben.Await(EventCategory::comm, 3));
    EXPECT_FALSE(ada.Take(EventCategory::comm, 2));

    Guest& late = rig.AddGuest("Cy");
    const std::optional<GameEvent> told = late.Await(other, OtherEvent::SimulateInternet);
    EXPECT_EQ(told ? GetPayload(*told) : "", GetPayload(line));

    // The settings of the next track, which nothing delays, must not overtake its announcement.
    ASSERT_TRUE(netComm->changes->StartNewEvent());
    EXPECT_TRUE(Eventually([&] { return ada.Take(sys, SystemEvent::TrackToLoad).has_value(); }));
}

TEST_F(NetHost, AnEventThatNoMessageRuleHasIsTraced) {
    constexpr int unknown = 63;
    field::PostDecision(unknown);
    EXPECT_TRUE(TickUntil(
        [&] { return rig.ReadTrace().find("System::UNMAPPED (63) is not sent") != std::string::npos; }));
}

// --- hostile guests -------------------------------------------------------------------------------

TEST_F(NetHost, NoClientSpeaksForTheHostOrReachesWhatIsLocal) {
    using S = SystemEvent;
    using O = OtherEvent;
    using M = MiscEvent;
    const std::pair<EventCategory, std::vector<int>> forbidden[] = {
        {location, {6, LocationEvent::SimpleLoc, 63}},
        {vfx, {4, 5, 10, 12, 14, 15, 16, 17, 18, 19, 20, 22, 23}},
        {misc,
         {M::LuckyDog, M::AdjFormLaps, M::SetPenaltyMass, M::ChangeLaps, M::PenaltyLive, M::ServePenaltyLive,
          M::Gripline, M::Weather, M::ChatLine}},
        {sys, {S::SyncNotify,  S::PlayerVerify, S::TrackToLoad,   S::ScoreBoard,     S::SpeedComp,
               S::NewStations, S::CountDown,    S::NextPhase,     S::SkipFormation,  S::YellowFlag,
               S::UndoDNF,     S::ClientKick,   S::PitExitLight,  S::DrivingView,    S::TrackOrder,
               S::SafetyCarOn, S::SafetyCarOff, S::SafetyCarLaps, S::TrackClosed,    S::TrackOpened,
               S::NetAIInfo,   S::NetRestart,   S::ReplayControl, S::ReplayPosition, S::ToggleRTOptions}},
        {other,
         {O::BasicScoreClient, O::RaceState, O::KickVote, 17, 33, 37, 41, O::FixedSetup, O::DisableDrive,
          O::SimulateInternet, O::AdminStatus, 49}},
    };
    const Guest& guest = rig.AddGuest("Mal");
    for (const auto& [category, types] : forbidden)
        for (const int type : types)
            for (int length = 0; length <= GameEvent::longestPayload; ++length)
                ASSERT_FALSE(Offer(MakeNetEvent(category, type, length), guest))
                    << GetEventTypeName(MakeNetEvent(category, type).code) << " of " << length;

    GameEvent own = MakeNetEvent(sys, S::DNF, 5);
    EXPECT_TRUE(Offer(own, guest));
    EXPECT_FALSE(Offer(MakeNetEvent(sys, S::DNF, 4), guest));
    EXPECT_FALSE(Offer(own, rig.AddGuest("Eve", PlayerKind::spectator)));
    own.SetHeader(sys, SessionNumber::warmup, Delivery::reliable, 0, S::DNF, 5);
    EXPECT_FALSE(Offer(own, guest));
    own.Init(Delivery::unrecorded, sys, 0, S::DNF, 5);
    EXPECT_FALSE(Offer(own, guest));
}

TEST_F(NetHost, NoClientActsForAnothersVehicleOrTakesIt) {
    Guest &ada = rig.AddGuest("Ada"), &mal = rig.AddGuest("Mal");
    mal.Send(MakeNetEvent(sys, SystemEvent::Disqualify, 0, ada.info.vehicle.slot));
    EXPECT_EQ(ada.Await(sys, SystemEvent::Disqualify).value().slot, mal.info.vehicle.slot);
    EXPECT_TRUE(ada.Slot().scoring->IsRunning());

    Guest& eve = rig.AddGuest("Eve", PlayerKind::spectator);
    eve.info.kind = PlayerKind::driver, eve.info.ready = true;
    eve.info.vehicle = ada.info.vehicle;
    eve.node->SetLocalNodeData(AsNetBytes(eve.info.Write()));
    ASSERT_TRUE(TickUntil([&] { return netComm->players->FindNode(eve.Id())->info.IsDriver(); }));
    EXPECT_EQ(netComm->players->GetSlotOwner(ada.info.vehicle.slot), ada.Id());
    EXPECT_FALSE(netComm->players->FindNode(eve.Id())->info.ready);
    // The other clients do not go on hearing that Eve drives Ada's car.
    EXPECT_TRUE(TickUntil([&] {
        const auto record = ada.node.Manager().CopyNodeById(eve.Id());
        return record && record->data.size() == NetPlayerInfo::headerSize && (record->data[27] & 6) == 6;
    }));
}

TEST_F(NetHost, NoMessageOfAnyContentStopsTheRace) {
    const Guest &mal = rig.AddGuest("Mal"), &eve = rig.AddGuest("Eve", PlayerKind::spectator);
    Guest& ada = rig.AddGuest("Ada");
    netComm->opponents->AddAIToNetGame(1);
    mpFile->voteMinVoters.SetClamped(100);
    mpFile->raceClientWait.SetClamped(0);
    GoToRace();
    MessageMutator mutator;
    for (int round = 0; round < 60; ++round) {
        for (const MessageRule& rule : GetMessageRules()) {
            const std::string message = mutator.Make(rule);
            (StepLock(), netComm->receiver->Receive(AsNetBytes(message), (round % 4 == 0 ? eve : mal).Id()));
            (void)dedicatedServer->Tick();
        }
        ada.Poll();
    }
    EXPECT_EQ(game->GetSession(), SessionNumber::race);
    EXPECT_TRUE(ada.Slot().scoring->IsRunning());
    ada.Hear();
    EXPECT_EQ(ada.Say("still here"), Lines{"Ada: still here"});
}

// A dedicated server on the example mod that the test ticks by hand, and guests that reach it over the
// loopback address: nodes that speak the game's messages without being a game.
#pragma once

#include <algorithm>
#include <list>

#include "../net/testnode.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/playertable.h"
#include "racecontrol/sessiontypes.h"
#include "support/session.h"

using Lines = std::vector<std::string>;

// Steps the host while a test waits. A test whose host has a player puts its own step here.
inline std::function<void()> stepHost = [] { (void)dedicatedServer->Tick(); };

inline bool TickUntil(const std::function<bool()>& done) {
    return Eventually([&] {
        for (int i = 0; i < 4; ++i, stepHost())
            if (done()) return true;  // not asked again: it may have taken the message that it waits for
        return false;
    });
}

class Guest {
  public:
    Guest(std::string_view name, int16_t id)
        : info{.name = std::string(name), .uniqueId = id, .vehicle = {}} {}

    TestNode node{[](NetInterfaceParams& params) {
        params.applicationId = "Kelvane2Editor 1.080";
        params.timing.maintenanceInterval = 0.1;
    }};
    NetPlayerInfo info;
    std::vector<GameEvent> received;

    int Id() const { return node->GetLocalNodeId(); }
    VehicleSlot& Slot() const { return dynMan->slots.at(size_t(info.vehicle.slot)); }

    bool Connect(PlayerKind kind) {
        info.kind = kind;
        if (!node.BeginJoin(netComm->net->GetSessionDesc().endpoint.port)) return false;
        Eventually([&] { return node.IsIn(NetSessionState::joined) || node.IsIn(NetSessionState::none); });
        return node.IsIn(NetSessionState::joined) && Publish();
    }
    bool Publish() {
        node->SetLocalNodeData(AsNetBytes(info.Write()));
        return TickUntil([&] {
            const auto known = netComm->players->GetPlayerInfoOfNode(Id());
            return known && known->info.name == info.name && known->info.vehicle.slot == info.vehicle.slot &&
                   known->info.kind == info.kind;
        });
    }
    bool TakeSlot() {
        Send(EventCategory::system, SystemEvent::PlayerReady,
             std::string{char(info.kind), char(info.uniqueId), char(info.uniqueId >> 8)} + info.name);
        const std::optional<GameEvent> answer = Await(EventCategory::system, SystemEvent::PlayerVerify);
        if (!answer) return false;
        info.vehicle.slot = answer->Get<uint8_t>(3);
        info.vehicle.file = "wren";
        return Publish() && TickUntil([&] { return Slot().IsInUse(); });
    }

    void Send(const GameEvent& event) {
        (void)node->SendAppData(WireMessage(event).GetBytes(), nullptr,
                                {.reliable = event.delivery == Delivery::reliable, .sendNow = true});
    }
    void Send(EventCategory category, int type, std::string_view payload = {}) {
        GameEvent event = MakeNetEvent(category, type, int(payload.size()), info.vehicle.slot);
        std::ranges::copy(payload, event.payload.begin());
        Send(event);
    }
    void Poll() {
        uint8_t bytes[WireMessage::longest];
        for (ReceivedAppData got; (got = node->ReceiveAppData(bytes)).result == NetResult::ok;)
            if (GameEvent event; WireMessage::Read({bytes, got.length}, game->GetSimTime(), event))
                received.push_back(event);
    }
    // The first message of a kind that has come and has not been taken yet.
    std::optional<GameEvent> Take(EventCategory category, int type) {
        Poll();
        const auto found =
            std::ranges::find_if(received, [&](const GameEvent& event) { return event.Is(category, type); });
        if (found == received.end()) return {};
        const GameEvent event = *found;
        received.erase(found);
        return event;
    }
    std::optional<GameEvent> Await(EventCategory category, int type) {
        std::optional<GameEvent> event;
        TickUntil([&] { return event || (event = Take(category, type)); });
        return event;
    }

    // Waits until the server has dealt with all that was sent to it. Gives the chat and the notices that have
    // come until then.
    Lines Hear() {
        const std::string echo = info.name + ": /w over";
        Send(EventCategory::system, SystemEvent::ChatMsg, "/w " + info.name + " over");
        Lines lines;
        TickUntil([&] {
            Poll();
            std::erase_if(received, [&](const GameEvent& event) {
                const auto notice = ControlMessage::Read(event);
                if (!notice && !event.Is(EventCategory::system, SystemEvent::ChatMsg)) return false;
                return lines.push_back(notice ? notice->GetText() : std::string(event.GetText())), true;
            });
            return std::ranges::count(lines, echo) > 0;
        });
        std::erase(lines, echo);
        return lines;
    }
    // Says a line in the chat, and gives what the guest hears in answer.
    Lines Say(std::string_view line) {
        Hear();
        Send(EventCategory::system, SystemEvent::ChatMsg, line);
        return Hear();
    }
};

class ServerRig : public Session {
  public:
    explicit ServerRig(const std::string& commandLine = "+nowindow",
                       const std::function<void(StartFolder&)>& prepare = {})
        : Session(1, [&](StartFolder& start) {
              if (prepare) prepare(start);
              netComm->anyPort = true;
              netComm->ParseCommandLine("+dedicated " + commandLine);
          }) {
        (void)playerFile->CreateProfile("Operator");
        mpFile->upstreamRatedKBPS.SetClamped(5000);
        mpFile->downstreamRatedKBPS.SetClamped(5000);
        physicsThread->steppedByCaller = false;  // as in a real server, the thread runs beside `Tick`
        physicsThread->Start();
    }
    ~ServerRig() {
        if (!dedicatedServer->frontEnd || !dedicatedServer->HasStarted()) return;
        dedicatedServer->RequestExit();
        while (dedicatedServer->Tick()) continue;
    }

    // Starts the server and runs it up to the first session that is enabled.
    void Start() {
        dedicatedServer->Start();
        Settle();
    }
    static void Tick(double seconds) {
        for (auto left = std::llround(seconds * Game::stepsPerSecond); left > 0; --left)
            (void)dedicatedServer->Tick();
    }
    static void Settle() { Tick(0.5); }
    static void Command(DedicatedCommand command) {
        dedicatedServer->PostCommand(std::move(command));
        Settle();
    }

    Guest& AddGuest(std::string_view name, PlayerKind kind = PlayerKind::driver) {
        Guest& guest = guests.emplace_back(name, int16_t(100 + guests.size()));
        if (!guest.Connect(kind) || (kind == PlayerKind::driver && !guest.TakeSlot()))
            throw std::runtime_error(guest.info.name + " is not let in:\n" + ReadTrace());
        return guest;
    }
    static bool Dismiss(Guest& guest) {
        const int id = guest.Id();
        guest.node->LeaveSession();
        return TickUntil([&] { return !netComm->players->GetPlayerInfoOfNode(id); });
    }

    std::list<Guest> guests;
};

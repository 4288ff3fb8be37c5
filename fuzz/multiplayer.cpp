// The game's messages, to a dedicated server and to a client in a race. Both run on from one input to the
// next, and are set up anew when an input has rightly ended the session.
#include <sstream>

#include "game/physicsthread.h"
#include "multiplayer/messages/messagerules.h"
#include "multiplayer/messages/netreceiver.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/scriptedhost.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/sessionchanges.h"
#include "smallrace.h"
#include "target.h"

namespace {

// A message of each type that the rules let a node of that standing send.
Seeds MakeMessageSeeds(Standing sender) {
    // A rule whose `sender` ranks above the given standing ends the inner loop before its first
    // type, so it adds no seed.
    Seeds seeds;
    for (const MessageRule& rule : GetMessageRules())
        for (int type = rule.firstType; rule.sender <= sender && type <= rule.lastType; ++type) {
            // The payload gets up to 40 bytes more than the shortest length but stays within the
            // longest. Bounds of 4 and 500 give 44 bytes, bounds of 4 and 10 give 10.
            GameEvent event =
                MakeNetEvent(rule.category, type, std::min(rule.longest, rule.shortest + 40), 0);
            event.payload.fill(1);
            seeds.emplace_back(AsNetText(WireMessage(event).GetBytes()));
        }
    return seeds;
}

// Hands the message over under the step lock, as a step does.
void Receive(NetBytes message, int node) {
    // The lock is released on return. The callers run their step only after that, outside the
    // lock.
    const StepLock lock;
    netComm->receiver->Receive(message, node);
}

// An input is a row of messages, each as long as its code word says. A message gets the present session and
// time, unless its time stamp is odd.
void ReceiveAll(std::string_view input, int node, const std::function<void()>& step) {
    // Bounds the time that one input takes. Messages whose header does not decode count as well,
    // and what follows the eighth is not read.
    constexpr int mostMessages = 8;
    ByteReader in(AsBytes(input));
    for (int i = 0; i < mostMessages && in.Remaining() >= WireMessage::headerSize; ++i) {
        GameEvent event{};
        auto stamp = in.Get<uint16_t>();
        in.Get(event.code);
        // A code that does not decode costs only its header. The next message is read from the
        // bytes right after it.
        if (!event.DecodeHeader()) continue;
        // When the input ends early, only the bytes that are left are read. `payloadLength` stays
        // as the header gave it, and the message is still written at that full length below.
        in.Read(event.payload.data(), std::min<size_t>(event.payloadLength, in.Remaining()));
        // A stamp of 4 is replaced by the present time, and the header gets the present session. A
        // stamp of 5 stays, together with the session in the input, so that messages out of time
        // or from another session are tried too.
        if (stamp % 2 == 0) {
            stamp = MakeTimeStamp(float(game->GetSimTime()));
            event.SetHeader(event.category, game->GetSession(), event.delivery, event.slot, event.type,
                            event.payloadLength);
        }
        // Built anew from the parts, since the stamp and the code may differ from those in the
        // input by now.
        ByteWriter message;
        message.Put(stamp, event.code), message.Write(event.payload.data(), event.payloadLength);
        Receive(AsBytes(message.bytes), node);
        step();
    }
}

// Takes a player's record as if the node had published it.
bool TakeRecord(std::string_view record, int node, const NetPlayerInfo& own,
                const std::function<void()>& step) {
    // The second pass publishes the node's own record again, so that the next input does not begin
    // with the one tried here.
    for (const std::string& bytes : {std::string(record), own.Write()}) {
        netComm->net->GetManager().SetNodeData(node, AsBytes(bytes), true);
        (StepLock(), netComm->players->RebuildNodeMaps());
        step();
    }
    // Reads the record once more on its own. The result tells whether it can be read, not what the
    // session made of it.
    return NetPlayerInfo().Read(AsBytes(record));
}

// Tries inputs on a dedicated server that has two guests, a driver with an administrator's rights
// and a spectator. Each reader calls Open first, which keeps the server of the last input or
// builds a new one, and then lets the server tick with Step as it hands the input over.
class HostTarget : public FuzzTarget {
  public:
    HostTarget() {
        // Has to come before the readers are made, because the seeds of the last one are written
        // from the guests' records.
        Open();
        // Takes the pointer by reference, because Open may build a new rig and set it to another
        // guest. The reader looks at it only after Open.
        const auto from = [this](Guest*& guest) {
            return [this, &guest](std::string_view input) {
                Open();
                ReceiveAll(input, guest->Id(), [this] { Step(); });
                return true;
            };
        };
        // The driver has logged in as administrator in Open, so its seeds go up to that standing.
        readers.push_back({"from a driver", {}, from(driver), MakeMessageSeeds(Standing::administrator)});
        readers.push_back({"from a spectator", {}, from(spectator), MakeMessageSeeds(Standing::anybody)});
        readers.push_back(
            {"chat of an administrator",
             {"multiplayer/rules", "multiplayer/dedicated/vote"},
             [this](std::string_view text) { return Chat(text); },
             {"/w Eve hello\n/callvote add5ai\n/vote no\n",
              "/setmass 20 Ada\n/changelaps 1 Ada\n/addpenalty 10 Ada\n",
              "/editgrid 2 Ada\n/racelength 1 20\n/set upload 500\n/throttle 1 Ada\n/dq Ada\n/undq Ada\n"}});
        readers.push_back({"batch file",
                           {"multiplayer/rules", "multiplayer/dedicated/vote"},
                           [this](std::string_view text) { return RunBatch(text); },
                           {"/addpenalty 10 Ada\n/callvote add5ai\n/set droppct 1\n/racelength 1 20\n"}});
        readers.push_back({"a driver's record",
                           {},
                           [this](std::string_view record) {
                               Open();
                               return TakeRecord(record, driver->Id(), driver->info, [this] { Step(); });
                           },
                           {driver->info.Write(), spectator->info.Write()}});
    }

  private:
    // Reuses the rig only while the server runs, both guests are still joined and the vehicles are
    // fewer than `mostVehicles`. An input that ends any of these costs the next one a new start.
    void Open() {
        const auto isThere = [](const Guest& guest) { return guest.node.IsIn(NetSessionState::joined); };
        if (rig && running && std::ranges::all_of(rig->guests, isThere) &&
            dynMan->GetActiveCount() < mostVehicles) {
            // Clears what the guests have received, which would otherwise pile up from input to
            // input.
            for (Guest& guest : rig->guests) guest.Poll(), guest.received.clear();
            return;
        }
        // Destroys the old rig, if there is one, and with it the guests that `driver` and
        // `spectator` point to. Both are set again below.
        rig.emplace("+nowindow", SmallRace::CutDown);
        mpFile->raceClientWait.SetClamped(0);
        // Must be the password that the driver gives below, or the driver gets no administrator's
        // rights.
        mpFile->adminPassword.Set("secret");
        rig->Start();
        running = true;
        driver = &rig->AddGuest("Ada"), spectator = &rig->AddGuest("Eve", PlayerKind::spectator);
        driver->Say("/admin secret");
        netComm->opponents->AddAIToNetGame(1);
        for (const int32_t session : {SessionNumber::warmup, SessionNumber::race})
            netComm->changes->ChangeSession(session);
        rig->Settle();
    }
    void Step() {
        // Once a tick returns false, the server is not ticked again until Open has built a new
        // rig.
        for (int i = 0; i < 4; ++i) running = running && dedicatedServer->Tick();
    }
    bool Chat(std::string_view text) {
        Open();
        std::istringstream lines{std::string(text)};
        // Each line is a chat message of its own, with a step after it. The rest is dropped when a
        // line ends the server.
        for (std::string line; running && std::getline(lines, line); Step()) {
            // A line of 200 characters gets a payload of 160 bytes, one of 12 characters a payload
            // of 12.
            constexpr int longestLine = 160;
            GameEvent event = MakeNetEvent(EventCategory::system, SystemEvent::ChatMsg,
                                           std::min(int(line.size()), longestLine));
            event.PutText(0, line);
            Receive(WireMessage(event).GetBytes(), driver->Id());
        }
        return true;
    }

    bool RunBatch(std::string_view text) {
        Open();
        // The name must be the one in the command below, which reads the orders back from this
        // file.
        WriteBytes("orders.txt", text);
        (StepLock(), (void)netComm->chat->ExecuteChatCommand("/batch orders.txt"));
        while (running && !netComm->chat->pendingCommands.empty()) Step();
        return true;
    }

    // At this count Open builds a new rig instead of going on.
    static constexpr int mostVehicles = 8;  // more vehicles only take time
    std::optional<ServerRig> rig;
    // Point into `rig`, so they hold only until Open replaces it.
    Guest *driver = nullptr, *spectator = nullptr;
    bool running = false;
};

// Tries inputs on the game as a client in a race, against a host that is played by a script. Join
// brings the client into the race or keeps it there. The readers then act as the host's node.
class ClientTarget : public FuzzTarget {
  public:
    ClientTarget() {
        // The host must exist before its record and settings can be written as seeds.
        Join();
        readers.push_back({"messages",
                           {},
                           [this](std::string_view input) {
                               Join();
                               ReceiveAll(input, hostNode, [this] { Step(); });
                               return true;
                           },
                           MakeMessageSeeds(Standing::host)});
        readers.push_back({"the host's record",
                           {},
                           [this](std::string_view record) {
                               Join();
                               return TakeRecord(record, hostNode, host->info, [this] { Step(); });
                           },
                           {host->info.Write()}});
        readers.push_back({"session settings",
                           {},
                           [this](std::string_view bytes) { return TakeSettings(bytes); },
                           {host->settings.Write()}});
    }

  private:
    static bool IsRacing() {
        return netComm->IsSessionActive() && game->GetState() == GameState::Run &&
               !netComm->IsTrackChangePending();
    }

    void Join() {
        if (host && IsRacing())
            // Drops all messages that have come: none has this category.
            return (void)host->Take(EventCategory::comm, 0);
        // The client leaves the old session before the old host is destroyed and the new one takes
        // its place.
        client.Unload();
        netComm->LeaveSession();
        host.emplace().session = SessionNumber::race;
        // Waits for a join that succeeds or fails. The check below tells the two apart and throws
        // on failure, since no input could be tried without a session.
        if (netComm->Join(EndpointText(Loopback(host->Port())), {}))
            Eventually([] { return netComm->PollJoin() != NetComm::JoinState::waiting; });
        if (!netComm->IsSessionActive() || !client.Load())
            throw std::runtime_error("cannot join: " + netComm->failureText);
        // The client has to step while the host waits, or it would not get as far as saying that
        // it is ready. Only then does the host answer.
        Eventually(
            [&] { return Step(), host->Take(EventCategory::system, SystemEvent::PlayerReady).has_value(); });
        host->Tell(SystemEvent::PlayerVerify, Hex("01 00 00 01  3c f0 18 00"));
        Eventually([&] { return Step(), client.Slot(1).IsPlayer() && !netComm->IsBusy(); });
    }
    void Step() {
        // Both states are looked at in turn, so a restart that this run brings about is carried
        // out in the same step.
        if (game->GetState() == GameState::Run) client.Run(0.02);
        if (game->GetState() == GameState::Restart) client.Restart();
    }
    bool TakeSettings(std::string_view bytes) {
        const std::optional<NetSessionSettings> settings = NetSessionSettings::Read(AsBytes(bytes));
        // Settings that cannot be read are turned away before Join, which may be slow.
        if (!settings) return false;
        Join();
        settings->ApplyRules();
        Step();
        // Puts the host's own rules back for the next input.
        host->settings.ApplyRules();
        return settings->NamesCurrentTrack();
    }

    static constexpr int hostNode = 0;
    // Made before the constructor's body runs, as Join needs it, and destroyed after `host`, which
    // is declared later.
    Session client{1, [](StartFolder& folder) { SmallRace::CutDown(folder), netComm->anyPort = true; }};
    std::optional<ScriptedHost> host;
};

}  // namespace

std::unique_ptr<FuzzTarget> MakeHostTarget() { return std::make_unique<HostTarget>(); }
// The client joins in the constructor, so a failed join throws from here.
std::unique_ptr<FuzzTarget> MakeClientTarget() { return std::make_unique<ClientTarget>(); }

// The commands that can be typed into the chat box of any node.
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/events/eventqueue.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/mpfile.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/messages/netsender.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/netplayerinfo.h"
#include "multiplayer/rules/adminorder.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/session/sessionchanges.h"
#include "multiplayer/traffic/serverclock.h"
#include "multiplayer/traffic/throttle.h"
#include "net/netinterface.h"
#include "racecontrol/results/results.h"
#include "racecontrol/sessiontypes.h"

namespace {

struct Line {
    std::string_view whole, rest;  // the rest follows the command

    // The first `count` numbers of the rest; none when it has fewer.
    template <size_t count = 1>
    std::optional<std::array<int32_t, count>> ReadNumbers() const {
        std::array<int32_t, count> numbers;
        std::istringstream text{std::string(rest)};
        for (int32_t& number : numbers) text >> number;
        return text ? std::optional(numbers) : std::nullopt;
    }
};

void Show(std::string_view text) { NetChat::ShowMessage(TranslateText(text)); }

void Whisper(const Line& line) {
    constexpr size_t longest = 125;
    if (netComm->IsHosting())
        NetChat::SendWhisper(line.whole, netComm->players->GetNodeName(netComm->GetLocalNodeId()));
    else
        NetChat::SendLine(line.whole.substr(0, longest));
}

void ShowPing(const Line&) {
    const ServerClock& clock = *netComm->clockSync;
    const std::string ping = TranslateText("Ping:");
    NetChat::ShowMessage(
        clock.lastRoundTrip > 0
            ? FormatText("%s %dms (%s %dms)", ping.c_str(), RoundFloatToInt(clock.lastRoundTrip * 1000),
                         TranslateText("Best:").c_str(), RoundFloatToInt(clock.smallestRoundTrip * 1000))
            : FormatText("%s %s", ping.c_str(), TranslateText("N/A").c_str()));
}

void RefuseVote(const Line&) { Show("Voting not available on non-dedicated servers"); }

// --- the connection -------------------------------------------------------------------------------

bool SetRate(const Line& line, PFLong& setting, const char* outOfRange, const char* done) {
    constexpr int32_t least = 10, most = 10000;  // kbps
    const auto kbps = line.ReadNumbers();
    if (!kbps) return false;
    if (kbps->front() < least || kbps->front() > most) return Show(outOfRange), false;
    NetChat::ShowMessage(FormatText("%s %d %s", TranslateText(done).c_str(),
                                    setting.SetClamped(kbps->front()), TranslateText("kbps").c_str()));
    return true;
}

void SetUpload(const Line& line) {
    if (SetRate(line, mpFile->upstreamRatedKBPS, "Upload range is 10 to 10000 kbps",
                "Set upstream data rate to:"))
        netComm->throttle->SetTotalRate(mpFile->upstreamRatedKBPS);
}

void SetDownload(const Line& line) {
    PFLong& rate = mpFile->downstreamRatedKBPS;
    if (!SetRate(line, rate, "Download range is 10 to 10000 kbps", "Set downstream data rate to:")) return;
    if (auto settings = netComm->ReadSessionSettings(); settings && netComm->IsHosting()) {
        settings->rateCode = EncodeRateCode(std::min<int32_t>(mpFile->upstreamRatedKBPS, rate));
        netComm->WriteSessionSettings(*settings);
    }
    if (auto me = netComm->GetMyPlayerInfo()) {
        me->rateCode = EncodeRateCode(rate);
        netComm->SetMyPlayerInfo(*me);
    }
}

void SetNagle(const Line& line) {
    const auto value = line.ReadNumbers();
    if (!value) return;
    netComm->net->SetNagle(mpFile->nagleAlgorithm.SetClamped(value->front() != 0));
    Show(mpFile->nagleAlgorithm ? "Nagle Algorithm ON" : "Nagle Algorithm OFF");
}

// Sets some of the simulated conditions, which are typed in fractions of their unit, and tells every node.
template <int partsPerUnit, float SimulatedInternet::*... values>
void Simulate(const Line& line) {
    const auto numbers = line.ReadNumbers<sizeof...(values)>();
    if (!numbers) return;
    SimulatedInternet conditions = netComm->sender->GetSimulatedInternet();
    size_t i = 0;
    ((conditions.*values = float((*numbers)[i++]) / partsPerUnit), ...);
    PostEventCopy(conditions.MakeEvent());
}

// --- for those who decide -------------------------------------------------------------------------

void ReadBatch(const Line& line) {
    constexpr size_t mostPending = 4096;
    const auto me = netComm->GetMyPlayerInfo();
    if (!game->HasAuthority() && (!me || me->adminLevel == 0))
        return Show("Must be administrator to run batch commands");
    const std::string name(SkipSeparator(line.rest)), inResults = MakePath(Folder::log, "Results\\" + name);
    SmartFile file;
    if (name.empty() || !(file.OpenRead(inResults) || file.OpenRead(inResults + ".ini") ||
                          file.OpenRead(name) || file.OpenRead(name + ".ini")))
        return Show("Could not find batch file");
    std::deque<std::string>& pending = netComm->chat->pendingCommands;
    for (std::string text; file.Gets(text) && pending.size() < mostPending;) {
        const std::string_view command = TrimBlanks(text);
        // A batch file must not call another one: one that called itself would never end.
        if (command.starts_with('/') && !command.starts_with("//") && !StartsWithNoCase(command, "/batch"))
            pending.emplace_back(command);
    }
}

void ChangeAdminPassword(const Line& line) {
    if (netComm->IsServer()) dedicatedServer->admins.SetAdminPasswordAsServer(line.rest);
}

void RestartWarmup(const Line&) {
    if (game->GetSession() < SessionNumber::warmup) return;
    if (netComm->IsServer())
        dedicatedServer->PostCommand({DedicatedCommand::restartWarmup});
    else
        netComm->changes->ChangeSession(SessionNumber::warmup);
}

void UnthrottleByName(const Line& line) {
    const int node = FindNodeByName(SkipSeparator(line.rest));
    Unthrottle(node);
    const ControlMessage notice{.type = ControlMessage::unthrottled,
                                .name = node == noNode ? "" : netComm->players->GetNodeName(node)};
    NetChat::ShowMessage(notice.GetText());
}

// --- the table ------------------------------------------------------------------------------------

bool Always() { return true; }
bool IsHosting() { return netComm->IsHosting(); }
bool IsDeciding() { return game->HasAuthority(); }
bool LacksVoting() { return !netComm->SessionAllowsVoting() && !netComm->IsServer(); }

struct Command {
    std::string_view start;
    bool (*applies)();
    void (*run)(const Line&);
};
constexpr Command commands[] = {
    {"/w", Always, Whisper},
    {"/ping", Always, ShowPing},
    {"/vote", LacksVoting, RefuseVote},
    {"/callvote", LacksVoting, RefuseVote},
    {"/set upload", Always, SetUpload},
    {"/set download", Always, SetDownload},
    {"/set nagle", IsHosting, SetNagle},
    {"/batch", Always, ReadBatch},
    {"/apwd", IsDeciding, ChangeAdminPassword},
    {"/restartwarmup", IsDeciding, RestartWarmup},
    {"/unthrottle", IsDeciding, UnthrottleByName},
    {"/set syncrand", Always, Simulate<1000, &SimulatedInternet::clockJitter>},
    {"/set latency", Always,
     Simulate<1000, &SimulatedInternet::minimumDelay, &SimulatedInternet::maximumDelay>},
    {"/set droppct", Always, Simulate<100, &SimulatedInternet::loss>},
};

}  // namespace

bool NetChat::ExecuteChatCommand(std::string_view text) {
    Expect(HoldsSteps());
    if (!text.starts_with('/')) return false;
    AddResultsStreamEntry("Command", {}, HidePassword(text));
    for (const Command& command : commands) {
        if (!StartsWithNoCase(text, command.start) || !command.applies()) continue;
        command.run({text, text.substr(command.start.size())});
        return true;
    }
    if (!IsDeciding()) return false;  // the server may know the command
    if (const std::optional<AdminOrder> order = AdminOrder::Parse(text)) order->Execute();
    return true;
}

void NetChat::RunPendingCommand() {
    Expect(HoldsSteps());
    if (pendingCommands.empty()) return;
    const std::string line = std::move(pendingCommands.front());
    pendingCommands.pop_front();
    BroadcastChat(line);
}

// What the dedicated server is told: by its pages, and in the chat lines of its clients.
#include "foundation/text.h"
#include "game/framelock.h"
#include "hud/messagecenter.h"
#include "multiplayer/dedicated/dedicatedserver.h"
#include "multiplayer/dedicated/frontend.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/banlist.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/rules/kicks.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/playertable.h"
#include "racecontrol/field.h"
#include "racecontrol/results/results.h"
#include "racecontrol/sessiontypes.h"

namespace {

struct VoteCall {
    std::string_view command;
    VoteIssue issue;
};
constexpr VoteCall voteCalls[] = {
    {"/callvote nextsession", VoteIssue::nextSession},
    {"/callvote str", VoteIssue::straightToRace},
    {"/callvote nextrace", VoteIssue::nextCircuit},
    {"/callvote event", VoteIssue::loadCircuit},
    {"/callvote restartrace", VoteIssue::restartRace},
    {"/callvote restartwarmup", VoteIssue::restartWarmup},
    {"/restartwarmup", VoteIssue::restartWarmup},
    {"/callvote restartweekend", VoteIssue::restartWeekend},
    {"/callvote addai", VoteIssue::addAI},
    {"/callvote add5ai", VoteIssue::addFiveAI},
    {"/callvote kingme", VoteIssue::remoteAccess},
    {"/callvote kick", VoteIssue::kick},
    {"/callvote ban", VoteIssue::ban},
};

void SwapGridPlaces(VehicleSlot& slot, int place) {
    for (VehicleSlot& neighbour : field::Slots()) {
        if (neighbour.gridNumber != place) continue;
        std::swap(neighbour.gridNumber, slot.gridNumber);
        return netComm->opponents->MarkGridEdited();
    }
}

}  // namespace

// --- commands -------------------------------------------------------------------------------------

void DedicatedServer::ProcessCommands() {
    const FrameLock lock;
    const std::vector<DedicatedCommand> posted = std::exchange(commands, {});
    for (const DedicatedCommand& command : posted)
        if (state != ending) Execute(command);
    if (!posted.empty() && mode != noWindow) frontEnd->Refresh(true);
    for (const std::string& line : std::exchange(typedLines, {}))
        if (!netComm->chat->ExecuteChatCommand(line))
            NetChat::SendLine(FormatChatLine(line, netComm->players->GetNodeName(netComm->GetLocalNodeId())));
}

void DedicatedServer::Execute(const DedicatedCommand& command) {
    using enum DedicatedCommand::Type;
    if (command.type == loadTrack) return HasStarted() ? ApplyEventOptions() : void(state = starting);
    if (!eventLoaded) return;
    // In a batch file, commands about sessions and AI opponents that follow a new event are meant for that
    // event, so they wait until it is loaded. Another new event replaces it: the call was made twice, or
    // somebody has changed his mind.
    if (state == loadingEvent && command.type <= addFiveAI && command.type != nextEvent)
        return PostCommand(command);
    VehicleSlot* slot = field::Find(command.argument);
    switch (command.type) {
        case restartRace:
            if (game->IsRaceSession()) state = restartingSession;
            break;
        case restartWarmup:
            if (game->GetSession() >= SessionNumber::warmup) state = restartingWarmup;
            break;
        case restartWeekend:
            state = restartingWeekend;
            break;
        case nextSession:
        case straightToRace:
            state = command.type == nextSession ? advancing : advancingToRace;
            break;
        case nextEvent:
        case loadTrack:
            state = loadingEvent;
            requestedEvent = command.event;
            break;
        case addAI:
        case addFiveAI:
            netComm->opponents->AddAIToNetGame(command.type == addAI ? 1 : 5);
            break;
        case adminOrder:
            command.order.Execute();
            break;
        case unthrottle:
            Unthrottle(command.argument);
            break;
        case boot:
            if (!slot) break;
            netComm->boots->RemoveSlotOccupant(slot->index, true);
            break;
        case ban:
            if (slot) netComm->bans->BanSlot(slot->index);
            break;
        case gridForward:
        case gridBack:
            if (slot) SwapGridPlaces(*slot, slot->gridNumber + (command.type == gridBack ? 1 : -1));
            break;
    }
}

// --- chat -----------------------------------------------------------------------------------------

void DedicatedServer::TypeChat(std::string_view text) {
    text = TrimBlanks(text);
    typedLines.emplace_back(text);
    AddChatLine("> " + HidePassword(text));
}

void DedicatedServer::AddChatLine(std::string_view text) {
    AddResultsStreamEntry("Chat", {}, text);
    if (mode != noWindow && frontEnd && frontEnd->pages) frontEnd->pages->status.AddChatLine(text);
}

bool DedicatedServer::HandleChatCommand(std::string_view text, std::string_view sender, int node) {
    if (!text.starts_with('/')) return false;
    AddResultsStreamEntry("Command",
                          FormatText("from=\"%s\" nodeid=\"%d\"", EscapeXmlText(sender).c_str(), node),
                          HidePassword(text));
    std::string_view rest;
    const auto is = [&](std::string_view command) {
        if (!StartsWithNoCase(text, command)) return false;
        rest = text.substr(command.size());
        return true;
    };
    if (is("/admin")) return admins.AdminLogin(node, rest), true;
    if (is("/apwd")) return admins.SetAdminPassword(node, rest), true;

    const bool admin = admins.IsAdmin(node);
    const auto call = std::ranges::find_if(voteCalls, is, &VoteCall::command);
    std::function<void()> act;
    if (call != std::end(voteCalls))
        act = [&] { votes.CallVote(call->issue, node, rest); };
    else if (const bool yes = is("/vote yes"); yes || is("/vote no"))
        act = [&, yes] { votes.CastVote(node, yes); };
    else if (AdminOrder::IsOrder(text))
        act = [&] { admin ? QueueAdminCommand(text) : void(); };
    else if (is("/unthrottle"))
        act = [&] { admin ? QueueUnthrottle(node, rest) : void(); };
    else if (is("/shutdownserver"))
        act = [&] { admin ? RequestExit() : void(); };
    else
        return false;
    AddResultsStreamEntry("Vote", {}, FormatChatLine(text, sender));
    act();
    // A vote that has passed is carried out at once: an administrator's next call would replace it, and a new
    // session would end it.
    if (const auto passed = votes.TakePassed()) PostCommand(*passed);
    return true;
}

void DedicatedServer::QueueAdminCommand(std::string_view text) {
    const std::optional<AdminOrder> order = AdminOrder::Parse(text);
    if (!order || (order->kind == AdminOrder::editGrid && order->number > dynMan->GetActiveCount())) return;
    PostCommand({.type = DedicatedCommand::adminOrder, .order = *order});
}

void DedicatedServer::QueueUnthrottle(int node, std::string_view rest) {
    const int chosen = FindNodeByName(SkipSeparator(rest));
    netComm->chat->SendControlMessage({.type = ControlMessage::unthrottled,
                                       .name = chosen == noNode ? "" : netComm->players->GetNodeName(chosen)},
                                      node, false);
    PostCommand({DedicatedCommand::unthrottle, chosen});
}

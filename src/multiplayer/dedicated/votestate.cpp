/*
 * Runs the votes on a dedicated server, from a player's call to the command that a passed vote
 * leads to. CallVote checks caller and issue and opens the vote with the caller's own yes;
 * CastVote then gathers the others in two sets with one bit per node. Tick lets a vote fail when
 * its time is up or too many are against it, and TakePassed hands over the command of one that has
 * passed. There is one issue at a time, and one timer for everything: it is above zero while a
 * vote runs and then sinks to -restAfterVote, which ends the pause between votes.
 */
#include "multiplayer/dedicated/votestate.h"

#include "content/catalogue/trackcatalogue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/mpfile.h"
#include "multiplayer/dedicated/serverconfig.h"
#include "multiplayer/dedicated/sessionend.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/session/admission.h"
#include "multiplayer/session/netopponents.h"
#include "multiplayer/session/netvehicles.h"
#include "multiplayer/session/playertable.h"
#include "racecontrol/field.h"
#include "racecontrol/sessiontypes.h"

namespace {

using Message = ControlMessage;
using enum VoteIssue;

// The values of the settings "Admin Functionality" (`AdminRule`) and "Allow Any Event" (`EventRule`).
enum AdminRule { othersNeverCall, notWhileAdminPresent, adminVoteWins, adminCallWins };
enum EventRule { noEvent, eventOfRotation, anyEvent };

// The percentage is a pointer to a member, so the table can be constant while the value is read
// from the settings at each use. An issue without a command can be voted on but leads to nothing
// in TakePassed.
struct IssueRule {
    const char* name;  // on the status page
    PFLong MPFile::*percentage;
    std::optional<DedicatedCommand::Type> command;
};
const IssueRule& GetRule(VoteIssue issue) {
    using Command = DedicatedCommand;
    constexpr auto session = &MPFile::votePercentageNextSession, ai = &MPFile::votePercentageAddAI,
                   other = &MPFile::votePercentageOther;
    // Indexed by the value of the issue, so the rows must stay in the order of VoteIssue, and a
    // new issue needs its row in the same position.
    static constexpr IssueRule rules[] = {
        {"", other, {}},
        {"Next Session", session, Command::nextSession},
        {"Straight To Race", session, Command::straightToRace},
        {"Load Next Circuit", other, Command::nextEvent},
        {"Load Circuit", other, Command::nextEvent},
        {"Restart Race", other, Command::restartRace},
        {"Restart Warmup", other, Command::restartWarmup},
        {"Restart Weekend", other, Command::restartWeekend},
        {"Add AI", ai, Command::addAI},
        {"Add 5 AI", ai, Command::addFiveAI},
        {"", other, {}},
        {"", other, Command::boot},
        {"", other, Command::ban},
    };
    return rules[size_t(issue)];
}
int GetPercentage(VoteIssue issue) { return mpFile->*GetRule(issue).percentage; }

// Refusals name the node of the player concerned; announcements of a vote leave it out.
void Send(const Message& message, int node = noNode) {
    netComm->chat->SendControlMessage(message, node, false);
}

void SayThatItHasFailed() { netComm->chat->Say(TranslateText("The vote has failed")); }

// Counts the drivers who can hear of a vote, without those who still choose a car or load the track.
int CountVoters() {
    return int(std::ranges::count_if(netComm->players->GetEntries(), [](const NetPlayer& player) {
        return player.info.IsDriver() &&
               (player.info.HasSlot() || netComm->admission->begun[size_t(player.node)]);
    }));
}

// The only driver of that name; none when there are several. A stored vehicle does not count: its driver has
// left the race, and may be back in another vehicle. Clients have the names of AI drivers cut to the longest
// that travels.
const VehicleSlot* FindOnlyDriver(std::string_view name) {
    // Both names are cut before they are compared. Two drivers whose names agree up to that length
    // therefore count as several, and neither is found.
    const auto cut = [](std::string_view text) { return text.substr(0, NetPlayerInfo::longestName); };
    auto named = field::Slots() | std::views::filter([&](const VehicleSlot& slot) {
                     return TextEqualNoCase(cut(slot.GetDriverName()), cut(name)) &&
                            !netComm->vehicles->IsStored(slot.index);
                 });
    return std::ranges::distance(named) == 1 ? &named.front() : nullptr;
}

}  // namespace

void DedicatedVoteState::Reset() {
    ClearVote();
    // Starts at the end of the pause, so the first vote does not have to wait.
    timer = -restAfterVote;
    raceRestarts = 0;
}

// --- calling --------------------------------------------------------------------------------------

void DedicatedVoteState::CallVote(VoteIssue called, int node, std::string_view rest) {
    const auto caller = netComm->players->GetPlayerInfoOfNode(node);
    if (!caller) return;
    const bool admin = admins.IsAdmin(node);
    // Sought before the checks because CheckIssue has to know whether there is a subject.
    const std::optional<std::string> about = FindSubject(called, SkipSeparator(rest), admin);
    // An administrator skips this check and can therefore call a vote while another runs, which it
    // replaces. CheckIssue below applies to him as well.
    if (const auto refusal = admin ? std::nullopt : CheckCaller(called, node)) return Send(*refusal, node);
    if (const auto refusal = CheckIssue(called, admin, about.has_value())) return Send(*refusal, node);

    issue = called;
    // There is a value here, because CheckIssue refuses every issue whose subject was not found.
    subject = *about;
    timer = duration;
    voters = CountVoters();
    // More than the given share must agree: at 50%, 7 voters need 350 / 100 + 1 = 4 and 8 voters
    // need 5. As CheckCaller refuses 100% and more, a player's vote never needs more than all
    // voters, if there are any. An administrator's own yes is enough.
    needed = admin ? 1 : voters * GetPercentage(issue) / 100 + 1;
    yesNodes = noNodes = {};
    decided = false;
    // Must follow the setting of issue and the clearing of the sets, which CastVote checks. It is
    // silent because the proposal below already announces the caller, with his yes taken off the
    // number still needed.
    CastVote(node, true, true);
    Send({Message::proposed, int32_t(issue), GetDisplayName(node, caller->info.name), needed - CountYes(),
          subject});
}

// Why a player who is no administrator may not call this vote now; none when he may.
std::optional<Message> DedicatedVoteState::CheckCaller(VoteIssue called, int node) const {
    if (Administrators::IsAnyPasswordSet()) {
        if (mpFile->adminFunctionality == othersNeverCall)
            return Message{Message::administration, Message::onlyAdminsCall};
        if (mpFile->adminFunctionality == notWhileAdminPresent && admins.ArePresent())
            return Message{Message::administration, Message::adminIsPresent};
    }
    // A percentage of 100 or more switches the issue off for players.
    if (GetPercentage(called) >= 100) return Message{Message::issueDisabled, int32_t(called)};
    if (issue != none) return Message{Message::voteRunning};
    // The pause between votes holds only with more than two human vehicles. The message gives the
    // seconds left, plus one and cut: with a pause of 30 s and the timer at -20.5, it says 10.
    if (CountHumanVehicles() > 2 && timer > -restAfterVote)
        return Message{Message::voteJustEnded, int32_t(timer + restAfterVote + 1)};
    const auto caller = netComm->players->GetPlayerInfoOfNode(node);
    // Not tested for null, as CallVote has already turned away a node without player information.
    if (!caller->info.ready && caller->info.kind != PlayerKind::driver) return Message{Message::mayNotCall};
    return {};
}

// Holds for administrators too, except for the limit on race restarts and the minimum number of
// voters. The first reason that applies is the one reported.
std::optional<Message> DedicatedVoteState::CheckIssue(VoteIssue called, bool admin, bool hasSubject) const {
    const bool advances = called == nextSession || called == straightToRace, race = game->IsRaceSession();
    if (advances && mpFile->testDay) return Message{Message::testDayOnly};
    if (advances && race) return Message{Message::noSessionPastRace};
    if (called == restartRace && !admin && raceRestarts >= mpFile->voteMaxRaceRestarts)
        return Message{Message::noMoreRestarts};
    if (called == restartRace && !race) return Message{Message::noRaceToRestart};
    if (called == restartWarmup && game->GetSession() < SessionNumber::warmup)
        return Message{Message::noWarmupToRestart};
    if (!hasSubject)
        return Message{called == loadCircuit ? Message::circuitNotFound : Message::playerNotFound};
    // Adding AI needs free places instead of a minimum number of voters, so a lone player can vote
    // for it.
    if (called == addAI || called == addFiveAI) {
        if (!netComm->opponents->CanAddAI(called == addAI ? 1 : 5)) return Message{Message::noMoreAI};
    } else if (!admin && CountVoters() < mpFile->voteMinVoters) {
        return Message{Message::tooFewVoters, mpFile->voteMinVoters};
    }
    return {};
}

// What the vote is about: an event or a driver. Empty for an issue that needs neither, none when it is not
// found.
std::optional<std::string> DedicatedVoteState::FindSubject(VoteIssue called, std::string_view text,
                                                           bool admin) const {
    if (called == loadCircuit) return FindEvent(text, admin);
    if (called != kick && called != ban) return "";
    // Keeps the name and not the vehicle, since the vote takes time and TakePassed looks the
    // driver up again.
    return FindOnlyDriver(text) ? std::optional<std::string>(text) : std::nullopt;
}

std::optional<std::string> DedicatedVoteState::FindEvent(std::string_view request, bool admin) const {
    // An administrator may ask for any event, whatever the setting says.
    const int rule = admin ? anyEvent : mpFile->allowAnyEvent.current;
    if (rule == noEvent) return {};
    std::optional<std::string> found;
    // At least three characters must agree. Only a longer agreement replaces an earlier find, so
    // among equals the first in the catalogue wins. The current track is left out, since there is
    // nothing to change to.
    size_t longest = 2;  // more characters than these must agree
    for (int i = 0; const TrackEntry* track = GetTrackEntry(i); ++i) {
        const auto isThisOne = [&](const std::string& name) { return TextEqualNoCase(name, track->name); };
        if (track == GetCurrentTrackEntry()) continue;
        if (rule == eventOfRotation && std::ranges::none_of(config.GetRotation(), isThisOne)) continue;
        const std::string event = GetEventLabel(track->name);
        if (const size_t agreeing = CountAgreeingCharacters(event, request); agreeing > longest)
            longest = agreeing, found = event;
    }
    return found;
}

// --- voting ---------------------------------------------------------------------------------------

std::string DedicatedVoteState::GetDisplayName(int node, std::string_view name) const {
    return admins.IsSuperAdmin(node) ? "(SUPERADMIN)"
                                     : std::string(name) + (admins.IsAdmin(node) ? " (ADMIN)" : "");
}

void DedicatedVoteState::CastVote(int node, bool yes, bool silent) {
    const auto voter = netComm->players->GetPlayerInfoOfNode(node);
    if (!voter) return;
    const auto refuse = [&](Message::Type why) { silent ? void() : Send({why}, node); };
    if (voter->info.kind != PlayerKind::driver && !admins.IsAdmin(node)) return refuse(Message::mayNotVote);
    if (issue == none) return refuse(Message::noVoteRunning);
    // A vote in either set blocks another, so nobody can change his mind or vote twice.
    if ((yesNodes | noNodes).test(size_t(node))) {
        TRACE(1, "Node %d tried to vote multiple times (%.3f)", node, game->GetSimTime());
        return refuse(Message::alreadyVoted);
    }

    (yes ? yesNodes : noNodes).set(size_t(node));
    // Under adminCallWins an administrator's vote counts like any other, as there it is his call
    // that wins. Under the other rules his yes marks the vote as decided, and his no ends it
    // below.
    const bool overrules = admins.IsAdmin(node) && mpFile->adminFunctionality < adminCallWins;
    decided |= overrules && yes;
    const std::string name = overrules ? GetDisplayName(node, voter->info.name) : voter->info.name;
    if (!silent && !yes) Send({Message::votedNo, int32_t(issue), name});
    // Nothing is announced beyond the needed number, so the count of missing votes does not become
    // negative.
    if (!silent && yes && CountYes() <= needed)
        Send({Message::votedYes, int32_t(issue), name, needed - CountYes()});
    // Setting the timer to 0 starts the pause at once instead of letting the rest of the voting
    // time run first.
    if (overrules && !yes) timer = 0, ClearVote(), SayThatItHasFailed();
}

// Votes go with their node: a player could otherwise leave, come back and vote again.
void DedicatedVoteState::ForgetNode(int node) {
    // voters and needed keep the values from the call, so those who leave do not lower the number
    // needed.
    yesNodes.reset(size_t(node));
    noNodes.reset(size_t(node));
}

void DedicatedVoteState::Tick(float elapsed) {
    constexpr float countInterval = 0.334f;  // s
    // Adds up the steps and acts about three times a second; the exchange below then takes off the
    // whole sum, so no time is lost.
    if ((sinceCount += elapsed) < countInterval) return;
    timer = std::max(timer - std::exchange(sinceCount, 0), -restAfterVote);
    // Fails as soon as the voters who have not said no are too few: of 7 with 4 needed, three may
    // be against, and the fourth no ends it. It also fails when time runs out.
    if (issue == none || (CountNo() <= voters - needed && timer > 0)) return;
    timer = 0;
    ClearVote();
    SayThatItHasFailed();
}

std::optional<DedicatedCommand> DedicatedVoteState::TakePassed() {
    constexpr float restAfterPassed = 1;  // s
    if (issue == none || CountYes() < needed) return {};
    // After a passed vote the pause is cut to one second, because the timer starts that far above
    // its lower end.
    timer = restAfterPassed - restAfterVote;
    // Clearing the issue makes sure that a passed vote is handed over once.
    const VoteIssue passed = std::exchange(issue, none);
    // Adds 1 for a passed race restart and 0 otherwise. CheckIssue holds players to the limit, and
    // Reset starts the count again.
    raceRestarts += passed == restartRace;
    const auto type = GetRule(passed).command;
    if (!type) return {};
    DedicatedCommand command{*type};
    if (passed == loadCircuit) command.event = subject;
    // Searched again by name, as the vehicles may have changed since the call.
    if (const VehicleSlot* slot = passed == kick || passed == ban ? FindOnlyDriver(subject) : nullptr)
        command.argument = slot->index;
    return command;
}

// Gives yes and no votes and, in brackets, the number needed: "Add AI - 3/1 (4)".
std::string DedicatedVoteState::Describe() const {
    if (issue == none) return TranslateText("No vote in progress");
    return FormatText("%s - %d/%d (%d)", TranslateText(GetRule(issue).name).c_str(), CountYes(), CountNo(),
                      needed);
}

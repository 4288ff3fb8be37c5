#include "multiplayer/rules/noticetexts.h"

#include "foundation/text.h"
#include "game/events/gameevent.h"
#include "multiplayer/messages/wiremessage.h"
#include "racecontrol/field.h"

namespace {

using Message = ControlMessage;
constexpr char argumentMark = '\xff';  // between a proposer's name and what he proposes

struct FixedText {
    int32_t type;
    const char* text;
};
constexpr FixedText fixedTexts[] = {
    {Message::callNextSession, "/callvote nextsession"},
    {Message::callStraightToRace, "/callvote str"},
    {Message::callNextRace, "/callvote nextrace"},
    {Message::callAddAI, "/callvote addai"},
    {Message::callAddFiveAI, "/callvote add5ai"},
    {Message::callKingMe, "/callvote kingme"},
    {Message::callRestartWeekend, "/callvote restartweekend"},
    {Message::callRestartRace, "/callvote restartrace"},
    {Message::voteYes, "/vote yes"},
    {Message::voteNo, "/vote no"},
    {Message::mayNotVote, "Vote ignored: Only active participants may vote"},
    {Message::noVoteRunning, "Vote ignored: There is no vote in progress"},
    {Message::alreadyVoted, "Vote ignored: You can only vote once per issue"},
    {Message::voteRunning, "Cannot call vote: there is a vote in progress"},
    {Message::mayNotCall, "Cannot call vote: must be server or active participant"},
    {Message::noRaceToRestart, "Cannot call vote: cannot restart race before race starts"},
    {Message::noWarmupToRestart, "Cannot call vote: cannot restart warmup before warmup starts"},
    {Message::noSessionPastRace, "Cannot call vote: cannot advance session past race"},
    {Message::noMoreRestarts, "Cannot call vote: no more race restarts allowed"},
    {Message::noMoreAI, "Cannot call vote: no more AIs can be added"},
    {Message::testDayOnly, "Cannot call vote: cannot move from test day to race weekend"},
    {Message::cannotWaveGreen, "Cannot Wave Green Yet"},
    {Message::playerNotFound, "Cannot call vote: player specified not found"},
    {Message::circuitNotFound, "Cannot call vote: circuit not found or request disallowed"},
};

constexpr const char* issueTexts[] = {"<no issue>",
                                      "advance to next session",
                                      "straight to race",
                                      "load next circuit",
                                      "load circuit",
                                      "restart race",
                                      "restart warmup",
                                      "restart weekend",
                                      "add AI",
                                      "add 5 AI",
                                      "assign remote server access",
                                      "kick",
                                      "ban"};

constexpr const char* administrationTexts[] = {
    "has become an administrator",
    "is no longer an administrator",
    "Administrator password is not set on the server",
    "Non-administrators cannot call votes on this server",
    "Non-administrators cannot call votes on this server when administrator is present",
    "Administrator password has been reset"};

constexpr const char* mismatchResponses[] = {": server allows mismatches", ": will be kicked from race", "",
                                             ": will be kicked from qualifying or race"};

// Which fields the payload has, in this order.
struct Shape {
    bool value = false, votes = false, name = false;
    bool terminated = false;  // the name ends in a zero byte
};

Shape GetShape(int32_t type, int32_t value) {
    switch (type) {
        case Message::votedYes:
        case Message::proposed:
            return {.value = true, .votes = true, .name = true};
        case Message::votedNo:
        case Message::movedOnGrid:
            return {.value = true, .name = true};
        case Message::issueDisabled:
        case Message::voteJustEnded:
        case Message::tooFewVoters:
        case Message::longestLine:
            return {.value = true};
        case Message::mismatch:
            return {.value = true, .name = true, .terminated = true};
        case Message::administration:
            return {.value = true, .name = value <= Message::noLongerAdmin, .terminated = true};
        case Message::storedInGarage:
        case Message::unthrottled:
            return {.name = true};
        default:
            return {};
    }
}

std::string Join(std::initializer_list<std::string> words) {
    std::string line;
    for (const std::string& word : words)
        if (!word.empty()) line += (line.empty() ? "" : " ") + word;
    return line;
}

std::string TranslateAt(std::span<const char* const> texts, int32_t index) {
    return size_t(index) < texts.size() ? TranslateText(texts[size_t(index)]) : "";
}

std::string DescribeIssue(int32_t issue) {
    return TranslateAt(issueTexts, size_t(issue) < std::size(issueTexts) ? issue : 0);
}

std::string Count(int32_t number, const char* one, const char* several) {
    return Join({std::to_string(number), TranslateText(number == 1 ? one : several)});
}

std::string DescribeProgress(int32_t needed, const char* one, const char* several) {
    return '(' + (needed > 0 ? Count(needed, one, several) : TranslateText("vote PASSED")) + ')';
}

std::string DescribeLongestLine(int32_t slot) {
    const VehicleSlot* vehicle = field::Find(slot);
    return vehicle ? Join({TranslateText("Longest line penalty being served by:"), vehicle->GetDriverName()})
                   : TranslateText("Longest line penalties being served");
}

}  // namespace

bool ControlMessage::IsType(int32_t type) {
    return (type >= callNextSession && type <= longestLine) || type == unthrottled;
}

std::optional<ControlMessage> ControlMessage::Read(const GameEvent& event) {
    if (event.category != EventCategory::other || !IsType(event.type)) return {};
    ControlMessage message{event.type};
    const Shape shape = GetShape(event.type, event.Get<uint8_t>(0));
    int at = 0;
    if (shape.value) message.value = event.Get<uint8_t>(at++);
    if (shape.votes) message.votesNeeded = event.Get<uint8_t>(at++);
    if (shape.name) message.name = event.GetText(at);
    if (event.type == mismatch) message.argument = event.GetText(at + int(message.name.size()) + 1);
    if (const size_t mark = message.name.find(argumentMark);
        event.type == proposed && mark != std::string::npos) {
        message.argument = message.name.substr(mark + 1);
        message.name.resize(mark);
    }
    return message;
}

GameEvent ControlMessage::MakeEvent() const {
    const Shape shape = GetShape(type, value);
    const auto toByte = [](int32_t number) { return char(std::clamp(number, 0, UINT8_MAX)); };
    std::string payload;
    if (shape.value) payload += toByte(value);
    if (shape.votes) payload += toByte(votesNeeded);
    if (shape.name) payload += name;
    if (shape.name && shape.terminated) payload += '\0';
    if (type == proposed && !argument.empty()) payload += argumentMark;
    if (type == proposed || type == mismatch) payload += argument;

    GameEvent event =
        MakeNetEvent(EventCategory::other, type, std::min(int(payload.size()), GameEvent::longestPayload));
    std::copy_n(payload.begin(), event.payloadLength, event.payload.begin());
    return event;
}

std::string ControlMessage::GetText() const {
    const auto tr = TranslateText;
    switch (type) {
        case votedYes:
            return Join({name, tr("voted YES to"), DescribeIssue(value),
                         DescribeProgress(votesNeeded, "more to pass", "more to pass")});
        case votedNo:
            return Join({name, tr("voted NO to"), DescribeIssue(value)});
        case issueDisabled:
            return Join({tr("Cannot call vote: voting for"), DescribeIssue(value), tr("is disabled")});
        case voteJustEnded:
            return Join({tr("Cannot call vote: vote just ended (wait"), Count(value, "second)", "seconds)")});
        case tooFewVoters:
            return Join({tr("Cannot call vote:"), Count(value, "voter required", "voters required")});
        case proposed:
            return Join({DescribeIssue(value), argument, tr("proposed by"), name,
                         DescribeProgress(votesNeeded, "vote needed to pass", "votes needed to pass")});
        case mismatch:
            return Join({name, argument, tr("mismatch")}) + TranslateAt(mismatchResponses, value);
        case administration:
            return Join({name, TranslateAt(administrationTexts, value)});
        case movedOnGrid:
            return Join({name, tr("moved to position"), std::to_string(value),
                         tr("on the grid by the administrator")});
        case storedInGarage:
            return Join({name, tr("has left the race but vehicle has been stored in the garage")});
        case longestLine:
            return DescribeLongestLine(value);
        case unthrottled:
            return Join({tr("Unthrottled Client:"), name.empty() ? tr("N/A") : name});
    }
    const auto fixed = std::ranges::find(fixedTexts, type, &FixedText::type);
    if (fixed == std::end(fixedTexts)) return {};
    return IsVoteButton(type) ? fixed->text : tr(fixed->text);
}

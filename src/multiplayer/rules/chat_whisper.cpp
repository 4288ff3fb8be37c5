// To whom a private message ("/w NAME ...") goes.
#include "foundation/text.h"
#include "game/physicsthread.h"
#include "hud/messagecenter.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/adminorder.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/session/playertable.h"
#include "racecontrol/field.h"

namespace {

std::string_view SkipBlanks(std::string_view text) {
    return text.substr(std::min(text.find_first_not_of(' '), text.size()));
}

}  // namespace

void NetChat::SendWhisper(std::string_view text, std::string_view sender) {
    Expect(HoldsSteps());
    constexpr std::string_view longForm = "/whisper", shortForm = "/w";
    text = SkipBlanks(text.substr((StartsWithNoCase(text, longForm) ? longForm : shortForm).size()));
    int target = noNode;
    size_t longest = 0;
    for (const NetPlayer& entry : netComm->players->GetEntries())
        if (const size_t agreeing = CountAgreeingCharacters(text, entry.info.name); agreeing > longest)
            longest = agreeing, target = entry.node;
    if (target == noNode) return;
    const std::string line = FormatChatLine("/w " + std::string(SkipBlanks(text.substr(longest))), sender);
    target == netComm->GetLocalNodeId() ? ShowMessage(line) : SendLine(line, target);
}

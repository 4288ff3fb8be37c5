// How AI drivers answer in the chat.
#include <mutex>

#include "ai/driver/aidriver.h"
#include "ai/driver/chatphrases.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/physicsthread.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"

namespace {

// Moods and replies collect in a driver's chat flags until `SendPendingChat` takes them out, turns
// them into at most one line and sends it if the game runs on a network. `OnChatLine` decides
// whether a received line gets an answer and stores that answer for the next such call. One lock
// serves all drivers and covers their flags, cooldown and reply text.
std::mutex chatLock;

// Whether the text has the driver's full name or surname in it.
bool IsAddressed(std::string_view text, std::string_view name) {
    // Without a space `rfind` gives `npos`, and adding 1 wraps to 0, so a single-word name is
    // compared whole.
    return ContainsNoCase(text, name) || ContainsNoCase(text, name.substr(name.rfind(' ') + 1));
}

std::string AnswerAddress(std::string_view text, const VehicleSlot& slot) {
    if (!slot.IsFollowing() || !ContainsNoCase(text, "wtf")) return TranslateText("Lag.");
    const VehicleSlot* const followed = trackOrder.GetFollowedSlot(slot);
    return FormatText("%.0f meters from %d", slot.scoring->GetFollowDistance(),
                      followed ? followed->index : OrderLine::none);
}

std::string MakeSmallTalk(std::string_view text) {
    if (ContainsNoCase(text, "!")) return TranslateText("Dude!!!");
    if (ContainsNoCase(text, "?")) return TranslateText("Dude???");
    constexpr std::array words{"right on", "okie", "sure"};
    // The draw has one more outcome than there are words: 0 to 2 pick a word, 3 gives the dots.
    const size_t choice = size_t(RunTimeRandom()) % (words.size() + 1);
    return choice < words.size() ? TranslateText(words[choice]) : "...";
}

}  // namespace

void DriverChat::Feel(Flag mood) {
    const std::lock_guard guard(chatLock);
    chatFlags |= mood;
}

std::string DriverChat::TakePendingLine() {
    const std::lock_guard guard(chatLock);
    // Taking the flags clears them all, so a mood that was set along with a reply is dropped:
    // flags 5 (`replying` and `angry`) give only the reply.
    const int32_t flags = std::exchange(chatFlags, 0);
    chatCooldown = std::max(chatCooldown - 1, 0);
    if (flags & replying) return chatReply;
    constexpr std::array moods{angry, sorry, taunting, whining,
                               tauntingAgain};  // in the order of `moodNames`
    // The first match wins, so flags 6 (`sorry` and `angry`) come out as angry.
    for (size_t i = 0; i < moods.size(); ++i)
        if (flags & moods[i]) return dialog.Compose(moodNames[i]);
    return {};
}

void AIDriver::OnChatLine(std::string_view text) {
    Expect(HoldsSteps());
    const std::string& name = slot->GetDriverName();
    // The test for an empty name is needed because every text starts with an empty string, which
    // would silence the driver.
    if (slot->GetControlMode() != aiKinematic || (!name.empty() && text.starts_with(name))) return;
    if (ContainsNoCase(text, "turndevchaton")) chat.devChat = true;
    if (ContainsNoCase(text, "turndevchatoff")) chat.devChat = false;
    OnLearningChat(text);

    // At cooldown 0 about 1 line in 20 passes the first draw, and with 10 active cars 1 in 10 of
    // those passes the second. Each small talk adds 20 to the cooldown, which `TakePendingLine`
    // lowers by 1 per call.
    constexpr int32_t reticence = 20;
    const std::lock_guard guard(chatLock);
    if (IsAddressed(text, name)) {
        chat.chatReply = AnswerAddress(text, *slot);
    } else if (RunTimeRandom() % (chat.chatCooldown + reticence) == 0 &&
               RunTimeRandom() % std::max(dynMan->GetActiveCount(), 1) == 0) {
        chat.chatCooldown += reticence;
        chat.chatReply = MakeSmallTalk(text);
    } else {
        return;
    }
    chat.chatFlags |= DriverChat::replying;
}

void AIDriver::SendPendingChat() {
    Expect(HoldsSteps());
    // Taken before the network test, so flags are cleared and the cooldown runs down in other
    // games too.
    const std::string line = chat.TakePendingLine();
    if (!line.empty() && IsNetworkGame()) SendChat(TranslateText(line));
}

void AIDriver::SendChat(std::string_view text) const { netComm->SendChatAs(slot->GetDriverName(), text); }

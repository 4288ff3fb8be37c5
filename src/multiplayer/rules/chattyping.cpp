#include "multiplayer/rules/chattyping.h"

#include "camera/replay/replayman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "ui/options.h"

namespace {

constexpr char cursor = '_';

bool IsInCar() {
    return IsNetworkGame() && !options->monitorMode && !replayMan->viewActive &&
           options->RealtimeExitRequest == RealtimeExit::driving;
}

}  // namespace

void ChatTyping::Update() {
    KeyboardDevice& keyboard = hwInput->keyboard;
    // A new session gives the keys back to the game.
    if (!IsInCar() || keyboard.ownerMask != KeyboardDevice::ownedByTextEntry) Close();
    if (!IsInCar()) return;
    if (typed) {
        for (const uint16_t key : keyboard.GetFrameTypedKeys())
            if (typed) HandleKey(key);
    } else {
        HandleControls();
    }
    if (typed) ActivateChatInput(*typed + cursor);
}

void ChatTyping::Close() {
    if (!std::exchange(typed, std::nullopt)) return;
    hwInput->keyboard.ownerMask = KeyboardDevice::ownedByGame;
    DeactivateChatInput();
}

void ChatTyping::HandleControls() {
    for (int control = CC_QuickChat01; const PFString& line : playerFile->quickChat)
        if (IsFrameControlActive(control++)) NetChat::PostTypedLine(line.current);
    if (!IsFrameControlActive(CC_RealtimeChat)) return;
    typed.emplace();
    hwInput->keyboard.ownerMask = KeyboardDevice::ownedByTextEntry;
}

void ChatTyping::HandleKey(uint16_t key) {
    const int scanCode = key & TypedKey::scanCodeMask;
    if (scanCode == ScanCode::enter || scanCode == ScanCode::escape) {
        if (scanCode == ScanCode::enter) NetChat::PostTypedLine(*typed);
        Close();
    } else if (scanCode == ScanCode::backspace) {
        if (!typed->empty()) typed->pop_back();
    } else if (const uint8_t character = hwInput->ScanCodeToChar(key);
               character >= ' ' && typed->size() < NetChat::longestTypedLine) {
        typed->push_back(char(character));
    }
}

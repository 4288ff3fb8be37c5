#include "input/devices/keyboard.h"

#include <algorithm>
#include <limits>

#include "game/osman.h"
#include "input/controller.h"
#include "input/devices/keyboardlayout.h"
#include "input/hwinput.h"
#include "platform/devices.h"

namespace {

using S = ScanCode;
constexpr uint16_t repeated = 0x0100;  // marks an auto-repeat among the typed keys that wait for their frame

bool IsScanCode(int key) { return key >= 0 && key < scanCodeCount; }

// Whether the settings ask for exclusive use of the keyboard. They also have a flag for use in the
// foreground, but keys are only read while the window has the focus anyway.
bool WantsKeysForItself() {
    constexpr int32_t exclusive = 2, allowDesktopKey = 4;
    return controller->keyboardFlags & exclusive || !(controller->keyboardFlags & allowDesktopKey);
}

}  // namespace

void KeyboardDevice::Create() {
    const std::lock_guard held(lock);
    ownerMask = ownedByGame;
    SetAllKeyModes(TriggerMode::Repeat);
    for (size_t i = 0; i < keys.size(); ++i) {
        Key& key = keys[i];
        key.blockTimer = 0;
        // A key that has been held since before is not pressed anew: the key that ended one session would
        // otherwise act in the next one.
        key.down = key.held;
        key.repeatTimer = key.held ? std::numeric_limits<float>::infinity() : repeatDelay;
        if (key.held) elements[i].SkipPress();
    }
    if (platform::Window* window = osMan->GetMainWindow())
        platform::GrabKeyboard(*window, WantsKeysForItself());
    created = true;
}

void KeyboardDevice::Release() {
    const std::lock_guard held(lock);
    created = false;
    for (InputElement& element : elements) element.value = 0;
    if (platform::Window* window = osMan->GetMainWindow()) platform::GrabKeyboard(*window, false);
}

// --- polling --------------------------------------------------------------------------------------
// The window's messages arrive once a frame, so a short stroke would be over before a poll has seen it.
// Messages therefore wait in a queue, and a poll takes only so many that no key changes twice.

void KeyboardDevice::OnKeyMessage(int scanCode, bool down) {
    if (scanCode == 0 || !IsScanCode(scanCode)) return;
    const std::lock_guard held(lock);
    if (messageCount == messages.size()) DropMessages(1);
    messages[messageCount++] = {uint8_t(scanCode), down};
}

void KeyboardDevice::DropMessages(size_t count) {
    for (size_t i = 0; i < count; ++i) keys[messages[i].key].held = messages[i].down;
    std::shift_left(messages.begin(), messages.begin() + messageCount, ptrdiff_t(count));
    messageCount -= count;
}

// While another window has the keyboard, no releases are reported. So all keys count as released, or the car
// would drive on by itself.
void KeyboardDevice::LetGo() {
    messageCount = 0;
    for (Key& key : keys) key.held = false;
}

// Gives the number of messages that it has applied. They stay in the queue.
size_t KeyboardDevice::ApplyMessages() {
    bool pressed = false;
    for (size_t i = 0; i < messageCount; ++i) {
        Key& key = keys[messages[i].key];
        if (key.held == messages[i].down) continue;  // an auto-repeat by the host
        const auto isSameKey = [&](KeyMessage earlier) { return earlier.key == messages[i].key; };
        // A release is not applied in the same poll as a press before it, since the released key may be a
        // modifier of the pressed one.
        if (messages[i].down ? std::any_of(&messages[0], &messages[i], isSameKey) : pressed) return i;
        key.held = messages[i].down;
        pressed |= key.held;
    }
    return messageCount;
}

uint16_t KeyboardDevice::GetModifiers() const {
    return (keys[S::leftCtrl].held || keys[S::rightCtrl].held ? TypedKey::ctrl : 0) |
           (keys[S::leftAlt].held || keys[S::rightAlt].held ? TypedKey::alt : 0) |
           (keys[S::leftShift].held || keys[S::rightShift].held ? TypedKey::shift : 0) |
           (keys[S::numLock].held ? TypedKey::numLock : 0);
}

void KeyboardDevice::PollKey(uint8_t scanCode, uint16_t modifiers, float elapsed) {
    Key& key = keys[scanCode];
    if (!key.held || key.blockTimer > 0) {
        key.blockTimer = std::max(key.blockTimer - elapsed, 0.0f);
        key.repeatTimer = repeatDelay;
        key.down = false;
        elements[scanCode].value = 0;
        return;
    }
    const bool forGame = ownerMask & ownedByGame;
    // When text entry begins or ends, a key that is still held types nothing and presses nothing: the key of
    // a pedal must not write letters, and the last letter of a line must not work a switch.
    if (std::exchange(key.forGame, forGame) != forGame && key.down) {
        key.repeatTimer = std::numeric_limits<float>::infinity();  // no repeats until the key is released
        elements[scanCode].SkipPress();
    }
    if (!key.down || key.repeatTimer < 0) {
        if (key.down) key.repeatTimer += repeatInterval;
        if (keys[S::capsLock].held && IsLetterKey(scanCode)) modifiers ^= TypedKey::shift;
        sampleTyped.Add(scanCode | modifiers);
        pendingTyped.Add(scanCode | modifiers | (key.down ? repeated : 0));
    }
    key.repeatTimer -= elapsed;
    key.down = true;
    elements[scanCode].value = forGame ? 1 : 0;
}

void KeyboardDevice::Poll(float elapsed) {
    sampleTyped.count = 0;
    if (!created) return;
    if (!osMan->keyboardFocus) LetGo();
    const size_t taken = ApplyMessages();
    const uint16_t modifiers = GetModifiers();

    // Keys that have changed are polled first, so that they are typed in the order in which they went down.
    std::array<bool, scanCodeCount> polled{};
    const auto pollOnce = [&](uint8_t scanCode) {
        if (!std::exchange(polled[scanCode], true)) PollKey(scanCode, modifiers, elapsed);
    };
    for (size_t i = 0; i < taken; ++i) pollOnce(messages[i].key);
    for (int scanCode = 0; scanCode < scanCodeCount; ++scanCode) pollOnce(uint8_t(scanCode));
    DropMessages(taken);
}

// --- typed keys -----------------------------------------------------------------------------------

// During a long frame no releases are reported. So repeats count only if the key turns out to be still held.
void KeyboardDevice::TakeFrame() {
    const auto isStillHeld = [&](uint8_t key) {
        return keys[key].held && std::none_of(messages.begin(), messages.begin() + messageCount,
                                              [&](KeyMessage next) { return next.key == key && !next.down; });
    };
    frameTyped.count = 0;
    for (const uint16_t code : pendingTyped.Get())
        if (!(code & repeated) || isStillHeld(code & TypedKey::scanCodeMask))
            frameTyped.Add(code & ~repeated);
    pendingTyped.count = 0;
}

void KeyboardDevice::FlushTypedKeys() {
    const std::lock_guard held(lock);
    DropMessages(messageCount);
    sampleTyped.count = pendingTyped.count = frameTyped.count = 0;
}

void KeyboardDevice::ConsumeKey(int key) {
    if (!IsScanCode(key)) return;
    const std::lock_guard held(lock);
    constexpr float blockTime = 0.5f;  // s
    keys[size_t(key)].down = false;
    keys[size_t(key)].blockTimer = blockTime;
    for (TypedKeys* typed : {&sampleTyped, &pendingTyped, &frameTyped})
        std::ranges::replace_if(
            typed->codes, [&](uint16_t code) { return (code & ~repeated) == key; }, uint16_t(0));
}

// --- key modes and tests --------------------------------------------------------------------------

void KeyboardDevice::SetKeyMode(int key, TriggerMode mode) {
    if (IsScanCode(key)) keys[size_t(key)].mode = mode;
}

void KeyboardDevice::SetAllKeyModes(TriggerMode mode) {
    for (Key& key : keys) key.mode = mode;
}

void KeyboardDevice::SetTextEntryKeyModes() {
    SetAllKeyModes(TriggerMode::Repeat);
    for (const int key : {S::leftCtrl, S::leftAlt, S::rightAlt, S::leftShift, S::rightShift})
        SetKeyMode(key, TriggerMode::Held);
    for (const int key : {S::escape, S::enter}) SetKeyMode(key, TriggerMode::OnPress);
}

void KeyboardDevice::SetDrivingKeyModes() {
    for (int key = S::n1; key <= S::n0; ++key) SetKeyMode(key, TriggerMode::OnPress);
    for (int key = S::f1; key <= S::f10; ++key) SetKeyMode(key, TriggerMode::OnPress);
    for (const int key : {S::f11, S::space, S::padMinus, S::padPlus, S::insert, S::home, S::pageUp, S::del,
                          S::end, S::pageDown, S::pause})
        SetKeyMode(key, TriggerMode::OnPress);
    for (const int key : {S::minus, S::equals}) SetKeyMode(key, TriggerMode::Repeat);
    for (const int key :
         {S::leftCtrl,  S::rightCtrl,   S::leftAlt,      S::leftShift, S::rightShift, S::padSlash,
          S::padStar,   S::leftBracket, S::rightBracket, S::pad1,      S::pad2,       S::pad3,
          S::pad4,      S::pad5,        S::pad6,         S::pad7,      S::pad8,       S::pad9,
          S::backspace, S::up,          S::down,         S::left,      S::right})
        SetKeyMode(key, TriggerMode::Held);
}

bool KeyboardDevice::IsKeyTriggered(int key) const {
    if (!(ownerMask & ownedByGame) || !IsScanCode(key)) return false;
    const InputElement& element = elements[size_t(key)];
    const TriggerMode mode = keys[size_t(key)].mode;
    return mode == TriggerMode::Held     ? element.IsDown()
           : mode == TriggerMode::Repeat ? element.pulse
                                         : element.edge;
}

bool KeyboardDevice::IsKeyTriggeredInFrame(int key, uint32_t mask) const {
    if (!(ownerMask & mask) || !IsScanCode(key)) return false;
    const InputElement& element = elements[size_t(key)];
    const TriggerMode mode = keys[size_t(key)].mode;
    if (mode == TriggerMode::Held) return element.IsDownInFrame();
    return mode == TriggerMode::Repeat ? element.framePulse : element.frameEdge;
}

bool KeyboardDevice::IsKeyDown(int key) const {
    return ownerMask & ownedByGame && IsScanCode(key) && elements[size_t(key)].IsDown();
}

bool KeyboardDevice::IsKeyDownInFrame(int key) const {
    return ownerMask & ownedByGame && IsScanCode(key) && elements[size_t(key)].IsDownInFrame();
}

bool KeyboardDevice::WasKeyPressedInFrame(int key) const {
    return IsScanCode(key) && elements[size_t(key)].frameEdge;
}

// --- the game's own keys --------------------------------------------------------------------------

bool IsKeyTriggered(int scanCode) { return hwInput->keyboard.IsKeyTriggered(scanCode); }
bool IsKeyTriggeredInFrame(int scanCode) { return hwInput->keyboard.IsKeyTriggeredInFrame(scanCode); }
bool IsKeyDownInFrame(int scanCode) { return hwInput->keyboard.IsKeyDownInFrame(scanCode); }

bool IsKeyTyped(uint16_t code) {
    const std::span<const uint16_t> typed = hwInput->keyboard.GetSampleTypedKeys();
    return hwInput->keyboard.ownerMask & KeyboardDevice::ownedByGame && std::ranges::count(typed, code) > 0;
}

std::span<const uint16_t> GetFrameTypedKeys() {
    if (!(hwInput->keyboard.ownerMask & KeyboardDevice::ownedByGame)) return {};
    return hwInput->keyboard.GetFrameTypedKeys();
}

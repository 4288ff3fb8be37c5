// The keyboard: which keys are down or triggered, and the keys that were typed. It is `hwInput->keyboard`.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <mutex>
#include <span>

#include "input/inputelement.h"
#include "input/scancodes.h"

class KeyboardDevice {
  public:
    // Values of `ownerMask`. While text is entered, the text gets all keys: key tests and controls on keys
    // then report nothing.
    static constexpr uint32_t ownedByGame = 1, ownedByTextEntry = 4;
    std::atomic<uint32_t> ownerMask = 0;

    KeyboardDevice(std::span<InputElement, scanCodeCount> keyElements, std::recursive_mutex& inputLock)
        : elements(keyElements), lock(inputLock) {}

    void Create();
    void Release();
    void OnKeyMessage(int scanCode, bool down);  // called for messages of the window
    void Poll(float elapsed);                    // simulation thread, under the input lock
    void TakeFrame();                            // main thread, under the input lock

    void SetKeyMode(int key, TriggerMode mode);
    void SetAllKeyModes(TriggerMode mode);
    void SetTextEntryKeyModes();
    void SetDrivingKeyModes();

    // The state in the latest sample, for the simulation thread. What counts as "triggered" depends on the
    // key's mode.
    [[nodiscard]] bool IsKeyTriggered(int key) const;
    [[nodiscard]] bool IsKeyDown(int key) const;
    // The state in the latest frame, for the main thread.
    [[nodiscard]] bool IsKeyTriggeredInFrame(int key, uint32_t mask = ownedByGame) const;
    [[nodiscard]] bool IsKeyDownInFrame(int key) const;
    // True only in the frame in which the key went down. A held key is typed again and again.
    [[nodiscard]] bool WasKeyPressedInFrame(int key) const;

    // The typed keys, coded as `TypedKey` describes, also during text entry. A consumed key leaves a 0.
    std::span<const uint16_t> GetSampleTypedKeys() const { return sampleTyped.Get(); }
    std::span<const uint16_t> GetFrameTypedKeys() const { return frameTyped.Get(); }
    void FlushTypedKeys();
    void ConsumeKey(int key);  // hides the key from everybody else for half a second

  private:
    struct TypedKeys {
        std::array<uint16_t, 24> codes{};
        size_t count = 0;

        std::span<const uint16_t> Get() const { return {codes.data(), count}; }
        void Add(uint16_t code) {
            if (count < codes.size()) codes[count++] = code;
        }
    };
    struct Key {
        bool held = false;     // as the messages so far say
        bool down = false;     // as the latest poll has found it
        bool forGame = false;  // whether the game had the keyboard in that poll
        std::atomic<TriggerMode> mode = TriggerMode::Repeat;
        float blockTimer = 0, repeatTimer = 0;  // s
    };
    struct KeyMessage {
        uint8_t key = 0;
        bool down = false;
    };

    void LetGo();
    size_t ApplyMessages();
    void DropMessages(size_t count);
    uint16_t GetModifiers() const;
    void PollKey(uint8_t scanCode, uint16_t modifiers, float elapsed);

    std::span<InputElement, scanCodeCount> elements;
    std::recursive_mutex& lock;
    bool created = false;
    std::array<Key, scanCodeCount> keys;
    std::array<KeyMessage, 128> messages;  // the messages that no poll has taken yet
    size_t messageCount = 0;
    TypedKeys sampleTyped, pendingTyped, frameTyped;
};

// --- for the game's own keys; these report nothing while text is being entered ---------------------
// Simulation thread.
[[nodiscard]] bool IsKeyTriggered(int scanCode);
[[nodiscard]] bool IsKeyTyped(uint16_t code);  // in the latest sample, with exactly these modifiers
// Main thread.
[[nodiscard]] bool IsKeyTriggeredInFrame(int scanCode);
[[nodiscard]] bool IsKeyDownInFrame(int scanCode);
[[nodiscard]] std::span<const uint16_t> GetFrameTypedKeys();

// One source of input: a key, a button, a direction of a hat or one half of an axis.
#pragma once

#include <cstdint>

// How a key or button becomes a value.
enum class TriggerMode : uint8_t {
    OnPress,  // 1 in the sample in which the key goes down
    Repeat,   // 1 in the samples in which the key goes down or repeats
    Held,     // the element's own value
};

inline constexpr float repeatDelay = 0.48f, repeatInterval = 0.08f;  // s

struct InputElement {
    float value = 0;                             // in the latest sample; the device writes it
    bool pulse = false;                          // pressed or repeated in the latest sample
    bool edge = false;                           // pressed in the latest sample
    float frameValue = 0;                        // at the start of the frame
    bool framePulse = false, frameEdge = false;  // whether a pulse or edge has come since the last frame

    bool IsDown() const { return value > 0.5f; }
    bool IsDownInFrame() const { return frameValue > 0.5f; }
    void Update(float elapsed);
    // Makes an element that is down count as pressed long ago: it gives no edge.
    void SkipPress() { wasDown = true, repeatTimer = repeatDelay; }
    void TakeFrame();

  private:
    float repeatTimer = 0;  // s
    bool wasDown = false;
    bool latchedPulse = false, latchedEdge = false;
};

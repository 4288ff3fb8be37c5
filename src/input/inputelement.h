// One source of input: a key, a button, a direction of a hat or one half of an axis.
#pragma once

#include <cstdint>

// How a key or button becomes a value.
enum class TriggerMode : uint8_t {
    OnPress,  // 1 in the sample in which it goes down
    Repeat,   // and again at each auto-repeat
    Held,     // its own value
};

inline constexpr float repeatDelay = 0.48f, repeatInterval = 0.08f;  // s

struct InputElement {
    // Of the latest sample; the device writes the value.
    float value = 0;
    bool pulse = false;  // pressed or repeated
    bool edge = false;   // pressed
    // Of the frame: the value at its start, and what happened since the frame before.
    float frameValue = 0;
    bool framePulse = false, frameEdge = false;

    bool IsDown() const { return value > 0.5f; }
    bool IsDownInFrame() const { return frameValue > 0.5f; }
    void Update(float elapsed);
    void SkipPress() { wasDown = true, repeatTimer = repeatDelay; }  // it goes down without an edge
    void TakeFrame();

  private:
    float repeatTimer = 0;  // s
    bool wasDown = false;
    bool latchedPulse = false, latchedEdge = false;
};

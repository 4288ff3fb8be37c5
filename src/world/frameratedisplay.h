// The frame rate in a corner of the screen.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/timer.h"

class Font;

class FrameRateDisplay {
  public:
    enum Mode : int32_t { off = 0, instant = 1, average = 2, overall = 3, modeCount };

    void Create();
    void Release();
    void SetMode(int32_t newMode);
    void Draw();
    int32_t GetMode() const { return mode; }
    float GetLowest() const { return minimum; }
    float GetHighest() const { return maximum; }
    void CountFrame() { ++frames; }

  private:
    void UpdateText();
    void EndSecond();

    int32_t mode = average;
    int32_t frames = 0;                 // since the timer's start
    float minimum = 9999, maximum = 0;  // fewest and most frames in one second
    FrameTimer timer;
    double lastInstant = 0;  // s on the timer
    Font* font = nullptr;
    int32_t x = 0, y = 0;
    std::string text = "- - ";
};

inline FrameRateDisplay frameRateDisplay;

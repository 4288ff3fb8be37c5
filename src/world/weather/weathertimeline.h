// The weather of a session as samples in the order of their times, and how the authority makes them.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "world/weather/weathersample.h"

struct WeatherNode;

class WeatherTimeline {
  public:
    static constexpr double longestSession = 2e6;  // s
    static constexpr size_t mostSamples = 620000;  // enough for the longest session

    std::vector<WeatherSample> samples;

    // Before the first sample the result is like that one, and after the last sample like the last. Without
    // samples the result stays as it is.
    void Sample(WeatherSample& result, uint32_t& cursor, double time) const;
    [[nodiscard]] const WeatherSample* FindUpcoming(double time) const;  // the last sample when none is later
    void Insert(const WeatherSample& sample);                            // unless one has the same time

    // Builds the timeline from a session's nodes, of which there must be at least one, up to ten minutes
    // after the latest end of the session. The rain stays at or below the limit, 0 to 1. True when the plan
    // wanted more.
    bool BuildTimeline(std::span<const WeatherNode> nodes, double sessionLength, double rainLimit);
    // Builds ten minutes for a session without nodes, with a shower that starts at that second.
    void BuildFixedTimeline(int showerStart, bool fewerClouds);

  private:
    size_t CountUpTo(double time) const;
    void FinishTimeline(bool resetFirst);
    void PlaceRainCloud(size_t index);
};

struct LightningEvent {
    enum Kind { thunder, flash };
    float time;  // s
    Kind kind;
    float level;  // 0 to 1
};
// Three strokes around the beginning of a shower, in the order of their times.
[[nodiscard]] std::vector<LightningEvent> MakeLightningScript(int showerStart);

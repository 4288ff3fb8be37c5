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
    static constexpr size_t mostSamples = 620000;  // that such a one needs

    std::vector<WeatherSample> samples;

    // Before the first sample the first holds, after the last the last; nothing happens without samples.
    void Sample(WeatherSample& result, uint32_t& cursor, double time) const;
    [[nodiscard]] const WeatherSample* FindUpcoming(double time) const;  // the last when none is later
    void Insert(const WeatherSample& sample);                            // unless its time is there already

    // From a session's nodes, of which there must be one, to ten minutes past its latest end. The rain stays
    // at or below the limit, 0 to 1: true when the plan wanted more.
    bool BuildTimeline(std::span<const WeatherNode> nodes, double sessionLength, double rainLimit);
    // For a session without nodes: ten minutes, with a shower at that second.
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

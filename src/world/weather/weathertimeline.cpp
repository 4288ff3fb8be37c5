// Looking up and adding the samples of a timeline.
#include "world/weather/weathertimeline.h"

#include <algorithm>

size_t WeatherTimeline::CountUpTo(double time) const {
    return size_t(std::ranges::upper_bound(samples, time, {}, &WeatherSample::time) - samples.begin());
}

void WeatherTimeline::Sample(WeatherSample& result, uint32_t& cursor, double time) const {
    if (samples.empty()) return;
    const size_t last = samples.size() - 1;
    size_t i = std::min<size_t>(cursor, last);
    if (time < samples[i].time || (i < last && time >= samples[i + 1].time))
        i = std::max<size_t>(CountUpTo(time), 1) - 1;
    cursor = uint32_t(i);

    if (i < last && time >= samples[i].time)
        result.Interpolate(samples[i], samples[i + 1], time);
    else
        result = samples[i];
}

const WeatherSample* WeatherTimeline::FindUpcoming(double time) const {
    return samples.empty() ? nullptr : &samples[std::min(CountUpTo(time), samples.size() - 1)];
}

void WeatherTimeline::Insert(const WeatherSample& sample) {
    const auto place = std::ranges::lower_bound(samples, sample.time, {}, &WeatherSample::time);
    if (samples.size() < mostSamples && (place == samples.end() || place->time != sample.time))
        samples.insert(place, sample);
}

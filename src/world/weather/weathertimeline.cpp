// A session's weather as samples in the order of time, and how they come about. The plan's nodes give the
// broad course; seven ever finer layers of chance make it wander between them. Then the clouds are set
// drifting, so that a dark one stands over the track whenever it rains.
#include "world/weather/weathertimeline.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/expect.h"
#include "foundation/random.h"
#include "foundation/units.h"
#include "world/weather/weatherschedule.h"

// --- reading, in every step ------------------------------------------------------------------------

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

// --- building -------------------------------------------------------------------------------------

namespace {

using Clouds = WeatherSample::Clouds;
using std::numbers::pi;

constexpr double samplesPerSecond = 0.3;
constexpr double slowestSession = 1.5;     // times the expected length: yellow flags and stops hold a race up
constexpr double afterSession = 600;       // s
constexpr double firstGridOffset = -5500;  // m
constexpr double usualHumidity = 99;       // %

// Precipitation is one number for clouds and rain: up to this level the clouds darken, above that it rains.
constexpr double rainBegins = 0.7;
double GetPrecipitation(double rainDensity) { return rainBegins + (1 - rainBegins) * rainDensity; }
double GetRainDensity(double precipitation) {
    return std::max(0.0, (precipitation - rainBegins) / (1 - rainBegins));
}

struct Conditions {
    double precipitation = 0, cloudiness = 0;  // 0 to 1
    double temperature = 0;                    // K
    double windSpeed = 0;                      // m/s
    double windDirection = 0;                  // radians
};
constexpr double Conditions::*quantities[] = {&Conditions::precipitation, &Conditions::cloudiness,
                                              &Conditions::temperature, &Conditions::windSpeed,
                                              &Conditions::windDirection};

// Files may hold any number. Values that cannot be simulated or sent become the nearest that can.
void ReadNodeValues(const WeatherNode& node, Conditions& values) {
    constexpr double cloudinessOfSky[] = {0, 0.25, 0.5, 0.75, 1, 0.25, 0.5, 0.75, 1, 0.75, 1};
    constexpr int64_t largestRandom = 32767;
    constexpr int32_t strongestWind = 200, directions = 8;
    if (node.Sky >= 0 && size_t(node.Sky) < std::size(cloudinessOfSky))
        values.cloudiness = cloudinessOfSky[node.Sky];
    const bool rains = RunTimeRandom() < node.RainChange * largestRandom / 100;
    values.precipitation = rains ? GetPrecipitation(0.2 + 0.4 * node.RainDensity)
                                 : rainBegins * (NextRandomUnit() + values.cloudiness) / 2;
    values.temperature =
        std::clamp(node.Temperature + celsiusZero, WeatherSample::coldest, WeatherSample::hottest);
    values.windSpeed = std::clamp(node.WindSpeed, 0, strongestWind);
    values.windDirection = node.WindDirection % directions * 2 * pi / directions;
}

// The weather's course: the sum of the plan and of ever finer layers of chance. `At` must be called with
// rising times.
class Course {
  public:
    Course(std::span<const WeatherNode> planned, double sessionLength)
        : nodes(planned), nodeStep(sessionLength / double(planned.size())) {
        ReadNodeValues(nodes.front(), octaves[0].next);
    }

    Conditions At(double time) {
        Conditions sum;
        for (size_t i = 0; i < octaves.size(); ++i) {
            while (time >= octaves[i].nextTime) Advance(i);
            const Octave& octave = octaves[i];
            const double share = (time - octave.previousTime) / (octave.nextTime - octave.previousTime);
            const double eased = (1 - std::cos(pi * share)) / 2;
            for (const auto value : quantities)
                sum.*value += octave.previous.*value + (octave.next.*value - octave.previous.*value) * eased;
            sum.precipitation = std::clamp(sum.precipitation, 0.0, 1.0);
            sum.cloudiness = std::clamp(sum.cloudiness, 0.0, 1.0);
        }
        sum.windDirection -= 2 * pi * std::floor(sum.windDirection / (2 * pi));
        return sum;
    }

  private:
    struct Octave {
        double previousTime = 0, nextTime = 0;  // s
        Conditions previous, next;
    };

    void Advance(size_t index) {
        Octave& octave = octaves[index];
        const double fineness = double(1 << index);
        octave.previous = octave.next;
        octave.previousTime = octave.nextTime;
        octave.nextTime += nodeStep / fineness;
        if (index > 0) {
            Vary(octave, fineness);
        } else if (nodes.size() > 1) {  // the last node is repeated, and its chance of rain is drawn anew
            node = std::min(node + 1, nodes.size() - 1);
            ReadNodeValues(nodes[node], octave.next);
        }
    }

    // Draws the octave's next deviation from the plan. It grows with the change between the plan's two nodes,
    // is largest half-way between them, and is zero at a node.
    void Vary(Octave& octave, double fineness) const {
        const Octave& plan = octaves[0];
        const double fromNode =
            std::min(octave.nextTime - plan.previousTime, plan.nextTime - octave.nextTime);
        const double weight = fromNode / (plan.nextTime - plan.previousTime) / fineness;
        for (const auto value : quantities) {
            double change = std::fabs(plan.next.*value - plan.previous.*value);
            if (value == &Conditions::windDirection && change > pi) change = 2 * pi - change;
            octave.next.*value = NextRandomSigned() * weight * change;
        }
    }

    std::span<const WeatherNode> nodes;
    double nodeStep;  // s
    size_t node = 0;
    std::array<Octave, 8> octaves;  // the first one follows the plan's nodes
};

void ChooseClouds(Clouds& clouds, double cloudiness) {
    const auto draw = [&](int range) {
        return int(std::lrint((NextRandomSigned() / 4 + cloudiness) * range));
    };
    for (uint8_t& type : clouds.cirrus)
        type = uint8_t(std::clamp<int>(13 - draw(5), Clouds::firstCirrus, Clouds::none));
    for (uint8_t& type : clouds.cells) {
        const int thinness = std::max(0, 14 - draw(14));
        type = thinness < Clouds::firstCirrus ? uint8_t(thinness) : uint8_t(Clouds::none);
    }
}

WeatherSample MakeSample(double time, const Conditions& conditions) {
    WeatherSample sample;
    sample.time = time;
    sample.windDirection = conditions.windDirection;
    sample.windSpeed = conditions.windSpeed;
    sample.hazeLevel = 0.5;
    sample.cloudDarkness = std::min(1.0, conditions.precipitation / rainBegins);
    sample.humidity = usualHumidity;
    sample.airTemperature = conditions.temperature;
    const double rain = GetRainDensity(conditions.precipitation);
    sample.zones.fill({rain, rain, rain, conditions.temperature});
    ChooseClouds(sample.clouds, conditions.cloudiness);
    return sample;
}

// --- the fixed timeline ---------------------------------------------------------------------------
double GetShowerDensity(int second) {
    constexpr double strongest = 0.75;
    constexpr int rising = 10, steadyUntil = 30, fading = 20;  // s
    if (second < rising) return std::max(0, second) * strongest / rising;
    return std::max(0.0, strongest - double(std::max(0, second - steadyUntil)) / fading);
}

// The wetness of the road one second later.
double WetAndDry(double wetness, double rainDensity, double drying) {
    constexpr double wetting = 0.1;
    wetness += std::max(0.0, std::sqrt(rainDensity) - wetness) * wetting;
    return std::clamp(wetness - drying, 0.0, 1.0);
}

// Puts clouds into one corner of the grid, on the given number of diagonals.
Clouds ChooseFixedClouds(int diagonals) {
    Clouds clouds;
    clouds.gridOffsetU = clouds.gridOffsetV = firstGridOffset;
    for (int row = 0; row < Clouds::side; ++row)
        for (int column = 0; column < Clouds::side && row + column < diagonals; ++column)
            clouds.Cell(row, column) = uint8_t(Clouds::thickLower + RunTimeRandom() % 4);
    clouds.cirrus[0] = uint8_t(Clouds::firstCirrus + RunTimeRandom() % 5);
    return clouds;
}

// --- drifting -------------------------------------------------------------------------------------
// Moves a drifting position on. True when it has jumped back by its period.
bool MoveOn(double& position, double from, double way, double farthest, double period) {
    position = from + way;
    if (position <= farthest) return false;
    position -= period;
    return true;
}

// Lets the clouds of the earlier sample drift on into this one. This sample's own clouds remain only where
// new ones come into the grid.
void Drift(WeatherSample& sample, const WeatherSample& earlier) {
    constexpr double highWind = 50, lowWind = 20;                  // m/s more than on the ground
    constexpr double farthestCirrus = 18000, farthestGrid = 7500;  // m
    Clouds& clouds = sample.clouds;
    const Clouds& before = earlier.clouds;
    const double step = sample.time - earlier.time;

    clouds.cirrusShift = MoveOn(clouds.cirrusDrift, before.cirrusDrift, step * (sample.windSpeed + highWind),
                                farthestCirrus, Clouds::cirrusPeriod);
    clouds.cirrus =
        clouds.cirrusShift ? std::array{clouds.cirrus[0], before.cirrus[0], before.cirrus[1]} : before.cirrus;

    const double way = step * (sample.windSpeed + lowWind);
    clouds.rowShift = MoveOn(clouds.gridOffsetU, before.gridOffsetU, way, farthestGrid, Clouds::gridPeriod);
    clouds.columnShift =
        MoveOn(clouds.gridOffsetV, before.gridOffsetV, way, farthestGrid, Clouds::gridPeriod);
    for (int row = clouds.rowShift; row < Clouds::side; ++row)
        for (int column = clouds.columnShift; column < Clouds::side; ++column)
            clouds.Cell(row, column) = before.Cell(row - clouds.rowShift, column - clouds.columnShift);
}

}  // namespace

bool WeatherTimeline::BuildTimeline(std::span<const WeatherNode> nodes, double sessionLength,
                                    double rainLimit) {
    Expect(!nodes.empty());
    const double length = sessionLength > 1 ? std::min(sessionLength, longestSession) : 1;
    const double planned = std::min(length * slowestSession, longestSession) + afterSession;
    const size_t count = size_t(std::lrint(planned * samplesPerSecond + 1));
    const double mostPrecipitation = GetPrecipitation(std::clamp(rainLimit, 0.0, 1.0));
    Course course(nodes, length);
    bool limited = false;

    samples.clear();
    samples.reserve(count);
    for (size_t i = 0; i < count; ++i) {
        const double time = double(i) * 10 / 3;
        Conditions conditions = course.At(time);
        limited = limited || conditions.precipitation > mostPrecipitation;
        conditions.precipitation = std::min(conditions.precipitation, mostPrecipitation);
        samples.push_back(MakeSample(time, conditions));
    }
    FinishTimeline(true);
    return limited;
}

void WeatherTimeline::BuildFixedTimeline(int showerStart, bool fewerClouds) {
    constexpr int length = 600;                                    // s
    constexpr double temperature = 293;                            // K
    constexpr double waterDrying = 0.01, dampnessDrying = 0.0002;  // 1/s
    double water = 0, dampness = 0;

    samples.assign(length, {});
    for (int second = 0; second < length; ++second) {
        const double rain = GetShowerDensity(second - showerStart);
        water = WetAndDry(water, rain, waterDrying);
        dampness = WetAndDry(dampness, rain, dampnessDrying);

        WeatherSample& sample = samples[size_t(second)];
        sample.time = second;
        sample.clouds = ChooseFixedClouds(fewerClouds ? 3 : 4);
        sample.cloudDarkness = second < showerStart ? 0.8 : 1;
        sample.humidity = usualHumidity;
        sample.airTemperature = temperature;
        sample.zones.fill({rain, water, dampness, temperature});
    }
    FinishTimeline(false);
}

void WeatherTimeline::FinishTimeline(bool resetFirst) {
    if (resetFirst) samples.front().clouds.gridOffsetU = samples.front().clouds.gridOffsetV = firstGridOffset;
    for (size_t i = 1; i < samples.size(); ++i) {
        Drift(samples[i], samples[i - 1]);
        if (samples[i].GetRainDensity() > 0) PlaceRainCloud(i);
    }
}

// Puts a rain cloud over the track at that sample. It must not appear from nowhere, so earlier samples get
// it, too, back to the moment when its cell came into the grid.
void WeatherTimeline::PlaceRainCloud(size_t index) {
    const Clouds& now = samples[index].clouds;
    int row = now.gridOffsetU > 0 ? 1 : 2, column = now.gridOffsetV > 0 ? 1 : 2;
    if (now.Cell(row, column) < Clouds::lightRain) return;
    const auto type = uint8_t(Clouds::darkRain + (RunTimeRandom() & 1));
    for (size_t i = index + 1; i-- > 0 && row >= 0 && column >= 0;) {
        Clouds& clouds = samples[i].clouds;
        clouds.Cell(row, column) = type;
        row -= clouds.rowShift;
        column -= clouds.columnShift;
    }
}

// A weather sample in the 74 bytes of its message.
#include <bit>
#include <cmath>
#include <numbers>

#include "world/weather/weathersample.h"

namespace {

using Clouds = WeatherSample::Clouds;

// The bits of a word in which a quantity is sent as a whole number.
struct Field {
    int firstBit, bits;
    double lowest, span;

    // 8 bits give 255, so both ends of the span can be sent exactly.
    uint32_t Largest() const { return (1u << bits) - 1; }
    uint32_t Pack(double value) const {
        // A wind of 10.1 m/s in 8 bits over 63.75 is 40.4 steps, sent as 40 and read back as 10.0.
        // Values beyond the span are clamped before the cast, as they would otherwise spill into
        // the neighbouring bits.
        const double steps = std::nearbyint((value - lowest) * Largest() / span);
        return uint32_t(std::clamp(steps, 0.0, double(Largest()))) << firstBit;
    }
    double Unpack(uint32_t word) const { return (word >> firstBit & Largest()) * span / Largest() + lowest; }
};
// Haze, speed and direction share one word without overlap: bits 0 to 7, 8 to 15 and 16 to 31.
constexpr Field windDirectionField{16, 16, 0, 2 * std::numbers::pi}, windSpeedField{8, 8, 0, 63.75};
constexpr Field hazeField{0, 8, 0, 1};
constexpr Field darknessField{23, 9, 0, 1}, humidityField{10, 13, 0, 256};
// Used in the air's word and in each zone's, so bits 0 to 9 must stay free in both. 128 K in 1023
// steps is about an eighth of a kelvin.
constexpr Field temperatureField{0, 10, WeatherSample::coldest,
                                 WeatherSample::hottest - WeatherSample::coldest};
// Rain stands at bit 0 because `Pack` splits it afterwards; the other two already have their final
// place in the zone's word.
constexpr Field rainField{0, 8, 0, 1}, waterField{18, 8, 0, 1}, dampnessField{10, 8, 0, 1};
// 127 steps of 900 s. Seven bits leave the top one of the byte to the flag for the wet weekend.
constexpr Field startTimeField{0, 7, 0, 127 * 900}, timeScaleField{0, 8, 0, 63.75};
constexpr uint8_t wetWeekendBit = 0x80;
// A zone's word has room for the low six bits of its rain. The two high ones are in `cirrusAndRain`, after
// the bits of the cirrus types.
constexpr int lowRainBits = 6, lowRainAt = 26, highRainAt = 12;

#pragma pack(push, 1)
// The order and widths are the message format: both ends, and recordings, must agree on them.
// Unpadded it is 16 + 8 + 12 + 36 + 2 = 74 bytes.
struct Record {
    float time, cirrusDrift, gridOffsetU, gridOffsetV;
    uint64_t cells;
    uint32_t cirrusAndRain, wind, air;
    uint32_t zones[9];
    uint8_t startTime, timeScale;
};
#pragma pack(pop)
static_assert(sizeof(Record) == sizeof(WeatherSample::Packed) && std::endian::native == std::endian::little);

template <size_t count>
uint64_t PackTypes(const std::array<uint8_t, count>& types) {
    uint64_t nibbles = 0;
    // Entry i takes bits 4i to 4i + 3. Sixteen cells fill the 64 bits; three cirrus types end at
    // bit 11, just below the rain.
    for (size_t i = 0; i < count; ++i) nibbles |= uint64_t(types[i] & 15) << 4 * i;
    return nibbles;
}

template <size_t count>
void UnpackTypes(uint64_t nibbles, std::array<uint8_t, count>& types) {
    // Values 13 to 15 are no types and become `none`. For the cirrus only the low 12 bits are
    // read, so the rain bits above do no harm.
    for (size_t i = 0; i < count; ++i) types[i] = std::min<uint8_t>(nibbles >> 4 * i & 15, Clouds::none);
}

// NaN and infinity fail the comparison too, so this needs no separate test for them.
bool IsNearTheTrack(float drift) { return std::fabs(drift) < 4 * Clouds::cirrusPeriod; }

}  // namespace

WeatherSample::Packed WeatherSample::Pack(const Session& session) const {
    Record record{};
    record.time = float(time);
    record.cirrusDrift = float(clouds.cirrusDrift);
    record.gridOffsetU = float(clouds.gridOffsetU);
    record.gridOffsetV = float(clouds.gridOffsetV);
    record.cells = PackTypes(clouds.cells);
    record.cirrusAndRain = uint32_t(PackTypes(clouds.cirrus));
    record.wind =
        windDirectionField.Pack(windDirection) | windSpeedField.Pack(windSpeed) | hazeField.Pack(hazeLevel);
    record.air = darknessField.Pack(cloudDarkness) | humidityField.Pack(humidity) |
                 temperatureField.Pack(airTemperature);
    for (size_t i = 0; i < zones.size(); ++i) {
        const Zone& zone = zones[i];
        const uint32_t rain = rainField.Pack(zone.rainDensity);
        // A rain of 0.8 is 204: its high bits are 3 and go here, its low six are 12. The shift by
        // 26 below drops the high ones from the zone's word. Zone 8 ends at bit 29.
        record.cirrusAndRain |= rain >> lowRainBits << (highRainAt + 2 * i);
        record.zones[i] = rain << lowRainAt | waterField.Pack(zone.surfaceWater) |
                          dampnessField.Pack(zone.dampness) | temperatureField.Pack(zone.trackTemperature);
    }
    record.startTime =
        uint8_t(startTimeField.Pack(session.startTimeOfDay) | (session.wetWeekend ? wetWeekendBit : 0));
    record.timeScale = uint8_t(timeScaleField.Pack(session.timeScale));
    return std::bit_cast<Packed>(record);
}

bool WeatherSample::Unpack(const Packed& packed, Session& session) {
    const auto record = std::bit_cast<Record>(packed);
    // Everything is checked before the first assignment, so a refused message leaves the sample
    // and the session untouched.
    if (!std::isfinite(record.time) || !IsNearTheTrack(record.cirrusDrift) ||
        !IsNearTheTrack(record.gridOffsetU) || !IsNearTheTrack(record.gridOffsetV))
        return false;

    // The air density and the shift flags are not in the message and keep the values they had.
    time = record.time;
    clouds.cirrusDrift = record.cirrusDrift;
    clouds.gridOffsetU = record.gridOffsetU;
    clouds.gridOffsetV = record.gridOffsetV;
    UnpackTypes(record.cells, clouds.cells);
    UnpackTypes(record.cirrusAndRain, clouds.cirrus);
    windDirection = windDirectionField.Unpack(record.wind);
    windSpeed = windSpeedField.Unpack(record.wind);
    hazeLevel = hazeField.Unpack(record.wind);
    cloudDarkness = darknessField.Unpack(record.air);
    humidity = humidityField.Unpack(record.air);
    airTemperature = temperatureField.Unpack(record.air);
    for (size_t i = 0; i < zones.size(); ++i) {
        const uint32_t word = record.zones[i];
        const uint32_t highRain = record.cirrusAndRain >> (highRainAt + 2 * i) & 3;
        // Puts the halves together again: 3 << 6 | 12 is 204, hence 0.8.
        zones[i] = {rainField.Unpack(highRain << lowRainBits | word >> lowRainAt), waterField.Unpack(word),
                    dampnessField.Unpack(word), temperatureField.Unpack(word)};
    }
    session = {float(startTimeField.Unpack(record.startTime)), (record.startTime & wetWeekendBit) != 0,
               float(timeScaleField.Unpack(record.timeScale))};
    return true;
}

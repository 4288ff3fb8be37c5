// The light of the sky. By day it is that of Preetham, Shirley and Smits, "A Practical Analytic Model for
// Daylight" (1999), as an eye that has got used to it sees it. Their model ends at sunset: from there on its
// last sky fades into that of the night.
#include <algorithm>
#include <numbers>

#include "platform/sky.h"

namespace platform {

namespace {

constexpr float pi = std::numbers::pi_v<float>, degree = pi / 180;
constexpr float screenGamma = 2.2f;
constexpr float noonZenith = 6.9f;      // kcd/m², of a clear summer day
constexpr float noonExposure = 0.039f;  // light for each kcd/m² on a clear summer day

Vec3 Times(const Vec3& a, const Vec3& b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
Vec3 Mix(const Vec3& from, const Vec3& to, float part) { return from + (to - from) * part; }
Vec3 Power(const Vec3& v, float exponent) {
    const auto of = [&](float value) { return std::pow(std::max(value, 0.0f), exponent); };
    return {of(v.x), of(v.y), of(v.z)};
}
float Luminance(const Vec3& light) { return Dot(light, Vec3{0.2126f, 0.7152f, 0.0722f}); }
Vec3 Saturate(const Vec3& light, float saturation) {
    return Mix(Vec3{1, 1, 1} * Luminance(light), light, saturation);
}
float Ramp(float from, float to, float value) {
    const float t = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}
float GetElevation(const Vec3d& direction) { return float(std::asin(std::clamp(direction.y, -1.0, 1.0))); }
Vec3 GetDirection(float heading, float elevation) {
    const float level = std::cos(elevation);
    return {level * std::sin(heading), std::sin(elevation), level * std::cos(heading)};
}
float GetTurbidity(const Atmosphere::Conditions& air) { return float(std::clamp(air.turbidity, 1.8, 20.0)); }
// The share of light that gets through a layer of haze from above.
float GetClearness(const Atmosphere::Haze& haze) {
    return float(std::exp(-std::max(haze.density * haze.depth, 0.0)));
}

Vec3 FromChromaticity(float luminance, float x, float y) {
    const Vec3 xyz = Vec3{x, y, 1 - x - y} * (luminance / std::max(y, 0.01f));
    return {Dot(xyz, {3.2406f, -1.5372f, -0.4986f}), Dot(xyz, {-0.9689f, 1.8758f, 0.0415f}),
            Dot(xyz, {0.0557f, -0.2040f, 1.0570f})};
}

// The five terms of the distributions of luminance, x and y: each is a slope times the turbidity, plus a
// constant.
constexpr float distributionTerms[3][5][2] = {
    {{0.1787f, -1.4630f}, {-0.3554f, 0.4275f}, {-0.0227f, 5.3251f}, {0.1206f, -2.5771f}, {-0.0670f, 0.3703f}},
    {{-0.0193f, -0.2592f},
     {-0.0665f, 0.0008f},
     {-0.0004f, 0.2125f},
     {-0.0641f, -0.8989f},
     {-0.0033f, 0.0452f}},
    {{-0.0167f, -0.2608f},
     {-0.0950f, 0.0092f},
     {-0.0079f, 0.2102f},
     {-0.0441f, -1.6537f},
     {-0.0109f, 0.0529f}}};
// Factors for the zenith's x and y: by falling powers of the turbidity, and of the sun's angle from the
// zenith.
constexpr float zenithTerms[2][3][4] = {{{0.00166f, -0.00375f, 0.00209f, 0},
                                         {-0.02903f, 0.06377f, -0.03202f, 0.00394f},
                                         {0.11693f, -0.21196f, 0.06052f, 0.25886f}},
                                        {{0.00275f, -0.00610f, 0.00317f, 0},
                                         {-0.04214f, 0.08970f, -0.04153f, 0.00516f},
                                         {0.15346f, -0.26756f, 0.06670f, 0.26688f}}};

std::array<float, 3> GetZenith(float turbidity, float sunAngle) {
    const float chi = (4.0f / 9 - turbidity / 120) * (pi - 2 * sunAngle);
    const float luminance = (4.0453f * turbidity - 4.9710f) * std::tan(chi) - 0.2155f * turbidity + 2.4192f;
    std::array<float, 3> zenith = {std::max(luminance, 1.0f), 0, 0};
    for (size_t i = 0; i < 2; ++i)
        for (const auto& row : zenithTerms[i])
            zenith[i + 1] = zenith[i + 1] * turbidity +
                            ((row[0] * sunAngle + row[1]) * sunAngle + row[2]) * sunAngle + row[3];
    return zenith;
}

}  // namespace

Vec3 LightToColor(const Vec3& light) { return Power(light, 1 / screenGamma); }
Vec3 ColorToLight(const Vec3& color) { return Power(color, screenGamma); }

// --- working it out --------------------------------------------------------------------------------

float Atmosphere::Distribution::At(float cosZenith, float angleToSun) const {
    const auto& [a, b, c, d, e] = terms;
    const float cosine = std::cos(angleToSun);
    return scale * (1 + a * std::exp(b / cosZenith)) *
           (1 + c * std::exp(d * angleToSun) + e * cosine * cosine);
}

void Atmosphere::BeginFrame(const Vec3& viewDirection) {
    heading = std::atan2(viewDirection.x, viewDirection.z);
    if (computedFor == conditions) return;
    computedFor = conditions;
    ++revision;
    ephemeris.Update(conditions.time, conditions.location);
    ComputeDaylight();
    ComputeNight();
    ComputeGroundLight();
    for (size_t i = 0; i < horizonSteps; ++i)
        horizon[i] = GetSkyLight(GetDirection(2 * pi * float(i) / horizonSteps, 0));
}

void Atmosphere::ComputeDaylight() {
    constexpr float lowestSun = 2 * degree, afterglowFall = 2.8f * degree;
    constexpr float adaptation = 0.35f;  // 1 would make all days look equally bright
    constexpr const char* termScales[] = {"perez-a-scale", "perez-b-scale", "perez-c-scale", "perez-d-scale",
                                          "perez-e-scale"};
    const float turbidity = GetTurbidity(conditions), elevation = GetElevation(ephemeris.sun);
    const float sunAngle = pi / 2 - std::max(elevation, lowestSun);
    light.daySun = GetDirection(float(std::atan2(ephemeris.sun.x, ephemeris.sun.z)), pi / 2 - sunAngle);

    const std::array<float, 3> zenith = GetZenith(turbidity, sunAngle);
    for (size_t i = 0; i < zenith.size(); ++i) {
        Distribution& distribution = light.day[i];
        for (size_t n = 0; n < distribution.terms.size(); ++n) {
            const float scale = i == 0 ? float(std::clamp(GetNumber(termScales[n]), 0.0, 100.0)) : 1;
            distribution.terms[n] =
                (distributionTerms[i][n][0] * turbidity + distributionTerms[i][n][1]) * scale;
        }
        distribution.scale = 1;
        distribution.scale = zenith[i] / std::max(distribution.At(1, sunAngle), 0.001f);
    }
    const auto brightness = float(std::max(GetNumber("brightness"), 0.0));
    light.exposure = noonExposure * brightness * std::pow(noonZenith / zenith[0], adaptation);
    light.contrast = screenGamma / float(std::clamp(GetNumber("sky-box-gamma"), 0.5, 10.0));
    light.brightest = float(std::max(GetNumber("max-skylight-luminance"), 0.0));
    light.afterglow = std::exp(std::min(elevation - lowestSun, 0.0f) / afterglowFall);
    light.dusk = Ramp(16 * degree, 0, elevation);
}

void Atmosphere::ComputeNight() {
    constexpr Vec3 darkSky{0.0012f, 0.0022f, 0.0060f}, moonlitSky{0.0016f, 0.0036f, 0.0090f};
    constexpr Vec3 streetLamps{5, 3, 1.4f};  // light for each W/m²
    const float moon =
        float(ephemeris.moonPhase) * Ramp(-2 * degree, 15 * degree, GetElevation(ephemeris.moon));
    light.night = darkSky + moonlitSky * moon;
    light.cityGlow = streetLamps * float(std::max(conditions.lightPollution, 0.0));
    light.stars = Ramp(-5 * degree, -13 * degree, GetElevation(ephemeris.sun)) /
                  (1 + Luminance(light.cityGlow) / Luminance(darkSky));
}

// How much of the light from this height in the sky arrives, against light from a high sun. Molecules take
// mostly the blue, dust takes some of every colour.
Vec3 Atmosphere::GetTransmission(double height) const {
    constexpr Vec3 molecules{0.050f, 0.115f, 0.215f}, dust{1.90f, 2.18f, 2.71f};
    constexpr double thinningHeight = 8400;  // m
    constexpr float adaptation = 0.8f, highSun = 0.3f;
    const float elevation = std::max(float(height), 0.0f);
    const float airMass =  // by Kasten's formula
        float(std::max(GetNumber("air-mass-multiplier"), 0.0)) /
        (std::sin(elevation) + 0.15f * std::pow(3.885f + elevation / degree, -1.253f));
    const auto air = float(std::exp(-std::max(conditions.location.altitude, 0.0) / thinningHeight));
    const Vec3 depth = molecules * air + dust * (0.04608f * GetTurbidity(conditions) - 0.04586f);
    const Vec3 lost = depth * std::max(std::pow(airMass, adaptation) - highSun, 0.0f);
    return {std::exp(-lost.x), std::exp(-lost.y), std::exp(-lost.z)};
}

void Atmosphere::ComputeGroundLight() {
    // The scales are those that make the options' usual values give a well-lit picture at noon.
    constexpr float directScale = 7.6f, scatteredScale = 1.15f;
    constexpr float sunDiscScale = 40, moonDiscScale = 1.1f;
    constexpr Vec3 fullMoon{0.050f, 0.064f, 0.100f}, darkestAmbient{0.013f, 0.017f, 0.030f};
    const float sunHeight = GetElevation(ephemeris.sun), moonHeight = GetElevation(ephemeris.moon);
    const float adapted = light.exposure / noonExposure;
    const auto direct = float(std::max(GetNumber("sun-transmission-scale"), 0.0)) * directScale;
    const Vec3 sun = GetTransmission(sunHeight), moon = GetTransmission(moonHeight);
    light.sun = sun * (direct * adapted * Ramp(-0.8f * degree, 1.5f * degree, sunHeight));
    light.sunDisc = sun * sunDiscScale;
    light.moonDisc = moon * moonDiscScale;
    light.moon = Times(moon, fullMoon) * (float(ephemeris.moonPhase) * Ramp(0, 5 * degree, moonHeight) *
                                          Ramp(-1 * degree, -6 * degree, sunHeight));

    Vec3 sum;
    constexpr int headings = 8;
    constexpr float elevations[] = {18 * degree, 38 * degree, 62 * degree};
    for (int i = 0; i < headings; ++i)
        for (const float elevation : elevations)
            sum += GetSkyLight(GetDirection(2 * pi * float(i) / headings, elevation));
    constexpr float bouncedSaturation = 0.33f;  // clouds and the land add their light to the blue
    const auto scattered = float(std::max(GetNumber("sun-scattered-scale"), 0.0)) * scatteredScale;
    light.ambient = Saturate(sum / float(headings * std::size(elevations)), bouncedSaturation) * scattered +
                    darkestAmbient;
}

// --- answers ---------------------------------------------------------------------------------------

Vec3 Atmosphere::GetSkyLight(const Vec3& direction) const {
    constexpr float lowestLook = 0.11f;  // below it the model turns pink
    constexpr float middleGrey = 0.4f;
    const float saturation = std::lerp(1.2f, 0.75f, light.dusk);
    constexpr Vec3 duskAbove{0.30f, 0.44f, 0.78f}, duskGlow{0.60f, 0.18f, 0.10f};
    const float up = std::max(direction.y, 0.0f), height = std::hypot(up, lowestLook * (1 - up));
    const float toSun = std::clamp(Dot(direction, light.daySun), -1.0f, 1.0f), angle = std::acos(toSun);
    const auto& [luminance, x, y] = light.day;
    Vec3 day = FromChromaticity(std::clamp(luminance.At(height, angle), 0.0f, light.brightest),
                                x.At(height, angle), y.At(height, angle));
    day = Power(Saturate(day, saturation) * (light.exposure / middleGrey), light.contrast) * middleGrey;

    // Light that was scattered many times, which the model has too little of, pales the horizon.
    constexpr Vec3 pale{0.50f, 0.62f, 0.80f};
    day += pale * (Luminance(day) * std::exp(-up * 7) * (1 - light.dusk));

    // At dusk ozone turns the sky blue, and what stays red lies low and towards the sun.
    const float glow = std::exp(-up * 5) * (0.3f + 0.7f * Ramp(-0.6f, 1, toSun));
    day = Times(day, Mix({1, 1, 1}, Mix(duskAbove, duskGlow, glow), light.dusk));
    const float low = std::exp(-up * 4);
    return day * light.afterglow + light.night * (1 + 1.8f * low) + light.cityGlow * (0.2f + low);
}

Vec3 Atmosphere::ToneMap(const Vec3& amount) const {
    if (!toneMapping) return amount;
    constexpr float knee = 0.6f;
    const auto of = [](float value) {
        const float excess = std::max(value - knee, 0.0f);
        return value - excess + excess / (1 + excess / (1 - knee));
    };
    return {of(amount.x), of(amount.y), of(amount.z)};
}

bool Atmosphere::IsMoonlit() const { return Luminance(light.moon) > Luminance(light.sun); }

Vec3 Atmosphere::GetSunOrMoonDirection() const { return Vec3(IsMoonlit() ? ephemeris.moon : ephemeris.sun); }

Vec3 Atmosphere::GetSunOrMoonColor() const {
    const Vec3 direct = (IsMoonlit() ? light.moon : light.sun) * GetClearness(haze);
    const float brightest = std::max({direct.x, direct.y, direct.z, 1.0f});
    return LightToColor(toneMapping ? direct / brightest : direct);
}

// The light from all sides. Haze adds a part of what it takes from the sun.
Vec3 Atmosphere::GetAmbientColor() const {
    constexpr float spread = 0.11f;
    const float clear = GetClearness(haze);
    const float fromSun = Luminance(light.sun) * float(std::max(ephemeris.sun.y, 0.0)) * (1 - clear) * spread;
    return LightToColor(ToneMap(Saturate(light.ambient, 0.4f + 0.6f * clear) + Vec3{1, 1, 1} * fromSun));
}

Vec3 Atmosphere::GetHorizonColor(double fieldOfView) const {
    constexpr int samples = 9;
    constexpr float overcast = 0.55f;  // share of the horizon's light that is left under thick haze
    const float width = float(std::clamp(fieldOfView, 0.0, 360.0)) * degree;
    Vec3 sum;
    for (int i = 0; i < samples && std::isfinite(heading + width); ++i) {
        const float turns = (heading + width * ((float(i) + 0.5f) / samples - 0.5f)) / (2 * pi) + 2;
        const float place = turns * horizonSteps;
        const auto before = size_t(place);
        sum +=
            Mix(horizon[before % horizonSteps], horizon[(before + 1) % horizonSteps], place - float(before));
    }
    return LightToColor(ToneMap(sum / float(samples)) * std::lerp(overcast, 1.0f, GetClearness(haze)));
}

void Atmosphere::SetFog(const Fog& newFog) {
    const auto isPart = [](float value) { return value >= 0 && value <= 1; };
    if (newFog.density > 0 && isPart(newFog.color.x) && isPart(newFog.color.y) && isPart(newFog.color.z))
        fog = newFog;
}

std::optional<Atmosphere::Fog> Atmosphere::GetOwnFog() const {
    constexpr double fogVisibility = 1000;  // m
    constexpr double lostContrast = 3.912;  // the logarithm of 50: at `visibility`, 2 % are left
    if (!(conditions.visibility < fogVisibility)) return std::nullopt;
    const Vec3 grey = Saturate(GetHorizonColor(360), 0.2f);
    return Fog{grey, lostContrast / std::max(conditions.visibility, 10.0)};
}

}  // namespace platform

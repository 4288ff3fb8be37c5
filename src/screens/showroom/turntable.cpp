#include "screens/showroom/turntable.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <string>

namespace {

constexpr float velocityPerPixel = 0.0055f, anglePerVelocity = 0.0055f;

void Damp(float& velocity) {
    constexpr float share = 0.0044f, least = 0.0055f;
    const float speed = std::abs(velocity);
    velocity = std::copysign(std::max(speed - std::max(share * speed, least), 0.0f), velocity);
}

// Takes the numbers that come before the first missing or infinite one.
void ReadLimited(const std::string& line, const std::string& key, ShowroomViewSettings::Limited& out) {
    float numbers[3];
    const std::string pattern = key + " = %f, %f, %f";
    const int count = std::sscanf(line.c_str(), pattern.c_str(), &numbers[0], &numbers[1], &numbers[2]);
    float* const targets[] = {&out.value, &out.minimum, &out.maximum};
    for (int i = 0; i < count && std::isfinite(numbers[i]); ++i) *targets[i] = numbers[i];
}

}  // namespace

// A file may give the limits in the wrong order, which `std::clamp` does not allow.
bool ShowroomViewSettings::Limited::Limit(float& number) const {
    const float before = number;
    number = std::min(std::max(number, minimum), maximum);
    return number != before;
}

void ShowroomViewSettings::ReadLine(std::string_view text) {
    const std::string line(text);
    ReadLimited(line, "Distance", distance);
    ReadLimited(line, "Yaw", yaw);
    std::sscanf(line.c_str(), "Rotate = %d", &rotate);
    ReadLimited(line, "Pitch", pitch);
}

void ShowroomCamera::Step(ShowroomViewSettings& settings, const ShowroomDrag& drag, bool unlimitedZoom) {
    constexpr float zoomPerPixel = 0.025f;  // m
    Damp(pitchVelocity), Damp(yawVelocity);
    if (drag.right) {
        settings.distance.value -= zoomPerPixel * float(drag.moved.y);
        if (!unlimitedZoom) settings.distance.Limit(settings.distance.value);
    } else if (drag.left) {
        pitchVelocity -= velocityPerPixel * float(drag.moved.y);
        if (!settings.rotate) yawVelocity += velocityPerPixel * float(drag.moved.x);
    }
    pitch -= anglePerVelocity * pitchVelocity;
    if (!settings.rotate) yaw -= anglePerVelocity * yawVelocity;
    if (settings.pitch.Limit(pitch)) pitchVelocity = 0;
    if (settings.yaw.Limit(yaw)) yawVelocity = 0;
    pitch = std::fmod(pitch, 2 * std::numbers::pi_v<float>);
}

Vec3 ShowroomCamera::GetViewPosition(float distance) const {
    constexpr float aimHeight = 0.5f;  // m
    const float level = distance * std::cos(pitch);
    return {-level * std::sin(yaw), distance * std::sin(pitch) - aimHeight, level * std::cos(yaw)};
}

bool Turntable::Step(const ShowroomDrag& drag, float frameTime) {
    constexpr float shortestSample = 0.01f, longestStep = 0.05f;  // s
    constexpr float anglePerSpeed = 0.0003f, idleRate = 0.5f;     // rad, rad/s
    sampleTime += frameTime;
    const bool sampled = sampleTime > shortestSample;
    if (!drag.left) {
        const float step = std::clamp(frameTime, 0.0f, longestStep), faded = (1 - step) * spinSpeed;
        constexpr float usualRate = 60;  // frames a second
        angle -= anglePerSpeed * faded * step * usualRate;
        if (faded != 0) spinSpeed = faded;  // 0 would lose the direction in which it goes on
        if (spinSpeed != 0) angle -= std::copysign(idleRate * step, spinSpeed);
    } else if (sampled) {
        spinSpeed = float(drag.moved.x) / sampleTime / 2;
        angle -= anglePerSpeed * spinSpeed;
    }
    if (sampled) sampleTime = 0;
    return sampled;
}

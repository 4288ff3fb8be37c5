#include "camera/tracksideshake.h"

#include <algorithm>

#include "foundation/random.h"

namespace {

int CountTwentieths(float time) { return RoundFloatToInt(std::min(std::fabs(time), 1.0f) * 20); }

}  // namespace

void CameraShake::ShakeKick(float time, float amount) {
    constexpr float largest = 0.2f;  // rad
    const int parts = CountTwentieths(time) * int(amount) + 1;
    const float step = std::min(std::fabs(time) / float(parts) * std::min(amount, 1.0f) * largest, largest);
    for (int part = 0; part < parts; ++part) {
        const int bits = RunTimeRandom();
        for (int axis = 0; axis < 3; ++axis) angles[axis] += bits & 1 << axis ? step : -step;
    }
}

// The further the camera has drifted, the likelier is a kick back toward rest.
void CameraShake::ShakeWander(float time) {
    constexpr Vec3 strength{1, 0.75f, 0.5f};
    constexpr float blur = 0.01f, leastChance = 0.002f, hardestKick = 4, damping = 0.99f;
    Vec3 drift, kicks;
    for (int axis = 0; axis < 3; ++axis) drift[axis] = NextRandomSigned() * blur + rates[axis] + angles[axis];
    const int parts = CountTwentieths(time) + 1;
    const float partTime = std::fabs(time) / float(parts);
    for (int part = 0; part < parts; ++part)
        for (int axis = 0; axis < 3; ++axis) {
            if (NextRandomUnit() >= std::max(std::fabs(drift[axis]), leastChance)) continue;
            const float kick =
                std::min(NextRandomUnit() * partTime * hardestKick, hardestKick) * strength[axis];
            kicks[axis] += drift[axis] < 0 ? kick : -kick;
        }
    rates = rates * damping + kicks;
    angles += rates * time;
}

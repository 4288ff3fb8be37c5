// The whole screen fades to black and back.
#include <cmath>

#include "game/framelock.h"
#include "render/renderdevice.h"
#include "world/render.h"

namespace {

// The ramp's number picks from the list, so the list must keep the order of GammaRamp's values.
uint16_t GetRampLevel(GammaRamp ramp, int i) {
    // The integer division comes first and makes the steps: with 4 levels, i = 200 gives 200 / 64
    // = 3, and 3 * 16384 = 49152.
    const auto inLevels = [&](int count) { return uint16_t(i / (256 / count) * (65536 / count)); };
    // An exponent below 1 lifts the dark end: i = 64 with 0.3636 gives about 0.604 * 256, cut to
    // 154, and 154 * 256 = 39424.
    const auto lifted = [&](double exponent) {
        return uint16_t(int(std::pow(i / 256.0, exponent) * 256) * 256);
    };
    const uint16_t levels[] = {0,
                               60000,
                               inLevels(256),
                               inLevels(2),
                               inLevels(4),
                               inLevels(8),
                               inLevels(16),
                               lifted(0.3636),
                               lifted(0.303),
                               lifted(0.2597),
                               lifted(0.2272)};
    return levels[size_t(ramp)];
}

platform::GammaRamp BuildRamp(GammaRamp ramp) {
    platform::GammaRamp table;
    for (size_t i = 0; i < table.size(); ++i) table[i] = GetRampLevel(ramp, int(i % 256));
    return table;
}

}  // namespace

void Render::SetGammaBlack() {
    gammaRamp = GammaRamp::black;
    renderDevice->SetGammaRamp(BuildRamp(gammaRamp));
}

void Render::FadeGamma(GammaRamp from, GammaRamp to, float seconds) {
    // Being named, this object lives until the fade call has returned; a temporary would be gone
    // before it began.
    const FrameUnlock stepsGoOn;
    gammaRamp = to;
    renderDevice->FadeGammaRamp(BuildRamp(from), BuildRamp(to), seconds, true);
}

// The gamma ramp, and fades from one to another.
#include "render/renderdevice.h"

void RenderDevice::SetGammaRamp(const platform::GammaRamp& ramp) {
    if (drawing && !windowed) drawing->SetGammaRamp(ramp);
}

void RenderDevice::FadeGammaRamp(const platform::GammaRamp& from, const platform::GammaRamp& to,
                                 float seconds, bool wait) {
    if (!drawing || windowed) return;
    gammaFade.from = from, gammaFade.to = to, gammaFade.duration = seconds;
    SetGammaRamp(from);
    gammaFade.clock.Restart(true);
    while (wait && gammaFade.duration > 0) UpdateGammaFade();
}

namespace {
platform::GammaRamp MixGammaRamps(const platform::GammaRamp& from, const platform::GammaRamp& to,
                                  double share) {
    platform::GammaRamp ramp;
    for (size_t i = 0; i < ramp.size(); ++i)
        ramp[i] = uint16_t(from[i] + int((int(to[i]) - int(from[i])) * share));
    return ramp;
}
}  // namespace

void RenderDevice::UpdateGammaFade() {
    if (gammaFade.duration <= 0) return;
    const double time = gammaFade.clock.GetTime();
    if (time < gammaFade.duration)
        return SetGammaRamp(MixGammaRamps(gammaFade.from, gammaFade.to, time / gammaFade.duration));
    SetGammaRamp(gammaFade.to);
    gammaFade.clock.Stop();
    gammaFade.duration = 0;
}

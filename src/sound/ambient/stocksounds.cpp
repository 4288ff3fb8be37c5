#include "sound/ambient/stocksounds.h"

#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "sound/ambient/crowdsandhorns.h"
#include "vehicle/vehicle.h"

namespace {

using beepSoundSystem::beepSound;

constexpr int mostThunders = 5;

}  // namespace

StockSounds::StockSounds() {
    constexpr int32_t rainFlags = beepSound::everywhere | beepSound::randomStart;
    lightRain = LoadSound("light_rain.wav", 1, beepSound::loop, rainFlags);
    heavyRain = LoadSound("heavy_rain.wav", 1, beepSound::loop, rainFlags);
    for (int number = 1; number <= mostThunders; ++number) {
        const std::string name = FormatText("thunder_%d.wav", number);
        SoundPointer sound = MasOpenFile(name) ? LoadSound(name, 1) : nullptr;  // some may be missing
        if (!sound) break;
        thunder.push_back(std::move(sound));
    }
    redLight = LoadSound(MakeAmbientPath("startlight_red.wav"), 1, beepSound::once, beepSound::noDoppler);
    greenLight =
        LoadSound(MakeAmbientPath("startlight_greenGO.wav"), 1, beepSound::once, beepSound::noDoppler);
}

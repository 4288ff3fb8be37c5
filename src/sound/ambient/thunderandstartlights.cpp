#include "sound/ambient/thunderandstartlights.h"

#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackside/trackobjects.h"
#include "sound/ambient/crowdsandhorns.h"
#include "sound/ambientsound.h"
#include "sound/chance.h"
#include "sound/vehiclesound.h"
#include "vehicle/vehicle.h"

namespace {

using beepSoundSystem::beepSound;

constexpr int mostThunders = 5;
constexpr int32_t weatherPriority = 2, startLightPriority = 3;

}  // namespace

StockSounds::StockSounds() {
    constexpr int32_t rainFlags = beepSound::everywhere | beepSound::randomStart;
    lightRain = LoadSound("light_rain.wav", 1, beepSound::loop, rainFlags);
    heavyRain = LoadSound("heavy_rain.wav", 1, beepSound::loop, rainFlags);
    for (int number = 1; number <= mostThunders; ++number) {
        const std::string name = FormatText("thunder_%d.wav", number);
        SoundPointer sound = MasOpenFile(name) ? LoadSound(name, 1) : nullptr;  // fewer are no fault
        if (!sound) break;
        thunder.push_back(std::move(sound));
    }
    redLight = LoadSound(MakeAmbientPath("startlight_red.wav"), 1, beepSound::once, beepSound::noDoppler);
    greenLight =
        LoadSound(MakeAmbientPath("startlight_greenGO.wav"), 1, beepSound::once, beepSound::noDoppler);
}

void StockSounds::UpdateRain(float density) {
    constexpr float heavyFrom = 0.5f, allHeavy = 0.75f;
    const float volume = std::sqrt(density) * playerFile->rainVolumeMultiplier;
    const float heavy = std::clamp((density - heavyFrom) / (allHeavy - heavyFrom), 0.f, 1.f);
    if (const VehicleSlot* viewed = dynMan->GetViewedSlot()) {
        VehicleSound& car = *viewed->vehicle->sound;  // on its bodywork
        car.TriggerEffect(SoundSlot::lightRain, weatherPriority, (1 - heavy) * volume, 1);
        car.TriggerEffect(SoundSlot::heavyRain, weatherPriority, heavy * volume, 1);
    }
    if (!lightRain || !heavyRain) return;
    lightRain->Play(weatherPriority, {}, {}, (1 - heavy) * volume * GetAmbientVolume(), 1, false);
    heavyRain->Play(weatherPriority, {}, {}, heavy * volume * GetAmbientVolume(), 1, false);
}

void StockSounds::PlayThunder(float volume) {
    volume *= playerFile->thunderVolumeMultiplier * playerFile->soundFXVolume;
    if (!thunder.empty())
        thunder[chance::Below(thunder.size())]->Play(weatherPriority, {}, {}, volume, 1, false);
}

void StockSounds::PlayStartLight(int lightsLeft) {
    Instance* const object =
        steward->lights.start.light ? steward->lights.start.light : FindTrackObject("XFINISH");
    beepSound* const sound = (lightsLeft > 0 ? redLight : greenLight).get();
    if (object && sound)
        sound->Play(startLightPriority, GetPlaceOfObject(*object), {}, playerFile->soundFXVolume, 1, false);
}

// How loud rain and thunder are.
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "sound/ambient/stocksounds.h"
#include "sound/ambientsound.h"
#include "sound/chance.h"
#include "sound/vehiclesound.h"
#include "vehicle/vehicle.h"

namespace {

constexpr int32_t weatherPriority = 2;

}  // namespace

void StockSounds::UpdateRain(float density) {
    constexpr float heavyFrom = 0.5f, allHeavy = 0.75f;
    const float volume = std::sqrt(density) * playerFile->rainVolumeMultiplier;
    const float heavy = std::clamp((density - heavyFrom) / (allHeavy - heavyFrom), 0.f, 1.f);
    if (const VehicleSlot* viewed = dynMan->GetViewedSlot()) {
        VehicleSound& car = *viewed->vehicle->sound;  // the rain is heard on its bodywork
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

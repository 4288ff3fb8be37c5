// The tones of the start lights.
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackside/trackobjects.h"
#include "sound/ambient/stocksounds.h"
#include "sound/ambientsound.h"
#include "vehicle/vehicle.h"

using beepSoundSystem::beepSound;

namespace {

constexpr int32_t startLightPriority = 3;

}  // namespace

void StockSounds::PlayStartLight(int lightsLeft) {
    Instance* const object =
        steward->lights.start.light ? steward->lights.start.light : FindTrackObject("XFINISH");
    beepSound* const sound = (lightsLeft > 0 ? redLight : greenLight).get();
    if (object && sound)
        sound->Play(startLightPriority, GetPlaceOfObject(*object), {}, playerFile->soundFXVolume, 1, false);
}

// A vehicle's sounds from frame to frame.
#include "sound/vehiclesound.h"

#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "sound/vehicle/enginetuning.h"
#include "sound/vehicle/soundfile.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

void StopIfItLoops(const EngineBank& bank, size_t i) {
    if (bank.samples[i] && SlotLoops(i)) bank.samples[i]->Stop();
}

}  // namespace

void VehicleSound::UpdateEngineScale() {
    const float span = maxEngineSpeed - idleEngineSpeed;
    revsPerSpeed = span > 0 ? 1 / span : 0;
}

float VehicleSound::GetEngineVolume() const {
    constexpr SoundBlend leftBehind{53.3f, 80};  // m/s of the car, between which its engine grows quieter
    if (source.engineSpeed <= 0) return 0;
    const float revs = std::clamp((source.engineSpeed - idleEngineSpeed) * revsPerSpeed, 0.f, 1.f);
    const float own =
        engineVolume.minimum + engineVolume.byThrottle * source.throttle + engineVolume.byRevs * revs;
    const float reduction = leftBehind.At(source.velocity.Length()) * playerFile->engineVolumeReduction;
    return std::clamp(own * volume * playerFile->engineVolume * (1 - reduction), 0.f, 1.f);
}

void VehicleSound::TakeChosenVolume() {
    const bool player = slot && slot->IsPlayer();
    volume = player ? playerFile->playerVolumeRatio : playerFile->otherVolumeRatio;
}

void VehicleSound::Update() {
    TakeChosenVolume();  // the player may have changed it in the menus
    // A new session may have hidden the vehicle while its sounds were heard from the cockpit.
    if (!slot->shown) return StopLoopingSounds();
    const EngineVoicing voicing{enginePriority, ToWorld(enginePosition), source.velocity};
    const float ofEngine = GetEngineVolume();
    if (slot == dynMan->GetViewedSlot() && engineTuning.HandleTuning(GetBank(), voicing))
        engineTuning.SaveNowAndThen(*this);
    else
        GetBank().Play(source.throttle, source.engineSpeed, ofEngine, voicing);
    UpdateWhine();
    PlayEffects(ofEngine);
}

void VehicleSound::PlayEffects(float ofEngine) {
    const EngineBank& bank = GetBank();
    const float factor = playerFile->soundFXVolume;
    for (size_t i = SoundSlot::firstEffect; i < requests.size(); ++i) {
        EffectRequest& request = requests[i];
        if (!request.attention) continue;
        if (!std::exchange(request.active, false)) {
            StopIfItLoops(bank, i);
            request.attention = false;
        } else if (bank.samples[i]) {
            if (i == SoundSlot::tractionControl)
                request.volume =
                    std::clamp(playerFile->tractionControlVolume * ofEngine * request.volume, 0.f, 1.f);
            bank.samples[i]->Play(request.priority,
                                  ToWorld(request.positioned ? request.position : enginePosition),
                                  source.velocity, request.volume * factor, request.pitch, false);
        }
    }
}

void VehicleSound::StopLoopingSounds() {
    requests = {};
    for (size_t i = 0; i < requests.size(); ++i) StopIfItLoops(GetBank(), i);
}

void VehicleSound::SetInside(bool on) {
    StopLoopingSounds();
    inside = on;
}

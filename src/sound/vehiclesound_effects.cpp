// Which effects a vehicle makes: backfire, brakes, suspension, dirty tyres and the gearbox's whine.
#include "game/dynman.h"
#include "sound/chance.h"
#include "sound/vehiclesound.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

constexpr int32_t background = 1, foreground = 2, highestPriority = 3;

bool IsEffect(int number) { return number >= SoundSlot::firstEffect && number < SoundSlot::count; }

}  // namespace

void VehicleSound::TriggerEffect(int effect, int priority, float gain, float pitch) {
    if (!IsEffect(effect)) return;
    if (slot && slot->vehicle->graphics->controlMode == localPhysics) ++priority;
    requests[size_t(effect)] = {true,          true,  false, std::clamp(priority, 0, highestPriority),
                                volume * gain, pitch, {}};
}

void VehicleSound::TriggerEffectAt(int effect, int priority, float gain, float pitch, const Vec3& point) {
    if (!IsEffect(effect)) return;
    TriggerEffect(effect, priority, gain, pitch);
    requests[size_t(effect)].positioned = true;
    requests[size_t(effect)].position = point;
}

void VehicleSound::TriggerBackfire() {
    constexpr size_t variants = 3;
    TriggerEffect(SoundSlot::backfire + int(chance::Below(variants)), foreground, 1, 1);
}

float VehicleSound::GetEffectVolume(int effect) const {
    return IsEffect(effect) && requests[size_t(effect)].active ? requests[size_t(effect)].volume : 0;
}

void VehicleSound::UpdateBrakes(float wheelSpeed, float brake) {
    const float gain = std::atan(brake / brakes.pressure) * 2 / std::numbers::pi_v<float>;
    const auto ask = [&](int effect, float share) {
        if (share > 0) TriggerEffect(effect, background, share * gain, 1);
    };
    if (wheelSpeed >= brakes.blend.to) return ask(SoundSlot::brakesHigh, 1 - brakes.fade.At(wheelSpeed));
    if (wheelSpeed < brakes.rampSpeed) return ask(SoundSlot::brakesLow, wheelSpeed / brakes.rampSpeed);
    const float high = brakes.blend.At(wheelSpeed);
    ask(SoundSlot::brakesLow, 1 - high);
    ask(SoundSlot::brakesHigh, high);
}

void VehicleSound::UpdateSuspension(const Vec3& places, float weights, float largest) {
    if (weights == 0) return;
    const float pitch =
        suspension.pitchScale * std::min(largest, suspension.pitchCap) + suspension.pitchOffset;
    TriggerEffectAt(SoundSlot::suspension, foreground, std::min(suspension.volume * weights, 1.f), pitch,
                    places / weights);
}

void VehicleSound::UpdateDirtyTires(float amount, float pickup, const Vec3& places) {
    if (amount == 0 || pickup == 0) return;
    const auto ask = [&](int effect, float gain) {
        TriggerEffectAt(effect, background, gain, 1 + amount * dirt.pitchScale / pickup, places / amount);
    };
    const float perAmount = 1 / std::max(dirt.threshold, 1.f);
    if (amount < dirt.threshold) return ask(SoundSlot::dirtyTireLow, amount * perAmount);
    if (amount >= 2 * dirt.threshold) return ask(SoundSlot::dirtyTireHigh, 1);
    const float high = (amount - dirt.threshold) * perAmount;
    ask(SoundSlot::dirtyTireLow, 1 - high);
    ask(SoundSlot::dirtyTireHigh, high);
}

void VehicleSound::UpdateWhine() {
    const float speed = std::fabs(std::exchange(source.transmissionSpeed, 0.f));
    if (speed == 0) return;
    const bool coasting = source.transmissionTorque < 0;
    const Whine& whine = GetBank().whines[coasting ? EngineBank::coast : EngineBank::power];
    const float ramp = std::min(speed / whineRampSpeed, 1.f), high = whine.blend.At(speed);
    for (size_t i = 0; i < whine.samples.size(); ++i) {
        const float share = i == 0 ? 1 - high : high;
        const float load = std::min(std::fabs(source.transmissionTorque) / whine.samples[i].fullTorque, 1.f);
        if (share > 0)
            TriggerEffect((coasting ? SoundSlot::coastWhine : SoundSlot::powerWhine) + int(i), background,
                          share * load * ramp, speed / whine.samples[i].naturalSpeed);
    }
}

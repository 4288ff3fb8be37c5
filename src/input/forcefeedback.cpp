#include "input/forcefeedback.h"

#include <algorithm>
#include <cmath>

#include "game/dynman.h"
#include "game/game.h"
#include "game/pluginmanager.h"
#include "game/settings/mpfile.h"
#include "input/controller.h"
#include "input/hwinput.h"
#include "vehicle/vehicle.h"

namespace {

// There are forces only while the player himself steers, and watches his own car.
bool IsPlayerSteering() {
    const VehicleSlot* slot = dynMan->GetPlayerSlot();
    return !game->IsPaused() && slot && slot == dynMan->GetViewedSlot() &&
           slot->GetControlMode() != aiKinematic &&
           !(slot->vehicle->model->GetDriverAid(aidAutopit) && slot->vehicle->IsOnPitLane());
}

float OfferToPlugins(float output, const Vehicle& vehicle) {
    const std::lock_guard held(pluginManager->lock);
    for (const std::unique_ptr<PluginRecord>& plugin : pluginManager->GetPlugins()) {
        double value = output;
        if (pluginManager->ShouldCall(*plugin) && plugin->object->OverrideForceFeedback(value) &&
            std::ranges::count(vehicle.plugins, plugin.get()) && std::isfinite(float(value)))
            output = float(value);
    }
    return output;
}

}  // namespace

float ForceFeedback::GetResetInterval() const { return controller->resetFFBTime; }

void ForceFeedback::AddExternalForce(const Vec3d& force, const Vec3d& torque) {
    const std::lock_guard held(hwInput->lock);
    forceSum += force, torqueSum += torque;
}

// --- making the effects ---------------------------------------------------------------------------

void ForceFeedback::ResetEffects() {
    const std::lock_guard held(hwInput->lock);
    ReleaseEffects();
    CreateEffects();
}

void ForceFeedback::ReleaseEffects() {
    const std::lock_guard held(hwInput->lock);
    running = false;
    for (Slot& slot : slots) slot.effect.reset();
}

void ForceFeedback::CreateEffects() {
    suspended = false;
    targets = ForceTargets::Find();
    FindLeds();

    std::array<bool, joystickCount> takenOver{};
    for (size_t index = 0; index < slots.size(); ++index) {
        const std::optional<PlannedEffect> plan = PlanEffect(EffectSlot(index), targets);
        platform::ForceDevice* motors =
            plan ? hwInput->joysticks[size_t(plan->joystick)].motors.get() : nullptr;
        std::unique_ptr<platform::Effect> effect = motors ? motors->CreateEffect(plan->description) : nullptr;
        if (!effect) continue;
        bool& deviceIsOurs = takenOver[size_t(plan->joystick)];
        deviceIsOurs = deviceIsOurs || motors->TakeOver();
        // The jolt is started when something hits the car, all other effects at once.
        if (!deviceIsOurs || (index != joltSlot && !effect->Start())) continue;
        slots[index] = {std::move(effect), plan->description};
        running = true;
    }

    forceSum = torqueSum = {};
    steeringOutput = 0;
    lastSurfaces = -1;
    playingRumble.reset();
}

// --- playing them ---------------------------------------------------------------------------------

void ForceFeedback::Step() {
    const std::lock_guard held(hwInput->lock);
    Update();
    if (leds) UpdateLeds();
}

void ForceFeedback::Update() {
    if (IsPlayerSteering() == suspended) {
        suspended = !suspended;
        suspended ? ReleaseEffects() : ResetEffects();
    }
    if (!running) return;

    const Vehicle& vehicle = *dynMan->GetViewedSlot()->vehicle;
    const WheelSurvey wheels = WheelSurvey::Of(vehicle);
    if (slots[steeringSlot].effect) UpdateSteering(vehicle);
    if (slots[joltSlot].effect) UpdateJolt(vehicle, wheels);
    if (slots[rumbleSlot].effect) UpdateRumble(wheels);
    lastSurfaces = wheels.signature;
    forceSum = torqueSum = {};
}

void ForceFeedback::UpdateSteering(const Vehicle& vehicle) {
    const float output = steeringForce.Step(vehicle.GetModelEngineValue(), vehicle.velocity.Length());
    steeringOutput = OfferToPlugins(output, vehicle);
    if (skippedUpdates++ < controller->skipUpdates) return;
    skippedUpdates = 0;
    auto& [effect, description] = slots[steeringSlot];
    description.level = ToEffectLevel(controller->steeringEffectsStrength * steeringOutput);
    effect->Change(description);
}

void ForceFeedback::UpdateJolt(const Vehicle& vehicle, const WheelSurvey& wheels) {
    // A gamepad has no steering force that would change with the surface, so a change of surface is felt as a
    // jolt.
    constexpr float surfaceJolt = 40000;  // N
    if (IsGamepadMode() && lastSurfaces >= 0 && wheels.signature != lastSurfaces)
        forceSum.x += double(wheels.GetPadLevel() * surfaceJolt);
    const Vec3 force(forceSum);
    const float size = force.Length();
    if (!(size > 0)) return;

    auto& [effect, description] = slots[joltSlot];
    if (!IsGamepadMode() && targets.HasJoltPlane()) {
        const auto along = [&](int axis) {
            return Dot(force, vehicle.orientation.Column(axis)) / size *
                   platform::EffectDescription::fullLevel;
        };
        description.axes[0].direction = ToEffectLevel(along(0));
        description.axes[1].direction = ToEffectLevel(-along(2));
    }
    constexpr float sharePerNewton = 0.00001f;
    description.level = ToEffectLevel(size * controller->joltMagnitude * sharePerNewton *
                                      controller->steeringEffectsStrength);
    if (effect->Change(description)) effect->Start();
}

void ForceFeedback::UpdateRumble(const WheelSurvey& wheels) {
    auto& [effect, description] = slots[rumbleSlot];
    const std::optional<RumbleWave> wave = RumbleWave::Of(wheels);
    if (!wave) {
        if (playingRumble) effect->Stop();
    } else if (!playingRumble || wave->IsFeltBeside(*playingRumble)) {
        description.magnitude = wave->magnitude, description.level = wave->offset;
        description.period = wave->period;
        effect->Change(description);
        if (!playingRumble) effect->Start();
    } else {
        return;
    }
    playingRumble = wave;
}

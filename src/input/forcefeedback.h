// Force feedback: the player's car as forces, springs, jolts and rumble on the game controllers. What changes
// the effects takes the input lock.
#pragma once

#include <array>
#include <memory>
#include <optional>

#include "foundation/vector.h"
#include "input/forces/effectplan.h"
#include "input/forces/roadrumble.h"
#include "input/forces/steeringforce.h"
#include "platform/rect.h"
#include "platform/wheeldriver.h"

class ForceFeedback {
  public:
    void Step();          // simulation thread, every step, also while paused
    void ResetEffects();  // makes the effects anew, with the present settings
    void ReleaseEffects();
    float GetResetInterval() const;  // s between regular resets, 0 for none
    // Adds what hits the player's car from outside. In the world's frame: the force in N, the torque in N m
    // about the car's centre of mass.
    void AddExternalForce(const Vec3d& force, const Vec3d& torque);
    // -1 to 1, unless a plug-in gives more. Simulation thread.
    float GetSteeringOutput() const { return steeringOutput; }

    // The tool bar for tuning the steering force while driving. Main thread.
    void OpenTweakBar();
    void CloseTweakBar();
    [[nodiscard]] bool IsTweakBarOpen() const;
    [[nodiscard]] std::optional<platform::Rect> GetTweakBarRect() const;

  private:
    struct Slot {
        std::unique_ptr<platform::Effect> effect;  // null unless the effect is ready to play
        platform::EffectDescription description;
    };

    void CreateEffects();
    void FindLeds();
    void Update();
    void UpdateSteering(const Vehicle& vehicle);
    void UpdateJolt(const Vehicle& vehicle, const WheelSurvey& wheels);
    void UpdateRumble(const WheelSurvey& wheels);
    void UpdateLeds();

    bool running = false, suspended = false;
    ForceTargets targets;
    std::array<Slot, effectSlotCount> slots;

    SteeringForce steeringForce;
    float steeringOutput = 0;
    int32_t skippedUpdates = 0;
    Vec3d forceSum, torqueSum;  // since the last step
    int32_t lastSurfaces = -1;  // the `signature` of the last step
    std::optional<RumbleWave> playingRumble;
    std::optional<platform::WheelLights> leds;  // none when the lights may not be used, or have failed
};

inline ForceFeedback* forceFeedback = nullptr;

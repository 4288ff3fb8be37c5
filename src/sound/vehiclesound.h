// The sounds of a vehicle.
#pragma once

#include <array>

#include "foundation/vector.h"

class VehicleSlot;

class VehicleSound {
  public:
    VehicleSlot* slot = nullptr;
    void Load(bool temporary);  // temporary: for a vehicle whose files are not there yet
    void Unload();
    void StopLoopingSounds();

    // From the vehicle's files.
    float maxEngineSpeed = 0, idleEngineSpeed = 0;  // rad/s
    void UpdateEngineScale();                       // after these have changed
    Vec3 enginePosition;                            // vehicle's axes
    bool scrubIndividually = false;                 // each tyre has its own sound
    std::array<float, 4> scrubFrequency{1};         // pitch: constant, by grip, by slip speed, by load

    // Every frame.
    struct Source {
        Vec3 position;
        Matrix33 orientation;
        Vec3 velocity;
        float engineSpeed = 0, throttle = 0;
        float transmissionSpeed = 0, transmissionTorque = 0;
    } source;
    void UpdateBrakes(float wheelSpeed, float brake);
    // Places in the vehicle's axes, weighted and summed.
    void UpdateSuspension(const Vec3& places, float weights, float largest);
    void UpdateDirtyTires(float dirt, float weights, const Vec3& places);
    void TriggerEffectAt(int slot, int priority, float gain, float pitch, const Vec3& point);
    void TriggerEffect(int slot, int priority, float gain, float pitch);
    void TriggerBackfire();
    float GetEffectVolume(int slot) const;  // that it is asked to play at
    void SetInside(bool on);                // as the driver hears it
};

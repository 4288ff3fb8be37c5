// The sounds of a vehicle: its engine, which follows `source`, and effects, which are asked for frame by
// frame. An effect that loops ends with the first frame in which nobody asks for it. Main thread.
#pragma once

#include <array>

#include "foundation/vector.h"
#include "sound/vehicle/enginebank.h"

class VehicleSlot;

// What a vehicle's sound file says of its effects.
struct VehicleSoundSettings {
    struct EngineVolume {
        float minimum = 0.35f, byThrottle = 0.4f, byRevs = 0.25f;
    } engineVolume;
    int32_t enginePriority = 2;
    float volume = 1;  // of all its sounds

    struct Suspension {
        float volume = 0.1f;  // for each m/s of its wheels
        float pitchCap = 2, pitchScale = 0.4f, pitchOffset = 0.7f;
    } suspension;
    struct Dirt {
        float pitchScale = 0.001f, threshold = 100;
    } dirt;
    struct Brakes {
        float rampSpeed = 10;                      // rad/s of the wheels
        SoundBlend blend{60, 70}, fade{120, 140};  // rad/s: from low to high sample, then to silence
        float pressure = 0.125f;                   // how far the pedal is pressed at half the volume
    } brakes;
    float whineRampSpeed = 1200 * radPerSecPerRpmF;  // rad/s from which the whine has its full volume

    bool scrubIndividually = true;  // each tyre has its own sound
    // The pitch of a tyre's scrub: a constant, and factors for grip, slip speed and load.
    std::array<float, 4> scrubFrequency{1, -0.25f, 0.003f, -0.00001f};
};

class VehicleSound : public VehicleSoundSettings {
  public:
    enum Side : size_t { insideSet, outsideSet };

    VehicleSlot* slot = nullptr;
    std::array<EngineBank, 2> banks;  // by side
    float engineStartLength = 0;      // s, the length of the sample in which the engine starts

    void Load(bool temporary);  // temporary: for a vehicle whose files are not there yet
    void Unload();
    void SetInside(bool on);  // whether it is heard as the driver hears it; stops its sounds
    bool IsInside() const { return inside; }
    void StopLoopingSounds();

    // What the vehicle's files say.
    float maxEngineSpeed = 0, idleEngineSpeed = 0;  // rad/s
    void UpdateEngineScale();                       // called after idle or maximum speed have changed
    Vec3 enginePosition;                            // vehicle's axes

    // What the vehicle does in this frame.
    struct Source {
        Vec3 position;
        Matrix33 orientation;
        Vec3 velocity;
        float engineSpeed = 0, throttle = 0;
        float transmissionSpeed = 0, transmissionTorque = 0;
    } source;
    void UpdateBrakes(float wheelSpeed, float brake);
    // `places` is the sum of the wheels' places, each times its weight; in the vehicle's axes.
    void UpdateSuspension(const Vec3& places, float weights, float largest);
    // `amount` is the sum of each tyre's dirt times its spin in rad/s, `pickup` the sum of the dirt alone.
    // `places` is the sum of the tyres' places, each times its share of `amount`.
    void UpdateDirtyTires(float amount, float pickup, const Vec3& places);
    // `effect` is a `SoundSlot` from `firstEffect` on; any other number is ignored.
    void TriggerEffectAt(int effect, int priority, float gain, float pitch, const Vec3& point);
    void TriggerEffect(int effect, int priority, float gain, float pitch);
    void TriggerBackfire();
    float GetEffectVolume(int effect) const;  // the volume that was asked for in this frame
    void Update();                            // plays what has been asked for
    void TakeChosenVolume();                  // the player's setting for his own vehicle or for the others

  private:
    struct EffectRequest {
        bool active = false;
        bool attention = false;  // the effect may be sounding, so it has to be looked after
        bool positioned = false;
        int32_t priority = 0;
        float volume = 0, pitch = 1;
        Vec3 position;  // vehicle's axes
    };

    void LoadSounds(bool temporary);
    EngineBank& GetBank() { return banks[inside ? insideSet : outsideSet]; }
    Vec3 ToWorld(const Vec3& point) const { return source.position + source.orientation * point; }
    float GetEngineVolume() const;
    void UpdateWhine();
    void PlayEffects(float ofEngine);

    bool inside = false;
    float revsPerSpeed = 0;  // 1 over the range of engine speeds, from idle to the maximum
    std::array<EffectRequest, SoundSlot::count> requests;
};

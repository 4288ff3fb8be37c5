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
        float rampSpeed = 10;                      // rad/s of the wheels, as the next two
        SoundBlend blend{60, 70}, fade{120, 140};  // from the low sample to the high, and on to silence
        float pressure = 0.125f;                   // of the pedal, for half the volume
    } brakes;
    float whineRampSpeed = 1200 * radPerSecPerRpmF;  // rad/s from which it has its full volume

    bool scrubIndividually = true;  // each tyre has its own sound
    // Its pitch: constant, by grip, by slip speed, by load.
    std::array<float, 4> scrubFrequency{1, -0.25f, 0.003f, -0.00001f};
};

class VehicleSound : public VehicleSoundSettings {
  public:
    enum Side : size_t { insideSet, outsideSet };

    VehicleSlot* slot = nullptr;
    std::array<EngineBank, 2> banks;  // by side
    float engineStartLength = 0;      // s of the sample in which it catches

    void Load(bool temporary);  // temporary: for a vehicle whose files are not there yet
    void Unload();
    void SetInside(bool on);  // as the driver hears it; ends what sounds
    bool IsInside() const { return inside; }
    void StopLoopingSounds();

    // From the vehicle's files.
    float maxEngineSpeed = 0, idleEngineSpeed = 0;  // rad/s
    void UpdateEngineScale();                       // after these have changed
    Vec3 enginePosition;                            // vehicle's axes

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
    // A tyre weighs its dirt times its spin in rad/s: `amount` in all, and `pickup` is the dirt alone.
    void UpdateDirtyTires(float amount, float pickup, const Vec3& places);
    // Effects are `SoundSlot`s; a number that is none is ignored.
    void TriggerEffectAt(int effect, int priority, float gain, float pitch, const Vec3& point);
    void TriggerEffect(int effect, int priority, float gain, float pitch);
    void TriggerBackfire();
    float GetEffectVolume(int effect) const;  // that it is asked to play at
    void Update();                            // plays all that
    void TakeChosenVolume();                  // of the player's own vehicle or of the others

  private:
    struct EffectRequest {
        bool active = false;
        bool attention = false;  // it may be sounding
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
    float revsPerSpeed = 0;  // 1 over the speeds from idle to the maximum
    std::array<EffectRequest, SoundSlot::count> requests;
};

// The sounds around the track: crowds, air horns, announcers, the pit horn and loops at a place. Each comes
// from an emitter; the track's camera file lists them. Main thread.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "sound/soundsystem.h"

class Instance;
class SampleFolders;
class SmartFile;

struct AmbientKind {
    enum : int32_t { invalid, crowd, airHorn, flare, announcer, pitHorn, generic, count };
};

class AmbientSoundEmitterBase {
  public:
    explicit AmbientSoundEmitterBase(float triggerInterval);
    virtual ~AmbientSoundEmitterBase() = default;

    virtual int32_t LoadFiles() { return 0; }  // 0 for success
    virtual void UnloadFiles() {}
    virtual int32_t Reset() { return 0; }                                  // at the start of a session
    virtual void SetAttenuation(float range, float shape, float ambient);  // only values above 0 count
    virtual void Trigger(float volume) = 0;
    void Tick(float seconds, float volume);
    [[nodiscard]] const Instance* GetInstance()
        const;  // none once the scene has removed the instance, as happens with vehicles

    int32_t kind = AmbientKind::invalid;
    Instance* instance = nullptr;  // to which the emitter is attached, if any
    Vec3 position;
    std::string file;  // from the track's folder or the sound folder's "Ambient"; may be empty
    Attenuation attenuation;
    float interval, countdown;  // s between two triggers, and to the next
};

// --- life ---
void AddAmbientFolders(SampleFolders& folders);
void LoadAmbientEmitters();
void ResetAmbientEmitters();
void UpdateAmbientSounds();
void DeleteAmbientSounds();

void TriggerPitHorn();
[[nodiscard]] float GetAmbientVolume();
[[nodiscard]] float GetCrowdExcitement();  // 0 to 1

// --- for the camera editor ---
// A new emitter with the usual attenuation for its kind. None for a kind that makes no sound, or when its
// sounds cannot be loaded.
AmbientSoundEmitterBase* CreateAmbientEmitterAt(int32_t kind, const Vec3& position,
                                                std::optional<std::string_view> file = {});
AmbientSoundEmitterBase* CreateAmbientEmitterForInstance(int32_t kind, Instance* instance,
                                                         std::optional<std::string_view> file = {});
void RemoveAmbientEmitter(const AmbientSoundEmitterBase* emitter);
[[nodiscard]] int32_t CountAmbientEmitters();
[[nodiscard]] int32_t IndexOfAmbientEmitter(const AmbientSoundEmitterBase* emitter);  // -1: not listed
// The emitter that comes `step` places later in the list, which goes round; the first one when `emitter` is
// not listed.
[[nodiscard]] AmbientSoundEmitterBase* GetAdjacentAmbientEmitter(const AmbientSoundEmitterBase* emitter,
                                                                 int32_t step);
[[nodiscard]] Attenuation GetDefaultAttenuation(int32_t kind);
[[nodiscard]] std::string_view AmbientKindName(int32_t kind);
[[nodiscard]] int32_t AmbientKindFromName(std::string_view name);
void WriteAmbientSoundBlocks(SmartFile& file);  // into the track's camera file

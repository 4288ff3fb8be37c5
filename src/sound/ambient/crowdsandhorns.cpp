/*
 * Plays the sounds around a track: crowds, air horns, an announcer, the pit horn and a generic
 * loop. An emitter is created by its kind and then has to load its files; after that Tick counts
 * down and calls Trigger, where each kind decides what to play at its position. Loading gives 0
 * when the emitter can be used and 1 when a sound it depends on is missing. The crowd and the air
 * horns also follow the spectators' excitement.
 */
#include "sound/ambient/crowdsandhorns.h"

#include "content/catalogue/trackcatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "platform/system.h"
#include "racecontrol/sessiontypes.h"
#include "racecontrol/vehiclescoring.h"
#include "sound/chance.h"
#include "sound/vehiclesound.h"
#include "vehicle/vehicle.h"

// The random extra wait keeps emitters that were made together from triggering in step.
// `countdown` is computed from `interval`, which must therefore be declared before it.
AmbientSoundEmitterBase::AmbientSoundEmitterBase(float triggerInterval)
    : interval(triggerInterval), countdown(interval + 1.5f * chance::Unit()) {}

// A value of zero or less leaves the present one as it is.
void AmbientSoundEmitterBase::SetAttenuation(float range, float shape, float ambient) {
    if (range > 0) attenuation.range = range;
    if (shape > 0) attenuation.shape = shape;
    if (ambient > 0) attenuation.ambient = ambient;
}

void AmbientSoundEmitterBase::Tick(float seconds, float volume) {
    countdown -= seconds;
    if (countdown > 0) return;
    // Starts afresh without carrying over the overshoot, so a long tick triggers just once.
    countdown = interval;
    Trigger(volume);
}

std::string MakeAmbientPath(std::string_view name) {
    return MakePath(Folder::sounds, "Ambient\\") + std::string(name);
}

namespace {

using beepSoundSystem::beepSound;

constexpr int32_t faint = 0, ordinary = 2;  // priorities
// A random start keeps crowds that share a recording from sounding in unison.
constexpr int32_t anywhereInTheLoop = beepSound::noDoppler | beepSound::randomStart;

// An emitter with up to three sounds, any of which may be missing.
class Emitter : public AmbientSoundEmitterBase {
  public:
    using AmbientSoundEmitterBase::AmbientSoundEmitterBase;

    // Leaves three null pointers, which Play, Stop and IsPlaying allow for.
    void UnloadFiles() override { sounds = {}; }
    void SetAttenuation(float range, float shape, float ambient) override {
        AmbientSoundEmitterBase::SetAttenuation(range, shape, ambient);
        // Each loaded sound has its own attenuation, so a change has to be passed on. Load does
        // the same for a new sound, so attenuation may be set before or after loading.
        for (const SoundPointer& sound : sounds)
            if (sound) sound->attenuation = attenuation;
    }

  protected:
    bool Load(size_t i, std::string_view name, int32_t loop, int32_t flags = beepSound::noDoppler) {
        const TrackEntry* const track = GetCurrentTrackEntry();  // its folder may hold sounds of its own
        const std::string own = track ? std::string(StripToFolder(track->path)).append(name) : "";
        // A file in the track's folder takes the place of the common one of the same name.
        sounds[i] = LoadSound(platform::FileExists(own) ? own : MakeAmbientPath(name), 1, loop, flags);
        if (sounds[i]) sounds[i]->attenuation = attenuation;
        // A missing file is merely reported; the caller decides whether the emitter can do without
        // it.
        return sounds[i] != nullptr;
    }
    void Play(size_t i, int32_t priority, float volume, bool startNow = true) {
        if (sounds[i]) sounds[i]->Play(priority, position, {}, volume, 1, startNow);
    }
    void Stop(size_t i) {
        if (sounds[i]) sounds[i]->Stop();
    }
    bool IsPlaying(size_t i) const { return sounds[i] && sounds[i]->IsPlaying(); }

    static constexpr size_t soundCount = 3;

  private:
    std::array<SoundPointer, soundCount> sounds;
};

class AmbientSoundGeneric : public Emitter {
  public:
    AmbientSoundGeneric() : Emitter(1) { file = "announcer_1.wav"; }
    // The name from the constructor is a default; an emitter whose file name has been emptied
    // fails to load.
    int32_t LoadFiles() override { return !file.empty() && Load(0, file, beepSound::loop) ? 0 : 1; }
    void Trigger(float volume) override { Play(0, ordinary, volume, false); }
};

// The horn sounds only when `TriggerPitHorn` cuts its countdown short.
class AmbientSoundPitHorn : public Emitter {
  public:
    AmbientSoundPitHorn() : Emitter(neverTime / 2) {}
    int32_t LoadFiles() override {
        Load(0, "pithorn.wav", beepSound::once);
        // Succeeds even without the file: the horn is then silent.
        return 0;
    }
    void Trigger(float volume) override { Play(0, ordinary, volume); }
};

class AmbientSoundAirHorns : public Emitter {
  public:
    AmbientSoundAirHorns() : Emitter(1) {}
    int32_t LoadFiles() override {
        // A missing file is accepted and leaves a gap; when the draw falls on it, no horn sounds
        // that time.
        for (size_t i = 0; i < soundCount; ++i)
            Load(i, FormatText("air_horns_%zu.wav", i + 1), beepSound::once);
        return 0;
    }
    void Trigger(float volume) override {
        constexpr float chanceWhenExcited = 0.15f;
        if (game->GetSession() == SessionNumber::testDay) return;
        // Drawn once a second: at an excitement of 0.4 the chance is 0.06, about one horn in 17 s
        // while none is playing.
        if (chance::Unit() >= GetCrowdExcitement() * chanceWhenExcited) return;
        // One horn at a time: the next waits until all three sounds are silent.
        if (!IsPlaying(0) && !IsPlaying(1) && !IsPlaying(2)) Play(chance::Below(soundCount), faint, volume);
    }
};

class AmbientSoundAnnouncer : public Emitter {
  public:
    AmbientSoundAnnouncer() : Emitter(5) {}
    int32_t LoadFiles() override {
        for (size_t i = 0; i < soundCount; ++i) {
            // The announcer needs all three recordings. If one is missing, those already loaded
            // are released and loading fails.
            if (Load(i, FormatText("announcer_%zu.wav", i + 1), beepSound::once)) continue;
            UnloadFiles();
            return 1;
        }
        return 0;
    }
    void Trigger(float volume) override {
        // When the volume is gone the sound is cut off in the middle.
        if (volume <= 0) Stop(current);
        if (IsPlaying(current)) return;  // a sound is played to its end
        // Goes round the recordings in order from a random one. It moves on during the grid walk
        // too, although nothing is played then.
        current = (current + 1) % soundCount;
        if (game->GetSessionPhase() != SessionPhase::gridWalk) Play(current, faint, volume);
    }

  private:
    size_t current = chance::Below(soundCount);
};

class AmbientSoundCrowd : public Emitter {
  public:
    AmbientSoundCrowd() : Emitter(1) {}
    int32_t LoadFiles() override {
        // The stem of three file names: "fans_heavy" stands for fans_heavy.wav,
        // fans_heavy_cheer.wav and fans_heavy_bad.wav. A given file name takes precedence over the
        // choice by session.
        const std::string name(!file.empty()           ? StripExtension(file)
                               : game->IsRaceSession() ? "fans_heavy"
                               : IsQualifyingSession() ? "fans_normal"
                                                       : "fans_light");
        cheerLevel = 0;
        Load(cheer, name + "_cheer.wav", beepSound::loop, anywhereInTheLoop);
        Load(bad, name + "_bad.wav", beepSound::loop, anywhereInTheLoop);
        // The base sound alone decides success; a crowd can do without the other two.
        return Load(base, name + ".wav", beepSound::loop, anywhereInTheLoop) ? 0 : 1;
    }
    // The default recordings depend on the session, so they are chosen and loaded anew.
    int32_t Reset() override {
        UnloadFiles();
        return LoadFiles();
    }
    void Trigger(float volume) override {
        constexpr float noticed = 0.1f, largestStep = 0.1f;
        const float interest = GetInterest();
        // An interest of 0.5 gives a goal of 0.4, which the cheering reaches from silence in four
        // triggers, about 4 s. The cap is needed because several cars together can exceed 1.
        const float goal = interest > noticed ? std::min(interest * 0.8f, 1.f) : 0;
        cheerLevel = std::clamp(goal, cheerLevel - largestStep, cheerLevel + largestStep);
        if (!HasSpectators()) return;
        // The two loops are cross-faded: at a cheer level of 0.4 and an excitement of 0.5 the base
        // plays at 0.3 of the volume and the cheering at 0.4. Excitement does not scale the
        // cheering.
        Play(base, ordinary, (1 - cheerLevel) * GetCrowdExcitement() * volume);
        Play(cheer, ordinary, cheerLevel * volume);
        Stop(bad);
    }

  private:
    // Indices into the emitter's sounds.
    enum Sound : size_t { base, cheer, bad };

    // How interesting the cars are that drive past: nearly 1 for the leader, 0 for the last.
    float GetInterest() const {
        constexpr float slowest = 5;  // m/s
        // Keeps the cars' positions and places from changing while they are added up.
        const StepLock lock;
        const int count = dynMan->GetActiveCount();
        int sum = 0;
        for (int i = 0; const VehicleSlot* slot = dynMan->GetSlot(i); ++i) {
            const VehicleSound::Source& car = slot->vehicle->sound->source;
            // Cars out of earshot or standing about do not count. With 20 cars the leader adds 19
            // and the last none, so the leader alone gives 0.95 and the first two together 37 / 20
            // = 1.85.
            if ((car.position - position).Length() <= attenuation.range && car.velocity.Length() > slowest)
                sum += count - slot->scoring->place;
        }
        // Without active cars there is nothing to divide by.
        return count > 0 ? float(sum) / float(count) : 0;
    }

    static bool HasSpectators() {
        const GameModeSettings& mode = playerFile->Current();
        // A weekend of practice alone, with no qualifying and no race, draws no crowd; nor does a
        // test day.
        const bool onlyPractice =
            playerFile->runPractice1 && mode.numQualSessions == 0 && mode.numRaceSessions == 0;
        return game->GetSession() != SessionNumber::testDay && !onlyPractice;
    }

    float cheerLevel = 0;  // 0 to 1
};

}  // namespace

// Gives null for an unknown kind. The new emitter has no sounds until its files are loaded.
std::unique_ptr<AmbientSoundEmitterBase> CreateAmbientEmitter(int32_t kind) {
    switch (kind) {
        case AmbientKind::crowd:
            return std::make_unique<AmbientSoundCrowd>();
        case AmbientKind::airHorn:
            return std::make_unique<AmbientSoundAirHorns>();
        case AmbientKind::announcer:
            return std::make_unique<AmbientSoundAnnouncer>();
        case AmbientKind::pitHorn:
            return std::make_unique<AmbientSoundPitHorn>();
        case AmbientKind::generic:
            return std::make_unique<AmbientSoundGeneric>();
        default:
            return nullptr;
    }
}

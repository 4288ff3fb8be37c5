// The sounds that a vehicle asks for while it moves: tyres, wind, starter and fire; gear shifts and
// backfires.
#include "vehicle/soundcues.h"

#include "foundation/random.h"
#include "game/events/effectevents.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "sound/vehiclesound.h"
#include "vehicle/vehicle.h"
#include "world/terrainmaterial.h"

namespace {

// Turns the state of a vehicle into sounds in two ways. CollectSurfaceEffects empties the frame's
// cue list and fills it anew, grouping the wheels by the sound of their surfaces and merging each
// group in a Chorus. Shifts and backfires go to the event queue instead, with the index of the
// vehicle's slot. The wheel states it reads come from the vehicle's step, so the cues show the
// latest step.
enum Group { background = 1, foreground = 2 };

void AddCue(FrameState& frame, const SoundCue& cue) {
    // When the list is full, further cues are dropped silently, so the order of calls in
    // CollectSurfaceEffects decides which sounds are lost.
    if (frame.cues.size() < FrameState::maxCues) frame.cues.push_back(cue);
}
void AddCue(Vehicle& car, const SoundCue& cue) { AddCue(car.frameState, cue); }

// Wheels that make one sound together. It is as loud as the loudest of them. Its place and pitch are means,
// in which louder wheels count more.
class Chorus {
  public:
    void Add(const VehicleWheelState& wheel, float volume, float pitch) {
        // Written this way round, the test also turns away NaN, which would spoil the sums for
        // every wheel.
        if (!(volume > 0)) return;
        loudest = std::max(loudest, volume), sum += volume;
        pitches += pitch * volume, places += wheel.wheelPosition * volume;
    }
    void Sound(Vehicle& car, int32_t kind, Group group, float scale, float most = FLT_MAX) const {
        constexpr float audible = 0.001f;
        // An empty chorus stops here, which also keeps the divisions by `sum` from dividing by 0.
        // Volumes of 0.6 and 0.2 with pitches of 1 and 1.4 sound at 0.6 with a pitch of 0.88 / 0.8
        // = 1.1.
        if (loudest > audible)
            AddCue(car, {kind, group, std::min(loudest * scale, most), pitches / sum, true, places / sum});
    }

  private:
    float loudest = 0, sum = 0, pitches = 0;
    Vec3 places;
};

// The sound of tyres near their limit on a hard surface: loudest when about half of the patch still grips.
void UpdateRumbleEffects(Vehicle& car) {
    const VehicleSound& sound = *car.sound;
    Chorus all;
    for (size_t i = 0; i < car.wheels.size(); ++i) {
        const VehicleWheelState& wheel = car.wheels[i];
        const float grip = wheel.saturation;
        if (!wheel.surface || wheel.surface->secondSound != SoundSlot::skid || grip <= -0.22f ||
            grip >= 0.81f)
            continue;
        // Rises from 0 at a grip of -0.22 to 1 at 0.47 and falls back to 0 at 0.81. The next line
        // rounds off the corners: a grip of 0.64 gives 0.5, which stays (3 - 1) * 0.25 = 0.5.
        const float near = grip > 0.47f ? (0.81f - grip) / 0.34f : 1 - (0.47f - grip) / 0.69f;
        const float volume = (3 - 2 * near) * near * near * wheel.load * playerFile->vehicleScrubbingVolMult;
        const auto& c = sound.scrubFrequency;
        // Stays empty, and therefore silent, when the wheels sound together; `all` stays empty
        // when they sound one by one.
        Chorus own;
        (sound.scrubIndividually ? own : all)
            .Add(wheel, volume, c[0] + c[1] * grip + c[2] * wheel.slipSpeed + c[3] * wheel.load);
        own.Sound(car, SoundSlot::tireScrub + int32_t(i), foreground, playerFile->tireVolumeRatio);
    }
    all.Sound(car, SoundSlot::tireScrub, foreground, playerFile->tireVolumeRatio);
}

void AddSurfaceEffect(Vehicle& car, int32_t kind) {
    const bool hasModel = car.controlMode == localPhysics;
    // ForEachKind passes each kind once, so the scrub is added no more than once per collection.
    if (hasModel && kind == SoundSlot::skid) UpdateRumbleEffects(car);
    // Cars without a model start to skid only at a lower saturation, and have no scrub sound
    // before it.
    const float threshold = hasModel ? 0.83f : 0.5f;
    Chorus chorus;
    for (const VehicleWheelState& wheel : car.wheels)
        if (wheel.surface && wheel.surface->secondSound == kind && wheel.saturation < threshold)
            chorus.Add(wheel,
                       (threshold - wheel.saturation) * wheel.load * playerFile->vehicleSkiddingVolMult,
                       wheel.slipSpeed * playerFile->vehicleSkiddingFreqSpeed +
                           wheel.saturation * playerFile->vehicleSkiddingFreqGrip + 1.05f);
    chorus.Sound(car, kind, foreground, playerFile->tireVolumeRatio);
}

void AddRollingEffect(Vehicle& car, int32_t kind) {
    const float speed = car.GetSpeed();
    const float perLoad =
        std::min<float>(speed, playerFile->vehicleRoadnoiseVolSpeed) * playerFile->vehicleRoadnoiseVolMult;
    const float pitch = speed * playerFile->vehicleRoadnoiseFreqMult + playerFile->vehicleRoadnoiseFreqMin;
    Chorus chorus;
    for (const VehicleWheelState& wheel : car.wheels)
        if (wheel.surface && wheel.surface->roadSound == kind) chorus.Add(wheel, wheel.load * perLoad, pitch);
    // The last argument caps the volume at 1, however heavy the load.
    chorus.Sound(car, kind, background, 1, 1);
}

// Calls `add` once for each different sound of the surfaces under the wheels.
void ForEachKind(Vehicle& car, int32_t TerrainMaterial::*sound, void (*add)(Vehicle&, int32_t)) {
    for (auto wheel = car.wheels.begin(); wheel != car.wheels.end(); ++wheel) {
        if (!wheel->surface) continue;
        const int32_t kind = wheel->surface->*sound;
        const auto hasIt = [&](const VehicleWheelState& other) {
            return other.surface && other.surface->*sound == kind;
        };
        // Looks only at the wheels before this one, so the first wheel with a sound speaks for the
        // rest. Sounds 3, 3, 7, 3 call `add` for 3 and for 7.
        if (std::none_of(car.wheels.begin(), wheel, hasIt)) add(car, kind);
    }
}

bool IsStarterHeard(const Vehicle& car) {
    // The last starterTiming[2] seconds of the timer, which counts down, are no longer cranking.
    const bool cranking = car.starterTimer > std::max(car.starterTiming[2], 0.f);
    if (car.controlMode == localPhysics) return cranking || car.model->IsStarterRunning();
    // The starter falls silent in time for the sound of the engine catching.
    return cranking && car.controlMode == aiKinematic && car.starterTimer > car.sound->engineStartLength;
}

}  // namespace

void AddWindNoise(FrameState& frame, float airSpeed) {
    const float strength = std::min((airSpeed - 2) / 98, 1.f);
    // Has to be tested before squaring, which would make air speeds below 2 m/s audible again. At
    // 51 m/s the strength is 0.5 and the volume 0.25; from 100 m/s on it is 1.
    if (strength > 0)
        AddCue(frame,
               {SoundSlot::windNoise, background, strength * strength, airSpeed / 128 + 0.8f, false, {}});
}

void Vehicle::CollectSurfaceEffects(bool viewed) {
    frameState.cues.clear();
    // Tyres and wind are collected for a viewed vehicle only; fire, scraping and the starter for
    // any.
    if (viewed) {
        ForEachKind(*this, &TerrainMaterial::secondSound, AddSurfaceEffect);
        ForEachKind(*this, &TerrainMaterial::roadSound, AddRollingEffect);
        AddWindNoise(frameState, (wind - velocity).Length());
    }
    // An engine that is only marked to fail holds a negative value here and must not sound as if
    // it burned.
    if (const float flames = engineFailureEffects[2]; flames > 0)
        AddCue(*this, {SoundSlot::onFire, foreground, flames, 1, false, {}});
    if (scrape.intensity != 0)
        AddCue(*this, {SoundSlot::scraping, background, scrape.intensity, scrape.size, true, scrape.point});
    if (IsStarterHeard(*this)) AddCue(*this, {SoundSlot::engineStarter, foreground, 1, 1, false, {}});
}

// --- by events, which all players hear ------------------------------------------------------------

void Vehicle::PostSoundEvent(int priority, float level, uint8_t number, float pitch) const {
    const EventHandle event = eventQueues->stepB.AddEvent();
    FillEvent(*event, Delivery::repeated, EventCategory::vfx, float(game->GetSimTime()),
              VfxEvent::VehSoundStart, VehSoundStart{{priority, level, number, pitch}}, slot->index);
}

void Vehicle::PostShiftSound(bool up) {
    // Each direction has three sounds; `perVariant` is a third of the range of `RunTimeRandom`.
    constexpr int lastUpshiftSound = 30, lastDownshiftSound = 33, perVariant = 10923;
    const float pace = GetDrivenSpeedRatio(), revs = revLimit > 0 ? std::min(engineSpeed / revLimit, 1.f) : 0;
    // An upshift is louder at high revs, a downshift at high speed: revs of 0.8 give 0.56 + 0.3 =
    // 0.86 before the random part.
    const float level = 0.7f * (up ? revs : pace) + 0.3f + 0.05f * NextRandomSigned();
    const float pitch = 1 + (pace - 0.25f) / 2 + 0.05f * NextRandomSigned();
    PostSoundEvent(1, level,
                   uint8_t((up ? lastUpshiftSound : lastDownshiftSound) - RunTimeRandom() / perVariant),
                   pitch);
}

void Vehicle::PostBackfireEvent() {
    constexpr float pause = 2.5f;  // s
    const auto now = float(game->GetSimTime());
    // The absolute difference lets a clock that was set far back allow backfires again, instead of
    // silencing them until it catches up.
    if (std::fabs(now - lastBackfire) < pause) return;
    lastBackfire = now;
    eventQueues->stepB.AddEvent()->Init(Delivery::repeated, EventCategory::vfx, float(lastStepTime),
                                        VfxEvent::Backfire, 0, slot->index);
}

// What becomes of the particles from frame to frame: they drift, grow, fade, and give way to vehicles.
#include <algorithm>
#include <numbers>

#include "camera/cameramanager.h"
#include "camera/definitions/basecam.h"
#include "camera/replay/replayman.h"
#include "foundation/units.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "vehicle/vehicle.h"
#include "world/effects/effectsclock.h"
#include "world/effects/flowaroundvehicles.h"
#include "world/effects/reaction.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

// Moves, grows and fades the active particles of a reaction once per frame. `Update` picks a
// routine by type, and each routine passes `KeepParticles` a test that also does the work: it
// returns false to give the particle back. Smoke, spray and wet marks are computed afresh from
// their birth values and the effects clock, whereas bouncing particles carry their position and
// velocity on from step to step. Smoke, spray and sparks are then pushed clear of nearby vehicles,
// as the player's settings say.
FlowSphere GetFlowSphere() { return {playerFile->vehicleFlowRadius, playerFile->vehicleFlowOffset}; }

// The vehicles that may lie within `reach`, in x and in z.
std::span<const SpecialFX::FlowEntry> FindCandidates(const Vec3& position, float reach) {
    return specialFX->FindVehiclesNear(position.x + position.z, reach * std::numbers::sqrt2_v<float>);
}

// A square test seen from above: height plays no part, and a distance of exactly `reach` is
// outside.
bool IsWithin(const Vec3& a, const Vec3& b, float reach) {
    return std::abs(a.x - b.x) < reach && std::abs(a.z - b.z) < reach;
}

// The vehicles around which spray or sparks flow, by the profile's "Rainspray Flow" or "Spark Flow".
class VehicleChoice {
  public:
    explicit VehicleChoice(int32_t setting) : choice(setting), viewed(dynMan->GetViewedSlot()) {}
    bool IsEmpty() const { return choice == 0; }
    bool Includes(const Vehicle& vehicle) const {
        // The setting is a set of bits: 1 takes in the viewed vehicle, 2 the others, 3 both.
        return choice & (vehicle.slot == viewed ? theViewed : theOthers);
    }

  private:
    enum { theViewed = 1, theOthers = 2 };
    int32_t choice;
    const VehicleSlot* viewed;
};

template <class Counts>
void FlowAroundVehicles(const FlowSphere& sphere, const ReactionParticle& particle, Vec3& position,
                        Vec3& size, Counts counts) {
    // The candidates are looked up once, from the position before any push, while each test and
    // push works on the position that the previous push left.
    for (const SpecialFX::FlowEntry& near : FindCandidates(position, sphere.GetReach()))
        if (IsWithin(near.centre, position, sphere.GetReach()) && counts(*near.vehicle))
            sphere.PushOutOfFlowSphere(particle.groundNormal, near.centre, size.y, position);
}

// `step` may be negative when the effects clock runs back. The position moves with the old
// velocity before gravity changes it.
void FallAndBounce(ReactionParticle& particle, float step) {
    particle.position += particle.velocity * step;
    particle.velocity.y -= gravityF * step;
    const Vec3& normal = particle.groundNormal;
    const float depth = particle.groundOffset - Dot(particle.position, normal);
    if (depth <= 0) return;
    particle.position += normal * depth;
    // Mirrors the velocity at the plane, which needs a normal of length 1. Falling at 4 m/s onto
    // level ground turns into rising at 4, and the halving below leaves 2. A backward step takes
    // no speed away.
    particle.velocity -= normal * (2 * Dot(particle.velocity, normal));
    if (step >= 0) particle.velocity *= 0.5f;
}

constexpr float streakTime = 1.f / 32;  // s

// The box is the car's drawn body, and the distance is taken to the drawn car's reference
// position, not to the entry's centre. The streak goes along with the particle's position into the
// push.
void GlanceOffVehicles(const VehicleChoice& choice, ReactionParticle& particle) {
    constexpr float reach = 4;  // m
    for (const SpecialFX::FlowEntry& near : FindCandidates(particle.position, reach)) {
        const VehicleGraphics& car = *near.vehicle->graphics;
        if (choice.Includes(*near.vehicle) && IsWithin(car.referencePosition, particle.position, reach))
            PushOutOfVehicleBox(
                {car.body.position, car.body.orientation, car.bodyBounds.minimum, car.bodyBounds.maximum},
                particle.velocity * streakTime, particle.position);
    }
}

}  // namespace

template <class Keep>
void Reaction::KeepParticles(Keep keep) {
    // After a release `i` must stay, or the particle moved into the gap would miss this pass. The
    // loop relies on `ReleaseParticle` shortening the list, and `keep` must not change the list
    // itself.
    for (size_t i = 0; i < active.size();)
        if (keep(*active[i]))
            ++i;
        else
            ReleaseParticle(*active[i]);  // the last one takes its place in the list
}

void Reaction::Update() {
    if (active.empty()) return;
    const double time = GetEffectsTime();
    switch (type) {
        case RT_SPRAY:
        case RT_SPLASH:
            return UpdateSpray(time);
        case RT_SKID:
        case RT_SOFTSKID:
        case RT_WALLSKID:
            // Marks born later than the present replay time go, as happens when the replay jumps
            // back. Outside a replay this type of mark does not age.
            if (replayMan->replayLoaded)  // the marks of the live session outlast an instant replay
                KeepParticles([&](const ReactionParticle& mark) { return mark.birth <= time; });
            return;
        case RT_WETSKID:
            return UpdateWetSkids(time);
        case RT_PARTICLE:
        case RT_SPARK:
            return UpdateBouncing(time);
        default:
            // Relies on the order of the enum, in which the kinds of smoke come first, up to the
            // flames. Grooves lie beyond them and need no update.
            if (type <= RT_FLAMES) UpdateSmoke(time);
    }
}

void Reaction::Show(const ReactionParticle& particle, const Vec3& position, const Vec3& size,
                    uint32_t color) {
    system->SetParticlePosition(particle.index, position);
    system->SetParticleScale(particle.index, size);
    system->SetParticleColor(particle.index, color);
}

void Reaction::UpdateSmoke(double time) {
    const FlowSphere sphere = GetFlowSphere();
    const bool aroundOthers = playerFile->smokeFlow;
    KeepParticles([&](const ReactionParticle& particle) {
        // This also fails before the birth, so a clock that runs back removes particles that have
        // not been emitted yet.
        if (!particle.IsAliveAt(time)) return false;
        const auto age = float(time - particle.birth);
        Vec3 position = particle.position + particle.velocity * age;
        position.y -= suspensionFactor * gravityF * age * age;
        // With a growth of 2, a `sizeFactor` of 1.5 and an age of 3 s, the cloud is 9 m larger
        // than `scale`.
        Vec3 size = scale + growth * (particle.sizeFactor * age);
        if (particle.owner != ReactionParticle::noOwner)
            FlowAroundVehicles(sphere, particle, position, size, [&](const Vehicle& vehicle) {
                // With the setting on, smoke flows around every candidate but its owner; with it
                // off, around its owner alone.
                return (vehicle.slot->index != particle.owner) == aroundOthers;
            });
        Show(particle, position, size, particle.GetEnvelopeColor(age));
        return true;
    });
}

void Reaction::UpdateSpray(double time) {
    const FlowSphere sphere = GetFlowSphere();
    const VehicleChoice choice(playerFile->rainsprayFlow);
    KeepParticles([&](const ReactionParticle& particle) {
        if (!particle.IsAliveAt(time)) return false;
        const auto age = float(time - particle.birth);
        // A power below 1 makes spray swell quickly and then slow down: with 0.25, half of the
        // growth is reached when `age * inverseDuration` is 1/16.
        Vec3 size =
            scale + (growth + growthVelocity * particle.speed) * std::pow(age * inverseDuration, power);
        Vec3 position = particle.position + particle.velocity * age;
        // `EmitMoving` stored a point on the ground, so the centre is lifted by half the present
        // height. This comes before the push, which needs the real centre.
        position.y += size.y / 2;
        if (!choice.IsEmpty())
            FlowAroundVehicles(sphere, particle, position, size,
                               [&](const Vehicle& vehicle) { return choice.Includes(vehicle); });
        Show(particle, position, size, particle.GetEnvelopeColor(age));
        return true;
    });
}

void Reaction::UpdateWetSkids(double time) {
    KeepParticles([&](const ReactionParticle& mark) {
        if (!mark.IsAliveAt(time)) return false;
        // Opacity falls in a straight line: an end that began at 0.6 has 0.35 left when `faded` is
        // 0.25, and is gone at 0.6.
        const float faded = float(time - mark.birth) * inverseDuration;
        const auto fade = [&](float opacity) {
            return WhiteWithAlpha(std::max(opacity - faded, 0.f) * opaqueMark);
        };
        const uint32_t rear = fade(mark.rearOpacity), front = fade(mark.frontOpacity);
        // The order of the corners must match that in `AddSkidQuad`.
        for (int corner = 0; const uint32_t color : {rear, front, front, rear})
            system->SetVertexColor(mark.index, corner++, color);
        // A mark goes as soon as both ends round to an alpha of 0, which may be well before its
        // death.
        return (rear | front) >> 24 != 0;
    });
}

void Reaction::UpdateBouncing(double time) {
    const oxaCam::oxaBaseCam* camera = cameraManager->GetActiveCamera();
    // Without a camera nothing moves and nothing is released in this frame.
    if (!camera) return;
    constexpr float longestStep = 0.2f;  // s
    // After a frame of 0.5 s, particles other than sparks move on by 0.2 s only, while sparks take
    // the whole step.
    const float step =
        type == RT_SPARK ? GetEffectsStep() : std::clamp(GetEffectsStep(), -longestStep, longestStep);
    const VehicleChoice choice(playerFile->sparkFlow);
    KeepParticles([&](ReactionParticle& particle) {
        if (!particle.IsAliveAt(time)) return false;
        FallAndBounce(particle, step);
        if (!choice.IsEmpty()) GlanceOffVehicles(choice, particle);
        // The streak shows motion relative to the camera: a spark that keeps pace with it has no
        // length. It comes last, so that it is drawn from the corrected position.
        if (type == RT_SPARK)
            SetStreakQuad(particle, (particle.velocity - camera->running.velocity) * streakTime);
        return true;
    });
}

void Reaction::SetStreakQuad(const ReactionParticle& particle, const Vec3& streak) {
    Vec3 across = Cross(streak, particle.direction).Normalized();
    // A streak along `direction` gives no sideways axis, so the vertical stands in and the quad
    // keeps its width.
    if (across == Vec3{}) across = {0, 1, 0};
    across *= scale.y / 2;
    for (int corner = 0; const Vec3& offset : {-across, across, across - streak, -across - streak})
        system->SetVertex(particle.index, corner++, particle.position + offset, particle.color);
}

// Emits single particles.
#include <algorithm>

#include "collision/trackheight.h"
#include "world/effects/effectsclock.h"
#include "world/effects/reaction.h"

namespace {

// Sets single particles going. Each emitter takes one through `Launch`, which copies the start and
// works out the end and the strength, and then fits it to the ground that `FindGround` reports.
// Smoke and spray get their state at birth here, and the update pass derives their later positions
// from it.
struct Ground {
    float height;
    Vec3 normal;
};

Ground FindGround(const Vec3& point) {
    constexpr float range = 0.25f;  // m
    // Where the query finds nothing, level ground `range` below the point stands in, so callers
    // always get a plane.
    const GroundHit hit = QueryTrackGroundHeight(Vec3d(point), range);
    return hit ? Ground{float(hit.height), Vec3(hit.normal)} : Ground{point.y - range, {0, 1, 0}};
}

}  // namespace

ReactionParticle& Reaction::Launch(const ParticleStart& start) {
    ReactionParticle& particle = AcquireParticle();
    particle.birth = start.time;
    // The phases are measured in age times rate, so a rate of 2 halves the life.
    particle.death = start.time + particle.decayEnd / start.envelopeRate;
    particle.envelopeRate = start.envelopeRate;
    particle.position = start.position;
    particle.velocity = start.velocity;
    particle.owner = start.owner;
    particle.maxAlpha = (NextEffectsUnit() * 64 + 190) * start.strength;
    return particle;
}

// A cloud rises as fast as it grows, so that it never reaches into the ground.
void Reaction::EmitAt(const ParticleStart& start, Footing footing) {
    if (particles.empty()) return;
    ReactionParticle& particle = Launch(start);
    const Ground ground = FindGround(start.position);
    particle.groundNormal = ground.normal;
    const float lowest = ground.height + scale.y / 2, rise = particle.sizeFactor * growth.y / 2;
    if (footing == onGround) {
        particle.position.y = lowest;
        particle.velocity.y = rise;
    } else {
        const float life = particle.decayEnd / particle.envelopeRate;
        particle.position.y = std::max(start.position.y, lowest);
        // Chosen so that by the end of its life the centre has climbed to `lowest` plus `rise`
        // times `life`. A cloud that starts higher needs less speed.
        if (life > 0)
            particle.velocity.y = std::max(start.velocity.y, rise - (particle.position.y - lowest) / life);
    }
    Show(particle, particle.position, scale, WhiteWithAlpha(0));
}

void Reaction::EmitMoving(const ParticleStart& start) {
    const float speed = start.velocity.Length();
    // The offset below divides by the speed, so slow sources must leave here.
    if (particles.empty() || speed < 1) return;
    ReactionParticle& particle = Launch(start);
    // With a `rampSpeed` of 16, a source at 8 m/s misses 0.5 and keeps 0.75 of its alpha.
    const float missing = std::max(1 - speed / rampSpeed, 0.f);
    particle.maxAlpha *= 1 - missing * missing;
    particle.position += start.velocity * (offsetVelocity / speed);
    const Ground ground = FindGround(particle.position);
    particle.position.y = ground.height;
    particle.groundNormal = ground.normal;
    particle.velocity *= driftMultiplier;
    particle.speed = speed;
    Show(particle, particle.position, scale, WhiteWithAlpha(0));
}

void Reaction::EmitBouncing(const ParticleStart& start) {
    if (particles.empty()) return;
    ReactionParticle& particle = Launch(start);
    const Ground ground = FindGround(start.position);
    particle.groundNormal = ground.normal;
    // `FallAndBounce` measures depth against this plane.
    particle.groundOffset = Dot({start.position.x, ground.height, start.position.z}, ground.normal);
}

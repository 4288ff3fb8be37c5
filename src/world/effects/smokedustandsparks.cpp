// When and where engines and wheels give off their particles and marks.
#include "world/effects/smokeandskids.h"

#include <algorithm>

#include "game/settings/plrfile.h"
#include "world/effects/effectsclock.h"
#include "world/effects/reaction.h"
#include "world/specialfx.h"

namespace {

// How fast the puffs of a trail fade, one after the other. Most fade soon; the longer a puff lasts, the rarer
// it is.
constexpr float smokeRates[] = {0.6f, 6.1f, 5.0f, 6.1f, 3.9f, 6.1f, 5.0f, 6.1f, 2.8f, 6.1f, 5.0f,
                                6.1f, 3.9f, 6.1f, 5.0f, 6.1f, 1.7f, 6.1f, 5.0f, 6.1f, 3.9f, 6.1f,
                                5.0f, 6.1f, 2.8f, 6.1f, 5.0f, 6.1f, 3.9f, 6.1f, 5.0f, 6.1f};
constexpr float flameRates[] = {1.7f, 2.8f, 1.7f, 3.9f};
constexpr float sprayRates[] = {1.4f, 2.8f, 1.4f, 4.2f};

struct PuffKind {
    float spacing;  // times the usual one
    float jitter;   // m
    std::span<const float> rates;
    Reaction::Footing footing;
    float lift;  // m/s
};
constexpr PuffKind engineSmoke{1, 0.25f, smokeRates, Reaction::aboveGround, 0.25f};
constexpr PuffKind engineFlames{0.3f, 0.15f, flameRates, Reaction::aboveGround, 0.25f};
constexpr PuffKind wheelDust{3, 0.25f, smokeRates, Reaction::onGround, 0};
constexpr PuffKind wheelSmoke{1, 0.25f, smokeRates, Reaction::onGround, 0};
constexpr float sprayJitter = 0.25f;                      // m
constexpr float sparkSpacing = 0.3f, sparkJitter = 0.1f;  // times the usual spacing; m
constexpr float mostSparks = 4;                           // at once

// How far two puffs are apart: the next one is due when either the time or the distance has passed.
struct Spacing {
    float time, distanceSquared;  // s, m2
};

Spacing GetSpacing() {
    switch (playerFile->specialFX.current) {
        case 2:
            return {0.13888888f, 4.938271f};
        case 3:
            return {0.08333333f, 1.7777777f};
        case 4:
            return {0.05f, 0.64f};
        default:
            return {0.23148148f, 13.71742f};
    }
}

// Chooses the owner of a particle. With "Smoke Flow" a particle flows around all vehicles but its owner,
// without it around its owner alone.
int32_t ChooseOwner(bool aroundEmitter, int32_t slot) {
    if (playerFile->smokeFlow) return aroundEmitter ? ReactionParticle::everyVehicle : slot;
    return aroundEmitter ? slot : ReactionParticle::noOwner;
}

Vec3 Jitter(const Vec3& point, float range) {
    return point + Vec3{NextEffectsSigned() * range, 0, NextEffectsSigned() * range};
}

// The moments at which a puff may be due: the emission's own, and a few just before it.
std::array<SpecialFX::Emission, 4> GetSubSteps(const SpecialFX::Emission& emission) {
    constexpr float length = 0.005f;  // s
    std::array<SpecialFX::Emission, 4> steps;
    for (size_t i = 0; i < steps.size(); ++i) {
        const float before = float(steps.size() - 1 - i) * length;
        steps[i] = {emission.time - before, emission.point - emission.velocity * before, emission.velocity,
                    emission.slot};
    }
    return steps;
}

bool TakeTurn(PuffSource& source, float spacingFactor, const SpecialFX::Emission& at) {
    const Spacing spacing = GetSpacing();
    const Vec3 moved = at.point - source.lastPosition;
    if (std::abs(at.time - source.lastTime) <= spacing.time * spacingFactor &&
        moved.x * moved.x + moved.z * moved.z <= spacing.distanceSquared * spacingFactor * spacingFactor)
        return false;
    source.lastTime = at.time, source.lastPosition = at.point;
    return true;
}

void PuffIfDue(Reaction* reaction, const PuffKind& kind, PuffSource& source, float strength,
               const SpecialFX::Emission& at, int32_t owner) {
    if (!reaction || !(strength > 0) || !TakeTurn(source, kind.spacing, at)) return;
    reaction->EmitAt({at.time, Jitter(at.point, kind.jitter),
                      at.velocity * reaction->driftMultiplier + Vec3{0, kind.lift, 0}, strength, owner,
                      kind.rates[++source.counter % kind.rates.size()]},
                     kind.footing);
}

}  // namespace

void SpecialFX::EmitEngineEffects(EngineEmitter& engine, const Emission& emission) {
    const int32_t owner = ChooseOwner(playerFile->engineEmitterFlow, emission.slot);
    for (const Emission& at : GetSubSteps(emission)) {
        PuffIfDue(whiteSmoke, engineSmoke, engine.whiteSmoke, engine.whiteSmoke.amount, at, owner);
        PuffIfDue(blackSmoke, engineSmoke, engine.blackSmoke, engine.blackSmoke.amount, at, owner);
        PuffIfDue(flames, engineFlames, engine.flames, engine.flames.amount, at, owner);
    }
}

void SpecialFX::EmitTireEffects(WheelEmitter& wheel, const TerrainMaterial& ground,
                                const Emission& emission) {
    if (!AreEffectsLaid()) return;
    const int32_t owner = ChooseOwner(playerFile->tireEmitterFlow, emission.slot);
    const float dust = std::min(1.f, wheel.dust.amount * ground.topSpeedFactor);
    for (const Emission& at : GetSubSteps(emission))
        for (const int index : ground.reactions) {
            Reaction* reaction = &reactions[size_t(index)];
            if (reaction->type == RT_DUST) PuffIfDue(reaction, wheelDust, wheel.dust, dust, at, owner);
            if (reaction->type == RT_DIRT)
                PuffIfDue(reaction, wheelSmoke, wheel.dirt, wheel.dirt.amount, at, owner);
            if (reaction->type == RT_TIRESMOKE)
                PuffIfDue(reaction, wheelSmoke, wheel.tireSmoke, wheel.tireSmoke.amount, at, owner);
        }
    if (wheel.spray <= 0) return;
    for (const int index : ground.reactions)
        if (Reaction& reaction = reactions[size_t(index)];
            reaction.type == RT_SPRAY || reaction.type == RT_SPLASH)
            reaction.EmitMoving({emission.time, Jitter(emission.point, sprayJitter), emission.velocity,
                                 wheel.spray, emission.slot,
                                 sprayRates[++wheel.sprayCounter % std::size(sprayRates)]});
}

void SparkEmitter::Emit(const TerrainMaterial& ground, const SpecialFX::Emission& emission) {
    constexpr float scatter = 1.5f;  // m/s
    Reaction* const sparks = specialFX->sparks;
    if (!sparks || !ground.sparks || !AreEffectsLaid()) return;
    for (const SpecialFX::Emission& at : GetSubSteps(emission)) {
        if (!TakeTurn(source, sparkSpacing, at)) continue;
        for (float left = std::min(source.amount, 1.f) * mostSparks; left > 0; --left) {
            const Vec3 scattered{NextEffectsSigned(), NextEffectsSigned(), NextEffectsSigned()};
            sparks->EmitBouncing({at.time, Jitter(at.point, sparkJitter), velocity + scattered * scatter});
        }
    }
}

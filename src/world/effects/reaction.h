// What a surface or an event gives off: one kind of particles, as a REACTION line of the terrain data file
// describes it.
#pragma once

#include <cstdint>
#include <vector>

#include "foundation/vector.h"
#include "scene/effects/particlesystem.h"

class ConfigLine;

enum ReactionType : int32_t {
    RT_DUST,
    RT_DIRT,
    RT_WHITESMOKE,
    RT_TIRESMOKE,
    RT_BLACKSMOKE,
    RT_FLAMES,
    RT_SPRAY,
    RT_SPLASH,
    RT_SKID,
    RT_SOFTSKID,
    RT_WETSKID,
    RT_GROOVE,
    RT_WETGROOVE,
    RT_PARTICLE,
    RT_SPARK,
    RT_WALLSKID,
    noReaction,
};

// How the particles of a reaction move, grow and fade.
struct ReactionBehaviour {
    struct Envelope {  // s of fading in, staying and fading out
        float attack = 3, sustain = 3, decay = 3;
        friend bool operator==(const Envelope&, const Envelope&) = default;
    };

    float suspensionFactor = 0;    // the share of gravity that pulls at the particles
    float driftMultiplier = 0.1f;  // the share of their source's velocity that the particles keep
    Vec3 scale{1, 1, 1};           // m
    // m. Smoke grows by `growth` in each second. Spray grows by `growth` in its whole life, and by
    // `growthVelocity` more for each m/s of its source's speed.
    Vec3 growth, growthVelocity;
    float duration = 10;  // s
    Envelope envelope;
    // The share of particles that live for only a part of their time, and that part as a share.
    float distributionChance = 0, distributionFactor = 1;
    float power = 0.25f;       // the power of a particle's age with which spray grows
    float rampSpeed = 16;      // m/s at which spray has its whole strength
    float offsetVelocity = 0;  // not a velocity: spray begins so many m ahead of its source
};

struct ReactionParticle {
    static constexpr int32_t noOwner = -1, everyVehicle = 104;

    int32_t index = -1;           // in the particle system
    int32_t place = -1;           // in the active list
    double birth = 0, death = 0;  // s of the effects clock
    float envelopeRate = 1;
    float attackEnd = 0, sustainEnd = 0, decayEnd = 0;  // ends of the phases: age in s, times `envelopeRate`
    float inverseAttack = 0, inverseDecay = 0;
    float maxAlpha = 0;
    Vec3 position, velocity;  // at its birth; for sparks and bouncing particles, at present
    int32_t owner = noOwner;  // the slot that decides around which vehicles it flows
    Vec3 direction, groundNormal{0, 1, 0};
    uint32_t color = 0;
    float groundOffset = 0;                   // m along the normal, of the plane that it bounces on
    float sizeFactor = 1;                     // smoke grows so many times as fast as the reaction says
    float speed = 0;                          // m/s of the source of spray
    float rearOpacity = 0, frontOpacity = 0;  // of a wet mark's ends

    void Randomize(const ReactionBehaviour& behaviour);
    [[nodiscard]] bool IsAliveAt(double time) const { return time >= birth && time < death; }
    [[nodiscard]] uint32_t GetEnvelopeColor(float age) const;
};

// An edge of a mark, across a wheel's track.
struct SkidEnd {
    Vec3 centre, half;
    uint32_t color = 0;
};

// Where and how a particle sets out.
struct ParticleStart {
    double time = 0;  // s
    Vec3 position, velocity;
    float strength = 1;
    int32_t owner = ReactionParticle::noOwner;
    float envelopeRate = 1;
};

class Reaction : public ReactionBehaviour {
  public:
    enum Footing { onGround = 1, aboveGround = 2 };

    ReactionType type = noReaction;
    int32_t particleCount = 0;  // as asked for; after `CreateParticles`, as many as there are
    ParticleSystemDesc description;
    ParticleSystem* system = nullptr;  // the track's scene owns it
    std::vector<ReactionParticle> particles;
    std::vector<ReactionParticle*> active;

    // --- life ---
    void Parse(const ConfigLine& line);
    bool Equals(const Reaction& other);  // if equal, this one gets the larger number of particles
    void CreateParticles(int index, bool scaledByDetail);
    void Release();

    // --- the ring: when all are in use, the oldest is taken again ---
    ReactionParticle& AcquireParticle();  // there must be particles
    void ReleaseParticle(ReactionParticle& particle);
    void ReleaseAllParticles();

    // --- emitting; nothing happens without particles ---
    void EmitAt(const ParticleStart& start, Footing footing);
    void EmitMoving(const ParticleStart& start);
    void EmitBouncing(const ParticleStart& start);  // on the ground below the start
    void AddSkidQuad(const SkidEnd& front, const SkidEnd& rear);
    void AddWallMark(const Vec3& position, const Vec3& normal, float opacity);

    void Update();

  private:
    void SetEnvelope(const Envelope& lengths);
    void ParseDescription(const ConfigLine& line);
    ReactionParticle& Launch(const ParticleStart& start);
    ReactionParticle& TakeMark();
    void Show(const ReactionParticle& particle, const Vec3& position, const Vec3& size, uint32_t color);
    template <class Keep>
    void KeepParticles(Keep keep);
    void UpdateSmoke(double time);
    void UpdateSpray(double time);
    void UpdateWetSkids(double time);
    void UpdateBouncing(double time);
    void SetStreakQuad(const ReactionParticle& particle, const Vec3& streak);

    float inverseDuration = 0;
    size_t nextParticle = 0;
};

[[nodiscard]] inline uint32_t WhiteWithAlpha(float alpha) {
    return uint32_t(RoundFloatToInt(alpha)) << 24 | 0xFFFFFF;
}
inline constexpr float opaqueMark = 254;  // the alpha of an opacity of 1

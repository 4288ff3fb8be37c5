// What a surface or an event gives off: one kind of particles, as a REACTION line of the terrain data file
// describes it.
#pragma once

#include <cstdint>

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

class Reaction {
  public:
    ReactionType type = noReaction;

    void Parse(const ConfigLine& line);
    bool Equals(const Reaction& other);  // if so, this one gets the larger number of particles of the two
    void CreateParticles(int index, bool scaledByDetail);
    void Update();
    void ReleaseAllParticles();
    void Release();
};

// What a kind of ground does to the cars: one section of a track's terrain data file.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Files of a track's own sounds, for the surfaces whose sounds are `customRoad` and `customCollision`.
struct SurfaceSoundNames {
    std::string insideRoad, outsideRoad, insideCollision, outsideCollision;
};

struct TerrainMaterial {
    std::string materialNames;  // beginnings of the names of drawn materials, upper case, with commas between
    // Shares by which a tyre's rubber holds on: smooth, and two kinds of roughness.
    float smoothFraction = 0.25f, roughnessA = 0.5f, roughnessB = 0.25f, roughnessSum = 0.75f;
    float dryGrip = 0;
    float wetLoss = 0;     // by how much less a soaked surface grips than `dryGrip`
    float resistance = 0;  // N m per m that the tyre is pressed in
    float wear = 1;
    float bumpAmplitude = 0;   // m
    float bumpFrequency = 15;  // 1/m
    float spring = 0, damper = 0;
    float collisionFriction = 0;
    bool sparks = false, scraping = false, wallSkids = false, isWall = false, legal = false;
    int32_t roadSound = 21, secondSound = 41, collisionSound = 50;
    uint8_t filterId = 0;
    float onTop = 0, sink = 0;  // m
    float topSpeedFactor = 0.009615385f;

    // Values of `roadSound`.
    enum Sound { dry = 21, wet, grass, dirt, gravel, rumble, customRoad };
    // Values of `collisionSound`.
    enum CollisionSound { hardCollision = 50, softCollision = 55, customCollision = 61 };

    static constexpr size_t maxReactions = 8;
    std::vector<int> reactions;  // indices into `SpecialFX::reactions`

    [[nodiscard]] bool Matches(std::string_view upperCaseName) const;
};

// Noise between -1 and 1, and 0 at whole numbers.
[[nodiscard]] double GradientNoise2D(double x, double z);
// The height of the surface's bumps at a place, in m. The same on every machine.
[[nodiscard]] double SampleSurfaceNoise(double x, double z, const TerrainMaterial& material);

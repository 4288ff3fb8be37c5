// What a kind of ground does to the cars: one section of a track's terrain data file.
#pragma once

#include <cstdint>
#include <string>

struct TerrainMaterial {
    std::string materialNames;
    // Shares by which a tyre's rubber holds on: smooth, and two kinds of roughness.
    float smoothFraction = 0.25f, roughnessA = 0.5f, roughnessB = 0.25f, roughnessSum = 0.75f;
    float dryGrip = 0;
    float wetLoss = 0;  // of the dry grip, on a soaked surface
    float gripBlend = 1;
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
    enum Sound { dry = 21, wet, grass, dirt, gravel, rumble };
};

// The height of the surface's bumps at a place, in m. The same on every machine.
[[nodiscard]] double SampleSurfaceNoise(double x, double z, const TerrainMaterial& material);

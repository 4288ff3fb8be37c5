// What a vehicle remembers of the smoke and the marks that it gives off. The vehicle sets the amounts.
#pragma once

#include <array>

#include "world/specialfx.h"

// One kind of cloud from one place.
struct PuffSource {
    float amount = 0;
    double lastTime = 0;  // s
    Vec3 lastPosition;
    uint8_t counter = 0;
};

// Where the floor or a rim scrapes over the ground.
struct SparkEmitter {
    PuffSource source;  // its amount is from 0 to 1
    double until = 0;   // s, when the sparks end
    Vec3 velocity;      // of the sparks, world

    void Emit(const TerrainMaterial& ground, const SpecialFX::Emission& emission);
};

struct EngineEmitter {
    PuffSource whiteSmoke, blackSmoke, flames;  // amounts from 0 to 1
};

struct WheelEmitter {
    PuffSource dust;             // its amount is the speed in m/s at which the tyre slides
    PuffSource dirt, tireSmoke;  // amounts from 0 to 1
    float spray = 0;             // 0 to 1
    uint8_t sprayCounter = 0;
};

struct WheelSkids {
    static constexpr size_t kinds = 3;     // on hard ground, on soft ground, in water
    std::array<float, kinds> opacities{};  // 0 to 1
    float halfWidth = 0;                   // m
    Vec3 lastCentre, lastHalf;
    std::array<uint32_t, kinds> lastColors{};
};

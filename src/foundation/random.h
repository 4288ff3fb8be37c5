// Random numbers. Every thread has its own state, so that a simulation step never depends on what the frames
// have drawn; a thread that starts later begins from the seed of the process.
#pragma once

#include <array>
#include <cstdint>

inline constexpr int randomTableSize = 256;

struct RandomTables {
    std::array<float, randomTableSize> unit;         // 0 to 1
    std::array<float, randomTableSize> signedUnits;  // -1 to 1
};

int RunTimeRandom();  // 0 to 32767
void SeedRandomTables(uint32_t seed);
void SeedRandomTables();  // from the clock
const RandomTables& GetRandomTables();
float NextRandomUnit();
float NextRandomSigned();  // shares its place in the tables with NextRandomUnit
float RandomNormal();      // about normal, mean 0, spread 1
int32_t RandomInt();       // all 32 bits vary; not repeatable, whatever the seed

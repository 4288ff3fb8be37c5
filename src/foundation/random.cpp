#include "foundation/random.h"

#include <atomic>

#include "platform/system.h"

namespace {

std::atomic<uint32_t> processSeed{1};
std::atomic<uint32_t> seedings{0};  // tells the threads that their state is stale

struct ThreadState {
    RandomTables tables;
    uint32_t generator = 1;
    uint32_t index = 0;
    uint32_t seeding = UINT32_MAX;
    uint32_t mixer = 0x9E3779B9;

    int Draw() {
        generator = generator * 1103515245u + 12345u;
        return int(generator >> 16 & 0x7FFF);
    }
    void Seed() {
        seeding = seedings;
        generator = processSeed;
        for (float& value : tables.unit) value = float(Draw()) * (1.0f / 32767);
        for (float& value : tables.signedUnits) value = float(Draw()) * (2.0f / 32767) - 1;
        index = 0;
    }
};

ThreadState& State() {
    thread_local ThreadState state;
    if (state.seeding != seedings) state.Seed();
    return state;
}

}  // namespace

int RunTimeRandom() { return State().Draw(); }

void SeedRandomTables(uint32_t seed) {
    processSeed = seed;
    ++seedings;
}
void SeedRandomTables() { SeedRandomTables(platform::TickCount()); }

const RandomTables& GetRandomTables() { return State().tables; }

float NextRandomUnit() {
    ThreadState& state = State();
    return state.tables.unit[state.index++ % randomTableSize];
}
float NextRandomSigned() {
    ThreadState& state = State();
    return state.tables.signedUnits[state.index++ % randomTableSize];
}

float RandomNormal() {
    float sum = -6;  // twelve uniform numbers have the mean 6 and the spread 1
    for (int i = 0; i < 12; ++i) sum += NextRandomUnit();
    return sum;
}

int32_t RandomInt() {
    ThreadState& state = State();
    const uint32_t tableEntry = uint32_t(state.tables.unit[state.index % randomTableSize] * 16777215.0f);
    uint32_t mixed = state.mixer ^ uint32_t(platform::ReadCycleCounter()) ^ platform::TickCount() << 16 ^
                     tableEntry << 8 ^ uint32_t(state.Draw());
    mixed = (mixed ^ mixed >> 16) * 0x7FEB352Du;
    mixed = (mixed ^ mixed >> 15) * 0x846CA68Bu;
    state.mixer = state.mixer * 1664525u + 1013904223u;
    return int32_t(mixed ^ mixed >> 16);
}

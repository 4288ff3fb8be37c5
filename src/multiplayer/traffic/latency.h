// What has been received from each node, how late it came, and how long each vehicle has been silent.
// Simulation thread; latencies may also be asked by the main thread.
#pragma once

#include <array>
#include <cstdint>
#include <mutex>

#include "game/vehicleslot.h"
#include "net/nettypes.h"

class NetStats {
  public:
    static constexpr float unknownLatency = 9.999f;  // s

    struct NodeCounts {
        uint32_t bytes = 0, messages = 0, rejectedLocations = 0;
    };
    struct SlotStats {
        uint32_t fullLocations = 0, otherLocations = 0;
        float followTimer = 0;   // s since its last location
        float followFactor = 1;  // how hard the vehicle is pulled to its received state
    };
    NodeCounts total;
    std::array<NodeCounts, maxNodes> nodes;
    std::array<SlotStats, VehicleSlot::count> slots;

    void Reset();
    void ResetNode(int node);
    void ResetSlot(int slot);  // its vehicle counts as just heard from
    void Advance(float step);  // advances the timers; called in every step

    // Counts a received event, and brings its time near to now.
    void CountReceived(GameEvent& event, float now);
    struct Latency {
        float seconds = unknownLatency;
        bool full = false;  // taken from as many samples as can be kept
    };
    [[nodiscard]] Latency GetNodeLatency(int node, bool requireFull) const;
    [[nodiscard]] Latency GetSampledLatency(int node, bool requireFull) const;  // whatever the node drives
    void UpdateSlotPriority(int slot, float previousTime);

  private:
    struct Samples {
        static constexpr int capacity = 16;
        float timer = 0;  // s since the last sample
        int count = 0, next = 0;
        std::array<int16_t, capacity> ages{};  // ms
        float latency = unknownLatency;        // s, worked out from these ages

        void Add(float age);
    };
    mutable std::mutex lock;  // of the samples' count and latency
    std::array<Samples, maxNodes> samples;
};

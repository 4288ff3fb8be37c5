// Turns a running session into a recording. Events and samples of the vehicles wait for some seconds in a
// ring of chunks, where latecomers find their place and samples that interpolation can do without are thinned
// out. Simulation thread.
#pragma once

#include <array>
#include <bitset>
#include <vector>

#include "camera/replay/interpolation.h"
#include "camera/replay/replayformat.h"
#include "foundation/bytestream.h"

class EventQueue;
class ReplayRecording;

// The records of one sample period.
class ReplayChunk {
  public:
    float start = 0;                       // s
    std::bitset<VehicleSlot::count> kept;  // slots whose sample here has been through the thinning

    void Reserve(int vehicles);
    void Reset(float time);
    bool Add(const GameEvent& event, float time);  // false for a second sample of a slot
    bool HasSample(int slot) const { return samples[size_t(slot)] != noSample; }
    ReplayRecord GetSample(int slot) const { return ToRecord(records[size_t(samples[size_t(slot)])]); }
    void Remove(int slot);
    void WriteGroups(ReplayRecording& recording, ByteWriter& buffer);

  private:
    static constexpr int32_t noSample = -1;
    struct Stored {
        float time;
        uint32_t code, offset;
        uint8_t list;  // within a group locations come first, then effects, then the rest
        bool written;  // true once the record is written or removed
    };
    ReplayRecord ToRecord(const Stored& stored) const {
        return {stored.time, stored.code, payloads.data() + stored.offset};
    }
    bool WriteGroup(ByteWriter& buffer);

    std::vector<Stored> records;
    std::vector<uint8_t> payloads;
    std::array<int32_t, VehicleSlot::count> samples{};  // each slot's sample as an index of `records`
};

class ReplayRecorder {
  public:
    ReplayRecorder(ReplayRecording& target, int32_t fidelity);
    [[nodiscard]] static bool IsWanted();  // whether the profile asks for recordings

    void SampleVehicles(double time);  // called from `ReplayMan::StepB`
    void RecordQueue(const EventQueue& queue, float time);
    void RecordEvent(const GameEvent& event, float time);
    void FlushAll();  // writes all that waits into the recording
    void Finish();

  private:
    struct Fidelity {
        float period;                                // s between two samples
        float positionTolerance, rotationTolerance;  // m, rad
        bool partsMustMatch;
    };
    static const Fidelity& GetFidelity(int32_t level);
    struct Candidate {
        ReplayChunk* chunk;
        SampledPose pose;
        uint32_t partFlags;
    };
    static constexpr int chunkCount = 256;

    ReplayChunk& FromNewest(int age) { return ring[size_t((oldest + used - 1 - age) % chunkCount)]; }
    void StartChunk(float time);
    void FlushOldestChunk();
    void SampleVehicle(const VehicleSlot& slot, float elapsed, double time);
    void ThinSlotSamples(int slot);
    bool CanDropSample(const Candidate& start, const Candidate& candidate, const Candidate& end) const;
    void RefreshSlotEntries(float time);

    ReplayRecording& recording;
    const Fidelity& fidelity;
    std::array<ReplayChunk, chunkCount> ring;
    int oldest = 0, used = 0;
    ByteWriter groupBuffer;
    std::array<float, VehicleSlot::count> sinceSample{};  // s
    float lastSampleTime = -1e9f, lastEntryRefresh = -1e9f;
    int thinningOffset = 0;
};

#include "camera/replay/recorder.h"

#include "camera/replay/recording.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/events/locationstate.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

constexpr int thinningRounds = 12;  // the slots are thinned in turns: a twelfth of them each time

bool IsRecorded(const GameEvent& event) {
    // Locations of vehicles are left out, since `SampleVehicles` records them.
    const bool ofVehicle = event.category == EventCategory::location &&
                           event.type >= LocationEvent::ZipLocR && event.type <= LocationEvent::LastSimpleLoc;
    return event.delivery != Delivery::unrecorded && event.category != EventCategory::comm &&
           event.category <= EventCategory::other && !ofVehicle;
}

std::string_view Shorten(std::string_view name) { return name.substr(0, ReplaySlotEntry::longestName); }

// The square of the sine of half the angle between two orientations.
float GetHalfAngleSineSquared(const Quaternion& a, const Quaternion& b) {
    const Vec3 u(a.x, a.y, a.z), v(b.x, b.y, b.z);
    return (u * b.w - v * a.w - Cross(u, v)).LengthSquared();
}

}  // namespace

// --- a chunk --------------------------------------------------------------------------------------

void ReplayChunk::Reserve(int vehicles) {
    records.reserve(size_t(3 * vehicles + 64));
    payloads.reserve(size_t(2 * vehicles * LocationState::size + 2048));
}

void ReplayChunk::Reset(float time) {
    start = time;
    kept.reset();
    records.clear(), payloads.clear();
    samples.fill(noSample);
}

bool ReplayChunk::Add(const GameEvent& event, float time) {
    if (ReplayRecord{.code = event.code}.IsVehicleState()) {
        if (HasSample(event.slot)) return false;
        samples[event.slot] = int32_t(records.size());
    }
    const EventCategory list = event.category == EventCategory::misc ? EventCategory::vfx : event.category;
    records.push_back({time, event.code, uint32_t(payloads.size()), uint8_t(list), false});
    payloads.insert(payloads.end(), event.payload.begin(), event.payload.begin() + event.payloadLength);
    return true;
}

void ReplayChunk::Remove(int slot) {
    records[size_t(std::exchange(samples[size_t(slot)], noSample))].written = true;
}

void ReplayChunk::WriteGroups(ReplayRecording& recording, ByteWriter& buffer) {
    // Sorted by insertion: the records are nearly in order, and those of the same time must keep theirs.
    const auto before = [](const Stored& a, const Stored& b) {
        return std::tie(a.list, a.time) < std::tie(b.list, b.time);
    };
    std::erase_if(records, [](const Stored& stored) { return stored.written; });
    for (auto next = records.begin(); next != records.end(); ++next)
        if (next != records.begin() && before(*next, next[-1]))
            std::rotate(std::upper_bound(records.begin(), next, *next, before), next, next + 1);
    while (WriteGroup(buffer))
        recording.Append(
            ReplayGroup({reinterpret_cast<const uint8_t*>(buffer.bytes.data()), buffer.bytes.size()}));
}

bool ReplayChunk::WriteGroup(ByteWriter& buffer) {
    float groupTime = HUGE_VALF;
    for (const Stored& stored : records)
        if (!stored.written) groupTime = std::min(groupTime, stored.time);
    uint16_t count = 0;
    buffer.bytes.clear();
    buffer.Put(groupTime, count);
    for (Stored& stored : records) {
        if (stored.written || stored.time - groupTime >= ReplayGroup::longest || count == UINT16_MAX)
            continue;
        ToRecord(stored).WriteEvent(buffer, groupTime);
        stored.written = true;
        ++count;
    }
    buffer.Set(sizeof groupTime, count);
    return count > 0;
}

// --- the ring -------------------------------------------------------------------------------------

const ReplayRecorder::Fidelity& ReplayRecorder::GetFidelity(int32_t level) {
    static constexpr Fidelity levels[] = {{1.f / 7, 0.16f, 0.048f, false},
                                          {1.f / 14, 0.08f, 0.024f, false},
                                          {1.f / 28, 0.04f, 0.012f, true},
                                          {1.f / 56, 0.02f, 0.006f, true},
                                          {1.f / 128, 0.01f, 0.003f, true}};
    return levels[size_t(level) < std::size(levels) ? level : 0];
}

ReplayRecorder::ReplayRecorder(ReplayRecording& target, int32_t level)
    : recording(target), fidelity(GetFidelity(level)) {
    for (ReplayChunk& chunk : ring) chunk.Reserve(dynMan->GetActiveCount());
    groupBuffer.bytes.reserve(1 << 15);
}

bool ReplayRecorder::IsWanted() { return playerFile->recordReplays || playerFile->recordHotlaps; }

void ReplayRecorder::StartChunk(float time) {
    if (used == chunkCount) FlushOldestChunk();
    ++used;
    FromNewest(0).Reset(time);
}

void ReplayRecorder::FlushOldestChunk() {
    ring[size_t(oldest)].WriteGroups(recording, groupBuffer);
    oldest = (oldest + 1) % chunkCount;
    --used;
}

void ReplayRecorder::FlushAll() {
    while (used > 0) FlushOldestChunk();
}

void ReplayRecorder::Finish() {
    for (int slot = 0; slot < VehicleSlot::count; ++slot) ThinSlotSamples(slot);
    FlushAll();
}

// --- events ---------------------------------------------------------------------------------------

void ReplayRecorder::RecordQueue(const EventQueue& queue, float time) {
    for (int position = 0; const GameEvent* event = queue.ReadNext(position);)
        if (IsRecorded(*event)) RecordEvent(*event, time);
    if (used == 0 || time >= FromNewest(0).start + fidelity.period) StartChunk(time);
}

void ReplayRecorder::RecordEvent(const GameEvent& event, float time) {
    constexpr float reach = 1.5f;  // s from a chunk's start
    if (!std::isfinite(event.time)) return;
    if (used == 0) StartChunk(time);
    int age = 0;
    while (age < used - 1 && FromNewest(age).start > event.time) ++age;
    ReplayChunk &found = FromNewest(age), &newest = FromNewest(0);
    const auto distance = [&](const ReplayChunk& chunk) { return std::fabs(event.time - chunk.start); };
    if (found.start <= event.time && distance(found) < reach && found.Add(event, event.time)) return;

    ReplayChunk& nearest = distance(newest) < distance(found) ? newest : found;
    if (distance(nearest) < reach || event.delivery == Delivery::local)
        nearest.Add(event, std::clamp(event.time, nearest.start, nearest.start + reach));
}

// --- vehicles -------------------------------------------------------------------------------------

void ReplayRecorder::SampleVehicles(double time) {
    constexpr float entryInterval = 0.15f, shortestInterval = 0.01f;  // s
    const auto now = float(time);
    if (std::fabs(now - lastEntryRefresh) > entryInterval) RefreshSlotEntries(lastEntryRefresh = now);

    const float elapsed = std::fabs(now - lastSampleTime);
    if (elapsed <= shortestInterval) return;
    lastSampleTime = now;
    for (int i = 0; const VehicleSlot* slot = dynMan->GetSlot(i); ++i) SampleVehicle(*slot, elapsed, time);
    if (dynMan->IsSafetyCarInUse()) SampleVehicle(dynMan->GetSafetyCar(), elapsed, time);
    for (int slot = thinningOffset; slot < VehicleSlot::count; slot += thinningRounds) ThinSlotSamples(slot);
    thinningOffset = (thinningOffset + 1) % thinningRounds;
}

void ReplayRecorder::SampleVehicle(const VehicleSlot& slot, float elapsed, double time) {
    constexpr double longestSilence = 4;  // s
    float& since = sinceSample[size_t(slot.index)];
    if ((since += elapsed) <= fidelity.period) return;
    since = 0;
    GameEvent sample = slot.PackState(time);
    if (slot.GetControlMode() == remoteVehicle && std::fabs(time - slot.receivedTime) > longestSilence) {
        LocationState lost = LocationState::Read(sample);
        lost.position = {missingPosition, missingPosition, missingPosition};
        lost.Write(sample);
    }
    RecordEvent(sample, float(time));
}

bool ReplayRecorder::CanDropSample(const Candidate& start, const Candidate& candidate,
                                   const Candidate& end) const {
    // Height counts more, since a car that hovers or sinks catches the eye.
    constexpr float heightWeight = 2.5f;
    if (fidelity.partsMustMatch && start.partFlags != end.partFlags) return false;
    const InterpolatedPose guess = InterpolatePose(start.pose, end.pose, candidate.pose.time);
    Vec3 error = candidate.pose.position - guess.position;
    error.y *= heightWeight;
    const float halfTolerance = fidelity.rotationTolerance / 2;
    return error.LengthSquared() <= fidelity.positionTolerance * fidelity.positionTolerance &&
           GetHalfAngleSineSquared(candidate.pose.orientation, guess.orientation) <=
               halfTolerance * halfTolerance;
}

void ReplayRecorder::ThinSlotSamples(int slot) {
    constexpr int fewest = 9, most = 12;
    const ControlMode mode = dynMan->slots[size_t(slot)].GetControlMode();
    if (mode == unloadedVehicle || (mode == localPhysics && playerFile->fullPlayerReplay)) return;

    std::array<Candidate, most> window;  // the newest sample comes first
    int count = 0;
    for (int age = 0; age < used && count < most; ++age) {
        ReplayChunk& chunk = FromNewest(age);
        if (chunk.kept[size_t(slot)]) break;
        if (chunk.HasSample(slot)) window[size_t(count++)].chunk = &chunk;
    }
    if (count < fewest) return;
    for (Candidate& candidate : std::span(window).first(size_t(count))) {
        const ReplayRecord sample = candidate.chunk->GetSample(slot);
        candidate.pose = SampledPose::Read(sample.time, sample.payload);
        std::memcpy(&candidate.partFlags, sample.payload + LocationState::partFlagsAt,
                    sizeof candidate.partFlags);
        candidate.partFlags &= (1u << VehicleSlot::partCount) - 1;
        candidate.chunk->kept[size_t(slot)] = true;
    }

    const auto bridges = [&](int anchor, int end) {
        for (int i = anchor - 1; i > end; --i)
            if (!CanDropSample(window[size_t(anchor)], window[size_t(i)], window[size_t(end)])) return false;
        return true;
    };
    for (int anchor = count - 1; anchor > 1;) {
        int end = anchor - 1;
        while (end > 1 && bridges(anchor, end - 1)) --end;
        while (--anchor > end) window[size_t(anchor)].chunk->Remove(slot);
    }
}

void ReplayRecorder::RefreshSlotEntries(float time) {
    ReplayHeader& header = recording.header;
    if (IsPlayerVehicleActive()) header.focusSlot = uint8_t(dynMan->GetPlayerSlot()->index);
    for (const VehicleSlot& slot : dynMan->slots) {
        std::vector<ReplaySlotEntry>& entries = header.entries[size_t(slot.index)];
        ReplaySlotEntry* const last =
            !entries.empty() && entries.back().end == ReplaySlotEntry::open ? &entries.back() : nullptr;
        if (!last && !slot.IsInUse()) continue;
        const std::string_view driver = Shorten(slot.GetDriverName());
        const std::string_view vehicle = Shorten(GetPathFileName(slot.vehicleFile));
        if (last && slot.IsInUse() && last->driver == driver && last->vehicle == vehicle) continue;
        if (last) last->end = time;
        if (!slot.IsInUse()) continue;
        std::string_view skin = slot.vehicle->graphics->skinName;
        if (skin.size() > ReplaySlotEntry::longestName) skin = Shorten(GetPathFileName(skin));
        entries.push_back(
            {std::string(driver), std::string(vehicle), std::string(skin), slot.GetUpgradeCode(), time});
    }
}

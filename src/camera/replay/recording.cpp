/*
 * Stores a session's groups one after another in a working file and finds them again by number or
 * by time. `Append` notes each group in the index, the totals, the standing events and the
 * movements before its bytes go out, and `ReadFile` sends the groups of a loaded file the same
 * way. Lookups pick a block from the index, and `GetGroup` reads it through a small cache. `Save`
 * builds on these: it finds the range of groups, collects the standing events from before it and
 * copies the groups unchanged.
 */
#include "camera/replay/recording.h"

#include "camera/replay/checkpoints.h"
#include "foundation/bytestream.h"
#include "foundation/tracelog.h"
#include "platform/system.h"

// The result also indexes `StandingGroups`. A further kind in `standingEvents` needs a further
// `noGroup` in the initial value of `standing`, or its entry would start out as group 0.
std::optional<size_t> FindStandingKind(const ReplayRecord& record) {
    for (size_t kind = 0; kind < std::size(standingEvents); ++kind)
        if (record.Is(standingEvents[kind].category, standingEvents[kind].type)) return kind;
    return {};
}

bool IsVerdict(const ReplayRecord& record) {
    constexpr int ofRace[] = {SystemEvent::DNF, SystemEvent::UndoDNF, SystemEvent::Disqualify};
    constexpr int ofPenalty[] = {MiscEvent::Penalty, MiscEvent::PenaltyLive, MiscEvent::ServePenalty,
                                 MiscEvent::ServePenaltyLive};
    constexpr int ofDamage[] = {VfxEvent::DentBody, VfxEvent::ResetBody, VfxEvent::FixDents};
    // Type numbers repeat from category to category, so both must match.
    const auto isOneOf = [&](EventCategory category, const auto& types) {
        return record.GetCategory() == category && std::ranges::count(types, record.GetType());
    };
    return isOneOf(EventCategory::system, ofRace) || isOneOf(EventCategory::misc, ofPenalty) ||
           isOneOf(EventCategory::vfx, ofDamage);
}

// Puts the type above the first two payload bytes, the low byte first: type 2 with the bytes 5 and
// 1 gives 0x20105. The payload must have at least two bytes; `Append` tests `IsObjectState` before
// it comes here through `NoteMovement`.
LooseObjectKey GetObjectKey(const ReplayRecord& record) {
    return LooseObjectKey(record.GetType() << 16 | record.payload[1] << 8 | record.payload[0]);
}

// --- growing --------------------------------------------------------------------------------------

ReplayRecording::ReplayRecording(std::string workingFileName) : file(std::move(workingFileName)) {
    // Room for 16384 blocks of 64 groups, that is 1048576 groups.
    constexpr size_t hoursOfBlocks = 1 << 14;  // so that a race's steps do not allocate
    index.reserve(hoursOfBlocks);
}

void ReplayRecording::Append(const ReplayGroup& group) {
    const int32_t number = GetGroupCount();
    if (number == 0) body.start = body.end = group.time;
    // Must come before this group's records are noted and its bytes are appended: the position is
    // where the group will begin, and `standing` still names only groups of earlier blocks.
    if (number % groupsPerBlock == 0) index.push_back({file.GetSize(), 0, standing});
    // A running maximum, so that `latestTime` does not fall from one entry to the next even if a
    // group is earlier than its predecessor. The binary search in `FindGroup` needs that order.
    index.back().latestTime = body.end = std::max(body.end, group.time);
    ++body.groupCount;
    body.recordTotal += group.count;
    group.ForEachRecord([&](const ReplayRecord& record) {
        if (record.IsObjectState())
            NoteMovement(record);
        else if (const auto kind = FindStandingKind(record))
            standing[*kind] = number;
    });
    file.Append(group.bytes);
}

void ReplayRecording::NoteMovement(const ReplayRecord& record) {
    constexpr float longestPause = 1;     // s between the records of an object that moves
    constexpr size_t mostObjects = 8192;  // more than any track and field have
    const LooseObjectKey key = GetObjectKey(record);
    // Tested before `movements[key]` creates an entry. At the limit new objects are left out,
    // while known ones go on gaining movements.
    if (movements.size() == mostObjects && !movements.contains(key)) return;
    ObjectMovement::Sample sample{record.time, record.code, {}};
    std::copy_n(record.payload, sample.payload.size(), sample.payload.begin());
    std::vector<ObjectMovement>& ofObject = movements[key];
    // With records at 10, 10.5 and 12 s, the second only extends the first movement, and the third
    // begins another because it lies beyond 11.5. A record earlier than the last sample is
    // dropped.
    if (ofObject.empty() || record.time > ofObject.back().last.time + longestPause)
        ofObject.push_back({sample, sample});
    else if (record.time >= ofObject.back().last.time)
        ofObject.back().last = sample;
}

void ReplayRecording::NoteForecast(const GameEvent& event) {
    constexpr size_t most = 90000;  // the longest race, at one a second
    const auto bytes = [](const GameEvent& one) { return std::span(one.payload).first(one.payloadLength); };
    // Only the payload counts, and only against the last forecast kept, so the first of a run of
    // equal forecasts stays, with its time.
    const bool repeated = !forecasts.empty() && std::ranges::equal(bytes(forecasts.back()), bytes(event));
    if (!repeated && forecasts.size() < most) forecasts.push_back(event);
}

// --- finding --------------------------------------------------------------------------------------

void ReplayRecording::ReadBlock(int32_t number, Block& block) {
    const int64_t begin = index[size_t(number)].position;
    // The last block has no successor in the index and reaches to the present end of the file.
    const int64_t end =
        size_t(number) + 1 < index.size() ? index[size_t(number) + 1].position : file.GetSize();
    block.number = number;
    block.bytes.resize(size_t(end - begin));
    std::span<const uint8_t> rest = block.bytes;
    // After a failed read every group of the block is built from nothing and is empty, which
    // `CopyGroups` takes as a failure.
    if (!file.Read(begin, block.bytes)) rest = {};
    // The last block may be partly filled: of 100 groups, block 1 holds 36.
    block.groups.resize(size_t(std::min(groupsPerBlock, GetGroupCount() - number * groupsPerBlock)));
    for (ReplayGroup& group : block.groups) {
        // The groups point into `block.bytes`, which must not be resized while they are in use.
        group = ReplayGroup(rest);
        rest = rest.subspan(group.bytes.size());
    }
}

ReplayGroup ReplayRecording::GetGroup(int32_t number) {
    const int32_t blockNumber = number / groupsPerBlock;
    const auto within = size_t(number % groupsPerBlock);
    // Eight neighbouring blocks fit in together, while blocks 3 and 11 displace each other.
    Block& block = cache[size_t(blockNumber) % cache.size()];
    // The last block may have been cached before later calls of `Append`. A group beyond its end
    // then makes it be read again.
    if (block.number != blockNumber || within >= block.groups.size()) ReadBlock(blockNumber, block);
    return block.groups[within];
}

int32_t ReplayRecording::FindGroup(float time) {
    // Finds the first block that reaches the time. If there is none, say with 100 groups in two
    // blocks, `number` becomes 128 and `end` 100, and the result is 100.
    const auto block = std::ranges::lower_bound(index, time, {}, &ChunkIndexEntry::latestTime);
    int32_t number = int32_t(block - index.begin()) * groupsPerBlock;
    const int32_t end = std::min(number + groupsPerBlock, GetGroupCount());
    while (number < end && GetGroup(number).time < time) ++number;
    return std::min(number, end);
}

std::optional<GameEvent> ReplayRecording::FindStandingEvent(size_t kind, int32_t beforeGroup) {
    std::optional<GameEvent> found;
    const auto search = [&](int32_t number) {
        GetGroup(number).ForEachRecord([&](const ReplayRecord& record) {
            if (record.Is(standingEvents[kind].category, standingEvents[kind].type))
                found = record.ReadEvent();
        });
    };
    if (beforeGroup <= 0) return {};
    const int32_t block = (beforeGroup - 1) / groupsPerBlock;
    // For `beforeGroup` 130 this searches the groups 129 and 128, then jumps to the one that the
    // index entry of block 2 names. So no more than 65 groups are searched, however long the
    // session is.
    for (int32_t number = beforeGroup - 1; number >= block * groupsPerBlock && !found; --number)
        search(number);
    if (const int32_t older = index[size_t(block)].standingBefore[kind]; !found && older != noGroup)
        search(older);
    return found;
}

// --- replay files ---------------------------------------------------------------------------------

std::string ReplayRecording::ReadFile(SmartFile& source, CheckPointLists& checkPoints) {
    constexpr int64_t largest = int64_t(1) << 32;  // bytes: a small compressed file may unpack without end
    constexpr size_t mostVerdicts = 10000;
    ReplayHeader::Body announced;
    if (std::string fault = header.ReadHeader(source, announced); !fault.empty()) return fault;

    std::vector<uint8_t> buffer;
    // `Append` raises `body.groupCount`, so this compares what has arrived with what the header
    // announces. Nothing resets the count here: the recording must be empty beforehand.
    while (body.groupCount < announced.groupCount && GetSize() < largest && !HasFailed()) {
        const ReplayGroup group = ReplayGroup::Read(source, buffer);
        // Reading cannot resume behind a damaged group, since the beginning of the next one is
        // unknown.
        if (group.count == 0) break;
        group.ForEachRecord([&](const ReplayRecord& record) {
            if (record.Is(EventCategory::system, SystemEvent::CheckPoint))
                checkPoints.Add(record.ReadEvent());
            if (record.Is(EventCategory::misc, MiscEvent::Weather)) NoteForecast(record.ReadEvent());
            if (IsVerdict(record) && verdicts.size() < mostVerdicts) verdicts.push_back(record.ReadEvent());
        });
        file.WaitForWriter();
        Append(group);
    }
    file.WaitForWriter();
    if (HasFailed()) return "its working copy cannot be written";
    if (body.groupCount == 0) return "it holds no recording";
    if (body.groupCount < announced.groupCount)
        TRACE(1, "The replay is cut short or damaged: it plays up to %.1f s of %.1f s", double(body.end),
              double(announced.end));
    return "";
}

bool ReplayRecording::CopyGroups(SmartFile& target, int32_t first, int32_t end) {
    for (int32_t number = first; number < end; ++number) {
        const std::span<const uint8_t> bytes = GetGroup(number).bytes;
        if (bytes.empty() || target.Write(bytes.data(), bytes.size()) != bytes.size()) return false;
    }
    return true;
}

// Writes the events as one group.
static bool WriteEvents(SmartFile& target, std::span<const GameEvent> events, float time) {
    // A group without records must not be written, because `ReadFile` would take it for the end of
    // the recording.
    if (events.empty()) return true;
    ByteWriter group;
    // The events take on the group's time in place of their own, so their offset bytes are 0.
    group.Put(time, uint16_t(events.size()));
    for (const GameEvent& event : events)
        ReplayRecord{time, event.code, event.payload.data()}.WriteEvent(group, time);
    return target.Write(group.bytes.data(), group.bytes.size()) == group.bytes.size();
}

ReplayRecording::Saved ReplayRecording::Save(const std::string& path, float from, float to, bool compressed) {
    // The step to the next higher float makes the range include a group at exactly `to`.
    const int32_t first = FindGroup(from), end = FindGroup(std::nextafter(to, HUGE_VALF));
    if (first >= end) return HasFailed() ? Saved::failed : Saved::nothingThere;
    // A part of a session, such as a single lap, also needs the last events before it that tell of the
    // weather, the lights and the like.
    std::vector<GameEvent> before;
    for (size_t kind = 0; kind < std::size(standingEvents); ++kind)
        if (const auto event = FindStandingEvent(kind, first)) before.push_back(*event);
    // The header goes out first, so the totals must be known before any group is copied. The
    // standing events form one extra group: 200 groups and 3 such events give 201 groups, and the
    // record total starts at 3.
    ReplayHeader::Body window{uint32_t(end - first) + !before.empty(), uint32_t(before.size()), from, to};
    for (int32_t number = first; number < end; ++number) window.recordTotal += GetGroup(number).count;

    const std::string unfinished = path + ".new";
    SmartFile target;
    if (!target.OpenWrite(unfinished, compressed ? SmartFile::gzipSmallest : SmartFile::plain, true))
        return Saved::failed;
    header.WriteHeader(target, window);
    // The extra group gets the time of the first copied one, so that times do not step back
    // between them.
    const bool copied = WriteEvents(target, before, GetGroup(first).time) && CopyGroups(target, first, end);
    // `Close` stands first in the condition, so that the file is closed even after a failed copy,
    // and before it is renamed or removed.
    if (target.Close() && copied && platform::RenameFile(unfinished, path)) return Saved::yes;
    platform::RemoveFile(unfinished);
    return Saved::failed;
}

// One recorded session, growing or loaded: its header, its groups in a working file, and what it takes to
// find one's way in them. Memory holds one index entry for every 64 groups.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "camera/replay/replayformat.h"
#include "camera/replay/workingfile.h"
#include "game/events/eventtypes.h"
#include "game/events/locationstate.h"

class CheckPointLists;

// Events that tell how things stand until the next of their kind, whatever came before.
struct StandingEvent {
    EventCategory category;
    int type;
};
inline constexpr StandingEvent standingEvents[] = {{EventCategory::system, SystemEvent::ScoreBoard},
                                                   {EventCategory::system, SystemEvent::NewStations},
                                                   {EventCategory::vfx, VfxEvent::RaceLights},
                                                   {EventCategory::vfx, VfxEvent::CloudMap},
                                                   {EventCategory::misc, MiscEvent::Weather}};
[[nodiscard]] std::optional<size_t> FindStandingKind(const ReplayRecord& record);
// Retirements, disqualifications, penalties and dents: each builds on all that came before it.
[[nodiscard]] bool IsVerdict(const ReplayRecord& record);

// A loose object: the type of its records and its number among those.
using LooseObjectKey = uint32_t;
[[nodiscard]] LooseObjectKey GetObjectKey(const ReplayRecord& record);

// One movement of a loose object, which has records only while it moves. Before it the object lies where the
// first sample has it, afterwards where the last one has it.
struct ObjectMovement {
    struct Sample {
        float time;
        uint32_t code;
        std::array<uint8_t, ObjectLocation::length> payload;
    };
    Sample first, last;
};

class ReplayRecording {
  public:
    static constexpr int32_t noGroup = -1;

    explicit ReplayRecording(std::string workingFileName);

    ReplayHeader header;
    std::map<LooseObjectKey, std::vector<ObjectMovement>> movements;
    // The weather forecasts of a loaded file. The weather at any time is interpolated between two of them.
    std::vector<GameEvent> forecasts;
    std::vector<GameEvent> verdicts;  // of a loaded file, in the order of their times

    bool HasFailed() const { return file.HasFailed(); }
    int32_t GetGroupCount() const { return int32_t(body.groupCount); }
    float GetStart() const { return body.start; }  // s
    float GetEnd() const { return body.end; }
    int64_t GetSize() const { return file.GetSize(); }  // bytes

    void Append(const ReplayGroup& group);
    // Valid until the next call; empty when the working file cannot be read.
    ReplayGroup GetGroup(int32_t number);
    // The first group that is not before the time; the number of groups if there is none.
    int32_t FindGroup(float time);
    // The last event of a kind of `standingEvents` in the groups before `beforeGroup`.
    std::optional<GameEvent> FindStandingEvent(size_t kind, int32_t beforeGroup);

    // Returns what is wrong with the file, or nothing. A file that is cut short is taken as far as it goes.
    [[nodiscard]] std::string ReadFile(SmartFile& source, CheckPointLists& checkPoints);
    enum class Saved { yes, nothingThere, failed };
    // Writes the groups from one time to another as a replay file. An old file is replaced only once the new
    // one is whole.
    [[nodiscard]] Saved Save(const std::string& path, float from, float to, bool compressed);

  private:
    static constexpr int32_t groupsPerBlock = 64;
    using StandingGroups = std::array<int32_t, std::size(standingEvents)>;
    struct ChunkIndexEntry {
        int64_t position;
        float latestTime;               // of its groups and all before them
        StandingGroups standingBefore;  // the latest group with each kind of standing event
    };
    struct Block {
        int32_t number = -1;
        std::vector<uint8_t> bytes;
        std::vector<ReplayGroup> groups;
    };

    void NoteForecast(const GameEvent& event);
    void NoteMovement(const ReplayRecord& record);
    void ReadBlock(int32_t number, Block& block);
    bool CopyGroups(SmartFile& target, int32_t first, int32_t end);

    WorkingFile file;
    ReplayHeader::Body body;
    std::vector<ChunkIndexEntry> index;
    StandingGroups standing{noGroup, noGroup, noGroup, noGroup, noGroup};
    std::array<Block, 8> cache;
};

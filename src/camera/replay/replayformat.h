// The layout of replay files (".Vcr"): a header, then records in groups by time. Little-endian.
//
//   group    f32 time, u16 number of records, the records
//   record   u32 code word of the event, u8 quarter milliseconds after the group's time, the payload
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "game/vehicleslot.h"

class ByteWriter;
class SmartFile;

// One stint of one entrant in one slot.
struct ReplaySlotEntry {
    static constexpr size_t longestName = 31;
    static constexpr float open = -1e32f;

    std::string driver, vehicle, skin;
    UpgradeCode upgradeCode{};
    float start = open, end = open;  // s

    bool Covers(float time) const { return start <= time && (end == open || time <= end); }
};

struct ReplayHeader {
    static constexpr float version = 1.05f;

    std::string mod, season, trackScene, trackPath;
    uint8_t focusSlot = 0;
    uint8_t session = 0;
    bool privateQualifying = false;
    // Minutes after midnight; negative values mean what they do in the profile's "RaceStartingTime".
    int16_t raceStartingTime = 0;
    std::array<std::vector<ReplaySlotEntry>, VehicleSlot::count> entries;  // each slot's in the order of time
    struct Body {
        uint32_t groupCount = 0, recordTotal = 0;
        float start = 0, end = 0;  // s
        float duration = 0;        // s, as a file that was read states it
    };

    const ReplaySlotEntry* FindSlotEntryAt(int slot, float time) const;  // none while the slot is empty
    void WriteHeader(SmartFile& file, const Body& body) const;
    // What is wrong with the file, or nothing.
    [[nodiscard]] std::string ReadHeader(SmartFile& file, Body& body);
    [[nodiscard]] static bool ReadTagAndVersion(SmartFile& file);
};

// A record as it lies in a group's bytes.
struct ReplayRecord {
    static constexpr size_t headSize = 5;

    float time = 0;
    uint32_t code = 0;
    const uint8_t* payload = nullptr;

    EventCategory GetCategory() const { return EventCategory(code >> 29); }
    int GetType() const { return code >> 17 & 63; }
    int GetLength() const { return code >> 8 & 511; }
    int GetSlot() const { return code & 255; }
    bool Is(EventCategory category, int type) const { return GetCategory() == category && GetType() == type; }
    bool IsVehicleState() const;  // of full length, and of an existing slot
    bool IsObjectState() const;

    void WriteEvent(ByteWriter& group, float groupTime) const;
    [[nodiscard]] GameEvent ReadEvent() const;
};

// A whole group in memory, which has been checked.
class ReplayGroup {
  public:
    static constexpr size_t headSize = 6;
    static constexpr float longest = 0.02f;  // s that a group's records lie apart at most

    ReplayGroup() = default;
    // Takes the group at the beginning of `from`; empty if that is cut short.
    explicit ReplayGroup(std::span<const uint8_t> from);

    float time = 0;  // s
    uint16_t count = 0;
    std::span<const uint8_t> bytes;

    template <class Visit>
    void ForEachRecord(Visit visit) const {
        for (size_t at = headSize; at < bytes.size();) {
            ReplayRecord record{time + float(bytes[at + 4]) * 0.00025f, 0,
                                &bytes[at] + ReplayRecord::headSize};
            std::memcpy(&record.code, &bytes[at], sizeof record.code);
            at += ReplayRecord::headSize + size_t(record.GetLength());
            visit(record);
        }
    }
    // Reads the next group of a file into the buffer. It is empty where the file is cut short or damaged.
    [[nodiscard]] static ReplayGroup Read(SmartFile& file, std::vector<uint8_t>& buffer);
};

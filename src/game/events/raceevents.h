// The payloads of race control's events. Each type is named after its event, and only it knows its byte
// layout.
#pragma once

#include <optional>

#include "foundation/boundedlist.h"
#include "game/events/eventpayload.h"

// A vehicle has crossed a timing line.
struct CheckPoint {
    static constexpr int length = 11, longest = 14;

    float elapsed = 0;                         // s since the lap began, -1 unknown
    float time = 0;                            // s of the session
    int32_t point = 0;                         // the timing line; for the safety car its new mode
    int32_t laps = 0;                          // laps before the crossing; -1: not yet started
    uint8_t fuel = 255;                        // a full tank is 255
    std::optional<uint32_t> controlAndAids{};  // the slot's 24 status bits, when they have changed

    int GetLength() const { return controlAndAids ? longest : length; }
    void Write(GameEvent& event) const {
        event.Put(0, elapsed), event.Put(4, time);
        event.Put(8, uint16_t(point << lapBits | (laps < 0 ? noLaps : laps & noLaps)));
        event.Put(10, fuel);
        if (controlAndAids)
            event.Put(11, uint16_t(*controlAndAids)), event.Put(13, uint8_t(*controlAndAids >> 16));
    }
    static CheckPoint Read(const GameEvent& event) {
        const int word = event.Get<uint16_t>(8), laps = word & noLaps;
        CheckPoint result{event.Get<float>(0),        event.Get<float>(4),    word >> lapBits,
                          laps == noLaps ? -1 : laps, event.Get<uint8_t>(10), {}};
        if (event.payloadLength >= longest)
            result.controlAndAids = event.Get<uint16_t>(11) | uint32_t(event.Get<uint8_t>(13)) << 16;
        return result;
    }

  private:
    static constexpr int lapBits = 14, noLaps = (1 << lapBits) - 1;
};

struct CountDown {
    static constexpr int length = 8;
    float start = 0, green = 0;  // s of the session

    void Write(GameEvent& event) const { event.Put(0, start), event.Put(4, green); }
    static CountDown Read(const GameEvent& event) { return {event.Get<float>(0), event.Get<float>(4)}; }
};

struct NextPhase {
    static constexpr int length = 12;
    int32_t phase = 0;
    float endTime = 0, startTime = 0;  // s of the session

    void Write(GameEvent& event) const {
        event.Put(0, phase), event.Put(4, endTime), event.Put(8, startTime);
    }
    static NextPhase Read(const GameEvent& event) {
        return {event.Get<int32_t>(0), event.Get<float>(4), event.Get<float>(8)};
    }
};

struct SkipFormation {
    static constexpr int length = 4;
    float time = 0;  // s of the session

    void Write(GameEvent& event) const { event.Put(0, time); }
    static SkipFormation Read(const GameEvent& event) { return {event.Get<float>(0)}; }
};

struct YellowFlag {
    static constexpr int length = 2;
    uint8_t state = 0;
    uint8_t doubleFile = 0;  // 1 for two lines at the restart

    void Write(GameEvent& event) const { event.Put(0, state), event.Put(1, doubleFile); }
    static YellowFlag Read(const GameEvent& event) { return {event.Get<uint8_t>(0), event.Get<uint8_t>(1)}; }
};

struct PitExitLight {
    static constexpr int length = 1;
    bool approaching = false;  // a vehicle comes along the track
    bool open = false;

    void Write(GameEvent& event) const { event.Put(0, uint8_t(approaching | open << 1)); }
    static PitExitLight Read(const GameEvent& event) {
        const auto bits = event.Get<uint8_t>(0);
        return {(bits & 1) != 0, (bits & 2) != 0};
    }
};

// A vehicle has retired.
struct DNF {
    static constexpr int length = 5;
    uint8_t reason = 0;
    float lapDistance = 0;  // m

    void Write(GameEvent& event) const { event.Put(0, reason), event.Put(1, lapDistance); }
    static DNF Read(const GameEvent& event) { return {event.Get<uint8_t>(0), event.Get<float>(1)}; }
};

struct PitState {
    static constexpr int length = 1;
    int32_t state = 0, lapTiming = 0;

    void Write(GameEvent& event) const { event.Put(0, uint8_t(state | lapTiming << 4)); }
    static PitState Read(const GameEvent& event) {
        const auto packed = event.Get<uint8_t>(0);
        return {packed & 15, packed >> 4};
    }
};

struct TrackOrderAdd {
    static constexpr int length = 6;
    int16_t cautionLaps = 0;
    float key = 0;

    void Write(GameEvent& event) const { event.Put(0, cautionLaps), event.Put(2, key); }
    static TrackOrderAdd Read(const GameEvent& event) { return {event.Get<int16_t>(0), event.Get<float>(2)}; }
};

// The payload of AdjFormLaps and of ChangeLaps.
struct LapAdjustment {
    static constexpr int length = 2;
    uint8_t slot = 0;
    int8_t change = 0;

    void Write(GameEvent& event) const { event.Put(0, slot), event.Put(1, change); }
    static LapAdjustment Read(const GameEvent& event) {
        return {event.Get<uint8_t>(0), event.Get<int8_t>(1)};
    }
};

struct SetPenaltyMass {
    static constexpr int length = 2;
    uint8_t slot = 0;
    uint8_t mass = 0;  // kg

    void Write(GameEvent& event) const { event.Put(0, slot), event.Put(1, mass); }
    static SetPenaltyMass Read(const GameEvent& event) {
        return {event.Get<uint8_t>(0), event.Get<uint8_t>(1)};
    }
};

struct SpeedComp {
    std::array<uint8_t, 104> levels{};  // 0 to 255, for each vehicle in use, in the order of the slots
    int count = 0;

    int GetLength() const { return count; }
    void Write(GameEvent& event) const { std::copy_n(levels.begin(), count, event.payload.begin()); }
    static SpeedComp Read(const GameEvent& event) {
        SpeedComp result;
        result.count = std::min<int>(event.payloadLength, int(result.levels.size()));
        std::copy_n(event.payload.begin(), result.count, result.levels.begin());
        return result;
    }
};

struct NewStations {
    struct Exception {
        uint8_t worker, state;
    };
    static constexpr int mostExceptions = 190;

    uint8_t usual = 0;  // the state that most workers show
    BoundedList<Exception, mostExceptions> exceptions;

    int GetLength() const { return 1 + 2 * int(exceptions.size()); }
    void Write(GameEvent& event) const {
        event.Put(0, usual);
        for (int at = 1; const Exception& one : exceptions)
            event.Put(at++, one.worker), event.Put(at++, one.state);
    }
    static NewStations Read(const GameEvent& event) {
        NewStations result{event.Get<uint8_t>(0), {}};
        for (int at = 1; at + 1 < event.payloadLength; at += 2)
            result.exceptions.push_back({event.Get<uint8_t>(at), event.Get<uint8_t>(at + 1)});
        return result;
    }
};

// The payload of Penalty and of PenaltyLive. The long form also takes laps away.
struct GivenPenalty {
    static constexpr int length = 1, longest = 4;
    int32_t kind = 0;
    int seconds = 0;  // 0 to 63
    int16_t lapsToDeduct = 0;

    int GetLength() const { return lapsToDeduct ? longest : length; }
    void Write(GameEvent& event) const {
        const auto packed = uint8_t(kind << secondsBits | seconds);
        if (!lapsToDeduct) return event.Put(0, packed);
        event.Put(0, lapsToDeduct), event.Put(2, packed), event.Put<uint8_t>(3, 0);
    }
    static GivenPenalty Read(const GameEvent& event) {
        const bool withLaps = event.payloadLength == longest;
        const int packed = event.Get<uint8_t>(withLaps ? 2 : 0);
        return {packed >> secondsBits, packed & ((1 << secondsBits) - 1),
                withLaps ? event.Get<int16_t>(0) : int16_t(0)};
    }

  private:
    static constexpr int secondsBits = 6;
};

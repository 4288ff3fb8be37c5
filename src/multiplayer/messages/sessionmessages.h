// The payloads of the messages by which a node enters a session, follows it and leaves it. Each type has the
// name of its event, and alone knows its bytes.
#pragma once

#include "foundation/boundedlist.h"
#include "game/events/eventpayload.h"

struct PlayerReady {
    static constexpr int length = 3, longest = 67;
    uint8_t kind = 0;  // `PlayerKind`
    int16_t uniqueId = 0;
    std::string_view name;

    int GetLength() const { return length + int(name.size()); }
    void Write(GameEvent& event) const { event.Put(0, kind), event.Put(1, uniqueId), event.PutText(3, name); }
    static PlayerReady Read(const GameEvent& event) {
        return {event.Get<uint8_t>(0), event.Get<int16_t>(1), event.GetText(3)};
    }
};

struct PlayerVerify {
    static constexpr int mostWords = 52, slotShift = 25;
    static constexpr int length = 4, longest = length + 4 * mostWords;
    bool first = false;  // the first message of an answer; the others only go on with the vehicles
    std::array<uint8_t, 2> seeds{};  // for the checksums of the files
    uint8_t slot = GameEvent::noSlot;
    BoundedList<uint32_t, mostWords> vehicles{};  // each slot's number above the bits of its `PackLapWord`

    int GetLength() const { return length + 4 * int(vehicles.size()); }
    void Write(GameEvent& event) const {
        event.Put(0, uint8_t(first)), event.Put(1, seeds[0]), event.Put(2, seeds[1]), event.Put(3, slot);
        for (int at = length; const uint32_t vehicle : vehicles)
            event.Put(std::exchange(at, at + 4), vehicle);
    }
    static PlayerVerify Read(const GameEvent& event) {
        PlayerVerify result{event.Get<uint8_t>(0) != 0,
                            {event.Get<uint8_t>(1), event.Get<uint8_t>(2)},
                            event.Get<uint8_t>(3)};
        for (int at = length; at + 4 <= event.payloadLength; at += 4)
            result.vehicles.push_back(event.Get<uint32_t>(at));
        return result;
    }
};

struct ClientKick {
    static constexpr int length = 5, longest = GameEvent::longestPayload;
    int32_t node = 0;
    std::string_view reason;

    int GetLength() const { return length + int(reason.size()); }
    void Write(GameEvent& event) const { event.Put(0, node), event.PutText(4, reason); }
    static ClientKick Read(const GameEvent& event) { return {event.Get<int32_t>(0), event.GetText(4)}; }
};

struct RideAlong {
    static constexpr int length = 6;
    int16_t rider = 0;             // his entry among the players
    int16_t ridden = 0, left = 0;  // slots, -1 none

    void Write(GameEvent& event) const { event.Put(0, rider), event.Put(2, ridden), event.Put(4, left); }
    static RideAlong Read(const GameEvent& event) {
        return {event.Get<int16_t>(0), event.Get<int16_t>(2), event.Get<int16_t>(4)};
    }
};

struct DriverChangeNotify {
    static constexpr int length = 5;
    uint8_t node = 0;  // the node that takes over; `DriverChange` begins with it too
    float time = 0;    // s of the session

    void Write(GameEvent& event) const { event.Put(0, node), event.Put(1, time); }
    static DriverChangeNotify Read(const GameEvent& event) {
        return {event.Get<uint8_t>(0), event.Get<float>(1)};
    }
};

struct NetRestart {
    static constexpr int length = 1;
    int8_t session = 0;

    void Write(GameEvent& event) const { event.Put(0, session); }
    static NetRestart Read(const GameEvent& event) { return {event.Get<int8_t>(0)}; }
};

struct AdminStatus {
    static constexpr int length = 1;
    uint8_t level = 0;

    void Write(GameEvent& event) const { event.Put(0, level); }
    static AdminStatus Read(const GameEvent& event) { return {event.Get<uint8_t>(0)}; }
};

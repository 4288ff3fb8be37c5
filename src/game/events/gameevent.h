// The event record: what happens in a session is carried by events, between the parts of the game, to other
// players and into the replay.
//
// A network message is the time stamp (2 bytes), the code word and the payload.
#pragma once

#include <array>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>

#include "foundation/vector.h"

enum class EventCategory : uint8_t { location, vfx, misc, system, comm, other };

// How an event travels. A receiver drops a `repeated` event that comes from another session.
enum class Delivery : uint8_t { repeated = 0, local = 1, unrecorded = 2, reliable = 3 };

struct GameEvent {
    static constexpr int longestPayload = 396;
    static constexpr int noSlot = 255;
    static constexpr int noSender = -1;

    float time = 0;     // s of simulation time
    uint32_t code = 0;  // category 31-29, delivery 28-27, session 26-23, type 22-17, length 16-8, slot 7-0
    std::array<uint8_t, longestPayload> payload;

    // The code word's fields.
    EventCategory category{};
    Delivery delivery{};
    uint8_t session = 0, type = 0, slot = 0;
    uint16_t payloadLength = 0;
    int32_t sender = noSender;  // network node

    // False, nothing changed, when a value is out of its field's range or the payload too long.
    bool SetHeader(EventCategory newCategory, int newSession, Delivery newDelivery, int newSlot, int newType,
                   int newLength);
    // Header, time and sender in one call, with the current session.
    bool Init(Delivery newDelivery, EventCategory newCategory, float newTime, int newType, int newLength = 0,
              int newSlot = noSlot, bool setSender = true);
    void SetSender();  // sets `sender` to the local network node
    // Splits a received code word; false when its payload would not fit.
    [[nodiscard]] bool DecodeHeader();
    void CopyTo(GameEvent& other) const;  // copies only the used part of the payload

    bool Is(EventCategory c, int t) const { return category == c && type == t; }

    // Payload values, little-endian. A value that lies beyond the payload reads as 0 and is not written.
    template <class T>
    [[nodiscard]] T Get(int offset) const {
        static_assert(std::is_arithmetic_v<T>);
        T value{};
        if (offset >= 0 && offset + int(sizeof value) <= payloadLength)
            std::memcpy(&value, payload.data() + offset, sizeof value);
        return value;
    }
    template <class T>
    void Put(int offset, T value) {
        static_assert(std::is_arithmetic_v<T>);
        if (offset >= 0 && offset + int(sizeof value) <= payloadLength)
            std::memcpy(payload.data() + offset, &value, sizeof value);
    }
    // The text from the offset to a zero byte or the payload's end.
    [[nodiscard]] std::string_view GetText(int offset = 0) const;
    void PutText(int offset, std::string_view text);  // cut at the payload's end
    // Three signed bytes for a vector whose parts lie between -1 and 1.
    [[nodiscard]] Vec3 GetSignedUnits(int offset) const;
    void PutSignedUnits(int offset, const Vec3& vector);
};

[[nodiscard]] std::string GetEventTypeName(uint32_t code);  // for example "System::CheckPoint"

// Makes the 16-bit time stamp of a message, and the full time from it again. The receiver's clock must be
// within 8 s of that time.
[[nodiscard]] uint16_t MakeTimeStamp(float time);
[[nodiscard]] float ConvertTimeStamp(uint16_t stamp, double localTime);

// --- packed values --------------------------------------------------------------------------------
// All are rounded. A value out of range becomes the nearest one in range.
using PackedPosition = std::array<uint32_t, 2>;
[[nodiscard]] PackedPosition PackPosition(const Vec3& position);  // m: x, z up to +-32767.98, y +-4095.99
[[nodiscard]] Vec3 UnpackPosition(const PackedPosition& packed);
[[nodiscard]] uint32_t PackOrientation(const Quaternion& unit);
[[nodiscard]] Quaternion UnpackOrientation(uint32_t packed);
[[nodiscard]] uint32_t PackVelocity(const Vec3& velocity);  // m/s: x, z up to +-191.5, y +-95.5
[[nodiscard]] Vec3 UnpackVelocity(uint32_t packed);
// Packs a vector of any unit into 5 bytes. A record can hold a second vector in 3 bytes behind them, packed
// by `PackVector24`.
void PackVector40(const Vec3& vector, uint8_t* fiveBytes);  // x and z up to +-255.97, y up to +-102.35
[[nodiscard]] Vec3 UnpackVector40(const uint8_t* fiveBytes);
void PackVector24(const Vec3& vector, uint8_t* threeBytes);  // x up to +-0.984, y +-3.984, z +-1.984
[[nodiscard]] Vec3 UnpackVector24(const uint8_t* threeBytes);
// kind 0 to 3, level 0 to 1, ratio 0.25 to 4
[[nodiscard]] std::array<uint8_t, 3> PackLevelAndRatio(int kind, float level, uint8_t number, float ratio);
struct LevelAndRatio {
    int kind;
    float level;
    uint8_t number;
    float ratio;
};
[[nodiscard]] LevelAndRatio UnpackLevelAndRatio(const uint8_t* threeBytes);

// `PackLocationEvent` shortens the payload of a full vehicle location (types 7 to 17) from 61 to the 49 bytes
// that are sent, `UnpackLocationEvent` restores it. Other events stay as they are.
void PackLocationEvent(GameEvent& event);
void UnpackLocationEvent(GameEvent& event);

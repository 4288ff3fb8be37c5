// The payloads of events that are seen and heard on the track. Each type is named after its event, and only
// it knows its byte layout. Smoke and brake glow (VFX::Terrain) are packed by `VehicleGraphics`.
#pragma once

#include "game/events/eventpayload.h"

struct WallSkid {
    static constexpr int length = 12;
    Vec3 position, normal;
    float opacity = 0;  // 0 to 1

    void Write(GameEvent& event) const {
        const PackedPosition packed = PackPosition(position);
        event.Put(0, packed[0]), event.Put(4, packed[1]);
        event.PutSignedUnits(8, normal);
        event.Put(11, uint8_t(opacity * 255 + 0.5f));
    }
    static WallSkid Read(const GameEvent& event) {
        return {UnpackPosition({event.Get<uint32_t>(0), event.Get<uint32_t>(4)}), event.GetSignedUnits(8),
                float(event.Get<uint8_t>(11)) / 255};
    }
};

struct DentBody {
    static constexpr int length = 6;
    Vec3 point;  // m, in the vehicle's axes
    Vec3 depth;

    void Write(GameEvent& event) const {
        event.PutSignedUnits(0, {point.x / reach.x, point.y / reach.y, point.z / reach.z});
        event.PutSignedUnits(3, depth);
    }
    static DentBody Read(const GameEvent& event) {
        const Vec3 share = event.GetSignedUnits(0);
        return {{share.x * reach.x, share.y * reach.y, share.z * reach.z}, event.GetSignedUnits(3)};
    }

  private:
    static constexpr Vec3 reach{2, 1.5f, 3.5f};  // m
};

struct VehSoundStart {
    static constexpr int length = 3;
    LevelAndRatio sound;

    void Write(GameEvent& event) const {
        const auto bytes = PackLevelAndRatio(sound.kind, sound.level, sound.number, sound.ratio);
        for (int i = 0; i < length; ++i) event.Put(i, bytes[size_t(i)]);
    }
    static VehSoundStart Read(const GameEvent& event) {
        const std::array bytes{event.Get<uint8_t>(0), event.Get<uint8_t>(1), event.Get<uint8_t>(2)};
        return {UnpackLevelAndRatio(bytes.data())};
    }
};

// The payload of Lightning and of Thunder.
struct StormLevel {
    static constexpr int length = 1;
    float level = 0;  // 0 to 1

    void Write(GameEvent& event) const { event.Put(0, uint8_t(level * 255)); }
    static StormLevel Read(const GameEvent& event) { return {float(event.Get<uint8_t>(0)) / 255}; }
};

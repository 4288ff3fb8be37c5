// Location events come at irregular times, from a recording or from the network. These operations give the
// state at any time: between two samples, or beyond a single one along the track's path.
#pragma once

#include <cstdint>
#include <optional>

#include "game/events/eventtypes.h"
#include "game/events/gameevent.h"

[[nodiscard]] constexpr bool IsVehicleStateType(int type) {
    return type >= LocationEvent::ZipLocR && type <= LocationEvent::ZipLoc9;
}

// A vehicle that is nowhere has this for its coordinates.
inline constexpr float missingPosition = 1e18f;
[[nodiscard]] bool HasPosition(const GameEvent& vehicleState);

// The two samples of one vehicle or loose object that lie around a time.
struct InterpolationState {
    static constexpr float never = 1e38f;
    static constexpr int32_t noSession = 14;

    InterpolationState() { Reset(); }
    void Reset();
    void ClearEarlier();
    void ClearLater();
    bool HasEarlier() const { return earlier.time > -never; }
    bool HasLater() const { return later.time < never; }
    bool Brackets(float time) const {
        return HasEarlier() && HasLater() && earlier.time <= time && time <= later.time;
    }
    // Keeps the record when it is nearer to `time` than the sample on its side.
    void AddSample(const GameEvent& record, float time);
    [[nodiscard]] GameEvent Evaluate(float time) const;  // needs both samples

    GameEvent earlier, later;  // of a remote vehicle the later one is the newest that was received
    float lastReceivedTime, lastFullTime;
    int32_t lastReceivedSession;
};

// A vehicle's place and movement in one sample.
struct SampledPose {
    float time = 0;  // s
    Vec3 position, velocity;
    Quaternion orientation;

    static SampledPose Read(float time, const uint8_t* payload);
};
struct InterpolatedPose {
    Vec3 position;
    Quaternion orientation;
    float laterWeight;  // 0 to 1
};
// Samples that cannot belong to one movement are not blended: one of them is the answer.
[[nodiscard]] InterpolatedPose InterpolatePose(const SampledPose& earlier, const SampledPose& later,
                                               float time);

[[nodiscard]] GameEvent InterpolateVehicleState(float time, const GameEvent& earlier, const GameEvent& later);
// Moves a vehicle's state on to another time, by at most `limit` seconds; 0 stands for one second more than
// the limit of the multiplayer settings. A `gravityFactor` of 0 keeps the vehicle from falling.
[[nodiscard]] GameEvent ExtrapolateVehicleState(float limit, float time, const GameEvent& source,
                                                float gravityFactor);
// Keeps a vehicle state at least `extraHeight` above the ground, and a remote vehicle, around its
// `widthClampTime`, within the track's width.
void ClampToTrackWidth(GameEvent& record, float extraHeight);

// Keeps a received Location event as the newest state of its vehicle; false for one that came too late.
bool StoreReceivedState(const GameEvent& record, InterpolationState& state);

// A post with a pointer along the sample's length, in the active view. Main thread.
void DrawSampleMarker(uint32_t color, const Vec3& position, float size, const Vec3& angles,
                      uint32_t secondColor = 0, std::optional<Vec3> secondPoint = {});

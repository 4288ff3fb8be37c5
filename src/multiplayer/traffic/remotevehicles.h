// Vehicles that other nodes drive: each follows its received states through a damped spring, which is the
// stiffer the fresher they are. Simulation thread.
#pragma once

#include <array>
#include <optional>

#include "camera/replay/interpolation.h"
#include "game/vehicleslot.h"

struct RemoteMotion {
    Vec3 position, velocity;  // world
    Matrix33 orientation;
    Vec3 angularVelocity;  // rad/s, about the vehicle's own axes

    static RemoteMotion Read(const GameEvent& location);
};

struct RemoteFollowState : RemoteMotion {
    static constexpr float stepLength = 0.02f;  // s

    Vec3 stiffness, damping;
    float orientationStiffness = 0, orientationDamping = 0;
    std::optional<float> lastStepTime;  // s

    void Reset();
    void SetSpring(float k);
    void SetOrientationSpring(float k);
    // One step, during which the target has gone from `before` to `target`.
    void Follow(const RemoteMotion& before, const RemoteMotion& target, float followFactor);

  private:
    void Carry(const RemoteMotion& before, const RemoteMotion& target);
    void Pull(const RemoteMotion& target);
    void Turn(const Vec3& rotation);
};

class RemoteVehicles {
  public:
    void Reset();
    void ResetBuffers();  // called when a session begins
    void ForgetSteps();   // called when the clock jumps
    void ResetSlot(int slot);

    void StoreRemoteLocation(int slot, const GameEvent& event);
    [[nodiscard]] bool UpdateRemoteVehicle(int slot, float time, GameEvent& state);

    std::array<InterpolationState, VehicleSlot::count> buffers;
    std::array<RemoteFollowState, VehicleSlot::count> followers;

  private:
    void UpdateVisibility(int slot, float time) const;
};

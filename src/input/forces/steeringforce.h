// Turns the torque in the steering column into the force that the player feels.
#pragma once

#include <array>
#include <cstddef>

class SteeringForce {
  public:
    // Call this once a step. `columnTorque` is 1 at the car's nominal maximum, `speed` is in m/s. Gives -1 to
    // 1.
    [[nodiscard]] float Step(float columnTorque, float speed);

  private:
    float Filter(float torque, size_t oldSamples);

    std::array<float, 32> torques{};
    size_t newest = 0;
    float previousTorque = 0;
};

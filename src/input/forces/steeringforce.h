// From the torque in the steering column to the force in the player's hands.
#pragma once

#include <array>
#include <cstddef>

class SteeringForce {
  public:
    // Once a step. The torque is 1 at the car's nominal maximum, the speed in m/s; gives -1 to 1.
    [[nodiscard]] float Step(float columnTorque, float speed);

  private:
    float Filter(float torque, size_t oldSamples);

    std::array<float, 32> torques{};
    size_t newest = 0;
    float previousTorque = 0;
};

// How a vehicle's model changes its shape: tyres that flatten, and suspension arms that follow the wheels.
#pragma once

#include <array>

struct FrameWheelRecord;
class Instance;
class VehicleGraphics;

class VehicleDeformation {
  public:
    void Setup(VehicleGraphics& graphics);  // by the vehicle's damage file
    void PushTyreDeflection(int wheel, const FrameWheelRecord& record);
    void DeformSuspension(VehicleGraphics& graphics, int wheel);
    void Release();

    std::array<Instance*, 4> suspension{};  // of each wheel, where the model has one
};

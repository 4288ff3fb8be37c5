// How a vehicle's model changes its shape: tyres that flatten, and suspension arms that follow the wheels.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/vector.h"

struct FrameWheelRecord;
class Instance;
class Mesh;
class TyreDeformation;
class VehicleGraphics;
struct WheelCollisionProfile;

class VehicleDeformation {
  public:
    VehicleDeformation();
    ~VehicleDeformation();

    void SetTyreProfiles(const std::array<WheelCollisionProfile, 4>& profiles);
    void Setup(VehicleGraphics& graphics);  // by the vehicle's damage file
    void PushTyreDeflection(int wheel, const FrameWheelRecord& record);
    void DeformSuspension(VehicleGraphics& graphics, int wheel);
    void Release();

    std::array<Instance*, 4> suspension{};                  // each wheel's own, where the model has one
    std::array<std::unique_ptr<TyreDeformation>, 4> tyres;  // null without profiles

  private:
    // The vertices that follow a wheel: the more, the further out they are.
    struct Arms {
        struct Vertex {
            int index;
            Vec3 rest;    // in its mesh
            Vec3 offset;  // from the wheel, in its frame
            float weight;
        };
        float start = 0, end = 1;  // shares of their width: where they begin to follow, and follow fully
        Mesh* mesh = nullptr;
        float wheelZ = 0;
        std::vector<Vertex> vertices;
    };
    std::array<Arms, 4> arms;

    void ReadDamageFile(const VehicleGraphics& graphics);
    void SetupSuspensionDeformation(VehicleGraphics& graphics, size_t wheel);
};

// The data that the tyre shader gets for one tyre: the ground under it, and a ring of samples of its tread.
// The colour of each of the tyre's vertices names the sample that belongs to it.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "vehicledata/definition/damagedefinition.h"

struct CollisionTriangle;
class Mesh;
struct MeshPart;
class VehicleGraphics;
struct VehiclePart;

class TyreDeformation {
  public:
    static constexpr const char* shaderName = "L2BumpSpecMapT0LerpAllVertexAlpha";
    static constexpr int firstRegister = 84;
    enum Constant {  // places among the floats that the shader gets
        groundNormal = 16,
        groundDistance = 19,
        showsSamples = 20,
        innerRadius = 21,
        meshRadius = 22,
        outerRadius = 23,
        firstSamples = 40,
    };

    explicit TyreDeformation(const WheelCollisionProfile& shape);
    TyreDeformation(const TyreDeformation&) = delete;
    ~TyreDeformation();

    static void InstallCallback();  // for the shader, once it is loaded
    void Setup(const VehicleGraphics& owner, const VehiclePart& tyrePart);
    void PushSamples(std::span<const uint16_t> ring, size_t start, size_t count);
    // Brings the constants up to date for the active view, and returns those that the shader needs.
    std::span<const float> PrepareConstants();
    uint32_t GetVertexTag(const Vec3& position) const;  // the colour of a vertex of the tyre's mesh

  private:
    static void TyreShaderPassCallback(const MeshPart* part);
    void TagMesh(Mesh& mesh);
    int FindProfilePoint(float x, float radius) const;
    void UpdateTyreGroundPlane(const Vec3& centre);
    size_t SampleCount() const { return size_t(profile.count) * profile.points.size(); }

    WheelCollisionProfile profile;
    const VehicleGraphics* graphics = nullptr;
    const VehiclePart* part = nullptr;
    std::vector<float> constants;

    struct Ground {
        Vec3 centre{1e11f, 1e11f, 1e11f};  // the wheel's centre when this ground was found
        Vec3 normal;                       // world
        float distance = 0;                // m from the centre along the normal
    } ground;
    std::vector<const CollisionTriangle*> walls;  // filled by the ground query, but not used
};

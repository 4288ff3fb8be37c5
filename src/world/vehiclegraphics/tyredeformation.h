// What the tyre shader is told of one tyre: the ground under it, and a ring of samples of its tread. The
// colour of each of the tyre's vertices names the sample that belongs to it.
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

    static void InstallCallback();  // on the shader, once it is loaded
    void Setup(const VehicleGraphics& owner, const VehiclePart& tyrePart);
    void PushSamples(std::span<const uint16_t> ring, size_t start, size_t count);
    // Brings the constants up to date for the active view, and gives those to send.
    std::span<const float> PrepareConstants();
    uint32_t GetVertexTag(const Vec3& position) const;  // in the tyre's mesh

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
        Vec3 centre{1e11f, 1e11f, 1e11f};  // of the wheel when it was found
        Vec3 normal;                       // world
        float distance = 0;                // m from the centre along the normal
    } ground;
    std::vector<const CollisionTriangle*> walls;  // the query's, of no use here
};

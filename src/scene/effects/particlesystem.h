// Many small copies of one shape, a textured quad or the part of a mesh file, drawn at once. The game
// activates particles from a fixed pool and moves, turns, scales and colours them.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/transform.h"
#include "scene/mesh.h"

class Scene;
class View;

struct ParticleSystemDesc {
    static constexpr uint32_t plane = 0x1;
    static constexpr uint32_t gmt = 0x8;
    static constexpr uint32_t faceCamera = 0x10;
    static constexpr uint32_t faceCameraYaw = 0x20;
    static constexpr uint32_t editable = 0x200;
    static constexpr uint32_t ownVertices = 0x400;
    static constexpr uint32_t oneSided = 0x800;
    static constexpr uint32_t keepFlag = 0x1000;
    static constexpr uint32_t ownShader = 0x2000;

    uint32_t flags = 0;
    std::string name;
    int32_t count = 0;
    float size[3] = {1, 1, 1};  // a note of the caller's: not used here
    float range = 100;
    std::string gmtFile;
    uint32_t materialFlags = 0;  // Material::blended for alpha-blended particles
    uint32_t stageFlags = 0;
    uint32_t color = 0xFFFFFFFF;  // ARGB
    uint32_t blend = 0x10002;
    uint32_t colorKey = 0;  // of the texture's transparent texels
    int32_t stageMode = 3;
    std::string texture, environmentMap, material, shader;
};

struct Particle {
    static constexpr uint32_t active = 0x100;
    static constexpr uint32_t positionChanged = 0x10000, anglesChanged = 0x20000, scaleChanged = 0x40000;

    uint32_t flags = 0;
    int32_t slot = -1;  // in the active stack
    uint32_t color = 0xFFFFFFFF;
    float sortDistance = 0;
    EngineTransform transform;
};

class ParticleSystem {
  public:
    static constexpr uint32_t plane = 0x1, gmt = 0x8;
    static constexpr uint32_t faceCamera = 0x10, faceCameraYaw = 0x20;
    static constexpr uint32_t depthSort = 0x40;
    static constexpr uint32_t visible = 0x100;
    static constexpr uint32_t editable = 0x200, ownVertices = 0x400, oneSided = 0x800, keepFlag = 0x1000;
    static constexpr uint32_t depthBiased = 0x4000;
    static constexpr uint32_t highlighted = 0x8000;
    static constexpr uint32_t verticesChanged = 0x80000;
    static constexpr uint32_t ownNear = 0x100000, ownFar = 0x200000;
    static constexpr uint32_t buffersCreated = 0x2000000;
    static constexpr uint32_t settled = 0x4000000;

    explicit ParticleSystem(Scene& owner);
    ~ParticleSystem();
    ParticleSystem(const ParticleSystem&) = delete;
    ParticleSystem& operator=(const ParticleSystem&) = delete;

    uint32_t flags = visible;
    std::string name;
    int32_t verticesPerParticle = 0, indicesPerParticle = 0;
    std::vector<Particle> pool;
    std::vector<Particle*> stack;  // the active ones
    MeshPart part;
    Shader* shader = nullptr;
    std::vector<ParticleVertex> templateVertices;
    std::vector<uint16_t> templateIndices;
    std::vector<ParticleVertex> particleVertices;  // a block per particle, in the order of the stack
    float nearClip = 0, farClip = 0;               // in place of the view's, with `ownNear`, `ownFar`

    int Init(const ParticleSystemDesc& description);  // 0, or -1 after an engine error
    int PoolSize() const { return int(pool.size()); }
    int ActiveCount() const { return int(stack.size()); }

    void ActivateParticle(int n);
    void DeactivateParticle(int n);
    void SetActiveCount(int n);
    void SetParticlePosition(int n, const Vec3& position);
    void SetParticleAngles(int n, const Vec3& angles);
    void SetParticleScale(int n, const Vec3& scale);
    void SetParticleColor(int n, uint32_t argb);
    void SetVertexColor(int n, int vertex, uint32_t argb);
    void SetVertex(int n, int vertex, const Vec3& position, uint32_t argb);
    void SetVertexUV(int n, int vertex, float u, float v, int set);
    void SetZBias(int level);  // 0 to 15

    void Render(View& view);  // called while the device draws the scene
    void ReleaseBuffers();    // on device loss; made again at the next draw

  private:
    int InitPlane(const ParticleSystemDesc& description);
    int InitFromGMT(const ParticleSystemDesc& description);
    void CreatePool(int count);
    void TakeShader(std::string_view name, std::string_view otherwise);
    bool LockVertices();
    ParticleVertex* BlockOf(const Particle& particle);
    int CreateBuffers();
    void DrawTransformed(View& view);
    void DrawEditable(View& view);
    Particle* ActiveParticle(int n);
    ParticleVertex* EditableVertex(int n, int vertex);

    Scene& scene;
};

// Renders the surroundings of a point, or the mirror image of the camera's view, into a texture that
// reflective materials show.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/timer.h"
#include "scene/renderbucket.h"
#include "scene/view.h"

class Instance;
class Mesh;
class Scene;
class Shader;
class Texture;

class ReflectionMapper {
  public:
    enum Kind : int32_t { planar = 16, spherical = 32, cubic = 64 };

    static constexpr uint32_t enabled = 0x1;
    static constexpr uint32_t rendered = 0x2;  // this frame
    static constexpr uint32_t rateLimited = 0x4;
    static constexpr uint32_t tooFar = 0x8;
    static constexpr uint32_t isPlanar = 0x10, isSpherical = 0x20, isCubic = 0x40;
    static constexpr uint32_t untracked = 0x80;
    static constexpr uint32_t tracksMoveable = 0x100;
    static constexpr uint32_t fixedPosition = 0x800;  // stays where it is put, whatever it tracks

    ReflectionMapper(Scene& owner, int number);
    ~ReflectionMapper();
    ReflectionMapper(const ReflectionMapper&) = delete;
    ReflectionMapper& operator=(const ReflectionMapper&) = delete;

    uint32_t flags = untracked;
    std::string name;
    int32_t index = 0;
    int32_t textureSize = 128;
    float updateRate = 1;      // renders per second
    float staticSwitch = 100;  // m from the camera: beyond it a tracked mapper stands still
    Vec3 position;
    float reach = 0;
    int32_t countdown = 0;
    uint32_t meshMask = 0x8000000;  // a reflected mesh shares a flag with it; 0: every mesh
    FrameTimer timer;
    std::vector<std::unique_ptr<View>> views;  // one, or six for a cube
    Texture* target = nullptr;
    Instance* trackingInstance = nullptr;
    Matrix44 planarTextureMatrix;
    std::array<Shader*, 2> shaders = {};
    std::vector<Instance*> reflectors, exclusions;
    std::vector<std::array<RenderBucket, RenderPass::count>> buckets;  // per view
    int32_t boundMaterials = 0;
    float lastElapsed = 0;  // s

    int Init(std::string_view mapperName, Kind kind, int size);
    void SetUpdateRate(float rendersPerSecond);
    void SetTrackingInstance(Instance* instance);
    void Enable() { flags |= enabled; }
    void Disable() { flags &= ~enabled; }
    void SetFaceEnabled(int view, bool on);
    void SetViewBit(bool on);  // its pictures are exposed together with what shows them
    void AddPreDrawCallback(ViewCallback function, void* userData);

    int AddReflector(Instance* instance, bool onlyIfMasked);
    int AddExclusion(Instance* instance, bool onlyIfMasked);
    int AddReflectorByName(std::string_view instanceName, bool onlyIfMasked = false);
    int AddExclusionByName(std::string_view instanceName, bool onlyIfMasked = false);
    void AddAllButExcluded();
    void ForgetAll();  // its instances and their meshes
    void RemoveMesh(const Mesh* mesh);
    void ForgetInstance(const Instance* instance);

    int CreateTarget(bool recreate = false);
    void Render(View& camera);
    Texture* GetTexture() const { return target; }

  private:
    bool IsDue();
    bool HasMaskedMesh(const Instance& instance) const;
    void Collect(const View& camera, const Vec3& angles, const std::vector<Instance*>& instances);
    void CollectInstance(const View& camera, Instance& instance);
    void DrawPlanar(const View& camera);
    void DrawSpherical();
    void DrawCube();

    Scene& scene;
    std::vector<Instance*> scratch;
};

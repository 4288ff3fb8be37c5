// The sun's shadows: up to eight depth maps, each covering one distance slice of the camera's view, and an
// ambient one that looks straight down and darkens the ground under objects.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "scene/boundingbox.h"

class Instance;
class Light;
class Mesh;
class Scene;
class Shader;
class Texture;
class View;

class CascadedShadowMap {
  public:
    static constexpr uint32_t created = 0x1;
    static constexpr uint32_t hardwareDepth = 0x2;
    static constexpr uint32_t reducedSides = 0x8;
    static constexpr uint32_t atlas = 0x40;
    static constexpr uint32_t enabled = 0x20000;
    static constexpr uint32_t fixedSplits = 0x2000000;
    static constexpr uint32_t sliceOnlyCrop = 0x4000000;
    static constexpr uint32_t ownDirection = 0x20000000;
    static constexpr uint32_t hasAmbient = 0x40000000;

    static constexpr int maxCascades = 8, slots = maxCascades + 1;  // the ambient cascade is the last

    explicit CascadedShadowMap(Scene& owner);
    ~CascadedShadowMap();
    CascadedShadowMap(const CascadedShadowMap&) = delete;
    CascadedShadowMap& operator=(const CascadedShadowMap&) = delete;

    uint32_t flags = enabled;
    Vec3 direction;  // used with the flag `ownDirection`
    float filterSize = 0.5f, diffusion = 0, fadeOut = 0.99f;
    std::array<Matrix44, slots> textureMatrices;  // world to shadow texture
    Light* light = nullptr;
    std::vector<Shader*> depthShaders;
    std::vector<Instance*> casters, ambientCasters;  // top-level instances
    struct CascadeMeshes {
        std::vector<Mesh*> solid, stamped;  // stamped: shaped by their texture's alpha
    };
    std::array<CascadeMeshes, slots> meshes;
    int32_t cascadeCount = 0;
    float splitRatio = 0.96f;
    std::vector<float> nearDistances, farDistances;  // m, one each per cascade
    std::vector<View*> views;                        // the ambient one last
    float ambientNear = 0.5f, ambientFar = 10;
    std::array<float, slots> biases, biasScales;
    std::vector<Texture*> textures;  // atlas pages or one map per cascade, the ambient map, "DepthShadowOff"
    std::array<BoundingBox, slots> volumes;

    int Create(int side, int cascades, uint32_t options, Light* shadowLight = nullptr);
    void AddCaster(Instance& instance);
    void RemoveCaster(const Instance& instance);
    int RenderShadowMaps(View& camera);  // 0, or -2 when disabled or without casters
    void ComputeSplits(float nearDistance, float farDistance, float ratio);

    // `n` is the number of a cascade; `cascadeCount` stands for the ambient one.
    void SetCascadeBias(float bias, int n);
    [[nodiscard]] float GetCascadeBias(int n) const;
    void SetCascadeBiasScale(float scale, int n);
    [[nodiscard]] float GetCascadeBiasScale(int n) const;
    void SetCascadeFar(float distance, int n);
    [[nodiscard]] float GetCascadeFar(int n) const;
    [[nodiscard]] float GetCascadeNear(int n) const;
    void SetCascadeFlag(bool moveableCasters, int n);

  private:
    Texture* CreateMap(const std::string& name, int side, int hardwareFormat);
    View* CreateCascadeView(const std::string& name, Texture& target, int index, bool inAtlas);
    int CreateAtlas(int side);
    int CreateCascades(int side, uint32_t options);
    int CreateAmbientCascade(int side);
    void FindDepthShaders();
    int SlotCount() const { return int(views.size()); }
    bool IsAmbient(int index) const { return index == cascadeCount; }

    void FitCascade(const View& camera, int index, float nearDistance, float farDistance,
                    const Vec3& lightDirection);
    struct Sweep {  // which casters are looked for, and for which cascades
        const View& camera;
        Vec3 direction;
        int first, count;
        uint32_t meshMask;
    };
    void CollectCasters(const std::vector<Instance*>& instances, const Sweep& sweep);
    void CollectMeshes(Instance& instance, const Sweep& sweep, uint32_t hits);
    void BeginTarget(int index);
    bool CropCascade(int index);
    void DrawCascade(int index);

    Scene& scene;
    std::array<BoundingBox, slots> casterBoxes;  // in each cascade's clip space
};

// Options of the shadow maps of scenes that are created afterwards.
struct ShadowMapOptions {
    int32_t side = 1024, cascades = 4;
    bool reducedSides = false;
};
void SetShadowMapOptions(int side, int cascades, bool reducedSides);
[[nodiscard]] const ShadowMapOptions& GetShadowMapOptions();

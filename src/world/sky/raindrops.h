// Rain around the camera. The drops are placed once in a unit cube; every layer draws the same ones, and the
// vertex shader moves, wraps and stretches them.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "scene/boundingbox.h"

class Instance;
class ParticleSystem;
class Scene;
class View;

using BoxPlanes = std::array<Plane, 6>;  // their normals point out

class RainDrops {
  public:
    static constexpr int32_t particleCount = 7500;
    static constexpr size_t maxLayers = 20, maxZones = 28;

    struct Layer {
        float speedFactor = 1;
        Vec3 drift;          // m/s
        Vec3 offset, start;  // m, within the layer's box
        float sizeFactor = 1, dropSizeFactor = 1, streakFactor = 1, alphaFactor = 1, cameraMotionFactor = 1;
    };

    explicit RainDrops(Scene& trackScene) : scene(trackScene) {}
    ~RainDrops();
    RainDrops(const RainDrops&) = delete;
    RainDrops& operator=(const RainDrops&) = delete;

    int32_t drawnCount = 2500;  // drops in each layer
    float dropSize = 0.06f, streakScale = 0.9f, alphaScale = 0.07f;
    float boxSize = 22.5f;                // m
    float layerCount = 6;                 // a fraction fades the last layer
    float fallDrift = 0, fallSpeed = 8;   // m/s
    std::array<Layer, maxLayers> layers;  // of the layers in use, the farthest is the last
    std::vector<BoxPlanes> dryZones;      // where it does not rain, the nearest first

    [[nodiscard]] int Init(std::string_view rainFolder);  // 0 for success, else 1
    void Show(bool on);
    [[nodiscard]] bool IsShown() const;
    void Update(float step, const Vec3* viewedVehicle);  // s; place of the viewed vehicle, or null

  private:
    void PlaceDrops();
    void SetLayerScales();
    void MoveLayers(float step);
    void SortZones(const Vec3& from);
    void PassCallback(View& view);
    void LoadViewConstants(const View& view);
    void LoadLayerConstants(const View& view, size_t n) const;

    struct ViewRecord {
        const View* view = nullptr;  // only compared, since the view may be gone
        Vec3 eyePoint;
        Matrix44 viewProjection;
    };

    Scene& scene;
    ParticleSystem* system = nullptr;
    size_t layersInUse = 0;
    std::array<int32_t, 3> phases = {0, 10000, 20000};  // 16.16 fixed point
    std::vector<ViewRecord> lastViews;                  // how each view was drawn last
    float lastStep = 0;                                 // s
    Vec3 cameraMotion;                                  // m, since the frame before
    bool drawingLayers = false;
    std::vector<Instance*> noRainZones;
};

[[nodiscard]] float SmoothNoise1D(int32_t position);  // -1 to 1; of a 16.16 fixed-point position
[[nodiscard]] BoxPlanes BuildFrustumPlanes(const Vec3 (&corners)[8]);

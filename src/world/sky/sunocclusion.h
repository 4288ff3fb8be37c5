// How much of the sun the clouds hide: they are drawn as seen towards the sun, and that picture is reduced to
// one texel, which every shader can read.
#pragma once

#include "foundation/vector.h"

class Instance;
class Polygon;
class Projector;
class Shader;
class Texture;
class WeatherGfx;

class SunOcclusion {
  public:
    SunOcclusion() = default;
    ~SunOcclusion();
    SunOcclusion(const SunOcclusion&) = delete;
    SunOcclusion& operator=(const SunOcclusion&) = delete;

    float intensityScale = 1;
    float shadowMinDiffusion = -0.25f, shadowMaxDiffusion = 0.25f;
    float aperture = 0.295f;  // radians; counts from the next update on
    float sunHeight = 0;      // m, of the sun's instance
    bool debugView = false;
    Vec3 cameraPosition;          // in the world
    Vec3 sunDirection{0, -1, 0};  // in which its light travels
    Instance* sunInstance = nullptr;
    Texture* target = nullptr;     // what the clouds are drawn into
    Texture* intensity = nullptr;  // the light that the clouds let through: one texel

    // 0 for success, 1 when the projector cannot be made, -1 for the texture or the polygon.
    [[nodiscard]] int Init(WeatherGfx& weatherGraphics, Instance* sun);
    void Update();
    void SetShaderSwitch() const;
    void BindIntensity() const;  // for the view that is about to be drawn

  private:
    int CreateProjector();
    int CreateReduction();
    void LoadReductionConstants() const;
    void FillClear() const;

    WeatherGfx* owner = nullptr;
    Projector* projector = nullptr;
    Shader* occluderShader = nullptr;
    Polygon* reduction = nullptr;
    bool ready = false, ownsIntensity = false;
};

[[nodiscard]] SunOcclusion* GetSunOcclusion();  // null while there is none

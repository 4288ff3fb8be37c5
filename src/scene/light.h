// The lights of a scene: directional (the first is the sun), omni, volume and spot.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/vector.h"
#include "scene/boundingbox.h"

class Instance;
class Scene;
class View;

class Light {
  public:
    enum Type : int32_t { directional = 2, omni = 3, volume = 4, spot = 5 };

    static constexpr uint32_t active = 0x1;
    static constexpr uint32_t castsShadow = 0x2;
    static constexpr uint32_t moveable = 0x80;
    static constexpr uint32_t inView = 0x100;
    static constexpr uint32_t removed = 0x200;  // freed at the next render
    static constexpr uint32_t positionChanged = 0x1000, directionChanged = 0x2000, colorChanged = 0x4000;
    static constexpr uint32_t changeBits = 0xF000;

    Light(Scene* scene, std::string_view name, Type type);

    struct ColorSet {
        Vec3 color;
        float intensity;
    };

    uint32_t flags = inView;
    std::string name;
    Type type;
    ColorSet colors[3] = {{{0, 0, 0}, 1}, {{1, 1, 1}, 1}, {{0, 0, 0}, 0}};  // of `ColorKind` 1 to 3
    Vec3 localPosition{0, 1, 0}, localDirection{0, 1, 0};
    float innerRange = 0, outerRange = 1;   // m; a spot light's inner range is its `GetReach`
    float hotspotAngle = 0, coneAngle = 0;  // radians
    Vec3 attenuation;
    float falloff = 0;
    float intensityScale1 = 1, intensityScale2 = 1;  // the second fades spot lights
    Plane clipPlanes[6];
    Instance* parent = nullptr;
    Vec3 worldPosition{0, 1, 0}, worldDirection{0, 1, 0};
    BoundingBox bounds;
    float sortValue = 0;  // squared distance, while the nearest are chosen
    int32_t partsReached = 0;
    Scene* scene = nullptr;

    void SetName(std::string_view text) { name = text.substr(0, 31); }
    void SetInnerRange(float range) { innerRange = range; }
    void SetOuterRange(float range);
    void SetAttenuation(const Vec3& values);  // for spot lights, as are hotspot, cone angle and falloff
    void SetHotspot(float angle);
    void SetConeAngle(float angle);
    void SetFalloff(float value);
    void SetClipPlane(int n, float a, float b, float c, float d);  // 0 to 5
    void SetColor(int set, const Vec3& color);  // `set`: a `ColorKind`; other numbers do nothing
    void SetColorBytes(int set, int r, int g, int b);
    void SetColorRGB(int set, uint32_t rgb);
    void SetIntensity(int set, float value);
    void SetCastShadow(bool on) { flags = on ? flags | castsShadow : flags & ~castsShadow; }
    void SetActive(bool on);
    void SetPosition(const Vec3& position);
    void SetDirection(const Vec3& direction);

    bool IsActive() const { return flags & active; }
    Vec3 GetColor(int set) const;  // colour times intensity; black when `set` is no `ColorKind`
    float GetIntensity(int set) const;
    float GetIntensityScale(int set) const;
    const Vec3& GetPosition() const { return worldPosition; }
    const Vec3& GetDirection() const { return worldDirection; }
    float GetReach() const;
    bool IsVisible(const View& view);

    void UpdateTransform(const Matrix44* matrix, bool force);
    void UpdateBounds();
    bool CommitChanges();  // true when the light has changed since the last call
};

// A camera of a scene: a transform, a field of view, clip planes, a viewport on a render target, and child
// views. Its transform maps world to view space, so the positions it is given are the negated eye point.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/transform.h"
#include "scene/boundingbox.h"

class Scene;
class Texture;
class View;

using ViewCallback = void (*)(View& view, void* userData);

struct ViewRect {
    int32_t left = 0, top = 0, width = 0, height = 0;
};

class View {
  public:
    static constexpr uint32_t transformSaved = 0x1;
    static constexpr uint32_t clearAll = 0x2;
    static constexpr uint32_t fixedFov = 0x4;  // the horizontal angle does not follow from the vertical one
    static constexpr uint32_t enabled = 0x8;
    static constexpr uint32_t mirrored = 0x10;
    static constexpr uint32_t particles = 0x20;
    static constexpr uint32_t shadowMaps = 0x40;
    static constexpr uint32_t beforeParent = 0x80, afterParent = 0x100;
    static constexpr uint32_t nearLayer = 0x800;  // no far clip plane: depths stay below 0.999
    static constexpr uint32_t offscreenTarget = 0x1000;
    static constexpr uint32_t postProcess = 0x2000;
    static constexpr uint32_t secondList = 0x8000;  // never rendered by Scene::Render
    static constexpr uint32_t frontOfList = 0x20000;
    static constexpr uint32_t orthographic = 0x40000;
    static constexpr uint32_t simpleShader = 0x80000;
    static constexpr uint32_t hasOrientationOffset = 0x1000000;
    static constexpr uint32_t moveableCasters = 0x2000000;

    // What Activate brings up to date.
    static constexpr uint32_t activateView = 0x2, activateProjection = 0x4, activateViewport = 0x8,
                              activateTarget = 0x10, activateOrthographic = 0x20, activateConstants = 0x100;

    // Units of a viewport: pixels without a flag.
    static constexpr uint32_t fractionOfBackBuffer = 0x4000, fractionOfTarget = 0x10000;

    View();
    View(std::string_view name, Scene* scene);
    View(const View&) = delete;
    View& operator=(const View&) = delete;
    ~View();

    uint32_t flags = 0;
    std::string name;
    float nearClip = 1, farClip = 1000;  // m
    float hFovDeg = 90, vFovDeg = 75;
    Vec3 eyePoint;   // in the world
    Vec3 negAngles;  // the negated orientation
    Vec3 eyeOffset, eyeWorld;
    Vec3 centerOffset;  // added to every position
    Vec3 orientOffset;
    int32_t width = 0, height = 0, centerX = 0, centerY = 0, top = 0, left = 0;  // pixels
    float hFov = 1.5707964f, vFov = 1.3089969f;
    float aspect = 1;
    float radius = 0;          // around the frustum, and the half size of an orthographic projection
    float cornerDistance = 0;  // from the eye to the far corners
    uint32_t clearColor = 0x484848;
    uint32_t mask = 0xFFFFFFFF;          // visibility groups that it shows
    uint32_t shadowGroups = 0xFFFFFFFF;  // of the meshes that cast shadows in it
    float lodFactor = 1;
    Plane viewPlanes[6], worldPlanes[6];  // normals point out: inside, every distance is at most 0
    EngineTransform transform, savedTransform;
    Matrix44 worldMatrix;  // view to world space
    Matrix44 projection, viewProjection;
    Scene* scene = nullptr;
    Texture* renderTarget = nullptr;  // none: the device's default
    bool hasTarget = false;           // a target was set, be it the default
    int32_t targetFace = -1;          // of a cube target
    Texture* background = nullptr;
    View* parent = nullptr;
    std::vector<std::unique_ptr<View>> children;

    void Init(std::string_view viewName, Scene* owner);

    void AddChild(View* child);
    void SetChildOrder(View& child, bool before);

    void SetPosition(const Vec3& position);
    void SetOrientation(const Vec3& angles);
    void SetPositionAndOrientation(const Vec3& position, const Vec3& angles);
    void SetOrientationOffset(const Vec3& angles);
    const Vec3& GetPosition() const { return transform.GetPosition(); }
    const Vec3& GetOrientation() const { return transform.GetAngles(); }
    void SaveTransform(bool save);  // false: restore

    static constexpr uint32_t force = 0x200;
    void SetFOV(float h, float v, uint32_t options = 0);  // radians; fixedFov keeps h, force always computes
    void SetClipPlanes(float nearDistance, float farDistance, uint32_t options = 0);  // option: `nearLayer`
    void SetViewport(float x, float y, float w, float h, uint32_t units = 0);
    ViewRect GetViewport(uint32_t units = 0) const;  // pixels, times the scale of the units
    static std::pair<float, float> GetViewportScale(uint32_t units);
    void SetCenterX(int pixels) { centerX = pixels; }
    void SetCenterY(int pixels) { centerY = pixels; }
    void SetRenderTarget(Texture* texture);
    void SetClearColor(uint32_t rgb) { clearColor = rgb; }

    void SetFlag(uint32_t bit, bool on) { flags = on ? flags | bit : flags & ~bit; }
    void SetEnabled(bool on) { SetFlag(enabled, on); }
    void SetMirrored(bool on) { SetFlag(mirrored, on); }
    void SetShadowMapsEnabled(bool on) { SetFlag(shadowMaps, on); }
    void SetMaskBits(uint32_t bits, bool on) { mask = on ? mask | bits : mask & ~bits; }

    // A function that is in the list already is not added again, whatever its data.
    void AddPreViewCallback(ViewCallback function, void* userData);
    void AddPreDrawCallback(ViewCallback function, void* userData);
    void AddPostDrawCallback(ViewCallback function, void* userData);
    void RunPreViewCallbacks();
    void RunPreDrawCallbacks();
    void RunPostDrawCallbacks();

    int Activate(uint32_t bits);
    Matrix44 BuildProjection() const;
    // Draws what the view sees, and its child views.
    void Render();

    struct Pixel {
        int x = 0, y = 0;
    };
    Pixel ProjectToScreen(const Vec3& point) const;  // clamped to the viewport

    void Destroy();  // children and callbacks

  private:
    struct Callback {
        ViewCallback function;
        void* userData;
    };
    using Callbacks = std::vector<Callback>;
    static void AddCallback(Callbacks& list, ViewCallback function, void* userData);
    void RunCallbacks(const Callbacks& list);
    void UpdateView(bool orthographicBox);
    void CollectMeshes();
    void DrawFrame();
    Callbacks preViewCallbacks, preDrawCallbacks, postDrawCallbacks;
};

View& GetDefaultView();  // through which fonts and polygons draw when they are given none

// Where a world point stands on the screen. `ProjectToScreen` is false for a point behind the camera or
// beyond the maximum distance.
struct ScreenPoint {
    float x = 0, y = 0;
    float distance = 0;
    Vec3 left, right;  // world points at its depth on the given screen row, 1.75 pixels left, 2.25 right
};
[[nodiscard]] bool ProjectToScreen(const Vec3& point, const View& view, float maximumDistance, float row,
                                   ScreenPoint& out);

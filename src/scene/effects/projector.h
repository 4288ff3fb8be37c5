// Throws a texture onto the scene from a point, through a view of its own: lamp patterns, decals, moving
// light, or a target that is drawn while the program runs.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "scene/boundingbox.h"
#include "scene/view.h"

class Instance;
class Mesh;
class Scene;
class Shader;
class Texture;
class TextureStage;

class Projector {
  public:
    static constexpr uint32_t floatTarget = 0x1;
    static constexpr uint32_t sceneShader = 0x2;  // together with `floatTarget`: draws with the shadow shader
    static constexpr uint32_t noTarget = 0x4;
    static constexpr uint32_t alternativeTarget = 0x8;
    static constexpr uint32_t created = 0x10000;
    static constexpr uint32_t active = 0x20000;
    static constexpr uint32_t targetLost = 0x40000;
    static constexpr uint32_t outOfDate = 0x80000;
    static constexpr uint32_t dynamic = 0x800000;
    static constexpr uint32_t fromSceneFile = 0x1000000;
    static constexpr uint32_t blended = 0x2000000;  // in the scene's second list
    static constexpr uint32_t moveable = 0x4000000;
    static constexpr uint32_t animated = 0x8000000;
    static constexpr uint32_t alwaysVisible = 0x10000000;
    static constexpr uint32_t targetCreated = 0x40000000;

    explicit Projector(Scene& owner);
    ~Projector();
    Projector(const Projector&) = delete;
    Projector& operator=(const Projector&) = delete;

    struct Placement {
        Vec3 position, direction{0, 0, 1};
        float radius = 1;
        float offset = 100000;  // the view sits this far back along the direction
        float nearClip = 1, farClip = 250;
    };

    uint32_t flags = 0;
    std::string name;
    int32_t index = 0;
    Vec3 worldPosition;
    BoundingBox frustum;
    Vec3 localPosition, localDirection{0, 0, 1}, localUp{0, 1, 0};
    Vec3 direction{0, 0, 1}, up{0, 1, 0};
    float offset = 100000;
    float angle = 1;
    float radius = 1;
    float lodOut = 200;
    float cameraDistance = 0;  // squared, of the last camera view
    int32_t width = 128, height = 128;
    float intensity = 1.5f;
    int32_t sourceBlend = 2, destinationBlend = 1;
    uint32_t receiverMask = 0;  // a receiving mesh must share a flag; 0: every mesh
    std::unique_ptr<TextureStage> stage;
    View* view = nullptr;
    Instance* parent = nullptr;
    Matrix44 worldToTexture;
    Shader* shader = nullptr;
    Scene* scene = nullptr;

    int CreateTextured(const Placement& placement, std::string_view texture, int frames, uint32_t options);
    int CreateRenderTarget(const Placement& placement, int targetWidth, int targetHeight, uint32_t options);
    void Activate();
    void Deactivate();
    bool IsActive() const { return flags & active; }

    void SetPosition(const Vec3& position);
    void SetDirection(const Vec3& direction, float roll);
    void SetRadius(float value);
    void SetOffset(float value);
    void SetNear(float distance);
    float GetNear() const { return view ? view->nearClip : 0; }
    void SetFar(float distance);
    void AddPreDrawCallback(ViewCallback function, void* userData);

    bool Update(const View& camera);  // true when it is to be drawn for that view
    bool Receives(const Instance& instance, uint32_t& planeBits) const;
    bool Receives(Mesh& mesh, uint32_t& planeBits) const;
    bool SphereInFrustum(const Vec3& centre, float sphereRadius, uint32_t& planeBits) const;
    // Draws the instances into the projector's target, those of the first list without writing alpha.
    int RenderTarget(const std::vector<Instance*>& first, const std::vector<Instance*>& second,
                     Shader* drawShader);
    void ReleaseTargetVideo();  // when the device is lost

  private:
    int Init(uint32_t options);
    int CreateView(const Placement& placement);
    int CreateTarget(bool reuse);
    void UpdateMatrices();
};

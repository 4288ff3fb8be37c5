// An object placed in a scene: a transform, meshes, child instances, visibility, and what the collision of
// line segments and the lights need. A top-level instance belongs to its scene's list of moveable or static
// instances (or to a group), a child to its parent.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/engineerror.h"
#include "foundation/transform.h"
#include "scene/actor.h"
#include "scene/boundingbox.h"

class Light;
class Material;
class MaterialLibrary;
class Mesh;
class Scene;
class View;

class Instance : public EngineObject {
  public:
    static constexpr uint32_t hasGroundMesh = 0x1;
    static constexpr uint32_t hasCollisionMesh = 0x2;
    static constexpr uint32_t inMoveableList = 0x20, inStaticList = 0x40;
    static constexpr uint32_t inLitStaticList = 0x100, inLitMoveableList = 0x200;
    static constexpr uint32_t omniLit = 0x400, spotLit = 0x800;
    static constexpr uint32_t sharedBuffers = 0x1000;
    static constexpr uint32_t animated = 0x2000;
    static constexpr uint32_t visibleInView = 0x10000;  // passed the last visibility test
    static constexpr uint32_t hidden = 0x20000;
    static constexpr uint32_t notRendered = 0x40000;
    static constexpr uint32_t hasChildren = 0x80000;  // loaded with children: its bounds hold them too
    static constexpr uint32_t moveable = 0x100000;
    static constexpr uint32_t reflected = 0x200000;
    static constexpr uint32_t transformChanged = 0x400000;
    static constexpr uint32_t transformUpdated = 0x800000;
    static constexpr uint32_t stamp = 0x1000000;  // turned to face the view
    static constexpr uint32_t hasReflectPlane = 0x2000000;
    static constexpr uint32_t beingCreated = 0x4000000;
    static constexpr uint32_t hasSpecial1 = 0x8000000, hasSpecial2 = 0x10000000;
    static constexpr uint32_t billboard = 0x20000000;      // turned about the vertical axis to face the view
    static constexpr uint32_t matrixChanged = 0x40000000;  // this frame
    static constexpr uint32_t crossing = 0x80000000;       // its sphere crossed a view plane

    explicit Instance(Scene* owner);
    ~Instance() override;  // releases its meshes, children, lights and projectors
    Instance(const Instance&) = delete;
    Instance& operator=(const Instance&) = delete;

    uint32_t flags = 0;
    uint32_t visGroups = 0;  // 0: always visible
    int32_t visitStamp = -1;
    Instance* parent = nullptr;
    std::vector<std::unique_ptr<Mesh>> meshes;
    std::vector<std::unique_ptr<Instance>> children;
    std::vector<Instance*> visLinks;
    Vec3 localCentre, worldCentre;
    float radius = 10000;
    float lodScale = 1;
    BoundingBox box;
    Plane reflectPlane;
    EngineTransform transform;
    Matrix44 worldMatrix, mirroredMatrix;
    std::string name;  // upper case, at most 31 characters
    Actor* actor = nullptr;
    std::vector<const ActorResponse*> responses;
    std::vector<Light*> omniLights, spotLights;  // that shine on it; omni lights only if it is moveable
    Scene* scene = nullptr;
    std::vector<Mesh*> litMeshes;
    int32_t special1 = 0, special2 = 0;
    int32_t groupDeformableVertices = 0, groupVertices = 0, groupIndices = 0;

    bool IsMoveable() const { return flags & moveable; }

    // --- building
    void Init(std::string_view instanceName, uint32_t options);
    int Load(std::string_view instanceName, std::string_view path, uint32_t options);  // 0 or -1
    // Adds the mesh of a file. 0, or -1 after an engine error with the instance as it was.
    int LoadGMTFile(std::string_view path, uint32_t meshFlags = 0);
    void FinishLoading();  // centre, LOD chains and scene bounds, once all meshes are there
    Mesh* AddMesh(std::unique_ptr<Mesh> mesh);
    [[nodiscard]] Mesh* FindMesh(std::string_view meshName) const;
    void AddChild(Instance* child);
    void RemoveChild(Instance* child, bool castShadows);
    void AddVisLink(Instance* instance);
    bool UsesMaterial(const Material* material, bool recursive) const;

    // --- transform; angles are reduced to one turn
    void SetPosition(const Vec3& position);
    void Move(const Vec3& offset);
    [[nodiscard]] Vec3 GetPosition() const;
    // The matrix from its meshes to its parent. An instance that is not moveable was modelled where it
    // stands: its matrix is the identity, whatever its position.
    [[nodiscard]] const Matrix44& GetPlacement() const;
    void SetOrientation(const Vec3& angles);
    void Rotate(const Vec3& angles);
    void SetPositionAndOrientation(const Vec3& position, const Vec3& angles);
    [[nodiscard]] Vec3 GetOrientation() const { return transform.GetAngles(); }
    void SetTransform(const EngineTransform& value);
    void SetLodScale(float value);  // children too
    [[nodiscard]] Vec3 GetMeshWorldCenter(int n) const;
    const Plane& GetReflectPlane() const { return reflectPlane; }
    void SetReflectPlane(float a, float b, float c, float d);
    void SetReflected(bool on, bool recursive);
    // Brings the matrices up to date. False for a stamp or billboard when there is no view for it to face.
    bool UpdateTransform(const View* view);
    void UpdateReflectedMatrix();

    // --- visibility: 1 on, 0 off, other values leave a state as it is. Making an instance invisible also
    // ends its rendering, until `rendered` is set again.
    void SetVisibility(int visible, int rendered, bool recursive = false);
    [[nodiscard]] bool IsVisible() const { return !(flags & hidden); }
    [[nodiscard]] bool IsRendered() const { return !(flags & notRendered); }
    void Show() { SetVisibility(1, 1); }
    void Hide() { SetVisibility(0, 0); }
    [[nodiscard]] bool IsInVisGroups(const View* view = nullptr) const;
    void MarkMeshes(bool on, bool recursive);
    void SetMeshHighlight(uint32_t bits, bool on, int value);
    void SetSpecial(int32_t value, uint32_t which);  // hasSpecial1 or hasSpecial2
    int32_t GetGroupVertexCount() const { return groupDeformableVertices + groupVertices; }

    // --- per frame
    bool Cull(View& view);
    bool Cull(View& view, Mesh& mesh);
    void CollectForView(View& view);  // puts visible meshes, also of children, into buckets
    void Draw(View& view, uint32_t drawFlags);
    void ReleaseBuffers();
    void ForgetLight(const Light* light);
    void ForgetActors();

    // --- texture animation (render/textures/textureanimation.cpp). A null material stands for all materials,
    // stage -1 for all stages.
    int FreezeTextureAnimations(const Material* material = nullptr, int stage = -1);
    int PlayTextureAnimations(const Material* material = nullptr, int stage = -1);
    int RewindTextureAnimations(const Material* material = nullptr, int stage = -1);
    int SetTextureAnimationFrame(int frame, const Material* material = nullptr, int stage = -1);
    int GetAnimatedFrameCount(const Material* material = nullptr, int stage = 0) const;

    // --- collision of its line segments with other instances
    struct Segment {
        Vec3 start, end;
    };
    struct CollisionPoint {
        static constexpr uint32_t hit = 0x10, off = 0x20, skipped = 0x40;
        uint32_t state = 0;
        Vec3 start, worldStart, end, worldEnd;
        ActorEvent contact;
    };
    struct CollisionRecord {
        int32_t hitCount = 0;
        float reach = 0;  // from the first mesh's centre to the farthest end
        std::vector<CollisionPoint> points;
    };
    std::unique_ptr<CollisionRecord> collision;
    void SetCollisionPoints(const std::vector<Segment>& segments);
    static constexpr int allPoints = -1;
    void ClearCollisionHits(int n = allPoints);
    int TestCollision(Instance& other, bool testTriangles = true);  // 1 when every point has hit something
    [[nodiscard]] const ActorEvent* GetCollisionContact(int n);     // none when point n is not hit
    void TriggerActorEvent(ActorEvent& event);

  private:
    void IncludeBox(const BoundingBox& other);
    void IncludePlacedChildren();
    void ComputeGroupCentre();
    void GrowRadius(const Vec3& centre, const Matrix44& toTop, bool recursive, float& squared) const;
    void AddMeshesToBuckets(View& view);
    void TestMeshTriangles(Instance& other, Mesh& mesh, const Vec3& centre);
};

// Takes an instance out of its scene or parent and frees it. A null pointer does nothing.
void UnloadInstance(Instance* instance);

// Engine-wide masks of visibility groups: which instances are drawn, and which a scene file creates.
void SetVisGroups(uint32_t bits, bool on);
[[nodiscard]] uint32_t GetVisGroups();
void SetLoadVisGroups(uint32_t bits, bool on);
[[nodiscard]] uint32_t GetLoadVisGroups();

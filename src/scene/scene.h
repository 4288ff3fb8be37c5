// Everything that one scene file describes and the game adds to it: views, instances, lights, projectors,
// reflection mappers, particle systems, shadow maps, animation files, ambient light and fog. `Render` draws
// one frame of it.
//
// What it holds is in scene.cpp, the work of a frame in scene_render.cpp. Beside that:
//   files/scenefile.cpp: reading the scene file
//   light.cpp, nearestlights.cpp, fog.cpp: lamps, ambient light and fog
//   vistree.cpp, primitive.cpp, actor.cpp: what can be seen from where, built-in shapes, answers to events
//   effects/: projectors, reflection mappers, particle systems and shadow maps
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/engineerror.h"
#include "scene/actor.h"
#include "scene/animation.h"
#include "scene/boundingbox.h"
#include "scene/effects/cascadedshadowmap.h"
#include "scene/effects/particlesystem.h"
#include "scene/effects/projector.h"
#include "scene/effects/reflectionmapper.h"
#include "scene/group.h"
#include "scene/instance.h"
#include "scene/light.h"
#include "scene/mesh.h"
#include "scene/renderbucket.h"
#include "scene/view.h"
#include "scene/vistree.h"

class MasArchive;
class SceneFileReader;

class Scene : public EngineObject {
  public:
    enum FogMode : int32_t { fogNone = 0, fogConstant = 1, fogLinear = 2, fogExp = 3, fogExp2 = 4 };

    static constexpr uint32_t drawFront = 0x2;
    static constexpr uint32_t mirrorPlane = 0x4;
    static constexpr uint32_t planarMapper = 0x8;
    static constexpr uint32_t fogChanged = 0x10;
    static constexpr uint32_t shadowAtlas = 0x20;
    static constexpr uint32_t keepUnprepared = 0x100;  // load option: no buffers, no video textures yet
    static constexpr uint32_t loosePackage = 0x400;    // load option: package archives are not searched first
    static constexpr uint32_t convertMeshes =
        0x800;  // write meshes of older versions back in the current one
    static constexpr uint32_t groupLinkSingle = 0x1000, groupDynamic = 0x2000;
    static constexpr uint32_t useVisTree = 0x8000;
    static constexpr uint32_t shadowOptions = 0xF0000;  // any bit: shadow maps, and shadow keywords are read
    static constexpr uint32_t fromFile = 0x100000;
    static constexpr uint32_t blurredShadows = 0x400000;
    static constexpr uint32_t ignoreArchives = 0x1000000, ignoreSearchPaths = 0x2000000;
    static constexpr uint32_t keepArchives = 0x4000000;
    static constexpr uint32_t looseFiles = 0x8000000;
    static constexpr uint32_t animateTextures = 0x10000000;
    static constexpr uint32_t omniLightsChanged = 0x20000000, spotLightsChanged = 0x40000000;

    Scene();
    ~Scene() override;
    Scene(const Scene&) = delete;
    Scene& operator=(const Scene&) = delete;

    uint32_t flags = drawFront | animateTextures;
    double frameStep = 0;  // s
    std::array<RenderBucket, RenderPass::count> buckets;
    std::array<bool, 32> bucketMarks = {};  // a mirrored mesh was ever drawn from it; not used
    std::array<PassList, RenderPass::count> passLists;
    Vec3 ambient{0.525f, 0.525f, 0.525f};
    Vec3 fogColor;
    float fogDensity = 0, fogIn = 0, fogOut = 100000;
    int32_t fogMode = fogNone;
    float minShadowRange = 0.1f, maxShadowRange = 150;  // m
    Plane reflectPlane;
    std::vector<std::unique_ptr<View>> views;     // rendered by Render
    std::vector<std::unique_ptr<View>> auxViews;  // drawn by their owners
    std::vector<std::unique_ptr<Group>> groups;
    std::vector<std::unique_ptr<Instance>> moveables, statics;  // top-level instances without a group
    std::vector<Instance*> litStatics, litMoveables;
    std::vector<Mesh*> animatedMeshes;         // with a skeleton
    std::vector<Mesh*> animatedTextureMeshes;  // with animated stages
    std::vector<Mesh*> prePassPlain, prePassOther;
    std::vector<std::unique_ptr<ReflectionMapper>> reflectionMappers;
    std::vector<std::unique_ptr<Projector>> projectors, projectors2;           // opaque, blended
    std::vector<std::unique_ptr<ParticleSystem>> particles, blendedParticles;  // opaque, blended
    int32_t activeProjectors = 0, activeProjectors2 = 0;
    std::vector<Projector*> visibleProjectors;  // in the view that is being drawn
    std::vector<MeshPart*> projectedParts;      // parts on which the visible projectors fall
    std::vector<std::unique_ptr<AnimationFile>> animationFiles;
    int32_t omniLimit = 6, spotLimit = 0;
    int32_t visFrame = 0;
    int32_t dirLightCount = 0, omniLightCount = 0, spotLightCount = 0, volumeLightCount = 0;  // active ones
    std::vector<std::unique_ptr<Light>> dirLights, omniLights, spotLights, volumeLights;
    std::unique_ptr<VisTree> visTree;
    BoundingBox bounds;
    std::unique_ptr<CascadedShadowMap> shadowMaps;
    int32_t highlightValue1 = 0, highlightValue2 = 0;
    int32_t maxLights = 6;
    Instance* focusInstance = nullptr;
    std::vector<std::unique_ptr<ActorResponse>> actorResponses;

    Light* GetSun() const { return dirLights.empty() ? nullptr : dirLights.front().get(); }

    // --- loading
    int InitFromFile(std::string_view fileName, uint32_t options);  // 0, or -1 after an engine error
    int LoadSceneFile(std::string_view fileName, uint32_t options);
    bool PrepareResources(bool prepareInstances, bool loadTextures);
    bool PrepareInstance(Instance& instance, bool loadTextures);
    int Unload();

    // --- drawing
    void Render(bool presentFirst);
    void ClearPassList(int pass) { passLists[size_t(pass)].Clear(); }
    void AdvanceTextureAnimations(double step);  // render/textures/textureanimation.cpp

    // --- ambient, fog, mirror plane
    void SetAmbientColor(int r, int g, int b);
    void SetAmbientColorF(const Vec3& color) { ambient = color; }
    const Vec3& GetAmbientColor() const { return ambient; }
    void SetFogColor(int r, int g, int b);
    void SetFogColorF(const Vec3& color);
    const Vec3& GetFogColor() const { return fogColor; }
    uint32_t GetFogColorRGB() const;
    void SetFogIn(float distance);
    void SetFogOut(float distance);
    void SetFogDensity(float density);
    void SetFogMode(int32_t mode);
    float GetFogIn() const { return fogIn; }
    float GetFogOut() const { return fogOut; }
    float GetFogDensity() const { return fogDensity; }
    int32_t GetFogMode() const { return fogMode; }
    void SetReflectPlane(float a, float b, float c, float d);
    const Plane& GetReflectPlane() const { return reflectPlane; }
    void SetMeshHighlight(uint32_t bits, bool on, int value);

    // --- views
    View* CreateView(std::string_view name, uint32_t options = 0);
    [[nodiscard]] View* FindView(std::string_view name, const View* parent = nullptr) const;
    void DestroyView(View* view);
    [[nodiscard]] std::unique_ptr<View> TakeView(View* view);  // removed from its list or parent

    // --- instances
    // None after an engine error. The options are the instance's creation flags.
    Instance* CreateInstance(std::string_view name, std::string_view gmtPath, uint32_t options);
    Instance* CreateEmptyInstance(std::string_view name, uint32_t options);
    enum Primitive { triangle = 1, quad = 2, box = 3, pyramid = 4, diamond = 5 };
    Instance* CreatePrimitive(std::string_view name, std::string_view texture, int primitive);
    Instance* AddInstance(std::unique_ptr<Instance> instance);
    [[nodiscard]] std::unique_ptr<Instance> TakeInstance(Instance* instance);  // removed from its list
    void ForgetInstance(Instance& instance);  // before it goes: nothing may point to it any more
    [[nodiscard]] Instance* FindInstance(std::string_view name, const Instance* parent = nullptr) const;
    // The top-level instances: the moveable ones first, then the others, then those of groups.
    [[nodiscard]] std::vector<Instance*> ListInstances() const;
    int GetInstanceCount() const;
    [[nodiscard]] Instance* GetInstance(int n) const;

    // --- animation files. One that is loaded already, by the name inside it, is shared. None after an engine
    // error.
    AnimationFile* LoadAnimation(std::string_view fileName);

    // --- actors
    int SetInstanceActor(Instance& instance, std::string_view actorName);
    const ActorResponse* GetActorResponse(Actor* actor, Response* response);
    int AddInstanceResponse(Instance& instance, std::string_view actorName, std::string_view responseName);
    void TriggerActorEvent(ActorEvent& event);

    // --- lights
    static constexpr uint32_t lightActive = 1, lightCastsShadow = 2;
    Light* CreateLight(std::string_view name, int32_t type, uint32_t options);  // none for an unknown type
    void DestroyLight(Light* light);
    [[nodiscard]] Light* FindLight(std::string_view name, const Instance* instance = nullptr) const;
    // Chooses the omni or spot lights that reach an instance, or one of its meshes.
    void SelectInstanceLights(const View& view, Instance& instance, Light::Type type);
    void SelectMeshLights(Instance& instance, Mesh& mesh, Light::Type type);
    int32_t& ActiveLights(Light::Type type);
    std::vector<std::unique_ptr<Light>>& Lights(Light::Type type);

    // --- projectors; none after an engine error
    Projector* CreateProjector(std::string_view name, const Projector::Placement& placement,
                               std::string_view texture, int frames, uint32_t options);
    Projector* CreateRenderTargetProjector(std::string_view name, const Projector::Placement& placement,
                                           int width, int height, uint32_t options);
    [[nodiscard]] Projector* FindProjector(std::string_view name, const Instance* parent, bool blended) const;

    // --- reflection mappers; none after an engine error
    ReflectionMapper* CreateReflectionMapper(std::string_view name, ReflectionMapper::Kind kind,
                                             int textureSize, Instance* tracked);
    [[nodiscard]] ReflectionMapper* FindReflectionMapper(std::string_view name) const;
    [[nodiscard]] ReflectionMapper* GetReflectionMapper(int n) const;
    int CountReflectionMappers(bool untracked, bool tracked) const;
    int SetTrackingInstanceByName(std::string_view mapperName, Instance* instance);
    void SetReflectionTimers(double seconds);

    // --- shadow maps
    int CreateCascadedShadowMap(int side, int cascades, uint32_t options);
    void EnableShadows(bool on);
    void AddShadowInstance(Instance& instance);
    void RemoveShadowInstance(const Instance& instance);
    void ShowShadowMaps(bool on);

    // --- particle systems; none after an engine error
    ParticleSystem* CreateParticleSystem(const ParticleSystemDesc& description);
    void DestroyParticleSystem(ParticleSystem* system);

    // --- groups
    Group* AddGroup(std::unique_ptr<Group> group);
    [[nodiscard]] Group* FindGroup(std::string_view name) const;
    void SetGroupMethod(uint32_t method);  // groupLinkSingle or groupDynamic
    void SetMaxLights(int n) { maxLights = n; }
    void SetFocusInstance(Instance* instance) { focusInstance = instance; }

    void BuildVisibilityTree();

    // Turns a filled bucket into pass lists.
    void FlushBucket(RenderBucket& bucket);
    void CollectProjectors(const View& view);
    void DrawProjectors(View& view);  // over what the device has drawn
    void CommitSun();                 // lets materials be lit again when the sun has changed

  private:
    void LinkReflections();
    void UpdateLights(std::vector<std::unique_ptr<Light>>& lights);
    void ForgetLight(const Light* light);

    // Reads a scene file; the Parse functions read its blocks. All give 0, or -1 after an engine error, which
    // ends the load.
    int ReadSceneFile(const std::string& fileName, int depth);
    int ParseSceneFile(SceneFileReader& reader, int depth);
    int ParseSettings(SceneFileReader& reader, int depth);
    int ParseView(std::string_view name, View* parent, SceneFileReader& reader);
    int ParseLight(std::string_view name, Instance* owner, SceneFileReader& reader);
    int ParseProjector(std::string_view name, Instance& owner, SceneFileReader& reader);
    int ParseGroup(std::string_view name, SceneFileReader& reader);
    int ParseReflectionMapper(std::string_view name, SceneFileReader& reader);
    int ParseInstance(std::string_view name, Instance* parent, SceneFileReader& reader);
    void ParsePlacement(Instance& instance, Vec3& position, Vec3& angles, SceneFileReader& reader);
    int ParseMesh(Instance& instance, SceneFileReader& reader, int planeCount, bool& skipped);
    int ParseAnimation(Instance& instance, std::string_view file, SceneFileReader& reader);
    void ReleaseArchives(size_t kept = 0);

    // Archives and search paths that the scene's files have opened. They are given back when it is unloaded.
    std::vector<MasArchive*> archives;
    std::vector<std::string> searchPaths;
};

// Creates a scene from its file and adds it to the engine's list: none after an engine error.
Scene* CreateScene(std::string_view fileName, uint32_t options);
Scene* CreateEmptyScene();
int DestroyScene(Scene* scene);
[[nodiscard]] const std::vector<std::unique_ptr<Scene>>& GetSceneList();
[[nodiscard]] Scene* GetCurrentScene();           // the one that loads or was loaded last
int CountSceneMeshes(std::string_view fileName);  // number of MESHFILE lines; -1 after an error

// Is told the progress of loading a scene: at most `callsPerSecond` times a second, and always (`forced`) at
// the start of a file.
using SceneLoadCallback = void (*)(float progress, bool forced);
void SetSceneLoadCallback(SceneLoadCallback callback, float callsPerSecond);
void SetLoadingTotals(int expectedSteps, float scale);
void SceneLoadProgressStep(bool forced);

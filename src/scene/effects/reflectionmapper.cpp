#include "scene/effects/reflectionmapper.h"

#include "foundation/containers.h"
#include "foundation/text.h"
#include "foundation/units.h"
#include "render/renderdevice.h"
#include "scene/scene.h"

namespace {

constexpr float rightAngle = piF / 2;

struct CubeFace {
    const char* name;
    Vec3 offset;  // angles
};
constexpr CubeFace cubeFaces[] = {{"RT", {0, -piF / 2, 0}}, {"LF", {0, piF / 2, 0}}, {"TP", {piF / 2, 0, 0}},
                                  {"BT", {-piF / 2, 0, 0}}, {"FR", {0, 0, 0}},       {"BK", {0, -piF, 0}}};

constexpr uint32_t everything = View::activateView | View::activateProjection | View::activateViewport |
                                View::activateTarget | View::activateConstants;

void DestroyTarget(Texture*& target) {
    if (target) ReleaseTexture(target);
    target = nullptr;
}

}  // namespace

ReflectionMapper::ReflectionMapper(Scene& owner, int number) : index(number), scene(owner) {
    timer.SetTime(-2.0 * number);
}

ReflectionMapper::~ReflectionMapper() {
    for (const auto& material : GetMaterialLibrary().materials)
        if (material->reflectionMapper == this) material->SetReflectionMapper(nullptr);
    DestroyTarget(target);
    for (Shader* shader : shaders)
        if (shader && renderDevice) renderDevice->ReleaseShader(shader);
}

int ReflectionMapper::Init(std::string_view mapperName, Kind kind, int size) {
    struct Settings {
        float fov, nearClip, farClip;
        uint32_t color, meshMask;
    };
    const Settings settings = kind == planar      ? Settings{rightAngle, 1, 150, 0xF0F0F0, Mesh::reflected}
                              : kind == spherical ? Settings{2.9670596f, 0.1f, 1000, 0x808080, 0}
                                                  : Settings{rightAngle, 0.1f, 150, 0x808080, 0};
    name = mapperName.substr(0, 31);
    flags |= uint32_t(kind);
    meshMask = settings.meshMask;
    const int count = kind == cubic ? int(std::size(cubeFaces)) : 1;
    for (int i = 0; i < count; ++i) {
        const std::string viewName = kind == planar      ? "PLANARREFVIEW"
                                     : kind == spherical ? "SPHERICALREFVIEW"
                                                         : FormatText("CUBICREFVIEW%s", cubeFaces[i].name);
        View& view = *views.emplace_back(std::make_unique<View>(viewName, &scene));
        view.SetClipPlanes(settings.nearClip, settings.farClip);
        view.SetClearColor(settings.color);
        view.SetEnabled(true);
        if (kind == cubic) {
            view.flags &= ~(View::particles | View::shadowMaps);
            view.SetOrientationOffset(cubeFaces[i].offset);
            view.targetFace = i;
        }
        view.SetFOV(settings.fov, settings.fov, View::fixedFov | View::force);
        const float side = std::tan(settings.fov / 2) * settings.farClip;
        reach = std::max(reach, std::sqrt(2 * side * side));
    }
    buckets.resize(views.size());
    for (auto& viewBuckets : buckets)
        for (int n = 0; n < int(viewBuckets.size()); ++n) InitBucket(viewBuckets[size_t(n)], n);
    if (kind != spherical) {
        shaders = {renderDevice->FindShader("L2DIFFUSENOSHADOWT0", true),
                   renderDevice->FindShader("L2DIFFUSENOSHADOWFACESTAMPT0", true)};
        for (Shader* shader : shaders)
            if (shader) ++shader->references;
    }
    if (size > 0) {
        textureSize = size;
        if (CreateTarget() != 0) return -1;
    }
    timer.Restart(true);
    countdown = 2;
    return 0;
}

int ReflectionMapper::CreateTarget(bool recreate) {
    if (views.empty()) {
        SetEngineError(-1, "No cubeView allocated - no use for a texture.");
        return -1;
    }
    if (target && !recreate && target->width == textureSize) return 0;
    const std::string targetName = target ? target->name : FormatText("RMAP%.3dTEX", index);
    DestroyTarget(target);
    const uint32_t kind = Texture::renderTarget | Texture::videoTexture | Texture::uncompressed |
                          (flags & isCubic ? Texture::cube : 0u);
    const int format = renderDevice->flags & hdrBackBuffer ? int(float16161616)
                                                           : renderDevice->GetRenderTargetFormat(1, false);
    target = CreateTexture(targetName, textureSize, textureSize, format, kind);
    if (!target) {
        for (const auto& view : views) view->renderTarget = nullptr;
        SetEngineError(-1, "Error allocating reflection mapper target surface");
        return -1;
    }
    for (const auto& view : views) {
        view->SetRenderTarget(target);
        view->SetFOV(view->hFov, view->vFov, View::fixedFov | View::force);
        if (flags & isCubic)
            view->Activate(View::activateView | View::activateProjection | View::activateViewport);
    }
    if (!(flags & untracked)) flags |= rateLimited;
    return 0;
}

void ReflectionMapper::SetUpdateRate(float rendersPerSecond) {
    updateRate = rendersPerSecond;
    if (!(flags & untracked)) timer.SetTime(0);
}

void ReflectionMapper::SetTrackingInstance(Instance* instance) {
    trackingInstance = instance;
    flags &= ~(untracked | tracksMoveable);
    if (!instance)
        flags |= untracked;
    else if (instance->IsMoveable())
        flags |= tracksMoveable;
    if (instance) timer.SetTime(0);
}

void ReflectionMapper::SetFaceEnabled(int view, bool on) {
    if (view >= 0 && view < int(views.size())) views[size_t(view)]->SetEnabled(on);
}
void ReflectionMapper::SetViewBit(bool on) {
    for (const auto& view : views) view->SetFlag(View::offscreenTarget, on);
}
void ReflectionMapper::AddPreDrawCallback(ViewCallback function, void* userData) {
    if (flags & isSpherical) return;
    for (const auto& view : views) view->AddPreDrawCallback(function, userData);
}

// --- reflectors --------------------------------------------------------------------------------------------

bool ReflectionMapper::HasMaskedMesh(const Instance& instance) const {
    return meshMask == 0 || std::any_of(instance.meshes.begin(), instance.meshes.end(),
                                        [&](const auto& mesh) { return (mesh->flags & meshMask) != 0; });
}

namespace {

int RefuseInstance() {
    SetEngineError(-1, "Invalid reflector instance pointer");
    return -1;
}

}  // namespace

int ReflectionMapper::AddReflector(Instance* instance, bool onlyIfMasked) {
    if (!instance) return RefuseInstance();
    for (const auto& child : instance->children) AddReflector(child.get(), onlyIfMasked);
    if (onlyIfMasked && !HasMaskedMesh(*instance)) return 0;
    if (!onlyIfMasked && meshMask != 0) instance->SetReflected(true, false);
    AddOnce(reflectors, instance);
    return 0;
}

int ReflectionMapper::AddExclusion(Instance* instance, bool onlyIfMasked) {
    if (!instance) return RefuseInstance();
    if (!onlyIfMasked || HasMaskedMesh(*instance)) AddOnce(exclusions, instance);
    return 0;
}

namespace {

Instance* FindReflector(const Scene& scene, std::string_view name) {
    Instance* const instance = scene.FindInstance(name);
    if (!instance) SetEngineError(-1, "Could not locate reflector instance %s", std::string(name).c_str());
    return instance;
}

}  // namespace

int ReflectionMapper::AddReflectorByName(std::string_view instanceName, bool onlyIfMasked) {
    Instance* const instance = FindReflector(scene, instanceName);
    return instance ? AddReflector(instance, onlyIfMasked) : -1;
}
int ReflectionMapper::AddExclusionByName(std::string_view instanceName, bool onlyIfMasked) {
    Instance* const instance = FindReflector(scene, instanceName);
    return instance ? AddExclusion(instance, onlyIfMasked) : -1;
}

void ReflectionMapper::AddAllButExcluded() {
    if (exclusions.empty()) return;
    for (Instance* instance : scene.ListInstances())
        if (!instance->IsMoveable() &&
            std::find(exclusions.begin(), exclusions.end(), instance) == exclusions.end())
            AddReflector(instance, true);
}

void ReflectionMapper::ForgetAll() {
    reflectors.clear(), exclusions.clear();
    for (auto& viewBuckets : buckets)
        for (RenderBucket& bucket : viewBuckets) bucket.Clear();
}

void ReflectionMapper::RemoveMesh(const Mesh* mesh) {
    for (auto& viewBuckets : buckets)
        for (RenderBucket& bucket : viewBuckets) bucket.Remove(mesh);
}

void ReflectionMapper::ForgetInstance(const Instance* instance) {
    std::erase(reflectors, instance);
    std::erase(exclusions, instance);
    if (trackingInstance == instance) SetTrackingInstance(nullptr);
}

// --- rendering ---------------------------------------------------------------------------------------------

bool ReflectionMapper::IsDue() {
    if (!(flags & enabled) || flags & rendered || views.empty()) return false;
    if (!(flags & rateLimited)) return true;
    if (updateRate <= 0) return false;
    lastElapsed = float(timer.GetTime());
    if (1 / updateRate > lastElapsed) return false;
    timer.SetTime(0);
    timer.Rewind();
    return true;
}

void ReflectionMapper::CollectInstance(const View& camera, Instance& instance) {
    if (!instance.IsVisible() || !instance.IsRendered() || !instance.IsInVisGroups(&camera)) return;
    for (const auto& mesh : instance.meshes) {
        if ((meshMask != 0 && !(mesh->flags & meshMask)) || mesh->flags & Mesh::hidden) continue;
        const float distance = (mesh->GetWorldCenter() - position).Length();
        if (distance >= reach + mesh->radius || distance >= mesh->GetLodOut() * camera.lodFactor ||
            (!(mesh->flags & Mesh::reflectNoLod) && distance < mesh->GetLodIn() * camera.lodFactor))
            continue;
        mesh->TransformBox();
        BoundingBox tested = mesh->box;
        if (flags & isPlanar) tested.Transform(instance.mirroredMatrix);
        for (size_t i = 0; i < views.size(); ++i) {
            if (!(views[i]->flags & View::enabled) || distance >= views[i]->radius + mesh->radius ||
                mesh->CullBox(*views[i], tested) & Mesh::culled)
                continue;
            buckets[i][size_t(mesh->bucket)].Add(*mesh, nullptr);
        }
    }
}

void ReflectionMapper::Collect(const View& camera, const Vec3& angles,
                               const std::vector<Instance*>& instances) {
    if (!target) CreateTarget();
    for (size_t i = 0; i < views.size(); ++i) {
        if (!(views[i]->flags & View::enabled)) continue;
        for (RenderBucket& bucket : buckets[i]) bucket.Clear();
        views[i]->SetPosition(-position);
        views[i]->SetOrientation(-angles);
        views[i]->Activate(View::activateView);
    }
    for (Instance* instance : instances) CollectInstance(camera, *instance);
}

void ReflectionMapper::Render(View& camera) {
    if (!IsDue()) return;
    Vec3 angles;
    if (flags & isPlanar) {
        reach = camera.cornerDistance;
        position = camera.eyePoint;
        angles = -camera.GetOrientation();
    } else if (trackingInstance && !(flags & fixedPosition)) {
        // The mapper moves with the instance but doesn't turn with it: the shaders look up directions of the
        // world.
        position = trackingInstance->GetPosition();
    }
    const bool tracked = !(flags & untracked);
    flags &= ~tooFar;
    if (tracked && flags & rateLimited &&
        DistanceSquared(position, camera.eyePoint) > staticSwitch * staticSwitch) {
        flags |= tooFar;
        return;
    }
    scratch = reflectors;
    if (scratch.empty()) {
        if (tracked) return;
        for (const auto& instance : scene.statics) scratch.push_back(instance.get());
        for (const auto& group : scene.groups)
            for (const auto& instance : group->instances)
                if (!instance->IsMoveable()) scratch.push_back(instance.get());
    }
    if (tracked || !(flags & rateLimited) || flags & isPlanar) Collect(camera, angles, scratch);
    if (!target) return;
    if (flags & isPlanar)
        DrawPlanar(camera);
    else if (flags & isSpherical)
        DrawSpherical();
    else
        DrawCube();

    if (!tracked && countdown > 0) --countdown;
    camera.Activate(View::activateTarget | View::activateConstants);
    if (tracked || countdown == 0) {
        flags |= rendered | rateLimited;
        if (!tracked) countdown = 2;
    }
}

void ReflectionMapper::DrawPlanar(const View& camera) {
    View& view = *views.front();
    view.SetFOV(camera.hFov, camera.vFov, View::fixedFov | View::force);
    view.SetPositionAndOrientation(camera.GetPosition(), camera.GetOrientation());
    view.Activate(everything);
    renderDevice->ClearView(&view, 0);
    planarTextureMatrix.SetProduct(view.viewProjection, ClipToTexture(view.width, view.height));
    view.RunPreDrawCallbacks();
    renderDevice->RenderSceneItems(scene, view, buckets.front(), shaders[0], shaders[1],
                                   RenderDevice::Mirror::mirrored);
    view.RunPostDrawCallbacks();
}

void ReflectionMapper::DrawSpherical() {
    View& view = *views.front();
    view.SetPosition(-position);
    view.Activate(everything);
    renderDevice->ClearView(&view, 0);
    scene.visibleProjectors.clear();  // they were collected for another view
    for (RenderBucket& bucket : buckets.front()) scene.FlushBucket(bucket);
    renderDevice->RenderScene(scene, view, 0, true);
}

void ReflectionMapper::DrawCube() {
    for (size_t i = 0; i < views.size(); ++i) {
        View& view = *views[i];
        if (!(view.flags & View::enabled)) continue;
        view.Activate(everything);
        renderDevice->ClearView(&view, 0);
        view.RunPreDrawCallbacks();
        renderDevice->RenderSceneItems(scene, view, buckets[i], shaders[0], shaders[1],
                                       RenderDevice::Mirror::plain);
        view.RunPostDrawCallbacks();
    }
}

// --- the scene's mappers -----------------------------------------------------------------------------------

ReflectionMapper* Scene::CreateReflectionMapper(std::string_view name, ReflectionMapper::Kind kind,
                                                int textureSize, Instance* tracked) {
    auto mapper = std::make_unique<ReflectionMapper>(*this, int(reflectionMappers.size()));
    if (mapper->Init(name, kind, textureSize) != 0) return nullptr;
    mapper->SetTrackingInstance(tracked);
    if (kind == ReflectionMapper::planar) flags = (flags | planarMapper) & ~mirrorPlane;
    return reflectionMappers.emplace_back(std::move(mapper)).get();
}

ReflectionMapper* Scene::FindReflectionMapper(std::string_view name) const {
    for (const auto& mapper : reflectionMappers)
        if (TextEqualNoCase(mapper->name, name)) return mapper.get();
    return nullptr;
}

ReflectionMapper* Scene::GetReflectionMapper(int n) const {
    return n >= 0 && n < int(reflectionMappers.size()) ? reflectionMappers[size_t(n)].get() : nullptr;
}

int Scene::CountReflectionMappers(bool untracked, bool tracked) const {
    return int(std::count_if(reflectionMappers.begin(), reflectionMappers.end(), [&](const auto& mapper) {
        return mapper->flags & ReflectionMapper::untracked ? untracked : tracked;
    }));
}

int Scene::SetTrackingInstanceByName(std::string_view mapperName, Instance* instance) {
    ReflectionMapper* const mapper = FindReflectionMapper(mapperName);
    if (!mapper) {
        SetEngineError(-1, "Reflection mapper %s not found", std::string(mapperName).c_str());
        return -1;
    }
    mapper->SetTrackingInstance(instance);
    return 0;
}

// Sets how long ago the untracked mappers last rendered. 0 stands for their mean interval, divided by their
// number.
void Scene::SetReflectionTimers(double seconds) {
    const int count = CountReflectionMappers(true, false);
    if (seconds == 0 && count > 0) {
        for (const auto& mapper : reflectionMappers)
            if (mapper->flags & ReflectionMapper::untracked && mapper->updateRate > 0)
                seconds += 1.0 / mapper->updateRate;
        seconds /= double(count) * count;
    }
    for (const auto& mapper : reflectionMappers)
        if (mapper->flags & ReflectionMapper::untracked) mapper->timer.SetTime(seconds);
}

#include "scene/scene.h"

#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/timer.h"
#include "render/renderdevice.h"

namespace {

std::vector<std::unique_ptr<Scene>> sceneList;
Scene* currentScene = nullptr;

template <class T>
std::unique_ptr<T> Take(std::vector<std::unique_ptr<T>>& list, const T* item) {
    const auto found =
        std::find_if(list.begin(), list.end(), [&](const auto& entry) { return entry.get() == item; });
    if (found == list.end()) return nullptr;
    std::unique_ptr<T> taken = std::move(*found);
    list.erase(found);
    return taken;
}

// The first instance or view of that name. Children are looked at before their parent.
template <class T>
T* FindInTrees(const std::vector<std::unique_ptr<T>>& roots, std::string_view name) {
    for (const auto& root : roots) {
        if (T* const child = FindInTrees(root->children, name)) return child;
        if (TextEqualNoCase(root->name, name)) return root.get();
    }
    return nullptr;
}

}  // namespace

// --- the engine's scenes -----------------------------------------------------------------------------------

const std::vector<std::unique_ptr<Scene>>& GetSceneList() { return sceneList; }
Scene* GetCurrentScene() { return currentScene; }

Scene* CreateScene(std::string_view fileName, uint32_t options) {
    auto scene = std::make_unique<Scene>();
    scene->flags |= options;
    if (scene->InitFromFile(fileName, options) != 0) {
        const std::string reason = GetEngineError().text;
        scene.reset();  // gives back what the file had loaded
        SetEngineError(-1, "%s", reason.c_str());
        return nullptr;
    }
    return sceneList.emplace_back(std::move(scene)).get();
}

Scene* CreateEmptyScene() { return sceneList.emplace_back(std::make_unique<Scene>()).get(); }

int DestroyScene(Scene* scene) {
    const auto listed = [&](const auto& entry) { return entry.get() == scene; };
    if (std::none_of(sceneList.begin(), sceneList.end(), listed) || scene->Unload() != 0) return -1;
    Take(sceneList, scene).reset();
    return 0;
}

// --- life --------------------------------------------------------------------------------------------------

Scene::Scene() {
    for (int n = 0; n < int(buckets.size()); ++n) InitBucket(buckets[size_t(n)], n);
    for (int n = 0; n < RenderPass::count; ++n) passLists[size_t(n)].number = n;
    auto light = std::make_unique<Light>(this, "DefaultDirLight", Light::directional);
    light->flags |= Light::active;
    light->SetDirection({0.2f, 0, -0.13f});
    dirLights.push_back(std::move(light));
    dirLightCount = 1;
}

Scene::~Scene() { Unload(); }

int Scene::InitFromFile(std::string_view fileName, uint32_t options) {
    const std::string name(fileName);
    if (name.empty()) {
        SetEngineError(-1, "Invalid scene file name %s", "");
        return -1;
    }
    // How many lights the shaders of the device take.
    switch (renderDevice->GetShaderCaps().profile) {
        case ShaderCaps::fixedFunctions:
        case ShaderCaps::model1:
            omniLimit = 8, spotLimit = 0;
            break;
        case ShaderCaps::model2:
        case ShaderCaps::model3:
            omniLimit = 20, spotLimit = 8;
            break;
        default:
            omniLimit = 6, spotLimit = 0;
    }
    if (options & shadowOptions) {
        const ShadowMapOptions& maps = GetShadowMapOptions();
        const uint32_t layout = (maps.reducedSides ? CascadedShadowMap::reducedSides : 0u) |
                                (options & shadowAtlas ? CascadedShadowMap::atlas : 0u);
        if (CreateCascadedShadowMap(maps.side, maps.cascades, CascadedShadowMap::hasAmbient | layout) != 0)
            NotifyEngineError();  // the scene goes on without shadows
    }
    currentScene = this;
    if (LoadSceneFile(name, options) != 0) {
        const std::string reason = GetEngineError().text;
        shadowMaps.reset();
        SetEngineError(-1, "%s%sError initializing scene file %s", reason.c_str(), reason.empty() ? "" : "\n",
                       name.c_str());
        return -1;
    }
    if (!groups.empty()) {
        for (const auto& group : groups) {
            group->ResolveInstances(), group->ResolveLights();
            group->ResolveLinks(), group->ResolveAdjacents();
            group->ComputeBounds();
        }
    } else if (flags & useVisTree) {
        BuildVisibilityTree();
    }
    if (shadowMaps) {
        shadowMaps->light = GetSun();
        for (const auto& view : views) view->SetShadowMapsEnabled(true);
    }
    return 0;
}

int Scene::Unload() {
    for (RenderBucket& bucket : buckets) bucket.Clear();
    for (PassList& list : passLists) list.Clear();
    views.clear();
    visTree.reset();
    for (const auto& mapper : reflectionMappers) mapper->ForgetAll();  // all meshes at once
    moveables.clear(), statics.clear();
    groups.clear();
    omniLights.clear(), spotLights.clear(), volumeLights.clear(), dirLights.clear();
    dirLightCount = omniLightCount = spotLightCount = volumeLightCount = 0;
    shadowMaps.reset();
    particles.clear(), blendedParticles.clear();
    projectors.clear(), projectors2.clear();
    reflectionMappers.clear();
    auxViews.clear();
    animationFiles.clear();
    actorResponses.clear();
    litStatics.clear(), litMoveables.clear(), animatedMeshes.clear(), animatedTextureMeshes.clear();
    // Materials are shared by all scenes, so only the last one clears them.
    const bool isLast = std::all_of(sceneList.begin(), sceneList.end(),
                                    [&](const auto& scene) { return scene.get() == this; });
    if (isLast) GetMaterialLibrary().Clear();
    if (flags & fromFile) RemoveAllActors();
    ReleaseArchives();
    for (const std::string& path : searchPaths) MasRemoveSearchPath(path, true);
    searchPaths.clear();
    if (renderDevice) renderDevice->SetTextureDetailShift(0);
    if (currentScene == this) currentScene = nullptr;
    return 0;
}

void Scene::ReleaseArchives(size_t kept) {
    for (MasArchive* archive : std::span(archives).subspan(kept)) MasReleaseArchive(archive, true);
    archives.resize(kept);
}

bool Scene::PrepareResources(bool prepareInstances, bool loadTextures) {
    if (loadTextures) {
        // The largest textures are loaded first, while there is most room.
        constexpr uint32_t wanted = Texture::systemTexture | Texture::libraryStage;
        std::vector<Texture*> textures;
        for (const auto& frames : GetTextures())
            if ((frames[0].flags & wanted) == wanted)
                for (int i = 0; i < frames[0].frameCount; ++i) textures.push_back(&frames[size_t(i)]);
        std::stable_sort(textures.begin(), textures.end(), [](const Texture* a, const Texture* b) {
            return a->width * a->height > b->width * b->height;
        });
        for (Texture* texture : textures) renderDevice->LoadTextureToVideo(texture);
    }
    if (prepareInstances)
        for (Instance* instance : ListInstances()) PrepareInstance(*instance, false);
    return true;
}

bool Scene::PrepareInstance(Instance& instance, bool loadTextures) {
    for (const auto& child : instance.children) PrepareInstance(*child, loadTextures);
    for (const auto& mesh : instance.meshes) {
        if (loadTextures) {
            for (MeshPart& part : mesh->parts)
                for (int n = 0; part.material && n < part.material->GetStageCount(); ++n)
                    part.material->LoadStageToVideo(n);
        }
        if (!renderDevice->CreateMeshBuffers(*mesh)) return false;
    }
    return true;
}

// --- mirror plane, highlights ------------------------------------------------------------------------------

void Scene::SetReflectPlane(float a, float b, float c, float d) {
    const bool isSet = a != 0 || b != 0 || c != 0 || d != 0;
    flags = isSet ? flags | mirrorPlane : flags & ~mirrorPlane;
    reflectPlane = {Vec3{a, b, c}.Normalized(), d};
}

void Scene::SetMeshHighlight(uint32_t bits, bool on, int value) {
    constexpr uint32_t particlesToo = 4;
    for (Instance* instance : ListInstances()) instance->SetMeshHighlight(bits, on, value);
    if (!(bits & particlesToo)) return;
    constexpr uint32_t highlighted = ParticleSystem::highlighted;
    for (const auto* list : {&particles, &blendedParticles})
        for (const auto& system : *list)
            system->flags = on ? system->flags | highlighted : system->flags & ~highlighted;
}

// --- views -------------------------------------------------------------------------------------------------

View* Scene::CreateView(std::string_view name, uint32_t options) {
    auto view = std::make_unique<View>(name, this);
    view->flags |= options & View::secondList;
    auto& list = options & View::secondList ? auxViews : views;
    return list.insert(options & View::frontOfList ? list.begin() : list.end(), std::move(view))->get();
}

View* Scene::FindView(std::string_view name, const View* parent) const {
    if (parent) return FindInTrees(parent->children, name);
    View* const view = FindInTrees(views, name);
    return view ? view : FindInTrees(auxViews, name);
}

std::unique_ptr<View> Scene::TakeView(View* view) {
    if (view && view->parent) return Take(view->parent->children, view);
    std::unique_ptr<View> taken = Take(views, view);
    return taken ? std::move(taken) : Take(auxViews, view);
}

void Scene::DestroyView(View* view) { TakeView(view).reset(); }

// --- instances ---------------------------------------------------------------------------------------------

Instance* Scene::CreateInstance(std::string_view name, std::string_view gmtPath, uint32_t options) {
    auto instance = std::make_unique<Instance>(this);
    if (instance->Load(name, gmtPath, options) != 0) return nullptr;
    return AddInstance(std::move(instance));
}

Instance* Scene::CreateEmptyInstance(std::string_view name, uint32_t options) {
    auto instance = std::make_unique<Instance>(this);
    instance->Init(name, options);
    instance->flags &= ~Instance::beingCreated;
    return AddInstance(std::move(instance));
}

Instance* Scene::AddInstance(std::unique_ptr<Instance> instance) {
    const bool moves = instance->IsMoveable();
    instance->flags &= ~(Instance::inMoveableList | Instance::inStaticList);
    instance->flags |= moves ? Instance::inMoveableList : Instance::inStaticList;
    return (moves ? moveables : statics).emplace_back(std::move(instance)).get();
}

std::unique_ptr<Instance> Scene::TakeInstance(Instance* instance) {
    if (!instance) return nullptr;
    instance->flags &= ~(Instance::inMoveableList | Instance::inStaticList);
    if (instance->parent) return Take(instance->parent->children, instance);
    std::unique_ptr<Instance> taken = Take(instance->IsMoveable() ? moveables : statics, instance);
    // Its `moveable` flag may have been changed since it was added.
    if (!taken) taken = Take(instance->IsMoveable() ? statics : moveables, instance);
    for (const auto& group : groups)
        if (!taken) taken = Take(group->instances, instance);
    if (taken && visTree) visTree->RemoveInstance(instance);
    return taken;
}

void Scene::ForgetInstance(Instance& instance) {
    for (auto* lights : {&omniLights, &spotLights}) {
        for (const auto& light : *lights) {
            if (light->parent != &instance) continue;
            light->SetActive(false);
            light->flags |= Light::removed;
        }
    }
    for (auto* lights : {&omniLights, &spotLights, &volumeLights, &dirLights})
        for (const auto& light : *lights)
            if (light->parent == &instance) light->parent = nullptr;
    for (auto* list : {&projectors, &projectors2}) {
        for (const auto& projector : *list)
            if (projector->parent == &instance) projector->Deactivate();
        std::erase_if(*list, [&](const auto& projector) { return projector->parent == &instance; });
    }
    for (const auto& mapper : reflectionMappers) mapper->ForgetInstance(&instance);
    if (instance.flags & Instance::inLitStaticList) std::erase(litStatics, &instance);
    if (instance.flags & Instance::inLitMoveableList) std::erase(litMoveables, &instance);
    if (visTree) visTree->RemoveInstance(&instance);
    if (focusInstance == &instance) focusInstance = nullptr;
}

Instance* Scene::FindInstance(std::string_view name, const Instance* parent) const {
    if (parent) return FindInTrees(parent->children, name);
    Instance* found = FindInTrees(moveables, name);
    if (!found) found = FindInTrees(statics, name);
    for (const auto& group : groups)
        if (!found) found = FindInTrees(group->instances, name);
    return found;
}

std::vector<Instance*> Scene::ListInstances() const {
    std::vector<Instance*> list;
    const auto add = [&](const auto& some) {
        for (const auto& instance : some) list.push_back(instance.get());
    };
    add(moveables), add(statics);
    for (const auto& group : groups) add(group->instances);
    return list;
}

int Scene::GetInstanceCount() const {
    size_t count = moveables.size() + statics.size();
    for (const auto& group : groups) count += group->instances.size();
    return int(count);
}

Instance* Scene::GetInstance(int n) const {
    size_t place = size_t(n);
    const auto take = [&](const auto& list) {
        if (place < list.size()) return list[place].get();
        place -= list.size();
        return static_cast<Instance*>(nullptr);
    };
    if (n < 0) return nullptr;
    Instance* found = take(moveables);
    if (!found) found = take(statics);
    for (const auto& group : groups)
        if (!found) found = take(group->instances);
    return found;
}

// --- animation files ---------------------------------------------------------------------------------------

AnimationFile* Scene::LoadAnimation(std::string_view fileName) {
    auto file = std::make_unique<AnimationFile>();
    if (file->Load(fileName) != 0) return nullptr;
    for (const auto& loaded : animationFiles)
        if (loaded->name == file->name) return loaded.get();
    return animationFiles.emplace_back(std::move(file)).get();
}

// --- groups ------------------------------------------------------------------------------------------------

Group* Scene::AddGroup(std::unique_ptr<Group> group) { return groups.emplace_back(std::move(group)).get(); }

Group* Scene::FindGroup(std::string_view name) const {
    for (const auto& group : groups)
        if (group->name == name) return group.get();
    return nullptr;
}

void Scene::SetGroupMethod(uint32_t method) {
    if (method != groupLinkSingle && method != groupDynamic) return;
    flags = (flags & ~(groupLinkSingle | groupDynamic)) | method;
}

// The work of one frame: what moves is brought up to date, and every view gathers and draws what it sees.
#include "foundation/timer.h"
#include "render/renderdevice.h"
#include "scene/scene.h"

void Scene::CommitSun() {
    Light* const sun = GetSun();
    if (!sun || !sun->CommitChanges()) return;
    for (const auto& material : GetMaterialLibrary().materials) material->flags |= Material::relight;
}

void Scene::ForgetLight(const Light* light) {
    const auto forgetIn = [&](const auto& list) {
        for (const auto& instance : list) instance->ForgetLight(light);
    };
    forgetIn(moveables), forgetIn(statics);
    for (const auto& group : groups) {
        forgetIn(group->instances);
        std::erase(group->lights, light);
    }
    if (shadowMaps && shadowMaps->light == light) shadowMaps->light = nullptr;
}

void Scene::UpdateLights(std::vector<std::unique_ptr<Light>>& lights) {
    std::erase_if(lights, [&](const auto& light) {
        if (!(light->flags & Light::removed)) return false;
        ForgetLight(light.get());
        return true;
    });
    for (const auto& light : lights)
        if (light->IsActive()) light->UpdateTransform(nullptr, light->parent != nullptr);
}

void Scene::Render(bool presentFirst) {
    CommitSun();
    for (const auto& instance : moveables)
        if (instance->flags & Instance::transformChanged) instance->UpdateTransform(nullptr);
    for (Mesh* mesh : animatedMeshes) mesh->ClearSkeletonUpdated();
    UpdateLights(omniLights);
    UpdateLights(spotLights);
    for (const auto& mapper : reflectionMappers) mapper->flags &= ~ReflectionMapper::rendered;
    if (presentFirst) renderDevice->Present();

    renderDevice->BeginScene();
    for (const auto& view : views) {
        for (const auto& mapper : reflectionMappers) mapper->Render(*view);
        renderDevice->ResetSamplerStates();
        view->Render();
    }
    renderDevice->EndScene();
    if (flags & animateTextures) AdvanceTextureAnimations(GetEngineTimerStep(0));
    for (const auto& light : dirLights) light->flags &= ~Light::changeBits;
    flags &= ~omniLightsChanged;
}

void Scene::FlushBucket(RenderBucket& bucket) {
    if (bucket.Empty()) return;
    bucket.Sort();
    const bool prePass = bucket.feedsPrePass && renderDevice->IsZTargetActive();
    for (const RenderBucket::Item& item : bucket.meshes) {
        Mesh& mesh = *item.mesh;
        if (prePass)
            (mesh.flags & (Mesh::blended | Mesh::hasAlphaStage) ? prePassOther : prePassPlain)
                .push_back(&mesh);
        if (!renderDevice->CreateMeshBuffers(mesh)) continue;
        if (mesh.flags & Mesh::reflected) bucketMarks[size_t(bucket.number)] = true;
        for (MeshPart& part : mesh.parts) {
            if (part.flags & MeshPart::fading) continue;
            passLists[size_t(part.passList)].Add(part, item.distance);
            // Parts with gaps in their texture, such as leaves and wires, receive no projectors: light would
            // show in the gaps.
            constexpr uint32_t seenThrough = RenderDevice::alphaTest | RenderDevice::alphaBlending;
            if (!visibleProjectors.empty() && !(part.material->renderFlags & seenThrough))
                part.ReceiveProjectors(visibleProjectors);
            if (!part.projectors.empty()) projectedParts.push_back(&part);
            if (part.flags & MeshPart::animatedStages) part.StepTextureAnimations();
        }
    }
}

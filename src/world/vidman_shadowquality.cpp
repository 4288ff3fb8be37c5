// What the player's choice of shadows means: sizes and reach of the shadow maps, and what casts into them.
#include "game/settings/plrfile.h"
#include "scene/scene.h"
#include "world/vidman.h"

uint32_t VidMan::ChooseSceneFlags() const {
    constexpr struct {
        int side, cascades;
    } shadowMaps[] = {{1024, 0}, {512, 4}, {512, 4}, {1024, 4}, {1536, 6}};
    const int32_t shadows = playerFile->shadows;
    uint32_t flags = Scene::useVisTree | Scene::keepUnprepared | Scene::shadowAtlas;
    if (shadows >= 0 && shadows < int32_t(std::size(shadowMaps))) {
        SetShadowMapOptions(shadowMaps[shadows].side, shadowMaps[shadows].cascades, false);
        if (shadows > 0) flags |= Scene::shadowOptions;
    }
    if (playerFile->shadowBlur) flags |= Scene::blurredShadows;
    return flags;
}

void VidMan::SetUpShadowMap() {
    const int32_t shadows = playerFile->shadows;
    CascadedShadowMap* maps = trackScene->shadowMaps.get();
    if (!maps) return;
    maps->flags &= ~CascadedShadowMap::fixedSplits;
    maps->flags |= CascadedShadowMap::sliceOnlyCrop;
    maps->fadeOut = 0.25f;
    View* view = trackScene->views.empty() ? nullptr : trackScene->views.front().get();
    constexpr struct {
        float splitRatio;
        uint32_t shadowGroups;
        float range;  // m
    } settings[] = {{0.85f, 1, 50}, {0.85f, 3, 75}, {0.85f, 7, 100}, {0.92f, 15, 350}};
    if (shadows < 1 || shadows > int32_t(std::size(settings))) return;
    const auto& chosen = settings[shadows - 1];
    maps->splitRatio = chosen.splitRatio;
    if (view) view->shadowGroups = chosen.shadowGroups;
    trackScene->maxShadowRange = chosen.range;
    if (shadows == int32_t(std::size(settings))) maps->SetCascadeFlag(false, maps->cascadeCount - 1);
}

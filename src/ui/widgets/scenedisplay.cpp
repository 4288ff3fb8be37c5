#include "ui/widgets/scenedisplay.h"

#include <algorithm>

#include "foundation/tracelog.h"
#include "render/renderdevice.h"
#include "render/shaders/shader.h"
#include "scene/scene.h"
#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"

namespace {

void ChooseTextureFilter(int setting) {
    constexpr int levels[] = {0, 1, 2, 4, 8, 16};
    if (!renderDevice->CanFilterAnisotropic()) return;
    const int wanted = setting >= 0 && setting < int(std::size(levels)) ? levels[setting] : 0;
    renderDevice->SetTextureFilter(std::min(wanted, renderDevice->GetMaxAnisotropy()));
}

// Sets the shadows up for a single object close to the camera.
void SetUpShadows(Scene& scene) {
    CascadedShadowMap* maps = scene.shadowMaps.get();
    if (!maps) return;
    maps->flags = (maps->flags | CascadedShadowMap::sliceOnlyCrop) & ~CascadedShadowMap::fixedSplits;
    maps->splitRatio = 0.92f, maps->fadeOut = 0.99f;
    scene.maxShadowRange = 25;
}

}  // namespace

void Options_SceneDisplay::Initialize() { screens->RegisterSceneDisplay(*this); }

void Options_SceneDisplay::OnPageEnter() {
    askedFor.clear();
    if (scene) return;
    screens->ReleaseSceneDisplays();
    Initialize();
}

void Options_SceneDisplay::ReleaseScene() {
    if (scene) {
        DestroyScene(scene);
        sceneName.clear();  // else no display would load the scene again
    }
    scene = nullptr, view = nullptr;
}

void Options_SceneDisplay::Update() {
    const bool asks = std::exchange(askedFor, caption2) != caption2;
    if (caption2.empty() || caption2 == sceneName || !(asks || sceneName.empty())) return;
    sceneName = caption2;
    LoadScene();
}

void Options_SceneDisplay::LoadScene() {
    constexpr int shadowMapSide = 1024, cascades = 4, fogConstant = 5;
    constexpr uint32_t options = Scene::keepArchives | Scene::blurredShadows | Scene::shadowOptions |
                                 Scene::keepUnprepared | Scene::shadowAtlas;
    if (sceneName.empty()) return;
    const std::string file = sceneName;
    screens->ReleaseSceneDisplays();
    // The scene may have been loaded by a display that is not registered.
    Options_SceneDisplay::ReleaseScene();
    sceneName = file;

    SetShadowMapOptions(shadowMapSide, cascades, false);
    screens->host.PurgeChangedShaders();
    scene = CreateScene(file, options);
    if (!scene) {
        TRACE(1, "ORBA error loading scene file %s: %s", file.c_str(), GetEngineError().text.c_str());
        return;
    }
    scene->SetFogMode(Scene::fogNone);
    const bool off = false;
    SetPixelShaderBoolConstants(fogConstant, &off, 1);
    ChooseTextureFilter(screens->host.GetTextureFilter());

    view = scene->views.empty() ? nullptr : scene->views.front().get();
    caption2 = file;
    if (view) {
        view->SetPositionAndOrientation({}, {});
        view->SetEnabled(false);
        SetUpShadows(*scene);
    }
    OnSceneLoaded();
}

void Options_SceneDisplay::Draw() {
    constexpr uint32_t everything = View::activateView | View::activateProjection | View::activateViewport |
                                    View::activateTarget | View::activateConstants;
    if (!scene) return;
    if (!view) view = scene->FindView("SPINNERVIEW");
    const MenuRect onScreen{std::max(left, 0), std::max(top, 0), std::min(right, designSize.width),
                            std::min(bottom, designSize.height)};
    Texture* target = renderDevice->GetActiveColorTarget();
    if (!view || !target || onScreen.Width() <= 0 || onScreen.Height() <= 0) return;

    const FlatRect pixels = ToPixels(onScreen);
    view->SetRenderTarget(target);  // must come first, since a new target resets the viewport
    view->SetViewport(pixels.x, pixels.y, pixels.width, pixels.height);
    view->Activate(everything);
    // The view is enabled only while it is drawn here: otherwise a running session would draw it too.
    view->SetEnabled(true);
    scene->Render(false);
    view->SetEnabled(false);

    view->SetViewport(0, 0, 1, 1, View::fractionOfBackBuffer);
    view->Activate(everything);
}

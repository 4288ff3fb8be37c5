// What is drawn over the scene, in this order: by plug-ins, the on-screen displays, by plug-ins again.
#include "game/game.h"
#include "game/pluginmanager.h"
#include "hud/onscreen.h"
#include "render/renderdevice.h"
#include "world/render.h"

namespace {

// Makes the driver use the screen again. Plug-ins draw through the driver itself, and it learns of a new
// target only with the next draw or clear. The displays may last have drawn onto a board beside the track.
void TakeUpScreen() {
    constexpr platform::Rect nothing{};
    renderDevice->SetRenderTarget(nullptr);
    renderDevice->Clear(0, &nothing);
}

void CallOverlayPlugins(void (PluginObject::*operation)(const PluginScreenInfo&),
                        const PluginScreenInfo& screen) {
    TakeUpScreen();
    const std::lock_guard lock(pluginManager->lock);
    for (const auto& plugin : pluginManager->GetPlugins())
        if (plugin->version >= Render::screenPluginVersion &&
            (pluginManager->ShouldCall(*plugin) || game->ArePluginsReady()))
            (plugin->object->*operation)(screen);
}

}  // namespace

void Render::DrawOverlays(bool withPlugins) {
    const PluginScreenInfo screen = pluginManager->FillScreenInfo();
    if (withPlugins) CallOverlayPlugins(&PluginObject::BeforeOverlays, screen);
    onScreen->DrawFrame();
    if (withPlugins) CallOverlayPlugins(&PluginObject::AfterOverlays, screen);
}

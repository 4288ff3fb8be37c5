// What is drawn over the scene, in this order: by plug-ins, the on-screen displays, by plug-ins again.
#include "game/game.h"
#include "game/pluginmanager.h"
#include "hud/onscreen.h"
#include "world/render.h"

namespace {

void CallOverlayPlugins(void (PluginObject::*operation)(const PluginScreenInfo&),
                        const PluginScreenInfo& screen) {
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

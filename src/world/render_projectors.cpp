// Plug-ins that warp the picture for projectors: finds those that the command line asks for and that are
// installed.
#include "game/commandline.h"
#include "game/pluginmanager.h"
#include "render/engine.h"
#include "render/font.h"
#include "render/renderdevice.h"
#include "world/render.h"

namespace {

// Shows a message that stays until the next frame. It leaves room for the word "failed", which may have to
// follow.
void ShowWarpMessage() {
    constexpr std::string_view whole = "Initializing Mersive . . . failed.", shown = whole.substr(0, 27);
    Texture* target = renderDevice->GetActiveColorTarget();
    Font* font = target ? LoadFont("ARIAL.TTF", "ARIAL", 16, 400, 0xFFFFFFFF, 0, Font::deviceDrawn) : nullptr;
    if (!font) return;
    const Font::Extent size = font->GetTextExtent(whole);
    font->DrawText(shown, (target->width - size.width) / 2, (target->height - size.height) / 2, target);
    PresentFrame();
    ReleaseFont(font);
}

}  // namespace

void Render::ParseOptions(std::string_view commandLine) {
    useMersive = FindOptionValue(commandLine, "usemersive").has_value();
    useScalable = FindOptionValue(commandLine, "usescalable").has_value();
    suppressWarpMessage = FindOptionValue(commandLine, "+SuppressWarpMsg").has_value();
}

void Render::Enter() {
    ParseOptions(GetCommandLineText());
    displayPlugins.clear();
    bool hasMersive = false, hasScalable = false;
    {
        const std::lock_guard lock(pluginManager->lock);
        for (const auto& plugin : pluginManager->GetPlugins()) {
            const bool mersive = useMersive && plugin->name.find("MersivePlugin") != std::string::npos;
            const bool scalable = useScalable && plugin->name.find("ScalablePlugin") != std::string::npos;
            if (mersive || scalable) displayPlugins.push_back(plugin.get());
            hasMersive |= mersive, hasScalable |= scalable;
        }
    }
    useMersive = hasMersive, useScalable = hasScalable;
    if (useMersive && !suppressWarpMessage) ShowWarpMessage();
}

// The life of the component that draws the world, and its display plug-ins.
#include "world/render.h"

#include <algorithm>

#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/commandline.h"
#include "game/dynman.h"
#include "game/pluginmanager.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "render/engine.h"
#include "render/font.h"
#include "vehicle/vehicle.h"
#include "world/editor/lightbars.h"
#include "world/postfx/postfx.h"
#include "world/scenemovers.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

namespace {

void TellScreenPlugins(void (PluginObject::*operation)(const PluginScreenInfo&)) {
    const PluginScreenInfo screen = pluginManager->FillScreenInfo();
    const std::lock_guard lock(pluginManager->lock);
    for (const auto& plugin : pluginManager->GetPlugins())
        if (plugin->version >= Render::screenPluginVersion) (plugin->object->*operation)(screen);
}

// The message stays until the next frame. It leaves room for the word "failed", which may have to follow.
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

Render::Render() = default;
Render::~Render() = default;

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

void Render::Setup() { TRACE(2, "Entered Render::Setup()"); }

void Render::Init() {
    TRACE(2, "Entered Render::Init()");
    movers = std::make_unique<SceneMovers>();
    if (Scene* scene = vidMan->trackScene) {
        movers->SetupRotators(*scene);
        movers->FindClockHands(*scene);
    }
    CreatePostFX();
    // A display that doesn't tell its rate must not stop the picture.
    framePeriod = 1.0 / (vidMan->refresh > 0 ? vidMan->refresh : DisplayMode().refresh);
    frameTimer.Restart(true);
    TellScreenPlugins(&PluginObject::ScreenCreated);
}

// The profiles lie with the track, and with the player's settings for it.
void Render::CreatePostFX() {
    std::vector<std::string> folders;
    const bool diskFiles = MasAreDiskFilesOn();
    if (const TrackEntry* track = GetCurrentTrackEntry()) {
        MasSetDiskFiles(true);
        folders = {playerFile->GetProfileFolder() + "Settings\\" + track->name + "\\",
                   std::string(StripToFolder(track->path))};
    }
    for (const std::string& folder : folders) MasAddSearchPath(folder);
    std::vector<FoundFile> profiles = MasFindFilesWithDisk("*.hdp");
    // Of those with the same name the first counts: the player's own, then the track's, then the general one.
    std::ranges::stable_sort(profiles, {}, [&](const FoundFile& file) {
        const auto isFrom = [&](const std::string& folder) { return EndsWithNoCase(file.folder, folder); };
        return std::ranges::find_if(folders, isFrom) - folders.begin();
    });
    postFX = std::make_unique<PostFX>();
    postFX->Init(vidMan->trackScene, config->UsePostFX, config->UseHDRProcess, profiles);
    postProcessing = postFX->enabled;
    MasSetDiskFiles(diskFiles);
    for (const std::string& folder : folders) MasRemoveSearchPath(folder);
}

void Render::Restart() {
    TRACE(2, "Entered Render::Restart()");
    vehicleVisible.fill(true);
    ForgetVisibleVehicles();
    for (VehicleSlot& slot : dynMan->slots) slot.vehicle->graphics->SetLodMultiplier(1);
    if (postFX) postFX->Restart();
}

void Render::RestoreAfterReset() {
    if (postFX) postFX->ResetHistory();
    if (cameraManager->attached) cameraManager->attached->mirror.RestoreAfterReset();
}

void Render::Post() {
    TRACE(2, "Entered Render::Post()");
    TellScreenPlugins(&PluginObject::ScreenReleased);
    movers.reset();
    CloseLightBars();
    if (postFX) postFX->Release();
    postFX.reset();
    drawing = true;
}

void Render::Exit() { TRACE(2, "Entered Render::Exit()"); }

#include "game/pluginmanager.h"

#include "camera/cameramanager.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/guardedplugin.h"
#include "game/osman.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "racecontrol/steward.h"
#include "render/renderdevice.h"
#include "world/vidman.h"

namespace {

// The approved list names the plug-ins whose authors are known, one file name a line.
bool IsApproved(std::string_view path) {
    SmartFile list;
    if (!list.OpenRead(FolderRegistry::Get().MakeCorePath(Folder::plugins, "approved.txt"))) return false;
    for (std::string line; list.Gets(line);)
        if (TextEqualNoCase(TrimBlanks(line), GetPathFileName(path))) return true;
    return false;
}

template <class Function>
Function FindFunction(const platform::SharedLibrary& library, const char* name) {
    return reinterpret_cast<Function>(library.Find(name));
}

}  // namespace

void PluginManager::LoadAll() {
    const std::string folder = FolderRegistry::Get().MakeCorePath(Folder::plugins);
    for (const char* pattern : {"*.dll", "*.so"}) {
        DirectoryScan scan;
        scan.Scan(pattern, folder, {.archives = false});
        scan.Sort();
        for (const std::string& path : scan) Load(path);
    }
}

void PluginManager::Load(const std::string& path) {
    auto plugin = std::make_unique<PluginRecord>();
    plugin->path = path;
    platform::SharedLibrary& library = plugin->library;
    // Written before the library is opened, since the code that it runs then may end the program.
    TRACE(1, "Loading the plug-in \"%s\"", path.c_str());
    if (const std::string error = library.Open(path); !error.empty()) {
        TRACE(1, "It cannot be loaded: %s", error.c_str());
        return;
    }
    const auto getName = FindFunction<const char* (*)()>(library, "GetPluginName");
    const auto getType = FindFunction<int (*)()>(library, "GetPluginType");
    const auto getVersion = FindFunction<int (*)()>(library, "GetPluginVersion");
    const auto create = FindFunction<PluginObject* (*)()>(library, "CreatePluginObject");
    const auto destroy = FindFunction<void (*)(PluginObject*)>(library, "DestroyPluginObject");
    if (!getName || !getType || !getVersion || !create || !destroy || getType() != pluginType) {
        TRACE(1, "\"%s\" lacks the functions of a plug-in, or is not of type %d", path.c_str(), pluginType);
        return;
    }

    const std::lock_guard held(lock);
    PluginObject* made = nullptr;
    try {
        made = create();
    } catch (const std::exception& error) {
        TRACE(1, "The plug-in \"%s\" failed as it was made: %s", path.c_str(), error.what());
    } catch (...) {
        TRACE(1, "The plug-in \"%s\" failed as it was made", path.c_str());
    }
    if (!made) {
        TRACE(1, "The plug-in \"%s\" made no object", path.c_str());
        return;
    }
    plugin->object = new GuardedPlugin(*made, path);
    plugin->destroy = [destroy, made](PluginObject* guard) {
        delete guard;
        destroy(made);
    };
    if (const char* name = getName()) plugin->name = name;
    plugin->version = std::min(getVersion(), plugin->object->GetVersion());
    if (!IsApproved(path)) hasUnapproved = true;
    TRACE(1, "Plug-in \"%s\", version %d: \"%s\"", plugin->name.c_str(), plugin->version, path.c_str());
    plugins.push_back(std::move(plugin));
}

void PluginManager::UnloadAll() {
    const std::lock_guard held(lock);
    for (const auto& plugin : plugins) plugin->destroy(plugin->object);
    plugins.clear();
    hasUnapproved = false;
}

template <class Function>
void PluginManager::ForEach(int32_t version, Function function) {
    const std::lock_guard held(lock);
    for (const auto& plugin : plugins)
        if (plugin->version >= version) function(*plugin->object);
}

void PluginManager::UpdateFrame() {
    Expect(!physicsThread->IsCurrentThread());
    if (IsFrameControlActive(CC_Toggle_HWPlugin)) callAll = !callAll;
    DeliverStreamText();
    ForEach(1, [](PluginObject& plugin) {
        plugin.UpdateFrame();

        PluginCameraRequest request;
        cameraManager->GetActiveCameraName().copy(request.cameraName, sizeof request.cameraName - 1);
        if (const VehicleSlot* viewed = dynMan->GetViewedSlot()) request.slot = viewed->index;
        const PluginCameraRequest shown = request;
        if (!plugin.WantsCamera(request)) return;
        if (request.startingView != shown.startingView)
            cameraManager->SelectStartingView(request.startingView);
        if (request.slot != shown.slot) cameraManager->SetViewedSlot(request.slot);
    });
}

void PluginManager::NotifySessionEnd() {
    DeliverStreamText();
    ForEach(1, [](PluginObject& plugin) { plugin.EndSession(); });
}
void PluginManager::NotifyEnterDriving() {
    if (!std::exchange(driving, true)) ForEach(1, [](PluginObject& plugin) { plugin.EnterDriving(); });
}
void PluginManager::NotifyLeaveDriving() {
    if (std::exchange(driving, false)) ForEach(1, [](PluginObject& plugin) { plugin.LeaveDriving(); });
}

void PluginManager::WriteCustomOptions() {
    constexpr int32_t firstVersion = 4;
    // The plug-ins open these files themselves, so they get the names on disk.
    const std::string userData = platform::DiskPath(MakePath(Folder::userData));
    const std::string options =
        platform::DiskPath(playerFile->GetProfileFolder() + "CustomPluginOptions.ini");
    const std::string results = platform::DiskPath(steward->lastResultsFile);
    ForEach(firstVersion, [&](PluginObject& plugin) {
        plugin.WriteCustomOptions(userData.c_str(), options.c_str(), results.c_str());
    });
}

void PluginManager::CollectStreamText(std::string_view text) {
    constexpr size_t mostWaiting = 100000;
    const std::lock_guard held(streamLock);
    if (streamText.size() + text.size() <= mostWaiting) streamText += text;
}

void PluginManager::DeliverStreamText() {
    std::string text;
    {
        const std::lock_guard held(streamLock);
        text.swap(streamText);
    }
    if (!text.empty()) ForEach(1, [&](PluginObject& plugin) { plugin.ReceiveStreamText(text.c_str()); });
}

PluginScreenInfo PluginManager::FillScreenInfo() const {
    PluginScreenInfo info;
    if (const platform::Window* window = osMan->GetMainWindow()) info.window = window->GetLibraryWindow();
    if (renderDevice) info.device = renderDevice, info.renderTarget = renderDevice->GetActiveColorTarget();
    info.width = vidMan->screenWidth, info.height = vidMan->screenHeight;
    info.viewLeft = vidMan->uiLeft, info.viewTop = vidMan->uiTop;
    info.viewWidth = vidMan->uiWidth, info.viewHeight = vidMan->uiHeight;
    return info;
}

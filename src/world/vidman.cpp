// The video manager's life: start-up checks, the engine, the scene of each session.
#include "world/vidman.h"

#include "ai/path/aidatabase.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/osman.h"
#include "game/settings/config.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "platform/tweakbar.h"
#include "render/engine.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "render/videodriver.h"
#include "scene/scene.h"
#include "sound/soundsystem.h"
#include "ui/menubuffers.h"
#include "world/frameratedisplay.h"
#include "world/systemrequirements.h"
#include "world/vehiclegraphics/tempnetvehicle.h"

namespace {

void ShowEngineError(int, const std::string& text) {
    if (renderDevice && renderDevice->GetD3DDevice()) ShowMessage(text, "gTavik 2 Error");
}

}  // namespace

VidMan::VidMan() = default;
VidMan::~VidMan() = default;

bool VidMan::HasScreen() const { return !withoutScreen && !netComm->IsServer(); }

// --- Enter ----------------------------------------------------------------------------------------

int VidMan::Enter() {
    TRACE(2, "Entered VidMan::Enter()");
    if (!StartGraphicsEngine()) return 1;
    PurgeOldShaders();  // before the device loads them
    const bool screen = HasScreen();
    if (screen && renderDevice->GetVideoDriverCount() == 0) {
        ShowMessage(
            "No DirectX 9.0c video adapters found.  Contact your video card vendor for updated drivers.",
            "Startup Error");
        return 1;
    }
    if (!CheckMemory()) return 1;
    constexpr int textureLoadingFailed = -32;
    SetEngineErrorCallback(ShowEngineError, textureLoadingFailed);

    if (screen) osMan->ShowSplash();
    // The display that was chosen may have been unplugged.
    if (screen && !videoDrivers.GetDriver(config->VideoDriver)) config->VideoDriver = 0;
    SelectVideoDriver(config->VideoDriver);
    CheckConfiguredDriver();
    const DisplayMode mode = ChooseMode();
    if (screen && !osMan->CreateMainWindow(mode.width, mode.height)) {
        ShowMessage("The main window cannot be created. Is there a display?", "Startup Error");
        return 1;
    }
    if (SetVideoMode(mode) != 0)
        TRACE(1, "No display has the mode %d x %d at %d Hz", mode.width, mode.height, mode.refresh);
    if (SetupDevice(false) != 0) {
        ShowMessage(GetEngineError().text, "gTavik 2 Error");
        return 1;
    }
    osMan->PlaceMainWindow({screenWidth, screenHeight, config->WindowedMode, driverIndex});

    if (screen) {
        if (const char* missing = FindLackOfDisplay(*driver)) {
            osMan->GetMainWindow()->Hide();
            ShowMessage(missing, "Startup Error");
            return 1;
        }
        ClearScreen();
    }
    const std::string screenshots = MakePath(Folder::screenshots);
    MakeDirectoryTree(screenshots);
    SetScreenshotFolder(screenshots);
    constexpr int32_t format565 = 6;
    if (pixelFormat == format565) SetTextureDepth(1);
    CreateMenuBuffers();
    return 0;
}

bool VidMan::StartGraphicsEngine() {
    const std::string shaderCache = MakePath(Folder::log, "Shaders\\");
    MakeDirectoryTree(shaderCache);
    EngineStartupSettings settings;
    if (!HasScreen()) settings.flags |= EngineStartupSettings::withoutDevice;
    settings.minWidth = config->MinimumVidRes.width, settings.minHeight = config->MinimumVidRes.height;
    settings.maxWidth = config->MaximumVidRes.width, settings.maxHeight = config->MaximumVidRes.height;
    settings.shaderArchives = {"CORESHADERS.MAS"};
    settings.shaderFolders = {MakePath(Folder::sharedContent),
                              FolderRegistry::Get().MakeCorePath(Folder::sharedContent), shaderCache};
    settings.shaderCacheFolders = {shaderCache};
    if (StartEngine(settings) == 0) return true;
    const std::string error = GetEngineError().text;
    ShowMessage(error.empty() ? "Error during gTavik startup" : error, "gTavik 2 Error");
    return false;
}

void VidMan::ClearScreen() {
    for (int i = 0; i < 2; ++i) {
        if (Texture* target = renderDevice->GetActiveColorTarget()) target->FillRectRelative(0, 0, 1, 1, 0);
        if (i == 0) PresentFrame();
    }
}

// --- Post and Exit --------------------------------------------------------------------------------

void VidMan::Post() {
    TRACE(2, "Entered VidMan::Post()");
    frameRateDisplay.Release();
    EndLoadingScreen();
    screenshotSound.reset();
    for (Polygon*& polygon : debugPolygons)
        if (polygon) DestroyPolygon(polygon), polygon = nullptr;
    FillTempNetVehiclePool(0);
    if (trackScene) DestroyScene(trackScene);
    trackScene = nullptr;
    CloseFolderArchives(StripToFolder(sceneFile));
    SetTextureReduction(0);
    graphicsTime = 0;
    RequestMouseCursor(false);
    platform::EndToolBars();
    tweakBarsReady = false;
}

void VidMan::Exit() {
    TRACE(2, "Entered VidMan::Exit()");
    DestroyMenuBuffers();
    CloseDeviceWindow();
    osMan->PumpMessages();
    SetEngineErrorCallback(nullptr, 0);
    ShutdownEngine();
    driver = nullptr;
}

// --- the mouse cursor -----------------------------------------------------------------------------

void RequestMouseCursor(bool show) {
    vidMan->cursorRequests = std::max(vidMan->cursorRequests + (show ? 1 : -1), 0);
    if (vidMan->cursorRequests > 0)
        ShowMouseCursor();
    else
        HideMouseCursor();
}

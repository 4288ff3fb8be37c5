// The video manager's life: start-up checks, the engine, the scene of each session.
#include "world/vidman.h"

#include "ai/path/aidatabase.h"
#include "camera/replay/replayman.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/automode.h"
#include "game/commandline.h"
#include "game/dynman.h"
#include "game/framelock.h"
#include "game/game.h"
#include "game/osman.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "platform/tweakbar.h"
#include "racecontrol/steward.h"
#include "render/engine.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "render/shaders/shadersystem.h"
#include "render/systeminfo.h"
#include "render/videodriver.h"
#include "scene/scene.h"
#include "sound/soundman.h"
#include "sound/soundsystem.h"
#include "ui/menubuffers.h"
#include "ui/options.h"
#include "world/frameratedisplay.h"
#include "world/vehiclegraphics/tempnetvehicle.h"

namespace {

constexpr uint64_t megabyte = 1 << 20;

void ShowEngineError(int, const std::string& text) {
    if (renderDevice && renderDevice->GetD3DDevice()) ShowMessage(text, "gTavik 2 Error");
}

// Bits of the visibility groups, switched on and off together.
struct GroupSwitches {
    uint32_t on, off;
};
void ApplyGroups(void (*set)(uint32_t, bool), const GroupSwitches& switches) {
    set(switches.on, true);
    set(switches.off, false);
}

}  // namespace

VidMan::VidMan() = default;
VidMan::~VidMan() = default;

bool VidMan::HasScreen() const { return !withoutScreen && !netComm->IsServer(); }

// --- Enter ----------------------------------------------------------------------------------------

int VidMan::Enter() {
    TRACE(2, "Entered VidMan::Enter()");
    if (!StartGraphicsEngine()) return 1;
    PurgeOldShaders();  // before the device takes them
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
        constexpr uint64_t leastVideoMemory = 128;
        const uint64_t videoMemory = (driver->sharedMemory + driver->textureMemory + megabyte / 2) / megabyte;
        const char* missing = nullptr;
        if (videoMemory < leastVideoMemory)
            missing = "Insufficient video memory detected.  A minimum of 128 MB of video memory required.";
        else if (!renderDevice->CanCompressTextures())
            missing = "No support for texture compression found.  DXT texture compression required.";
        if (missing) {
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

bool VidMan::CheckMemory() const {
    constexpr uint64_t leastSwap = 300, leastMemory = 512, granularity = 4;  // MB
    const char* missing = nullptr;
    if (systemInfo.availableMemory != 0 && systemInfo.availableMemory < leastSwap * megabyte)
        missing =
            "Insufficient disk swap space or virtual memory detected.  A minimum of 300 MB of swap space "
            "required.";
    else if ((systemInfo.totalMemory / megabyte + granularity) / granularity * granularity < leastMemory)
        missing = "Insufficient system memory detected.  A minimum of 512 MB required";
    if (missing) ShowMessage(missing, "Startup Error");
    return !missing;
}

void VidMan::ClearScreen() {
    for (int i = 0; i < 2; ++i) {
        if (Texture* target = renderDevice->GetActiveColorTarget()) target->FillRectRelative(0, 0, 1, 1, 0);
        if (i == 0) PresentFrame();
    }
}

// --- Init -----------------------------------------------------------------------------------------

int VidMan::Init() {
    TRACE(2, "Entered VidMan::Init()");
    const PlayerFile& profile = *playerFile;
    scenePrepared = false;
    renderDevice->EvictTextures(true);
    renderDevice->ReleasePolygonBuffers();
    ApplyTextureSettings();

    const int32_t detail = netComm->IsServer() ? profile.trackDetail.minimum : profile.trackDetail.current;
    constexpr GroupSwitches detailGroups[] = {{16, 15}, {4 | 8, 1 | 2 | 16}, {2 | 4 | 8, 1 | 16}, {15, 16}};
    ApplyGroups(SetLoadVisGroups, detailGroups[std::clamp(detail, 0, 3)]);

    SelectTrackByName(profile.sceneDescription.current);
    const std::string file = profile.sceneFile;
    const std::string folder(StripToFolder(file));
    MasAddSearchPath(folder);
    const FolderArchives archives(folder);
    constexpr float callsPerSecond = 10, sceneShare = 0.76f;
    SetLoadingBarLayout();
    SetSceneLoadCallback(LoadingScreen, callsPerSecond);
    SetLoadingTotals(CountSceneMeshes(file), sceneShare);
    MasSetBaseFolder(MakePath(Folder::locations));

    const uint32_t sceneFlags = ChooseSceneFlags();
    renderDevice->SetShaderDefine("SKIP_REF_MAP", profile.roadReflections ? "0" : "1", true);
    renderDevice->SetShaderDefine("SKIP_WIND", profile.windAndCrowdMotion ? "0" : "1", true);
    constexpr uint32_t withoutWetRoad = 0x100000;
    if (!profile.griplineSystem) renderDevice->flags |= withoutWetRoad;
    PurgeOldShaders();

    sceneFile = file;
    trackScene = CreateScene(file, sceneFlags);
    SetSceneLoadCallback(nullptr, 0);
    MasRemoveSearchPath(folder);
    MasSetBaseFolder("");
    renderDevice->flags &= ~withoutWetRoad;
    if (trackScene && trackScene->GetInstanceCount() == 0) {  // any text at all reads as such a scene
        DestroyScene(std::exchange(trackScene, nullptr));
        SetEngineError(1, "The scene file holds no objects");
    }
    if (!trackScene) {
        EndLoadingScreen();
        TRACE(1, "ORBA error loading scene file %s: %s", file.c_str(), GetEngineError().text.c_str());
        ShowMessage("The track cannot be loaded: \"" + file + "\".  " + GetEngineError().text, "Error");
        return 1;
    }
    steward->pitBoxes.FindPitBoxObjects();
    LoadingScreen(sceneShare, false);
    SetUpShadowMap();
    constexpr int32_t gpuSync = 2;
    renderDevice->SetFlushQueries(config->VSync == gpuSync);
    screenshotSound = LoadSound(MakePath(Folder::sounds, "Ambient\\screenshot.wav"), 1);
    if (!tweakBarsReady && osMan->GetMainWindow()) {
        tweakBarsReady = platform::StartToolBars(osMan->GetMainWindow()->GetLibraryWindow());
        if (tweakBarsReady) platform::SetToolBarArea(screenWidth, screenHeight);
        // The bars show while somebody asks for the pointer.
        osMan->offerToToolBars = [this](const platform::WindowMessage& message) {
            const FrameLock lock;  // a key may press one of their buttons
            return cursorRequests > 0 && platform::OfferToToolBars(message);
        };
    }
    return 0;
}

void VidMan::ApplyTextureSettings() {
    const PlayerFile& profile = *playerFile;
    constexpr int32_t fullDetail = 3;
    SetTextureReduction(fullDetail - profile.textureDetail);
    SetMipMapping(profile.mipMapping != 0);
    SetTextureCompression(profile.compressedTextures != 0);
    SetVideoTextureDecoding(profile.playMovies != 0);
}

uint32_t VidMan::ChooseSceneFlags() const {
    constexpr struct {
        int side, cascades;
    } shadowMaps[] = {{1024, 0}, {512, 4}, {512, 4}, {1024, 4}, {1536, 6}};
    constexpr uint32_t blurredShadows = 0x400000;
    const int32_t shadows = playerFile->shadows;
    uint32_t flags = Scene::useVisTree | Scene::keepUnprepared | Scene::shadowAtlas;
    if (shadows >= 0 && shadows < int32_t(std::size(shadowMaps))) {
        SetShadowMapOptions(shadowMaps[shadows].side, shadowMaps[shadows].cascades, false);
        if (shadows > 0) flags |= Scene::shadowOptions;
    }
    if (playerFile->shadowBlur) flags |= blurredShadows;
    return flags;
}

// Compiled shaders that are older than a source are made again.
void VidMan::PurgeOldShaders() {
    int64_t newestSource = -1;
    DirectoryScan sources;
    ScanWithCoreFolder(MakePath(Folder::sharedContent), "*", sources);
    for (const std::string& path : sources)
        newestSource = std::max(newestSource, platform::GetFileTimes(path).modification);
    DirectoryScan compiled;
    compiled.Scan("*.obj", MakePath(Folder::log, "Shaders\\"));
    for (const std::string& path : compiled)
        if (platform::GetFileTimes(path).modification < newestSource) shaderPurgePending = true;
    if (shaderPurgePending) PurgeShaderObjectCache();
    shaderPurgePending = false;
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

// --- Restart --------------------------------------------------------------------------------------

void VidMan::Restart() {
    TRACE(2, "Entered VidMan::Restart()");
    if (!replayMan->IsPlayingBack()) game->SetPaused(false);

    constexpr uint32_t a = 0x40, b = 0x80, c = 0x100, d = 0x1000;
    const int32_t session = game->GetSession();
    constexpr GroupSwitches practice{b | c | d, a}, qualifying{a | c | d, b}, warmup{a | b, c | d},
        race{a | b | d, c}, others{0, a | b | c};
    ApplyGroups(SetVisGroups, session < 0    ? others
                              : session < 5  ? practice
                              : session < 9  ? qualifying
                              : session < 10 ? warmup
                              : session < 14 ? race
                                             : others);
    if (PausesBeforeStart()) {
        game->SetPaused(true);
        PauseAllSounds();
    }
    game->SetSimTime(0);
    realTimeSinceRestart = 0;
    framesSinceRestart = 0;
    renderDevice->frameNumber = 0;
    frameRateDisplay.SetMode(frameRateDisplay.GetMode());
    detailScale = 1;
    recentFrames = {};
    if (!scenePrepared) PrepareScene();
    graphicsTime = clockAdjustment;  // the first frame would else have the sky and the rain of the last one
    CreateDebugPolygons();
}

// The player looks at the monitor page while the race is about to begin.
bool VidMan::PausesBeforeStart() const {
    return game->IsRaceSession() && !replayMan->IsPlayingBack() && !autoMode->IsQuickRaceOrReplay() &&
           options->monitorMode && !IsNetworkGame() && IsPlayerVehicleActive() &&
           dynMan->GetPlayerSlot()->inSession;
}

void VidMan::PrepareScene() {
    scenePrepared = true;
    frameRateDisplay.Create();
    frameRateDisplay.SetMode(HasOption("+batch") ? FrameRateDisplay::average : FrameRateDisplay::off);
    if (renderDevice->CanFilterAnisotropic()) {
        constexpr int levels[] = {0, 1, 2, 4, 8, 16};
        const int wanted = levels[std::clamp<int32_t>(playerFile->textureFilter, 0, 5)];
        renderDevice->SetTextureFilter(std::min(wanted, renderDevice->GetMaxAnisotropy()));
    }
    if (!trackScene) return;
    trackScene->SetMaxLights(playerFile->maxHeadlights);
    trackScene->flags &= ~Scene::animateTextures;  // the session's clock moves them
    renderDevice->flags |= alphaToCoverage;
    renderDevice->EvictTextures(true);
    renderDevice->ReleasePolygonBuffers();
    trackScene->PrepareResources(true, true);
    if (loading.drawn >= 0) LoadingScreen(1, false);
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

// Display modes: finding, setting and changing them.
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/osman.h"
#include "game/physicsthread.h"
#include "game/settings/config.h"
#include "multiplayer/netcomm.h"
#include "render/engine.h"
#include "render/renderdevice.h"
#include "render/videodriver.h"
#include "ui/menubuffers.h"
#include "world/vidman.h"

namespace {
bool HasCustomSize() {
    return config->WindowedMode && config->CustomVidRes.width > 0 && config->CustomVidRes.height > 0;
}

// Another monitor has the configured mode under another number. While it lacks the size, the whole screen
// takes the desktop's, and the configuration keeps the chosen one.
int32_t FindConfiguredMode(const VideoDriver& driver) {
    const auto [width, height] = config->VideoModeRes;
    if (width == 0) return config->VideoMode;  // the file of an older version has the number alone
    std::optional<DesktopMode> desktop;
    if (!config->WindowedMode) desktop = renderDevice->GetDesktopMode(driver.adapter);
    return driver.FindModeAgain(
        {.number = config->VideoMode, .width = width, .height = height, .refresh = config->VideoRefresh},
        desktop.value_or(DesktopMode()));
}
}  // namespace

UIArea UIArea::Find(int32_t screenWidth, int32_t screenHeight, bool widescreen) {
    constexpr float threeScreens = 3.75f, tolerance = 0.05f, narrow = 1.34f, fourToThree = 4.0f / 3;
    const float aspect = float(screenWidth) / float(std::max(screenHeight, 1));
    if (aspect + tolerance >= threeScreens) return {screenWidth / 3, 0, screenWidth / 3, screenHeight, true};
    if (aspect > narrow && !widescreen) {
        const auto width = int32_t(float(screenWidth) * fourToThree / aspect);
        return {(screenWidth - width) / 2, 0, width, screenHeight, true};
    }
    return {0, 0, screenWidth, screenHeight, false};
}

bool VidMan::HasSideViews() const {
    constexpr int32_t threeViews = 2;
    return config->SubViews == threeViews && uiNarrowed && uiWidth != screenWidth;
}

// --- drivers and their modes ----------------------------------------------------------------------

void VidMan::SelectVideoDriver(int32_t n) {
    if (VideoDriver* found = videoDrivers.GetDriver(n)) driver = found, driverIndex = n;
}

int32_t VidMan::GetModeBitDepth(int32_t n) const {
    constexpr int32_t withoutDriver = 16;
    const VideoMode* mode = driver ? driver->GetMode(n) : nullptr;
    return mode ? mode->bits : withoutDriver;
}
int32_t VidMan::GetConfiguredModeBitDepth() const { return GetModeBitDepth(config->VideoMode); }

DisplayMode VidMan::GetModeInfo(int32_t n, DisplayMode otherwise) const {
    const VideoDriver* configured =
        config->VideoDriver == driverIndex ? driver : videoDrivers.GetDriver(config->VideoDriver);
    const VideoMode* mode = configured ? configured->GetMode(n) : nullptr;
    if (mode) return {mode->width, mode->height, mode->pixelFormat, mode->refresh};
    TRACE(1, "Video configuration may have changed. Try running kV Config.");
    return otherwise;
}

int32_t VidMan::FindModeIndex(const DisplayMode& wanted) {
    const int32_t first = driverIndex;
    for (int32_t i = 0; i < videoDrivers.Count(); ++i) {
        // The current driver is tried first, and driver 0 takes its place in the order.
        SelectVideoDriver(i == 0 ? first : i == first ? 0 : i);
        for (int32_t n = 0; n < driver->GetModeCount(); ++n) {
            const VideoMode& mode = *driver->GetMode(n);
            if (mode.width == wanted.width && mode.height == wanted.height &&
                mode.pixelFormat == wanted.pixelFormat && mode.refresh == wanted.refresh)
                return n;
        }
    }
    return -1;
}

// A new graphics card, or a card that has lost the configured mode, begins with a mode that all have.
void VidMan::CheckConfiguredDriver() {
    if (!HasScreen()) return;
    const VideoDriverInfo* info = renderDevice->GetVideoDriver(config->VideoDriver);
    const std::string identifier = info ? renderDevice->FormatGUID(info->identifier) : "No Device";
    const bool newCard = identifier != config->VideoGUID;
    if (newCard)
        config->VideoModeRes = {};
    else if (driver)
        config->VideoMode = FindConfiguredMode(*driver);
    const bool modeMissing = driver && !driver->GetMode(config->VideoMode);
    if (!newCard && !modeMissing) return;
    if (info) config->VideoGUID = identifier;
    if (modeMissing) config->VideoMode = 0;  // stays 0 when the display lacks the common mode, too
    const DisplayMode common{1024, 768, 8, 60};
    for (int32_t n = 0; driver && n < driver->GetModeCount(); ++n) {
        const VideoMode& mode = *driver->GetMode(n);
        if (mode.width != common.width || mode.height != common.height ||
            mode.pixelFormat != common.pixelFormat || mode.refresh != common.refresh)
            continue;
        config->VideoMode = n;
        break;
    }
}

DisplayMode VidMan::ChooseMode() const {
    if (!config->WindowedMode || config->CustomVidRes.width <= 0 || config->CustomVidRes.height <= 0)
        return GetModeInfo(config->VideoMode);
    DisplayMode mode{config->CustomVidRes.width, config->CustomVidRes.height};
    if (const auto desktop = GetDesktopMode()) mode.pixelFormat = desktop->pixelFormat;
    return mode;
}

// --- setting a mode -------------------------------------------------------------------------------

int VidMan::SetVideoMode(DisplayMode mode) {
    if (HasCustomSize()) {
        mode.width = config->CustomVidRes.width, mode.height = config->CustomVidRes.height;
    } else if (FindModeIndex(mode) < 0) {
        return 1;
    }
    screenWidth = mode.width, screenHeight = mode.height;
    pixelFormat = mode.pixelFormat, refresh = mode.refresh;

    const UIArea area = UIArea::Find(screenWidth, screenHeight, config->WidescreenUI);
    uiLeft = area.left, uiTop = area.top, uiWidth = area.width, uiHeight = area.height;
    uiNarrowed = uiNarrowed || area.narrowed;
    if (renderDevice) renderDevice->SetMemoryMonitorPosition(0.004f, 0.005f);
    return 0;
}

int VidMan::SetupDevice(bool reset) {
    if (!driver) return HasScreen() ? 1 : 0;
    VideoModeRequest request;
    request.width = screenWidth, request.height = screenHeight;
    request.pixelFormat = pixelFormat, request.refresh = refresh;
    request.flags = VideoModeRequest::srgb;
    request.flags |= config->WindowedMode ? VideoModeRequest::windowed : VideoModeRequest::fullScreen;
    if (config->VSync == Config::videoSync) request.flags |= VideoModeRequest::waitForBlank;
    if (config->UseHDRProcess) request.flags |= VideoModeRequest::hdrTargets;
    if (config->UsePostFX) request.flags |= VideoModeRequest::alternateTarget;
    request.multisampling = config->GetMultisampleFlags();
    request.deviceFlags = shaderModel3Limit;
    request.window = osMan->GetMainWindow();
    const int result = reset ? videoDrivers.SetVideoModeWindowed(driverIndex, request)
                             : videoDrivers.SetVideoMode(driverIndex, request);
    if (result != 0) return 1;
    return 0;
}

int VidMan::ChangeVideoMode(int32_t mode, bool windowed) {
    Expect(!physicsThread->IsCurrentThread());
    if (trackScene) {
        TRACE(1, "The display mode cannot change while a track is loaded");
        return 0;
    }
    DestroyMenuBuffers();
    ClearScreen();
    const DisplayMode wanted = GetModeInfo(mode, {screenWidth, screenHeight, pixelFormat, refresh});
    SelectVideoDriver(config->VideoDriver);
    osMan->PlaceMainWindow({wanted.width, wanted.height, windowed, driverIndex});
    config->WindowedMode = windowed;
    config->VideoMode = mode;
    if (SetVideoMode(wanted) != 0 || SetupDevice(true) != 0) return 1;
    osMan->PlaceMainWindow({screenWidth, screenHeight, windowed, driverIndex});
    if (const VideoDriverInfo* info = renderDevice->GetVideoDriver(driverIndex))
        config->VideoGUID = renderDevice->FormatGUID(info->identifier);
    if (!config->Write()) TRACE(1, "Cannot write Config.ini");
    ClearScreen();
    CreateMenuBuffers();
    RefreshMenuLayout();
    return 0;
}

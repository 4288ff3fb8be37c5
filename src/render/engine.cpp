#include "render/engine.h"

#include "foundation/engineerror.h"
#include "platform/system.h"
#include "platform/window.h"
#include "render/renderdevice.h"
#include "render/systeminfo.h"
#include "render/videodriver.h"
#include "scene/view.h"

namespace {

std::unique_ptr<RenderDevice> ownDevice;
std::string screenshotFolder;

}  // namespace

int StartEngine(const EngineStartupSettings& settings) {
    using Settings = EngineStartupSettings;
    ShutdownEngine();
    if (settings.flags & Settings::withoutDevice)
        ownDevice = std::make_unique<NullDevice>();
    else
        ownDevice = std::make_unique<D3D9Device>();
    RenderDevice& device = *ownDevice;
    renderDevice = &device;
    device.cacheShaders = !(settings.flags & Settings::withoutArchives);
    for (const std::string& folder : settings.shaderFolders) device.AddShaderFolder(folder);
    for (const std::string& archive : settings.shaderArchives) device.AddShaderArchive(archive);
    for (const std::string& folder : settings.shaderCacheFolders) device.AddShaderCacheFolder(folder);
    if (settings.flags & Settings::emptyNames) device.AddShaderFolder(""), device.AddShaderArchive("");

    constexpr int widest = 16000, highest = 12000;
    const int screens = settings.flags & Settings::threeScreens ? 3
                        : settings.flags & Settings::twoScreens ? 2
                                                                : 1;
    device.screenSpan = screens;
    if (screens > 1) {
        device.screenFractions[0] = device.screenFractions[1] = 1.0f / float(screens);
        device.SetModeSizeLimits(-1, -1, widest, highest);
    } else {
        device.SetModeSizeLimits(settings.minWidth, settings.minHeight, settings.maxWidth,
                                 settings.maxHeight);
    }
    textureSettings = {};
    textureSettings.loadData = !(settings.flags & Settings::withoutTextureData);
    if (device.CreateDirect3D() != 0) return -1;
    videoDrivers.Enumerate();
    if (!(settings.flags & Settings::withoutSystemInfo)) systemInfo.Detect();
    return 0;
}

void ShutdownEngine() {
    if (!ownDevice) return;
    colorBatch.clear();
    ownDevice->ReleaseDirect3D();
    videoDrivers.Clear();
    renderDevice = nullptr;
    ownDevice.reset();
}

// --- settings -------------------------------------------------------------------------------------

void SetVideoTextureDecoding(bool on) { textureSettings.videoDecoding = on; }
void SetMipMapping(bool on) { textureSettings.mipMapping = on; }
void SetTextureCompression(bool on) { textureSettings.compression = on; }
void SetTextureReduction(int levels) { textureSettings.reduction = std::clamp(levels, 0, 3); }
void SetTextureDepth(int depth) { textureSettings.depth = depth; }

void SetScreenshotFolder(std::string_view path) {
    const std::string folder(path.substr(0, path.find_last_not_of('\\') + 1));
    if (!folder.empty() && !platform::FolderExists(folder))
        SetEngineError(-1,
                       platform::FileExists(folder) ? "Path %s is not a directory" : "Path %s does not exist",
                       folder.c_str());
    screenshotFolder = folder;
}
const std::string& GetScreenshotFolder() { return screenshotFolder; }

// --- frames and lines -----------------------------------------------------------------------------

int PresentFrame(bool wait) { return renderDevice ? renderDevice->Present(wait) : 0; }

void CloseDeviceWindow() {
    if (!renderDevice) return;
    renderDevice->ReleaseDevice();
}

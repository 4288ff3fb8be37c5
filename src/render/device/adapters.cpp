// The graphics adapters: what each can do, its display modes, and the desktop.
#include "foundation/text.h"
#include "render/device/samples.h"
#include "render/renderdevice.h"

using platform::FormatUse;
using platform::SurfaceFormat;

namespace {

uint32_t GetScreenFormats(const platform::GraphicsDevice& graphics) {
    const auto shows = [&](SurfaceFormat format, uint32_t flag) {
        return graphics.SupportsFormat(format, FormatUse::target) ? flag : 0;
    };
    return shows(SurfaceFormat::r8g8b8, VideoDriver::rgb888Screen) |
           shows(SurfaceFormat::x8r8g8b8, VideoDriver::rgbX888Screen) |
           shows(SurfaceFormat::a8r8g8b8, VideoDriver::rgb8888Screen);
}

}  // namespace

void RenderDevice::EnumerateVideoDrivers() {
    if (!graphics) return;
    driverInfos.clear();
    currentDriverInfo = -1;
    constexpr int smallestLimit = 512;  // adapters with no larger textures are left out
    for (int i = 0; i < graphics->GetAdapterCount(); ++i) {
        const platform::AdapterInfo adapter = graphics->GetAdapter(i);
        const platform::Capabilities can = graphics->GetCapabilities(i);
        VideoDriverInfo info;
        info.formatFlags = GetScreenFormats(*graphics);
        if (!info.formatFlags || can.maxTextureWidth <= smallestLimit ||
            can.maxTextureHeight <= smallestLimit)
            continue;
        info.adapter = i;
        info.identifier = adapter.identifier;
        info.driverVersion = adapter.driverVersion;
        info.description = adapter.description;
        info.maxTextureWidth = can.maxTextureWidth, info.maxTextureHeight = can.maxTextureHeight;
        AddVideoDriver(info);
    }
}

void RenderDevice::AddVideoDriver(const VideoDriverInfo& info) {
    if (!graphics) return;
    auto added = std::make_unique<VideoDriverInfo>(info);
    constexpr const char* suffixes[] = {" Secondary", " #3", " #4"};
    for (const auto& known : driverInfos)  // two monitors on one card get different names
        if (TextEqualNoCase(known->description, added->description) &&
            known->adapter < int(std::size(suffixes)))
            added->description += suffixes[known->adapter];
    driverInfos.push_back(std::move(added));
}

bool RenderDevice::RemoveVideoDriver(const VideoDriverInfo* info) {
    return std::erase_if(driverInfos, [&](const auto& known) { return known.get() == info; }) != 0;
}
int RenderDevice::GetVideoDriverCount() const { return int(driverInfos.size()); }
int RenderDevice::GetCurrentVideoDriverIndex() const { return graphics ? currentDriverInfo : 0; }
const VideoDriverInfo* RenderDevice::GetVideoDriver(int n) const {
    return n >= 0 && n < GetVideoDriverCount() ? driverInfos[size_t(n)].get() : nullptr;
}

std::string RenderDevice::FormatGUID(const std::array<uint8_t, 16>& id) const {
    if (!graphics) return {};
    uint32_t first;
    uint16_t second, third;
    std::memcpy(&first, &id[0], 4);
    std::memcpy(&second, &id[4], 2);
    std::memcpy(&third, &id[6], 2);
    return FormatText("%.8X-%.4X-%.4X-%.2X%.2X-%.2X%.2X%.2X%.2X%.2X%.2X", first, second, third, id[8], id[9],
                      id[10], id[11], id[12], id[13], id[14], id[15]);
}

void RenderDevice::SetModeSizeLimits(int minWidth, int minHeight, int maxWidth, int maxHeight) {
    if (minWidth >= 0) minModeWidth = minWidth;
    if (minHeight >= 0) minModeHeight = minHeight;
    if (maxWidth >= 0) maxModeWidth = maxWidth;
    if (maxHeight >= 0) maxModeHeight = maxHeight;
}

int RenderDevice::DetectDriverCapabilities(VideoDriver& driver) {
    if (!graphics) return 0;
    const platform::Capabilities can = graphics->GetCapabilities(driver.adapter);
    driver.flags = GetScreenFormats(*graphics);
    const auto set = [&](bool on, uint32_t flag) { driver.flags |= on ? flag : 0; };
    set(can.transformAndLight, VideoDriver::transformAndLight);
    set(can.pureDevice, VideoDriver::pureDevice);
    set(can.rasterization, VideoDriver::rasterization);
    set(can.scanLine, VideoDriver::readsScanLine);
    set(can.waitForBlank, VideoDriver::waitsForBlank);
    const auto depthTexture = [&](SurfaceFormat f) {
        return graphics->SupportsFormat(f, FormatUse::depthTexture);
    };
    const bool fetch24 = depthTexture(SurfaceFormat::df24), fetch16 = depthTexture(SurfaceFormat::df16);
    const bool compares = depthTexture(SurfaceFormat::d24x8) || depthTexture(SurfaceFormat::d16);
    set(fetch24 || fetch16 || compares, VideoDriver::depthTextures);
    set(fetch24, VideoDriver::depth24Fetch);
    set(compares, VideoDriver::shadowCompare);
    set(graphics->SupportsFormat(SurfaceFormat::nullTarget, FormatUse::targetTexture),
        VideoDriver::nullTargets);
    set(true, VideoDriver::alphaToCoverage);

    driver.multisampling = 0;
    for (int bit = 0; SamplesOfRequestBit(bit) <= mostSamples; ++bit)
        if (graphics->SupportsSamples(SurfaceFormat::x8r8g8b8, SamplesOfRequestBit(bit)) &&
            SamplesOfRequestBit(bit) > 1)
            driver.multisampling |= 1u << bit;
    driver.sharedMemory = driver.textureMemory = 0;

    if (!graphics->GetDesktopMode(driver.adapter)) {
        SetEngineError(-1, "Could not get desktop display mode");
        return -1;
    }
    for (const platform::DisplayMode& mode : graphics->GetModes(driver.adapter)) {
        if (mode.width < minModeWidth || mode.width > maxModeWidth || mode.height < minModeHeight ||
            mode.height > maxModeHeight ||
            driver.AddMode(mode.width, mode.height, GetScreenFormat(mode.format), mode.refresh) != 0)
            continue;
        driver.GetMode(driver.GetLastModeIndex())->flags |= 1;  // windows can use every mode
    }
    if (driver.GetModeCount() > 0) return 0;
    SetEngineError(-1, "No video modes found for this driver");
    return -1;
}

std::optional<DesktopMode> RenderDevice::GetDesktopMode(int adapter) {
    if (!graphics) return DesktopMode();
    const auto mode = graphics->GetDesktopMode(adapter);
    if (!mode) {
        SetEngineError(-1, "Could not acquire desktop didplay mode");
        return std::nullopt;
    }
    return DesktopMode{mode->width, mode->height, GetScreenFormat(mode->format)};
}

platform::Rect RenderDevice::GetMonitorRect(int driver) {
    const VideoDriverInfo* info = GetVideoDriver(driver);
    return info ? graphics->GetMonitorRect(info->adapter) : platform::Rect();
}

// The resolutions, colour depths and refresh rates that a screen offers.
#include "render/videodriver.h"

#include "foundation/engineerror.h"
#include "foundation/text.h"
#include "render/renderdevice.h"

// --- modes ----------------------------------------------------------------------------------------

void VideoDriver::Reset() { *this = VideoDriver(); }

std::string VideoDriver::GetVersionString() const {
    const VideoDriverInfo* info = renderDevice->GetVideoDriver(adapter);
    const uint64_t version = info ? info->driverVersion : 0;
    const auto part = [&](int n) { return int(version >> (48 - 16 * n) & 0xFFFF); };
    return FormatText("%d.%d.%.4d.%.4d", part(0), part(1), part(2), part(3));
}

int VideoDriver::GetModeCount(int kind) const {
    if (kind != distinctModes) return int(modes.size());
    int count = 0;
    VideoMode previous;
    for (const VideoMode& mode : modes) {
        count += mode.width != previous.width || mode.height != previous.height ||
                 mode.pixelFormat != previous.pixelFormat;
        previous = mode;
    }
    return count;
}

namespace {
bool Matches(const VideoMode& mode, int width, int height, int pixelFormat) {
    return mode.width == width && mode.height == height && mode.pixelFormat == pixelFormat;
}
}  // namespace

int VideoDriver::FindMode(int width, int height, int pixelFormat, int refresh) const {
    for (const VideoMode& mode : modes)
        if (Matches(mode, width, height, pixelFormat) && (refresh == 0 || mode.refresh == refresh))
            return mode.number;
    return 0;
}

int VideoDriver::FindModeAgain(const VideoMode& earlier, const DesktopMode& desktop) const {
    const auto findSize = [&](int width, int height) {
        const VideoMode* best = nullptr;
        // The number decides between modes that differ only in their colours.
        const auto distance = [&](const VideoMode& mode) {
            return std::pair(std::abs(int64_t(mode.refresh) - earlier.refresh),
                             mode.number != earlier.number);
        };
        for (const VideoMode& mode : modes)
            if (mode.width == width && mode.height == height && (!best || distance(mode) < distance(*best)))
                best = &mode;
        return best ? best->number : -1;
    };
    const int number = findSize(earlier.width, earlier.height);
    return number >= 0 ? number : findSize(desktop.width, desktop.height);
}

std::vector<int> VideoDriver::GetRefreshRates(int width, int height, int pixelFormat) const {
    std::vector<int> rates;
    for (const VideoMode& mode : modes)
        if (Matches(mode, width, height, pixelFormat)) rates.push_back(mode.refresh);
    if (rates.empty()) SetEngineError(-1, "Invalid parameter - refresh rate buffer is NULL");
    return rates;
}

int VideoDriver::AddMode(int width, int height, int pixelFormat, int refresh) {
    for (const VideoMode& mode : modes)
        if (Matches(mode, width, height, pixelFormat) && mode.refresh == refresh) return -3;
    VideoMode mode;
    mode.number = int(modes.size());
    mode.width = width, mode.height = height, mode.refresh = refresh;
    mode.pixelFormat = pixelFormat;
    switch (pixelFormat) {
        case rgb555:
        case rgb565:
            mode.bits = 16;
            break;
        case rgb888:
            mode.bits = 24;
            break;
        case rgb8888:
        case rgbX888:
        case rgb2101010:
            mode.bits = 32;
            break;
        default:
            break;
    }
    modes.push_back(mode);
    return 0;
}

int VideoDriver::SetMode(const VideoModeRequest& request, bool recreate) {
    const bool found = std::any_of(modes.begin(), modes.end(), [&](const VideoMode& mode) {
        return Matches(mode, request.width, request.height, request.pixelFormat) &&
               (request.refresh == 0 || mode.refresh == request.refresh);
    });
    const bool inWindow = request.flags & VideoModeRequest::windowed;
    if (!found) {
        if (!inWindow) return -1;
        AddMode(request.width, request.height, request.pixelFormat, 0);
        recreate = false;
    }
    RenderDevice& device = *renderDevice;
    device.backBufferWidth = request.width, device.backBufferHeight = request.height;
    device.backBufferFormat = request.pixelFormat;
    device.windowed = inWindow;
    device.SetShaderModelLimit(request.deviceFlags);
    const DeviceRequest wanted{.driver = this,
                               .window = request.window,
                               .width = request.width,
                               .height = request.height,
                               .pixelFormat = request.pixelFormat,
                               .creationFlags = request.flags,
                               .multisampling = request.multisampling,
                               .refresh = request.refresh};
    if ((recreate ? device.RecreateDevice(wanted) : device.CreateDevice(wanted)) != 0) {
        SetEngineError(-1, "Error setting %d x %d x %d video mode", request.width, request.height,
                       request.pixelFormat);
        return -1;
    }
    device.flags |= request.deviceFlags;
    return 0;
}

// --- the list -------------------------------------------------------------------------------------

void VideoDriverList::Enumerate() {
    Clear();
    renderDevice->EnumerateVideoDrivers();
    for (int i = 0; i < renderDevice->GetVideoDriverCount(); ++i) {
        auto driver = std::make_unique<VideoDriver>();
        driver->adapter = i;
        driver->name = renderDevice->GetVideoDriver(i)->description;
        renderDevice->DetectDriverCapabilities(*driver);
        drivers.push_back(std::move(driver));
    }
}

void VideoDriverList::Clear() {
    drivers.clear();
    current = -1;
}

void VideoDriverList::SetCurrent(const VideoDriver* driver) {
    for (int i = 0; i < Count(); ++i)
        if (drivers[size_t(i)].get() == driver) current = i;
}

int VideoDriverList::SetMode(int n, const VideoModeRequest& request, bool recreate) {
    if (VideoDriver* driver = GetDriver(n); driver && driver->SetMode(request, recreate) == 0) {
        current = n;
        return 0;
    }
    SetEngineError(-1, "Error setting video mode %d x %d x %d", request.width, request.height,
                   request.pixelFormat);
    return -1;
}
int VideoDriverList::SetVideoMode(int n, const VideoModeRequest& request) {
    return SetMode(n, request, false);
}
int VideoDriverList::SetVideoModeWindowed(int n, const VideoModeRequest& request) {
    return SetMode(n, request, true);
}

std::optional<DesktopMode> GetDesktopMode() {
    if (renderDevice) return renderDevice->GetDesktopMode(0);
    SetEngineError(-1, "Cannot get desktop mode - HW device not available.");
    return std::nullopt;
}

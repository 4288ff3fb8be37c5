// The window that shows the device's frames, and the desktop that it lies on.
#include "platform/window.h"

#include "foundation/text.h"
#include "render/renderdevice.h"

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

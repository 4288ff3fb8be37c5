// The monitor that shows how much video memory is left, and textures without their largest levels when it
// runs out again and again.
#include "foundation/text.h"
#include "render/font.h"
#include "render/renderdevice.h"

// Without `drawing` the call changes nothing and is not remembered, so it has to be repeated once
// `drawing` is set.
void RenderDevice::SetMemoryMonitor(bool on, bool asBar) {
    if (drawing) monitor.on = on, monitor.asBar = asBar;
}
// `x` and `y` are fractions of the back buffer, not pixels; the pixel rectangles are worked out
// again at once.
void RenderDevice::SetMemoryMonitorPosition(float x, float y) {
    if (!drawing) return;
    monitor.x = x, monitor.y = y;
    LayoutMemoryMonitor();
}

// The results are pixels of the present back buffer, so they are stale after a change of its size
// until this runs again.
void RenderDevice::LayoutMemoryMonitor() {
    if (!drawing) return;
    const float width = float(backBufferWidth), height = float(backBufferHeight);
    // Position and size are cut to whole pixels separately, so moving the monitor does not change
    // its size. With a width of 1000, x = 0.5 and w = 0.25 give 500 to 750.
    const auto place = [&](float x, float y, float w, float h) {
        const int left = int(x * width), top = int(y * height);
        return platform::Rect{left, top, left + int(w * width), top + int(h * height)};
    };
    constexpr float border = 0.002f;
    monitor.background = place(monitor.x, monitor.y, 0.0834f, 0.02f);
    monitor.textX = monitor.background.left, monitor.textY = monitor.background.top;
    monitor.frame = monitor.bar = place(monitor.x + border, monitor.y + border, 0.08f, 0.01f);
    monitor.marker = place(monitor.x + border, monitor.y + 0.0128f, 0.08f, 0.004f);
}

void RenderDevice::UpdateMemoryMonitor() {
    if (!drawing) return;
    constexpr int mostEvictions = 2, mostShift = 2;
    // It takes a third full eviction since the counts were last cleared. While the device is lost
    // the count is kept and the step waits.
    if (statistics.fullEvictions > mostEvictions && !IsDeviceLost()) {
        // Memory runs out again and again: do with less detail.
        if (detailShift < mostShift) {
            ++detailShift;
            ReleaseVideoResources(
                {.renderTargets = true, .particleSystems = false, .core = false, .backBuffer = false});
            RestoreVideoResources();
        }
        // This clears all the counts, also at the highest shift, so three more evictions are
        // needed before the branch is taken again.
        statistics = {};
    }
    if (!monitor.on) return;
    const int64_t available = GetAvailableTextureMemory();
    // The limit keeps the index inside the colour tables, which have three entries each.
    const int shortage = std::min(detailShift, mostShift);
    if (monitor.asBar) {
        constexpr uint32_t colors[] = {0x00FF00, 0xFFFF00, 0xFF0000};
        constexpr uint32_t unknown = 0x888888, white = 0xFFFFFF, red = 0xFF0000;
        const uint64_t all = currentDriver ? currentDriver->textureMemory : 0;
        // The 2 stands for an unknown total: anything above 1 gives a grey bar of full length.
        // With a quarter left and a width of 1000, the bar is about 20 pixels long.
        double share = all ? double(available) / double(all) : 2;
        const uint32_t color = share > 1 ? unknown : colors[shortage];
        share = std::min(share, 1.0);
        monitor.bar.right = monitor.bar.left + int(share * 0.08 * backBufferWidth);
        // The order matters, because each rectangle is painted over the one before: background,
        // white frame, then the bar.
        Clear(0, &monitor.background);
        Clear(white, &monitor.frame);
        Clear(color, &monitor.bar);
        if (statistics.videoTexturesMade > 0) Clear(red, &monitor.marker);
        // Starting again from zero makes the marker tell of textures made since the last update
        // with the bar.
        statistics.videoTexturesMade = 0;
        return;
    }
    constexpr int size = 8, weight = 400;
    constexpr uint32_t textColors[] = {0xFFFFFFFF, 0xFFFFFF00, 0xFFFF0000};
    if (!monitorFont) monitorFont = LoadFont("Arial", "MemoryMonitor", size, weight, textColors[0], 0, 0);
    if (!monitorFont) return;
    monitorFont->SetColor(textColors[shortage]);
    monitorFont->DrawText(FormatMemoryMonitor(available, statistics), monitor.textX, monitor.textY,
                          backBuffer);
}

std::string RenderDevice::FormatMemoryMonitor(int64_t bytes, const Statistics& counts) {
    // Picks three decimal digits: of 1234567, a unit of 1000 gives 1234 % 1000 = 234.
    const auto group = [&](int64_t unit) { return unsigned(bytes / unit % 1000); };
    const std::string figures = FormatText(".%d.%d.%d.%d", counts.fullEvictions, counts.uploads,
                                           counts.buffersMade, counts.videoTexturesMade);
    constexpr int64_t thousand = 1000, million = 1000000, billion = 1000000000;
    if (bytes >= billion)
        return FormatText("%3u,%3.3u,%3.3u,%3.3u", unsigned(bytes / billion), group(million), group(thousand),
                          group(1)) +
               figures;
    // Smaller amounts keep their leading zeros: 1234567 becomes 001,234,567.
    return FormatText("%3.3u,%3.3u,%3.3u", group(million), group(thousand), group(1)) + figures;
}

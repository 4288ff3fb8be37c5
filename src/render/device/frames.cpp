// The way of a frame to the screen: its beginning, which waits for the frame before, and presenting it.
#include "foundation/tracelog.h"
#include "render/device/devicequery.h"
#include "render/polygon.h"
#include "render/renderdevice.h"

namespace {
constexpr std::string_view shownFrame = "ShownFrameQ";
}

// True while the graphics card still works on the frame that was marked.
bool RenderDevice::IsStillDrawing() {
    DeviceQuery* query = FindQuery(shownFrame);
    return query && query->issued && !query->GetResult(true);
}
void RenderDevice::MarkShownFrame() {
    DeviceQuery* query = FindQuery(shownFrame);
    if (!query) query = CreateQuery(shownFrame, platform::QueryKind::event);
    if (query && !query->issued && query->Begin() == 0) query->End();
}

namespace {
constexpr std::string_view flushQuery = "FlushQ";
constexpr double longestFlush = 0.5;  // s
}  // namespace

void RenderDevice::BeginScene(bool force) {
    if (inFrame && !force) return;
    if (!graphics) inFrame = true;
    if (!drawing || !drawing->BeginScene()) return;
    inFrame = true;
    if (!flushQueries) return;
    // Waits until the frame before has been drawn, so that input does not run ahead of the picture.
    DeviceQuery* query = FindQuery(flushQuery);
    if (!query) {
        flushQueries = CreateQuery(flushQuery, platform::QueryKind::event) != nullptr;
    } else if (query->issued) {
        RestartEngineTimer(1);
        while (!query->GetResult(true) && GetEngineTimerTime(1) <= longestFlush) {
        }
    }
}

void RenderDevice::EndScene(bool force) {
    if (!inFrame && !force) return;
    if (!graphics) inFrame = false;
    if (!drawing || !drawing->EndScene()) return;
    inFrame = false;
    if (!flushQueries) return;
    if (DeviceQuery* query = FindQuery(flushQuery); query && !query->issued && query->Begin() == 0)
        query->End();
}

// --- presenting ------------------------------------------------------------------------------------

int RenderDevice::Present(bool wait) {
    if (!drawing) return 0;
    if (flags & presentOverlays)
        for (Polygon* polygon : overlayPolygons)
            if (polygon->Draw(backBuffer, nullptr) != 0) TRACE(2, "A present overlay could not be drawn");
    UpdateMemoryMonitor();
    EndScene();
    // Never two frames in a row: the card would have to draw them all before the next one that is shown.
    const bool skipped = !wait && framePresented && !IsDeviceLost() && IsStillDrawing();
    const platform::PresentResult result = skipped ? platform::PresentResult::failed : drawing->Present();
    framePresented = result == platform::PresentResult::shown;
    if (framePresented && !wait) MarkShownFrame();
    // Told once: while the device cannot be reset, each frame tries again.
    if (result == platform::PresentResult::lost && !std::exchange(lost, true))
        TRACE(1, "The graphics device was lost: resetting it");
    // `lost` is still set when an earlier reset could not restore everything: try again.
    if (lost && drawing->GetState() != platform::DeviceState::lost) return ResetLostDevice();
    wasReset = false;
    UpdateGammaFade();
    ++frameNumber;
    return 0;
}

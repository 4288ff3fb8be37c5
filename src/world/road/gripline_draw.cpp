// Shows rubber, marbles and water on the road that is drawn. Points near the camera are updated more often.
#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "render/engine.h"
#include "render/renderdevice.h"
#include "scene/view.h"
#include "world/road/gripline_simulation.h"
#include "world/sky/weathergfx.h"
#include "world/vidman.h"
#include "world/weather/weather.h"

namespace {

// How many points a frame must update, so that all have their turn so many times a second.
size_t GetUploadCount(size_t points, double roundsPerSecond, double step) {
    constexpr size_t fewest = 100;
    return std::max(fewest, size_t(std::llround(std::abs(step) * double(points) * roundsPerSecond)));
}

}  // namespace

void Gripline::UploadVertexBytes() {
    const std::lock_guard guard(lock);
    if (!road) return;
    const bool replay = replayMan->viewActive || replayMan->IsPlayingBack();
    // An instant replay starts from the road as it is, and not from a clean one.
    if (!std::exchange(replayShown, replay) && replay) road->replayCells = road->cells;
    // Only the drawing is left out: the road's state counts for the tyres even when it is not shown.
    if (!renderDevice->GetD3DDevice() || !weather->gfx->switches.griplineSystem) return;

    const std::span<const RoadCell> cells = replay ? road->replayCells : road->cells;
    UploadInTurn(cells, vidMan->graphicsStep);
    if (const View* view = cameraManager->GetActiveView())
        UploadNear(cells, vidMan->graphicsStep, -view->GetPosition());
}

void Gripline::UploadInTurn(std::span<const RoadCell> cells, double step) {
    constexpr double roundsPerSecond = 0.2;
    const size_t count = std::min(cells.size(), GetUploadCount(cells.size(), roundsPerSecond, step));
    const size_t toEnd = std::min(count, cells.size() - uploadCursor);
    road->ApplyVertexBytes(int(toEnd), uploadCursor, cells);
    road->ApplyVertexBytes(int(count - toEnd), 0, cells);
    uploadCursor = (uploadCursor + count) % cells.size();
}

void Gripline::UploadNear(std::span<const RoadCell> cells, double step, const Vec3& eye) {
    constexpr float reach = 400;  // m
    constexpr double roundsPerSecond = 2;
    const auto isNear = [&](const Vec3& point) { return (point - eye).LengthSquared() < reach * reach; };
    const std::span<const Vec3> points = road->GetPoints();
    size_t budget = GetUploadCount(size_t(std::ranges::count_if(points, isNear)), roundsPerSecond, step);
    for (size_t seen = 0; seen < points.size() && budget > 0; ++seen) {
        if (isNear(points[nearbyCursor])) road->ApplyVertexBytes(1, nearbyCursor, cells), --budget;
        if (++nearbyCursor == points.size()) nearbyCursor = 0;
    }
}

void Gripline::DrawFootprints() {
    constexpr uint32_t color = 0x00FF00;
    const std::lock_guard guard(lock);
    View* const view = cameraManager->GetActiveView();
    if (!simulation || !view) return;
    for (const RoadWiper::Footprint& corners : simulation->wiper.GetLatestFootprints())
        for (const auto& [from, to] : {std::pair(0u, 1u), {1u, 3u}, {3u, 2u}, {2u, 0u}})
            colorBatch.push_back({corners[from], corners[to], color, color});
    FlushColorBatch(*view);
}

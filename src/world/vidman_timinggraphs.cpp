// Frame rate and graphs of how long steps and frames take, drawn over the picture for developers.
#include "foundation/text.h"
#include "game/physicsthread.h"
#include "hud/onscreen.h"
#include "input/hwinput.h"
#include "platform/window.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "world/frameratedisplay.h"
#include "world/sky/sunocclusion.h"
#include "world/vidman.h"

namespace {

bool IsControlKeyDown() {
    constexpr int32_t leftControl = 29, rightControl = 157;
    return platform::IsKeyDown(leftControl) || platform::IsKeyDown(rightControl);
}

}  // namespace

void VidMan::UpdateReadouts() {
    if (IsFrameControlActive(CC_Framerate) && IsControlKeyDown()) {
        const int32_t mode = (frameRateDisplay.GetMode() + 1) % FrameRateDisplay::modeCount;
        frameRateDisplay.SetMode(mode);
        renderDevice->SetMemoryMonitor(mode != FrameRateDisplay::off, true);
    }
    frameRateDisplay.Draw();
    if (IsFrameControlActive(CC_CPUTime) && IsControlKeyDown()) timingGraphs = !timingGraphs;

    if (const SunOcclusion* occlusion = GetSunOcclusion(); occlusion && occlusion->debugView) {
        constexpr uint32_t black = 0xFF000000, white = 0xFFFFFFFF;
        for (Polygon* polygon : debugPolygons) {
            if (!polygon) continue;
            Texture* texture = polygon->GetLayerTexture(0, 0);
            for (const uint32_t color : {black, white}) {
                polygon->SetLayerFrameTexture(color == white ? texture : nullptr, 0, 0);
                polygon->SetColor(color);
                (void)polygon->Draw(renderDevice->GetActiveColorTarget(), nullptr);
            }
        }
    }
    if (!timingGraphs) return;
    DrawTimingGraphs();
    RemoveMessageCenterMessage("ClockAdj=", true);
    const double adjustment = physicsThread->GetClockAdjustment();
    const double multiplier = physicsThread->GetTimeMultiplier();
    if (adjustment != 0 || multiplier != 1)
        AddMessageCenterMessage(FormatText("ClockAdj=%9.6f TimeMult=%.6f", adjustment, multiplier), 3);
}

// Makes two pictures for the corner of the screen, which show how the sun's occlusion is measured.
void VidMan::CreateDebugPolygons() {
    for (Polygon*& polygon : debugPolygons)
        if (polygon) DestroyPolygon(polygon), polygon = nullptr;
    const SunOcclusion* occlusion = GetSunOcclusion();
    if (!occlusion) return;
    const float width = 256 * float(screenWidth) / 1024, height = 256 * float(screenHeight) / 768;
    Texture* const textures[] = {occlusion->target, occlusion->intensity};
    for (size_t i = 0; i < debugPolygons.size(); ++i) {
        if (!textures[i]) continue;
        Polygon* polygon = CreatePolygon(Polygon::screen, textures[i], Polygon::alphaBlended);
        if (!polygon) continue;
        constexpr uint32_t white = 0xFFFFFFFF;
        const float left = float(i) * width;
        polygon->AllocateVertices(Polygon::screen, 4);
        polygon->SetScreenVertex(0, left, 0, 0, 0, 0, white);
        polygon->SetScreenVertex(1, left, height, 0, 0, 1, white);
        polygon->SetScreenVertex(2, left + width, height, 0, 1, 1, white);
        polygon->SetScreenVertex(3, left + width, 0, 0, 1, 0, white);
        debugPolygons[i] = polygon;
    }
}

void VidMan::DrawTimingGraphs() {
    constexpr int buckets = 60, tallest = 20;
    constexpr uint32_t black = 0, simulationColor = 0xC800F0, frameColor = 0xD038;
    Texture* target = renderDevice->GetActiveColorTarget();
    if (!target) return;
    const int x0 = uiLeft + uiWidth - 68, y0 = uiHeight / 25;
    const auto fill = [&](int x, int y, int width, int height, uint32_t color) {
        if (width > 0) renderDevice->FillRect(*target, x, y, width, height, color);
    };
    const auto barLength = [&](float load) { return std::min(int(std::lround(load * buckets)), buckets); };
    const auto countDurations = [](const auto& milliseconds) {
        std::array<int, buckets> counts{};
        for (const uint8_t value : milliseconds) ++counts[size_t(std::min<int>(value, buckets - 1))];
        return counts;
    };
    const auto columnHeight = [](int count) { return count < 81 ? (count + 3) / 4 : tallest; };

    fill(x0, y0, 62, 55, black);
    fill(x0 + 1, y0 + 28, barLength(physicsThread->GetLoad()), 5, simulationColor);
    fill(x0 + 1, y0 + 22, barLength(mainThreadLoad), 5, frameColor);
    const auto steps = countDurations(physicsThread->stepDurations), frames = countDurations(frameRing);
    for (int i = 0; i < buckets; ++i) {
        const int step = columnHeight(steps[size_t(i)]), frame = columnHeight(frames[size_t(i)]);
        if (step > 0) fill(x0 + 1 + i, y0 + 34, 1, step, simulationColor);
        if (frame > 0) fill(x0 + 1 + i, y0 + 21 - frame, 1, frame, frameColor);
    }
}

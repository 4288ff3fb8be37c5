// Keys by which developers highlight meshes, look at the terrain and write a report of the video memory.
#include "input/devices/keyboard.h"
#include "input/scancodes.h"
#include "render/engine.h"
#include "render/renderdevice.h"
#include "scene/scene.h"
#include "world/render.h"
#include "world/vidman.h"

namespace {

// Mode 0 shows nothing extra, so both keys go through 0, 1, 2 and back to 0: (2 + 1) % 3 = 0.
constexpr int debugModeCount = 3;

}  // namespace

void Render::HandleDevelopmentKeys() {
    constexpr double shortestInterval = 0.2;  // s
    constexpr uint32_t firstHighlight = 4, secondHighlight = 32;
    for (const uint16_t key : GetFrameTypedKeys()) {
        const auto isControl = [&](uint16_t scanCode) { return key == (TypedKey::ctrl | scanCode); };
        const double now = vidMan->realTimeSinceRestart;
        // A second press within 0.2 s is ignored. The absolute difference lets the key work again
        // when the clock has restarted and now lies well before the stamp.
        if (isControl(ScanCode::w) && vidMan->trackScene &&
            std::abs(now - sceneDebugStamp) > shortestInterval) {
            sceneDebugMode = (sceneDebugMode + 1) % debugModeCount;
            sceneDebugStamp = now;
            // Both highlights are set at each change, so that the one of the mode just left goes
            // out.
            vidMan->trackScene->SetMeshHighlight(firstHighlight, sceneDebugMode == 1, 0);
            vidMan->trackScene->SetMeshHighlight(secondHighlight, sceneDebugMode == 2, 0);
        }
        if (isControl(ScanCode::g)) WriteVidmemReport(*renderDevice);
        if (isControl(ScanCode::h)) terrainDebugMode = (terrainDebugMode + 1) % debugModeCount;
    }
}

// Draws the tool bars of the editors over the picture.
#include "game/framelock.h"
#include "platform/tweakbar.h"
#include "render/renderdevice.h"
#include "world/vidman.h"

void VidMan::DrawTweakBars() {
    if (!tweakBarsReady) return;
    if (renderDevice->WasDeviceReset()) {
        platform::SetToolBarArea(screenWidth, screenHeight);
    } else if (!renderDevice->IsDeviceLost() && cursorRequests > 0) {
        {
            const FrameLock lock;  // their variables may be the simulation's
            platform::WorkToolBars();
        }
        renderDevice->SetRenderTarget(nullptr);
        if (platform::GraphicsDevice* device = renderDevice->GetD3DDevice()) platform::DrawToolBars(*device);
    }
}

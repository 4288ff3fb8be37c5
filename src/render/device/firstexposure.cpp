// The exposure of the first frame, which has none before it.
#include "render/renderdevice.h"

// The exposure follows from the frame before: these are the values that the first frame reads.
void RenderDevice::StartExposure() {
    if (hdTargets.size() < 9) return;
    constexpr float unknown[2] = {-1, -1}, bloom[4] = {1, 1, 0.25f, 0};
    for (const size_t histogram : {6, 7})
        FillTextureProcedural(*hdTargets[histogram], Texture::videoTexture, unknown, generateTwoFloats);
    FillTextureProcedural(*hdTargets[8], Texture::videoTexture, bloom, generateFourFloats);
}

// The passes in which a scene is drawn. `RenderDevice::RenderScene` draws them in this order, but the two
// fading ones after `firstAfterBlended` and the three that follow it. The scene's buckets have the same
// numbers. A material's sort bias moves its parts into one of the passes without a name.
#pragma once

struct RenderPass {
    enum Number : int {
        sky = 0,  // behind everything; without a depth test, like `blendedSky`
        blendedSky = 1,
        firstBeforeSolid = 2,  // up to 9: sort bias -8 to -1
        solid = 10,
        alphaTested = 11,
        alternate = 12,  // for meshes with `Mesh::alternatePasses`
        alternateBlended = 13,
        blendedSolid = 14,
        blended = 15,  // leaves the depth as it is
        fading = 16,   // drawn twice: its alpha first
        fadingBlended = 17,
        firstAfterBlended = 23,  // up to 26: sort bias 1 to 4
        firstAfterFading = 27,   // up to 30: sort bias 5 to 8
        screenReading = 31,
    };
    static constexpr int count = 32;
};

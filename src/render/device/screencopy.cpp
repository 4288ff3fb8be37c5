// The copy of the screen for what shows the picture behind it bent, as glass and hot air do.
#include "render/renderdevice.h"
#include "scene/scene.h"

void RenderDevice::DrawScreenReadingPass(Scene& scene, View& view, uint32_t modes, bool consume) {
    CopyScreenForShaders();
    // No fog for these parts: the picture behind them, which they show, has it already.
    constexpr int fogRegister = 9, fogBool = 2;
    constexpr float noFog[4] = {0, 0, 1, 0};
    constexpr bool off[2] = {false, false};
    float fogBefore[4];
    GetVertexShaderConstants(fogRegister, fogBefore, 1);
    const bool boolsBefore[2] = {GetVertexShaderBoolConstant(fogBool),
                                 GetVertexShaderBoolConstant(fogBool + 1)};
    SetVertexShaderBoolConstants(fogBool, off, 2);
    SetVertexShaderConstants(fogRegister, noFog, 1);
    DrawScenePass(scene, view, RenderPass::screenReading, modes, consume);
    SetVertexShaderBoolConstants(fogBool, boolsBefore, 2);
    SetVertexShaderConstants(fogRegister, fogBefore, 1);
}

void RenderDevice::CopyScreenForShaders() {
    Texture* source = GetActiveColorTarget();
    Texture* target = offscreenActive && hdBackBuffer ? hdBackBuffer
                      : screenTargets.empty()         ? nullptr
                                                      : screenTargets[0];
    if (target == source && !target->Has(Texture::videoSurface) && screenTargets.size() > 1)
        target = screenTargets[1];  // a target cannot be read while it is drawn into
    if (!target) return;
    screenCopy = target;
    const ScreenRect& part = screenCopyRect;
    CopySurfaceToTexture(*source, *target, {part.x, part.y, part.x + part.width, part.y + part.height});
}

RenderDevice::ScreenRect RenderDevice::GetScreenCopyRect() const { return screenCopyRect; }

// The life of the post-processing. The profile that it follows: hdrprofile_choice.cpp.
#include "world/postfx/postfx.h"

#include "render/polygon.h"
#include "render/renderdevice.h"
#include "world/postfx/hdrstate.h"
#include "world/render.h"
#include "world/sky/weathergfx.h"

// There may be no post-processing yet: the mirror asks before it is made.
const HdrState* GetHdrState() {
    // Until a PostFX exists the values come from a default `HDRElement`. One that exists without
    // HDR gives null instead.
    const PostFX* post = render->postFX.get();
    if (!renderDevice->hdQuad || (post && !post->hdr)) return nullptr;
    // A single static object is handed out: the pointer stays valid, but the next call overwrites
    // its values.
    static HdrState state;
    const HDRElement defaults, &values = post ? post->current : defaults;
    state = {renderDevice->hdTargets[5], values.blackPoint, values.whitePoint, values.postGamma};
    return &state;
}

void PostFX::Init(Scene* scene, bool usePostFX, bool useHDR, const std::vector<FoundFile>& profileFiles) {
    // The smoothing chain comes first, because `GetHdrOutput` reads `enabled` to choose where the
    // tone mapping writes.
    enabled = usePostFX && renderDevice->alternateQuad && BuildSmoothingChain();
    hdr = useHDR && renderDevice->hdQuad && BuildHdrChain(GetHdrOutput());
    if (weatherGfx && !hdr) weatherGfx->SetHdr(false);
    if (!hdr) return;
    // With HDR the tone mapping itself fills the target that the FXAA pass reads, so `LumConvert`
    // would overwrite it.
    if (enabled) renderDevice->alternateQuad->HideLayer("LumConvert");
    if (scene) HookSideViews(*scene);
    daylightSaving = weatherGfx && weatherGfx->GetTime().daylightSaving;
    LoadProfiles(profileFiles);
}

void PostFX::ResetHistory() {
    frameCounter = 0;
    stepHistory.clear();
}

void PostFX::Release() {
    // The bar's callbacks and those of the layers hold `this`, so both must go before the object
    // does.
    DeleteBar();
    for (Polygon* quad : {renderDevice->hdQuad, renderDevice->alternateQuad})
        if (quad) quad->RemoveAllLayers();
    enabled = hdr = false;
}

void PostFX::Update(double step) {
    frameStep = float(step);
    if (weatherGfx && weatherGfx->sky) FollowSky(*weatherGfx->sky);
    RefreshBar();
    frameCounter = (frameCounter + 1) % period;
}

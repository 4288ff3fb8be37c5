// The passes of both chains, and the constants that each of their shaders gets.
#include <algorithm>

#include "foundation/tracelog.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "render/shaders/shader.h"
#include "render/textures/texture.h"
#include "scene/scene.h"
#include "world/postfx/postfx.h"
#include "world/sky/weathergfx.h"

namespace {

constexpr uint32_t cleared = PolygonLayer::clearTarget, covered = PolygonLayer::coverTarget;
// `wrapped` is no flag of its own, only the absence of the clamping one.
constexpr uint32_t clamped = Polygon::clampedTexture, wrapped = 0;
// Binary 1111, one bit each for red, green, blue and alpha.
constexpr uint32_t allChannels = 15;

// The numbers must match the registers that the shaders declare. Registers are shared:
// `passRegister` means something else to the averaging than to the blur or the smoothing, so each
// pass sets what it reads.
enum FloatRegister {
    toneRegister = 0,
    bloomRegister = 1,
    texelRegister = 9,
    passRegister = 10,
    blurRegister = 11
};
// `curveRegisters` is the first of three in a row, 5 to 7, which is why the next one is 8.
enum BoolRegister { oneFrameRegister = 2, bloomOnRegister = 4, curveRegisters = 5, linearLightRegister = 8 };

void Set(FloatRegister number, float x, float y, float z, float w) {
    const float values[] = {x, y, z, w};
    SetPixelShaderConstants(number, values, 1);
}
void Set(BoolRegister number, bool value) { SetPixelShaderBoolConstants(number, &value, 1); }
// An integer constant drives a shader loop as count, start and step; the fourth number is unused.
void SetLoop(int number, int count) {
    const int values[] = {count, 0, 1, 0};
    SetPixelShaderConstantsI(number, values, 1);
}

struct Size {
    float width, height;
};
// Reads `currentLayer`, so it is meant for the callbacks of a pass. Without a texture it answers 1
// by 1, which keeps the divisions by the size valid.
Size GetSourceSize(Polygon& quad) {
    const Texture* source = quad.GetLayerTexture(0, quad.currentLayer);
    return source ? Size{float(source->width), float(source->height)} : Size{1, 1};
}

void SetViewport(Polygon& quad, const std::array<int, 4>& corners) {
    PolygonLayer& layer = *quad.GetLayer(quad.currentLayer);
    layer.viewport = corners;
    layer.flags |= PolygonLayer::viewportPending;
}

// Lays the quad over that part of a picture, so that texels and pixels coincide.
void PlaceQuad(Polygon& quad, float left, float top, float right, float bottom, const Size& picture) {
    // Direct3D 9 has pixel centres at whole numbers, hence the shift by half a pixel. In a picture
    // 1920 wide the corners lie at -0.5 and 1919.5, so pixel 0 samples at 0.5 / 1920, the middle
    // of the first texel.
    const float corners[4][2] = {{left, top}, {left, bottom}, {right, bottom}, {right, top}};
    for (int i = 0; const auto& [x, y] : corners)
        quad.SetScreenVertex(i++, x - 0.5f, y - 0.5f, 0, x / picture.width, y / picture.height, 0xFFFFFFFF);
}

bool IsBloomOn() { return weatherGfx && weatherGfx->IsBloomOn(); }

// Goes by the names of the layers: `ToneMap` always stays on, names ending in "Blur" follow
// `blurring`, and all others follow `measuring`. A renamed or added layer falls under these rules
// too.
void ShowHdrLayers(bool measuring, bool blurring) {
    Polygon* quad = renderDevice->hdQuad;
    for (int i = 0; quad && i < quad->GetLayerCount(); ++i) {
        PolygonLayer& layer = *quad->GetLayer(i);
        layer.enabled = layer.name == "ToneMap" || (layer.name.ends_with("Blur") ? blurring : measuring);
    }
}

}  // namespace

// --- building -------------------------------------------------------------------------------------

bool PostFX::BuildChain(Polygon& quad, std::span<const Pass> passes) {
    quad.RemoveAllLayers();
    for (const Pass& pass : passes) {
        Shader* shader = renderDevice->FindShader(pass.shader, true);
        // A chain is built whole or not at all, since later passes read what earlier ones wrote.
        // The layers set so far are removed again.
        if (!shader) {
            TRACE(1, "Shader %s is missing: its post-processing is switched off", pass.shader);
            quad.RemoveAllLayers();
            return false;
        }
        quad.SetLayer(pass.layer, shader, pass.source, pass.target, pass.layerFlags);
        quad.SetLayerTextureFlagByName(pass.sampling, 0, pass.layer);
        // The callback copies the method pointer, as the table of passes is local to the caller,
        // but it keeps `this`. The layers must therefore be removed before the PostFX is
        // destroyed, which `Release` does.
        quad.SetLayerCallback([this, prepare = pass.prepare](Polygon& drawn) { (this->*prepare)(drawn); },
                              pass.layer);
    }
    return true;
}

bool PostFX::BuildHdrChain(Texture* output) {
    const std::vector<Texture*>& targets = renderDevice->hdTargets;
    Texture *scene = renderDevice->hdBackBuffer, *bright = targets[1], *adapted = targets[5];
    Texture *history = targets[6], *blurred = targets[8];
    // The pass into `history` uses `covered` alone: clearing that target would wipe the columns of
    // the earlier frames.
    constexpr uint32_t anew = cleared | covered;
    // The order is the path of the data. The scene becomes luminance, shrinks step by step to one
    // column of the history, and the average of the columns gives the adapted value. The blur
    // comes after the shrinking because it writes back into `bright`, which the measurement must
    // read unblurred.
    const Pass passes[] = {
        {"RGBtoLogLum", "L2Luminance", scene, targets[0], cleared, clamped, &PostFX::PrepareLuminance},
        {"DownSample0", "L2BrightPassDownSample", targets[0], bright, anew, clamped,
         &PostFX::PrepareBrightPass},
        {"DownSample1", "L2DownSample4x4", bright, targets[2], anew, wrapped, &PostFX::PrepareDownSample},
        {"DownSample2", "L2DownSample4x4", targets[2], targets[3], anew, wrapped, &PostFX::PrepareDownSample},
        {"DownSample3", "L2DownSample4x4", targets[3], targets[4], anew, wrapped, &PostFX::PrepareDownSample},
        {"DownSample4", "L2DownSample4x4", targets[4], history, covered, wrapped,
         &PostFX::PrepareHistoryWrite},
        {"AvgLum", "L2LumHistogram", history, adapted, anew, clamped, &PostFX::PrepareAverage},
        {"HorzBlur", "L2HorzBlur", bright, blurred, anew, clamped, &PostFX::PrepareBlur},
        {"VertBlur", "L2VertBlur", blurred, bright, anew, clamped, &PostFX::PrepareBlur},
        {"ToneMap", "L2LuminanceAdjust", scene, output, anew, clamped, &PostFX::PrepareToneMap}};
    renderDevice->SetShaderDefine("DO_BLOOM", "1", true);
    Polygon& quad = *renderDevice->hdQuad;
    if (!BuildChain(quad, passes)) return false;
    // Texture 0 is the scene, the pass's own source; the adapted luminance and the glow join it as
    // 1 and 2.
    quad.SetLayerFrameTextureByName(adapted, 1, "ToneMap");
    quad.SetLayerFrameTextureByName(bright, 2, "ToneMap");
    ShowHdrLayers(true, false);
    // Each frame has one texel column of the history, so the width of the texture limits how many
    // frames can be remembered.
    frameCounter = 0, period = history->width;
    // One more than the period, because `PrepareAverage` appends the new step before it drops old
    // ones.
    stepHistory.reserve(size_t(period) + 1);
    return true;
}

bool PostFX::BuildSmoothingChain() {
    Texture *first = renderDevice->screenTargets[0], *second = renderDevice->screenTargets[1];
    const Pass passes[] = {
        {"LumConvert", "L2AlphaToLum", first, second, cleared, clamped, &PostFX::PrepareBrightness},
        {"FXAA", "L2FXAA", second, renderDevice->GetActiveColorTarget(), 0, clamped,
         &PostFX::PrepareSmoothing}};
    return BuildChain(*renderDevice->alternateQuad, passes);
}

// Measures the brightness on the main screen only. The side screens get the same exposure.
void PostFX::HookSideViews(Scene& scene) {
    View *left = scene.FindView("LEFTVIEW"), *right = scene.FindView("RIGHTVIEW");
    // The layers are switched from view to view only if both side views exist.
    if (!left || !right) return;
    if (View* middle = scene.FindView("MAINVIEW"))
        middle->AddPreDrawCallback([](View&, void*) { ShowHdrLayers(true, IsBloomOn()); }, nullptr);
    for (View* side : {left, right})
        side->AddPreDrawCallback([](View&, void*) { ShowHdrLayers(false, false); }, nullptr);
}

// --- switching ------------------------------------------------------------------------------------

void PostFX::UseChains(bool useHDR, bool usePostFX) {
    // Must be set first: `GetHdrOutput` below reads `enabled`.
    hdr = useHDR, enabled = usePostFX;
    if (weatherGfx) weatherGfx->SetHdr(hdr);
    skyChanged = true;
    // The layer is missing if the chain wasn't built. Otherwise its target must follow the
    // smoothing, which may just have been switched.
    if (Polygon* quad = renderDevice->hdQuad; quad && quad->FindLayer("ToneMap"))
        quad->SetLayerTarget(GetHdrOutput(), "ToneMap");
    if (Polygon* quad = renderDevice->alternateQuad) {
        // `LumConvert` is needed only for smoothing without HDR. With both on, the tone mapping
        // writes the input of the FXAA pass itself.
        enabled && !hdr ? quad->ShowLayer("LumConvert") : quad->HideLayer("LumConvert");
        enabled ? quad->ShowLayer("FXAA") : quad->HideLayer("FXAA");
    }
}

Texture* PostFX::GetHdrOutput() const {
    return enabled ? renderDevice->screenTargets[1] : renderDevice->GetActiveColorTarget();
}

void PostFX::UseBloom(bool on) {
    if (weatherGfx) weatherGfx->SetSecondSwitch(on);
    ShowHdrLayers(true, on);
}

// --- before each pass -----------------------------------------------------------------------------

void PostFX::FitToView(Polygon& quad) const {
    const Size picture = GetSourceSize(quad);
    // Without a view the quad covers the whole picture, and the layer's viewport is left alone.
    if (!quad.currentView) return PlaceQuad(quad, 0, 0, picture.width, picture.height, picture);
    const ViewRect view = quad.currentView->GetViewport();
    // Right and bottom are edges, one past the last pixel. A view at left 1920 with width 1920 in
    // a picture 5760 wide ends at 3840 and samples from 1/3 to 2/3.
    const int right = view.left + view.width, bottom = view.top + view.height;
    PlaceQuad(quad, float(view.left), float(view.top), float(right), float(bottom), picture);
    quad.SetLayerViewportByIndex(view.left, view.top, right, bottom, quad.currentLayer);
}

void PostFX::PrepareLuminance(Polygon& quad) {
    Set(linearLightRegister, (renderDevice->flags & srgbDrawing) != 0);
    FitToView(quad);
}

void PostFX::PrepareBrightPass(Polygon& quad) {
    constexpr int targetSide = 256;
    const auto [width, height] = GetSourceSize(quad);
    Set(bloomRegister, 0, current.bloomWhitePoint * current.bloomWhitePoint, current.bloomThreshold,
        current.bloomOffset);
    Set(texelRegister, 1 / width, 1 / height, 4, 1.f / 16);
    Set(oneFrameRegister, false);
    // One loop step for each begun 256 texels: a source of 1920 by 1080 gives 1 + 7 = 8 and 1 + 4
    // = 5.
    SetLoop(0, 1 + int(width) / targetSide);
    SetLoop(1, 1 + int(height) / targetSide);
}

void PostFX::PrepareDownSample(Polygon& quad) {
    const Size size = GetSourceSize(quad);
    PlaceQuad(quad, 0, 0, size.width, size.height, size);  // the whole texture, not a view's part
    Set(texelRegister, 1 / size.width, 1 / size.height, 4, 1.f / 16);
    Set(oneFrameRegister, false);
}

// Uses the same shader as `PrepareDownSample`, but with the step of the frame in the third number
// and the one-frame switch on. Shader constants persist between passes, so both methods must set
// the switch.
void PostFX::PrepareHistoryWrite(Polygon& quad) {
    const auto [width, height] = GetSourceSize(quad);
    // A viewport of a single pixel keeps the other columns intact: frame 5 writes from 5 to 6.
    SetViewport(quad, {frameCounter, 0, frameCounter + 1, 1});
    Set(texelRegister, 1 / width, 1 / height, frameStep, 0);
    Set(oneFrameRegister, true);
}

void PostFX::PrepareAverage(Polygon& quad) {
    stepHistory.push_back(frameStep);
    // Counts how many frames the eye remembers, at least one and at most a full period. With steps
    // of 0.1 s and an adaptation time of 0.25 s the sum passes 0.1 and 0.2 and stops at 0.3, so 3
    // frames count.
    int count = 0;
    for (float time = 0;
         count < std::ssize(stepHistory) && count < period && (count == 0 || time <= current.adaptationTime);)
        time += stepHistory[size_t(count++)];
    // Keeps just the newest `count` steps, so the list can't grow beyond the period.
    stepHistory.erase(stepHistory.begin(), stepHistory.end() - count);

    // The shader gets the column of this frame and the width of a column, and the loop count below
    // tells how many to visit.
    Set(passRegister, float(frameCounter), 1 / GetSourceSize(quad).width, current.adaptationTime,
        current.middleGrey);
    Set(toneRegister, 0, 0, current.blackPoint, 0);
    SetLoop(0, count);
    renderDevice->SetColorWriteMask(allChannels);
}

void PostFX::PrepareBlur(Polygon& quad) {
    const auto [width, height] = GetSourceSize(quad);
    Set(passRegister, 1 / width, 1 / height, 0, 0);
    Set(blurRegister, 0, 0, 0, 8);
}

void PostFX::PrepareToneMap(Polygon& quad) {
    // The divisions are done here once, not for each pixel: a white point of 2 is sent as 0.25, a
    // gamma of 2 as 0.5.
    Set(toneRegister, current.blackPoint, 1 / (current.whitePoint * current.whitePoint), current.blackPoint,
        1 / current.postGamma);
    // The bright parts were gathered from the main screen alone, so a side screen gets no glow.
    const bool isSideScreen = quad.currentView && quad.currentView->parent;
    Set(bloomOnRegister, IsBloomOn() && !isSideScreen);
    // One row for each value of `toneMapper`, which must lie within 0 to 3 as it is used directly
    // as the index. Value 2 sets registers 5 and 7 and clears 6.
    constexpr bool curves[4][3] = {
        {true, true, false}, {false, true, false}, {true, false, true}, {false, false, true}};
    SetPixelShaderBoolConstants(curveRegisters, curves[toneMapper], 3);
    FitToView(quad);
}

void PostFX::PrepareBrightness(Polygon& quad) {
    renderDevice->SetColorWriteMask(allChannels);
    FitToView(quad);
}

void PostFX::PrepareSmoothing(Polygon& quad) {
    const auto [width, height] = GetSourceSize(quad);
    Set(passRegister, 1 / width, 1 / height, 0, 0);
    renderDevice->SetColorWriteMask(allChannels);
    FitToView(quad);
}

// The screen's own targets, and the device's core resources: line buffers, shaders and initial states.
#include <numbers>

#include "foundation/text.h"
#include "platform/window.h"
#include "render/font.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "render/textures/textureresources.h"
#include "scene/view.h"

using platform::RenderState;

namespace {

// The shared base for the targets made here. It includes noZBuffer, so a target that needs depth
// has to drop that bit, either after creation, as alternateTarget and hdBackBuffer do, or before
// it, as withDepth does for zTarget.
constexpr uint32_t targetFlags = Texture::neverEvicted | Texture::ownFormat | Texture::videoTexture |
                                 Texture::renderTarget | Texture::noZBuffer;

// The texture of that name, made when there is none yet.
Texture* FindOrCreate(const std::string& name, int width, int height, int format, uint32_t flags,
                      uint32_t msaa = 0) {
    // The name alone decides. Size, format, flags and msaa count only when the texture is created,
    // so a texture found under that name comes back just as it is.
    if (Texture* known = FindTexture(name)) return known;
    return CreateTexture(name, width, height, format, flags, int(msaa));
}

}  // namespace

// Takes the size and format of the back buffer from the drawing device, describes the back buffer
// and its depth as textures, then makes the two screen targets and the null texture. It returns 0
// with nothing done when there is no graphics object, and -1 when the driver or drawing device is
// missing or a step fails. CreateScreenTargets relies on the sizes and on screenTargets[0] set
// here.
int RenderDevice::SetupHWDevice(bool placeWindow) {
    if (!graphics) return 0;
    if (!currentDriver || !drawing) {
        SetEngineError(-1, "Invalid video driver specified to SetupHWDevice");
        return -1;
    }
    const platform::PresentParameters& parameters = drawing->GetPresentParameters();
    backBufferWidth = parameters.width, backBufferHeight = parameters.height;
    if (placeWindow && deviceWindow)
        deviceWindow->Place({.width = parameters.width,
                             .height = parameters.height,
                             .windowed = parameters.windowed,
                             .monitor = currentDriver->adapter});

    // The back buffer and its depth as textures.
    Texture& screen = *backBuffer;
    screen.name = "Back Buffer";
    // The flags are assigned whole, so none from an earlier setup survive. With deviceOwned and
    // videoSurface set, GetBestSurface asks the device for the back buffer's image, and
    // renderTarget makes FillRect below clear it through the device.
    screen.flags = Texture::deviceOwned | Texture::videoSurface | Texture::renderTarget;
    screen.width = parameters.width, screen.height = parameters.height;
    const FormatCode code = FromD3DFormat(parameters.format);
    backBufferFormat = screen.pixelFormat = code.pixelFormat;
    screen.bitDepth = code.bits;
    SetImage(screen, Texture::videoSurface, drawing->GetBackBuffer().image);
    // The size and format of screen must be filled in by now, because the depth buffer is made for
    // it. The result hangs on screen.zBuffer, and the device's own zBuffer is then set to describe
    // that same image.
    if (CreateZBuffer(currentDriver, screen, parameters.samples, false) != 0) return -1;
    zBuffer->name = "Z Buffer";
    zBuffer->flags = Texture::videoSurface;
    zBuffer->width = screen.width, zBuffer->height = screen.height;
    zBuffer->pixelFormat = screen.zBuffer->pixelFormat;
    SetImage(*zBuffer, Texture::videoSurface, GetImage(*screen.zBuffer, Texture::videoSurface));
    currentTarget = nullptr;
    SetRenderTarget(nullptr);
    // Clear, present, clear again: the first pass shows an empty picture, and the second clears
    // the buffer that is drawn to after the present. The second clear is not presented.
    for (int i = 0; i < 2; ++i) {
        FillRect(screen, 0, 0, screen.width, screen.height, 0);
        if (i == 0) drawing->Present();
    }

    const uint32_t msaa = GetMultisampleFlag(-1);
    // The list grows to two entries but is never cut, so the sun targets that CreateScreenTargets
    // keeps in slots 2 and 3 stay in place when setup runs again.
    screenTargets.resize(std::max<size_t>(screenTargets.size(), 2));
    for (size_t i = 0; i < 2; ++i) {
        // The two-digit format gives the names RenderTarget00 and RenderTarget01. On a repeated
        // setup these names find the existing textures.
        Texture* target = FindOrCreate(FormatText("RenderTarget%.2d", int(i)), screen.width, screen.height,
                                       screen.pixelFormat, targetFlags, msaa);
        if (!target) return -1;
        // Set on every setup, also for a texture that was found and not made, so that it follows
        // the current srgbDrawing flag.
        target->srgb = (flags & srgbDrawing) != 0;
        screenTargets[i] = target;
    }
    alternateTarget = screenTargets[1];
    // The target was created with noZBuffer, and the bit is dropped only now, so the change
    // affects later uses of the flag and not the creation.
    alternateTarget->flags &= ~uint32_t(Texture::noZBuffer);

    frameBufferNull = FindOrCreate("FrameBufferNULL", 1, 1, rgb8888, Texture::systemTexture);
    if (!frameBufferNull) return -1;
    // Read last, so that the figure is taken while the targets made above already exist.
    currentDriver->textureMemory = drawing->GetAvailableTextureMemory();
    return 0;
}

// A quad over a whole target, half a pixel to the left and up so that texels meet pixels.
Polygon* RenderDevice::CreateScreenQuad(std::string_view layer, Texture* texture, int width, int height) {
    Polygon* quad = CreatePolygon(Polygon::screen, texture, 0, 0, layer);
    if (!quad) return nullptr;
    // For a target 1024 wide the quad runs from -0.5 to 1023.5, which keeps the full width of 1024
    // and moves only its place.
    const float right = float(width) - 0.5f, bottom = float(height) - 0.5f;
    // The corners go top left, bottom left, bottom right, top right, and the texture coordinates
    // run from 0,0 at the top left to 1,1 at the bottom right. White leaves the texture's colour
    // unchanged where the two are multiplied.
    quad->SetScreenVertex(0, -0.5f, -0.5f, 0, 0, 0, 0xFFFFFFFF);
    quad->SetScreenVertex(1, -0.5f, bottom, 0, 0, 1, 0xFFFFFFFF);
    quad->SetScreenVertex(2, right, bottom, 0, 1, 1, 0xFFFFFFFF);
    quad->SetScreenVertex(3, right, -0.5f, 0, 1, 0, 0xFFFFFFFF);
    if (PolygonLayer* made = quad->GetLayer(0)) made->flags |= PolygonLayer::coverTarget;
    return quad;
}

// Makes the HD back buffer, its quad and the nine entries of hdTargets: 0 to 5 for the
// downsampling steps, 6 and 7 for the histograms, 8 for bloom. StartExposure addresses 6 to 8 by
// number, so the layout must stay the same in both. On failure an error is set and -1 returned,
// and what was already made is kept.
int RenderDevice::CreateHdTargets(int width, int height, uint32_t msaaMode) {
    const auto fail = [](const char* message) {
        SetEngineError(-1, "%s", message);
        return -1;
    };
    // Has to be asked before FindOrCreate, since afterwards the name is found in either case.
    const bool isNew = !FindTexture("HDBackBuffer");
    hdBackBuffer = FindOrCreate("HDBackBuffer", width, height, float16161616,
                                targetFlags | Texture::videoSurface, msaaMode);
    if (!hdBackBuffer) return fail("Error creating HD back buffer");
    if (isNew) {
        // Only a new buffer is cleared to opaque black and has its flags adjusted. One that was
        // found keeps its contents.
        FillRect(*hdBackBuffer, 0, 0, width, height, 0xFF000000);
        hdBackBuffer->flags &= ~uint32_t(Texture::noZBuffer);
        // Takes over the depthTexture bit of the active colour target, so that both agree on
        // whether depth is a texture.
        hdBackBuffer->flags |= GetActiveColorTarget()->flags & Texture::depthTexture;
    }
    if (!hdQuad) {
        hdQuad = CreateScreenQuad("HDRShader", hdBackBuffer, width, height);
        if (!hdQuad) return fail("Error creating screen quad for HD back buffer");
        // A target that the layer already has is left alone.
        if (PolygonLayer* layer = hdQuad->GetLayer(0); layer && !layer->target)
            layer->target = GetActiveColorTarget();
    }

    hdTargets.resize(9);
    // Entry 0 is a placeholder, because step 0 takes the full width and height. From 256 on each
    // side is a quarter of the one before, so each step holds a sixteenth of the pixels, down to a
    // single one.
    constexpr int sides[] = {0, 256, 64, 16, 4, 1};
    for (int i = 0; i <= 5; ++i) {
        const int format = i == 1 ? float1616 : i == 5 ? float32 : float16;
        Texture* target = FindOrCreate(FormatText("HDRenderTarget%d", i), i ? sides[i] : width,
                                       i ? sides[i] : height, format, targetFlags);
        if (!target) return fail("Error creating HD downsamplers");
        hdTargets[size_t(i)] = target;
    }
    constexpr int histogramSize = 128;
    for (int i = 0; i < 2; ++i) {
        Texture* histogram =
            FindOrCreate(FormatText("LumHistogram%d", i), histogramSize, 1, float3232, targetFlags);
        if (!histogram) return fail("Error creating HD histogram target");
        hdTargets[size_t(6 + i)] = histogram;
    }
    constexpr int bloomSize = 256;
    Texture* bloom = FindOrCreate("HDRenderTarget8", bloomSize, bloomSize, float16, targetFlags);
    if (!bloom) return fail("Error creating HD bloom target");
    hdTargets[8] = bloom;
    // Runs on each successful call, also when the textures already existed, so the exposure starts
    // afresh.
    StartExposure();
    return 0;
}

// The exposure follows from the frame before: these are the values that the first frame reads.
void RenderDevice::StartExposure() {
    // Without HD targets there is nothing to start. The same check keeps indexes 6 to 8 in range.
    if (hdTargets.size() < 9) return;
    constexpr float unknown[2] = {-1, -1}, bloom[4] = {1, 1, 0.25f, 0};
    for (const size_t histogram : {6, 7})
        FillTextureProcedural(*hdTargets[histogram], Texture::videoTexture, unknown, generateTwoFloats);
    // The kind videoTexture makes the fill reach the video copy, by way of a temporary system
    // image.
    FillTextureProcedural(*hdTargets[8], Texture::videoTexture, bloom, generateFourFloats);
}

// Needs SetupHWDevice to have run, for the back buffer's size and for screenTargets[0], which the
// alternate quad shows. The HD, Z and quad parts depend on device flags, while the sun targets are
// made in every case.
int RenderDevice::CreateScreenTargets(int width, int height) {
    if (!drawing) return 0;
    // One zero is enough to replace both sides: 800 by 0 becomes the full back buffer size, not
    // 800 by its height.
    if (width == 0 || height == 0) width = backBufferWidth, height = backBufferHeight;
    const uint32_t msaa = GetMultisampleFlag(-1);
    // The multisample mode chooses which flag counts: multisampledHdrTargets when msaa is not
    // zero, hdrTargets when it is. hdrBackBuffer is needed in both cases.
    if ((flags & hdrBackBuffer) && (flags & (msaa ? multisampledHdrTargets : hdrTargets)) &&
        CreateHdTargets(width, height, msaa) != 0)
        return -1;

    constexpr uint32_t withDepth = targetFlags & ~uint32_t(Texture::noZBuffer);
    constexpr uint32_t whole = Texture::fullSize | Texture::uncompressed;
    if ((flags & zTargetWanted) && targetCount > 1) {
        zTarget = FindOrCreate("ZTarget", width, height, float1616, withDepth | whole, msaa);
        if (!zTarget) {
            SetEngineError(-1, "Error creating Z texture");
            return -1;
        }
        UseZTarget(true);
    }
    if ((flags & alternateScreenQuad) && !alternateQuad) {
        alternateQuad = CreateScreenQuad("PolyShader", screenTargets[0], width, height);
        if (!alternateQuad) {
            SetEngineError(-1, "Error creating screen quad for alternate render target");
            return -1;
        }
    }
    // Slots 0 and 1 keep the targets from SetupHWDevice, and 2 and 3 are filled below. Both are
    // tried before the one check that covers them.
    screenTargets.resize(4);
    constexpr int occlusionSize = 64;
    screenTargets[2] =
        FindOrCreate("SunOcclusionTarget", occlusionSize, occlusionSize, rgb8888, targetFlags | whole, msaa);
    screenTargets[3] = FindOrCreate("SunIntensityTarget", 1, 1, float32323232, targetFlags | whole, msaa);
    if (screenTargets[2] && screenTargets[3]) return 0;
    SetEngineError(-1, "Error creating sun occlusion target");
    return -1;
}

// --- core resources -------------------------------------------------------------------------------

void RenderDevice::ForgetStates() { renderStates.fill(0xFFFFFFFF); }

// Puts the device and the members that mirror it into one known state. Whoever changes a value
// here must change its mirror too, or later code works from a wrong idea of what the device holds.
void RenderDevice::SetInitialStates() {
    // Comes before the first state is set, so that the cache holds nothing from earlier drawing
    // when the calls below go through it.
    ForgetStates();
    ResetShaderConstantCaches();
    const auto set = [&](RenderState state, uint32_t value) { SetRenderState(state, value); };
    set(RenderState::fillMode, platform::fillSolid), set(RenderState::cullMode, cullMode);
    set(RenderState::dither, 1), set(RenderState::fog, 0), set(RenderState::clipping, 1);
    set(RenderState::depthTest, depthTestDefault), set(RenderState::depthCompare, platform::compareLess);
    set(RenderState::depthWrite, 1), set(RenderState::textureFactor, 0xFFFFFFFF);
    set(RenderState::scissorTest, 0), set(RenderState::stencil, 0);
    set(RenderState::alphaTest, 0), set(RenderState::alphaCompare, platform::compareGreaterEqual);
    set(RenderState::alphaReference, 63), set(RenderState::specular, 0), set(RenderState::lighting, 0);
    set(RenderState::alphaBlend, 0), set(RenderState::sourceBlend, platform::blendOne);
    set(RenderState::destinationBlend, platform::blendZero),
        set(RenderState::shadeMode, platform::shadeGouraud);
    set(RenderState::colorWrite, colorWriteMask);
    // These mirror the states just set: blending off with one and zero as factors, Gouraud
    // shading, and the same alpha reference of 63.
    blendMode = gouraudShading, blendWord = opaqueBlend, blendAlphaReference = 63;
    SetTransform(platform::TransformKind::world, Matrix44());
    SetTransform(platform::TransformKind::view, Matrix44());
    for (int i = 0; i < int(stages.size()); ++i) {
        // Every stage is reset, but only the first PixelShader::maxStages of them are active.
        stages[size_t(i)].active = i < PixelShader::maxStages;
        stages[size_t(i)].Reset(i);
        SamplerCache& sampler = samplers[size_t(i)];
        sampler.Setup(i, false);
        sampler.SetFilter(SamplerCache::bilinear);
        sampler.SetFilter(flags & linearMips ? SamplerCache::trilinear : SamplerCache::bilinear);
    }
    drawing->SetStream(0, nullptr, 0, 0);
    drawing->SetIndices(nullptr);
    drawing->SetVertexShader(nullptr), drawing->SetPixelShader(nullptr);
    // The device has just been given null streams, indices and shaders, so the records of what is
    // bound are emptied to match.
    currentPass = {};
    currentVertexCode = nullptr, currentPixelCode = nullptr;
    currentVertices = nullptr, currentVertexObject = currentIndexObject = nullptr;
}

// Does its work once: the coreResources flag is set at the very end and turns later calls into a
// plain 0, until ReleaseCoreResources clears it.
int RenderDevice::CreateCoreResources() {
    if (!drawing || (flags & coreResources)) return 0;
    SetInitialStates();

    constexpr int worldLines = 4096, screenLines = 1024;  // vertices
    // Twelve pairs of corners: the loop 0 to 3, the loop 4 to 7, then four edges that join each
    // corner n to n + 4. Boxes drawn with these indices must number their corners in the same way.
    constexpr uint16_t edges[24] = {0, 1, 1, 2, 2, 3, 3, 0, 4, 5, 5, 6, 6, 7, 7, 4, 0, 4, 1, 5, 2, 6, 3, 7};
    if (CreateVertexBuffer(lineBuffer, worldLines, worldVertices, dynamicBuffer | writeOnlyBuffer) != 0 ||
        CreateVertexBuffer(screenLineBuffer, screenLines, screenVertices, dynamicBuffer | writeOnlyBuffer) !=
            0 ||
        CreateIndexBuffer(boxEdges, int(std::size(edges)), writeOnlyBuffer) != 0)
        return -1;
    LockIndexBuffer(*boxEdges, 0, int(std::size(edges)));
    WriteIndices(edges, *boxEdges, int(std::size(edges)), 0);
    UnlockIndexBuffer(*boxEdges);

    View& view = GetDefaultView();
    view.SetPosition({0, 0, 150});
    view.SetOrientation({});
    view.SetRenderTarget(nullptr);
    view.SetViewport(0, 0, 1, 1, View::fractionOfBackBuffer);
    view.SetClipPlanes(0.1f, 1);
    constexpr float rightAngle = std::numbers::pi_v<float> / 2;
    view.SetFOV(rightAngle, rightAngle, View::fixedFov);
    // Comes after all the setters, so that the view is activated with its final position, clip
    // planes, field of view and viewport.
    view.Activate(View::activateView | View::activateProjection | View::activateViewport |
                  View::activateTarget | View::activateConstants);

    // Adds a reference for each pointer that is kept, to be given back by ReleaseShader. A shader
    // that is not found stays null and takes none.
    const auto take = [&](std::string_view name) {
        Shader* shader = FindShader(name, true);
        if (shader) ++shader->references;
        return shader;
    };
    // Both pointers come from the same name and each takes its own reference, because each is
    // released on its own.
    wireframeShader = take("L2DEFAULT"), screenLineShader = take("L2DEFAULT");
    depthAlphaShader = take("L2WRITEDEPTHALPHA"), plainShader = take("L2DIFFUSENOSHADOWT0");
    for (const char* name : {"L2WriteEncodedPosNorm", "L2WriteFPDepthFaceStamp"})
        (void)FindShader(name, true);
    // A missing shader is pushed as null, so the later ones keep their index. The name that
    // appears twice fills two entries, with one reference for each.
    for (const char* name : {"L2DepthDistanceSolid", "L2DepthDistance", "L2WriteFPDepth", "L2WriteFPDepth"})
        depthShaders.push_back(take(name));
    flags |= coreResources;
    return 0;
}

void RenderDevice::ReleaseCoreResources() {
    // The flag guards against a second release and against a release before creation has finished.
    if (!drawing || !(flags & coreResources)) return;
    for (VertexBuffer** buffer : {&lineBuffer, &screenLineBuffer}) {
        ReleaseVertexBuffer(*buffer);
        *buffer = nullptr;
    }
    ReleaseIndexBuffer(boxEdges);
    boxEdges = nullptr;
    for (Shader** shader : {&wireframeShader, &screenLineShader, &depthAlphaShader, &plainShader}) {
        if (*shader) ReleaseShader(*shader);
        *shader = nullptr;
    }
    for (Shader* shader : depthShaders)
        if (shader) ReleaseShader(shader);
    depthShaders.clear();
    ResetFog();
    // The font is not made in CreateCoreResources, so it may well be null here.
    if (monitorFont) ReleaseFont(monitorFont);
    monitorFont = nullptr;
    flags &= ~uint32_t(coreResources);
}

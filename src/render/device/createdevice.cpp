// From an adapter to a device that can draw: capabilities, shader levels and core resources; and its release.
#include <numbers>

#include "platform/window.h"
#include "render/device/bufferpools.h"
#include "render/device/devicequery.h"
#include "render/device/samples.h"
#include "render/font.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "render/shaders/shadersystem.h"
#include "render/textures/textureresources.h"
#include "scene/scene.h"

using platform::FormatUse;
using platform::SurfaceFormat;

int RenderDevice::CreateDirect3D() {
    ResetFog();
    if (!graphics) return InitShaderSystem({}, nullptr, withoutScan);
    ReleaseDevice();
    formats = {};
    if (graphics->Open()) return 0;
    SetEngineError(-1, "The graphics cannot be started. Is there a display, with OpenGL 4.5?");
    return -1;
}

int RenderDevice::ReleaseDirect3D() {
    ReleaseDevice();
    driverInfos.clear();
    currentDriverInfo = -1;
    if (graphics) graphics = std::make_unique<platform::GraphicsDevice>();
    return 0;
}

// --- shader levels --------------------------------------------------------------------------------

int RenderDevice::SetShaderVersions(int vertexVersion, int pixelVersion) {
    if (!graphics) return 0;
    ShaderCaps caps;
    caps.vertexLevel = vertexVersion >= 0x300   ? 16
                       : vertexVersion >= 0x200 ? 8
                       : vertexVersion >= 0x101 ? 2
                                                : 1;
    caps.pixelLevel = pixelVersion >= 0x300   ? 2048
                      : pixelVersion >= 0x200 ? 1024
                      : pixelVersion >= 0x101 ? 512
                                              : 256;
    const auto limit = [&](int vertex, int pixel) {
        caps.vertexLevel = std::min(caps.vertexLevel, vertex),
        caps.pixelLevel = std::min(caps.pixelLevel, pixel);
    };
    if (flags & shaderModel2Limit)
        limit(8, 1024);
    else if (flags & shaderModel3Limit)
        limit(16, 2048);
    if (caps.vertexLevel == 8 && caps.pixelLevel == 256) caps.vertexLevel = 1;
    // A profile needs the same model for vertex and pixel shaders.
    for (const auto& [vertex, pixel] : {std::pair(1, 256), {2, 512}, {8, 1024}, {16, 2048}})
        if (caps.vertexLevel == vertex && caps.pixelLevel == pixel) {
            caps.profile = vertex + pixel;
            shaderCaps = caps;
            return 0;
        }
    SetEngineError(-1, "Programmable shader support at some whack level I can't handle.");
    return -1;
}

ShaderCaps RenderDevice::GetShaderCaps() const { return graphics ? shaderCaps : ShaderCaps(); }

void RenderDevice::SetShaderModelLimit(uint32_t limits) {
    if (graphics) flags = (flags & ~uint32_t(shaderModelLimits)) | (limits & shaderModelLimits);
}

uint32_t RenderDevice::GetMultisampleFlag(int samples) const {
    if (!drawing) return 0;
    if (samples == -1) samples = drawing->GetPresentParameters().samples;
    return samples > 1 && samples <= mostSamples ? 1u << (samples - 2) : 0;
}

// --- creating the device --------------------------------------------------------------------------

platform::PresentParameters RenderDevice::BuildPresentParameters(const DeviceRequest& request) {
    const auto choose = [&](FormatUse use, std::initializer_list<SurfaceFormat> candidates) {
        for (const SurfaceFormat format : candidates)
            if (graphics->SupportsFormat(format, use)) return format;
        return SurfaceFormat::none;
    };
    using enum SurfaceFormat;
    formats.target16 = choose(FormatUse::targetTexture, {a4r4g4b4, r5g6b5, a1r5g5b5, a8r8g8b8});
    formats.target32 = choose(FormatUse::targetTexture, {a8r8g8b8, x8r8g8b8, r5g6b5});
    formats.targetR16F = choose(FormatUse::targetTexture, {r16f});
    formats.targetR32F = choose(FormatUse::targetTexture, {r32f});
    formats.texture565 = choose(FormatUse::texture, {r5g6b5});
    formats.textureAlpha16 = choose(FormatUse::texture, {a4r4g4b4, a1r5g5b5});
    formats.texture8888 = choose(FormatUse::texture, {a8r8g8b8});
    formats.textureX888 = choose(FormatUse::texture, {x8r8g8b8});

    if (request.creationFlags & VideoModeRequest::alphaToCoverage) flags |= alphaToCoverage;
    flags = (flags & ~uint32_t(alphaToCoverageKind)) | 0x400000;

    platform::PresentParameters parameters;
    parameters.window = request.window ? request.window->GetLibraryWindow() : nullptr;
    parameters.adapter = request.driver->adapter;
    const SurfaceFormat wanted = ToD3DFormat(request.pixelFormat).value_or(a8r8g8b8);
    const int bits = FromD3DFormat(wanted).bits;
    parameters.format = bits != 24 && bits != 32                             ? wanted
                        : request.driver->flags & VideoDriver::rgb8888Screen ? a8r8g8b8
                                                                             : x8r8g8b8;
    for (int bit = 0; SamplesOfRequestBit(bit) <= mostSamples; ++bit)
        if (request.multisampling & request.driver->multisampling & (1u << bit)) {
            parameters.samples = SamplesOfRequestBit(bit);
            break;
        }
    parameters.windowed = !(request.creationFlags & VideoModeRequest::fullScreen);
    parameters.width = request.width, parameters.height = request.height;
    if (!parameters.windowed) parameters.refresh = request.refresh;
    parameters.waitForBlank = (request.creationFlags & VideoModeRequest::waitForBlank) &&
                              (request.driver->flags & VideoDriver::waitsForBlank);
    return parameters;
}

void RenderDevice::ReadCapabilities(const VideoDriver& driver) {
    const platform::Capabilities can = graphics->GetCapabilities(driver.adapter);
    const auto set = [&](uint32_t flag, bool on) { flags = on ? flags | flag : flags & ~flag; };
    set(linearMips, can.linearMip);
    set(anisotropicMinification, can.anisotropicMinification);
    set(anisotropicMagnification, can.anisotropicMagnification);
    maxAnisotropy = can.maxAnisotropy;
    depthTestDefault = 1;
    set(mipMapping, can.mipMaps);
    pools->staticIndexSize = std::min(pools->staticIndexSize, can.maxVertexIndex);
    pools->dynamicIndexSize = std::min(pools->dynamicIndexSize, can.maxVertexIndex);
    set(blockCompression, graphics->SupportsFormat(SurfaceFormat::dxt1, FormatUse::texture) &&
                              graphics->SupportsFormat(SurfaceFormat::dxt5, FormatUse::texture));

    const auto depthTexture = [&](std::initializer_list<SurfaceFormat> candidates) {
        for (const SurfaceFormat format : candidates)
            if (graphics->SupportsFormat(format, FormatUse::depthTexture)) return format;
        return SurfaceFormat::none;
    };
    formats.depthTexture24 = depthTexture({SurfaceFormat::d24x8, SurfaceFormat::d24s8, SurfaceFormat::df24});
    formats.depthTexture16 = depthTexture({SurfaceFormat::d16, SurfaceFormat::df16});
    set(depthTextures, driver.flags & VideoDriver::depthTextures);
    set(shadowCompareTextures, driver.flags & VideoDriver::shadowCompare);
    set(depth24Textures, driver.flags & VideoDriver::depth24Fetch);
    set(nullTargets, driver.flags & VideoDriver::nullTargets);

    const bool hdr = graphics->SupportsFormat(SurfaceFormat::a16b16g16r16f, FormatUse::targetTexture);
    const int samples = drawing->GetPresentParameters().samples;
    set(hdrTargets, hdr && samples <= 1);
    set(multisampledHdrTargets,
        hdr && samples > 1 && graphics->SupportsSamples(SurfaceFormat::a16b16g16r16f, samples));
    if (!hdr) flags |= hdrBackBuffer;
    streamCount = 1;
    targetCount = can.maxTargets;
}

// Tells the shaders what the driver can do.
void RenderDevice::SetDriverDefines(const VideoDriver& driver) {
    shaders->defines.defines.clear();
    shaderFlags = 0;
    const auto define = [&](const char* name, const char* value) { SetShaderDefine(name, value, true); };
    constexpr int model3 = 2064;
    const bool compares = driver.flags & VideoDriver::shadowCompare;
    if (driver.flags & VideoDriver::depthTextures) {
        shaderFlags |= shaderCaps.profile == model3 ? profile3 : compares ? pixelProfile2a : pixelProfile2b;
        if (compares)
            define("HARD_PCF", "1");
        else if (driver.flags & VideoDriver::depth24Fetch)
            define("FETCH4", "1");
        define("BILINEARSAMPLES", "1");
    }
    define("NUMSHADOWMAPS", driver.flags & VideoDriver::depthTextures ? "1" : "0");
    if (shaderFlags & profile3)
        define("SHADERPROFILE", "30");
    else if (shaderFlags & pixelProfile2a)
        define("SHADERPROFILE", "21");
    else if (shaderFlags & pixelProfile2b)
        define("SHADERPROFILE", "22");
    for (const char* name : {"SKIP_REF_MAP", "SKIP_WIND", "HDR"}) define(name, "1");
}

int RenderDevice::CreateDevice(const DeviceRequest& request) {
    if (!graphics) return 0;
    if (!request.driver) {
        SetEngineError(-1, "Invalid video driver specified to SetupHWDevice");
        return -1;
    }
    ReleaseDevice();
    const platform::PresentParameters parameters = BuildPresentParameters(request);
    const platform::Capabilities can = graphics->GetCapabilities(request.driver->adapter);
    if (SetShaderVersions(can.vertexShaderVersion, can.pixelShaderVersion) != 0) return -1;
    if (!graphics->Create(parameters)) {
        SetEngineError(-1, "Error creating Direct3D device");
        return -1;
    }
    drawing = graphics.get();
    videoDrivers.SetCurrent(request.driver);
    currentDriver = request.driver;
    currentDriverInfo = request.driver->adapter;
    deviceWindow = request.window;
    ReadCapabilities(*request.driver);
    const auto transfer = [&](uint32_t creationFlag, uint32_t flag) {
        flags = request.creationFlags & creationFlag ? flags | flag : flags & ~flag;
    };
    transfer(VideoModeRequest::hdrTargets, hdrBackBuffer);
    transfer(VideoModeRequest::alternateTarget, alternateScreenQuad);
    transfer(VideoModeRequest::zTarget, zTargetWanted);
    transfer(VideoModeRequest::screenAfterShadowMaps, ::screenAfterShadowMaps);
    transfer(VideoModeRequest::srgb, srgbDrawing);

    if (SetupHWDevice(false) != 0) return -1;
    if (!(request.creationFlags & VideoModeRequest::withoutShaders)) {
        SetDriverDefines(*request.driver);
        // All others are compiled when something first asks for them: for the shadows that the scene then
        // has.
        if (InitShaderSystem({}, nullptr, withoutScan) != 0) {
            ReleaseDevice();
            return -1;
        }
    }
    if (CreateScreenTargets(0, 0) != 0) return -1;
    if (CreateCoreResources() != 0) {
        ReleaseDevice();
        return -1;
    }
    SetTextureFilter(maxAnisotropy);
    LayoutMemoryMonitor();
    return 0;
}

int RenderDevice::RecreateDevice(const DeviceRequest& request) {
    if (!graphics) return 0;
    if (drawing) ReleaseVideoResources({});
    if (CreateDevice(request) != 0) {
        SetEngineError(-1, "Error creating Direct3D device");
        return -1;
    }
    lost = false;
    wasReset = true;
    return 0;
}

void RenderDevice::ReleaseDevice() {
    if (!drawing) return;
    UseOffscreenTarget(false);
    // Scenes first: they give back textures, shaders and buffers.
    while (!GetSceneList().empty())
        if (DestroyScene(GetSceneList().back().get()) != 0) break;
    overlayPolygons.clear();
    while (!GetPolygons().empty()) DestroyPolygon(GetPolygons().back().get());
    alternateQuad = hdQuad = nullptr;
    ReleaseCoreResources();
    ReleaseAllFonts();
    utilityFonts.clear();  // while their textures are there
    ResetSamplerStates();
    while (!GetTextures().empty()) {
        Texture* texture = GetTextures().back().get();
        texture->references = 1;
        ReleaseTexture(texture);
    }
    hdBackBuffer = alternateTarget = zTarget = frameBufferNull = screenCopy = nullptr;
    screenTargets.clear();
    hdTargets.clear();
    queries.clear();
    PurgePoolBuffers(true, true);
    ReleaseShaderSystem();
    shaderFlags = 0;
    shaders->defines.defines.clear();
    for (Texture* own : {backBuffer, zBuffer}) own->resources.reset(), own->zBuffer.reset();
    currentTarget = nullptr;
    offscreenActive = alternateActive = zTargetActive = inFrame = lost = false;
    currentDriver = nullptr;
    deviceWindow = nullptr;
    drawing->Destroy();
    drawing = nullptr;
}

// --- core resources -------------------------------------------------------------------------------

int RenderDevice::CreateCoreResources() {
    if (!drawing || (flags & coreResources)) return 0;
    SetInitialStates();

    constexpr int worldLines = 4096, screenLines = 1024;  // vertices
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
    view.Activate(View::activateView | View::activateProjection | View::activateViewport |
                  View::activateTarget | View::activateConstants);

    const auto take = [&](std::string_view name) {
        Shader* shader = FindShader(name, true);
        if (shader) ++shader->references;
        return shader;
    };
    wireframeShader = take("L2DEFAULT"), screenLineShader = take("L2DEFAULT");
    depthAlphaShader = take("L2WRITEDEPTHALPHA"), plainShader = take("L2DIFFUSENOSHADOWT0");
    for (const char* name : {"L2WriteEncodedPosNorm", "L2WriteFPDepthFaceStamp"})
        (void)FindShader(name, true);
    for (const char* name : {"L2DepthDistanceSolid", "L2DepthDistance", "L2WriteFPDepth", "L2WriteFPDepth"})
        depthShaders.push_back(take(name));
    flags |= coreResources;
    return 0;
}

void RenderDevice::ReleaseCoreResources() {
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
    if (monitorFont) ReleaseFont(monitorFont);
    monitorFont = nullptr;
    flags &= ~uint32_t(coreResources);
}

// From an adapter to a device that can draw, with its core resources; and its release.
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

// Prepares the graphics but makes no device yet: that is the work of CreateDevice. Without
// graphics only the shader system is set up, and its result is returned.
int RenderDevice::CreateDirect3D() {
    ResetFog();
    if (!graphics) return InitShaderSystem({}, nullptr, withoutScan);
    ReleaseDevice();
    // The formats depend on the adapter. BuildPresentParameters and ReadCapabilities fill them in
    // again.
    formats = {};
    if (graphics->Open()) return 0;
    SetEngineError(-1, "The graphics cannot be started. Is there a display, with OpenGL 4.5?");
    return -1;
}

// The device has to go first, because drawing points to the very object that is replaced here.
int RenderDevice::ReleaseDirect3D() {
    ReleaseDevice();
    driverInfos.clear();
    currentDriverInfo = -1;
    if (graphics) graphics = std::make_unique<platform::GraphicsDevice>();
    return 0;
}

// A count of -1 asks for that of the current device. The bits start at two samples: 2 gives bit 0,
// 4 gives bit 2 (value 4), while 1 or a count above mostSamples gives 0.
uint32_t RenderDevice::GetMultisampleFlag(int samples) const {
    if (!drawing) return 0;
    if (samples == -1) samples = drawing->GetPresentParameters().samples;
    return samples > 1 && samples <= mostSamples ? 1u << (samples - 2) : 0;
}

// Besides building the result, this fills the table of formats and changes flags of the device.
// The driver in the request must not be null; CreateDevice checks that beforehand.
platform::PresentParameters RenderDevice::BuildPresentParameters(const DeviceRequest& request) {
    // Takes the first supported format, so the order of each list below is the order of
    // preference.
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
    // A pixel format without a counterpart counts as a8r8g8b8.
    const SurfaceFormat wanted = ToD3DFormat(request.pixelFormat).value_or(a8r8g8b8);
    const int bits = FromD3DFormat(wanted).bits;
    // A request of 24 or 32 bits gets one of two 32 bit formats, as the driver's flag says.
    // Others, such as r5g6b5 with its 16 bits, are kept.
    parameters.format = bits != 24 && bits != 32                             ? wanted
                        : request.driver->flags & VideoDriver::rgb8888Screen ? a8r8g8b8
                                                                             : x8r8g8b8;
    // The lowest bit that both the request and the driver have set wins. If they share none,
    // samples keeps its default.
    for (int bit = 0; SamplesOfRequestBit(bit) <= mostSamples; ++bit)
        if (request.multisampling & request.driver->multisampling & (1u << bit)) {
            parameters.samples = SamplesOfRequestBit(bit);
            break;
        }
    parameters.windowed = !(request.creationFlags & VideoModeRequest::fullScreen);
    parameters.width = request.width, parameters.height = request.height;
    // A refresh rate is passed on only for full screen.
    if (!parameters.windowed) parameters.refresh = request.refresh;
    parameters.waitForBlank = (request.creationFlags & VideoModeRequest::waitForBlank) &&
                              (request.driver->flags & VideoDriver::waitsForBlank);
    return parameters;
}

// Builds everything in order of dependence: shader levels, device, capabilities, targets, shaders,
// core resources. It gives 0 without graphics, since there is nothing to make, and -1 on failure.
int RenderDevice::CreateDevice(const DeviceRequest& request) {
    if (!graphics) return 0;
    if (!request.driver) {
        SetEngineError(-1, "Invalid video driver specified to SetupHWDevice");
        return -1;
    }
    // Must come before the fields are filled in below, because the release resets the current
    // driver, the window and the shader flags.
    ReleaseDevice();
    const platform::PresentParameters parameters = BuildPresentParameters(request);
    const platform::Capabilities can = graphics->GetCapabilities(request.driver->adapter);
    // Checked before the device is made, so a card with an unusable pair of shader models fails
    // while drawing is still null.
    if (SetShaderVersions(can.vertexShaderVersion, can.pixelShaderVersion) != 0) return -1;
    if (!graphics->Create(parameters)) {
        SetEngineError(-1, "Error creating Direct3D device");
        return -1;
    }
    // From here on a device counts as present: the methods that test drawing do their work, and
    // ReleaseDevice has something to release.
    drawing = graphics.get();
    videoDrivers.SetCurrent(request.driver);
    currentDriver = request.driver;
    currentDriverInfo = request.driver->adapter;
    deviceWindow = request.window;
    ReadCapabilities(*request.driver);
    // Clears the flag when the request lacks the bit, so that choices of an earlier request do not
    // linger.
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
        // Only the default shaders are made here. The others are compiled when something first asks for them,
        // because their code depends on the shadows of the scene.
        if (InitShaderSystem({}, nullptr, withoutScan) != 0) {
            ReleaseDevice();
            return -1;
        }
    }
    if (CreateScreenTargets(0, 0) != 0) return -1;
    // Comes after the shader system, because the core resources look up shaders by name.
    if (CreateCoreResources() != 0) {
        ReleaseDevice();
        return -1;
    }
    // Uses the limit that ReadCapabilities has just read from the adapter.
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

// Takes things down from users to used: what holds textures, shaders or buffers goes before them,
// and the device itself goes last. Without a device it does nothing, so it can be called at any
// time. The graphics object stays, ready for the next CreateDevice.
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
    utilityFonts.clear();  // before their textures are released
    ResetSamplerStates();
    while (!GetTextures().empty()) {
        Texture* texture = GetTextures().back().get();
        // With the count set to 1 the release below is the last one, however many holders there
        // were. The loop ends only because each release takes its texture off the list.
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
    // These two Texture objects outlive the device; only what they hold of it is dropped.
    for (Texture* own : {backBuffer, zBuffer}) own->resources.reset(), own->zBuffer.reset();
    currentTarget = nullptr;
    offscreenActive = alternateActive = zTargetActive = inFrame = lost = false;
    currentDriver = nullptr;
    deviceWindow = nullptr;
    drawing->Destroy();
    // Later calls see by this null that there is no device and return early.
    drawing = nullptr;
}

// The coreResources flag, set at the end, makes a second call do nothing until
// ReleaseCoreResources clears it.
int RenderDevice::CreateCoreResources() {
    if (!drawing || (flags & coreResources)) return 0;
    SetInitialStates();

    // With two vertices a line, 4096 make room for 2048 lines in the world and 1024 for 512 on the
    // screen.
    constexpr int worldLines = 4096, screenLines = 1024;  // in vertices, two a line
    // Twelve edges of a box as pairs of corners: four around corners 0 to 3, four around 4 to 7,
    // and four that join corner n to n + 4. The corners of a box must be numbered to match.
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
    // In fractions of the back buffer, 0 to 1 covers all of it at any size.
    view.SetViewport(0, 0, 1, 1, View::fractionOfBackBuffer);
    view.SetClipPlanes(0.1f, 1);
    constexpr float rightAngle = std::numbers::pi_v<float> / 2;
    view.SetFOV(rightAngle, rightAngle, View::fixedFov);
    view.Activate(View::activateView | View::activateProjection | View::activateViewport |
                  View::activateTarget | View::activateConstants);

    // Adds a reference for each shader it finds, which ReleaseCoreResources gives back. A name
    // taken twice, like L2DEFAULT, is counted twice and released twice.
    const auto take = [&](std::string_view name) {
        Shader* shader = FindShader(name, true);
        if (shader) ++shader->references;
        return shader;
    };
    wireframeShader = take("L2DEFAULT"), screenLineShader = take("L2DEFAULT");
    depthAlphaShader = take("L2WRITEDEPTHALPHA"), plainShader = take("L2DIFFUSENOSHADOWT0");
    // These are only looked up: no pointer is kept and no reference is taken, so there is nothing
    // to give back later.
    for (const char* name : {"L2WriteEncodedPosNorm", "L2WriteFPDepthFaceStamp"})
        (void)FindShader(name, true);
    // A shader that is not found is still stored, as null, so that the others keep their places in
    // the list.
    for (const char* name : {"L2DepthDistanceSolid", "L2DepthDistance", "L2WriteFPDepth", "L2WriteFPDepth"})
        depthShaders.push_back(take(name));
    flags |= coreResources;
    return 0;
}

// Gives back what CreateCoreResources took and sets the pointers to null. ReleaseDevice calls it
// while the shaders, fonts and buffer pools still exist.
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

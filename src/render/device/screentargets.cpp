// The screen's own targets: the back buffer, those of high dynamic range, and the last step that brings them
// onto the screen.
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "platform/window.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "render/textures/textureresources.h"
#include "scene/view.h"

namespace {

// Targets have no depth by default. Those that need one clear noZBuffer, either after creation or
// in the flags they pass.
constexpr uint32_t targetFlags = Texture::neverEvicted | Texture::ownFormat | Texture::videoTexture |
                                 Texture::renderTarget | Texture::noZBuffer;

// The texture of that name, made when there is none yet.
Texture* FindOrCreate(const std::string& name, int width, int height, int format, uint32_t flags,
                      uint32_t msaa = 0) {
    // An existing texture is returned as it is. The size, format, flags and samples passed here
    // count only when it is first made.
    if (Texture* known = FindTexture(name)) return known;
    return CreateTexture(name, width, height, format, flags, int(msaa));
}

}  // namespace

// Describes the device's back buffer and depth as textures, clears the screen and makes the two
// screen targets. It has to run before CreateScreenTargets, which uses the back buffer's size and
// screenTargets[0].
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
    screen.flags = Texture::deviceOwned | Texture::videoSurface | Texture::renderTarget;
    screen.width = parameters.width, screen.height = parameters.height;
    const FormatCode code = FromD3DFormat(parameters.format);
    backBufferFormat = screen.pixelFormat = code.pixelFormat;
    screen.bitDepth = code.bits;
    SetImage(screen, Texture::videoSurface, drawing->GetBackBuffer().image);
    // The depth gets the back buffer's sample count, so that the two can be bound together.
    if (CreateZBuffer(currentDriver, screen, parameters.samples, false) != 0) return -1;
    zBuffer->name = "Z Buffer";
    zBuffer->flags = Texture::videoSurface;
    zBuffer->width = screen.width, zBuffer->height = screen.height;
    zBuffer->pixelFormat = screen.zBuffer->pixelFormat;
    // The shared zBuffer refers to the same image as the back buffer's own depth. SetRenderTarget
    // falls back to it for targets that have none.
    SetImage(*zBuffer, Texture::videoSurface, GetImage(*screen.zBuffer, Texture::videoSurface));
    // Forgetting the target forces a new binding. The back buffer's Texture object stays the same
    // while its image may be new, and SetRenderTarget would otherwise return early.
    currentTarget = nullptr;
    SetRenderTarget(nullptr);
    // The first cleared buffer is presented, then the one that follows it is cleared too, so old
    // contents do not show up.
    for (int i = 0; i < 2; ++i) {
        FillRect(screen, 0, 0, screen.width, screen.height, 0);
        if (i == 0) drawing->Present();
    }

    const uint32_t msaa = GetMultisampleFlag(-1);
    // The list grows to at least two entries but is not shortened, so entries added by
    // CreateScreenTargets survive another setup.
    screenTargets.resize(std::max<size_t>(screenTargets.size(), 2));
    for (size_t i = 0; i < 2; ++i) {
        Texture* target = FindOrCreate(FormatText("RenderTarget%.2d", int(i)), screen.width, screen.height,
                                       screen.pixelFormat, targetFlags, msaa);
        if (!target) return -1;
        target->srgb = (flags & srgbDrawing) != 0;
        screenTargets[i] = target;
    }
    alternateTarget = screenTargets[1];
    // With the flag cleared, SetRenderTarget binds a depth along with this target, which it would
    // leave out for RenderTarget00.
    alternateTarget->flags &= ~uint32_t(Texture::noZBuffer);

    frameBufferNull = FindOrCreate("FrameBufferNULL", 1, 1, rgb8888, Texture::systemTexture);
    if (!frameBufferNull) return -1;
    // In all, not what is free now: other programs' content can leave the card.
    currentDriver->textureMemory = graphics->GetCapabilities(currentDriver->adapter).textureMemory;
    return 0;
}

// A quad over a whole target, half a pixel to the left and up so that texels meet pixels.
Polygon* RenderDevice::CreateScreenQuad(std::string_view layer, Texture* texture, int width, int height) {
    Polygon* quad = CreatePolygon(Polygon::screen, texture, 0, 0, layer);
    if (!quad) return nullptr;
    // In Direct3D 9 pixel centres lie on whole coordinates. A width of 640 therefore runs from
    // -0.5 to 639.5, while the texture coordinates go from 0 to 1.
    const float right = float(width) - 0.5f, bottom = float(height) - 0.5f;
    quad->SetScreenVertex(0, -0.5f, -0.5f, 0, 0, 0, 0xFFFFFFFF);
    quad->SetScreenVertex(1, -0.5f, bottom, 0, 0, 1, 0xFFFFFFFF);
    quad->SetScreenVertex(2, right, bottom, 0, 1, 1, 0xFFFFFFFF);
    quad->SetScreenVertex(3, right, -0.5f, 0, 1, 0, 0xFFFFFFFF);
    if (PolygonLayer* made = quad->GetLayer(0)) made->flags |= PolygonLayer::coverTarget;
    return quad;
}

// The exposure follows from the frame before: these are the values that the first frame reads.
void RenderDevice::StartExposure() {
    // Slots 6 to 8 are written below, so nothing happens until CreateHdTargets has filled the
    // whole list.
    if (hdTargets.size() < 9) return;
    constexpr float unknown[2] = {-1, -1}, bloom[4] = {1, 1, 0.25f, 0};
    // Both histograms start with -1 in their two channels, and the bloom target with 1, 1, 0.25
    // and 0.
    for (const size_t histogram : {6, 7})
        FillTextureProcedural(*hdTargets[histogram], Texture::videoTexture, unknown, generateTwoFloats);
    FillTextureProcedural(*hdTargets[8], Texture::videoTexture, bloom, generateFourFloats);
}

int RenderDevice::CreateHdTargets(int width, int height, uint32_t msaaMode) {
    const auto fail = [](const char* message) {
        SetEngineError(-1, "%s", message);
        return -1;
    };
    // This must be asked before FindOrCreate, after which the name exists in either case.
    const bool isNew = !FindTexture("HDBackBuffer");
    hdBackBuffer = FindOrCreate("HDBackBuffer", width, height, float16161616,
                                targetFlags | Texture::videoSurface, msaaMode);
    if (!hdBackBuffer) return fail("Error creating HD back buffer");
    if (isNew) {
        FillRect(*hdBackBuffer, 0, 0, width, height, 0xFF000000);
        // Clearing noZBuffer lets the buffer be drawn with depth, and the active target's choice
        // of a depth texture is taken over.
        hdBackBuffer->flags &= ~uint32_t(Texture::noZBuffer);
        hdBackBuffer->flags |= GetActiveColorTarget()->flags & Texture::depthTexture;
    }
    // The quad is made once and kept for later calls. Its layer gets the active colour target only
    // if it has no target yet.
    if (!hdQuad) {
        hdQuad = CreateScreenQuad("HDRShader", hdBackBuffer, width, height);
        if (!hdQuad) return fail("Error creating screen quad for HD back buffer");
        if (PolygonLayer* layer = hdQuad->GetLayer(0); layer && !layer->target)
            layer->target = GetActiveColorTarget();
    }

    hdTargets.resize(9);
    // Target 0 has the full size and does not use its entry. From 1 to 5 each side is a quarter of
    // the one before, down to a single float32 texel; target 3 is 16 by 16.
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
        // The histograms take slots 6 and 7, where StartExposure expects them, and the bloom
        // target follows in slot 8.
        hdTargets[size_t(6 + i)] = histogram;
    }
    constexpr int bloomSize = 256;
    Texture* bloom = FindOrCreate("HDRenderTarget8", bloomSize, bloomSize, float16, targetFlags);
    if (!bloom) return fail("Error creating HD bloom target");
    hdTargets[8] = bloom;
    // The start values are written on each successful call, even if the textures already existed.
    StartExposure();
    return 0;
}

int RenderDevice::CreateScreenTargets(int width, int height) {
    if (!drawing) return 0;
    // If either side is 0, both are replaced by the size of the back buffer.
    if (width == 0 || height == 0) width = backBufferWidth, height = backBufferHeight;
    const uint32_t msaa = GetMultisampleFlag(-1);
    // Multisampling asks for its own capability flag. When the flags do not allow the high-range
    // targets they are left out, and this is not an error.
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
        // UseZTarget looks the texture up by name, so it can switch on only after the texture has
        // been made.
        UseZTarget(true);
    }
    // The quad reads RenderTarget00, the texture that ApplyPostProcess fills before drawing it. It
    // is made once and then kept.
    if ((flags & alternateScreenQuad) && !alternateQuad) {
        alternateQuad = CreateScreenQuad("PolyShader", screenTargets[0], width, height);
        if (!alternateQuad) {
            SetEngineError(-1, "Error creating screen quad for alternate render target");
            return -1;
        }
    }
    screenTargets.resize(4);
    constexpr int occlusionSize = 64;
    screenTargets[2] =
        FindOrCreate("SunOcclusionTarget", occlusionSize, occlusionSize, rgb8888, targetFlags | whole, msaa);
    screenTargets[3] = FindOrCreate("SunIntensityTarget", 1, 1, float32323232, targetFlags | whole, msaa);
    if (screenTargets[2] && screenTargets[3]) return 0;
    SetEngineError(-1, "Error creating sun occlusion target");
    return -1;
}

// --- the last step of a view ----------------------------------------------------------------------

void RenderDevice::ApplyPostProcess(bool copyToHdr, bool finalPass, View* view) {
    // With copyToHdr alone, the high-range picture goes straight to the back buffer. With
    // finalPass as well, it goes through RenderTarget00 and alternateQuad. With finalPass alone,
    // the active colour target is copied and drawn by alternateQuad.
    if (!drawing || (!copyToHdr && !finalPass)) return;
    platform::Rect rect{0, 0, backBufferWidth, backBufferHeight};
    if (view) {
        const ViewRect part = view->GetViewport();
        // The viewport has a size and the rectangle has edges: left 100 with width 640 gives a
        // right edge of 740.
        rect = {part.left, part.top, part.left + part.width, part.top + part.height};
    }
    const auto draw = [&](Polygon& quad, Texture* target) {
        if (quad.Draw(target, view) != 0) TRACE(2, "A post-processing polygon could not be drawn");
    };
    if (copyToHdr && hdBackBuffer && !hdTargets.empty() && hdQuad) {
        // The buffer is both a surface and a texture, so the copy onto itself brings the drawn
        // surface into the texture that hdQuad reads.
        CopySurfaceToTexture(*hdBackBuffer, *hdBackBuffer, rect);
        if (!finalPass) return draw(*hdQuad, backBuffer);
        Texture* screen = FindTexture("RenderTarget00");
        // This fills the texture that alternateQuad reads, which is why the copy further down is
        // made only without copyToHdr.
        draw(*hdQuad, screen ? screen : backBuffer);
    }
    if (!finalPass || !alternateQuad) return;
    if (!copyToHdr && !screenTargets.empty())
        CopySurfaceToTexture(*GetActiveColorTarget(), *screenTargets[0], rect);
    draw(*alternateQuad, backBuffer);
}

// The graphics adapters: their display modes, and which formats they can do.
#include <SDL.h>
#include <epoxy/gl.h>

#include "platform/opengl/private.h"

namespace platform {

namespace {

std::optional<DisplayMode> ToDisplayMode(const SDL_DisplayMode& mode) {
    DisplayMode result{mode.w, mode.h, mode.refresh_rate, SurfaceFormat::x8r8g8b8};
    switch (SDL_BYTESPERPIXEL(mode.format)) {
        case 4:
            return result;
        case 2:
            result.format = SurfaceFormat::r5g6b5;
            return result;
        default:
            return std::nullopt;
    }
}

}  // namespace

int GraphicsDevice::GetAdapterCount() const { return self ? std::max(SDL_GetNumVideoDisplays(), 0) : 0; }

AdapterInfo GraphicsDevice::GetAdapter(int adapter) const {
    AdapterInfo info;
    if (adapter < 0 || adapter >= GetAdapterCount()) return info;
    info.description = self->renderer;
    info.driverVersion = self->driverVersion;
    // Another identifier than the configuration's resets the display mode. Some drivers put their version
    // into the renderer's name, so that an update of such a driver counts as a new graphics card.
    uint64_t hash = 14695981039346656037u;
    for (const char c : self->vendor + "\n" + self->renderer) hash = (hash ^ uint8_t(c)) * 1099511628211u;
    std::memcpy(info.identifier.data(), &hash, sizeof hash);
    info.identifier.back() = uint8_t(adapter);
    return info;
}

Capabilities GraphicsDevice::GetCapabilities(int adapter) const {
    return adapter >= 0 && adapter < GetAdapterCount() ? self->capabilities : Capabilities{};
}

std::vector<DisplayMode> GraphicsDevice::GetModes(int adapter) const {
    std::vector<DisplayMode> modes;
    SDL_DisplayMode mode;
    for (int i = 0; self && i < SDL_GetNumDisplayModes(adapter); ++i)
        if (SDL_GetDisplayMode(adapter, i, &mode) == 0)
            if (const auto known = ToDisplayMode(mode)) modes.push_back(*known);
    const auto key = [](const DisplayMode& m) {
        return std::tuple(m.width, m.height, int(m.format), m.refresh);
    };
    std::sort(modes.begin(), modes.end(), [&](const auto& a, const auto& b) { return key(a) < key(b); });
    modes.erase(std::unique(modes.begin(), modes.end()), modes.end());
    return modes;
}

std::optional<DisplayMode> GraphicsDevice::GetDesktopMode(int adapter) const {
    SDL_DisplayMode mode;
    if (!self || SDL_GetDesktopDisplayMode(adapter, &mode) != 0) return std::nullopt;
    return ToDisplayMode(mode);
}

Rect GraphicsDevice::GetMonitorRect(int adapter) const {
    return self ? platform::GetMonitorRect(adapter) : Rect();
}

bool GraphicsDevice::SupportsFormat(SurfaceFormat format, FormatUse use) const {
    if (!self) return false;
    const FormatInfo& info = GetFormatInfo(format);
    const bool fetched = format == SurfaceFormat::df16;
    switch (use) {
        case FormatUse::depthSurface:
            return info.depth && !fetched && format != SurfaceFormat::df24;
        case FormatUse::depthTexture:
            return fetched;  // df16 is the only depth format that shaders can read here
        case FormatUse::texture:
            return !info.depth && GetDriverFormat(format).internal &&
                   (!info.block || epoxy_has_gl_extension("GL_EXT_texture_compression_s3tc"));
        default:
            break;
    }
    if (format == SurfaceFormat::nullTarget) return true;
    switch (format) {
        using enum SurfaceFormat;
        case a8r8g8b8:
        case x8r8g8b8:
        case r5g6b5:
        case a1r5g5b5:
        case a4r4g4b4:
        case a2r10g10b10:
        case a16b16g16r16:
        case r16f:
        case g16r16f:
        case a16b16g16r16f:
        case r32f:
        case g32r32f:
        case a32b32g32r32f:
            return true;
        default:
            return false;
    }
}

bool GraphicsDevice::SupportsSamples(SurfaceFormat format, int samples) const {
    if (!self || samples < 1 || samples > self->maxSamples) return false;
    // Drivers offer only powers of two as the number of samples.
    return (samples & (samples - 1)) == 0 &&
           (SupportsFormat(format, FormatUse::target) || SupportsFormat(format, FormatUse::depthSurface));
}

}  // namespace platform

// The driver's copies of images: made, written, read and copied.
#include <epoxy/gl.h>

#include "platform/opengl/private.h"

namespace platform {

const DriverFormat& GetDriverFormat(SurfaceFormat format) {
    static const auto table = [] {
        std::array<DriverFormat, size_t(SurfaceFormat::count)> t{};
        // `channels` names where each of the four values that a shader reads comes from.
        const auto set = [&](SurfaceFormat f, GLenum internal, GLenum layout, GLenum type,
                             const char* channels) {
            DriverFormat& entry = t[size_t(f)];
            entry = {internal, layout, type, {}};
            for (int i = 0; i < 4; ++i)
                entry.swizzle[i] = channels[i] == 'r'   ? GL_RED
                                   : channels[i] == 'g' ? GL_GREEN
                                   : channels[i] == 'b' ? GL_BLUE
                                   : channels[i] == 'a' ? GL_ALPHA
                                   : channels[i] == '1' ? GL_ONE
                                                        : GL_ZERO;
        };
        using enum SurfaceFormat;
        // Colours of 8 bits are stored so that samplers and targets can choose between linear and sRGB.
        set(r8g8b8, GL_SRGB8_ALPHA8, GL_BGR, GL_UNSIGNED_BYTE, "rgb1");
        set(a8r8g8b8, GL_SRGB8_ALPHA8, GL_BGRA, GL_UNSIGNED_BYTE, "rgba");
        set(x8r8g8b8, GL_SRGB8_ALPHA8, GL_BGRA, GL_UNSIGNED_BYTE, "rgb1");
        set(r5g6b5, GL_RGB565, GL_RGB, GL_UNSIGNED_SHORT_5_6_5, "rgb1");
        set(x1r5g5b5, GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, "rgb1");
        set(a1r5g5b5, GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, "rgba");
        set(a4r4g4b4, GL_RGBA4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV, "rgba");
        set(a2r10g10b10, GL_RGB10_A2, GL_BGRA, GL_UNSIGNED_INT_2_10_10_10_REV, "rgba");
        set(a16b16g16r16, GL_RGBA16, GL_RGBA, GL_UNSIGNED_SHORT, "rgba");
        set(a8, GL_R8, GL_RED, GL_UNSIGNED_BYTE, "000r");
        set(l8, GL_R8, GL_RED, GL_UNSIGNED_BYTE, "rrr1");
        set(l16, GL_R16, GL_RED, GL_UNSIGNED_SHORT, "rrr1");
        set(a8l8, GL_RG8, GL_RG, GL_UNSIGNED_BYTE, "rrrg");
        set(v8u8, GL_RG8_SNORM, GL_RG, GL_BYTE, "rg11");
        set(v16u16, GL_RG16_SNORM, GL_RG, GL_SHORT, "rg11");
        set(dxt1, GL_COMPRESSED_SRGB_ALPHA_S3TC_DXT1_EXT, 0, 0, "rgba");
        set(dxt2, GL_COMPRESSED_SRGB_ALPHA_S3TC_DXT3_EXT, 0, 0, "rgba");
        set(dxt3, GL_COMPRESSED_SRGB_ALPHA_S3TC_DXT3_EXT, 0, 0, "rgba");
        set(dxt4, GL_COMPRESSED_SRGB_ALPHA_S3TC_DXT5_EXT, 0, 0, "rgba");
        set(dxt5, GL_COMPRESSED_SRGB_ALPHA_S3TC_DXT5_EXT, 0, 0, "rgba");
        set(r16f, GL_R16F, GL_RED, GL_HALF_FLOAT, "r111");
        set(g16r16f, GL_RG16F, GL_RG, GL_HALF_FLOAT, "rg11");
        set(a16b16g16r16f, GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT, "rgba");
        set(r32f, GL_R32F, GL_RED, GL_FLOAT, "r111");
        set(g32r32f, GL_RG32F, GL_RG, GL_FLOAT, "rg11");
        set(a32b32g32r32f, GL_RGBA32F, GL_RGBA, GL_FLOAT, "rgba");
        set(d16, GL_DEPTH_COMPONENT16, GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT, "r001");
        set(d24x8, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, "r001");
        set(d24s8, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, "r001");
        set(d32, GL_DEPTH_COMPONENT32, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, "r001");
        set(d32f, GL_DEPTH_COMPONENT32F, GL_DEPTH_COMPONENT, GL_FLOAT, "r001");
        set(df16, GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, "rrr1");
        set(df24, GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, "rrr1");
        return t;
    }();
    return table[size_t(format)];
}

DeviceImage::~DeviceImage() {
    if (!device) return;
    device->DropTexture(*this);
    device->images.erase(this);
}

// --- making and dropping --------------------------------------------------------------------------

namespace {
int64_t ImageBytes(const DeviceImage& image) {
    int64_t bytes = 0;
    for (int level = 0; level < image.levels; ++level)
        bytes += int64_t(image.LevelBytes(level)) * image.faces;
    return bytes * std::max(image.GetDescription().samples, 1);
}
}  // namespace

bool GraphicsDevice::Implementation::MakeTexture(DeviceImage& image) {
    const ImageDescription& d = image.GetDescription();
    image.device = this;
    images.insert(&image);
    if (d.format == SurfaceFormat::nullTarget) return true;
    const DriverFormat& format = GetDriverFormat(d.format);
    if (!format.internal) return false;
    const bool multisampled = d.samples > 1;
    image.target = multisampled                    ? GL_TEXTURE_2D_MULTISAMPLE
                   : d.shape == ImageShape::cube   ? GL_TEXTURE_CUBE_MAP
                   : d.shape == ImageShape::volume ? GL_TEXTURE_3D
                                                   : GL_TEXTURE_2D;
    for (GLenum error = glGetError(); error != GL_NO_ERROR && error != GL_CONTEXT_LOST;)
        error = glGetError();  // a lost context may have this error for ever
    glCreateTextures(image.target, 1, &image.texture);
    if (multisampled)
        glTextureStorage2DMultisample(image.texture, d.samples, format.internal, d.width, d.height, GL_TRUE);
    else if (d.shape == ImageShape::volume)
        glTextureStorage3D(image.texture, image.levels, format.internal, d.width, d.height, d.depth);
    else
        glTextureStorage2D(image.texture, image.levels, format.internal, d.width, d.height);
    if (glGetError() != GL_NO_ERROR) {
        glDeleteTextures(1, &image.texture);
        image.texture = 0;
        return false;
    }
    glTextureParameteriv(image.texture, GL_TEXTURE_SWIZZLE_RGBA, format.swizzle);
    usedMemory += ImageBytes(image);
    return true;
}

void GraphicsDevice::Implementation::DropTexture(DeviceImage& image) {
    std::erase_if(frames, [&](const Frame& frame) {
        if (std::find(frame.images.begin(), frame.images.end(), &image) == frame.images.end()) return false;
        if (context) glDeleteFramebuffers(1, &frame.name);
        return true;
    });
    if (!image.texture) return;
    glDeleteTextures(1, &image.texture);
    image.texture = 0;
    usedMemory -= ImageBytes(image);
}

ImageRef GraphicsDevice::CreateImage(const ImageDescription& description) {
    if (description.memory == ImageMemory::system) return CreateSystemImage(description);
    const Capabilities can = self ? self->capabilities : Capabilities();
    if (!self || !self->CanDraw() || description.width < 1 || description.height < 1 ||
        description.depth < 1 || description.width > can.maxTextureWidth ||
        description.height > can.maxTextureHeight ||
        (description.shape == ImageShape::cube && description.width != description.height))
        return nullptr;
    const auto image = std::make_shared<DeviceImage>(description);
    return self->MakeTexture(*image) ? image : nullptr;
}

// --- pixels in and out ----------------------------------------------------------------------------

void GraphicsDevice::Implementation::Upload(DeviceImage& to, int level, int face, const Rect& part,
                                            const uint8_t* pixels, int pitch) {
    if (!to.texture) return;
    const SurfaceFormat pixelFormat = to.GetDescription().format;
    const DriverFormat& format = GetDriverFormat(pixelFormat);
    const FormatInfo& info = GetFormatInfo(pixelFormat);
    const int depth = to.GetDepth(level), width = part.Width(), height = part.Height();
    const bool layered = to.target != GL_TEXTURE_2D;
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    if (info.block) {
        const int bytes = int(GetLevelBytes(pixelFormat, width, height)) * depth;
        if (layered)
            glCompressedTextureSubImage3D(to.texture, level, part.left, part.top, face, width, height, depth,
                                          format.internal, bytes, pixels);
        else
            glCompressedTextureSubImage2D(to.texture, level, part.left, part.top, width, height,
                                          format.internal, bytes, pixels);
        return;
    }
    glPixelStorei(GL_UNPACK_ROW_LENGTH, pitch / info.bytes);
    if (layered)
        glTextureSubImage3D(to.texture, level, part.left, part.top, face, width, height, depth, format.format,
                            format.type, pixels);
    else
        glTextureSubImage2D(to.texture, level, part.left, part.top, width, height, format.format, format.type,
                            pixels);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
}

void GraphicsDevice::Implementation::UploadAll(DeviceImage& managed) {
    if (!managed.texture && !MakeTexture(managed)) return;
    for (int face = 0; face < managed.faces; ++face)
        for (int level = 0; level < managed.levels; ++level)
            Upload(managed, level, face, {0, 0, managed.GetWidth(level), managed.GetHeight(level)},
                   managed.Pixels(level, face), managed.Pitch(level));
    managed.changed = false;
}

void GraphicsDevice::Implementation::Download(const Surface& surface, uint8_t* pixels) {
    DeviceImage& image = Get(surface.image);
    if (!image.texture) return;
    const DriverFormat& format = GetDriverFormat(image.GetDescription().format);
    const int bytes = int(image.LevelBytes(surface.level));
    const int width = image.GetWidth(surface.level), height = image.GetHeight(surface.level);
    const int layer = image.target == GL_TEXTURE_CUBE_MAP ? surface.face : 0;
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    if (GetFormatInfo(image.GetDescription().format).block)
        glGetCompressedTextureSubImage(image.texture, surface.level, 0, 0, layer, width, height,
                                       image.GetDepth(surface.level), bytes, pixels);
    else
        glGetTextureSubImage(image.texture, surface.level, 0, 0, layer, width, height,
                             image.GetDepth(surface.level), format.format, format.type, bytes, pixels);
}

LockedPixels GraphicsDevice::Lock(const Surface& surface, const Rect* part, bool readOnly) {
    if (!surface || !Get(surface.image).Contains(surface)) return {};
    DeviceImage& image = Get(surface.image);
    if (image.InVideo()) {
        if (!image.GetDescription().lockable || !self || !self->CanDraw()) return {};
        // What only the processor writes need not be fetched again.
        const bool known = !image.pixels.empty() && !image.GetDescription().target;
        if (image.pixels.empty()) image.pixels.resize(size_t(ImageBytes(image)));
        if (!known)
            for (int face = 0; face < image.faces; ++face)
                for (int level = 0; level < image.levels; ++level)
                    self->Download({surface.image, level, face}, image.Pixels(level, face));
    } else if (!readOnly) {
        image.changed = true;
    }
    const int pitch = image.Pitch(surface.level);
    uint8_t* pixels = image.Pixels(surface.level, surface.face);
    if (part) {
        const FormatInfo& info = GetFormatInfo(image.GetDescription().format);
        const int unit = info.block ? 4 : 1;
        if (part->left < 0 || part->top < 0 || part->right > image.GetWidth(surface.level) ||
            part->bottom > image.GetHeight(surface.level))
            return {};
        pixels += part->top / unit * pitch + part->left / unit * info.bytes;
    }
    return {pixels, pitch};
}

void GraphicsDevice::Unlock(const Surface& surface) {
    if (!surface) return;
    DeviceImage& image = Get(surface.image);
    if (!image.InVideo() || image.pixels.empty() || !self || !image.Contains(surface)) return;
    self->Upload(image, surface.level, surface.face,
                 {0, 0, image.GetWidth(surface.level), image.GetHeight(surface.level)},
                 image.Pixels(surface.level, surface.face), image.Pitch(surface.level));
}

// --- copies ---------------------------------------------------------------------------------------

bool GraphicsDevice::UpdateImage(const ImageRef& video, const ImageRef& system) {
    if (!self || !self->CanDraw() || !video || !system) return false;
    DeviceImage &to = Get(video), &from = Get(system);
    if (!to.texture || from.pixels.empty() || to.faces != from.faces ||
        to.GetDescription().format != from.GetDescription().format)
        return false;
    // A video image without the largest levels takes the system image's smaller ones.
    int skipped = 0;
    while (skipped < from.levels && from.GetWidth(skipped) > to.GetWidth()) ++skipped;
    if (skipped + to.levels > from.levels || from.GetWidth(skipped) != to.GetWidth() ||
        from.GetHeight(skipped) != to.GetHeight())
        return false;
    for (int face = 0; face < to.faces; ++face)
        for (int level = 0; level < to.levels; ++level)
            self->Upload(to, level, face, {0, 0, to.GetWidth(level), to.GetHeight(level)},
                         from.Pixels(level + skipped, face), from.Pitch(level + skipped));
    return true;
}

bool GraphicsDevice::UpdateSurface(const Surface& video, int x, int y, const Surface& system,
                                   const Rect* part) {
    if (!self || !self->CanDraw() || !video || !system || !Get(video.image).Contains(video) ||
        !Get(system.image).Contains(system))
        return false;
    DeviceImage &to = Get(video.image), &from = Get(system.image);
    const FormatInfo& info = GetFormatInfo(from.GetDescription().format);
    const int width = from.GetWidth(system.level), height = from.GetHeight(system.level);
    const Rect rect = part ? *part : Rect{0, 0, width, height};
    const Rect whole{0, 0, width, height};
    if (!to.texture || from.pixels.empty() || to.GetDescription().format != from.GetDescription().format ||
        rect.left < 0 || rect.top < 0 || rect.right > width || rect.bottom > height || rect.Width() <= 0 ||
        rect.Height() <= 0 || x < 0 || y < 0 || x + rect.Width() > to.GetWidth(video.level) ||
        y + rect.Height() > to.GetHeight(video.level) || (info.block && rect != whole))
        return false;
    const int pitch = from.Pitch(system.level);
    self->Upload(to, video.level, video.face, {x, y, x + rect.Width(), y + rect.Height()},
                 from.Pixels(system.level, system.face) + rect.top * pitch + rect.left * info.bytes, pitch);
    return true;
}

bool GraphicsDevice::ReadTarget(const Surface& system, const Surface& video) {
    if (!self || !self->CanDraw() || !video || !system) return false;
    DeviceImage &from = Get(video.image), &to = Get(system.image);
    if (!from.Contains(video) || !to.Contains(system) || to.pixels.empty() || !from.texture ||
        from.GetDescription().format != to.GetDescription().format || from.GetDescription().samples > 1 ||
        from.GetWidth(video.level) != to.GetWidth(system.level) ||
        from.GetHeight(video.level) != to.GetHeight(system.level))
        return false;
    self->Download(video, to.Pixels(system.level, system.face));
    to.changed = true;
    return true;
}

void GraphicsDevice::Implementation::SuspendClipping(bool on) {
    const auto apply = [&](GLenum capability, RenderState state) {
        if (!on && states[size_t(state)])
            glEnable(capability);
        else
            glDisable(capability);
    };
    apply(GL_SCISSOR_TEST, RenderState::scissorTest);
    apply(GL_FRAMEBUFFER_SRGB, RenderState::srgbWrite);
}

void GraphicsDevice::Implementation::Blit(const Surface& target, const Rect& t, const Surface& source,
                                          const Rect& s, Filter filter) {
    const bool scaled = t.Width() != s.Width() || t.Height() != s.Height();
    const auto isMultisampled = [](const Surface& surface) {
        return surface.image->GetDescription().samples > 1;
    };
    if (source == target && t == s) return;
    // The driver cannot copy an image onto itself, nor scale from or into several samples: both go through a
    // copy, which has the size of the side with the samples.
    const bool scalesInto = scaled && isMultisampled(target);
    if (source == target || scalesInto || (scaled && isMultisampled(source))) {
        const Rect& size = scalesInto ? t : s;
        ImageDescription plain = (scalesInto ? target : source).image->GetDescription();
        plain.shape = ImageShape::plain;
        plain.width = size.Width(), plain.height = size.Height();
        plain.depth = plain.levels = plain.samples = 1;
        const auto copy = std::make_shared<DeviceImage>(plain);
        if (!MakeTexture(*copy)) return;
        const Rect whole{0, 0, size.Width(), size.Height()};
        Blit({copy}, whole, source, s, scalesInto ? filter : Filter::none);
        Blit(target, t, {copy}, whole, scalesInto ? Filter::none : filter);
        return;
    }
    SuspendClipping(true);
    glBlitNamedFramebuffer(GetFrame(source), GetFrame(target), s.left, s.top, s.right, s.bottom, t.left,
                           t.top, t.right, t.bottom, GL_COLOR_BUFFER_BIT,
                           filter == Filter::none || !scaled ? GL_NEAREST : GL_LINEAR);
    SuspendClipping(false);
}

bool GraphicsDevice::Stretch(const Surface& target, const Rect* targetPart, const Surface& source,
                             const Rect* sourcePart, Filter filter) {
    if (!self || !self->CanDraw() || !target || !source || !Get(target.image).texture ||
        !Get(source.image).texture || !Get(target.image).Contains(target) ||
        !Get(source.image).Contains(source))
        return false;
    const auto whole = [](const Surface& s) {
        return Rect{0, 0, s.image->GetWidth(s.level), s.image->GetHeight(s.level)};
    };
    self->Blit(target, targetPart ? *targetPart : whole(target), source,
               sourcePart ? *sourcePart : whole(source), filter);
    return true;
}

void GraphicsDevice::GenerateMipLevels(const ImageRef& image) {
    if (self && self->CanDraw() && image && Get(image).texture && Get(image).levels > 1)
        glGenerateTextureMipmap(Get(image).texture);
}

}  // namespace platform

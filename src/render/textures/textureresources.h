// The images that the device holds for one frame of a texture.
#pragma once

#include "platform/graphics.h"
#include "render/textures/texture.h"

struct TextureResources {
    platform::ImageRef systemSurface, videoSurface;
    platform::ImageRef systemTexture;  // or the managed one
    platform::ImageRef videoTexture;

    // The image of a kind, which is one bit of `Texture::resourceKinds`.
    platform::ImageRef& Get(uint32_t kind) {
        switch (kind) {
            case Texture::systemSurface:
                return systemSurface;
            case Texture::videoSurface:
                return videoSurface;
            case Texture::videoTexture:
                return videoTexture;
            default:
                return systemTexture;
        }
    }
};

// None when the texture has no such image.
inline platform::ImageRef GetImage(const Texture& texture, uint32_t kind) {
    return texture.resources ? texture.resources->Get(kind) : nullptr;
}
inline void SetImage(Texture& texture, uint32_t kind, platform::ImageRef image) {
    if (!texture.resources) texture.resources = std::make_shared<TextureResources>();
    texture.resources->Get(kind) = std::move(image);
}

// --- for the files that make and copy images ------------------------------------------------------

// Notes an engine error, and gives -1.
[[gnu::format(printf, 1, 2)]] int TextureError(const char* format, ...);
platform::ImageDescription DescribeImage(const Texture& texture, platform::SurfaceFormat format,
                                         platform::ImageMemory memory, int levels);
int GetStoredPixelFormat(const Texture& texture);  // pixels of three bytes are kept in four

// Textures that a test paints itself: into the engine's list of textures, where they are found like loaded
// ones, or into files. The function gives the colour at a texel, as 0xAARRGGBB.
#pragma once

#include <cstring>
#include <stdexcept>

#include "foundation/smartfile.h"
#include "render/renderdevice.h"

template <class Function>
Texture& PaintTexture(const char* name, int side, Function color) {
    Texture* const texture = CreateTexture(name, side, side, rgb8888, Texture::systemTexture);
    uint8_t* const pixels = texture ? texture->Lock(Texture::systemTexture) : nullptr;
    if (!pixels) throw std::runtime_error(GetEngineError().text);
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            const uint32_t value = color(x, y);
            std::memcpy(pixels + y * texture->pitch + 4 * x, &value, 4);
        }
    texture->Unlock(Texture::systemTexture);
    return *texture;
}

template <class Function>
void PaintFile(const std::string& name, int width, int height, Function color) {
    const auto image = platform::CreateSystemImage({.width = width, .height = height});
    platform::GraphicsDevice none;
    const platform::LockedPixels pixels = none.Lock({image});
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const uint32_t value = color(x, y);
            std::memcpy(static_cast<uint8_t*>(pixels.pixels) + y * pixels.pitch + 4 * x, &value, 4);
        }
    none.Unlock({image});
    const std::vector<uint8_t> file = platform::WriteImageFile({image}, platform::ImageFileKind::bmp);
    if (!WriteBinaryFile(name, {reinterpret_cast<const char*>(file.data()), file.size()}))
        throw std::runtime_error("Cannot write " + name);
}

// The grey picture in place of a missing one.
#include "render/textures/missingfiles.h"

#include "render/pixelformat.h"
#include "render/textures/texture.h"

bool MissingFiles::MakeStandIn(Texture& texture, std::string_view name) {
    constexpr int edge = 4, grey = 128;
    if (texture.Init(name, edge, edge, rgb8888, Texture::systemTexture) != 0) return false;
    uint8_t* const pixels = texture.Lock(Texture::systemTexture);
    if (!pixels) return true;  // nothing is drawn at all
    for (int row = 0; row < edge; ++row)
        for (int i = 0; i < 4 * edge; ++i) pixels[row * texture.pitch + i] = i % 4 == 3 ? 255 : grey;
    texture.Unlock(Texture::systemTexture);
    return true;
}

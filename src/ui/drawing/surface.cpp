#include "ui/drawing/surface.h"

#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "platform/graphics.h"
#include "render/pixelformat.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "render/textures/texture.h"
#include "ui/drawing/drawing.h"
#include "ui/drawing/resources.h"

namespace {

// Gives each picture a name of its own, since the engine shares textures by name: the picture files of all
// cars have the same name, and a track may have a file that is named like one of a button.
std::string MakeTextureName() {
    static int count = 0;
    return FormatText("MENU PICTURE %d", ++count);
}

}  // namespace

bool OptionsSurface::SetFile(std::string_view path) {
    Unload();
    name = path;
    width = height = 0;
    for (const std::string& candidate : {std::string(StripExtension(path)) + ".DDS", std::string(path)}) {
        file = candidate;
        const std::unique_ptr<MasFile> content = MasOpenFile(file);
        if (const auto info = content ? platform::ReadImageFileInfo(*content->contents) : std::nullopt) {
            width = info->width, height = info->height;
            return true;
        }
    }
    return false;
}

bool OptionsSurface::CreateBlank(std::string_view newName, int newWidth, int newHeight) {
    name = newName;
    width = newWidth, height = newHeight;
    blank = true;
    return width > 0 && height > 0 && Load();
}

bool OptionsSurface::Load() {
    constexpr uint32_t flags = Texture::fullSize | Texture::systemTexture | Texture::uncompressed;
    Unload();
    if (!renderDevice) return false;
    if (blank) {
        texture.reset(CreateTexture(MakeTextureName(), width, height, rgb8888, flags));
    } else if (auto loaded = std::make_unique<Texture[]>(1);
               loaded[0].LoadFile(file, {.levels = 1, .flags = flags}) == 0) {
        loaded[0].name = MakeTextureName();
        loaded[0].references = 1;
        texture.reset(AddTexture(std::move(loaded)));
    }
    unreadable = !texture;
    return !unreadable;
}

void OptionsSurface::Unload() {
    polygon.reset();
    texture.reset();
    unreadable = false;
}

Texture* OptionsSurface::GetTexture() {
    if (!texture && !unreadable) Load();
    return texture.get();
}

bool OptionsSurface::PreparePolygon(Shader* shader) {
    if (!GetMenuTarget() || !GetTexture()) return false;
    if (!polygon || shader != polygonShader) {
        polygon = CreateQuads(texture.get());
        polygonShader = shader;
        if (polygon && shader) polygon->SetLayerShaderByName(shader, {});
    }
    return polygon != nullptr;
}

bool OptionsSurface::DrawShaded(const FlatRect& pixels, const std::array<uint32_t, 4>& tints) {
    constexpr size_t cornerOfVertex[verticesOfQuad] = {0, 1, 2, 2, 3, 0};
    if (!PreparePolygon(nullptr)) return false;
    SetQuad(*polygon, 0, ToPolygonEdges(pixels), wholeRect, opaqueWhite);
    for (int n = 0; n < verticesOfQuad; ++n) {
        const ScreenVertex v = *polygon->GetScreenVertex(n);
        polygon->SetScreenVertex(n, v.x, v.y, v.z, v.uvw[0][0], v.uvw[0][1], tints[cornerOfVertex[n]]);
    }
    DrawFlat(polygon);
    return true;
}

bool OptionsSurface::Draw(const FlatRect& pixels, const std::optional<FlatRect>& part, uint32_t tint,
                          Shader* shader) {
    if (!PreparePolygon(shader)) return false;
    SetQuad(*polygon, 0, ToPolygonEdges(pixels),
            part ? ToTextureCoordinates(*part, texture.get()) : wholeRect, tint);
    DrawFlat(polygon);
    return true;
}

void OptionsFrame::SetSurface(OptionsSurface* whole) {
    surface = whole;
    static_cast<MenuRect&>(*this) = whole ? MenuRect{0, 0, whole->width, whole->height} : MenuRect{};
}

const OptionsFrame* OptionsFrame::GetAnimationFrame(int index) const {
    if (index <= 0) return this;
    return size_t(index) <= subFrames.size() ? &subFrames[size_t(index) - 1] : nullptr;
}

OptionsSurface* OptionsSprite::ResolveSurface(MenuResources& resources) {
    if (surface || dynamicBaseName.empty()) return surface;
    const auto [width, height] = dynamicSize;
    return surface = resources.AddRenderSurface(
               FormatText("%s_%d_%d", dynamicBaseName.c_str(), width, height), width, height);
}

bool OptionsSprite::Draw() const { return surface && surface->Draw(ToPixels(place)); }

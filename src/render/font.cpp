#include "render/font.h"

#include <cmath>

#include "foundation/engineerror.h"
#include "foundation/text.h"
#include "render/renderdevice.h"
#include "scene/view.h"

namespace {

constexpr char glyphShaderName[] = "L0SCREENT0";

std::vector<std::unique_ptr<Font>>& GetFonts() {
    static std::vector<std::unique_ptr<Font>> fonts;
    return fonts;
}

// Pixels of a locked picture of 16 or 32 bits.
class Pixels {
  public:
    Pixels(uint8_t* newData, const Texture& picture)
        : data(newData), pitch(size_t(picture.pitch)), wide(picture.bitDepth == 32) {}
    uint32_t Get(int x, int y) const {
        uint32_t value = 0;
        std::memcpy(&value, Place(x, y), wide ? 4 : 2);
        return value;
    }
    void Clear(int x, int y) { std::memset(Place(x, y), 0, wide ? 4 : 2); }

  private:
    uint8_t* Place(int x, int y) const { return data + size_t(y) * pitch + size_t(x) * (wide ? 4 : 2); }
    uint8_t* data;
    size_t pitch;
    bool wide;
};

}  // namespace

Font::Font() = default;

Font::~Font() {
    if (texture) ReleaseTexture(texture);
    if (renderDevice) ReleaseDeviceObjects();
}

// --- the list of fonts ----------------------------------------------------------------------------------

Font* LoadFont(std::string_view file, std::string_view name, int size, int weight, uint32_t color,
               uint32_t secondColor, uint32_t flags) {
    constexpr size_t maxNameLength = 63;
    const std::string_view fontName =
        StripExtension((name.empty() ? GetPathFileName(file) : name).substr(0, maxNameLength));
    for (const auto& font : GetFonts()) {
        if (!TextEqualNoCase(font->name, fontName) || (size != 0 && font->size != size) ||
            (weight != 0 && font->weight != weight))
            continue;
        ++font->references;
        return font.get();
    }
    auto font = std::make_unique<Font>();
    if (font->Load(file, fontName, size, weight, color, secondColor, flags) != 0) return nullptr;
    font->references = 1;
    return GetFonts().emplace_back(std::move(font)).get();
}

Font* LoadFontFile(std::string_view file, uint32_t flags) {
    return LoadFont(file, {}, 0, 0, 0xFFFFFF, 0, flags);
}

void ReleaseFont(Font* font) {
    const auto found = std::find_if(GetFonts().begin(), GetFonts().end(),
                                    [&](const auto& one) { return one.get() == font; });
    if (found != GetFonts().end() && --font->references <= 0) GetFonts().erase(found);
}

void ReleaseAllFonts() { GetFonts().clear(); }

void ReleaseFontObjects() {
    for (const auto& font : GetFonts()) font->ReleaseDeviceObjects();
}

Font* FindFont(std::string_view name) {
    if (name.empty()) SetEngineError(-1, "Invalid font name");
    for (const auto& font : GetFonts())
        if (TextEqualNoCase(font->name, name)) return font.get();
    return nullptr;
}

void SetFontScale(std::string_view name, float x, float y) {
    if (Font* font = FindFont(name)) font->scaleX = x, font->scaleY = y;
}

void SetFontDrawMode(std::string_view name, uint32_t blendFlags, uint32_t textureFlags, int mode, int level) {
    Font* const font = FindFont(name);
    if (!font) return;
    font->blendFlags = blendFlags;
    font->textureFlags = textureFlags;
    font->SetDrawLevel(mode, level);
}

Font::Extent GetTextExtentByFontName(std::string_view name, std::string_view text) {
    const Font* const font = FindFont(name);
    return font ? font->GetTextExtent(text) : Font::Extent();
}

int DrawTextByFontName(std::string_view name, std::string_view text, int x, int y, Texture* target,
                       float rotation) {
    Font* const font = FindFont(name);
    if (font) return font->DrawText(text, x, y, target, 0, rotation);
    SetEngineError(-1, "Invalid font name %s", std::string(name).c_str());
    return 0;
}

// --- loading --------------------------------------------------------------------------------------------

int Font::Load(std::string_view file, std::string_view newName, int newSize, int newWeight, uint32_t newColor,
               uint32_t secondColor, uint32_t loadFlags) {
    name = newName;
    face = UpperCase(StripExtension(GetPathFileName(file)));
    flags = loadFlags;
    const std::string path = UpperCase(file);
    if (path.find(".BMP") != std::string::npos || path.find(".TGA") != std::string::npos)
        return LoadPicture(path, newColor);
    constexpr int largest = 500;  // points; a faulty menu file may ask for any size
    size = std::clamp(newSize, -largest, largest);
    weight = newWeight;
    color = newColor;
    keyColor = secondColor;
    constexpr uint32_t anyOutline = 0x7000;
    flags = loadFlags & anyOutline ? uint32_t(outline) : 0u;
    if (loadFlags & italic) flags |= italic;
    return LoadTrueType();
}

int Font::LoadTrueType() {
    constexpr int dotsPerInch = 96, pointsPerInch = 72, usualSize = 12;
    const int points = size != 0 ? size : usualSize;  // a caller that names only the file gives no size
    UtilityFontDescription description;
    description.height = -((points * dotsPerInch + pointsPerInch / 2) / pointsPerInch);
    description.weight = weight;
    description.italic = flags & italic;
    description.face = face;
    utilityFont = renderDevice->FindUtilityFont(description);
    if (!utilityFont) {
        utilityFont = UtilityFont::Create(description);
        if (utilityFont) renderDevice->AddUtilityFont(utilityFont);
    }
    if (utilityFont) return 0;
    SetEngineError(-1, "Error creating TrueType font %s", face.c_str());
    return -1;
}

int Font::LoadPicture(std::string_view file, uint32_t newColor) {
    const int format = flags & lowDepth ? rgb4444 : rgb8888;
    Texture::LoadOptions options;
    options.pixelFormat = format;
    options.levels = 1;
    options.flags =
        Texture::systemTexture | Texture::fullSize | Texture::uncompressed | Texture::formatAsGiven;
    Texture* const picture = LoadTexture(file, options);
    if (!picture) return -1;
    if (!ParseGrid(*picture)) {
        SetEngineError(-1, "No grid of characters in font %s", std::string(file).c_str());
        ReleaseTexture(picture);
        return -1;
    }
    constexpr uint32_t ownColors = 0xFFFFFFFF;
    SetColor(flags & deviceDrawn ? newColor : ownColors);
    texture = CreateTexture(face + "TEX", RenderDevice::RoundUpPowerOfTwo(picture->width),
                            RenderDevice::RoundUpPowerOfTwo(picture->height), format,
                            Texture::systemTexture | Texture::formatAsGiven);
    if (texture) picture->CopyRect({0, 0, picture->width, picture->height}, *texture, 0, 0, keyColor);
    ReleaseTexture(picture);
    return texture ? 0 : -1;
}

// Three pixels at the end of the second-last row tell the colours of the grid, the background and the ticks
// that end each character.
bool Font::ParseGrid(Texture& picture) {
    const int format = picture.pixelFormat;
    const bool wide = format == rgb888 || format == rgb8888 || format == rgbX888;
    if ((!wide && format != rgb4444 && format != rgb555 && format != rgb565) || picture.width < 4 ||
        picture.height < 4)
        return false;
    uint8_t* const data = picture.Lock();
    if (!data) return false;
    Pixels pixels(data, picture);
    const int width = picture.width, height = picture.height;
    const uint32_t grid = pixels.Get(width - 1, height - 2), background = pixels.Get(width - 2, height - 2),
                   tick = pixels.Get(width - 3, height - 2);
    if (wide && (grid == background || grid == tick || tick == background))
        SetEngineError(-2, "%s appear to be the same for font %s",
                       grid == background ? "Grid and background color"
                       : grid == tick     ? "Grid and cell tick color"
                                          : "Cell tick and background color",
                       name.c_str());

    cellWidth = 1;
    while (cellWidth < width && pixels.Get(cellWidth, 1) != grid) ++cellWidth;
    cellHeight = 1;
    while (cellHeight < height && pixels.Get(1, cellHeight) != grid) ++cellHeight;
    columns = width / cellWidth;
    rows = height / cellHeight;
    const int cells = std::min(columns * rows, int(glyphs.size()));
    characterLimit = cells + firstCharacter;
    const float fullWidth = float(RenderDevice::RoundUpPowerOfTwo(width));
    const float fullHeight = float(RenderDevice::RoundUpPowerOfTwo(height));
    for (int i = 0; i < cells; ++i) {
        Glyph& glyph = glyphs[size_t(i)];
        glyph.x = i % columns * cellWidth + 1;
        glyph.y = i / columns * cellHeight + 1;
        glyph.height = cellHeight - 1;
        const int inside = std::min(cellWidth - 1, width - glyph.x);
        while (glyph.width < inside && glyph.y < height && pixels.Get(glyph.x + glyph.width, glyph.y) != tick)
            ++glyph.width;
        if (glyph.width == inside) {
            glyph.width = cellWidth - 1;
            if (wide && i != cells - 1)
                SetEngineError(-2, "Cell tick mark not found for row %d col %d for font %s", glyph.x, glyph.y,
                               name.c_str());
        }
        glyph.su = float(glyph.x) / fullWidth;
        glyph.sv = float(glyph.y) / fullHeight;
        glyph.eu = float(glyph.x - 1 + cellWidth) / fullWidth;
        glyph.ev = float(glyph.y - 1 + cellHeight) / fullHeight;
    }
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (const uint32_t pixel = pixels.Get(x, y);
                pixel == grid || pixel == background || pixel == tick)
                pixels.Clear(x, y);
    picture.Unlock();
    picture.flags &= ~uint32_t(Texture::inStep);
    keyColor = wide                ? 0xFF000000
               : format == rgb555  ? background & 0x8000
               : format == rgb4444 ? background & 0xF000
                                   : 0;
    picture.colorKey = keyColor;
    return true;
}

// --- settings and measures ------------------------------------------------------------------------------

void Font::SetColor(uint32_t argb) {
    constexpr uint32_t alphaBlending = 0x20;
    color = argb;
    if (argb & 0xFF000000)
        blendFlags = alphaBlending;
    else
        blendFlags &= ~alphaBlending;
}

void Font::SetDrawLevel(int mode, int level) {
    constexpr int references[] = {191, 127, 63, 0, 8};
    drawMode = mode;
    if (level >= 0 && level < int(std::size(references))) alphaReference = references[level];
}

Font::Extent Font::GetTextExtent(std::string_view text, uint32_t drawFlags) const {
    const bool scaled = !(drawFlags & (scaledAdvance | unscaledSize));
    const float sx = scaled ? scaleX : 1, sy = scaled ? scaleY : 1;
    if (utilityFont) {
        const UtilityFont::Extent extent = utilityFont->Measure(text);
        return {int(float(extent.width) * sx), int(float(extent.height) * sy)};
    }
    int width = 0;
    while (!text.empty()) {
        const Glyph* const found = FindGlyph(TakeCharacter(text));
        if (!found) continue;
        const int glyph = found->width + (flags & glyphSized ? 1 : 0);
        width += drawFlags & scaledAdvance && !(drawFlags & unscaledSize)
                     ? int(std::lround(float(glyph) * scaleX))
                     : glyph;
    }
    return {int(float(width) * sx), int(float(cellHeight - 2) * sy)};
}

// Font pictures have the letters of Western Europe at most. Other letters are drawn without their accent, so
// that a Polish or Czech name stays whole.
const Font::Glyph* Font::FindGlyph(char32_t character) const {
    constexpr char32_t firstWithout = 0x100;
    constexpr std::string_view without =
        "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIiIiJjKkkLlLlLlLlLlNnNnNnnNn"
        "OoOoOoOoRrRrRrSsSsSsSsTtTtTtUuUuUuUuUuUuWwYyYZzZzZzs";
    if (character >= firstWithout && character - firstWithout < without.size())
        character = char32_t(without[character - firstWithout]);
    constexpr char32_t firstRomanian = 0x218;  // S and T with a comma below
    if (character >= firstRomanian && character < firstRomanian + 4)
        character = char32_t("SsTt"[character - firstRomanian]);
    const bool found = character >= char32_t(firstCharacter) && character < char32_t(characterLimit);
    return found ? &glyphs[size_t(character - firstCharacter)] : nullptr;
}

int Font::GetAdvance(const Glyph& glyph, uint32_t drawFlags) const {
    if (!(drawFlags & scaledAdvance)) return glyph.width;
    return int(float(glyph.width) * scaleX + (flags & glyphSized ? 0.0f : 0.5f));
}

// --- drawing --------------------------------------------------------------------------------------------

int Font::DrawText(std::string_view text, int x, int y, Texture* target, uint32_t drawFlags, float rotation) {
    if (text.empty()) return -2;
    if (utilityFont) {
        View& view = GetDefaultView();
        const bool elsewhere = target != renderDevice->GetRenderTarget();
        if (elsewhere) view.SetRenderTarget(target);
        view.Activate(elsewhere ? View::activateConstants | View::activateTarget | View::activateViewport
                                : View::activateConstants);
        const uint32_t before = flags;
        flags |= drawFlags;
        renderDevice->BeginScene();
        renderDevice->DrawFontText(*this, text, x, y, color, keyColor, rotation);
        flags = before;
        return 0;
    }
    if (!target || !texture || !target->Has(Texture::videoSurface | Texture::videoTexture)) return -1;
    return DrawQuads(text, x, y, *target, drawFlags);
}

int Font::DrawQuads(std::string_view text, int x, int y, Texture& target, uint32_t drawFlags) {
    constexpr int verticesOfQuad = 6;
    if (!shader) {
        shader = renderDevice->FindShader(glyphShaderName, true);
        if (!shader) return -1;
        ++shader->references;
    }
    if (renderDevice->flags & nullDevice) return 0;
    const VertexRange range = renderDevice->AllocDynamicVertices(
        nullptr, 0, int(text.size()) * verticesOfQuad, VertexKind::screenVertices);
    if (!range) return -1;
    ScreenVertex* const first =
        reinterpret_cast<ScreenVertex*>(range.buffer->data) + (range.first - range.buffer->lockStart);
    ScreenVertex* vertex = first;
    const bool sized = flags & glyphSized, scaledPlace = !(drawFlags & scaledAdvance);
    while (!text.empty()) {
        const Glyph* const found = FindGlyph(TakeCharacter(text));
        if (!found) continue;
        const Glyph& glyph = *found;
        const float w = float(sized ? glyph.width : cellWidth), h = float(sized ? glyph.height : cellHeight);
        const float left = (float(x) + 0.5f) * (scaledPlace ? scaleX : 1);
        const float top = (float(y) + 0.5f) * (scaledPlace ? scaleY : 1);
        const bool unscaled = drawFlags & unscaledSize;
        const float right = unscaled ? float(x) + w + 0.5f : left + w * scaleX;
        const float bottom = unscaled ? float(y) + h + 0.5f : top + h * scaleY;
        const auto add = [&](float px, float py, float u, float v) {
            *vertex = ScreenVertex();
            vertex->x = px, vertex->y = py;
            vertex->color = color;
            vertex->uvw[0][0] = u, vertex->uvw[0][1] = v;
            ++vertex;
        };
        add(left, top, glyph.su, glyph.sv);
        add(left, bottom, glyph.su, glyph.ev);
        add(right, bottom, glyph.eu, glyph.ev);
        add(right, bottom, glyph.eu, glyph.ev);
        add(right, top, glyph.eu, glyph.sv);
        add(left, top, glyph.su, glyph.sv);
        x += GetAdvance(glyph, drawFlags);
    }
    renderDevice->UnlockVertexBuffer(*range.buffer);
    if (&target != renderDevice->GetRenderTarget()) {
        View view;
        view.SetRenderTarget(&target);
        view.SetViewport(0, 0, float(target.width), float(target.height));
        view.SetClipPlanes(0.1f, 1);
        view.Activate(View::activateConstants | View::activateOrthographic | View::activateTarget |
                      View::activateViewport | View::activateProjection | View::activateView);
    }
    renderDevice->BeginScene();
    RenderDevice::TriangleDraw draw;
    draw.buffer = range.buffer;
    draw.firstVertex = range.first;
    draw.vertexCount = int(vertex - first);
    draw.shader = shader;
    draw.blendFlags = blendFlags;
    draw.alphaReference = uint32_t(alphaReference);
    if (draw.vertexCount > 0) renderDevice->DrawTexturedTriangles(draw, texture, textureFlags);
    return 0;
}

void Font::ReleaseDeviceObjects() {
    if (shader) renderDevice->ReleaseShader(shader);
    shader = nullptr;
}

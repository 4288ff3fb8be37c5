#include "render/truetypefont.h"

#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "platform/textface.h"
#include "render/renderdevice.h"

namespace {

using platform::TextFace;

std::unique_ptr<TextFace> OpenFontFile(const std::string& fileName, const TextFace::Style& style) {
    const auto file = MasOpenFile(fileName);
    if (!file || file->Size() == 0) return nullptr;
    auto face =
        TextFace::Open({}, {reinterpret_cast<const char*>(file->Data()), size_t(file->Size())}, style);
    if (!face) TRACE(1, "Could not load font \"%s\"", fileName.c_str());
    return face;
}

// A mod may bring its own font files. A font is found by the name of its file, or by the name that it gives
// itself.
std::unique_ptr<TextFace> OpenFace(const std::string& name, const TextFace::Style& style) {
    if (auto face = OpenFontFile(name + ".TTF", style)) return face;
    for (const FoundFile& file : MasFindFiles("*.?tf"))
        if (auto face = OpenFontFile(file.name, style); face && TextEqualNoCase(face->GetName(), name))
            return face;
    return TextFace::Open(name, {}, style);
}

}  // namespace

std::shared_ptr<UtilityFont> UtilityFont::Create(const UtilityFontDescription& description) {
    std::shared_ptr<UtilityFont> font(new UtilityFont);
    font->description = description;
    font->face =
        OpenFace(description.face,
                 {.height = description.height, .weight = description.weight, .italic = description.italic});
    return font->face ? font : nullptr;
}

UtilityFont::~UtilityFont() {
    if (texture && renderDevice) ReleaseTexture(texture);
}

int UtilityFont::GetLineHeight() const { return face->GetLineHeight(); }

char32_t TakeCharacter(std::string_view& text) {
    const auto byte = [&](size_t i) { return i < text.size() ? uint8_t(text[i]) : 0; };
    const uint8_t first = byte(0);
    const int extra = first >= 0xF0 && first < 0xF8 ? 3 : first >= 0xE0 ? 2 : first >= 0xC2 ? 1 : 0;
    char32_t character = extra ? first & (0x3F >> extra) : first;
    for (int i = 1; i <= extra; ++i) {
        if ((byte(size_t(i)) & 0xC0) != 0x80 || first >= 0xF8) {
            text.remove_prefix(1);
            return first;
        }
        character = character << 6 | (byte(size_t(i)) & 0x3F);
    }
    text.remove_prefix(size_t(extra) + 1);
    return character;
}

UtilityFont::Extent UtilityFont::Measure(std::string_view text) {
    Extent extent;
    if (text.empty()) return extent;
    while (!text.empty()) extent.width += GetGlyph(TakeCharacter(text)).advance;
    extent.height = GetLineHeight();
    return extent;
}

int UtilityFont::GetTextureSize() const {
    constexpr int rows = 16, least = 512, most = 4096;
    return std::clamp(RenderDevice::RoundUpPowerOfTwo(std::min(GetLineHeight(), most) * rows), least, most);
}

Texture* UtilityFont::GetTexture() {
    const int textureSize = GetTextureSize();
    if (texture || !renderDevice->GetD3DDevice()) return texture;
    texture = CreateTexture(
        FormatText("%s %d %d", description.face.c_str(), description.height, description.weight), textureSize,
        textureSize, rgb8888, Texture::systemTexture | Texture::fullSize);
    glyphs.clear();
    nextX = nextY = rowHeight = 0;
    return texture;
}

const UtilityFont::Glyph& UtilityFont::GetGlyph(char32_t character) {
    const auto known = glyphs.find(character);
    if (known != glyphs.end()) return known->second;
    const platform::TextFace::Glyph drawn = face->LoadGlyph(character);
    Glyph& glyph = glyphs[character];
    glyph.left = drawn.left, glyph.top = drawn.top, glyph.advance = drawn.advance;
    const int textureSize = GetTextureSize();
    if (nextX + drawn.width + 1 > textureSize) nextX = 0, nextY += rowHeight + 1, rowHeight = 0;
    if (!texture) return glyph;
    if (nextY + drawn.height > textureSize || drawn.width >= textureSize) {
        TRACE(1, "Font %s has no room left for character %u", description.face.c_str(), unsigned(character));
        return glyph;  // the text has a gap there
    }
    glyph.x = nextX, glyph.y = nextY;
    glyph.width = drawn.width, glyph.height = drawn.height;
    nextX += drawn.width + 1;
    rowHeight = std::max(rowHeight, drawn.height);
    if (uint8_t* pixels = texture->Lock(Texture::systemTexture)) {
        for (int y = 0; y < glyph.height; ++y) {
            auto* row = reinterpret_cast<uint32_t*>(pixels + (glyph.y + y) * texture->pitch) + glyph.x;
            for (int x = 0; x < glyph.width; ++x)
                row[x] = uint32_t(drawn.coverage[size_t(y * glyph.width + x)]) << 24 | 0xFFFFFF;
        }
        texture->Unlock(Texture::systemTexture);
    }
    texture->flags &= ~uint32_t(Texture::inStep);
    return glyph;
}

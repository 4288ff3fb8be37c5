// Text in TrueType fonts, drawn at once, with its outline.
#include <cmath>

#include "foundation/text.h"
#include "render/font.h"
#include "render/renderdevice.h"

int RenderDevice::AddUtilityFont(std::shared_ptr<UtilityFont> font) {
    if (!drawing) return 0;
    if (std::find(utilityFonts.begin(), utilityFonts.end(), font) != utilityFonts.end()) return -2;
    utilityFonts.push_back(std::move(font));
    return 0;
}

std::shared_ptr<UtilityFont> RenderDevice::FindUtilityFont(const UtilityFontDescription& wanted) const {
    for (const auto& font : utilityFonts) {
        const UtilityFontDescription& has = font->GetDescription();
        if (TextEqualNoCase(has.face, wanted.face) && has.height == wanted.height &&
            has.italic == wanted.italic && has.levels == wanted.levels && has.weight == wanted.weight)
            return font;
    }
    return nullptr;
}

void RenderDevice::DrawFontText(const Font& font, std::string_view text, int x, int y, uint32_t color,
                                uint32_t outline, float rotation) {
    UtilityFont* utility = font.GetUtilityFont();
    if (!drawing || !utility || text.empty()) return;
    Texture* texture = utility->GetTexture();
    if (!texture) return;
    if (!color) color = font.color;
    if (!outline) outline = font.keyColor;

    const float cosine = std::cos(rotation), sine = std::sin(rotation);
    const auto textureSize = float(utility->GetTextureSize());
    Shader* const shader = FindShader("L0SCREENT0", true);
    const auto draw = [&](int offsetX, int offsetY, uint32_t textColor) {
        const VertexRange range = AllocDynamicVertices(nullptr, 0, int(text.size()) * 6, screenVertices);
        if (!range || !range.buffer->data) return;
        auto* out =
            reinterpret_cast<ScreenVertex*>(range.buffer->data) + (range.first - range.buffer->lockStart);
        int count = 0, pen = 0;
        for (std::string_view rest = text; !rest.empty();) {
            const UtilityFont::Glyph& glyph = utility->GetGlyph(TakeCharacter(rest));
            const float left = float(pen + glyph.left + offsetX), top = float(glyph.top + offsetY);
            pen += glyph.advance;
            if (glyph.width == 0) continue;
            for (const auto& [column, row] : {std::pair(0, 0), {0, 1}, {1, 1}, {1, 1}, {1, 0}, {0, 0}}) {
                const float px = (left + float(column * glyph.width)) * font.scaleX;
                const float py = (top + float(row * glyph.height)) * font.scaleY;
                ScreenVertex vertex;
                vertex.x = float(x) + px * cosine - py * sine - 0.5f;
                vertex.y = float(y) + px * sine + py * cosine - 0.5f;
                vertex.color = textColor;
                vertex.uvw[0][0] = float(glyph.x + column * glyph.width) / textureSize;
                vertex.uvw[0][1] = float(glyph.y + row * glyph.height) / textureSize;
                out[count++] = vertex;
            }
        }
        UnlockVertexBuffer(*range.buffer);
        if (count == 0) return;
        constexpr uint32_t blended = 0x20, clamped = 0xC00;  // flags of the draw and of its texture
        DrawTexturedTriangles({.buffer = range.buffer,
                               .firstVertex = range.first,
                               .vertexCount = count,
                               .shader = shader,
                               .blendFlags = blended,
                               .alphaReference = 1},
                              texture, clamped);
    };
    if (outline && (font.flags & Font::outline)) {
        constexpr int largeHeight = 24;
        const int d = std::abs(utility->GetDescription().height) > largeHeight ? 2 : 1;
        for (const auto& [dx, dy] : {std::pair(-d, 0), {d, 0}, {0, d}, {0, -d}}) draw(dx, dy, outline);
    }
    draw(0, 0, color);
}

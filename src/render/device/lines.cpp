// Lines, boxes and TrueType text, drawn at once.
#include <cmath>

#include "foundation/text.h"
#include "render/font.h"
#include "render/renderdevice.h"
#include "scene/view.h"

using platform::Primitive;
using platform::RenderState;

namespace {

constexpr uint32_t everything = View::activateView | View::activateProjection | View::activateViewport |
                                View::activateTarget | View::activateConstants;

// Vertices at the place where a dynamic buffer was locked for `count` of them.
template <class Vertex>
std::span<Vertex> LockDynamic(VertexBuffer& buffer, int count) {
    renderDevice->LockVertexBuffer(buffer, 0, count, buffer.kinds);
    if (!buffer.data) return {};
    return {reinterpret_cast<Vertex*>(buffer.data), size_t(count)};
}

uint32_t ColorOf(uint32_t given, uint32_t own) { return given == ownLineColors ? own : given; }

}  // namespace

// --- lines ----------------------------------------------------------------------------------------

void RenderDevice::BeginLines(VertexBuffer& buffer, const Shader* shader, View* view) {
    GetTextureStage(0).SetColorMode(ColorPreset::disabled);
    SetBlendMode(gouraudShading, 0, blendAlphaReference);
    SetTransform(platform::TransformKind::world, Matrix44());
    const ShaderPass pass = shader ? SelectShaderPass(*shader, 0) : ShaderPass();
    if (!shader) SetVertexShader(nullptr), SetPixelShader(nullptr);
    SetVertexBuffers(&buffer);
    if (pass.vertex) ApplyVertexConstants(*pass.vertex, view, nullptr);
}

void RenderDevice::DrawWorldLines(View* view, Texture* target, std::span<const ScreenLine> lines,
                                  uint32_t color) {
    if (!drawing || !lineBuffer) return;
    BeginScene();
    if (view) view->Activate(everything);
    SetRenderTarget(target, view);
    BeginLines(*lineBuffer, FindShader("L2DEFAULT", true), view ? view : currentView);
    while (!lines.empty()) {
        const size_t count = std::min(lines.size(), size_t(lineBuffer->capacity / 2));
        const auto vertices = LockDynamic<WorldVertex>(*lineBuffer, int(count) * 2);
        for (size_t i = 0; i < vertices.size(); ++i) {
            const ScreenLine& line = lines[i / 2];
            WorldVertex vertex;
            vertex.position = i % 2 ? line.to : line.from;
            vertex.color = ColorOf(color, i % 2 ? line.toColor : line.fromColor);
            vertices[i] = vertex;
        }
        const int first = lineBuffer->lockStart;
        UnlockVertexBuffer(*lineBuffer);
        if (vertices.empty()) return;
        drawing->Draw(Primitive::lines, first, int(count));
        lines = lines.subspan(count);
    }
}

void RenderDevice::DrawWorldLine(View* view, Texture* target, const Vec3& from, const Vec3& to,
                                 uint32_t color) {
    const ScreenLine line{from, to, color, color};
    DrawWorldLines(view, target, {&line, 1}, color);
}

void RenderDevice::DrawScreenLines(Texture* target, std::span<const ScreenLine> lines, uint32_t color) {
    if (!drawing || !screenLineBuffer) return;
    currentTarget = nullptr;
    SetRenderTarget(target);
    BeginScene();
    SetRenderState(RenderState::depthTest, 0u);
    while (!lines.empty()) {
        const size_t count = std::min(lines.size(), size_t(screenLineBuffer->capacity / 2));
        const auto vertices = LockDynamic<ScreenVertex>(*screenLineBuffer, int(count) * 2);
        for (size_t i = 0; i < vertices.size(); ++i) {
            const ScreenLine& line = lines[i / 2];
            const Vec3& place = i % 2 ? line.to : line.from;
            ScreenVertex vertex;
            vertex.x = place.x, vertex.y = place.y;
            vertex.color = ColorOf(color, i % 2 ? line.toColor : line.fromColor);
            vertices[i] = vertex;
        }
        const int first = screenLineBuffer->lockStart;
        UnlockVertexBuffer(*screenLineBuffer);
        if (vertices.empty()) break;
        BeginLines(*screenLineBuffer, screenLineShader, nullptr);
        drawing->Draw(Primitive::lines, first, int(count));
        lines = lines.subspan(count);
    }
    SetRenderState(RenderState::depthTest, depthTestDefault);
}

void RenderDevice::DrawScreenLine(Texture* target, const Vec3& from, const Vec3& to, uint32_t color) {
    const ScreenLine line{from, to, color, color};
    DrawScreenLines(target, {&line, 1}, color);
}

void RenderDevice::DrawBox(Texture* target, const Vec3 (&corners)[8], bool faces) {
    if (!drawing || !lineBuffer || !boxEdges) return;
    SetRenderTarget(target);
    GetTextureStage(1).Disable();
    GetSampler(0).ClearTexture();
    GetSampler(1).ClearTexture();
    BeginLines(*lineBuffer, FindShader("L2DEFAULT", true), currentView);
    const auto edgeVertices = LockDynamic<WorldVertex>(*lineBuffer, 8);
    for (uint32_t i = 0; i < edgeVertices.size(); ++i) {
        WorldVertex vertex;
        vertex.position = corners[i];
        // Each corner has its own colour, from black to white.
        vertex.color = 0xFF000000 | (i & 4 ? 0xFF0000 : 0) | (i & 2 ? 0xFF00 : 0) | (i & 1 ? 0xFF : 0);
        edgeVertices[i] = vertex;
    }
    const int firstCorner = lineBuffer->lockStart;
    UnlockVertexBuffer(*lineBuffer);
    if (edgeVertices.empty()) return;
    SetIndexBuffer(boxEdges);
    drawing->DrawIndexed(Primitive::lines, firstCorner, 8, 0, 12);
    if (!faces) return;

    constexpr uint8_t triangles[36] = {2, 1, 0, 0, 3, 2, 2, 3, 7, 7, 6, 2, 5, 6, 7, 7, 4, 5,
                                       1, 5, 4, 4, 0, 1, 6, 5, 1, 1, 2, 6, 3, 0, 4, 4, 7, 3};
    constexpr uint32_t glass = 0x40808080;
    const auto faceVertices = LockDynamic<WorldVertex>(*lineBuffer, 36);
    for (size_t i = 0; i < faceVertices.size(); ++i) {
        WorldVertex vertex;
        vertex.position = corners[triangles[i]];
        vertex.color = glass;
        faceVertices[i] = vertex;
    }
    const int firstFace = lineBuffer->lockStart;
    UnlockVertexBuffer(*lineBuffer);
    const uint32_t depthTestBefore = GetRenderState(RenderState::depthTest);
    SetRenderState(RenderState::depthTest, 0u);
    SetBlendMode(gouraudShading | alphaBlending, translucentBlend, blendAlphaReference);
    if (!faceVertices.empty()) drawing->Draw(Primitive::triangles, firstFace, 12);
    SetBlendMode(gouraudShading, 0, blendAlphaReference);
    SetRenderState(RenderState::depthTest, depthTestBefore);
}

// --- text -----------------------------------------------------------------------------------------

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

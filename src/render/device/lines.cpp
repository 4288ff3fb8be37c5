// Lines and boxes, drawn at once.
#include "render/engine.h"
#include "render/renderdevice.h"
#include "scene/view.h"

using platform::Primitive;
using platform::RenderState;

namespace {

// The parts of a view that DrawWorldLines asks it to activate in one go, before the render target
// is set.
constexpr uint32_t everything = View::activateView | View::activateProjection | View::activateViewport |
                                View::activateTarget | View::activateConstants;

// Locks a dynamic buffer for `count` vertices, and gives the place to write them to.
template <class Vertex>
std::span<Vertex> LockDynamic(VertexBuffer& buffer, int count) {
    // The buffer's own kinds are passed on, so Vertex has to be the layout the buffer was made
    // for. The vertices need not land at 0: callers read lockStart to learn where they did.
    renderDevice->LockVertexBuffer(buffer, 0, count, buffer.kinds);
    // A failed lock gives an empty span. The callers' filling loops then run zero times, and their
    // test for empty() skips the draw.
    if (!buffer.data) return {};
    return {reinterpret_cast<Vertex*>(buffer.data), size_t(count)};
}

// ownLineColors is a marker, not a colour: with it each end of a line keeps the colour stored
// there, while any other value replaces both.
uint32_t ColorOf(uint32_t given, uint32_t own) { return given == ownLineColors ? own : given; }

}  // namespace

// Sets up what the line and box methods share, just before they draw. The view is used for nothing
// but the vertex constants of the shader.
void RenderDevice::BeginLines(VertexBuffer& buffer, const Shader* shader, View* view) {
    GetTextureStage(0).SetColorMode(ColorPreset::disabled);
    SetBlendMode(gouraudShading, 0, blendAlphaReference);
    // The vertices come already placed, so a world matrix left by an earlier draw would shift
    // them.
    SetTransform(platform::TransformKind::world, Matrix44());
    const ShaderPass pass = shader ? SelectShaderPass(*shader, 0) : ShaderPass();
    // Without a shader both stages are emptied, or the shaders of the last draw would stay bound.
    if (!shader) SetVertexShader(nullptr), SetPixelShader(nullptr);
    SetVertexBuffers(&buffer);
    if (pass.vertex) ApplyVertexConstants(*pass.vertex, view, nullptr);
}

// Draws in batches: each turn locks the dynamic buffer, writes two vertices for each line,
// unlocks, draws, and cuts the drawn lines from the front of the span.
void RenderDevice::DrawWorldLines(View* view, Texture* target, std::span<const ScreenLine> lines,
                                  uint32_t color) {
    if (!drawing || !lineBuffer) return;
    BeginScene();
    if (view) view->Activate(everything);
    // Set after the view has been activated, target included, so that the target passed in is
    // applied last.
    SetRenderTarget(target, view);
    BeginLines(*lineBuffer, FindShader("L2DEFAULT", true), view ? view : currentView);
    while (!lines.empty()) {
        // A line takes two vertices: a capacity of 1000 holds 500 lines, so 1200 lines are drawn
        // as 500, 500 and 200.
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
        // Without a lock this batch and the rest are given up; repeating the turn would not
        // shorten the span.
        if (vertices.empty()) return;
        // The count is in lines, not in vertices.
        drawing->Draw(Primitive::lines, first, int(count));
        lines = lines.subspan(count);
    }
}

void RenderDevice::DrawWorldLine(View* view, Texture* target, const Vec3& from, const Vec3& to,
                                 uint32_t color) {
    // Both ends get the colour too, so ColorOf gives the same answer even if it equals
    // ownLineColors.
    const ScreenLine line{from, to, color, color};
    DrawWorldLines(view, target, {&line, 1}, color);
}

// Batches like DrawWorldLines, but takes just x and y from the ends and keeps the depth test off
// throughout, so depth hides no part of a line.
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
        // Leaves the loop rather than the method, because the depth test must still be switched
        // back below.
        if (vertices.empty()) break;
        BeginLines(*screenLineBuffer, screenLineShader, nullptr);
        drawing->Draw(Primitive::lines, first, int(count));
        lines = lines.subspan(count);
    }
    // This is the device's default, not the value found on entry; a caller with another depth test
    // has to set it again.
    SetRenderState(RenderState::depthTest, depthTestDefault);
}

void RenderDevice::DrawScreenLine(Texture* target, const Vec3& from, const Vec3& to, uint32_t color) {
    const ScreenLine line{from, to, color, color};
    DrawScreenLines(target, {&line, 1}, color);
}

// The order of the corners matters: 0 to 3 go round one side, 4 to 7 round the opposite one, and
// corner i + 4 is joined to corner i. The triangles below rely on it.
void RenderDevice::DrawBox(Texture* target, const Vec3 (&corners)[8], bool faces) {
    if (!drawing || !lineBuffer || !boxEdges) return;
    SetRenderTarget(target);
    GetTextureStage(1).Disable();
    GetSampler(0).ClearTexture();
    GetSampler(1).ClearTexture();
    BeginLines(*lineBuffer, FindShader("L2DEFAULT", true), currentView);
    const auto edgeVertices = LockDynamic<WorldVertex>(*lineBuffer, 8);
    // The bits of the corner's number switch the channels: 5 is binary 101, so red and blue are
    // full and the colour is 0xFFFF00FF.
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
    // Eight corners serve twelve edges. The indices in boxEdges stay the same for each box, and
    // firstCorner shifts them to where the lock landed.
    drawing->DrawIndexed(Primitive::lines, firstCorner, 8, 0, 12);
    if (!faces) return;

    // Two triangles for each of the six sides, so 36 corner numbers.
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
    // Kept so that the faces can be drawn without a depth test and the caller's setting put back
    // afterwards.
    const uint32_t depthTestBefore = GetRenderState(RenderState::depthTest);
    SetRenderState(RenderState::depthTest, 0u);
    SetBlendMode(gouraudShading | alphaBlending, translucentBlend, blendAlphaReference);
    // A failed lock skips just the draw, so that the blend mode and depth test are still restored.
    if (!faceVertices.empty()) drawing->Draw(Primitive::triangles, firstFace, 12);
    SetBlendMode(gouraudShading, 0, blendAlphaReference);
    SetRenderState(RenderState::depthTest, depthTestBefore);
}

namespace {

// Cuts a line to the part that lies within a picture of this size; false when nothing does.
bool ClipLine(ScreenLine& line, float width, float height) {
    // The start is copied because line.from is overwritten below before the new line.to is worked
    // out from it.
    const Vec3 from = line.from, direction = line.to - line.from;
    // The visible part, as fractions of the line. Each cut can only raise start or lower end, so
    // once start passes end nothing is left.
    float start = 0, end = 1;
    const auto cut = [&](float place, float slope, float limit) {
        // Keeps the part of the line where distance + rate * t is at least 0. The line runs from t = 0 to t =
        // 1.
        const auto keep = [&](float distance, float rate) {
            // The line runs parallel to this border, so it is wholly inside or outside; this also
            // avoids dividing by zero.
            if (rate == 0) return distance >= 0;
            // The place where the line crosses the border. With a rising distance it enters there,
            // with a falling one it leaves. For x from -50 to 150 and a width of 100, the
            // crossings are 0.25 and 0.75, which leaves x from 0 to 100.
            const float t = -distance / rate;
            if (rate > 0)
                start = std::max(start, t);
            else
                end = std::min(end, t);
            return start <= end;
        };
        // The near border asks for place >= 0, the far one for place <= limit. Distance to the far
        // one shrinks as place grows, hence the negated slope.
        return keep(place, slope) && keep(limit - place, -slope);
    };
    if (!cut(from.x, direction.x, width) || !cut(from.y, direction.y, height)) return false;
    line.from = from + direction * start;
    line.to = from + direction * end;
    return true;
}

}  // namespace

void DrawScreenRects(Texture& target, std::span<const ScreenLine> lines, uint32_t color) {
    if (!renderDevice || !target.Has(Texture::renderTarget)) return;
    std::vector<ScreenLine> visible;
    // Taken by value, since ClipLine changes its line and the caller's must stay whole. The limit
    // is the last pixel: x goes up to 255 in a target 256 wide.
    for (ScreenLine line : lines)
        if (ClipLine(line, float(target.width - 1), float(target.height - 1))) visible.push_back(line);
    if (!visible.empty()) renderDevice->DrawScreenLines(&target, visible, color);
}

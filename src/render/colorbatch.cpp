#include "render/colorbatch.h"

#include <algorithm>
#include <span>

#include "render/polygon.h"
#include "scene/view.h"

namespace {

void SortFarToNear(std::vector<ColorTriangle>& triangles, const View& view) {
    for (ColorTriangle& triangle : triangles) {
        triangle.depth = 0;
        for (const Vec3& corner : triangle.corners) triangle.depth += (corner - view.eyePoint).Length();
    }
    std::erase_if(triangles, [](const ColorTriangle& triangle) { return !std::isfinite(triangle.depth); });
    std::ranges::stable_sort(triangles, std::greater(), &ColorTriangle::depth);
}

void DrawTriangles(std::span<const ColorTriangle> triangles, View& view, Texture* target) {
    constexpr size_t mostAtOnce = 1024;
    Polygon* const polygon = CreatePolygon(Polygon::world, nullptr, Polygon::alphaBlended);
    if (!polygon) return;
    polygon->flags |= Polygon::triangleList;
    polygon->SetLayerShaderByName(renderDevice->FindShader("L2DEFAULT", true), {});
    polygon->AllocateVertices(Polygon::world, int(3 * mostAtOnce));
    while (!triangles.empty()) {
        const std::span<const ColorTriangle> chunk = triangles.first(std::min(triangles.size(), mostAtOnce));
        triangles = triangles.subspan(chunk.size());
        polygon->ResetVertexCount();
        for (int n = 0; const ColorTriangle& triangle : chunk)
            for (size_t i = 0; i < triangle.corners.size(); ++i) {
                const Vec3& corner = triangle.corners[i];
                polygon->SetWorldVertex(n++, corner.x, corner.y, corner.z, 0, 0, triangle.colors[i]);
            }
        if (polygon->Draw(target, &view) != 0) break;
    }
    DestroyPolygon(polygon);
}

void DrawRect(const ColorRect& rect, Texture* target) {
    Polygon* const polygon = CreatePolygon(Polygon::screen, nullptr, Polygon::alphaBlended);
    if (!polygon) return;
    const auto left = float(rect.pixels.left), right = float(rect.pixels.right);
    const auto top = float(rect.pixels.top), bottom = float(rect.pixels.bottom);
    polygon->SetScreenVertex(0, left, top, 0, 0, 0, rect.color);
    polygon->SetScreenVertex(1, left, bottom, 0, 0, 0, rect.color);
    polygon->SetScreenVertex(2, right, bottom, 0, 0, 0, rect.color);
    polygon->SetScreenVertex(3, right, top, 0, 0, 0, rect.color);
    std::ignore = polygon->Draw(target, nullptr);
    DestroyPolygon(polygon);
}

}  // namespace

void AddColorBox(const std::array<Vec3d, 8>& corners, uint32_t color) {
    for (size_t from = 0; from < corners.size(); ++from)
        for (const size_t side : {1u, 2u, 4u})
            if (!(from & side)) AddColorLine(corners[from], corners[from | side], color);
}

void FlushColorBatch(View& view, Texture* target) {
    if (renderDevice) {
        if (!colorBatch.empty()) renderDevice->DrawWorldLines(&view, target, colorBatch, ownLineColors);
        SortFarToNear(colorBatchTriangles, view);
        if (!colorBatchTriangles.empty()) DrawTriangles(colorBatchTriangles, view, target);
        for (const ColorRect& rect : colorBatchRects) DrawRect(rect, target);
        if (!colorBatchScreenLines.empty())
            renderDevice->DrawScreenLines(target, colorBatchScreenLines, ownLineColors);
    }
    colorBatch.clear();
    colorBatchTriangles.clear();
    colorBatchRects.clear();
    colorBatchScreenLines.clear();
}

// What development displays collect during a frame, beside the lines of `colorBatch`. `FlushColorBatch` draws
// and forgets all of it: world lines, triangles from far to near, screen rectangles, screen lines.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "platform/rect.h"
#include "render/engine.h"

using ColorLine = ScreenLine;  // 0xRRGGBB at each end

struct ColorTriangle {  // seen from one side only
    std::array<Vec3, 3> corners;
    std::array<uint32_t, 3> colors{};  // ARGB
    float depth = 0;                   // found as it is drawn
};

struct ColorRect {
    platform::Rect pixels;
    uint32_t color = 0;  // ARGB
};

inline std::vector<ColorTriangle> colorBatchTriangles;
inline std::vector<ColorRect> colorBatchRects;
inline std::vector<ColorLine> colorBatchScreenLines;

inline void AddColorLine(const Vec3d& from, const Vec3d& to, uint32_t fromColor, uint32_t toColor) {
    colorBatch.push_back({Vec3(from), Vec3(to), fromColor, toColor});
}
inline void AddColorLine(const Vec3d& from, const Vec3d& to, uint32_t color) {
    AddColorLine(from, to, color, color);
}
inline void AddColorTriangle(const std::array<Vec3d, 3>& corners, const std::array<uint32_t, 3>& colors) {
    colorBatchTriangles.push_back({{Vec3(corners[0]), Vec3(corners[1]), Vec3(corners[2])}, colors});
}

// The edges of a box. Bits 0, 1 and 2 of a corner's index tell its side in the three directions.
void AddColorBox(const std::array<Vec3d, 8>& corners, uint32_t color);

/*
 * Turns a share of a range into textured quads in pixels, for needles and for bars. A needle gauge
 * takes its size from the loaded texture, so LoadNeedles has to come before Place; after that
 * SetValue stores the share and Draw works out the corners anew. A bar gauge stores no value: each
 * Draw is given the share and finds the piece of the picture that belongs to it.
 */
#include "world/cockpit/gauges.h"

#include <cmath>
#include <numbers>

#include "foundation/units.h"
#include "render/polygon.h"
#include "render/textures/texture.h"

// --- needles --------------------------------------------------------------------------------------

void NeedleGauge::LoadNeedles(std::string_view needleFile, std::string_view peakFile) {
    // A needle without a texture gets no polygon either, and that is what Draw tests.
    for (const auto& [one, file] : {std::pair(&needle, needleFile), {&peakNeedle, peakFile}}) {
        one->texture = LoadFlatTexture(file);
        one->polygon = one->texture ? CreateQuads(one->texture.get()) : nullptr;
    }
}

// Both needles share this size, which comes from the main needle's texture alone. A width of 64 at
// scale 0.5 gives 32; a result of 0 leaves the old size.
void NeedleGauge::Place(PixelPoint newPivot, FlatPoint scale) {
    pivot = newPivot;
    if (!needle.texture) return;
    if (const int width = RoundToPixel(float(needle.texture->width) * scale.x); width > 0) size.x = width;
    if (const int height = RoundToPixel(float(needle.texture->height) * scale.y); height > 0) size.y = height;
}

// The peak takes in the value being replaced, not the new one, so it lags by one call; Draw makes
// up for that with the larger of the two.
void NeedleGauge::SetValue(float fraction) {
    peak = std::max(peak, value);
    value = std::clamp(fraction, 0.0f, 1.0f);
}

// Angles grow counter-clockwise, so a clockwise sweep is subtracted. From 210 to 330 the clockwise
// way is 360 - 120 = 240 degrees, and half of the range points to 210 - 120 = 90, straight up.
// Counter-clockwise the sweep is 120, and half gives 270.
float NeedleGauge::GetAngle(float fraction) const {
    const float clockwiseSweep =
        startAngle > endAngle ? startAngle - endAngle : 360 - (endAngle - startAngle);
    return startAngle + fraction * (clockwise ? -clockwiseSweep : 360 - clockwiseSweep);
}

void NeedleGauge::Draw(const Needle& one, float fraction, Texture* target) const {
    constexpr FlatPoint corners[verticesOfQuad] = {{0, 0}, {0, 1}, {1, 1}, {1, 1}, {1, 0}, {0, 0}};
    if (!one.polygon) return;
    const float angle = GetAngle(fraction) * radiansPerDegreeF;
    const float sine = std::sin(angle), cosine = std::cos(angle);
    for (int vertex = 0; const auto& [u, v] : corners) {
        // `along` runs towards the needle's tip, `across` to its right. Screen y grows downwards,
        // hence the minus for `along` below: at 90 degrees the picture stands upright.
        const float across = (u - 0.5f) * float(size.x), along = (0.5f - v) * float(size.y);
        one.polygon->SetScreenVertex(vertex++, float(pivot.x) + along * cosine + across * sine,
                                     float(pivot.y) - along * sine + across * cosine, 0, u, v, opaqueWhite);
    }
    DrawFlat(one.polygon, target);
}

void NeedleGauge::Draw(Texture* target) const {
    // The peak goes first so that the needle lies over it.
    Draw(peakNeedle, std::max(peak, value), target);
    Draw(needle, value, target);
}

// --- bars -----------------------------------------------------------------------------------------

BarGauge::BarGauge(std::string_view textureFile, const FlatRect& pixels, std::vector<FlatPoint> points)
    : texture(LoadFlatTexture(textureFile)), screen(pixels), path(std::move(points)) {
    if (texture) polygon = CreateQuads(texture.get());
}

// The share picks one of the path's points, without blending between them: of 11 points, 0.5 picks
// number 5. An empty path gives empty rectangles.
BarGauge::Shown BarGauge::GetShownPart(float fraction) const {
    if (path.empty()) return {};
    const auto spanTo = [&](const FlatPoint& to) {
        const FlatPoint& from = path.front();
        return FlatRect{std::min(from.x, to.x), std::min(from.y, to.y), std::fabs(to.x - from.x),
                        std::fabs(to.y - from.y)};
    };
    const int last = int(path.size()) - 1;
    const FlatRect whole = spanTo(path.back());
    const FlatRect part = spanTo(path[size_t(std::clamp(ToPixel(fraction * float(last)), 0, last))]);
    // Along an axis on which the path does not move, all of the picture is shown.
    const float across = whole.width > 0 ? part.width / whole.width : 1;
    const float down = whole.height > 0 ? part.height / whole.height : 1;
    // A path that runs right or down keeps the picture's start in view. One that runs left from x
    // = 100 to 0 has its part at x = 50 when halfway, so the shown piece starts at 1 - 0.5 of the
    // width.
    const bool fromCorner = part.x == whole.x && part.y == whole.y;
    return {screen.Part({fromCorner ? 0 : 1 - across, fromCorner ? 0 : 1 - down, across, down}), part};
}

void BarGauge::Draw(float fraction, Texture* target) const {
    if (!polygon) return;
    const Shown shown = GetShownPart(fraction);
    // The one quad is rewritten at each draw, so nothing of the last value remains.
    SetQuad(*polygon, 0, shown.screen, ToTextureCoordinates(shown.texels, texture.get()), opaqueWhite);
    DrawFlat(polygon, target);
}

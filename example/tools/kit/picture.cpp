#include "kit/picture.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <stdexcept>

#include "foundation/bytestream.h"
#include "foundation/smartfile.h"

Paint Mix(const Paint& from, const Paint& to, float part) {
    const auto mix = [&](float a, float b) { return a + (b - a) * part; };
    return {mix(from.r, to.r), mix(from.g, to.g), mix(from.b, to.b), mix(from.a, to.a)};
}

Paint operator*(const Paint& paint, float light) {
    return {paint.r * light, paint.g * light, paint.b * light, paint.a};
}

float Smooth(float from, float to, float value) {
    const float t = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

float Chance(int x, int y, int seed) {
    uint32_t n = uint32_t(x) * 374761393u + uint32_t(y) * 668265263u + uint32_t(seed) * 2246822519u;
    n = (n ^ n >> 13) * 1274126177u;
    return float((n ^ n >> 16) & 0xFFFF) / 65535;
}

float Noise(float x, float y, int period, int octaves, int seed) {
    float sum = 0, weight = 0.5f, total = 0;
    for (int octave = 0; octave < octaves; ++octave) {
        const float fx = std::floor(x), fy = std::floor(y);
        const auto wrap = [&](int n) { return ((n % period) + period) % period; };
        const int x0 = wrap(int(fx)), y0 = wrap(int(fy)), x1 = wrap(x0 + 1), y1 = wrap(y0 + 1);
        const float u = Smooth(0, 1, x - fx), v = Smooth(0, 1, y - fy);
        const float top = std::lerp(Chance(x0, y0, seed + octave), Chance(x1, y0, seed + octave), u);
        const float bottom = std::lerp(Chance(x0, y1, seed + octave), Chance(x1, y1, seed + octave), u);
        sum += weight * std::lerp(top, bottom, v);
        total += weight;
        weight /= 2, x *= 2, y *= 2, period *= 2;
    }
    return sum / total;
}

void Picture::Fill(const std::function<Paint(float, float)>& painter) {
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x)
            At(x, y) = painter((float(x) + 0.5f) / float(w), (float(y) + 0.5f) / float(h));
}

void Picture::Blend(int x, int y, const Paint& paint, float cover) {
    if (x < 0 || y < 0 || x >= w || y >= h || cover <= 0) return;
    Paint& pixel = At(x, y);
    const float alpha = pixel.a;
    pixel = Mix(pixel, paint, std::min(cover, 1.0f) * paint.a);
    pixel.a = std::max(alpha, std::min(cover, 1.0f) * paint.a);
}

void Picture::Rect(float left, float top, float right, float bottom, const Paint& paint) {
    for (int y = int(top * float(h)); y < int(bottom * float(h)); ++y)
        for (int x = int(left * float(w)); x < int(right * float(w)); ++x) Blend(x, y, paint, 1);
}

void Picture::Disc(float cx, float cy, float radius, const Paint& paint) {
    const float px = cx * float(w), py = cy * float(h), r = radius * float(h);
    for (int y = int(py - r) - 1; y <= int(py + r) + 1; ++y)
        for (int x = int(px - r) - 1; x <= int(px + r) + 1; ++x)
            Blend(x, y, paint, r + 0.5f - std::hypot(float(x) + 0.5f - px, float(y) + 0.5f - py));
}

void Picture::Line(float x0, float y0, float x1, float y1, float width, const Paint& paint) {
    const float dx = x1 - x0, dy = y1 - y0, squared = std::max(dx * dx + dy * dy, 1e-6f), half = width / 2;
    for (int y = int(std::min(y0, y1) - half) - 1; y <= int(std::max(y0, y1) + half) + 1; ++y) {
        for (int x = int(std::min(x0, x1) - half) - 1; x <= int(std::max(x0, x1) + half) + 1; ++x) {
            const float px = float(x) + 0.5f - x0, py = float(y) + 0.5f - y0;
            const float t = std::clamp((px * dx + py * dy) / squared, 0.0f, 1.0f);
            Blend(x, y, paint, half + 0.5f - std::hypot(px - t * dx, py - t * dy));
        }
    }
}

namespace {

// Strokes on a grid 4 wide and 6 high, each from x, y to x, y.
constexpr std::string_view letters[] = {
    "0620 2046 1434",
    "0006 0030 3041 4142 4233 0333 3344 4445 4536 3606",
    "4130 3010 1001 0105 0516 1636 3645",
    "0006 0020 2042 4244 4426 2606",
    "4000 0006 0646 0333",
    "4000 0006 0333",
    "4130 3010 1001 0105 0516 1636 3645 4543 4323",
    "0006 4046 0343",
    "2026 1030 1636",
    "4045 4536 3616 1605",
    "0006 4003 0346",
    "0006 0646",
    "0600 0023 2340 4046",
    "0600 0046 4640",
    "1030 3041 4145 4536 3616 1605 0501 0110",
    "0006 0030 3041 4142 4233 3303",
    "1030 3041 4145 4536 3616 1605 0501 0110 2446",
    "0006 0030 3041 4142 4233 3303 2346",
    "4130 3010 1001 0102 0213 1333 3344 4445 4536 3616 1605",
    "0040 2026",
    "0005 0516 1636 3645 4540",
    "0026 2640",
    "0016 1623 2336 3640",
    "0046 4006",
    "0023 4023 2326",
    "0040 4006 0646",
};
constexpr std::string_view digits[] = {
    "1030 3041 4145 4536 3616 1605 0501 0110",
    "1120 2026 1636",
    "0110 1030 3041 4142 4206 0646",
    "0040 4023 2333 3344 4445 4536 3616 1605",
    "3036 3004 0444",
    "4000 0002 0232 3243 4345 4536 3606",
    "3010 1001 0105 0516 1636 3645 4544 4433 3303",
    "0040 4016",
    "1333 3342 4241 4130 3010 1001 0102 0213 1304 0405 0516 1636 3645 4544 4433",
    "1636 3645 4541 4130 3010 1001 0102 0213 1343",
};

std::string_view StrokesOf(char c) {
    return c >= 'A' && c <= 'Z' ? letters[c - 'A'] : c >= '0' && c <= '9' ? digits[c - '0'] : "";
}

}  // namespace

void Picture::Text(std::string_view text, float x, float y, float size, const Paint& paint, float weight) {
    const float unit = size * float(h) / 6, advance = 5.6f * unit;
    float left = x * float(w) - (advance * float(text.size()) - 1.6f * unit) / 2;
    const float top = y * float(h) - 3 * unit;
    for (const char c : text) {
        const std::string_view strokes = StrokesOf(c);
        for (size_t i = 0; i + 4 <= strokes.size(); i += 5) {
            const auto at = [&](size_t n) { return float(strokes[i + n] - '0') * unit; };
            Line(left + at(0), top + at(1), left + at(2), top + at(3), weight * size * float(h), paint);
        }
        left += advance;
    }
}

std::string Picture::Encode() const {
    ByteWriter file;
    file.Put(uint8_t(0), uint8_t(0), uint8_t(2));  // plain true colour
    file.PutZeroes(9);
    file.Put(uint16_t(w), uint16_t(h), uint8_t(32), uint8_t(0x28));  // 8 bits of alpha, from the top
    for (const Paint& pixel : pixels)
        for (const float part : {pixel.b, pixel.g, pixel.r, pixel.a})
            file.Put(uint8_t(std::clamp(part, 0.0f, 1.0f) * 255 + 0.5f));
    return file.bytes;
}

void Picture::Save(const std::string& path) const {
    if (!WriteBinaryFile(path, Encode())) throw std::runtime_error("cannot write " + path);
}

void SavePlainPicture(const std::string& folder) {
    Picture plain(4, 4);
    plain.Fill([](float, float) { return Paint{1, 1, 1}; });
    plain.Save(folder + "\\PLAIN.TGA");
}

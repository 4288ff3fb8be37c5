#include "kit/cards.h"

#include <cmath>

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "platform/graphics.h"

Picture MakeCard(CardSize size, const Paint& glow) {
    Picture picture(size.width, size.height);
    picture.Fill([&](float u, float v) {
        const Paint floor = Mix(colour::tile, colour::hover, Smooth(0, 1, v));
        return Mix(floor, Mix(glow, colour::muted, 0.45f),
                   0.55f * Smooth(0.75f, 0, std::hypot(u - 0.5f, v - 0.55f)));
    });
    RoundCorners(picture);
    return picture;
}

void RoundCorners(Picture& picture) {
    constexpr float radius = 4;
    Picture mask = MakeClearPicture(picture.Width(), picture.Height());
    PaintBox(mask, {0, 0, float(picture.Width()), float(picture.Height())}, radius, colour::white);
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x) picture.At(x, y).a = mask.At(x, y).a;
}

void PaintPicture(Picture& target, Picture& source, const Area& place) {
    const int samples = int(std::ceil(float(source.Width()) / place.width));  // along a side of a pixel
    const auto locate = [&](int pixel, int sample, float start, float length, int size) {
        return int(std::floor((float(pixel) + (float(sample) + 0.5f) / float(samples) - start) / length *
                              float(size)));
    };
    for (int y = 0; y < target.Height(); ++y) {
        for (int x = 0; x < target.Width(); ++x) {
            Paint sum{0, 0, 0, 0};
            for (int i = 0; i < samples * samples; ++i) {
                const int u = locate(x, i % samples, place.x, place.width, source.Width());
                const int v = locate(y, i / samples, place.y, place.height, source.Height());
                if (u < 0 || v < 0 || u >= source.Width() || v >= source.Height()) continue;
                const Paint& from = source.At(u, v);
                if (from.a <= 0) continue;
                const float weight = sum.a + from.a;
                sum = Mix(sum, from, from.a / weight);
                sum.a = weight;
            }
            Paint& pixel = target.At(x, y);
            pixel = Mix(pixel, {sum.r, sum.g, sum.b, pixel.a}, sum.a / float(samples * samples));
        }
    }
}

void PaintWords(Picture& picture, std::string_view text, float left, float middle, float size,
                const Paint& paint) {
    const Lettering letters(size, 0.92f);
    letters.PaintCentred(picture, text, left + letters.GetWidth(text) / 2, middle, paint);
}

std::string EncodeAs(const Picture& picture, std::string_view name) {
    if (EndsWithNoCase(name, ".bmp")) return EncodeBmp(picture);
    const std::string plain = picture.Encode();
    if (EndsWithNoCase(name, ".tga")) return plain;
    const std::vector<uint8_t> file = platform::WriteImageFile(
        {platform::ReadImageFile({reinterpret_cast<const uint8_t*>(plain.data()), plain.size()})},
        EndsWithNoCase(name, ".jpg") ? platform::ImageFileKind::jpg : platform::ImageFileKind::dds);
    if (file.empty()) throw std::runtime_error("cannot encode " + std::string(name));
    return {file.begin(), file.end()};
}

void SaveAs(const Picture& picture, const std::string& path) { SaveText(EncodeAs(picture, path), path); }

void SaveText(const std::string& text, const std::string& path) {
    if (!WriteBinaryFile(path, text)) throw std::runtime_error("cannot write " + path);
}

Picture LoadPicture(const std::string& path) {
    constexpr size_t headerSize = 18, widthAt = 12, heightAt = 14;
    const std::optional<std::string> file = ReadWholeFile(path);
    if (!file) throw std::runtime_error("cannot read " + path);
    const auto byte = [&](size_t at) { return int(uint8_t(file->at(at))); };
    Picture picture(byte(widthAt) | byte(widthAt + 1) << 8, byte(heightAt) | byte(heightAt + 1) << 8);
    size_t at = headerSize;
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x)
            for (float Paint::*part : {&Paint::b, &Paint::g, &Paint::r, &Paint::a})
                picture.At(x, y).*part = float(byte(at++)) / 255;
    return picture;
}

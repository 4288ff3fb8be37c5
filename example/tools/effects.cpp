// The pictures of smoke, dust, spray and marks that the terrain data file names, in the archive that all
// tracks share.
#include <cmath>

#include "foundation/smartfile.h"
#include "kit/cards.h"
#include "kit/generator.h"
#include "kit/packarchive.h"

namespace {

std::string Encode(const std::function<Paint(float, float)>& painter, int size = 128) {
    Picture picture(size, size);
    picture.Fill(painter);
    return picture.Encode();
}

// 1 in the middle, 0 at the edge.
float Roundness(float u, float v) { return 1 - Smooth(0, 0.5f, std::hypot(u - 0.5f, v - 0.5f)); }

// A billowing cloud, which is lighter where the sun would fall on it.
std::string PaintCloud(const Paint& paint, int seed) {
    return Encode([&](float u, float v) {
        const float billows = Noise(u * 4, v * 4, 4, 4, seed);
        Paint cloud = paint * (0.92f - 0.14f * v + 0.14f * billows);
        cloud.a = paint.a * Roundness(u, v) * Smooth(0.1f, 0.8f, billows);
        return cloud;
    });
}

// Lumps of unlike sizes, with ragged edges.
std::string PaintClods() {
    constexpr int cells = 9, fineEnoughToStandAgainstTheSky = 256;
    const auto paint = [](float u, float v) {
        const float x = u * cells, y = v * cells, ragged = Noise(u * 48, v * 48, 48, 2, 5) * 0.2f;
        float cover = 0;
        for (int row = int(y) - 1; row <= int(y) + 1; ++row)
            for (int column = int(x) - 1; column <= int(x) + 1; ++column) {
                const float radius = 0.45f * Chance(column, row, 6) * Chance(column, row, 7);
                const float away = std::hypot(x - float(column) - Chance(column, row, 8),
                                              y - float(row) - Chance(column, row, 9));
                cover = std::max(cover, Smooth(radius, radius - 0.06f, away + ragged - 0.1f));
            }
        const float light = 0.8f + 2 * ragged;
        return Paint{0.24f * light, 0.22f * light, 0.10f * light, cover * Smooth(0, 0.3f, Roundness(u, v))};
    };
    return Encode(paint, fineEnoughToStandAgainstTheSky);
}

// Streaks along the wheel's track; u runs across it.
std::string PaintMark(const Paint& paint) {
    return Encode([&](float u, float) {
        Paint mark = paint;
        mark.a *= (1 - Smooth(0.32f, 0.5f, std::abs(u - 0.5f))) * (0.6f + 0.4f * Noise(u * 16, 0, 16, 2, 3));
        return mark;
    });
}

// A spark, white-hot in front and red behind; u runs along its flight.
std::string PaintSpark() {
    return Encode([](float u, float v) {
        Paint spark = Mix({1, 0.92f, 0.66f}, {1, 0.3f, 0.04f}, Smooth(0, 0.7f, u));
        spark.a = (1 - Smooth(0, 0.5f, std::abs(v - 0.5f))) * (1 - Smooth(0.3f, 1, u));
        return spark;
    });
}

std::string PaintWallMark() {
    return Encode([](float u, float v) {
        return Paint{0.05f, 0.05f, 0.05f, Roundness(u, v) * Smooth(0.2f, 0.7f, Noise(u, v * 16, 16, 2, 7))};
    });
}

}  // namespace

void MakeContent(const std::string& root) {
    const std::string folder = root + "\\Forgeyard\\Locations";
    const std::vector<PackedFile> pictures = {
        {"SMOKE.TGA", PaintCloud({0.93f, 0.94f, 0.96f, 0.6f}, 1)},
        {"SOOT.TGA", PaintCloud({0.12f, 0.12f, 0.12f, 0.8f}, 2)},
        {"DUST.TGA", PaintCloud({0.66f, 0.60f, 0.45f, 0.5f}, 3)},
        {"SPRAY.TGA", PaintCloud({0.78f, 0.80f, 0.83f, 0.25f}, 4)},
        {"FLAME.TGA", PaintCloud({1, 0.6f, 0.15f, 1}, 5)},
        {"SPARK.TGA", PaintSpark()},
        {"CLODS.TGA", PaintClods()},
        {"SKID.TGA", PaintMark({0.03f, 0.03f, 0.03f, 0.8f})},
        {"RUT.TGA", PaintMark({0.20f, 0.17f, 0.09f, 0.8f})},
        {"WETTRACK.TGA", PaintMark({0.42f, 0.44f, 0.46f, 1})},
        {"WALLSKID.TGA", PaintWallMark()},
    };
    MakeDirectoryTree(folder);
    SaveText(PackArchive(pictures), folder + "\\COMMONMAPS.MAS");
}

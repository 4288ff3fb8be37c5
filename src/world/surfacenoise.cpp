// The bumps of the track's surfaces: gradient noise over the ground plan. Cars feel it and the picture shows
// it, so it must be the same to the bit on every machine.
#include <array>
#include <cmath>
#include <numbers>

#include "world/terrainmaterial.h"

namespace {

constexpr uint8_t permutation[256] = {
    151, 160, 137, 91,  90,  15,  131, 13,  201, 95,  96,  53,  194, 233, 7,   225, 140, 36,  103, 30,
    69,  142, 8,   99,  37,  240, 21,  10,  23,  190, 6,   148, 247, 120, 234, 75,  0,   26,  197, 62,
    94,  252, 219, 203, 117, 35,  11,  32,  57,  177, 33,  88,  237, 149, 56,  87,  174, 20,  125, 136,
    171, 168, 68,  175, 74,  165, 71,  134, 139, 48,  27,  166, 77,  146, 158, 231, 83,  111, 229, 122,
    60,  211, 133, 230, 220, 105, 92,  41,  55,  46,  245, 40,  244, 102, 143, 54,  65,  25,  63,  161,
    1,   216, 80,  73,  209, 76,  132, 187, 208, 89,  18,  169, 200, 196, 135, 130, 116, 188, 159, 86,
    164, 100, 109, 198, 173, 186, 3,   64,  52,  217, 226, 250, 124, 123, 5,   202, 38,  147, 118, 126,
    255, 82,  85,  212, 207, 206, 59,  227, 47,  16,  58,  17,  182, 189, 28,  42,  223, 183, 170, 213,
    119, 248, 152, 2,   44,  154, 163, 70,  221, 153, 101, 155, 167, 43,  172, 9,   129, 22,  39,  253,
    19,  98,  108, 110, 79,  113, 224, 232, 178, 185, 112, 104, 218, 246, 97,  228, 251, 34,  242, 193,
    238, 210, 144, 12,  191, 179, 162, 241, 81,  51,  145, 235, 249, 14,  239, 107, 49,  192, 214, 31,
    181, 199, 106, 157, 184, 84,  204, 176, 115, 121, 50,  45,  127, 4,   150, 254, 138, 236, 205, 93,
    222, 114, 67,  29,  24,  72,  243, 141, 128, 195, 78,  66,  215, 61,  156, 180};

struct Gradient {
    float x, z;
};

// The gradients' directions are spread evenly around the circle, and none lies along an axis.
std::array<Gradient, 32> InitNoiseTables() {
    constexpr float halfStep = 0.09817477f, length = 1.4142f;
    std::array<Gradient, 32> table;
    for (size_t k = 0; k < table.size(); ++k) {
        const double angle = float(2 * k + 1) * halfStep;
        table[k] = {float(length * std::sin(angle)), float(length * std::cos(angle))};
    }
    return table;
}
const std::array<Gradient, 32> gradients = InitNoiseTables();

double Fade(double t) { return (3 - 2 * t) * t * t; }

}  // namespace

double GradientNoise2D(double x, double z) {
    const int64_t cellX = std::llrint(x - 0.5), cellZ = std::llrint(z - 0.5);
    const double inX = x - double(cellX), inZ = z - double(cellZ);
    const auto corner = [&](int right, int far) {
        const uint8_t column = permutation[uint8_t(uint8_t(cellX) + right)];
        const Gradient& gradient = gradients[permutation[uint8_t(column + uint8_t(cellZ) + far)] / 8];
        return double(gradient.x) * (inX - right) + double(gradient.z) * (inZ - far);
    };
    const auto edge = [&](int far) {
        const double left = corner(0, far);
        return left + Fade(inX) * (corner(1, far) - left);
    };
    const double near = edge(0);
    return near + Fade(inZ) * (edge(1) - near);
}

double SampleSurfaceNoise(double x, double z, const TerrainMaterial& material) {
    if (material.bumpAmplitude == 0) return 0;
    const double coarse = material.bumpFrequency, fine = coarse * std::numbers::pi;
    return (GradientNoise2D(fine * x, fine * z) * std::numbers::inv_pi +
            GradientNoise2D(coarse * x, coarse * z)) *
           double(material.bumpAmplitude);
}

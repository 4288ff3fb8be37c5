#include "world/road/roadweathering.h"

#include "collision/mesh/collisionmesh.h"
#include "world/road/roadvalues.h"

namespace {

constexpr int sideSteps = 511, upSteps = 2047;

uint32_t PackNormal(const Vec3& normal) {
    const auto pack = [](float part, int steps) {
        return uint32_t(RoundFloatToInt(part * float(steps)) + steps);
    };
    return pack(normal.x, sideSteps) << 22 | pack(normal.y, upSteps) << 10 | pack(normal.z, sideSteps);
}

Vec3 UnpackNormal(uint32_t packed) {
    const auto unpack = [](uint32_t bits, int steps) { return float(int(bits) - steps) / float(steps); };
    return {unpack(packed >> 22, sideSteps), unpack(packed >> 10 & 0xFFF, upSteps),
            unpack(packed & 0x3FF, sideSteps)};
}

Vec3 FindNormal(const CollisionMesh& ground, const CollisionVertex& vertex) {
    Vec3d sum{0, 1, 0};
    for (uint32_t k = 0; k < vertex.triangleCount; ++k) {
        const CollisionTriangle& triangle = ground.triangles[ground.GetVertexTriangle(vertex, k)];
        const Vec3d& first = ground.GetCorner(triangle, 0);
        sum +=
            Cross(ground.GetCorner(triangle, 2) - first, ground.GetCorner(triangle, 1) - first).Normalized();
    }
    return Vec3(sum.Normalized());
}

// The sun's place, and whether it shines, between two samples of its path.
struct Sun {
    size_t before, after;
    float fraction;
    Vec3 direction;

    Sun(const RoadShade& shade, float timeOfDay) {
        const float place = (timeOfDay - RoadShade::firstSample) / RoadShade::sampleInterval;
        before = size_t(std::clamp(int(place), 0, int(RoadShade::sampleCount) - 1));
        after = (before + 1) % RoadShade::sampleCount;
        fraction = std::clamp(place - float(before), 0.0f, 1.0f);
        direction = Vec3Lerp(shade.sunPath[before], shade.sunPath[after], fraction).Normalized();
    }

    float GetHeat(uint32_t shadeWord, uint32_t normal) const {  // 0 to 1
        const float early = RoadShade::IsSunlit(shadeWord, before),
                    late = RoadShade::IsSunlit(shadeWord, after);
        return std::max(0.0f, Dot(UnpackNormal(normal), direction)) * (early + (late - early) * fraction);
    }
};

}  // namespace

RoadWeathering::RoadWeathering(RoadShade roadShade, const CollisionMesh& ground)
    : shade(std::move(roadShade)), normals(shade.words.size(), PackNormal({0, 1, 0})) {
    for (const CollisionVertex& vertex : ground.vertices)
        if (vertex.surfaceCell < normals.size())
            normals[vertex.surfaceCell] = PackNormal(FindNormal(ground, vertex));
}

void RoadWeathering::Step(RoadValues& values, int phase, float rainDensity, float timeOfDay) const {
    constexpr float wetting = 0.05f, washing = 1.0f / 45;      // shares per second in the heaviest rain
    constexpr float dryingInShade = 5000, dryingBySun = 7000;  // per second, of `RoadValue::full`
    const Sun sun(shade, timeOfDay);
    const size_t count = values.GetVertexCount(), end = size_t(phase + 1) * count / phases;
    for (size_t vertex = size_t(phase) * count / phases; vertex < end; ++vertex) {
        const uint32_t word = shade.words[vertex];
        RoadValue& water = values.At(RoadChannel::water, vertex);
        if (rainDensity > 0) {
            const float rain = rainDensity * float(RoadShade::GetOpenness(word)) / RoadShade::fullyOpen;
            water.Fill(rain * wetting);
            values.At(RoadChannel::groove, vertex).Drain(rain * washing);
        }
        if (water.Get() > 0) water.Add(-dryingInShade - dryingBySun * sun.GetHeat(word, normals[vertex]));
        values.NoteChange(vertex);
    }
}

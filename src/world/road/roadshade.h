// How much sky each point of the road sees, and at which times of the day the sun reaches it. A file beside
// the scene or in the cache folder keeps the answer.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/vector.h"
#include "platform/sky.h"

class Scene;
class WeatherGfx;

struct RoadShade {
    static constexpr size_t sampleCount = 30;
    static constexpr int firstSample = 4050, sampleInterval = 2700;  // s; the first one counts from midnight
    static constexpr uint32_t fullyOpen = 3;

    // A stored file is used only when it was made for the same values.
    struct Key {
        int32_t vertexCount = 0;
        platform::LocalTime date;
        platform::Location location;
        int32_t trackDetail = 0;  // a file of more detail will do
    };
    struct Caster {
        std::array<Vec3, 3> corners;
        bool tree = false;  // lets half of the rain through
    };

    std::array<Vec3, sampleCount> sunPath;  // towards the sun
    std::vector<uint32_t> words;  // for each point: a bit for each sample with sun, then the openness

    static uint32_t GetOpenness(uint32_t word) { return word >> sampleCount; }
    static bool IsSunlit(uint32_t word, size_t sample) { return word >> sample & 1; }

    void Compute(std::span<const Vec3> points, std::span<const Caster> casters);  // along the sun's path
    [[nodiscard]] bool Read(const std::string& fileName, const Key& key);         // false: nothing changed
    bool Write(const std::string& fileName, const Key& key) const;
};

[[nodiscard]] std::vector<RoadShade::Caster> CollectShadeCasters(const Scene& scene);
// Reads the shade from a file that fits, or computes it and stores it in one.
[[nodiscard]] RoadShade BuildShadeWords(WeatherGfx& gfx, std::span<const Vec3> points);

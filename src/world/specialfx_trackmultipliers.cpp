// What a track says of grip, tyre wear and fuel: the AI's, and the player's.
#include "ai/path/aidatabase.h"
#include "collision/trackheight.h"
#include "content/catalogue/trackcatalogue.h"
#include "world/specialfx.h"

namespace {

// The first four places of the grid, and points between them.
std::array<Vec3, 13> SampleGrid() {
    std::array<Vec3, 4> places;
    for (int32_t i = 0; i < 4; ++i) places[size_t(i)] = aiDatabase->GetGridLocation(i).position;
    const auto& [a, b, c, d] = places;
    return {a,
            b,
            c,
            d,
            (a + b) / 2,
            (a + c) / 2,
            (b + d) / 2,
            (c + d) / 2,
            (a + b + c) / 3,
            (b + c + d) / 3,
            (a + c + d) / 3,
            (a + b + d) / 3,
            (a + b + c + d) / 4};
}

}  // namespace

void SpecialFX::FindRoadMaterial() {
    constexpr double searchRange = 10;  // m
    roadMaterial = nullptr;
    for (const Vec3& point : SampleGrid()) {
        const GroundHit hit = QueryTrackGroundHeight(Vec3d(point), searchRange);
        if (!hit || hit.triangle->surface >= materials.size()) continue;
        const TerrainMaterial& material = materials[hit.triangle->surface];
        if (!roadMaterial || material.dryGrip > roadMaterial->dryGrip) roadMaterial = &material;
    }
    if (roadMaterial) {
        aiDryGrip = roadMaterial->dryGrip;
        aiWetGrip = roadMaterial->dryGrip - roadMaterial->wetLoss;
    }
    aiWetGrip = aiDryGrip > 0 ? aiWetGrip / aiDryGrip : 1;
}

void SpecialFX::ReadTrackMultipliers() {
    aiDryGrip = aiTireWear = aiFuelMult = playerTireWear = playerFuelMult = 1;
    const std::pair<std::string_view, float*> multipliers[] = {
        {"AIDryGrip", &aiDryGrip},           {"AIWetGrip", &aiWetGrip},
        {"AITireWear", &aiTireWear},         {"AIFuelMult", &aiFuelMult},
        {"PlayerTireWear", &playerTireWear}, {"PlayerFuelMult", &playerFuelMult}};
    for (const auto& [key, multiplier] : multipliers)
        if (const auto text = GetTrackProperty(key)) {
            const float value = std::strtof(text->c_str(), nullptr);
            if (std::isfinite(value)) *multiplier = value;
        }
}

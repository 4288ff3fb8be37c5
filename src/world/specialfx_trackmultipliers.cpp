// The track's factors for grip, tyre wear and fuel, for the AI and for the player.
#include <set>

#include "collision/trackheight.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/tracelog.h"
#include "game/vehicleslot.h"
#include "world/specialfx.h"

namespace {

// The first four places of the grid, and points between them.
std::array<Vec3, 13> SampleGrid() {
    std::array<Vec3, 4> places;
    for (int32_t i = 0; i < 4; ++i) places[size_t(i)] = VehicleSlot::FindGridPlace(i).position;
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

void SpecialFX::ReportGroundWithoutGrip(const std::string& fileName) const {
    std::set<std::string_view> reported;
    for (const CollisionTriangle& triangle : TrackCollisionMesh.triangles) {
        if (!triangle.IsGround() || triangle.surface >= materials.size()) continue;
        const TerrainMaterial& material = materials[triangle.surface];
        const CollisionSource& source = TrackCollisionMesh.sources[triangle.source];
        if (material.dryGrip > 0 || !reported.insert(source.materialName).second) continue;
        const bool listed = &material != &materials.back();
        TRACE(1, "The ground \"%s\" (as in %s) has no grip: %s (%s)", source.materialName.c_str(),
              source.meshName.c_str(),
              listed ? "its surface has no DRY" : "no surface names it in its MATERIALS", fileName.c_str());
    }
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

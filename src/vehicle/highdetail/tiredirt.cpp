// Dirt that the tyres pick up beside the road, and lose again.
#include "tyre/rigidring/rigidringtire.h"
#include "vehicle/groundpoint.h"
#include "vehicle/highdetail/highdetailvehicle.h"
#include "world/terrainmaterial.h"

namespace {

bool IsLoose(const TerrainMaterial* surface) {
    return surface && surface->roadSound >= TerrainMaterial::grass &&
           surface->roadSound <= TerrainMaterial::gravel;
}

// How much of the ground a rolling tyre takes along.
double PickupRate(const TerrainMaterial* surface) {
    if (!IsLoose(surface)) return 0;
    return surface->roadSound == TerrainMaterial::gravel ? 1
           : surface->roadSound == TerrainMaterial::dirt ? 0.6
                                                         : 0.2;
}

}  // namespace

bool HighDetailWheel::IsOnLooseGround() const { return IsLoose(surface); }

void HighDetailWheel::UpdatePickup(double step) {
    if (detached) {
        pickup = 0;
        return;
    }
    const double turned = step * std::fabs(spinRate);
    pickup = std::max(0.0, pickup - turned * 0.0015);
    constexpr double range = 1;  // m
    const Vec3d& centre = wheelBody->position;
    const std::optional<GroundPoint> ground = turned > 0 ? FindGround(centre, range) : std::nullopt;
    if (ground && centre.y < ground->height + tireRadius)
        pickup = std::min(1.0, pickup + PickupRate(ground->surface) * turned * 0.07);
}

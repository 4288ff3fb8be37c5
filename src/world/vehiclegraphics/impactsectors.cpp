// Where around a vehicle it has been hit, and how hard.
#include "world/vehiclegraphics/vehiclefittings.h"

// Files a hit under one of the sectors around the vehicle by its direction from the origin offset,
// and keeps the harder grade.
int VehicleGraphics::AddImpact(const Vec3& point, const Vec3& impulse) {
    constexpr float heavySquared = 0.1225f;
    const float eighths =
        std::atan2(point.z - originOffset.z, point.x - originOffset.x) * (4 * std::numbers::inv_pi_v<float>);
    // The rounded angle runs from -4 to 4, so adding 10 keeps it positive before the cast.
    const size_t sector = size_t(RoundFloatToInt(eighths) + 10) % impactSectors.size();
    impactSectors[sector] = std::max(impactSectors[sector], impulse.LengthSquared() > heavySquared ? 2 : 1);
    return int(sector);
}

void VehicleGraphics::SoftenImpacts() {
    for (int32_t& sector : impactSectors) sector = std::min(sector, 1);
}

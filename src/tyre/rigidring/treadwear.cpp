// Sliding rubs rubber off the spot of the tread that slides, and heats it.
#include "tyre/rigidring/rigidringtire.h"
#include "world/terrainmaterial.h"

void RigidRingTire::HeatByDamping(const TreadElement& element, double energy) {
    if (!thermodynamics) return;
    const LateralZone& zone = heat.zones[element.strip + 1u];
    auto& temperatures = ColumnOf(element).temperatures;
    temperatures[0] += parameters.dampingHeatEnergy.carcass * zone.carcassWarming * energy;
    temperatures[3] += parameters.dampingHeatEnergy.tread * zone.underWarming * energy;
}

// Wears rubber off by the work of sliding. The layers move inwards with the surface, into cooler rubber.
void RigidRingTire::Wear(const TreadElement& element, double energy) {
    const LateralZone& zone = heat.zones[element.strip + 1u];
    ThermalColumn& column = ColumnOf(element);
    const double abrasion = wearFactor * parameters.abrasion * double(element.road.GetTerrain().wear);
    const double lost = std::min(column.remainingDepth, abrasion * energy / zone.area);
    auto& [t0, t1, t2, t3, t4] = column.temperatures;
    t4 += lost * (t3 - t4) / parameters.thermalDepthAtSurface;
    t3 += lost * (t2 - t3) / parameters.thermalDepthBelowSurface;
    t2 += lost * (t1 - t2) * column.inverseDepth;
    column.SetRemainingDepth(column.remainingDepth - lost, zone);
    if (thermodynamics) t4 += energy * zone.surfaceWarming;
}

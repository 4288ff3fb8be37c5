// How well the tread grips: by its temperature and load, the road under it, its water and its rubber.
#include "tyre/edgegrip.h"
#include "tyre/rigidring/rigidringtire.h"
#include "tyre/rigidring/treadtouch.h"
#include "world/terrainmaterial.h"

using tyre_physics::tiny;
using Parameters = RigidRingRealtimeParameters;

void RigidRingTire::FindFriction(const TreadElement& element, Touch& touch) const {
    constexpr double lossInWater = 0.375;
    const TerrainMaterial& terrain = element.road.GetTerrain();
    const double surface = ColumnOf(element).Surface();
    touch.temperature =
        surface + parameters.terrainWeightOnContactTemperature * (touch.road.temperature - surface);
    const double pressure = touch.load / heat.zones[element.strip + 1u].area;
    touch.baseFriction = pressureSensitivity.Evaluate(float(pressure)) *
                         (1 - lossInWater * touch.road.standingWater) * terrain.dryGrip *
                         GetEdgeGrip(touch.uprightness);
    touch.grip = touch.grippingLoad * touch.baseFriction * parameters.staticBaseCoefficient *
                 (terrain.roughnessSum * parameters.staticRoughnessEffect + 1) *
                 touch.Weathering(parameters, Parameters::sticking) *
                 parameters.curves[Parameters::sticking].Evaluate(touch.temperature);
}

// Rubber sticks to the road, and is kneaded by its fine and its coarse roughness; each of these three gives
// most friction at its own speed.
double RigidRingTire::SlidingFriction(const TreadElement& element, const Touch& touch) const {
    const auto& wlf = parameters.wlf;
    const double warmth = touch.temperature - (wlf.glassTemperature + wlf.offset);
    const double logSpeed =
        0.5 * std::log(float(touch.slip.Squared() + tiny)) + wlf.c1 * warmth / (wlf.offset + wlf.c2 + warmth);
    const auto part = [&](Parameters::Mechanism mechanism, double share) {
        return share * touch.Weathering(parameters, mechanism) *
               parameters.curves[mechanism].Evaluate(logSpeed);
    };
    const TerrainMaterial& terrain = element.road.GetTerrain();
    return touch.baseFriction * parameters.slidingBaseCoefficient *
           (part(Parameters::adhesion, terrain.smoothFraction) +
            part(Parameters::microDeformation, terrain.roughnessA) +
            part(Parameters::macroDeformation, terrain.roughnessB));
}

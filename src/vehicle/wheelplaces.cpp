#include "vehicle/wheelplaces.h"

#include <numeric>

#include "vehicledata/definition/vehicledefinition.h"
#include "vehicledata/setup/garagesetup.h"

namespace {

// Moves two values apart, or together, about their middle; 0 leaves them.
void SetDistance(double& greater, double& smaller, double distance) {
    if (distance == 0) return;
    const double middle = std::midpoint(greater, smaller);
    greater = middle + distance / 2;
    smaller = middle - distance / 2;
}

}  // namespace

std::array<Vec3d, 4> PlanWheelPlaces(const Vehicle::GraphicsLayout& graphics,
                                     const VehicleDefinition& definition, const GarageSetup& setup) {
    std::array<Vec3d, 4> places;
    for (size_t i = 0; i < places.size(); ++i) places[i] = Vec3d(graphics.wheels[i]);
    if (definition.AlignWheels)
        for (size_t left : {0, 2})
            places[left].z = places[left + 1].z = std::midpoint(places[left].z, places[left + 1].z);
    if (definition.AlignWheels || definition.CenterWheelsOnBodyX) {
        const double centre = definition.CenterWheelsOnBodyX
                                  ? std::midpoint<double>(graphics.bodyLeft, graphics.bodyRight)
                                  : (places[0].x + places[1].x + places[2].x + places[3].x) / 4;
        for (size_t left : {0, 2}) {
            const double half = (places[left].x - places[left + 1].x) / 2;
            places[left].x = centre + half;
            places[left + 1].x = centre - half;
        }
    }
    SetDistance(places[0].x, places[1].x, setup.GetValue(GarageSetup::FrontWheelTrack));
    SetDistance(places[2].x, places[3].x, setup.GetValue(GarageSetup::RearWheelTrack));
    SetDistance(places[2].z, places[0].z, definition.LeftWheelBase);
    SetDistance(places[3].z, places[1].z, definition.RightWheelBase);
    return places;
}

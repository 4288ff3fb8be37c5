// Where both vehicle models put the wheels.
#pragma once

#include <array>

#include "vehicle/vehicle.h"

class GarageSetup;
class VehicleDefinition;

// The wheels' places in the frame of the graphics, at the height that they have there: lined up, centred and
// spread as definition and setup ask.
std::array<Vec3d, 4> PlanWheelPlaces(const Vehicle::GraphicsLayout& graphics,
                                     const VehicleDefinition& definition, const GarageSetup& setup);

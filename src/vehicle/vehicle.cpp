#include "vehicle/vehicle.h"

#include "game/vehicleslot.h"
#include "sound/vehiclesound.h"
#include "vehicle/vehiclecollision.h"
#include "vehicledata/setup/garagesetup.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

Vehicle::Vehicle()
    : model(std::make_unique<AdvancedVehicleModelBase>()),
      graphics(std::make_unique<VehicleGraphics>()),
      sound(std::make_unique<VehicleSound>()),
      collision(std::make_unique<VehicleCollision>()) {}

Vehicle::~Vehicle() = default;

void Vehicle::LinkSlot(VehicleSlot& owner) { slot = graphics->slot = sound->slot = &owner; }

void Vehicle::Unload() {
    if (controlMode == localPhysics) model->Release();
    setup.reset();
    static_cast<VehicleState&>(*this) = VehicleState();
}

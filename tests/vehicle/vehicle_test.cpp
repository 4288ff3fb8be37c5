#include "vehicle/vehicle.h"

#include <gtest/gtest.h>

#include "game/vehicleslot.h"
#include "sound/vehiclesound.h"
#include "vehicledata/setup/garagesetup.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

TEST(Vehicle, BelongsToItsSlot) {
    VehicleSlot slot, other;
    std::swap(slot.vehicle, other.vehicle);
    slot.LinkParts();
    for (const VehicleSlot* owner :
         {slot.vehicle->slot, slot.vehicle->graphics->slot, slot.vehicle->sound->slot})
        EXPECT_EQ(owner, &slot);
}

TEST(Vehicle, UnloadingEndsWhatLoadingBroughtAndKeepsThePlace) {
    struct Model : AdvancedVehicleModelBase {
        explicit Model(int& count) : released(count) {}
        void Release() override { ++released; }
        int& released;
    };
    int released = 0;
    Vehicle vehicle;
    vehicle.model = std::make_unique<Model>(released);
    for (const ControlMode mode : {aiKinematic, localPhysics}) {
        vehicle.controlMode = mode;
        vehicle.position = {1, 2, 3};
        vehicle.setup = std::make_unique<GarageSetup>();
        vehicle.engineTable = std::make_unique<EngineTorqueTable>();
        vehicle.velocity = {0, 0, -50};
        vehicle.pendingGear = 4, vehicle.settling = false;
        vehicle.wheels[2].rollingRadius = 0.4f, vehicle.wheels[2].steerCos = 0.5f;
        vehicle.Unload();
        EXPECT_EQ(vehicle.controlMode, mode);
        EXPECT_EQ(vehicle.position.z, 3);
        EXPECT_FALSE(vehicle.setup || vehicle.engineTable);
        EXPECT_EQ(vehicle.velocity.z, 0);
        EXPECT_EQ(vehicle.pendingGear, -2);
        EXPECT_TRUE(vehicle.settling);
        EXPECT_EQ(vehicle.wheels[2].rollingRadius, 0.3f);
        EXPECT_EQ(vehicle.wheels[2].steerCos, 1);
    }
    EXPECT_EQ(released, 1) << "only a car under local physics has data in its model";
}

}  // namespace

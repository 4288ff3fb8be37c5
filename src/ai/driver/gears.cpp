// When an AI driver changes gear.
#include "ai/driver/aidriver.h"
#include "vehicle/vehicle.h"

void AIDriver::ShiftGears() {
    constexpr int32_t reverse = -1;
    Vehicle& car = GetVehicle();
    if (car.shiftTimer > 0) return;
    if (recovery.IsReversing()) {
        if (car.gear != reverse) car.ShiftToGear(reverse);
    } else if (car.gear <= 0) {
        car.ShiftToGear(car.gear + 1);
    } else if (car.engineSpeed > car.upshiftSpeed) {
        // While the driven wheels spin, the engine's speed says nothing about the car's, so the driver does
        // not change up.
        const size_t axle = car.driveLayout == Vehicle::frontDrive ? 0 : 2;
        const bool gripping = car.wheels[axle].saturation > 0.8f && car.wheels[axle + 1].saturation > 0.8f;
        if (gripping && car.gear < car.forwardGears) car.ShiftToGear(car.gear + 1);
    } else if (car.gear >= 2 && car.engineSpeed < car.downshiftSpeeds[size_t(car.gear)]) {
        car.ShiftToGear(car.gear - 1);
    }
}

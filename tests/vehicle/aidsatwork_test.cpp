// What the driver aids do to the driving car, and what they leave to the driver.
#include <gtest/gtest.h>

#include "../collision/terrain.h"
#include "input/controller.h"
#include "support/dataroot.h"
#include "support/testcar.h"

namespace {

// Drives a car over a flat asphalt square and checks what each aid does to its motion and gears.
// The fixture lays the ground and switches the aids off, so that a test turns on just those it is
// about. These settings have to be made before an AidedCar, because the car takes them up in its
// constructor. After that a test writes to the car's controls, runs it for some time and reads
// speed, gear or wheel spin from the model. Several tests run the same manoeuvre without and with
// the aid and compare the two.
class AidsAtWork : public testing::Test {
  protected:
    AidsAtWork() {
        TriangleMeshBuilder builder;
        AddQuad(builder, {-2000, 0, -2000}, 4000, 4000);
        TrackCollisionMesh.Clear();
        MakeGround(TrackCollisionMesh, builder);
        LayAsphalt();
        for (PFLong* aid : {&playerFile->throttleControl, &playerFile->antilockBrakes,
                            &playerFile->stabilityControl, &playerFile->shiftMode, &playerFile->autoClutch})
            aid->SetClamped(0);
    }
    // As a member it is made before the constructor's body runs, so playerFile is filled in with
    // it already in place.
    DataRoot root;
};

// A car with the aids that are chosen when it is made. It rolls ahead at that speed, or stands with its
// engine running.
struct AidedCar : TestCar {
    explicit AidedCar(double speed = 0, const std::function<void(VehicleDefinition&)>& change = {}) {
        // TestCar has built the model by now, so a changed definition has no effect until the
        // model is built again. ApplyDriverAids has to follow that build.
        if (change) {
            change(files.definition);
            built = model.Build(files.setup, files.definition, ExampleCarGraphics());
        }
        EXPECT_TRUE(built);
        model.ApplyDriverAids();
        Place({0, 0, 0});
        if (speed > 0)
            model.SetVelocity({0, 0, -speed});
        else
            model.StartEngine(true);
    }
    // Holds the lever in each gear for half a second before looking. The lever stays in the last
    // one afterwards, which the callers rely on.
    void ExpectLeverSelects(std::initializer_list<int> gears) {
        for (const int gear : gears) {
            controls.gear = gear;
            Run(0.5);
            EXPECT_EQ(model.GetGear(), gear);
        }
    }
};

TEST_F(AidsAtWork, StabilityControlCatchesASlide) {
    for (const double side : {1.0, -1.0}) {  // the car slides to its left, or to its right
        double yaw[2];
        for (const int level : {0, 2}) {
            playerFile->stabilityControl.SetClamped(level);
            AidedCar car(25);
            car.model.SetVelocity({side * 3, 0, -25});
            car.controls.clutch = 1;
            car.Run(0.05);
            // Multiplying by side gives both slides the same sign, so one comparison serves for
            // both. Level 0 goes to yaw[0] and level 2 to yaw[1].
            yaw[level / 2] = car.model.GetAngularVelocity().y * side;
        }
        EXPECT_LT(yaw[1], yaw[0] - 0.002);  // with the aid the car turns faster to where it goes
    }
}

TEST_F(AidsAtWork, HeldShiftButtonShiftsOnce) {
    playerFile->autoClutch.SetClamped(1);
    AidedCar car(20);
    car.controls.throttle = 0.5f;
    car.Run(1.2);  // just after the car has changed gear by itself, the buttons don't count
    const int gear = car.model.GetGear();
    for (int press = 1; press <= 2; ++press) {
        car.controls.shiftUp = true;
        // Held well beyond the time one change takes, so a button that repeated would show as a
        // second gear. The pause after letting go makes the next press a new one.
        car.Run(0.6);
        EXPECT_EQ(car.model.GetGear(), gear + press);
        car.controls.shiftUp = false;
        car.Run(0.1);
    }
}

TEST_F(AidsAtWork, BothShiftButtonsSelectNeutralAndLetGoOneByOneLeaveItThere) {
    controller->alternateNeutralActivation.SetClamped(true);
    playerFile->autoClutch.SetClamped(1);
    AidedCar car(20);
    car.Run(1.2);
    car.controls.shiftUp = car.controls.shiftDown = true;
    car.Run(0.1);
    EXPECT_EQ(car.model.GetGear(), 0);
    // The up button is still held here. It must not count as a fresh upshift out of neutral.
    car.controls.shiftDown = false;
    car.Run(0.3);
    EXPECT_EQ(car.model.GetGear(), 0);
}

TEST_F(AidsAtWork, AGearLeverThatRestsLeavesTheChangesToAutomaticShifting) {
    playerFile->shiftMode.SetClamped(3);
    AidedCar car;
    // The lever ends in neutral and is not moved again, so the gears above first have to come from
    // automatic shifting.
    car.ExpectLeverSelects({-1, 0});
    car.controls.throttle = 0.6f;
    car.Run(10);
    EXPECT_GT(car.model.GetGear(), 1);
}

TEST_F(AidsAtWork, WithAutomaticUpshiftsOnlyTheLeverStillSelectsNeutralAtRest) {
    playerFile->shiftMode.SetClamped(1);
    AidedCar car;
    car.ExpectLeverSelects({1, 0});
}

TEST_F(AidsAtWork, WithoutAutomaticShiftingALeverInNeutralLeavesTheGearsToTheButtons) {
    playerFile->autoClutch.SetClamped(1);
    AidedCar car;
    car.controls.gear = 0;
    car.Run(0.3);
    car.controls.shiftUp = true;
    car.Run(0.5);
    EXPECT_EQ(car.model.GetGear(), 1);
    // Moving the lever to 0 selects neutral, whereas a lever that merely rested at 0 let the
    // button put in first.
    car.ExpectLeverSelects({2, 0});
}

TEST_F(AidsAtWork, ALeverInNeutralLeavesReverseToTheButtonsWhateverShiftsByItself) {
    playerFile->autoClutch.SetClamped(1);
    for (const int mode : {0, 1, 2, 3}) {
        playerFile->shiftMode.SetClamped(mode);
        AidedCar car;
        car.controls.gear = 0;
        car.Run(0.3);
        car.controls.shiftDown = true;
        car.Run(0.5);
        EXPECT_EQ(car.model.GetGear(), -1) << mode;
    }
}

TEST_F(AidsAtWork, ACarWithoutNeutralWaitsForTheThrottleAndCanReverse) {
    playerFile->shiftMode.SetClamped(3);
    AidedCar car(0, [](VehicleDefinition& definition) {
        // Reverse is there, neutral is not, so the car stands on the grid in a gear and must not
        // creep without throttle.
        definition.AllowReverseAndNeutral = {true, false};
        definition.AllowManualOverride = false;
    });
    car.model.SetHoldState(AdvancedVehicleModelBase::heldByBrakes);  // as on the grid
    car.Run(3);
    EXPECT_LT(std::fabs(car.Speed()), 0.1);
    car.controls.shiftDown = true;
    car.Run(0.5);
    EXPECT_EQ(car.model.GetGear(), -1);
    car.controls.throttle = 0.5f;
    car.Run(2);
    EXPECT_LT(car.Speed(), -1);
}

TEST_F(AidsAtWork, AutomaticShiftingLeavesNeutralInAGearForTheSpeed) {
    playerFile->shiftMode.SetClamped(3);
    AidedCar car(45);
    car.controls.throttle = 0.5f;
    car.Run(0.5);
    car.controls.neutral = true;
    // A single step, to see neutral before automatic shifting takes a gear again.
    car.Step();
    EXPECT_EQ(car.model.GetGear(), 0);
    ASSERT_GT(car.Speed(), 42);
    while (car.model.GetGear() == 0 && car.time < 2) car.Step();
    EXPECT_EQ(car.model.GetGear(), 3) << "first and second would over-rev the engine";
}

TEST_F(AidsAtWork, WhoHasJustStoppedGetsReverseAtOnce) {
    playerFile->shiftMode.SetClamped(3), playerFile->autoClutch.SetClamped(1);
    AidedCar car;
    car.controls.throttle = 0.3f;
    car.Run(2);
    ASSERT_EQ(car.model.GetGear(), 1);
    // The box going to neutral by itself marks the stop. The loop gives up at 8 s of the car's
    // time, and reverse is asked for 0.2 s after neutral.
    car.controls.throttle = 0, car.controls.brake = 1;
    while (car.model.GetGear() != 0 && car.time < 8) car.Step();
    car.Run(0.2);
    car.controls.shiftDown = true;
    car.Run(0.1);
    car.controls.shiftDown = false;
    car.Run(0.3);
    EXPECT_EQ(car.model.GetGear(), -1);
}

TEST_F(AidsAtWork, LaunchControlHoldsTheCarAndLetsItGo) {
    playerFile->shiftMode.SetClamped(3);
    AidedCar car(0, [](VehicleDefinition& definition) {
        definition.engine.LaunchEfficiency = 0.8;
        definition.engine.LaunchRPMLogic = {350, 450};  // rad/s
    });
    car.model.SetHoldState(AdvancedVehicleModelBase::heldByBrakes);  // as on the grid
    car.controls.launchControl = true;
    car.controls.throttle = 1;
    car.Run(2);
    EXPECT_EQ(car.model.GetLaunchControlState(), 1);
    EXPECT_EQ(car.model.GetGear(), 1);
    EXPECT_LT(std::fabs(car.Speed()), 0.1);
    // The upper launch limit is 450 rad/s, and 10 more are allowed for overshoot at full throttle.
    EXPECT_LT(car.model.GetEngineSpeed(), 460);

    car.controls.launchControl = false;
    car.Run(4.5);
    EXPECT_GT(car.Speed(), 20);
    EXPECT_GT(car.model.GetGear(), 1);
    // Letting go of the button starts the car, but the launch state is checked to be over once the
    // throttle is lifted.
    car.controls.throttle = 0;
    car.Run(0.1);
    EXPECT_EQ(car.model.GetLaunchControlState(), 0);
}

TEST_F(AidsAtWork, AntilockBrakesKeepTheWheelsTurning) {
    // Less grip than usual, so that full braking without the aid locks the wheels.
    specialFX->materials[0].dryGrip = 0.6f;
    double distance[2];
    for (const int level : {0, 2}) {
        playerFile->antilockBrakes.SetClamped(level);
        AidedCar car(30);
        car.controls.clutch = car.controls.brake = 1;
        bool locked = false;
        while (car.Speed() > 1 && car.time < 10) {
            car.Step();
            // Counts above 10 m/s only, since wheels also come to a stop with the car at the end.
            locked |= car.Speed() > 10 && car.model.GetWheelSpin(0) == 0;
        }
        EXPECT_EQ(locked, level == 0);
        // The car starts at z = 0 and drives towards -z.
        distance[level / 2] = -car.Origin().z;
    }
    EXPECT_LT(distance[1], distance[0]);
}

TEST_F(AidsAtWork, AntilockBrakesWithOneValveNeverDriveAWheel) {
    playerFile->antilockBrakes.SetClamped(2);
    AidedCar car(20, [](VehicleDefinition& definition) { definition.ABS4Wheel = false; });
    car.Place({0, 1, 0});  // in the air, where no tyre has any grip
    // The car has just been placed anew, so its speed is given again afterwards.
    car.model.SetVelocity({0, 0, -20});
    const double spin = car.model.GetWheelSpin(0);  // below 0: it rolls ahead
    car.controls.clutch = car.controls.brake = 1;
    car.Run(0.2);
    // In 0.2 s the car falls about 0.2 m of its 1 m, so it should still be clear of the ground.
    // With no load on the tyres, nothing but the car itself can change the spin.
    ASSERT_EQ(car.TotalLoad(), 0);
    // Braking may bring the spin up towards 0. A value below the first one would mean that the
    // wheel was driven faster ahead.
    EXPECT_GE(car.model.GetWheelSpin(0), spin);
}

TEST_F(AidsAtWork, TractionControlHoldsTheDrivenWheels) {
    specialFX->materials[0].dryGrip = 0.5f;
    playerFile->autoClutch.SetClamped(1);
    double spin[2], speed[2];
    for (const int level : {0, 3}) {
        playerFile->throttleControl.SetClamped(level);
        AidedCar car(6);
        car.model.RequestGear(1, GearReason::direct);
        car.controls.throttle = 1;
        car.Run(2);
        // Slip in m/s: the tread's speed at a radius of 0.3 m less the car's speed. Spin is
        // negative when rolling ahead, hence the minus sign.
        spin[level / 3] = -0.3 * car.model.GetWheelSpin(2) - car.Speed();
        speed[level / 3] = car.Speed();
    }
    EXPECT_LT(spin[1], 0.5 * spin[0]);
    // Less slip must not be bought with less drive: the held car has to be the faster one after 2
    // s.
    EXPECT_GT(speed[1], speed[0]);
}

}  // namespace

// Cars that can't be built, come apart or are sent to other players; what their gearbox does when asked.
#include <gtest/gtest.h>

#include <cstring>

#include "../collision/terrain.h"
#include "support/dataroot.h"
#include "support/paths.h"
#include "support/testcar.h"
#include "vehicle/plugintelemetry.h"

namespace {

// Tries cars in bad condition: files that contradict each other, motion that is not a number, lost
// wheels, damage, a blown or stalled engine, and gears the box lacks. The fixture lays a flat
// asphalt square and offers a count of messages in the trace, which is how refused builds and
// recovered cars are recognised. Tests on the state sent between players edit the packed bytes
// directly, so their offsets must match the layout GetPackedState writes. Most others place a car,
// run it and compare its motion before and after.
class Condition : public testing::Test {
  protected:
    Condition() {
        TriangleMeshBuilder builder;
        AddQuad(builder, {-1000, 0, -1000}, 2000, 2000);
        TrackCollisionMesh.Clear();
        MakeGround(TrackCollisionMesh, builder);
        LayAsphalt();
    }
    // Reads the whole trace at each call, so counts add up over the cars and cases of one test.
    long CountInTrace(std::string_view text) const {
        const std::string trace = root.ReadTrace();
        long count = 0;
        for (size_t at = 0; (at = trace.find(text, at)) != std::string::npos; ++at) ++count;
        return count;
    }
    DataRoot root;
};

TEST_F(Condition, FilesThatDoNotFitTogetherAreNamed) {
    struct Case {
        const char *file, *text, *changed, *complaint;
    };
    // Each row swaps one piece of text in one file and names the complaint that must follow.
    // Renaming the steering bar to fr_rod, for instance, leaves fr_steering missing.
    constexpr Case cases[] = {
        {"wren.pm", "name=fl_wheel", "name=wheel", "wren.pm: Invalid copy body name \"FL_WHEEL\""},
        {"wren.pm", "name=body", "name=tub", "wren.pm: Invalid body name \"BODY\""},
        {"wren.pm", "name=rr_wheel mass=(16)", "name=rr_wheel mass=(0)",
         "wren.pm: Body \"RR_WHEEL\" must have a positive mass"},
        {"wren.pm", "name=fr_steering", "name=fr_rod", "wren.pm: bar \"fr_steering\" is missing"},
        {"wren_gears.ini", "bevel=(1,1)", "bevel=(0,1)", "wren_gears.ini: reverse has no ratio"},
        {"wren.hdv", "ClutchInertia=0.010", "ClutchInertia=0", "wren.hdv: ClutchInertia must be above 0"},
        {"wren.hdv", "ClutchTorque=180.0", "ClutchTorque=0", "wren.hdv: ClutchTorque must be above 0"},
        {"wren.hdv", "BaulkTorque=350.0", "ClutchWear=0", "wren.hdv: BaulkTorque must be above 0"},
        {"wren.hdv", "PhysicalModelFile=", "PhysicalModel=", "wren.hdv: PhysicalModelFile is missing"},
    };
    const std::filesystem::path source = SourceFolder() + "/example/content/Forgeyard/Vehicles/Wren";
    tireManager.LoadBrandFile(ExampleCarFile("wren.tbc"));
    for (const Case& c : cases) {
        SCOPED_TRACE(c.complaint);
        // Copying over the folder undoes the change of the row before, so a car has one fault at a
        // time.
        std::filesystem::copy(
            source, root.folder / "Car",
            std::filesystem::copy_options::overwrite_existing | std::filesystem::copy_options::recursive);
        const std::string name = std::string("Car/") + c.file;
        std::string text = root.Read(name);
        const size_t at = text.find(c.text);
        // Without this a changed example file would leave the row with nothing to replace.
        ASSERT_NE(at, std::string::npos);
        root.Write(name, text.replace(at, std::strlen(c.text), c.changed));
        GarageSetup setup;
        VehicleDefinition definition;
        // Reading has to succeed even with the fault in place. It is Build that must refuse the
        // car.
        ASSERT_TRUE(definition.Read(platform::ProgramPath((root.folder / "Car/wren.hdv").string()), setup));
        HighDetailVehicle car;
        EXPECT_FALSE(car.Build(setup, definition, ExampleCarGraphics()));
        EXPECT_EQ(CountInTrace(c.complaint), 1);
    }
}

TEST_F(Condition, BrokenStateGoesBackToTheLastGoodOneAndDrivesOn) {
    int cars = 0;
    for (const bool oldTireModel : {true, false}) {
        SCOPED_TRACE(oldTireModel);
        TestCar car(oldTireModel);
        ASSERT_TRUE(car.built);
        car.Place({0, 0, 0});
        car.Run(1);
        const Vec3d good = car.Origin();
        // Three broken steps in a row are still expected to give one message per car, which is why
        // the count below goes up by one.
        for (int i = 0; i < 3; ++i) {
            car.model.SetCollisionForce({NAN, 0, 0}, {});
            car.Step();
        }
        car.model.ClearCollisionForce();
        car.Run(1);
        EXPECT_LT((car.Origin() - good).Length(), 0.05);
        EXPECT_EQ(CountInTrace("motion could not be computed"), ++cars);
        car.model.SetVelocity({0, 0, -10});
        car.controls.clutch = 1;
        car.Run(0.5);
        // 10 m/s for 0.5 s is about 5 m, so the car must really roll and not just hold its
        // restored place.
        EXPECT_GT((car.Origin() - good).Length(), 4);
    }
}

TEST_F(Condition, WheelsComeOffAndAreFittedAgain) {
    TestCar car;
    ASSERT_TRUE(car.built);
    car.Place({0, 0.3, 0});
    car.Step();
    EXPECT_EQ(car.TotalLoad(), 0);
    // The surface is found although the wheel hangs 0.3 m up and carries nothing.
    EXPECT_EQ(car.model.GetWheelSurface(0), &specialFX->materials[0]);  // the ground below the wheel
    car.Place({0, 0, 0});
    car.Run(1);
    const double load = car.TotalLoad();
    car.model.SetVelocity({0, 0, -10});
    car.model.DetachPart(0);
    car.Run(3);
    EXPECT_EQ(car.model.GetWheelSurface(0), nullptr);
    // With a wheel gone the car's origin sinks below the height it was placed at.
    EXPECT_LT(car.Origin().y, 0);
    EXPECT_TRUE(car.model.GetVelocity().IsFinite());
    // The car is lifted back to its place before the wheel is fitted, then given 2 s to settle on
    // its springs.
    car.Place({0, 0, 0});
    car.model.ReattachPart(0);
    car.Run(2);
    EXPECT_NEAR(car.TotalLoad(), load, 0.01 * load);
}

TEST_F(Condition, AReceivedStateLeavesTheWheelsTurning) {
    TestCar car;
    car.Place({0, 0, 0});
    car.model.SetVelocity({0, 0, -30});
    car.controls.clutch = 1;
    car.Run(0.5);
    const double speed = car.Speed();
    // The car gets its own state back. Wheels left standing by this would brake it through the
    // tyres, far beyond the 0.2 m/s allowed.
    car.model.SetPackedState(car.model.GetPackedState());
    car.Run(0.1);
    EXPECT_NEAR(car.Speed(), speed, 0.2);
}

TEST_F(Condition, DamageIsFeltAndRepaired) {
    TestCar car;
    ASSERT_TRUE(car.built);
    // Place and speed start afresh at each call, but damage stays, so the runs differ by the
    // damage alone.
    const auto drift = [&] {  // m to the side after 60 m
        car.Place({0, 0, 0});
        car.model.SetVelocity({0, 0, -30});
        car.controls.clutch = 1;
        car.Run(2);
        return std::fabs(car.Origin().x);
    };
    const double straight = drift(), drag = car.model.GetDrag();
    EXPECT_EQ(car.model.GetRepairableDamage(), 0);
    car.model.SetWheelDamage(0, 0.6);
    // A full 1 bends a wheel by 5 degrees, so 0.6 gives the 3 degrees checked below.
    car.model.ApplyDamage1(1);
    EXPECT_GT(car.model.GetRepairableDamage(), 0);
    EXPECT_NEAR(car.model.GetSuspensionDamage(), 0.3, 0.01);  // 3 degrees, as a share of ten
    EXPECT_GT(drift(), straight + 0.5);
    EXPECT_GT(car.model.GetDrag(), 1.1 * drag);
    car.model.Repair(true);
    EXPECT_EQ(car.model.GetSuspensionDamage(), 0);
    EXPECT_NEAR(drift(), straight, 0.05);
}

TEST_F(Condition, TravelsInARecord) {
    TestCar sender, receiver;
    ASSERT_TRUE(sender.built && receiver.built);
    sender.model.DetachPart(2);
    sender.model.PunctureTire(3);
    sender.model.SetTireWear(0, 0.75);
    sender.model.SetFuel(11.5);
    sender.model.SetWheelDamage(1, 1);  // bends the wheel by 5 degrees
    sender.model.ApplyDamage1(0.5);
    const PackedVehicleState state = sender.model.GetPackedState();
    // Bytes per wheel in the record. The bend of the second wheel takes two bytes, 24 and 25, with
    // the low one first.
    constexpr size_t wheel = 21;
    const auto bend = [](const PackedVehicleState& s) { return s[wheel + 3] | s[wheel + 4] << 8; };
    EXPECT_EQ(bend(state), 35746);
    receiver.model.SetPackedState(state);
    PackedVehicleState received = receiver.model.GetPackedState();
    // The receiver bends the wheel by half as much, and in a direction of its own.
    EXPECT_NEAR(bend(received), 0.6 * 35746 + 0, 2500);
    // The bend is the one value allowed to differ. With the sender's two bytes put in, the rest
    // must match byte for byte.
    received[wheel + 3] = state[wheel + 3], received[wheel + 4] = state[wheel + 4];
    EXPECT_EQ(received, state);
    // One step lets the receiver work out its tyre pressures from the state it was given.
    receiver.Step();
    PluginWheelTelemetry flat, full;
    receiver.model.GetWheelTelemetry(3, flat);
    receiver.model.GetWheelTelemetry(0, full);
    EXPECT_LT(flat.pressure, 0.2 * full.pressure);

    PackedVehicleState broken = state;
    const float nothing = NAN;
    // Four wheels of 21 bytes end at byte 84, where this number is overwritten. The fuel must come
    // through such a record unchanged.
    std::memcpy(broken.data() + 4 * wheel, &nothing, sizeof nothing);
    receiver.model.SetPackedState(broken);
    EXPECT_EQ(receiver.model.GetFuel(), 11.5);
}

TEST_F(Condition, TheNextDriverGetsTyresAsWarmAsTheyAre) {
    for (const bool oldTireModel : {true, false}) {
        SCOPED_TRACE(oldTireModel);
        TestCar car(oldTireModel);
        ASSERT_TRUE(car.built);
        PackedVehicleState state = car.model.GetPackedState();
        // The three tread zones take two bytes each, at 5, 7 and 9, followed by the inside at 11.
        constexpr size_t treadStart = 5, inside = 11;
        const auto put = [&](size_t at, double kelvin) {
            // Sixteen bits span -100 to 1000 K. For 95 degrees Celsius, 368.15 K, this gives
            // (368.15 + 100) * 59.577274, cut to 27891, stored as 243 and then 108.
            const auto packed = uint16_t((kelvin + 100) * 59.577274);
            state[at] = uint8_t(packed), state[at + 1] = uint8_t(packed >> 8);
        };
        constexpr double celsius[] = {95, 110, 120};
        for (size_t zone = 0; zone < 3; ++zone) put(treadStart + 2 * zone, celsius[zone] + celsiusZero);
        put(inside, 100 + celsiusZero);
        car.model.SetPackedState(state);
        car.Place({0, 1, 0});  // in the air, where the tyres keep their heat
        car.Run(0.1);
        for (int zone = 0; zone < 3; ++zone)
            EXPECT_NEAR(car.model.GetTireTemperature(0, zone), celsius[zone], 5);
    }
}

TEST_F(Condition, AWornOutBrakeStaysSoForTheNextDriver) {
    TestCar car;
    ASSERT_TRUE(car.built);
    PackedVehicleState state = car.model.GetPackedState();
    constexpr size_t wheel = 21, disc = 17;
    // Clears both bytes of the disc value for all four wheels, at 17, 38, 59 and 80.
    for (size_t i = 0; i < 4; ++i) state[i * wheel + disc] = state[i * wheel + disc + 1] = 0;
    car.model.SetPackedState(state);
    car.Place({0, 0, 0});
    car.model.SetVelocity({0, 0, -30});
    car.controls.clutch = car.controls.brake = 1;
    car.Run(1);
    // Full braking for a second may take off less than 5 m/s.
    EXPECT_GT(car.Speed(), 25);
}

TEST_F(Condition, BlownEngineOnlyBrakes) {
    for (const bool hasConditions : {false, true}) {
        SCOPED_TRACE(hasConditions);
        TestCar car;
        if (hasConditions) car.files.definition.engine.ReferenceConditions = {101325, 1.225, 293.15};
        // TestCar was built before the conditions were set, so it is built again to take them in.
        ASSERT_TRUE(car.model.Build(car.files.setup, car.files.definition, ExampleCarGraphics()));
        playerFile->shiftMode.SetClamped(3);
        car.model.ApplyDriverAids();
        car.Place({0, 0, 0});
        car.model.SetVelocity({0, 0, -25});
        car.controls.throttle = 1;
        car.Run(1);
        const double fast = car.Speed();
        // Shows that the engine really pulls before it is worn out, so the loss of drive below
        // means something.
        EXPECT_GT(fast, 26);

        PackedVehicleState state = car.model.GetPackedState();
        const float worn = 0;
        std::memcpy(state.data() + 116, &worn, sizeof worn);  // the engine's life
        car.model.SetPackedState(state);
        car.Run(0.5);
        EXPECT_TRUE(car.model.IsEngineBlown());
        // The throttle is still fully open, yet the engine must hold the car back.
        EXPECT_LT(car.model.GetEngineTorque(), 0);
        car.Run(1);
        EXPECT_LT(car.Speed(), fast);
    }
}

TEST_F(Condition, StalledEngineNeedsItsStarter) {
    playerFile->shiftMode.SetClamped(0), playerFile->autoClutch.SetClamped(0);
    TestCar car;
    ASSERT_TRUE(car.built);
    car.model.ApplyDriverAids();
    car.Place({0, 0, 0});
    car.model.StartEngine(true);
    // A direct request puts in second with the clutch engaged, and the held brake then drags the
    // engine down to a stop.
    car.model.RequestGear(2, GearReason::direct);
    car.controls.brake = 1;
    car.Run(1.5);
    EXPECT_NEAR(car.model.GetEngineSpeed(), 0, 0.1);
    // The clutch frees the engine from the standing car, and the throttle is what asks for the
    // starter.
    car.controls.clutch = car.controls.throttle = 1;
    car.Step();
    // One step has already passed, so the starter's time is set when the loop first reads it.
    // Until that time has run out the engine must not turn by itself.
    for (car.Step(); car.model.GetStarterTime() > 0.01 && car.time < 10; car.Step())
        ASSERT_LT(car.model.GetEngineSpeed(), 1);
    car.Run(1);
    EXPECT_GT(car.model.GetEngineSpeed(), 150);
}

TEST_F(Condition, GearsAreTakenAsTheBoxAllows) {
    struct Case {
        bool reverse, neutral;
        int from, asked, expected, reason = GearReason::direct;
    };
    // The reason decides which way a missing neutral is passed. From first a sequential request
    // for 0 goes on to reverse, an automatic one from second ends in first, and from reverse a
    // direct one goes to first. With neither reverse nor neutral, first is the lowest gear to be
    // had.
    constexpr Case cases[] = {
        {true, true, 2, 3, 3},
        {true, true, 1, -1, -1},
        {false, true, 1, -1, 0},
        {false, false, 2, -1, 1},
        {true, false, 1, 0, -1, GearReason::sequential},
        {true, false, 2, 0, 1, GearReason::automatic},
        {true, false, -1, 0, 1},
    };
    playerFile->shiftMode.SetClamped(0);
    for (const Case& c : cases) {
        SCOPED_TRACE(c.asked);
        ExampleCar files;
        files.definition.AllowReverseAndNeutral = {c.reverse, c.neutral};
        HighDetailVehicle car;
        ASSERT_TRUE(car.Build(files.setup, files.definition, ExampleCarGraphics()));
        const VehicleControls controls;
        car.SetControls(&controls);
        car.Place({0, 0, 0}, {});
        car.StartEngine(true);
        double time = 0;
        // The first pass puts the car in the starting gear by a direct request, the second asks
        // for the gear under test with the row's own reason.
        for (const bool asks : {false, true}) {
            car.RequestGear(asks ? c.asked : c.from, asks ? c.reason : int(GearReason::direct));
            // 200 steps give the box time to finish a change. The clock runs on through both
            // passes, so the second request comes later than the first.
            for (int step = 0; step < 200; ++step) car.Step(time += car.GetTimeStep(), true);
        }
        EXPECT_EQ(car.GetGear(), c.expected);
    }
}

}  // namespace

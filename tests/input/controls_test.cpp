// From keys to controls, and from controls to what the car gets.
#include <set>

#include "game/dynman.h"
#include "game/pluginmanager.h"
#include "inputtest.h"
#include "vehicle/vehicle.h"

namespace {

using Controls = InputTest;
using testing::ElementsAre;
using testing::ElementsAreArray;

TEST_F(Controls, AStrokeBetweenTwoFramesShowsInOneSampleAndOneFrame) {
    TapControl(CC_Headlights);
    Step();
    EXPECT_TRUE(IsControlActive(CC_Headlights));
    Frame(5);
    EXPECT_FALSE(IsControlActive(CC_Headlights));
    EXPECT_TRUE(IsFrameControlActive(CC_Headlights));
    Frame();
    EXPECT_FALSE(IsFrameControlActive(CC_Headlights));
}

TEST_F(Controls, AHeldKeyTriggersByTheModeOfItsControl) {
    for (const Control control : {CC_Headlights, CC_BiasForward, CC_LookLeft}) HoldControl(control, true);
    std::vector<double> repeats;
    int presses = 0, held = 0;
    for (int i = 0; i < 280; ++i) {
        Step();
        presses += GetControlValue(CC_Headlights) == 1, held += GetControlValue(CC_LookLeft) == 1;
        if (GetControlValue(CC_BiasForward) == 1) repeats.push_back(i * Game::stepLength);
    }
    EXPECT_EQ(presses, 1);
    EXPECT_EQ(held, 280);
    EXPECT_THAT(repeats, testing::Pointwise(testing::DoubleNear(0.003), {0.0, 0.48, 0.56, 0.64}));
}

TEST_F(Controls, AssignmentsOutsideTheDevicesAreNone) {
    for (const ControlAssignment to :
         {ControlAssignment{0, 89}, {0, 256}, {0, -1}, {4, 64}, {5, 0}, {-1, 3}}) {
        Assign(CC_Neutral, to.device, to.element);
        EXPECT_FALSE(controller->IsNeutralConfigured()) << to.device << ", " << to.element;
    }
    Assign(CC_Neutral, 4, 63);
    EXPECT_TRUE(controller->IsNeutralConfigured());
}

TEST_F(Controls, AControlThatLosesItsKeyWhileHeldIsReleased) {
    HoldControl(CC_LookLeft, true);
    Frame();
    Assign(CC_LookLeft, 0, ScanCode::none);
    Frame();
    EXPECT_EQ(GetFrameControlValue(CC_LookLeft), 0);
}

TEST_F(Controls, PedalKeysRampAtTheirRates) {
    HoldControl(CC_Throttle, true), HoldControl(CC_ClutchIn, true);
    EXPECT_EQ(Drive().clutch, 1);
    EXPECT_NEAR(Drive(39).throttle, 0.5, 1e-4);
    EXPECT_EQ(Drive(41).throttle, 1);

    HoldControl(CC_Throttle, false), HoldControl(CC_ClutchIn, false), HoldControl(CC_Brake, true);
    controller->brakeSensitivity.SetClamped(0);
    const VehicleControls controls = Drive(40);
    EXPECT_NEAR(controls.throttle, 0.25, 1e-4);  // the throttle falls faster than it rises
    EXPECT_NEAR(controls.brake, 0.5 * 0.5, 1e-4);
    EXPECT_NEAR(controls.clutch, 0.8, 1e-4);
}

TEST_F(Controls, SteeringKeysReverseFastAndCentreWithoutOvershoot) {
    HoldControl(CC_SteerRight, true);
    EXPECT_NEAR(Drive(80).steering, 0.4, 1e-4);
    HoldControl(CC_SteerRight, false), HoldControl(CC_SteerLeft, true);
    EXPECT_NEAR(Drive(10).steering, 0.2, 1e-4);
    EXPECT_EQ(Drive(300).steering, -1);
    HoldControl(CC_SteerLeft, false);
    controller->steeringSensitivity.SetClamped(2);
    EXPECT_NEAR(Drive(100).steering, -0.75, 1e-4);
    EXPECT_EQ(Drive(110).steering, 0);
}

TEST_F(Controls, KeysAreReleasedAsFastAsTheSettingSays) {
    HoldControl(CC_Throttle, true), HoldControl(CC_SteerLeft, true);
    EXPECT_EQ(Drive(200).throttle, 1);
    HoldControl(CC_Throttle, false), HoldControl(CC_SteerLeft, false);
    controller->keyboardReleaseRate.SetClamped(2);
    const VehicleControls controls = Drive(20);
    EXPECT_NEAR(controls.throttle, 0.5, 1e-4);
    EXPECT_NEAR(controls.steering, -0.8, 1e-4);
}

TEST_F(Controls, TheHighestGearButtonWins) {
    EXPECT_EQ(Drive().gear, -2);  // no gear chosen: there is no lever that could stand in neutral
    HoldControl(CC_Gear_3, false);
    EXPECT_EQ(Drive().gear, 0);
    for (const auto& [control, gear] :
         {std::pair{CC_Gear_R, -1}, {CC_Gear_2, 2}, {CC_Gear_9, 9}, {CC_Gear_1, 9}}) {
        HoldControl(control, true);
        EXPECT_EQ(Drive().gear, gear);
    }
    controller->gearSelectButtonHold.SetClamped(false);
    hwInput->SetDefaultControlModes();
    EXPECT_EQ(Drive().gear, -2);  // now gear buttons count only as they go down
}

TEST_F(Controls, TheFrameViewShiftsOncePerPress) {
    HoldControl(CC_ShiftUp, true);
    for (const bool shifts : {true, false}) {
        EXPECT_TRUE(Drive().shiftUp);
        Frame();
        EXPECT_EQ(hwInput->ReadControlsAtTime(HWInput::frameTime, 0).shiftUp, shifts);
    }
}

TEST_F(Controls, TheRingInterpolatesAndExtrapolatesALittle) {
    ControlSampleRing ring;
    EXPECT_EQ(ring.Read(5).throttle, 0);
    ControlEntries entries;
    for (int i = 0; i < 40; ++i) {  // the ring keeps the samples 8 to 39
        entries[CC_Throttle].value = float(i) / 50;
        entries[CC_Brake].value = entries[CC_RearFlap].value = i == 39;
        ring.Push(i, entries);
    }
    for (const auto& [at, sample] :
         {std::pair{20.0, 20.0}, {31.5, 31.5}, {38.25, 38.25}, {99.0, 39.5}, {0.0, 7.5}})
        EXPECT_NEAR(ring.Read(at).throttle, sample / 50, 1e-6) << at;
    EXPECT_EQ(ring.Read(99).brake, 1);
    EXPECT_FALSE(ring.Read(38.4).rearFlap);
    EXPECT_TRUE(ring.Read(38.6).rearFlap);
}

TEST_F(Controls, TheFilterKeepsANoisyAxisStill) {
    Assign(CC_Throttle, 1, 0), Assign(CC_Brake, 1, 2);
    controller->analogControlFilter.SetClamped(1);
    controller->filterSamples.SetClamped(5);
    ControlSampleRing ring;
    ControlEntries entries;
    for (int i = 0; i < 10; ++i) {
        entries[CC_Throttle].value = entries[CC_Brake].value = i == 9 ? 1 : 0.5f;
        ring.Push(i, entries);
    }
    EXPECT_EQ(ring.Read(9).throttle, 0.5f);
    EXPECT_EQ(ring.Read(9).brake, 1);  // the filter is not chosen for the brake
}

struct PedalPlugin : PluginObject {
    std::vector<std::string> asked;
    double throttle = 0.75;

    bool HasHardwareControl() const override { return true; }
    bool OverrideControl(const char* name, double& value) override {
        asked.push_back(name);
        value = throttle;
        return asked.back() == "Throttle";
    }
};

TEST_F(Controls, APluginIsAlwaysAskedButDrivesOnlyACarThatListsIt) {
    PedalPlugin plugin;
    PluginRecord& record = *pluginManager->GetPlugins().emplace_back(std::make_unique<PluginRecord>());
    record.object = &plugin;
    Vehicle& vehicle = *dynMan->slots[0].vehicle;
    vehicle.controlMode = localPhysics;
    dynMan->SetPlayerSlot(&dynMan->slots[0]);

    Step();
    EXPECT_EQ(GetControlValue(CC_Throttle), 0);
    ASSERT_EQ(plugin.asked.size(), size_t(controlCount));
    EXPECT_EQ(std::set(plugin.asked.begin(), plugin.asked.end()).size(), size_t(controlCount));
    EXPECT_EQ(plugin.asked[40], "ToggleAIControl");

    vehicle.plugins = {&record};
    Step();
    EXPECT_EQ(GetControlValue(CC_Throttle), 0.75f);
    plugin.throttle = NAN;
    Step();
    EXPECT_EQ(GetControlValue(CC_Throttle), 0);
    pluginManager->GetPlugins().clear();
}

}  // namespace

// Controller files.
#include <list>

#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "game/settings/plrfile.h"
#include "inputtest.h"

namespace {

using testing::HasSubstr;

class ControllerFile : public InputTest {
  protected:
    static void Put(const std::string& name, std::string_view text) {
        MakeDirectoryTree(MakePath(Folder::controllers));
        ASSERT_TRUE(WriteWholeFile(MakePath(Folder::controllers, name), text));
    }
    static ControlAssignment& Assignment(Control control) { return controller->assignments[control].current; }
    const std::string ann = root.Path() + "Players\\Ann\\", bob = root.Path() + "Players\\Bob\\";
};

TEST_F(ControllerFile, IsWrittenLineByLine) {
    controller->freelookMouseYawSpeed.SetClamped(0.0005f);
    ASSERT_TRUE(controller->CreateFile(ann, "Controller", false));
    const std::string text = *ReadWholeFile(ann + "Controller.ini");
    EXPECT_THAT(text, testing::StartsWith(
                          "[CONTROLS]\n[ Basic Controls ]\nBasic Controls=\"1\"\n\n[ General Controls ]\n"));
    for (const char* lines :
         {"\nSpeed Sensitive Steering=\"0.00000\"\n",
          "\nFreelook Mouse Yaw Speed=\"0.0005000000\" // Freelook yaw speed when using mouse.\n",
          "\n[ Controllers ]\nController 1 Axis  X Zone=\"(0.000000,0.500000,0.500000,0.500000,1.000000)\"\n",
          "\n[ Input ]\nControl - Throttle=\"(0, 30)\"\n",
          "\nControl - Neutral=\"(0, 89)\"\nControl - Reverse Gear=\"(0, 89)\"\n",
          "\nControl - Penalties Display=\"(0, 89)\"\n",
          "\n\n[ Force Feedback ]\nType=\"1\" // Type of force"})
        EXPECT_THAT(text, HasSubstr(lines));
    EXPECT_EQ(controller->settings.GetEntries().size(), 5u + 1 + 45 + 32 + 4 + controlCount + 39);
}

TEST_F(ControllerFile, EachProfileKeepsItsOwn) {
    ASSERT_TRUE(controller->CreateFile(ann, "Controller", true));
    controller->LoadForProfile(ann);
    Assignment(CC_Throttle) = {2, 9};
    controller->AxisZoneOf(3, 7).current.centre = 0.25f;
    ASSERT_TRUE(controller->Save());
    Assignment(CC_Horn) = {0, ScanCode::j};
    controller->LoadForProfile(ann);  // does nothing: this profile's file is loaded already
    EXPECT_TRUE(Assignment(CC_Horn).IsKey());

    ASSERT_TRUE(controller->CreateFile(bob, "Controller", true));
    EXPECT_EQ(Assignment(CC_Throttle), (ControlAssignment{0, ScanCode::a}));
    controller->lastLoadedName = "Bob's set";
    controller->LoadForProfile(ann);
    EXPECT_EQ(controller->lastLoadedName, "");
    EXPECT_EQ(Assignment(CC_Throttle), (ControlAssignment{2, 9}));
    EXPECT_EQ(controller->AxisZoneOf(3, 7).current.centre, 0.25f);
    EXPECT_FALSE(Assignment(CC_Horn).IsKey());
    EXPECT_FALSE(controller->Save(root.Path() + "Nowhere\\Controller.ini"));
}

TEST_F(ControllerFile, ControlsWaitForTheDeviceThatTheyWereAssignedOn) {
    using Makes = std::vector<VirtualController::Make>;
    const VirtualController::Make base{.name = "The \"Base\"\xC2\xAE"}, pedals{.name = "Pedals"},
        pad{.name = "Pad by Cable", .isPad = true};
    std::list<VirtualController> devices;
    const auto plugIn = [&](const Makes& makes) {
        devices.clear();
        for (const auto& make : makes) devices.emplace_back(make).SetAxis(0, 0.25);
        hwInput->Reinitialise();
    };
    plugIn({base, pedals, pad});
    for (int device = 0; const Control control : {CC_Throttle, CC_SteerLeft, CC_Horn}) {
        Assignment(control) = {++device, JoystickElement::LowerHalf(0)};
        controller->NoteDevice(Assignment(control));
    }
    controller->AxisZoneOf(0, 0).current = {0, 1, 1, 1, 1};  // the zone of a pedal
    controller->ignoreControllers.SetClamped(1);
    ASSERT_TRUE(controller->CreateFile(MakePath(Folder::controllers), "Set", false));
    EXPECT_THAT(*ReadWholeFile(MakePath(Folder::controllers, "Set.ini")),
                testing::Not(HasSubstr("Controller 1 Device")));
    ASSERT_TRUE(controller->CreateFile(ann, "Controller", false));
    const std::string stored = *ReadWholeFile(ann + "Controller.ini");

    const struct {
        Makes pluggedIn;
        float pedals, base, pad;
    } evenings[] = {{{pedals}, 0.75f, 0, 0},
                    {{base}, 0, 0.5f, 0},
                    {{base, pad}, 0, 0.5f, 0.5f},
                    {{{.name = "New Pedals"}, base}, 0, 0.5f, 0},
                    {{pedals, {.name = "Pad by Radio", .isPad = true}}, 0.75f, 0, 0.5f}};
    for (const auto& [makes, throttle, steerLeft, horn] : evenings) {
        root.components.reset();
        root.components.emplace();
        controller->LoadForProfile(ann);
        plugIn(makes);
        Step();
        EXPECT_NEAR(GetControlValue(CC_Throttle), throttle, 1e-4) << makes[0].name;
        EXPECT_NEAR(GetControlValue(CC_SteerLeft), steerLeft, 1e-4) << makes[0].name;
        EXPECT_NEAR(GetControlValue(CC_Horn), horn, 1e-4) << makes[0].name;
        plugIn({base, pedals, pad});
        ASSERT_TRUE(controller->Save());
        EXPECT_EQ(*ReadWholeFile(ann + "Controller.ini"), stored) << makes[0].name;
    }
}

// One player's evenings, each with other devices plugged in. Their axes rest at the given values.
class Evenings : public ControllerFile {
  protected:
    struct Device {
        std::string name;
        std::vector<double> rest;
    };
    void PlugIn(const std::vector<Device>& list) {
        plugged.clear();
        for (const auto& [name, rest] : list) {
            VirtualController& device = plugged.emplace_back(VirtualController::Make{
                .name = name, .axes = int(rest.size()), .buttons = 20, .vendor = 1, .product = 1});
            for (size_t axis = 0; axis < rest.size(); ++axis) device.SetAxis(int(axis), rest[axis]);
        }
        hwInput->Reinitialise();
    }
    void Begin(const std::vector<Device>& list) {
        root.components.reset();
        root.components.emplace();
        controller->LoadForProfile(ann);
        PlugIn(list);
    }
    // Assigns the first axis of one device to steering, and a pedal that rests at its low end to the
    // throttle.
    static void AssignDriving(int steering, int throttle, int pedal) {
        Assignment(CC_SteerLeft) = {steering, JoystickElement::LowerHalf(0)};
        Assignment(CC_SteerRight) = {steering, JoystickElement::UpperHalf(0)};
        Assignment(CC_Throttle) = {throttle, JoystickElement::UpperHalf(pedal)};
        controller->AxisZoneOf(throttle - 1, pedal).current = {0, 0, 0, 0, 1};
    }
    // The devices that steer and drive; "" for one that is missing.
    static std::string GetDrivers() {
        const auto nameOf = [](Control control) {
            return hwInput->GetDeviceName(Assignment(control).device - 1).value_or("");
        };
        return nameOf(CC_SteerLeft) + "," + nameOf(CC_Throttle);
    }
    std::list<VirtualController> plugged;
    const Device base{"Base", {0.5}}, pedals{"Pedals", {0, 0}}, box{"Box", {}};
};

TEST_F(Evenings, ANewWheelTakesThePlaceOfTheOldOneIfItDrivesAlike) {
    const Device wheel{"Wheel", {0.5, 0}}, alike{"New Wheel", {0.5, 0}}, pressed{"New Wheel", {0.5, 1}};
    PlugIn({wheel});
    AssignDriving(1, 1, 1);
    controller->NoteDevice(Assignment(CC_Throttle));
    ASSERT_TRUE(controller->CreateFile(ann, "Controller", false));
    const std::pair<std::vector<Device>, const char*> evenings[] = {
        {{pressed}, ","},  // the new pedal runs the other way
        {{pedals}, ","},
        {{box}, ","},
        {{box, alike}, "New Wheel,New Wheel"},
        {{pressed}, "New Wheel,New Wheel"},  // a known wheel, with a foot on the pedal
        {{wheel, alike}, "Wheel,Wheel"}};    // the old wheel is back
    for (const auto& [list, drivers] : evenings) {
        Begin(list);
        EXPECT_EQ(GetDrivers(), drivers) << list[0].name;
        ASSERT_TRUE(controller->Save());
    }
}

TEST_F(Evenings, DevicesThatNoFileNamesAreNotedOnceAllAreThere) {
    PlugIn({base, pedals, box});
    const int first = hwInput->GetDeviceName(0) == "Base" ? 1 : 2;
    AssignDriving(first, 3 - first, 0);
    ASSERT_TRUE(controller->CreateFile(MakePath(Folder::controllers), "Own", false));
    ASSERT_TRUE(controller->CreateFile(ann, "Controller", false));  // this file names no device either
    for (const bool loadsSet : {false, true}) {
        Begin({pedals, box});
        if (loadsSet) {
            EXPECT_EQ(GetDrivers(), ",Pedals");
            ASSERT_TRUE(controller->Load("Own"));
        }
        ASSERT_TRUE(controller->Save());
        Begin({base, pedals, box});
        EXPECT_EQ(GetDrivers(), "Base,Pedals") << loadsSet;
        ASSERT_TRUE(controller->Save());
    }
}

TEST_F(ControllerFile, DefaultSetsLeaveOtherControlsAlone) {
    for (const Control control : {CC_Horn, CC_PowerDemand, CC_Pause}) Assignment(control) = {1, 40};
    controller->ApplyDefaultAssignments(0);
    EXPECT_EQ(Assignment(CC_Pause).device, 1);
    controller->ApplyDefaultAssignments(7);
    EXPECT_EQ(controller->basicControls, 3);
    EXPECT_EQ(GetControlDescription(CC_Throttle), "JOY2 Y-");
    EXPECT_EQ(GetControlDescription(CC_Pause), "P_KEY");
    EXPECT_EQ(GetControlDescription(CC_PowerDemand), "");
    EXPECT_EQ(GetControlDescription(CC_Horn), "JOY1 B9");
}

TEST_F(ControllerFile, DamagedLinesAreTracedAndHarmless) {
    Put("Bad.ini",
        "[CONTROLS]\n"
        "Keyboard Steering=\"1e30\"\n"
        "Controller 1 Axis  X Zone=\"(0.1, 0.2, 0.3\"\n"
        "Controller 1 Axis  Y Zone=\"(nan, inf, 0, 0, 1)\"\n"
        "Controller 1 Axis  Z Zone=\"(3e38, -3e38, 0, 1e-44, 2e-44)\"\n"
        "control - throttle=\"(1, 3)\" // mine\n"
        "Control - Brake=\"pedal\"\n"
        "Control - Steer Left=\"(1, 5)\"\n"
        "Control - Steer Right=\"(99999999999999999999, -70000)\"\n"
        "Control - Warp=\"(0, 3)\"\n" +
            std::string(100000, '\xFF'));
    ASSERT_TRUE(controller->Load("Bad"));
    for (const char* place : {"line 4", "line 5", "line 8", "line 10", "line 11"})
        EXPECT_THAT(root.ReadTrace(), HasSubstr("Bad.ini, " + std::string(place) + ": "));
    EXPECT_EQ(controller->keyboardSteering, 5);
    EXPECT_EQ(controller->AxisZoneOf(0, 0).current.centre, 0.3f);
    EXPECT_EQ(controller->AxisZoneOf(0, 0).current.high, 1);
    EXPECT_TRUE(controller->AxisZoneOf(0, 1).IsUnchanged());
    EXPECT_EQ(Assignment(CC_Brake), (ControlAssignment{0, 0}));

    VirtualController pad;
    hwInput->Reinitialise();
    pad.SetAxis(1, 0.25);
    const VehicleControls controls = Drive();
    EXPECT_NEAR(controls.throttle, 0.5, 1e-4);
    EXPECT_LE(std::fabs(controls.steering), 1);
}

TEST_F(ControllerFile, IsFoundByNameOrByDevice) {
    Put("Mine.ini", "Control - Horn=\"(1, 33)\"\n");
    EXPECT_TRUE(controller->Load("Mine.INI"));
    EXPECT_EQ(controller->lastLoadedName, "Mine.INI");
    EXPECT_FALSE(controller->Load("Yours"));
    EXPECT_FALSE(controller->LoadForDevice());

    for (const auto& [name, found] : {std::pair{"..\\Controller\\Mine", false}, {"Mine", true}}) {
        const VirtualController pad({.name = name});
        hwInput->Reinitialise();
        EXPECT_EQ(controller->LoadForDevice(), found);
    }
    EXPECT_THAT(controller->notedDeviceName,
                testing::AllOf(HasSubstr("Mine"), testing::Not(HasSubstr("\\"))));
}

TEST_F(ControllerFile, ANewProfileBeginsWithTheSetOfWhatIsPluggedIn) {
    root.AddExampleContent();
    ASSERT_TRUE(PlayerFile().CreateProfile("Ann"));
    EXPECT_EQ(GetControlDescription(CC_Throttle), "A_KEY");
    EXPECT_EQ(controller->speedSensitiveSteering, 0.7f);
    EXPECT_EQ(controller->autoReverse, 1);

    // This pad's driver numbers the triggers last, and the shoulders after the sticks.
    constexpr int leftTrigger = 4, rightTrigger = 5, rightShoulder = 10;
    VirtualController pad({.name = "Nobody's Pad", .axes = 6, .hats = 0, .buttons = 15, .isPad = true});
    for (const int trigger : {leftTrigger, rightTrigger}) pad.SetAxis(trigger, 0);
    hwInput->Post();
    ASSERT_TRUE(PlayerFile().CreateProfile("Bob"));  // by the command line, before the devices are looked for
    hwInput->Reinitialise();
    const VehicleControls atRest = Drive(200);
    EXPECT_EQ(std::fabs(atRest.steering) + atRest.throttle + atRest.brake, 0);
    pad.SetAxis(0, 1), pad.SetAxis(rightTrigger, 1), pad.SetButton(rightShoulder, true);
    const VehicleControls driven = Drive(400);
    EXPECT_NEAR(driven.steering, 1, 1e-3);
    EXPECT_NEAR(driven.throttle, 1, 1e-3);
    EXPECT_EQ(driven.brake, 0);
    EXPECT_TRUE(driven.shiftUp);
    EXPECT_EQ(controller->ffbType, ffbGamepad);
}

TEST_F(ControllerFile, ANewProfileIsDrivenByAStickThatIsCentredElseByKeys) {
    root.AddExampleContent();
    struct Plugged {
        int axes;
        double secondAxis;
        const char* throttle;
        float speedSensitiveSteering;
    };
    for (const auto& [axes, secondAxis, throttle, speedSensitiveSteering] :
         {Plugged{0, 0, "A_KEY", 0.7f},  // a box of buttons
          {3, 0, "A_KEY", 0.7f},         // a wheel of an unknown make, whose pedal rests at 0
          {3, 0.5, "JOY1 Y-", 0}}) {
        VirtualController device({.axes = axes});
        device.SetAxis(1, secondAxis);
        for (const bool devicesAreKnown : {true, false}) {
            hwInput->Reinitialise();
            if (!devicesAreKnown) hwInput->Post();
            ASSERT_TRUE(PlayerFile().CreateProfile("Ann"));
            if (!devicesAreKnown) hwInput->Reinitialise();
            EXPECT_EQ(GetControlDescription(CC_Throttle), throttle) << axes;
            EXPECT_EQ(controller->speedSensitiveSteering, speedSensitiveSteering) << axes;
        }
    }
}

TEST_F(ControllerFile, TheExamplesRestAtZeroAndReachFullThrottle) {
    root.AddExampleContent();
    const struct {
        const char* name;
        std::array<double, 6> rest;
        int throttleAxis;
    } examples[] = {{"Gamepad", {0.52, 0.5, 0, 0.5, 0.5, 0}, 5}, {"Wheel", {0.5, 1, 1, 1, 0, 0}, 2}};
    VirtualController pad({.axes = 6});
    for (const auto& [name, rest, throttleAxis] : examples) {
        ASSERT_TRUE(controller->Load(name));
        hwInput->Reinitialise();
        for (int axis = 0; axis < 6; ++axis) pad.SetAxis(axis, rest[size_t(axis)]);
        const VehicleControls atRest = Drive(200);
        EXPECT_NEAR(std::fabs(atRest.steering) + atRest.throttle + atRest.brake + atRest.clutch, 0, 1e-3)
            << name;
        pad.SetAxis(throttleAxis, 1 - rest[size_t(throttleAxis)]);
        EXPECT_NEAR(Drive(200).throttle, 1, 1e-3) << name;
    }
    ASSERT_TRUE(controller->Load("Keyboard"));
    EXPECT_EQ(GetControlDescription(CC_Throttle), "A_KEY");
    EXPECT_THAT(root.ReadTrace(), testing::Not(HasSubstr("The setting")));
}

}  // namespace

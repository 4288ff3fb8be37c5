// The controls pages of the example's menus.
#include <gmock/gmock.h>

#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "input/capture.h"
#include "screens/controls/assignmentlist.h"
#include "screens/controls/axiscalibration.h"
#include "screens/controls/controlaxis.h"
#include "screens/controls/responsecurve.h"
#include "screens/menustate.h"
#include "support/gamemenus.h"
#include "support/testinput.h"
#include "ui/menucommands.h"
#include "ui/widgets/slider.h"
#include "ui/widgets/spinbox.h"

using testing::HasSubstr;

namespace {

constexpr std::string_view controlsPage = "ADVANCED CONTROLS MAPPING AND KEYBOARD";

// GoogleTest builds a new fixture for each test, so every test starts with its own menus, already
// on the controls page. The tests also read and change the globals behind the pages, such as
// controller, playerFile and menuState, so a value set there directly stands in for a choice made
// on a page.
struct ControlsPages : testing::Test {
    GameMenus menus;

    ControlsPages() { menus.GoTo(controlsPage); }
    // Returns a copy, so a test can keep the assignment from before a step, as with brake below,
    // and compare it with the one afterwards.
    static ControlAssignment Input(Control control) { return controller->assignments[control].current; }
    Options_ScrollingSelect& List() {
        return menus.Find<Options_ScrollingSelect>(APP_Unique_SelBox_ControlConfigList);
    }
    // Uses the control's value as its row number, which holds only while the list shows the
    // controls from the first one on. After a filter such as the seat checkbox has changed the
    // rows, it would click another control.
    void Pick(Control control) { menus.Click(MenuPoint{List().left + 40, List().GetRowTop(control) + 4}); }
    // The share runs from 0 at the left end of the track to 1 at the right. Adding 0.5 before the
    // cast rounds to the nearest pixel: on a track of 201 pixels, a share of 0.5 gives 100.5 and
    // so a click 101 pixels from x1.
    void Slide(WidgetType type, float share) {
        const auto& slider = menus.Find<Options_SliderBar>(type);
        menus.Click(
            MenuPoint{slider.GetX1() + int(share * float(slider.GetTrackLength()) + 0.5f), slider.top + 9});
    }
    std::string Shown(WidgetType type) { return menus.Find<Options_SpinBox>(type).GetText(); }
};

}  // namespace

TEST_F(ControlsPages, AControlIsAssignedAnewAndDrivesTheCar) {
    Pick(CC_Throttle);
    EXPECT_THAT(menus.Find(APP_TextValue_ControlConfigQuery).caption1, HasSubstr("Throttle"));
    // A reserved key is passed over and the popup keeps waiting, so the next key still belongs to
    // the same choice.
    menus.Key(ScanCode::capsLock);
    EXPECT_EQ(menus.Page(), "POPUP_CONTROL_SET") << "reserved";
    menus.Key(ScanCode::z);
    EXPECT_EQ(menus.Find(APP_TextValue_ControlConfigQuery).caption1, "Z is currently used for Brake.");
    // Escape here only refuses the conflict over Z. The popup stays open for another key, and Left
    // Shift, which nothing else uses, is taken at once and closes it.
    menus.Key(ScanCode::escape);
    menus.Key(ScanCode::leftShift);
    EXPECT_EQ(menus.Page(), controlsPage);
    EXPECT_EQ(List().GetItemText(CC_Throttle), "Throttle\tLeft Shift");
    EXPECT_EQ(Shown(APP_SpinBox_GameOpt_BasicControls), "Custom");

    Pick(CC_Neutral);
    menus.Key(ScanCode::z);
    // Enter accepts the conflict. The brake keeps its key, so both controls then have the same
    // input.
    menus.Key(ScanCode::enter);
    EXPECT_EQ(Input(CC_Neutral), Input(CC_Brake));
    Pick(CC_Neutral);
    // With no conflict to answer, Escape clears the assignment and closes the popup. A row's text
    // is the control's name, a tab and its input, with a dash for none.
    menus.Key(ScanCode::escape);
    EXPECT_EQ(menus.Page(), controlsPage) << "that key is not the page's";
    EXPECT_THAT(List().GetItemText(CC_Neutral), testing::EndsWith("\t-"));
    menus.Click(APP_CheckBox_Controls_Seat);
    EXPECT_EQ(List().GetItemCount(), 4);

    menus.StartSession();
    menus.Drive();
    // The key has to be held while time passes, because the control's value is read from the
    // frames that Wait runs. It is let go again at the end.
    HoldKey(ScanCode::leftShift, true);
    menus.Wait(0.1f);
    EXPECT_EQ(GetControlValue(CC_Throttle), 1);
    HoldKey(ScanCode::leftShift, false);
}

TEST_F(ControlsPages, SetsAreSavedAndLoadedAndNothingIsOverwritten) {
    // Goes to the controls page first, since a save before it can have left the menus on another
    // page.
    const auto save = [&](std::string_view name) {
        menus.GoTo(controlsPage);
        menus.Click("Save mine");
        menus.Type(name);
        menus.Click(APP_Button_AddController);
    };
    const std::string wheelFile = MakePath(Folder::controllers, "Wheel.ini"),
                      wheel = *ReadWholeFile(wheelFile);
    // The name differs from the existing file only in its case and still counts as taken. The
    // content is compared with the copy read beforehand, which shows that the file is untouched
    // while the question is open.
    save("wheel");
    EXPECT_EQ(menus.Page(), "CONTROLLER EXISTS PAGE");
    EXPECT_EQ(ReadWholeFile(wheelFile), wheel);
    menus.Key(ScanCode::enter);
    EXPECT_EQ(menus.Page(), "NEW_CONTROLLER");

    // Changed before the save, so the value becomes part of "Mine" and would be lost if showing
    // the keyboard preset also applied it.
    controller->steeringSensitivity.SetClamped(1.25f);
    save("Mine");
    EXPECT_EQ(Shown(APP_SpinBox_GameOpt_BasicControls), "Keyboard");
    EXPECT_EQ(controller->steeringSensitivity, 1.25f) << "showing a preset does not apply it";
    // Stepping the box does apply a preset: the throttle moves to device 1, and saving the player
    // writes that device as the first number of the assignment.
    menus.Spin(APP_SpinBox_GameOpt_BasicControls);
    EXPECT_EQ(Input(CC_Throttle).device, 1);
    ASSERT_TRUE(playerFile->Save());
    EXPECT_THAT(*ReadWholeFile(playerFile->GetProfileFolder() + "Controller.ini"),
                HasSubstr("Throttle=\"(1,"));

    // Names the set that the load button takes. "Mine" was saved with the keyboard assignments, so
    // loading it replaces device 1 and puts the throttle back on A.
    menuState.controllerFileName = "Mine";
    menus.Click(APP_Button_LoadController);
    EXPECT_EQ(List().GetItemText(CC_Throttle), "Throttle\tA");

    menus.Click("Save mine");
    menus.Key(ScanCode::escape);
    EXPECT_EQ(menus.Page(), "NEW_CONTROLLER") << "nothing is saved without a name";
    // Enter in the name box saves just as the button does, but the box has to be clicked first so
    // that the typing goes into it.
    menus.Click("CONTROLLER NAME");
    menus.Type("Another");
    menus.Key(ScanCode::enter);
    EXPECT_TRUE(platform::FileExists(MakePath(Folder::controllers, "Another.ini")));
}

TEST_F(ControlsPages, AnUnknownDeviceOffersItsNameForASetThatIsThenFound) {
    // The dot in the name is replaced by an underscore in the name offered for the set, while the
    // quotes are kept. LoadForDevice has to find the set under that changed name.
    const VirtualController wheel({.name = "Test Inc. \"GT\" Wheel"});
    menus.Wait(0.1f);
    RunCode("Detect and Load Default device");
    EXPECT_EQ(menus.Page(), "NO DETECT CONTROLLER");
    menus.Key(ScanCode::escape);
    menus.Click("Save mine");
    EXPECT_EQ(menuState.newControllerName, "Test Inc_ \"GT\" Wheel");
    menus.Click(APP_Button_AddController);
    EXPECT_TRUE(controller->LoadForDevice());
    menus.Wait(0.1f);
    EXPECT_EQ(menus.Find(APP_TextValue_ControllerDescription).caption1, "Test Inc_ \"GT\" Wheel");
}

TEST_F(ControlsPages, EachCarKeepsItsOwnSteeringTorque) {
    const std::string first = playerFile->vehicleFile;
    // Takes entry 1 if the first car is entry 0, and entry 0 otherwise, so the two cars always
    // differ. The catalogue needs at least two cars for this.
    const std::string second = GetVehicleEntry(FindVehicleIndex(first) == 0 ? 1 : 0)->file;
    menus.Click("Force feedback");
    // Two steps from 1 lead over 1.02 to 1.04, the value expected when the first car is chosen
    // again.
    menus.Spin(APP_SpinBox_Max_Steering_Torque, 2);
    playerFile->SetVehicle(second);
    EXPECT_EQ(controller->steeringTorquePerVehicleMult, 1);
    // The set is written while the second car's factor is 1. Loading it with the first car must
    // leave 1.04 alone, so the factor follows the car and not the set.
    ASSERT_TRUE(controller->CreateFile(MakePath(Folder::controllers), "Mine", false));
    playerFile->SetVehicle(first);
    EXPECT_FLOAT_EQ(controller->steeringTorquePerVehicleMult, 1.04f);
    ASSERT_TRUE(controller->Load("Mine"));
    EXPECT_FLOAT_EQ(controller->steeringTorquePerVehicleMult, 1.04f);
}

TEST_F(ControlsPages, AWheelIsAssignedCalibratedAndPlotted) {
    VirtualController wheel;
    hwInput->Reinitialise();
    Pick(CC_SteerLeft);
    // From the middle at 0.5 this is a way of only 0.2, which is not taken as a choice. The next
    // position, 0.1, is 0.4 away and assigns the lower half of the axis.
    wheel.SetAxis(0, 0.3);
    menus.Wait(0.1f);
    EXPECT_EQ(menus.Page(), "POPUP_CONTROL_SET") << "too short a way";
    wheel.SetAxis(0, 0.1);
    menus.Wait(0.1f);
    ASSERT_EQ(Input(CC_SteerLeft), (ControlAssignment{1, JoystickElement::LowerHalf(0)}));

    wheel.SetAxis(0, 0.5);
    menus.Wait(0.1f);
    const ControlAssignment brake = Input(CC_Brake);
    Pick(CC_Brake);
    // The same half already steers left, so this raises a conflict. After the refusal the axis
    // returns by 0.4, far enough to count as a choice if the popup did not disregard it.
    wheel.SetAxis(0, 0.1);
    menus.Wait(0.1f);
    menus.Key(ScanCode::escape);
    wheel.SetAxis(0, 0.5);
    menus.Wait(0.1f);
    EXPECT_EQ(Input(CC_Brake), brake) << "letting go after a refused conflict is no new choice";
    menus.Key(ScanCode::escape);
    menus.Key(ScanCode::escape);
    ASSERT_EQ(menus.Page(), controlsPage);
    wheel.SetAxis(0, 0.1);

    menus.Click("Calibration");
    EXPECT_TRUE(menus.Find(APP_Button_Control_SetBrakeMax).IsDisabled());
    // Takes the axis's present position, 0.1, as full left, which is why the wheel was moved there
    // just before.
    menus.Click(APP_Button_Control_SetSteeringMaxLeft);
    Slide(APP_Slider_GameOpt_Steering_Deadzone, 0.5f);
    // Slightly off the middle on purpose: the slider still has to land on exactly 1.
    Slide(APP_Slider_GameOpt_Steering_Sensitivity, 0.51f);
    EXPECT_EQ(controller->steeringSensitivity, 1);
    const AxisZone zone = ControlAxis::Of(CC_SteerLeft)->GetZone();
    EXPECT_NEAR(zone.low, 0.1, 0.001);
    EXPECT_NEAR(zone.lowerStart, 0.4, 0.005);

    wheel.SetAxis(0, 0.25);
    menus.Wait(0.1f);
    // With 21 columns, column i stands for position i / 20. Column 2 is 0.1, the full end; column
    // 5 is 0.25, where (0.4 - 0.25) / (0.4 - 0.1) gives 0.5; column 9 is 0.45, inside the dead
    // zone. Filled columns lie between the wheel's position and the centre, so 6 and 9 are filled
    // but 4 and 12 are not.
    const auto columns = menus.Find<Options_TestInput>(APP_Picture_TestSteering).Plot(21);
    EXPECT_NEAR(columns[2].height, 1, 0.01) << "the end that was taken";
    EXPECT_NEAR(columns[5].height, 0.5, 0.02);
    EXPECT_EQ(columns[9].height, 0) << "the dead zone";
    for (size_t i : {4, 6, 9, 12}) EXPECT_EQ(columns[i].filled, i > 5 && i < 10) << i;

    HoldKey(ScanCode::a, true);
    menus.Wait(2);
    EXPECT_TRUE(menus.Find<Options_TestInput>(APP_Picture_TestThrottle).Plot(10)[8].filled);
    HoldKey(ScanCode::a, false);
}

TEST_F(ControlsPages, AWheelKeepsItsCentreWhenItIsAssignedFromOneSideToTheOther) {
    VirtualController wheel;
    hwInput->Reinitialise();
    // The wheel goes from 0.05 straight to 0.95 without stopping in the middle. The position it
    // starts from in the second round must not be taken for its centre.
    for (const auto& [control, position] : {std::pair{CC_SteerLeft, 0.05}, {CC_SteerRight, 0.95}}) {
        Pick(control);
        wheel.SetAxis(0, position);
        menus.Wait(0.1f);
        ASSERT_TRUE(Input(control).IsAxis());
    }
    const AxisZone zone = ControlAxis::Of(CC_SteerRight)->GetZone();
    EXPECT_EQ(zone.lowerStart, 0.5f);
    EXPECT_EQ(zone.upperStart, 0.5f);
}

TEST_F(ControlsPages, ForceFeedbackStepsAsItsScalesGo) {
    menus.Click("Force feedback");
    menus.Click(APP_CheckBox_Steering_FromVEH);
    const struct {
        WidgetType type;
        float from;
        int step;
        std::string_view shown;
    } cases[] = {{APP_SpinBox_SteeringWheelRange, 1440, 1, "40 deg"},
                 {APP_SpinBox_SteeringWheelRange, 40, -1, "1440 deg"},
                 {APP_SpinBox_SteeringWheelRange, 275, 1, "280 deg"},
                 {APP_SpinBox_SteeringWheelRange, 275, -1, "270 deg"},
                 {APP_SpinBox_ForceFB_ControlType, ffbGamepad, 1, "Off"},
                 {APP_SpinBox_ForceFB_ControlType, ffbCustom, -1, "Game Pad"},
                 {APP_SpinBox_Max_Steering_Torque, 1, 1, "1.02"},
                 {APP_SpinBox_Max_Steering_Torque, 1, -1, "0.99"},
                 {APP_SpinBox_Max_Steering_Torque, 5, 1, "5.10"},
                 {APP_SpinBox_Max_Steering_Torque, 1.013f, 1, "1.04"},
                 {APP_SpinBox_Max_Steering_Torque, 0.01f, -1, "0.01"}};
    // Each case sets all three values from the same number and looks only at the one its box
    // shows. SetClamped keeps the other two within their ranges.
    for (const auto& [type, from, step, shown] : cases) {
        controller->steeringWheelRange.SetClamped(int32_t(from));
        controller->ffbType.SetClamped(int32_t(from));
        controller->steeringTorquePerVehicleMult.SetClamped(from);
        menus.Spin(type, step);
        EXPECT_EQ(Shown(type), shown) << from;
    }
    EXPECT_EQ(menus.Find(APP_Slider_ForceFeedBackStrength).caption1, "+100%");
}

TEST(AxisCalibration, APedalAtRestKeepsTheZoneInOrder) {
    using Button = Options_SetControllerAxisZone;
    // The zone's five numbers must never decrease from low to high. A rest position of 0.9 on the
    // lower half becomes lowerStart and has the centre and upperStart at 1. On the upper half, 0.6
    // becomes upperStart and the centre lies halfway from 0.5, at 0.55.
    const struct {
        bool upperHalf;
        float position;
        std::array<float, 5> zone;
    } cases[] = {{false, 0.9f, {0, 0.9f, 1, 1, 1}},
                 {true, 0.1f, {0, 0, 0, 0.1f, 1}},
                 {true, 0.6f, {0, 0.5f, 0.55f, 0.6f, 1}}};
    for (const auto& [upperHalf, position, expected] : cases) {
        AxisZone z;
        Button::Calibrate(z, Button::Mark::released, upperHalf, position);
        EXPECT_THAT((std::array{z.low, z.lowerStart, z.centre, z.upperStart, z.high}),
                    testing::Pointwise(testing::FloatNear(1e-6f), expected));
    }
}

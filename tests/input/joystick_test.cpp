// Game controllers, as virtual ones of the platform's library: their elements, their coming and going, and
// assigning them.
#include <list>

#include "game/osman.h"
#include "game/settings/plrfile.h"
#include "input/capture.h"
#include "inputtest.h"

namespace {

using J = JoystickElement;

class Joystick : public InputTest {
  protected:
    Joystick() { Plug(); }
    void Plug(const VirtualController::Make& make = {}) { pad.emplace(make), Notice(); }
    void Notice() {
        osMan->PumpMessages();
        Frame(), Frame();
    }
    float Read(int element) {
        Assign(CC_Horn, 1, element);
        Step();
        return GetControlValue(CC_Horn);
    }
    std::optional<ControlAssignment> Capture(bool start = false) {
        Frame();
        return CaptureAssignment(start);
    }
    std::optional<VirtualController> pad;
};

TEST_F(Joystick, ZonesDivideAnAxis) {
    const AxisZone plain, deadCentre{0.1f, 0.4f, 0.5f, 0.6f, 0.9f}, pedal{0, 1, 1, 1, 1};
    const struct {
        AxisZone zone;
        double position, lower, upper;
    } cases[] = {{plain, 0, 1, 0},           {plain, 0.75, 0, 0.5},    {deadCentre, 0.55, 0, 0},
                 {deadCentre, 0.25, 0.5, 0}, {deadCentre, 0.95, 0, 1}, {pedal, 1, 0, 0},
                 {pedal, 0.25, 0.75, 0}};
    for (const auto& [zone, position, lower, upper] : cases) {
        controller->AxisZoneOf(0, 2).current = zone;
        hwInput->ApplyAxisZones();
        pad->SetAxis(2, position);
        EXPECT_NEAR(Read(J::LowerHalf(2)), lower, 1e-4) << position;
        EXPECT_NEAR(Read(J::UpperHalf(2)), upper, 1e-4) << position;
    }
    hwInput->joysticks[0].ApplyZone(0, deadCentre);
    EXPECT_NEAR(hwInput->joysticks[0].GetCentredHalf(0, 0.25f, -1), 0.5, 1e-6);
    EXPECT_NEAR(hwInput->joysticks[0].GetHalfWithSensitivity(0, 0.75f, 1, 0), 0.25, 1e-6);
}

TEST_F(Joystick, HatsGiveFourDirectionsAndSurplusButtonsAreLeftOut) {
    Plug({.axes = 10, .hats = 5, .buttons = 40});
    using V = VirtualController;
    constexpr float diagonal = 0.7071f;
    const std::pair<int, std::array<float, 4>> cases[] = {{V::up | V::right, {diagonal, diagonal, 0, 0}},
                                                          {V::up | V::left, {diagonal, 0, 0, diagonal}},
                                                          {V::down, {0, 0, 1, 0}},
                                                          {0, {}}};
    for (const auto& [bits, values] : cases) {
        pad->SetHat(3, bits);
        for (int direction = 0; direction < 4; ++direction)
            EXPECT_NEAR(Read(J::Hat(3, direction)), values[size_t(direction)], 1e-4) << bits;
    }
    pad->SetButton(31, true), pad->SetButton(39, true);
    EXPECT_EQ(Read(J::Button(31)), 1);
    EXPECT_EQ(Read(J::Button(7)), 0);
}

TEST_F(Joystick, AxesDriveAtOnceAndHatsLikeKeys) {
    controller->ApplyDetectedDefaultAssignments();
    Assign(CC_Brake, 1, J::Hat(0, J::up));
    pad->SetAxis(0, 0.25), pad->SetAxis(1, 0), pad->SetHat(0, VirtualController::up);
    const VehicleControls controls = Drive();
    EXPECT_NEAR(controls.steering, -0.5, 1e-4);
    EXPECT_EQ(controls.throttle, 1);
    EXPECT_NEAR(controls.brake, 0.0125, 1e-6);

    controller->useKeyboardRatesForAnalog.SetClamped(true);
    pad->SetAxis(1, 0.5);
    EXPECT_NEAR(Drive().throttle, 0.9, 1e-4);
}

TEST_F(Joystick, PulledOutItPressesNothingAndPluggedInItIsBack) {
    controller->ApplyDetectedDefaultAssignments();
    hwInput->SetDefaultControlModes();
    pad->SetAxis(1, 0);
    HoldControl(CC_ClutchIn, true);
    ASSERT_EQ(Drive().throttle, 1);

    pad.reset();
    const VehicleControls controls = Drive();  // before the game has noticed
    EXPECT_EQ(controls.throttle, 0);
    EXPECT_EQ(controls.steering, 0);
    Notice();
    EXPECT_EQ(hwInput->GetDeviceName(0), std::nullopt);
    EXPECT_EQ(Drive().clutch, 1);

    Plug();
    pad->SetAxis(1, 0);
    EXPECT_EQ(Drive().throttle, 1);
    Plug({.name = std::string(200, 'x'), .vendor = 0x1234, .product = 0xABCD});
    pad->SetAxis(1, 0);
    EXPECT_EQ(Drive().throttle, 1) << "it took the place of the only one";
    EXPECT_EQ(hwInput->GetDeviceName(0), std::string(127, 'x'));
    EXPECT_EQ(hwInput->GetVendorId(0), 0x1234);
    EXPECT_EQ(hwInput->GetProductId(0), 0xABCD);
}

TEST_F(Joystick, PulledOutItIsWaitedForThoughItsTwinIsThere) {
    VirtualController twin;
    Notice();
    controller->ApplyDetectedDefaultAssignments();
    pad.reset();
    Notice();
    twin.SetAxis(1, 0);
    EXPECT_EQ(Drive().throttle, 0);
    Plug();
    pad->SetAxis(1, 0), twin.SetAxis(1, 0.5);
    EXPECT_EQ(Drive().throttle, 1);
}

TEST_F(Joystick, WithoutDetectionALostOneIsLookedForEveryThreeSeconds) {
    controller->realtimeControllerDetection.SetClamped(false);
    Plug();
    pad->SetButton(0, true);
    Step(1100);
    EXPECT_EQ(Read(J::Button(0)), 0);
    Step(120);
    EXPECT_EQ(Read(J::Button(0)), 1);
}

TEST_F(Joystick, FourAreUsed) {
    std::list<VirtualController> more(4);
    Notice();
    EXPECT_EQ(hwInput->GetUsedJoystickCount(), 4);
    Assign(CC_Horn, 4, J::Button(2));
    std::next(more.begin(), 2)->SetButton(2, true);
    Step();
    EXPECT_EQ(GetControlValue(CC_Horn), 1);
}

TEST_F(Joystick, EachHasItsNumberAgainInWhateverOrderTheyArePluggedIn) {
    const VirtualController::Make wheel{.name = "Wheel", .vendor = 1, .product = 1};
    const VirtualController pedals({.name = "Pedals", .vendor = 2, .product = 1});
    Plug(wheel);
    EXPECT_EQ(hwInput->GetDeviceName(0), "Wheel");
    pad.reset();
    Notice();
    EXPECT_EQ(hwInput->GetDeviceName(0), std::nullopt);
    EXPECT_EQ(hwInput->GetDeviceName(1), "Pedals") << "they must not steer now";
    Plug(wheel);
    EXPECT_EQ(hwInput->GetDeviceName(0), "Wheel");
    const VirtualController handBrake({.name = "Hand Brake", .axes = 1}), box({.name = "Box", .axes = 0});
    Notice();
    EXPECT_EQ(hwInput->GetDeviceName(1), "Pedals") << "a new one must not be the throttle";
    EXPECT_EQ(hwInput->GetDeviceName(3), "Box");
}

TEST_F(Joystick, NothingIsPressedOnAnAxisThatItLacks) {
    pad->SetAxis(3, 0);
    EXPECT_EQ(Read(J::LowerHalf(3)), 1);
    Plug({.axes = 3});
    EXPECT_EQ(Read(J::LowerHalf(3)), 0);
}

TEST_F(Joystick, CapturingAPedalMakesItsWholeTravelCount) {
    for (const auto& [rest, pressed, text] :
         {std::tuple{0.0, 0.6, "JOY1 Y+"}, {1.0, 0.4, "JOY1 Y-"}, {0.5, 0.8, ""}}) {
        controller->AxisZoneOf(0, 1).Revert();
        pad->SetAxis(1, rest);
        EXPECT_FALSE(Capture(true));
        pad->SetAxis(1, pressed);
        const ControlAssignment captured = Capture().value_or(ControlAssignment());
        ASSERT_EQ(captured.GetDescription(), text);
        hwInput->ApplyAxisZones();
        if (captured.IsAxis()) {
            EXPECT_NEAR(Read(captured.element), 0.6, 1e-4);
        }
    }
}

TEST_F(Joystick, TwoPedalsOnOneAxisBothCountWhateverStoodThereBefore) {
    for (const AxisZone& before : {AxisZone{0, 0.98f, 1, 1, 1}, {0, 0, 0, 0.02f, 1}}) {
        controller->AxisZoneOf(0, 1).current = before;
        for (const double end : {0.0, 1.0}) {
            pad->SetAxis(1, 0.5);
            Capture(true);
            pad->SetAxis(1, end);
            const ControlAssignment pedal = Capture().value();
            hwInput->ApplyAxisZones();
            EXPECT_EQ(Read(pedal.element), 1) << end;
        }
    }
}

TEST_F(Joystick, OneThatIsPluggedInDuringACaptureMustBeMovedToo) {
    pad.reset();
    Notice();
    EXPECT_FALSE(Capture(true));
    Plug();
    EXPECT_FALSE(Capture());
    pad->SetAxis(1, 1);
    EXPECT_EQ(Capture(), (ControlAssignment{1, J::UpperHalf(1)}));
}

TEST_F(Joystick, CaptureTakesNewButtonsOnlyAndKeysFirst) {
    pad->SetButton(5, true);
    EXPECT_FALSE(Capture(true));
    EXPECT_FALSE(Capture());
    const VirtualController another;
    Notice();
    EXPECT_FALSE(Capture()) << "a switch that is on";
    pad->SetButton(2, true);
    TapKey(ScanCode::up);
    EXPECT_EQ(Capture(), (ControlAssignment{0, ScanCode::up}));
    EXPECT_EQ(Capture(), (ControlAssignment{1, J::Button(2)}));
    EXPECT_EQ(KeyAssignmentFilter(ScanCode::escape), ScanCode::none);
    EXPECT_EQ(KeyAssignmentFilter(ScanCode::capsLock), reservedKey);
}

TEST(Assignment, HasAShortText) {
    const std::pair<ControlAssignment, const char*> cases[] = {
        {{0, 89}, ""},         {{0, 100}, ""},        {{0, 216}, ""},       {{0, 42}, "LF_SHFT"},
        {{0, 88}, "F12"},      {{0, 200}, "UP_ARR"},  {{0, 196}, "F10"},    {{0, 130}, "-EMPTY-"},
        {{1, 15}, "JOY1 S1-"}, {{4, 23}, "JOY4 P1L"}, {{2, 40}, "JOY2 B9"}, {{2, 64}, ""},
        {{5, 0}, ""}};
    for (const auto& [assignment, text] : cases) EXPECT_EQ(assignment.GetDescription(), text);
}

TEST_F(InputTest, QuickChatsAreNamedAfterTheirCommands) {
    playerFile->quickChat[0].Set(""), playerFile->quickChat[11].Set("/VOTE YES");
    hwInput->BuildControlNames();
    EXPECT_EQ(GetControlName(CC_QuickChat01), "Quick Chat #1");
    EXPECT_EQ(GetControlName(CC_QuickChat12), "Vote Yes");
    EXPECT_EQ(GetControlName(CC_AlternateEsc), "Alternate ESC");
    EXPECT_EQ(GetControlName(controlCount), "");
}

}  // namespace

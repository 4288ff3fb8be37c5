// Keys for developers: wind, failures, the other tyre model, and torques that roll and tip the car.
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "input/controller.h"
#include "input/controls.h"
#include "input/devices/keyboard.h"
#include "input/hwinput.h"
#include "vehicle/highdetail/highdetailvehicle.h"

// With the clutch pressed, Ctrl, Shift and Alt roll, turn and tip the car.
void HighDetailVehicle::ApplyTestTorques() {
    if (GetControlValue(CC_ClutchIn) < 0.5f) return;
    struct Test {
        int key, otherKey;  // scan codes
        double torque;      // N m
        int axis;
    };
    constexpr Test tests[] = {{0x1D, 0x9D, 25000, 2}, {0x2A, 0x36, 75000, 1}, {0x38, 0xB8, 50000, 0}};
    // A key that the player drives with does not count: by default Alt shifts gears, and that goes with the
    // clutch.
    const auto isPressed = [](int key) {
        return IsKeyTriggered(key) && !std::ranges::count(controller->assignments, ControlAssignment{0, key},
                                                          &PFController::current);
    };
    for (const Test& test : tests)
        if (isPressed(test.key) || isPressed(test.otherKey))
            chassis->torque += chassis->orientation.Column(test.axis) * test.torque;
}

namespace {

// Scan codes, with the keys that are held beside them in the high byte.
constexpr uint16_t windKey = 0x0011, failureKey = 0x2012, tireModelKey = 0x2014, contactKey = 0x200D;

// Acts once for each press.
class KeyLatch {
  public:
    explicit KeyLatch(uint16_t keyCode) : code(keyCode) {}
    bool IsPressed() {
        const bool before = down;
        down = IsKeyTyped(code);
        return down && !before;
    }

  private:
    uint16_t code;
    bool down = false;
};

void ShowSetting(const char* label, const char* value) {
    const std::string text = TranslateText(label);
    PostRemoveMessageEvent(text, true);
    PostAddMessageEvent(text + " " + TranslateText(value));
}

}  // namespace

void HighDetailVehicle::TakeDevelopmentKeys() {
    static KeyLatch failure(failureKey), tireModel(tireModelKey), contacts(contactKey);
    // The wind key has no effect where it is also the throttle: it would push the car along every straight.
    const bool isThrottle = controller->assignments[CC_Throttle].current == ControlAssignment{0, ScanCode::w};
    if (owner && !isThrottle && IsKeyTyped(windKey))
        owner->vehicle->windFront = owner->vehicle->windRear = Vec3(chassis->velocity * 0.1);
    if (failure.IsPressed()) condition.ShowNextFailure();
    if (tireModel.IsPressed()) {
        playerFile->oldTireModel.SetClamped(!playerFile->oldTireModel);
        for (HighDetailWheel& wheel : wheels) wheel.RestoreRing();
        ShowSetting("Using Tire Model:", playerFile->oldTireModel ? "Old" : "New");
    }
    if (contacts.IsPressed()) {
        playerFile->tgmDisplay.SetClamped(!playerFile->tgmDisplay);
        ShowSetting("TGM Display:", playerFile->tgmDisplay ? "Yes" : "No");
    }
}

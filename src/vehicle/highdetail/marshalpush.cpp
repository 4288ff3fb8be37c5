// Marshals push a stranded car.
#include <utility>

#include "foundation/text.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "input/hwinput.h"
#include "vehicle/highdetail/highdetailvehicle.h"

// Pushes a stranded car by adding a force to its chassis. ApplyPushAssist lets PushVehicle act
// only while pushTimer is negative and pushLevel is not 0; the driver's controls then choose the
// direction.
void HighDetailVehicle::ApplyPushAssist() {
    if (owner && owner->vehicle->pushTimer < 0 && owner->vehicle->pushLevel != 0)
        PushVehicle(owner->vehicle->pushLevel);
}

// Marshals push a stranded car where its driver wants to go, up to a running pace.
void HighDetailVehicle::PushVehicle(float strength) {
    constexpr double runningPace = 7;  // m/s
    // The push fades with speed: full strength at rest, half at 3.5 m/s, none at 7.
    const double push = (runningPace - chassis->velocity.Length()) * double(strength) / runningPace;
    if (push <= 0) return;
    const auto explain = [this](const char* text) {
        if (!std::exchange(pushExplained, true)) PostAddMessageEvent(TranslateText(text));
    };
    // Forward is the negative direction along column 2, so the throttle counts as minus until
    // reverse gear or shift-down turns the push round.
    double direction = -unfilteredThrottle;
    if (gearbox.reverseAllowed) {
        explain("Use throttle and gear direction to push vehicle");
        if (gearbox.gear == -1) direction = unfilteredThrottle;
    } else {
        explain("Use throttle and shift direction to push vehicle");
        constexpr float pressed = 0.1f;
        if (const float shiftDown = GetControlValue(CC_ShiftDown); shiftDown > pressed) direction = shiftDown;
    }
    chassis->force += chassis->orientation.Column(2) * (direction * push);
}

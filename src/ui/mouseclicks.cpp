#include "ui/mouseclicks.h"

#include <cstdlib>
#include <optional>

namespace {

std::optional<MouseEvent> Classify(bool now, bool before, MouseEvent press, MouseEvent release,
                                   MouseEvent held) {
    if (!now && !before) return std::nullopt;
    return now && before ? held : now ? press : release;
}

// Whether two presses are close enough together for a double click. A user who has moved on to another button
// means to click that one, however quick he is.
bool IsNear(MenuPoint one, MenuPoint other) {
    constexpr int unsteadyHand = 8;
    return std::abs(one.x - other.x) <= unsteadyHand && std::abs(one.y - other.y) <= unsteadyHand;
}

}  // namespace

void MenuPointer::ClassifyMouseEvent(float frameTime) {
    using enum MouseEvent;
    // The press came at some time during the last frame, which was long if it loaded a page. So the length of
    // that frame is added only after the test for a double press.
    const MouseEvent press =
        pressInterval <= doublePressTime && IsNear(position, pressPosition) ? LeftDoublePress : LeftPress;
    pressInterval += frameTime;
    if (left && !previous.left && wheel == 0) {
        pressInterval = press == LeftDoublePress ? longPressInterval : 0;
        pressPosition = position;
    }
    event = Classify(left, previous.left, press, LeftRelease, LeftHeld).value_or(Hover);
    event = Classify(middle, previous.middle, MiddlePress, MiddleRelease, MiddleHeld).value_or(event);
    event = Classify(right, previous.right, RightPress, RightRelease, RightHeld).value_or(event);
    if (wheel != 0) event = wheel > 0 ? WheelForward : WheelBack;
}

// In a frame in which the wheel was turned, `previous` stays as it was, so that a button's change is reported
// in the next frame. A list that never got the release would scroll on by itself.
void MenuPointer::EndFrame(float frameTime) {
    if (wheel != 0) return;
    dragTime = event == MouseEvent::LeftHeld ? dragTime + frameTime : 0;
    previous = *this;
}

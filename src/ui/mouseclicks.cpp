#include "ui/mouseclicks.h"

#include <cstdlib>
#include <optional>

namespace {

std::optional<MouseEvent> Classify(bool now, bool before, MouseEvent press, MouseEvent release,
                                   MouseEvent held) {
    if (!now && !before) return std::nullopt;
    return now && before ? held : now ? press : release;
}

// Who has moved to another button means it, however quick he is.
bool IsNear(MenuPoint one, MenuPoint other) {
    constexpr int unsteadyHand = 8;
    return std::abs(one.x - other.x) <= unsteadyHand && std::abs(one.y - other.y) <= unsteadyHand;
}

}  // namespace

void MenuPointer::ClassifyMouseEvent(float frameTime) {
    using enum MouseEvent;
    // A press has come during the last frame, which is long when it has loaded the next page.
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

// What a button did in a frame that went to the wheel is the next frame's event: a list whose release was
// lost would scroll on by itself.
void MenuPointer::EndFrame(float frameTime) {
    if (wheel != 0) return;
    dragTime = event == MouseEvent::LeftHeld ? dragTime + frameTime : 0;
    previous = *this;
}

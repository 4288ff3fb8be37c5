// A key that is held repeats. The pause before the first repeat is longer.
#include "input/inputelement.h"

void InputElement::Update(float elapsed) {
    const bool down = IsDown();
    edge = down && !wasDown;
    pulse = edge;
    if (edge) {
        repeatTimer = repeatDelay;
    } else if (down && repeatTimer < 0) {
        repeatTimer += repeatInterval;
        pulse = true;
    }
    if (down) repeatTimer -= elapsed;
    latchedPulse |= pulse, latchedEdge |= edge;
    wasDown = down;
}

void InputElement::TakeFrame() {
    frameValue = value;
    framePulse = latchedPulse, frameEdge = latchedEdge;
    latchedPulse = latchedEdge = false;
}

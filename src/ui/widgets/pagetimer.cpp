#include "ui/widgets/pagetimer.h"

#include "ui/widgets/widgettext.h"

namespace {

constexpr float notArmed = -1, delayWithoutCaption = 500;  // s

// All bouncers share it.
struct {
    float elapsed = -1, armedDelay = 0;  // s
} bouncerClock;

}  // namespace

Options_Bouncer::Options_Bouncer() { bouncerClock.elapsed = -1; }

void Options_Bouncer::OnPageEnter() { bouncerClock.armedDelay = notArmed; }

int Options_Bouncer::OnMousePress() {
    bouncerClock.elapsed = bouncerClock.armedDelay;
    return handled;
}

void Options_Bouncer::Update() {
    if (IsBuilderActive(*this)) return;
    auto& [elapsed, armedDelay] = bouncerClock;
    const float delay = LeadingFloat(caption1);
    elapsed += GetFrameTime();
    if (armedDelay != delay) {
        armedDelay = armedDelay < notArmed ? notArmed : caption1.empty() ? delayWithoutCaption : delay;
        elapsed = 0;
    }
    if (delay == 0 || (armedDelay > 0 && elapsed >= armedDelay)) RunClickActions();
}

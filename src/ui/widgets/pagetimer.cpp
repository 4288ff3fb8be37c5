#include "ui/widgets/pagetimer.h"

#include "ui/widgets/widgettext.h"

namespace {

constexpr float notArmed = -1, delayWithoutCaption = 500;  // s; `notArmed` stands in place of a delay

}  // namespace

void Options_Bouncer::OnPageEnter() { armedDelay = notArmed; }

int Options_Bouncer::OnMousePress() {
    elapsed = armedDelay;
    return handled;
}

void Options_Bouncer::Update() {
    if (IsBuilderActive(*this)) return;
    const float delay = LeadingFloat(caption1);
    elapsed += GetFrameTime();
    if (armedDelay != delay) {
        armedDelay = armedDelay < notArmed ? notArmed : caption1.empty() ? delayWithoutCaption : delay;
        elapsed = 0;
    }
    if (delay == 0 || (armedDelay > 0 && elapsed >= armedDelay)) RunClickActions();
}

/*
 * Limits how often a line is posted: at once when it is not yet shown, then at most every half
 * second while a caller keeps asking. `TakeTurn` decides and notes the time; `TakeBack` ends the
 * showing, so that the next request posts immediately.
 */
#include "racecontrol/rules/standingmessage.h"

#include <utility>

#include "racecontrol/rules/ruletools.h"

bool StandingMessage::TakeTurn() {
    constexpr float interval = 0.5f;  // s
    const float now = field::Now();
    // If the clock has gone back before `postTime`, the line is posted at once instead of waiting
    // for the old time to return.
    if (shown && now >= postTime && now < postTime + interval) return false;
    postTime = now;
    return shown = true;
}

void StandingMessage::Show(std::string_view text) {
    if (TakeTurn()) field::ShowMessage(text);
}

void StandingMessage::TakeBack(std::string_view text) {
    if (std::exchange(shown, false)) field::RemoveMessage(text, true);
}

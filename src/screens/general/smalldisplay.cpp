/*
 * Draws an icon behind a button's picture, and chooses that icon from the session settings when
 * the page is entered.
 */
#include "screens/general/smalldisplay.h"

#include "game/settings/plrfile.h"
#include "screens/settings/sbspinbox.h"

void Options_SmallDisplay::DrawFrame() {
    if (const auto place = GetOffsetRect(state == unclicked ? 0 : 2); place && icon && visible)
        DrawSprite(icon, place->left, place->top, place->Width(), place->Height());
    Options_ClickButton::DrawFrame();
}

void Options_Options_SmallDisplay::OnPageEnter() {
    constexpr int firstFrame = 5;
    const GameModeSettings& settings = GetChosenModeSettings();
    // Race and qualifying without practice give 5 + 4 + 2 + 0 = 11.
    const OptionsFrame* frame = GetStateFrame(firstFrame + 4 * (settings.numRaceSessions > 0) +
                                              2 * (settings.numQualSessions > 0) + playerFile->runPractice1);
    icon = frame ? frame->surface : nullptr;
}

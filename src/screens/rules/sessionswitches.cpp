#include "screens/rules/sessionswitches.h"

#include "game/settings/plrfile.h"
#include "screens/settings/settingspinbox.h"

namespace {

using enum WeekendSession;

bool CanChooseSessions() {
    return playerFile->GetGameMode() == grandPrixMode || playerFile->GetGameMode() == multiplayerMode;
}

// The switch of a practice or of the warm-up.
PFBool& GetSwitch(WeekendSession session) {
    PFBool* const switches[] = {&playerFile->runPractice1, &playerFile->runPractice2,
                                &playerFile->runPractice3, &playerFile->runPractice4, &playerFile->runWarmup};
    return *switches[int(session)];
}

// How many sessions of qualifying or of racing there are.
PFLong& GetCount(WeekendSession session) {
    return session == race ? GetChosenModeSettings().numRaceSessions
                           : GetChosenModeSettings().numQualSessions;
}

bool IsRun(WeekendSession session) {
    return session >= qualifying ? GetCount(session) > 0 : GetSwitch(session);
}

// Switching a practice off also switches off the later ones. Switching one on also switches on those before
// it, from the second one on.
void SetRun(WeekendSession session, bool on) {
    if (session >= qualifying) return void(GetCount(session).SetClamped(on));
    GetSwitch(session).SetClamped(on);
    if (session == warmup) return;
    for (const WeekendSession other : {practice2, practice3, practice4})
        if (on ? other < session : other > session) GetSwitch(other).SetClamped(on);
}

}  // namespace

void Options_SBSessionCheckBox::UpdateCheckBox() {
    if (IsRun(session) != IsChecked()) SetChecked(IsRun(session));
    SetState(CanChooseSessions() ? checkState : disabledState);
}

int Options_SBSessionCheckBox::OnPress() {
    if (CanChooseSessions()) SetRun(session, !IsRun(session));
    UpdateCheckBox();
    return handled;
}

void Options_SBSessionCheckBox::Draw() {
    constexpr int captionPair = 4, noChoice = 2;
    Options_CheckBox::Draw();
    if (const auto place = GetOffsetPoint(captionPair))
        GetPen(2).Draw(Translated(GetString(CanChooseSessions() ? IsChecked() : noChoice)), place->x,
                       place->y);
}

void Options_Picture_Active_Session::UpdatePicture() { SetVisible(!IsRun(session)); }

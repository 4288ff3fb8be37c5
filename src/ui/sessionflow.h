// The ways between the menus and driving, and from one session of a weekend to the next. Main thread, except
// where said.
#pragma once

#include <string_view>

class VehicleSlot;

// --- driving and the menus ---
void EnterMonitor(bool showMonitorPage);  // the session that is about to be loaded begins under the menus
void ShowSessionPage();                   // the monitor that suits the game mode
void ReturnToMonitorMenus();              // their first frame over a session,
void ResumeOptions();                     // and after one
// Any thread: they run on the main thread, with the simulation held.
void GoToRealtime();
void GoToOptions(bool abandon);  // the session may be given up
// These have the dispatcher call them.
void PostReturnToSession();
void LeaveForMenus();
VehicleSlot* FindFollowedSlot();  // whose driver a spectator has named; none when there is no such driver

// --- sessions ---
// Whether the race settings have the session, or any from the first up to `end`, which does not count.
[[nodiscard]] bool IsSessionEnabled(int32_t session);
[[nodiscard]] bool IsAnySessionEnabled(int32_t first, int32_t end);
// Makes the next session that the race settings enable the current one, or with `force` the next race. True
// when none follows.
bool AdvanceSession(bool force);
// Unless the menus show: true when the current session was not enabled and another has become current; else
// driving begins.
[[nodiscard]] bool SkipDisabledSessions();
void ApplyRequestedSession();
// The event ends, and the menus get `MenuResult::sessionEnded`. A season's race is run to its end and
// counted.
void AbandonSession();

// --- seasons; between sessions only ---
bool StartCareerRace();  // `career.StartCurrentSeasonRace`, and the menus get `MenuResult::startSession`
void SelectCareerRaceTrack();
void PlayTrackMovie();

// --- the end of a race ---
void CheckRaceEnd();   // every frame
void ScheduleLeave();  // any thread: the picture fades, and driving ends some seconds later
// From race control.
void OnLapCompleted(const VehicleSlot& slot);
void OnPlayerFinished(VehicleSlot& slot);  // for every vehicle that takes the chequered flag

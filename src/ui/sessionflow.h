// The ways between the menus and driving, and from one session of a weekend to the next. Main thread, except
// where said.
#pragma once

#include <string_view>

class VehicleSlot;

// --- driving and the menus ---
void EnterMonitor(bool showMonitorPage);  // called before a session is loaded over which the menus show
void ShowSessionPage();                   // shows the monitor page that suits the game mode
void ReturnToMonitorMenus();              // called when the menus are entered over a session
void ResumeOptions();                     // called when the menus are entered without a loaded session
// `GoToRealtime` and `GoToOptions` may be called by any thread, but run on the main thread, with the
// simulation held.
void GoToRealtime();
void GoToOptions(bool abandon);   // with `abandon` the player may be giving up the race
void PostReturnToSession();       // sends the event upon which `GoToRealtime` is called
void LeaveForMenus();             // sends the event upon which `GoToOptions` is called
VehicleSlot* FindFollowedSlot();  // the driver whom a spectator has named; null when there is none

// --- sessions ---
// Whether the race settings include the session, or any session from `first` up to but without `end`.
[[nodiscard]] bool IsSessionEnabled(int32_t session);
[[nodiscard]] bool IsAnySessionEnabled(int32_t first, int32_t end);
// Makes the next session that the race settings enable the current one, or with `force` the next race. True
// when none follows.
bool AdvanceSession(bool force);
// Does nothing while the menus show. If the current session is not enabled, makes the next enabled one
// current and gives true; else driving begins.
[[nodiscard]] bool SkipDisabledSessions();
void ApplyRequestedSession();
// Ends the event, and the menus get `MenuResult::sessionEnded`. A race of a season is first simulated to its
// end and counted.
void AbandonSession();

// --- seasons; between sessions only ---
bool StartCareerRace();  // `career.StartCurrentSeasonRace`, and the menus get `MenuResult::startSession`
void SelectCareerRaceTrack();
void PlayTrackMovie();

// --- the end of a race ---
void CheckRaceEnd();   // called in every frame
void ScheduleLeave();  // any thread: the picture fades, and driving ends some seconds later
void OnLapCompleted(const VehicleSlot& slot);  // called by race control for every vehicle
void OnPlayerFinished(VehicleSlot& slot);  // called by race control when a vehicle takes the chequered flag

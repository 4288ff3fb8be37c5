// The ways between driving and the menus, and from one session of a weekend to the next.
#pragma once

class VehicleSlot;

// --- driving and the menus ---
// Any thread: they run on the main thread, with the simulation held.
void GoToRealtime();
void GoToOptions(bool abandon);  // the session may be given up
void PostReturnToSession();      // has the dispatcher call `GoToRealtime`
void OnExitKey();

// --- sessions ---
// Makes the next session that the race settings enable the current one, or with `force` the next race. True
// when none follows.
bool AdvanceSession(bool force);
// Without menus: true when the current session was not enabled and another has become current; else driving
// begins.
[[nodiscard]] bool SkipDisabledSessions();
void ApplyRequestedSession();

// --- the end of a race ---
void CheckRaceEnd();   // every frame
void ScheduleLeave();  // any thread: the picture fades, and driving ends some seconds later
// From race control.
void OnLapCompleted(const VehicleSlot& slot);
void OnPlayerFinished(VehicleSlot& slot);  // for every vehicle that takes the chequered flag

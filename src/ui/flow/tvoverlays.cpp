// The tables that the broadcast shows by itself every few laps.
#include "game/dynman.h"
#include "hud/onscreen.h"
#include "racecontrol/vehiclescoring.h"
#include "ui/sessionflow.h"

void OnLapCompleted(const VehicleSlot& slot) {
    constexpr int32_t every = 5;  // laps
    const int32_t laps = slot.scoring->laps;
    if (&slot == dynMan->GetViewedSlot() && laps % every == 1) RequestTvOverlayPage(driverTvOverlayPage);
    if (slot.scoring->place == 1 && laps % every == 2) RequestTvOverlayPage(standingsTvOverlayPage);
}

#include "screens/session/restofsession.h"

#include "camera/replay/replayman.h"
#include "content/career/sessionsimulation.h"
#include "game/osman.h"
#include "game/physicsthread.h"
#include "platform/system.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "sound/soundman.h"
#include "ui/optionsscreens.h"
#include "vehicle/vehicle.h"

namespace {

void ParkAIVehicles() {
    for (VehicleSlot& slot : field::Slots()) {
        if (slot.GetControlMode() != aiKinematic) continue;
        slot.Restart(false, false);
        const VehicleSlot::Place garage = slot.GetGarageLocation();
        slot.vehicle->SetReferencePose(garage.angles, garage.position, true);
    }
}

}  // namespace

void SimulateRestOfSession(Options_Screens* screens) {
    const GameLock gameLock;
    const StepLock stepLock;
    StopAllSounds();
    replayMan->PostCameraEvent();
    replayMan->state = 0;
    replayMan->suspended = true;

    SessionTimes& times = steward->times;
    // A race that has not started gets its times here: until now it has those of the grid or formation lap.
    if (game->IsRaceSession() && !IsSessionUnderway())
        times.Begin(field::Now(), field::Now() + times.raceTimeLimit);
    SessionSimulation simulation(times.phaseEnd);
    ParkAIVehicles();                       // after the simulation has noted where they are
    constexpr uint32_t betweenDraws = 100;  // ms; a long race has hundreds of steps
    for (uint32_t drawn = platform::TickCount(); simulation.Step();) {
        osMan->PumpMessages();
        if (!screens || platform::TickCount() - drawn < betweenDraws) continue;
        screens->Draw();  // without an update: a button could start all this again
        drawn = platform::TickCount();
    }
    if (!game->IsRaceSession()) game->SetSimTime(times.phaseEnd + 1);
    game->SetSessionPhase(SessionPhase::over);
    steward->FinishFirstRunningVehicle();
    if (screens) screens->MarkChanged();
}

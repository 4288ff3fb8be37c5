// Sessions of a race weekend: what happens when a phase begins, and when the next session follows.
#include "ai/driver/aidriver.h"
#include "camera/replay/replayman.h"
#include "content/career/career.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "ui/sessionflow.h"
#include "vehicle/vehicle.h"
#include "world/weather/weather.h"

int32_t Game::GameMode() const { return playerFile->GetGameMode(); }
bool Game::IsSinglePlayerMode() const {
    return GameMode() == grandPrixMode || GameMode() == championshipMode;
}

void Game::SetSessionPhase(int32_t newPhase) {
    phase = newPhase;
    if (state != GameState::Run) return;
    const bool placesVehicles = newPhase == SessionPhase::before || newPhase == SessionPhase::gridWalk ||
                                newPhase == SessionPhase::formationLap || newPhase == SessionPhase::countdown;
    if (!placesVehicles) return;
    for (int i = 0; i < dynMan->GetActiveCount(); ++i) {
        VehicleSlot& slot = *dynMan->GetSlot(i);
        slot.ResetToStart();
        if (newPhase == SessionPhase::formationLap) slot.aiDriver->Reset(DriverRoute::mainPath);
    }
    if (!dynMan->IsSafetyCarInUse()) return;
    VehicleSlot& car = dynMan->GetSafetyCar();
    car.ResetToStart();
    if (newPhase != SessionPhase::formationLap || steward->startType != StartType::rolling) return;
    safetyCar.Deploy(false);
    safetyCar.SetDeployed(true);
    const VehicleSlot::Place place = car.GetGridLocation();
    car.vehicle->SetReferencePose(place.angles, place.position, true);
}

void Game::SetRaceGridPlaces(int32_t newSession) {
    if (state == GameState::Restart || state == GameState::Run) {
        playerFile->SessionEndAwards();
        // A race counts for the career once the weekend goes on, or when it was over before a restart.
        if (newSession > session || phase == SessionPhase::over) career.AccumulateRaceStats();
        if (GameMode() == championshipMode) career.AdvanceSeasonTo(newSession);
    }
    FinishSession();
    steward->StoreSessionBests();
    // A restarted weekend forgets the practice times and the tyres of the first attempt.
    if (newSession <= SessionNumber::practice && newSession < session)
        for (VehicleSlot& slot : dynMan->slots) slot.scoring->ForgetWeekend();
    session = newSession;
    steward->BuildStartingGrid();
    if (IsRaceSession() && IsNetworkGame()) {
        if (HasAuthority())
            netComm->BuildQualifyingOrder();
        else
            netComm->ApplyServerQualifyingOrder();
    }
    // Setups that qualifying has frozen hold for the weekend's races, not for the next weekend's practice.
    if (newSession <= SessionNumber::practice) netComm->DropParcFermeSetups();
    if (newSession == SessionNumber::practice) weather->SetWetWeekend(false);
}

void Game::FinishSession() {
    if (state != GameState::Restart && state != GameState::Run) return;
    replayMan->CloseSession(false);
    steward->WriteSessionResults();
    career.UpdateTrackStats();
}

bool Game::IsSessionSkipped() const {
    if (!HasAuthority()) return false;  // the host decides which sessions are run
    if (session == SessionNumber::testDay || session == SessionNumber::race) return false;
    // A warm-up is always run when no practice or qualifying comes before it.
    if (session == SessionNumber::warmup && !IsAnySessionEnabled(SessionNumber::practice, session))
        return false;
    return !IsSessionEnabled(session);
}

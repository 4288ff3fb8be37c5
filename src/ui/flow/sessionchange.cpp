// From one session of a weekend to the next, and out of the weekend.
#include "camera/replay/replayman.h"
#include "content/career/career.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "ui/flow/careerrace.h"
#include "ui/menuresult.h"
#include "ui/options.h"
#include "ui/sessionflow.h"
#include "vehicle/vehicle.h"

bool IsSessionEnabled(int32_t session) {
    const PlayerFile& profile = *playerFile;
    const bool practices[] = {profile.runPractice1, profile.runPractice2, profile.runPractice3,
                              profile.runPractice4};
    if (session >= SessionNumber::race)
        return session - SessionNumber::race < profile.Current().numRaceSessions;
    if (session == SessionNumber::warmup) return profile.runWarmup;
    if (session >= SessionNumber::qualifying)
        return session - SessionNumber::qualifying < profile.Current().numQualSessions;
    return session < SessionNumber::practice || practices[session - SessionNumber::practice];
}

bool IsAnySessionEnabled(int32_t first, int32_t end) {
    while (first < end && !IsSessionEnabled(first)) ++first;
    return first < end;
}

bool AdvanceSession(bool force) {
    const bool warmupIsAllThereIs = game->GameMode() == multiplayerMode &&
                                    !IsAnySessionEnabled(SessionNumber::practice, SessionNumber::warmup);
    const auto isEnabled = [&](int32_t session) {
        if (session == SessionNumber::warmup && warmupIsAllThereIs) return true;
        return (!force || session >= SessionNumber::race) && IsSessionEnabled(session);
    };

    if (game->GetSession() < SessionNumber::practice) return true;
    for (int32_t next = game->GetSession() + 1; next < SessionNumber::count; ++next) {
        // Every way to a race leads through the warm-up, enabled or not, since the grid is settled there.
        if (isEnabled(next) || next == SessionNumber::warmup) game->SetRaceGridPlaces(next);
        if (isEnabled(next)) return false;
    }
    return true;
}

bool SkipDisabledSessions() {
    if (!options->skipOptions && options->monitorMode) return false;
    const int32_t before = game->GetSession();
    while (!replayMan->replayLoaded && game->IsSessionSkipped() && !AdvanceSession(false)) continue;
    if (game->GetSession() != before) return true;
    PostReturnToSession();
    return false;
}

void ApplyRequestedSession() {
    const int32_t requested = std::exchange(options->requestedSession, -1);
    if (requested < 0) return;
    game->RunOnMainThread([requested] {
        if (game->IsRaceSession()) {
            if (steward->halfDistance) career.AwardRaceResult();
            if (game->GetSessionPhase() == SessionPhase::over) career.AccumulateRaceStats();
            steward->WriteSessionResults();  // before the places are set back to those of the grid
            for (int i = 0; VehicleSlot* slot = dynMan->GetSlot(i); ++i)
                slot->scoring->SetPlace(slot->gridNumber);
        }
        if (VehicleSlot* player = dynMan->GetPlayerSlot();
            IsPlayerVehicleActive() && player->GetControlMode() == aiKinematic)
            // The player gets his car back now, since some steps may be simulated before the restart.
            player->vehicle->SetControlMode(localPhysics, true);
        if (requested == game->GetSession()) {
            replayMan->DropAttempt();
            game->FinishSession();
        } else if (requested < SessionNumber::count) {
            game->SetRaceGridPlaces(requested);
        }
    });
}

void AbandonSession() {
    if (!game->IsRunning()) {
        // A loaded replay stays in its mode until it is unloaded.
        if (game->GameMode() == replayMode) playerFile->SetGameMode(grandPrixMode);
    } else if (menuResult != MenuResult::sessionEnded) {
        game->RunOnMainThread([] { game->SetPaused(false); });
        if (game->GameMode() == championshipMode && game->IsRaceSession()) FinishChampionshipRace();
        menuResult = MenuResult::sessionEnded;
    }
    if (game->GameMode() == championshipMode && !playerFile->Save())
        TRACE(1, "Cannot save the season of \"%s\"", playerFile->GetProfileName().c_str());
}

// The life of race control: what it does when a track is loaded, a session begins and ends, and in every
// step and frame.
#include "racecontrol/steward.h"

#include <ctime>

#include "camera/presentation/trackhelicopter.h"
#include "camera/replay/replayman.h"
#include "content/career/career.h"
#include "foundation/random.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/field.h"
#include "racecontrol/racestart.h"
#include "racecontrol/results/results.h"
#include "racecontrol/results/resultsdocument.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/trackside/trackobjects.h"
#include "ui/options.h"

namespace {

float FindPitEntryDistance() {
    for (const Waypoint& waypoint : aiDatabase->waypoints)
        if (waypoint.inUse && waypoint.branchId == Waypoint::firstPitLane) return waypoint.lapDistance;
    return 0;
}

// A weekend begins with its first practice, unless it is a test day.
void GoToFirstSession() {
    const auto goTo = [](bool testDay) {
        game->SetRaceGridPlaces(testDay ? SessionNumber::testDay : SessionNumber::practice);
    };
    if (game->GameMode() == grandPrixMode)
        goTo(game->GetSession() == SessionNumber::testDay);
    else if (game->GameMode() == multiplayerMode && game->HasAuthority())
        goTo(mpFile->testDay);
    else if (game->GameMode() == multiplayerMode)
        game->SetRaceGridPlaces(netComm->GetServerSession());
}

}  // namespace

Steward::Steward() : results(std::make_unique<ResultsDocument>()), start(std::make_unique<RaceStart>()) {}
Steward::~Steward() = default;

void Steward::Setup() {
    TRACE(2, "Entered Steward::Setup()");
    RegisterResponses();
    pitBoxes.numbersStale = false;
}

void Steward::Init() {
    Expect(HoldsSteps());
    TRACE(2, "Entered Steward::Init()");
    if (!AIDatabase::IsLocationSet(aiDatabase->GetGridLocation(0)))
        TRACE(1, "%s has no starting grid: the field lines up before the finish line",
              aiDatabase->aiwPath.c_str());
    if (!AIDatabase::IsLocationSet(aiDatabase->GetGarageLocation(0, 0)))
        TRACE(1, "%s has no garages: vehicles are parked behind the grid", aiDatabase->aiwPath.c_str());
    lights.SetUp();
    workers.SetUpWorkers();
    FindTimingObjects();
    GoToFirstSession();
    if (Instance* instance = FindTrackObject("HELICOPTER"))
        helicopter = std::make_unique<TrackHelicopter>(*instance);
    rules.ReadForWeekend();
    eventStartTime = std::time(nullptr);
    WriteResultsFile();
}

void Steward::Restart() {
    Expect(HoldsSteps());
    TRACE(2, "Entered Steward::Restart()");
    WriteSessionResults();  // in case the last session was broken off
    halfDistance = false;
    lights.Restart();
    start->Restart();
    caution = Caution();
    caution.restartMargin *= 1 + NextRandomUnit();
    safetyCar = {};  // its times belong to the last session's clock
    workers.Restart();
    trackOrder.Clear();
    startType = rules.ReadForSession();
    BeginSession();
    rules.ChooseTimeScale();
    standings = Standings();
    CountParticipants();
    // The monitor shows the grid while the race still waits for the player. No step runs then that would give
    // the places.
    if (game->HasAuthority() && game->IsRaceSession() && !IsSessionUnderway()) GivePlaces();

    career.BeginSession();
    if (helicopter) helicopter->RandomisePhase();
    if (IsNetworkGame() || (game->IsRaceSession() && rules.pitOrderByQualifying)) pitBoxes.ReassignPits();
    WriteRaceSettings();
    pitBoxes.UpdatePitBoxNumbers();
}

void Steward::LocateTrackside() {
    pitEntryDistance = FindPitEntryDistance();
    workers.LocateWorkers();
    lights.LocateLights();
}

void Steward::UpdateFrame() {
    Expect(!physicsThread->IsCurrentThread());
    const bool replayed = replayMan->viewActive || replayMan->IsPlayingBack();
    if (helicopter) helicopter->Update(float(replayed ? replayMan->GetTargetTime() : game->GetSimTime()));
    workers.AnimateWorkers();
    if (replayed) return;
    lights.UpdateFrame();
    start->UpdatePresentation();
    if (game->IsPaused()) return;
    // This loads textures, which only the main thread may do. It waits for the monitor, because it would make
    // the picture stutter for a driver.
    if (pitBoxes.numbersStale && options->monitorMode) pitBoxes.UpdatePitBoxNumbers();
}

void Steward::UpdateStep() {
    Expect(HoldsSteps());
    if (replayMan->IsPlayingBack()) return;
    CheckRestartRaceKey();
    if (game->IsPaused()) return;
    workers.PromotePendingWorkerStates();
    AdvancePhase();
    if (game->HasAuthority())
        DecidePhase();
    else
        safetyCar.ChoosePace();
}

void Steward::Post() {
    TRACE(2, "Entered Steward::Post()");
    playerFile->SessionEndAwards();
    if (game->GameMode() == championshipMode) career.LeaveSeasonSession();
    WriteSessionResults();
    FinishResultsFile();
    helicopter.reset();
    start->Restart();
    lights.Clear();
    workers.ClearWorkers();
    timingObjects.fill(nullptr);
    WriteRaceDataFile();
    career.UpdateTrackStats();
    if (game->GameMode() != championshipMode) career.AccumulateRaceStats();
    for (VehicleSlot& slot : field::Slots()) slot.scoring->ClearSession(false);
    pitBoxes.Clear();
}

// The crews of a vehicle's stall: loading them, and which of them attends.
#include "ai/path/aidatabase.h"
#include "camera/replay/replayman.h"
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "hud/onscreen.h"
#include "racecontrol/pits/crewfiles.h"
#include "racecontrol/pits/exitworker.h"
#include "racecontrol/pits/pitcrew.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

void VehiclePitState::LoadPitCrew() {
    Expect(HoldsSteps());
    Reset();
    constexpr int32_t detailForEverybody = 3;
    const bool player = slot->IsPlayer() && slot->GetControlMode() != remoteVehicle;
    if (replayMan->IsPlayingBack() || slot->IsSafetyCar() ||
        (!player && playerFile->pitcrewDetail < detailForEverybody))
        return;

    const std::string folder = MakePath(Folder::pitCrew);
    CrewFiles files;
    files.AddFolder(slot->vehicleFolder);
    files.AddFolder(folder);
    files.AddArchive("TEAM.MAS");
    files.AddArchive("PITS.MAS");
    files.AddArchive(MakePath(Folder::vehicles, "CDB.MAS"));
    files.AddArchive(MakePath(Folder::vehicles, "CMAPS.MAS"));

    Scene* const scene = vidMan->trackScene;
    tenSecondCrew = std::make_unique<PitCrew>(scene, folder + "10SEC\\PITCREW.SCR",
                                              FormatText("PITCREW10SEC%02d", slot->index));
    normalCrew = std::make_unique<PitCrew>(
        scene, folder + (aiDatabase->IsPlayerPitOnLeft() ? "LEFT\\PITCREW.SCR" : "NORMAL\\PITCREW.SCR"),
        FormatText("PITCREWNORMAL%02d", slot->index));
    if (!player) return;
    exitWorker = std::make_unique<ExitWorker>(scene, slot->index);
    exitWorker->Place(*slot);
    CreateGridMarker();
}

void VehiclePitState::ChooseCrew() {
    Expect(HoldsSteps());
    SwitchCrew(IsStopGoSelected() || !ArePitStopsAvailable() ? tenSecondCrew.get() : normalCrew.get());
}

void VehiclePitState::SwitchCrew(PitCrew* crew) {
    Expect(HoldsSteps());
    const bool busy = state == PitStatus::leaving || (state == PitStatus::stopped && stop.accepted);
    if (!crew || crew == activeCrew || (activeCrew && busy)) return;
    PitCrew* const before = std::exchange(activeCrew, crew);
    if (!before || !before->IsVisible()) return;
    before->Hide();
    crew->Show(false);
}

// While a crew that has wheels among its figures works, the vehicle's own wheels are not drawn.
void VehiclePitState::ShowCrewForStop(bool working) {
    Expect(HoldsSteps());
    if (!activeCrew || !activeCrew->ShowForStop(working) || playerFile->pitcrewDetail == 0) return;
    game->RunOnMainThread([vehicle = slot->vehicle.get(), working] {
        VehicleGraphics& graphics = *vehicle->graphics;
        graphics.wheelsOn = !working;
        graphics.SetVehicleViewMode(graphics.viewMode, true);
    });
}

void VehiclePitState::PostExitWorker() {
    Expect(HoldsSteps());
    if (!exitWorker) return;
    exitWorker->Place(*slot);
    if (slot->vehicle->IsInGarage()) exitWorker->Hold();
}

// The crews are hidden while an instant replay shows the past, because they are at their present work.
void VehiclePitState::UpdateCrews(float frameTime, float now) {
    Expect(!physicsThread->IsCurrentThread());
    const bool shown = !replayMan->ShowsThePast();
    for (PitCrew* crew : {normalCrew.get(), tenSecondCrew.get()})
        if (crew) crew->Update(now, frameTime, shown);
    if (exitWorker) exitWorker->Advance(frameTime, shown);
    VehicleGraphics& graphics = *slot->vehicle->graphics;
    if (std::exchange(graphics.crewShown, shown) != shown && !graphics.wheelsOn)
        graphics.SetVehicleViewMode(graphics.viewMode, true);
}

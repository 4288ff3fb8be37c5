#include "hud/scene/gridmarker.h"

#include "ai/path/aidatabase.h"
#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/drawing/flat.h"
#include "hud/onscreen.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "render/devicetypes.h"
#include "render/textures/texture.h"
#include "scene/scene.h"
#include "vehicle/vehicle.h"
#include "world/vidman.h"

namespace {

Instance* gridMarker = nullptr;  // owned by the scene

bool IsTimeToLineUp() {
    constexpr float underWay = 30;  // s into the formation lap: the grid is left behind
    const int32_t phase = game->GetSessionPhase();
    return phase == SessionPhase::pitsOpen ||
           (phase == SessionPhase::formationLap && steward->startType == StartType::formationLap &&
            vidMan->graphicsTime >= steward->times.phaseStart + underWay);
}

bool IsMarkerWanted(const VehicleSlot* player) {
    return !replayMan->viewActive && player && IsPlayerVehicleActive() &&
           player->GetControlMode() == localPhysics && playerFile->boxOutline >= 0 && game->IsRaceSession() &&
           IsTimeToLineUp() && !player->scoring->CheckStart(false, false);
}

VehicleSlot::Place GetBoxPlace(VehicleSlot& player, int32_t place, bool pit) {
    const StepLock lock;
    if (place < 0) return pit ? player.GetPitLocation() : player.GetGridLocation();
    const LocationEntry entry = pit ? aiDatabase->GetPitLocation(place) : aiDatabase->GetGridLocation(place);
    return {entry.position, entry.orientation};
}

}  // namespace

void CreateGridMarker() {
    if (gridMarker || !vidMan->trackScene) return;
    gridMarker = vidMan->trackScene->CreateInstance("_PARKING_BOX_", "GridMarker.GMT", Instance::moveable);
    if (gridMarker) gridMarker->SetVisibility(0, 0, true);
}

void ForgetGridMarker() { gridMarker = nullptr; }

void UpdateGridMarker() {
    const StepLock lock;
    if (!gridMarker) return;
    const VehicleSlot* const player = dynMan->GetPlayerSlot();
    const bool wanted = IsMarkerWanted(player);
    if (wanted == gridMarker->IsRendered()) return;
    if (wanted) {
        const VehicleSlot::Place place = player->GetGridLocation();
        gridMarker->SetPositionAndOrientation(place.position, place.angles);
    }
    gridMarker->SetVisibility(wanted, wanted, true);
}

void DrawBoxOutline(int32_t place, bool pit) {
    constexpr float room = 0.25f, aboveGround = 0.025f;  // m
    VehicleSlot* const player = dynMan->GetPlayerSlot();
    View* const view = cameraManager->GetActiveView();
    if (!player || !view || !GetScreenTarget()) return;
    const auto [position, angles] = GetBoxPlace(*player, place, pit);
    Matrix33 axes;
    axes.SetEuler(angles);
    const Vehicle::GraphicsLayout& body = player->vehicle->graphicsLayout;
    const Vec3 front = position + axes.Column(1) * aboveGround;
    const Vec3 side = axes.Column(0) * (std::fabs(body.bodyLeft - body.bodyRight) / 2 + room);
    const Vec3 rear = front + axes.Column(2) * (body.bodyRear - body.bodyFront + room);
    const ScreenLine lines[] = {{front + side, front - side},
                                {front - side, rear - side},
                                {rear - side, rear + side},
                                {rear + side, front + side}};
    GetScreenTarget()->DrawLines(view, lines, uint32_t(playerFile->boxOutline.current));
}

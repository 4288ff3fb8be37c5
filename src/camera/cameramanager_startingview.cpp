// The view with which driving or watching begins.
#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "camera/tracksidecameramanager.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "multiplayer/netcomm.h"
#include "scene/view.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

// The camera on the vehicle for each starting view below the onboard ones. For the trackside view it is the
// swingman, which shows when the track has no cameras.
constexpr AttachedKind startingKinds[] = {AttachedKind::tvCockpit, AttachedKind::cockpit, AttachedKind::nose,
                                          AttachedKind::swingman, AttachedKind::swingman};

oxaCam::oxaLocalCam* FindStartingCamera(AttachedCameraManager& attached, int32_t view) {
    oxaCam::oxaLocalCam* camera = nullptr;
    if (view >= StartingView::firstOnboard && view <= StartingView::lastOnboard)
        camera = attached.FindCamera(FormatText("ONBOARD%.3d", view - StartingView::firstOnboard));
    else if (view >= 0 && view < StartingView::firstOnboard)
        camera = attached.GetCamera(startingKinds[view]);
    return camera ? camera : attached.GetCamera(AttachedKind::tvCockpit);
}

}  // namespace

bool IsDrivingOwnView() {
    const VehicleSlot* player = dynMan->GetPlayerSlot();
    return IsPlayerVehicleActive() && player == dynMan->GetViewedSlot() &&
           player->GetControlMode() == localPhysics;
}

int32_t GetShownStartingView() {
    if (cameraManager->IsTracksideCurrent()) return StartingView::trackside;
    const auto place = std::ranges::find(startingKinds, cameraManager->GetAttachedKind());
    return place == std::end(startingKinds) ? int32_t(StartingView::firstOnboard)
                                            : int32_t(place - startingKinds);
}

void CameraManager::SelectStartingView() {
    UpdateViewedVehicle();
    // A player who lets the AI drive still sits in his car, and may take the wheel back at any time.
    const VehicleSlot* own = dynMan->GetPlayerSlot();
    const bool isInOwnCar =
        IsPlayerVehicleActive() && own == dynMan->GetViewedSlot() && own->GetControlMode() != remoteVehicle;
    const int32_t view =
        IsNetworkGame() && !isInOwnCar ? playerFile->spectatorStartingView : playerFile->startingView;
    if (current) SelectStartingView(sessionStartingView.value_or(view));
}

void CameraManager::SelectStartingView(int32_t view) {
    if (netComm->IsServer()) return;
    UpdateViewedVehicle();
    if (!current) {
        sessionStartingView = view;
    } else {
        view = ForcedView::Allow(view, GetForcedView());
        SetActiveCamera(FindStartingCamera(*attached, view));
        if (view == StartingView::trackside) SelectView(ViewType::trackside1, false);
    }
    SetFreeLook(false);
}

oxaCam::oxaBaseCam* CameraManager::GetPreferredAttachedCamera() const {
    const int32_t view = playerFile->startingView;
    return attached ? FindStartingCamera(*attached,
                                         view == StartingView::trackside ? StartingView::tvCockpit : view)
                    : nullptr;
}

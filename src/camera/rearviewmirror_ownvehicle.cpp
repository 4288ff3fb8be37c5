// What the mirrors do not show: the own vehicle, shadows, and objects marked so.
#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "camera/rearviewmirror.h"
#include "game/dynman.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "render/renderdevice.h"
#include "scene/scene.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

// The body of the viewed vehicle. None while the player's vehicle is being edited: then it shows in the
// mirror.
Instance* GetBodyToHide() {
    const StepLock lock;
    if (IsPlayerVehicleActive() && dynMan->GetPlayerSlot()->vehicle->model->GetEditorMode() > 0)
        return nullptr;
    const VehicleGraphics* vehicle = GetViewedGraphics();
    return vehicle ? vehicle->body.instance : nullptr;
}

}  // namespace

void RearviewMirror::HideOwnVehicleForMirror() {
    if (playerFile->rearviewCull) SetVisGroups(VisGroup::notInMirror, false);
    rearView->scene->EnableShadows(false);
    rearView->SetShadowMapsEnabled(false);
    if (Instance* body = GetBodyToHide()) {
        bodyWasVisible = body->IsVisible(), bodyWasRendered = body->IsRendered();
        body->Hide();
    }
}

void RearviewMirror::RestoreOwnVehicleAfterMirror() const {
    SetVisGroups(VisGroup::notInMirror, true);
    if (playerFile->shadows > 0) {
        rearView->scene->EnableShadows(true);
        rearView->SetShadowMapsEnabled(true);
    }
    // The vehicle stays hidden from a driver who looks behind: he would see nothing but the engine's cover.
    const AttachedKind kind = cameraManager->GetAttachedKind();
    const bool seenFromInside = kind != AttachedKind::none && kind != AttachedKind::swingman;
    if (seenFromInside && cameraManager->attached->IsLookingBehind()) return;
    if (Instance* body = GetBodyToHide()) body->SetVisibility(bodyWasVisible, bodyWasRendered);
}

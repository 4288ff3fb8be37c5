// The keys of a camera on the vehicle: looking around and behind, the mirror, and moving the swingman.
#include "camera/attachedcameramanager.h"
#include "camera/cameracontrols.h"
#include "camera/cameramanager.h"
#include "game/settings/plrfile.h"
#include "input/controller.h"
#include "scene/scene.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

void AttachedCameraManager::HandleViewControls(float time) {
    const bool passenger = kind == AttachedKind::twoSeater || kind == AttachedKind::threeSeater;
    const bool bothSides = controller->alternateRearlookActivation && IsControlPressed(CC_LookLeft) &&
                           IsControlPressed(CC_LookRight);
    SetLookBehind(!passenger && (IsControlPressed(CC_RearLook) || bothSides));

    const bool headTurns = IsDriving() || playerFile->miscellaneous != 0;
    headLook.MoveToward(
        headTurns ? HeadLook::GetWanted(GetViewedGraphics(), cameraManager->IsFreeLookOn()) : Vec3(), time);
    if ((IsDriving() || kind == AttachedKind::swingman) && IsFrameControlActive(CC_ToggleMirror))
        ToggleMirror();
    if (kind == AttachedKind::swingman) MoveSwingman(time);
}

void AttachedCameraManager::SetLookBehind(bool on) {
    if (on == lookBehind) return;
    lookBehind = on;
    ResetCamera();
    VehicleGraphics* vehicle = GetViewedGraphics();
    if (!vehicle) return;
    if (!on) return vehicle->SetVehicleViewMode(vehicle->viewMode, true);

    // From inside, the rear of the vehicle is not drawn until somebody looks at it.
    const VehicleViewMode mode = vehicle->viewMode;
    const bool inside = mode == VehicleViewMode::cockpit || mode == VehicleViewMode::tvCockpit ||
                        (mode == VehicleViewMode::exterior && kind == AttachedKind::tvCockpit);
    if (Instance* body = vehicle->body.instance; body && inside) {
        body->SetVisibility(1, 1, true);
        body->MarkMeshes(false, true);
    }
}

// In the cockpit the first press adds the virtual mirror to those of the vehicle.
void AttachedCameraManager::ToggleMirror() {
    if (!mirror.HasView()) return;
    int32_t& mode = playerFile->rearview.current;
    bool& inCockpit = playerFile->virtualRearviewInCockpit.current;
    if (kind != AttachedKind::cockpit || inCockpit) {
        mode = (mode + 1) % RearviewMirror::modeCount;
        if (kind == AttachedKind::cockpit && mode == RearviewMirror::off) inCockpit = false;
    } else if (mode != RearviewMirror::off) {
        inCockpit = true;
    } else {
        mode = RearviewMirror::centreAndSides;
    }
    mirror.UpdateMirrorView(mode != RearviewMirror::off, view);
    mirror.SetMirrorMode();
}

void AttachedCameraManager::MoveSwingman(float time) {
    oxaCam::oxaLocalCam& camera = cameras.named[VehicleCameras::swingman];
    if (IsControlPressed(CC_SwingmanPitchUp)) camera.AdjustOrientationX(false, false, time);
    if (IsControlPressed(CC_SwingmanPitchDown)) camera.AdjustOrientationX(true, false, time);
    if (IsControlPressed(CC_SwingmanYawLeft)) camera.AdjustOrientationY(true, true, time);
    if (IsControlPressed(CC_SwingmanYawRight)) camera.AdjustOrientationY(false, true, time);
    if (IsControlPressed(CC_SwingmanDecRadius)) camera.AdjustRadius(false, time);
    if (IsControlPressed(CC_SwingmanIncRadius)) camera.AdjustRadius(true, time);
    if (IsControlPressed(CC_SwingmanReset)) camera.orientationOffset = {-0.2f, 0, 0};
}

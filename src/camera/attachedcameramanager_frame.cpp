// Each frame of a camera on the vehicle: its keys, and the view's place.
#include "camera/attachedcameramanager.h"
#include "camera/cameracontrols.h"
#include "camera/cameramanager.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/controller.h"
#include "scene/scene.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

// --- keys -----------------------------------------------------------------------------------------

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

// --- what goes with a view ------------------------------------------------------------------------

bool AttachedCameraManager::ShowsRaceTable() const {
    if (kind == AttachedKind::cockpit) return playerFile->allowHUDInCockpit;
    return kind >= AttachedKind::onboard ? playerFile->anyCameraHUD : kind != AttachedKind::none;
}

bool AttachedCameraManager::ShowsVirtualMirror() const {
    if (playerFile->rearview == RearviewMirror::off || lookBehind) return false;
    if (kind == AttachedKind::cockpit) return playerFile->virtualRearviewInCockpit;
    return kind == AttachedKind::swingman ? playerFile->allowRearviewInSwingman : IsDriving();
}

// --- the view -------------------------------------------------------------------------------------

CameraTarget AttachedCameraManager::GetAnchor(const VehicleGraphics& vehicle) const {
    auto [position, angles] = kind == AttachedKind::cockpit     ? vehicle.GetDriverEyePoint()
                              : kind == AttachedKind::tvCockpit ? vehicle.GetTvCockpitPoint()
                                                                : vehicle.GetCameraReference();
    if (lookBehind) angles = {-angles.x, angles.y + std::numbers::pi_v<float>, -angles.z};
    return {position, angles, vehicle.velocity, float(vidMan->frameTime), float(vidMan->graphicsStep)};
}

// Free moves are kept in the vehicle's axes, so that the eye travels with it.
Vec3 AttachedCameraManager::GetEyeOffset(const Matrix33& head, const Matrix33& vehicle) const {
    if (!cameraManager->IsFreeLookOn()) return head * GetHeadTrackingOffset();
    cameraManager->ApplyFreeMove(Transposed(vehicle) * head);
    return vehicle * cameraManager->look.offset;
}

void AttachedCameraManager::Update() {
    if (!view) return;
    view->scene->SetGroupMethod(Scene::groupLinkSingle);
    HandleViewControls(float(vidMan->frameTime));
    if (ShowsRaceTable()) ShowRaceHudPage(true);
    oxaCam::oxaLocalCam* camera = GetActiveCamera();
    const VehicleGraphics* vehicle = GetViewedGraphics();
    if (!camera || !vehicle) return;

    // Once it has snapped into place it is thrown aside, and swings back while the crew works.
    constexpr float swing = 2;  // rad
    if (IsBesidePits() && framesBesidePits < 2 && ++framesBesidePits == 2)
        camera->currentOrientation.y += kind == AttachedKind::leftOfPits ? swing : -swing;
    camera->Update(GetAnchor(*vehicle));

    const FreeLook& look = cameraManager->look;
    Matrix33 head;
    head.SetEuler(SwapViewAngles(camera->orientation));
    for (const Vec3& turn : {headLook.angles, Vec3(look.pitch.angle, look.yaw.angle, look.roll.angle)}) {
        head.RotateY(turn.y);
        head.RotateX(turn.x);
        head.RotateZ(turn.z);
    }
    const Matrix33& body = vehicle->body.orientation;
    const Vec3 position = camera->position + GetEyeOffset(head, body);

    FieldOfView fov = camera->fov;
    const PFLong& chosenFov = playerFile->verticalFOVDegrees;
    if (chosenFov != chosenFov.minimum) {
        const float usual = camera->lens.baseFov.vertical;
        fov.vertical = float(chosenFov) * (usual > 0 ? fov.vertical / usual : 1);  // as far as it is zoomed
    }
    PlaceView(*view, *camera, fov, position, SwapViewAngles(head.GetEuler()));
    mirror.Place(*vehicle);
    if (kind == AttachedKind::cockpit && vehicle->visor)
        vehicle->visor->SetPositionAndOrientation(body.TransposeTimes(-position - vehicle->body.position),
                                                  (Transposed(body) * head).GetEuler());
    if (!sideViews.PlaceSideViews(*view)) view->SetViewport(0, 0, 1, 1, View::fractionOfBackBuffer);
}

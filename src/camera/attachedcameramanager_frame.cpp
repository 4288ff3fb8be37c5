// Each frame of a camera on the vehicle: the view's place, and what shows with it.
#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "scene/scene.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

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

    // A camera beside the pits snaps into place in its first frame. In the second it is turned aside, from
    // where it swings back while the crew works.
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
        fov.vertical = float(chosenFov) * (usual > 0 ? fov.vertical / usual : 1);  // keeps the camera's zoom
    }
    PlaceView(*view, *camera, fov, position, SwapViewAngles(head.GetEuler()));
    mirror.Place(*vehicle);
    if (kind == AttachedKind::cockpit && vehicle->visor)
        vehicle->visor->SetPositionAndOrientation(body.TransposeTimes(-position - vehicle->body.position),
                                                  (Transposed(body) * head).GetEuler());
    if (!sideViews.PlaceSideViews(*view)) view->SetViewport(0, 0, 1, 1, View::fractionOfBackBuffer);
}

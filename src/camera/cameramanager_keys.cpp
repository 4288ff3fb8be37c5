// The keys that change the view and the viewed vehicle.
#include <utility>

#include "camera/attachedcameramanager.h"
#include "camera/cameracontrols.h"
#include "camera/cameramanager.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"

bool CameraManager::HandleViewKeys() {
    if (scriptControl) return false;
    bool changed = HandleCameraChangeKey();
    if (IsFrameControlActive(CC_CycleDriving)) changed |= CycleDrivingCameras();
    if (IsFrameControlActive(CC_CycleOnboard)) {
        SetFreeLook(false);
        changed |= SelectView(ViewType::onboard, true);
    }
    if (IsFrameControlActive(CC_CycleSwingman)) {
        SetFreeLook(false);
        if (GetAttachedKind() != AttachedKind::swingman) changed |= SelectView(ViewType::swingman, true);
    }
    changed |= HandleVehicleKeys();
    if (IsFrameControlActive(CC_CycleSpectator)) {
        SetFreeLook(true);
        ++spectator.keyCount;
        spectator.nextCameraRequested = true;
        if (!IsTracksideCurrent()) changed |= SelectView(ViewType::trackside1, true);
    }
    if (IsFrameControlActive(CC_CycleTracking)) changed = SelectNextTracksideGroup();
    HandleLookKeys();
    return std::exchange(cameraChanged, false) || changed;
}

bool CameraManager::CycleDrivingCameras() {
    SetFreeLook(false);
    return !(IsAttachedCurrent() && attached->IsLookingBehind()) && SelectView(ViewType::nose, true);
}

// The camera key steps through nose, cockpit, TV cockpit and swingman.
bool CameraManager::HandleCameraChangeKey() {
    const bool wasDown = std::exchange(cameraChangeKeyDown, IsFrameControlActive(CC_CameraChange));
    if (wasDown || !cameraChangeKeyDown) return false;
    if (attached->GetKind() == AttachedKind::swingman) {
        const bool changed = CycleDrivingCameras();
        attached->drivingCamera = AttachedKind::nose;
        return changed;
    }
    if (attached->drivingCamera != AttachedKind::tvCockpit) return CycleDrivingCameras();
    attached->drivingCamera = AttachedKind::nose;
    SetFreeLook(false);
    return SelectView(ViewType::swingman, true);
}

bool CameraManager::HandleVehicleKeys() {
    const bool previous = IsFrameControlActive(CC_ViewPrevVehicle),
               next = IsFrameControlActive(CC_ViewNextVehicle);
    const bool own = IsFrameControlActive(CC_ViewMyVehicle);
    if (!previous && !next && !own) return false;
    SetFreeLook(false);
    const bool skipPits = playerFile->autoSkipGaragedVehicles && !IsKeyDownInFrame(ScanCode::leftShift) &&
                          !IsKeyDownInFrame(ScanCode::rightShift);
    if (previous) CycleViewedVehicle(true, skipPits);
    if (next) CycleViewedVehicle(false, skipPits);
    if (own) ViewPlayerVehicle();
    ReloadViewedCameras();
    return true;
}

// Free look: the player turns and moves the view with mouse and keys, and zooms.
#include <algorithm>
#include <utility>

#include "camera/attachedcameramanager.h"
#include "camera/cameracontrols.h"
#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "game/game.h"
#include "scene/view.h"
#include "world/vidman.h"

void CameraManager::HandleLookKeys() {
    if (IsFrameControlActive(CC_ToggleFreeLook)) SwitchFreeLook(!freeLookOn && game->IsRunning());
    const MouseState& mouse = hwInput->mouse;
    if (IsControlPressed(CC_ZeroFreeLook)) {
        ResetLook();
    } else if (freeLookOn) {
        look.Turn(float(mouse.movedX - look.mouseX), float(mouse.movedY - look.mouseY),
                  mainView ? mainView->hFov : FreeLook::usualFov, float(vidMan->frameTime));
    }
    look.mouseX = mouse.movedX, look.mouseY = mouse.movedY;
}

void CameraManager::SetFreeLook(bool on) {
    if (std::exchange(spectator.freeCamera, on) != on)
        ApplyFreeLook(on);
    else if (!on && freeLookOn)  // also ends a free look by the key, which would shift the next view
        SwitchFreeLook(false);
    if (!on) spectator.keyCount = 0;
}

void CameraManager::SwitchFreeLook(bool on) {
    ApplyFreeLook(on);
    if (!replayMan->IsPlayingBack()) return;
    freeLookHidesCursor = on;
    on ? HideMouseCursor() : ShowMouseCursor();
}

void CameraManager::ApplyFreeLook(bool on) {
    freeLookOn = on;
    if (!on && std::exchange(freeLookHidesCursor, false)) ShowMouseCursor();
    hwInput->mouse.Confine(on);
    ResetLook();
}

void CameraManager::ResetLook() {
    look.ClearAngles();
    look.offset = {};
    if (oxaCam::oxaBaseCam* camera = GetActiveCamera()) camera->fov = camera->lens.baseFov;
}

void CameraManager::ApplyFreeMove(const Matrix33& rotation) {
    constexpr float zoomRate = 0.9f;
    const float time = float(vidMan->frameTime);
    look.Move(rotation, time);
    LimitFreeMove(look.offset);
    if (oxaCam::oxaBaseCam* camera = GetActiveCamera())
        camera->Zoom(zoomRate * GetControlBalance(CC_Camera_ZoomIn, CC_Camera_ZoomOut), time);
}

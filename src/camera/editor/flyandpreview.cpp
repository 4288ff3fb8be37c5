#include "camera/editor/flyandpreview.h"

#include <utility>

#include "camera/attachedcameramanager.h"
#include "camera/cameracontrols.h"
#include "camera/cameramanager.h"
#include "game/settings/plrfile.h"
#include "scene/scene.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/weathergfx.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

namespace {

View* GetMainView() { return cameraManager->attached->view; }

View* CreateEditorView(std::string_view name, uint32_t options = 0) {
    View* const view = vidMan->trackScene->CreateView(name, options);
    view->SetRenderTarget(GetMainView()->renderTarget);
    view->AddPreDrawCallback([](View&, void*) { SetVisGroups(VisGroup::notInMirror, true); }, nullptr);
    view->SetEnabled(true);
    return view;
}

void DrawViewedVehicleAs(VehicleViewMode mode) {
    if (VehicleGraphics* vehicle = GetViewedGraphics()) vehicle->SetVehicleViewMode(mode);
}

// -1 to 1: above 0 for the first control, below 0 for the second. With both held the first one counts.
float GetPush(Control first, Control second) {
    const float value = GetFrameControlValue(first);
    return value != 0 ? value : -GetFrameControlValue(second);
}

Matrix33 GetAxes(const View& view) {  // its columns: right, up, forward
    Matrix33 axes;
    axes.SetEuler(-view.GetOrientation());
    return axes;
}

}  // namespace

// --- flying ---------------------------------------------------------------------------------------

void FlyView::Begin() {
    View* const mainView = GetMainView();
    if (view || !mainView) return;
    view = CreateEditorView("Cam_Edit_Fly_View", View::frontOfList);  // the preview is drawn over it
    const ViewRect area = mainView->GetViewport();
    view->SetViewport(float(area.left), float(area.top), float(area.width), float(area.height));
    view->SetFOV(60 * radiansPerDegreeF, 45 * radiansPerDegreeF);
    view->SetClipPlanes(0.5f, 800);
    view->SetPositionAndOrientation(mainView->GetPosition(), mainView->GetOrientation());
    mainView->SetEnabled(false);
    velocities = {};
    anchor.reset();
    DrawViewedVehicleAs(VehicleViewMode::exterior);
}

void FlyView::End() {
    if (!view) return;
    GetMainView()->SetEnabled(true);
    if (weatherGfx) weatherGfx->HookView(*GetMainView());  // the sky remembers the view that it was drawn for
    vidMan->trackScene->DestroyView(std::exchange(view, nullptr));
    DrawViewedVehicleAs(VehicleViewMode(cameraManager->GetVehicleViewMode()));
}

void FlyView::ZeroAngle(Axis axis) {
    if (!view) return;
    Vec3 angles = view->GetOrientation();
    angles[int(axis)] = 0;
    view->SetOrientation(angles);
}

void FlyView::Fly(float seconds) {
    if (!view) return;
    const float speedFactor =
        1 - (1 - playerFile->camedSlowMultiplier) * GetFrameControlValue(CC_Camera_CamEd_Slow);
    TurnWithMouse(speedFactor, seconds);
    Accelerate(speedFactor, seconds);

    const auto step = [&](Axis axis) { return locks[axis] ? 0 : velocities[axis] * seconds; };
    view->SetPosition(view->GetPosition() - GetMove({step(rightLeft), step(upDown), step(foreAft)}));
    const Vec3 turn{step(pitch), step(yaw), step(roll)};
    if (turn == Vec3()) return;
    Matrix33 axes = GetAxes(*view);
    axes.RotateZ(-turn.z), axes.RotateY(-turn.y), axes.RotateX(-turn.x);
    view->SetOrientation(mode == free ? -axes.GetEuler() : view->GetOrientation() + turn);
}

// The way in the world when the view moves by `along`: metres to the right, up and forward.
Vec3 FlyView::GetMove(const Vec3& along) const {
    const Matrix33 axes = GetAxes(*view);
    if (mode != tripod) return axes * along;
    constexpr Vec3 up{0, 1, 0};
    const float heading = view->GetOrientation().y;
    return Vec3(std::cos(heading), 0, std::sin(heading)) * along.x + up * along.y +
           Cross(axes.Column(0), up) * along.z;
}

// In the relative mode the pointer is a joystick: the further from where it was pressed, the faster.
void FlyView::TurnWithMouse(float speedFactor, float seconds) {
    const MouseState& mouse = hwInput->mouse;
    if (!mouse.rightButton) return anchor.reset();
    const PlayerFile& profile = *playerFile;
    const MouseRectangle::Pixel pointer{float(mouse.x), float(mouse.y)}, from = anchor.value_or(pointer);
    const bool relative = profile.camedMouseRotationRelative;
    anchor = relative ? from : pointer;

    const float factor = speedFactor * seconds * (relative ? seconds : 1);
    const float right =
        (pointer.x - from.x) * profile.camedMouseXRotationMultiplier * profile.camedMaxAnalogRYSpeed;
    const float down =
        (pointer.y - from.y) * profile.camedMouseYRotationMultiplier * profile.camedMaxAnalogRXSpeed;
    const Vec3 turn{locks[pitch] ? 0 : profile.camedMouseYInvert ? down : -down, locks[yaw] ? 0 : -right, 0};
    view->SetOrientation(view->GetOrientation() + turn * factor);
}

void FlyView::Accelerate(float speedFactor, float seconds) {
    const PlayerFile& p = *playerFile;
    const auto approach = [&](Axis axis, float goal, float acceleration) {
        velocities[axis] = MoveToward(velocities[axis], goal * speedFactor, acceleration * seconds);
    };
    const float push = GetPush(CC_Camera_MoveForward, CC_Camera_MoveBackward);
    const float ahead = push * (push > 0 ? p.camedMaxAnalogForwardSpeed : p.camedMaxAnalogBackwardSpeed);
    const bool rises = ahead * speedFactor > velocities[foreAft];
    approach(foreAft, ahead, rises ? p.camedAnalogForwardAccel : p.camedAnalogBackwardAccel);
    approach(rightLeft, GetPush(CC_Camera_MoveRight, CC_Camera_MoveLeft) * p.camedMaxAnalogLeftRightSpeed,
             p.camedAnalogLeftRightAccel);
    approach(upDown, GetPush(CC_Camera_MoveUp, CC_Camera_MoveDown) * p.camedMaxAnalogUpDownSpeed,
             p.camedAnalogUpDownAccel);
    approach(pitch, GetPush(CC_Camera_PitchUp, CC_Camera_PitchDown) * p.camedMaxAnalogRXSpeed,
             p.camedAnalogRXAccel);
    approach(yaw, GetPush(CC_Camera_YawLeft, CC_Camera_YawRight) * p.camedMaxAnalogRYSpeed,
             p.camedAnalogRYAccel);
    approach(roll, -GetPush(CC_Camera_RollLeft, CC_Camera_RollRight) * p.camedMaxAnalogRZSpeed,
             p.camedAnalogRZAccel);
}

// --- the preview ----------------------------------------------------------------------------------

void CameraPreview::Begin(const CameraPlace& shown) {
    if (view || !GetMainView()) return;
    place = shown;
    view = CreateEditorView("CamEd_Preview");
    view->AddPreDrawCallback(SkyDrawCallback, weatherGfx);
    const int32_t width = vidMan->screenWidth / 4, height = vidMan->screenHeight / 4;
    view->SetViewport(float(vidMan->screenWidth - width), 0, float(width), float(height));
}

void CameraPreview::End() {
    if (view) vidMan->trackScene->DestroyView(std::exchange(view, nullptr));
}

void CameraPreview::Follow(const CameraSelection& selection) {
    const oxaCam::oxaBaseCam* camera = selection.cameras.contains(place) ? place.Find() : nullptr;
    if (!view || !camera) return End();
    BaseCameraManager::PlaceView(*view, *camera, camera->fov, camera->position, camera->orientation);
}

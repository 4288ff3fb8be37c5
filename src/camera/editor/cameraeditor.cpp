// The camera editor's life and its step: what its buttons, the mouse and the keys do on each page.
#include "camera/editor/cameraeditor.h"

#include <utility>

#include "ai/editor/waypointeditor.h"
#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "camera/editor/editorcommands.h"
#include "devtools/editormenu.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "hud/editormessages.h"
#include "input/devices/keyboard.h"
#include "input/devices/mouse.h"
#include "scene/view.h"
#include "ui/options.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

namespace {

using Command = CameraCommand;

bool IsEitherDown(int left, int right) { return IsKeyDownInFrame(left) || IsKeyDownInFrame(right); }
bool IsControlDown() { return IsEitherDown(ScanCode::leftCtrl, ScanCode::rightCtrl); }
// Opposite keys held together cancel out: 1 - 1 gives 0, while one alone gives 1 or -1.
float GetKeyBalance(int positive, int negative) {
    return float(IsKeyDownInFrame(positive)) - float(IsKeyDownInFrame(negative));
}

}  // namespace

View* GetEditorView() {
    // The result is null when nobody flies and no camera manager is attached. The editor's own
    // code uses it without a check while the editor is open, which is why Enter refuses to open
    // without a view.
    if (View* const flown = cameraEditor.fly.GetView()) return flown;
    return cameraManager->attached ? cameraManager->attached->view : nullptr;
}

// --- life -----------------------------------------------------------------------------------------

void CameraEditor::Enter() {
    Expect(!physicsThread->IsCurrentThread());
    if (active || !GetEditorView()) return;
    LeaveWaypointEditor();
    puppetMaster->CloseMainMenu();
    constexpr int32_t allGroups = 15;
    groupMask = allGroups;
    active = true;
    ShowMouseCursor();
    markers.Load();
    DevToolBox::CreateBar();
    toolBox.Define(" size='400 480' valueswidth=120 ");  // wide, since its labels are long
    RequestMouseCursor(true);
    // This comes last because it shows the main menu, which needs the bar that was created above.
    // It also drops a selection and a page left over from the last time.
    UnselectAll();
}

void CameraEditor::Leave() {
    Expect(!physicsThread->IsCurrentThread());
    // The flag is cleared first, so a second call does nothing and cursor requests and bar are
    // given back once for each Enter. Unsaved changes stay noted: closing the editor does not
    // discard them, and AskToSave still finds them later.
    if (!std::exchange(active, false)) return;
    selectedSound = nullptr;
    fly.End();
    preview.End();
    markers.Unload();
    HideMouseCursor();
    RequestMouseCursor(false);
    DevToolBox::DeleteBar();
}

void CameraEditor::OnTrackReleased() {
    Leave();
    // With the track released there is nothing left to ask about. Leave alone would keep the flag,
    // and the question would come up for cameras that are gone.
    unsaved = false;
}

bool CameraEditor::AskToSave() {
    if (!unsaved) return true;
    // Only one question is open at a time. While either editor is asking, the caller just hears
    // that it has to wait.
    if (IsAskingToSave() || waypointEditor->IsAskingToSave()) return false;
    puppetMaster->SelectEditor(PuppetMaster::cameras);
    ShowSaveQuestion();
    return false;
}

void CameraEditor::SetPage(Page next) {
    page = next;
    // A rectangle begun on one page must not select anything on the next. Selected control points
    // last only while the path page is open.
    drag.Cancel();
    if (next != Page::movementPath) selection.controlPoints.clear();
}

void CameraEditor::UnselectAll() {
    selection = {};
    ShowMainMenu();
}

// --- every frame ----------------------------------------------------------------------------------

void CameraEditor::Update() {
    Expect(!physicsThread->IsCurrentThread());
    // This stands before the check for an open editor, since changes can be unsaved after it was
    // closed. While they are, the request is set back in every frame and so the exit is held up;
    // once the question is answered, AskToSave returns true and the exit goes on.
    if (options->RealtimeExitRequest >= RealtimeExit::leaveNextFrame && !AskToSave())
        options->RealtimeExitRequest = RealtimeExit::leaveNextFrame;
    if (!active) return;
    ShowMouseCursor();
    fly.Fly(float(vidMan->frameTime));

    const int32_t command = toolBox.Poll();
    switch (page) {
        case Page::mainMenus:
            RunMainCommand(command);
            break;
        case Page::selected:
            HandleMoveKeys();
            // The Delete key stands in for the button and takes precedence over a command that
            // arrives in the same frame.
            RunSelectionCommand(IsKeyTriggeredInFrame(ScanCode::del) ? Command::deleteSelected : command);
            break;
        case Page::numericValues:
            RunValuesCommand(command);
            break;
        case Page::movementPath:
            HandleMoveKeys();
            if (command == Command::leavePath) ShowSelectionMenu();
            break;
        case Page::saveQuestion:
            AnswerSaveQuestion(command);
            break;
        case Page::sounds:
        case Page::oneSound:
            RunSoundCommand(command);
    }
    // The command may have closed the editor, and then the markers are unloaded and the bar is
    // deleted.
    if (!active) return;
    // A selection would show another menu in place of the question, which would then go
    // unanswered.
    if (page != Page::saveQuestion) SelectWithMouse();

    // The page is looked at again because the command above may have changed it. On the sound
    // pages the other cameras are not updated either.
    if (page == Page::sounds || page == Page::oneSound) {
        markers.Hide();
    } else {
        UpdateCameras();
        markers.Show(selection, groupMask);
    }
    preview.Follow(selection);
}

// Lets all cameras follow the viewed vehicle, so that their markers move. The active one does so by itself.
void CameraEditor::UpdateCameras() {
    const VehicleGraphics* vehicle = GetViewedGraphics();
    if (!vehicle) return;
    const auto [position, angles] = vehicle->GetCameraReference();
    const CameraTarget target{position, angles, vehicle->velocity, float(vidMan->frameTime),
                              float(vidMan->graphicsStep)};
    // A second update in the same frame would take the active camera two steps on: one that
    // travels along a path would go twice as fast.
    for (const ListedCamera& listed : ListEditedCameras())
        if (&listed.camera != cameraManager->GetActiveCamera()) listed.camera.Update(target);
}

// --- buttons --------------------------------------------------------------------------------------

void CameraEditor::RunMainCommand(int32_t command) {
    switch (command) {
        case Command::toggleFly:
            // The message is chosen before the switch, so it has to name the state that the next
            // line brings about.
            ShowEditorMessage(fly.GetView() ? "Exited Fly Mode" : "Entered Fly Mode");
            return fly.GetView() ? fly.End() : fly.Begin();
        case Command::flyOptions:
            return ShowFlyOptions();
        case Command::zeroPitch:
            return fly.ZeroAngle(FlyView::pitch);
        case Command::zeroYaw:
            return fly.ZeroAngle(FlyView::yaw);
        case Command::zeroRoll:
            return fly.ZeroAngle(FlyView::roll);
        case Command::splineMenu:
            return ShowSplineMenu();
        case Command::selectCurrent:
            for (const ListedCamera& listed : ListEditedCameras())
                if (&listed.camera == cameraManager->GetActiveCamera() && selection.Toggle(listed.place))
                    ShowSelectionMenu();
            return;
        case Command::creationMenu:
            return ShowCreationMenu();
        case Command::mainMenu:
            return ShowMainMenu();
        case Command::createOnboard:
            return CreateOnboardCamera();
        case Command::createStatic:
            return CreateStaticCamera();
        case Command::createTracking:
            return CreateTrackingCamera();
        case Command::save:
            SaveCameras();
            return;
        case Command::soundManager:
            return ShowSoundManager();
        case Command::closeEditor:
            return Leave();
    }
}

void CameraEditor::RunSelectionCommand(int32_t command) {
    // This check comes before every command because the ones below work on the selected cameras.
    if (!selection.GetFirst()) return UnselectAll();  // the vehicle that is viewed now has fewer cameras
    switch (command) {
        case Command::togglePreview:
            return preview.IsOn() ? preview.End() : preview.Begin(*selection.cameras.begin());
        case Command::deleteSelected:
            return DeleteSelectedCameras();
        case Command::unselectAll:
            return UnselectAll();
        case Command::placeWaypoint:
            return PlaceMovementWaypoint();
        case Command::deleteWaypoint:
            return ShowEditorMessage("Feature not yet implemented.");
        case Command::deletePath:
            return DeleteMovementPath();
        case Command::editPath:
            return ShowMovementMenu();
        case Command::placeZone:
            return PlaceActivationLocation();
        case Command::deleteZone:
            return DeleteActivationLocation();
        case Command::addZone:
            return AddActivationLocation();
        case Command::numericValues:
            return ShowNumericValues();
        case Command::soundValues:
            return ShowCameraSoundMenu();
        case Command::back:
            return ShowSelectionMenu();
        case Command::tagCinematic:
            return TagAsCinematic();
        case Command::viewSelected:
            // The fly view has precedence in GetEditorView, so it must end before the chosen
            // camera can be seen.
            fly.End();
            cameraManager->SetActiveCamera(selection.GetFirst());
            return;
    }
}

void CameraEditor::RunValuesCommand(int32_t command) {
    // The steps are applied only when Ctrl goes down or up, and not in every frame while it is
    // held.
    if (const int32_t steps = IsControlDown(); std::exchange(editSteps, steps) != steps) ApplyEditSteps();
    if (command == Command::back) ShowSelectionMenu();
    // This relies on the trigger commands lying together between these two values.
    if (command < Command::addTrigger || command > Command::moveTrigger) return;
    EditTriggers(command);
    // Editing may change which triggers there are, so the page is built again to match them.
    ShowNumericValues();
}

// When saving fails, the question stays open.
void CameraEditor::AnswerSaveQuestion(int32_t command) {
    const bool discarded = command == Command::discardAndLeave;
    // The order of the conditions matters: saving is tried only for its own button. Any other
    // command, or none, leaves the question open without touching a file.
    if (!discarded && (command != Command::saveAndLeave || !SaveCameras())) return;
    Leave();
    if (discarded) DropChanges();  // else the next saving would write what was refused
    // With the flag cleared, AskToSave lets a waiting exit pass in the next frame.
    unsaved = false;
}

// --- mouse and keys -------------------------------------------------------------------------------

void CameraEditor::SelectWithMouse() {
    const std::optional<MouseRectangle::Area> area = drag.Follow();
    if (!area) return;
    if (page == Page::oneSound) return BindSound(*area);
    const View& view = *GetEditorView();
    if (const MovementPath* path = selection.GetPath(); path && page == Page::movementPath) {
        // Each covered point changes its state: with points 1 and 2 selected, a rectangle over 2
        // and 3 leaves 1 and 3. Points outside it keep theirs, since the erasing is reached only
        // for covered ones. The minus turns the stored, negated position into a place in the
        // world.
        for (size_t i = 0; i < path->GetPoints().size(); ++i)
            if (area->Covers(view, -path->GetPoints()[i].position) && selection.controlPoints.erase(i) == 0)
                selection.controlPoints.insert(i);
        return;
    }
    // Cameras of hidden groups cannot be picked by accident. The covered ones are toggled, so a
    // second rectangle over the same cameras unselects them.
    for (const ListedCamera& listed : ListEditedCameras())
        if (listed.IsInGroups(groupMask) && area->Covers(view, -listed.camera.position))
            selection.Toggle(listed.place);
    if (!selection.cameras.empty())
        ShowSelectionMenu();
    else if (!flyOptionsShown)
        ShowMainMenu();
}

// Ctrl and the arrows move things across the picture; with Shift they turn cameras, with Alt all is faster.
void CameraEditor::HandleMoveKeys() {
    constexpr float usualSpeed = 2, highSpeed = 20;  // m/s
    constexpr float radiansPerMetre = 0.5f;
    // The step is in metres for this frame, so the speed does not depend on the frame rate: at
    // 0.02 s it is 0.04 m, or 0.4 m with Alt. Turning uses the same step, which gives 0.02 or 0.2
    // radians.
    const float step = (IsEitherDown(ScanCode::leftAlt, ScanCode::rightAlt) ? highSpeed : usualSpeed) *
                       float(vidMan->frameTime);
    const float up = GetKeyBalance(ScanCode::up, ScanCode::down) * step;
    const float left = GetKeyBalance(ScanCode::left, ScanCode::right) * step;
    if (!IsControlDown() || (up == 0 && left == 0)) return;
    // Only cameras can be turned, so on the path page Shift has no effect and the points move as
    // usual.
    if (page == Page::selected && IsEitherDown(ScanCode::leftShift, ScanCode::rightShift))
        return TurnSelectedCameras(up * radiansPerMetre, left * radiansPerMetre);

    // The directions below are for the positions of views and cameras, which are negated.
    const Vec3 angles = GetEditorView()->GetOrientation(), vertical{0, 1, 0};
    const Vec3 forward{std::sin(angles.y), -std::sin(angles.x), -std::cos(angles.y)};
    // With all angles 0, forward is (0, 0, -1). Up then gives (0, -1, 0), which raises a negated
    // position in the world, and left gives (1, 0, 0). Sideways movement stays level even when the
    // view is pitched, because its direction is at right angles to the vertical.
    const Vec3 move = Cross(Cross(vertical, forward), forward) * up + Cross(forward, vertical) * left;
    if (page == Page::movementPath)
        MoveControlPoints(move);
    else
        moveCameras ? MoveSelectedCameras(move) : MoveActivationLocation(move);
}

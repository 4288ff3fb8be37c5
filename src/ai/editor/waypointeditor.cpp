// The path editor's life: opening and closing, the step of each frame, its main menu and the save question.
#include "ai/editor/waypointeditor.h"

#include "ai/editor/editorcommands.h"
#include "ai/path/aidatabase.h"
#include "ai/path/restructure.h"
#include "camera/editor/cameraeditor.h"
#include "devtools/editormenu.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "input/devices/keyboard.h"
#include "input/devices/mouse.h"
#include "ui/options.h"
#include "world/vidman.h"

void EnterWaypointEditor() {
    WaypointEditor& editor = *waypointEditor;
    if (editor.active) return;
    LeaveCameraEditor();
    puppetMaster->CloseMainMenu();
    editor.active = true;
    editor.display.flags = EditorDisplay::allWaypoints;
    editor.RefreshMarkers();
    ShowMouseCursor();
    DevToolBox::CreateBar();
    editor.toolBox.Define(" size='440 400' valueswidth=150 ");  // the path editor's labels are long
    RequestMouseCursor(true);
    editor.ReturnToMainMenu();
    editor.driverEdit.SelectViewedDriver();
}

void LeaveWaypointEditor() {
    WaypointEditor& editor = *waypointEditor;
    if (!editor.active.exchange(false)) return;
    editor.recording = {};
    editor.markers.DestroyMarkers();
    editor.state = EditorState::main;
    editor.selection.drag.Cancel();
    editor.startLineNotification = editor.startLineCrossed = false;
    HideMouseCursor();
    DevToolBox::DeleteBar();
    RequestMouseCursor(false);
    editor.driverEdit.Reset();
}

void WaypointEditor::OnTrackLoaded() {
    display = {};
    driverEdit.Reset();
    hasEdited = false;
    keyGateTime = 0;
}

void WaypointEditor::OnSessionStart() {
    keyGateTime = 0;
    copyOffset = 0;
    forcedLine = -1;
    readyForSpeedTrial = false;
    selection = {};
    // The car is put back and the clock begins anew: a lap or a line cannot go on from there.
    if (state == EditorState::recordingBest || state == EditorState::testRun) ReturnToMainMenu();
    if (state == EditorState::recordingPath) ShowPathTypeMenu();
}

void WaypointEditor::OnTrackReleased() { LeaveWaypointEditor(); }

void WaypointEditor::OnSpecialWaypointsRemoved() {
    if (!active) return;
    RefreshMarkers();
    ShowMainMenu();
}

// --- every frame ----------------------------------------------------------------------------------

void WaypointEditor::Update() {
    Expect(!physicsThread->IsCurrentThread());
    if (options->RealtimeExitRequest >= RealtimeExit::leaveNextFrame && !ConfirmSaveBeforeLeaving())
        options->RealtimeExitRequest = RealtimeExit::leaveNextFrame;
    if (!active) {
        if (TakeKeys(ScanCode::backslash, ScanCode::leftCtrl))
            puppetMaster->SelectEditor(PuppetMaster::waypoints);
        return;
    }
    driverEdit.ApplyChanges();
    const int32_t command = toolBox.Poll();
    if (TakeKeys(ScanCode::backslash, ScanCode::slash)) {
        const StepLock lock;
        aiDatabase->ComputeLineGeometry();
    }
    if (startLineCrossed.exchange(false)) HandleCrossing();

    // Commands run under the step lock. Only naming a line does not, so that the simulation goes on while a
    // person types.
    std::optional<StepLock> lock;
    if (command != EditorCommand::none && command != EditorCommand::nameLine) lock.emplace();
    RunState(command);
    if (active && markers.AreOutdated()) RefreshMarkers();
}

void WaypointEditor::RunState(int32_t command) {
    switch (state) {
        case EditorState::main:
            SelectInRectangle();
            startLineNotification = readyForSpeedTrial;
            if (command != EditorCommand::none) RunMainCommand(command);
            break;
        case EditorState::recordingPath:
            command == EditorCommand::recordPath ? ShowPathTypeMenu() : RecordStep();
            break;
        case EditorState::recordingBest:
        case EditorState::testRun:
            RunTimedLap(command);
            break;
        case EditorState::waitingForLine:
            CheckReplayStart();
            [[fallthrough]];
        case EditorState::selectedWaypoints:
            SelectInRectangle();
            RunSelectedCommand(command);
            ArrowKeyEdit();
            break;
        case EditorState::saveQuestion:
            AnswerSaveQuestion(command);
            break;
        default:
            RunLocationCommand(command);
    }
}

bool WaypointEditor::TakeKeys(int first, int second) {
    constexpr double repeatTime = 0.1;  // s
    const double now = vidMan->realTimeSinceRestart;
    if (keyGateTime >= now || !IsKeyDownInFrame(first) || !IsKeyDownInFrame(second)) return false;
    keyGateTime = now + repeatTime;
    return true;
}

void WaypointEditor::RefreshMarkers() { markers.RefreshMarkers(display); }

// --- the main menu --------------------------------------------------------------------------------

void WaypointEditor::ShowMainMenu() {
    using Command = EditorCommand;
    toolBox.Reset("waypoint editor main menu: ('*' = done, '<' = next to do");
    toolBox.AddItem("", Command::recordPath, "record a path");
    toolBox.AddItem("", Command::locationMenu, "set grid/pit/garage locations");
    toolBox.AddItem(
        "", Command::findCorridors,
        std::string("find corridors") + DoneMark(aiDatabase->trackState & TrackState::corridorsFound));
    toolBox.AddItem("", Command::pathMenu, "path sub menu");
    toolBox.AddItem("", Command::showHideMenu, "show/hide menu");
    toolBox.AddItem(
        "", Command::save,
        std::string("save waypoints") + (aiDatabase->pathState == PathState::changed ? " <-" : ""));
    toolBox.AddItem("", Command::specialMenu, "unsupported/test options");
    toolBox.AddItem("", Command::editDriverStats, "Edit Driver Stats");
    toolBox.AddItem("", Command::closeEditor, "Return To Editor Hub");
}

void WaypointEditor::ReturnToMainMenu() {
    state = EditorState::main;
    ShowMainMenu();
}

void WaypointEditor::Ask(std::string_view question, int32_t yes, int32_t no) {
    toolBox.Reset(question);
    toolBox.AddItem("", no, "no");  // first, for a person who clicks in haste
    toolBox.AddItem("", yes, "yes");
}

void WaypointEditor::RunMainCommand(int32_t command) {
    if (driverEdit.Run(command) || RunLineCommand(command) || OpenLocationMenu(command) ||
        RunSpecialCommand(command) || RunShowHideCommand(command) || RunLoadCommand(command))
        return;
    switch (command) {
        case EditorCommand::recordPath:
            return BeginRecording();
        case EditorCommand::findCorridors:
            FindAllCorridors(*aiDatabase, IsKeyDownInFrame(ScanCode::rightCtrl));
            NoteMovedLines();
            RefreshMarkers();
            return ShowMainMenu();
        case EditorCommand::save:
            std::ignore = aiDatabase->WriteAIW();  // it shows a message on how it went
            return ShowMainMenu();
        case EditorCommand::back:
            return ShowMainMenu();
        case EditorCommand::choosePathType:
            return ShowPathTypeMenu();
        case EditorCommand::closeEditor:
            return LeaveWaypointEditor();
        default:
            if (command >= EditorCommand::storeAsMain && command <= EditorCommand::storeAsGeneric)
                StoreRecording(command);
    }
}

// --- changes, and saving them ---------------------------------------------------------------------

void WaypointEditor::NoteChange() {
    aiDatabase->pathState = PathState::changed;
    hasEdited = true;
}

void WaypointEditor::NoteMovedLines() {
    RecomputeDerivedValues(*aiDatabase);
    NoteChange();
}

void WaypointEditor::NoteNewLinks() {
    aiDatabase->RelinkWaypoints();
    VoidWaypointPointers(*aiDatabase);
    MeasureNewWaypoints(*aiDatabase);
    NoteMovedLines();
    RefreshMarkers();
    ReturnToMainMenu();
}

bool WaypointEditor::HasUnsavedWork() const {
    return hasEdited && aiDatabase->pathState == PathState::changed;
}

bool WaypointEditor::ConfirmSaveBeforeLeaving() {
    if (aiDatabase->pathState != PathState::changed) return true;
    if (cameraEditor.IsAskingToSave() || IsAskingToSave()) return false;
    puppetMaster->SelectEditor(PuppetMaster::waypoints);
    toolBox.Reset("save AIW 1st?");
    toolBox.AddItem("", EditorCommand::saveAndLeave, "yes");
    toolBox.AddItem("", EditorCommand::discardAndLeave, "no");
    state = EditorState::saveQuestion;
    return false;
}

// After a failed save the question stays open. Changes that the maker does not save now are still kept in
// memory: he may just want another setup.
void WaypointEditor::AnswerSaveQuestion(int32_t command) {
    const bool later = command == EditorCommand::discardAndLeave;
    if (!later && (command != EditorCommand::saveAndLeave || !aiDatabase->WriteAIW())) return;
    LeaveWaypointEditor();
    aiDatabase->pathState = PathState::saved;
}

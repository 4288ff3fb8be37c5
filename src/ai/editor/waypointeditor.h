// The editor of the track's paths and places, worked from the shared tool bar while driving. Main thread,
// except where said. Commands run under the step lock, so the simulation never sees a half-changed path.
#pragma once

#include <atomic>
#include <span>
#include <string_view>

#include "ai/editor/driveredit.h"
#include "ai/editor/editorstate.h"
#include "ai/editor/markers.h"
#include "devtools/devtoolbox.h"

class AIDatabase;
class View;
struct LocationEntry;

class WaypointEditor {
  public:
    [[nodiscard]] bool IsActive() const { return active; }  // any thread
    void Update();                                          // every frame
    void DrawOverlay();                                     // every frame, after the scene
    void OnStartLineCrossed();                              // by the player; any thread
    // True when driving may end now. Else the editor has asked the person whether to save, and the caller has
    // to try again later.
    [[nodiscard]] bool ConfirmSaveBeforeLeaving();
    bool IsAskingToSave() const { return state == EditorState::saveQuestion; }
    [[nodiscard]] bool HasUnsavedWork() const;
    [[nodiscard]] bool HasEdited() const { return hasEdited; }  // since the track was loaded
    void AddDrivingLine(std::string_view name);
    void NoteChange();  // something that the path file holds has changed

    // Index of the forced driving line, -1 none. All AI drivers have to take it, except line 0, which leaves
    // them on their own lines. Changed under the step lock.
    int forcedLine = -1;
    EditorDisplay display;
    WaypointMarkers markers;

    // Called by the path database, to tell the editor what has happened.
    void OnTrackLoaded();
    void OnSessionStart();
    void OnTrackReleased();            // closes the editor
    void OnSpecialWaypointsRemoved();  // an open editor shows its markers and main menu anew

    // Loading and saving a path call the following functions as well.
    static void FindAllCorridors(AIDatabase& path, bool frameOnly);
    static void CompactWaypoints(AIDatabase& path);  // the caller relinks them
    // Continues the columns that places 0 and 1 of the table begin, backwards along the branch; spacing in m.
    static void GenerateGrid(AIDatabase& path, std::span<LocationEntry> table, int32_t branchId,
                             float spacing);
    static void BuildTeleportPlaces(AIDatabase& path);
    static void ResetSpecialWaypoints(AIDatabase& path);  // removes the spurs

    // The driving lines as a tool bar's choices.
    static std::vector<platform::BarChoice> BuildPathEnum(bool withNone);
    // None behind the camera.
    static std::optional<ProjectedPoint> ProjectToScreen(const View& view, const Vec3& point);

  private:
    friend void EnterWaypointEditor();
    friend void LeaveWaypointEditor();

    // --- waypointeditor.cpp
    void RunState(int32_t command);
    void RunMainCommand(int32_t command);
    void AnswerSaveQuestion(int32_t command);
    void ShowMainMenu();
    void ReturnToMainMenu();
    void Ask(std::string_view question, int32_t yes, int32_t no);  // before a step that cannot be undone
    // True when both keys are down and the key gate is open. That closes the gate for a moment.
    bool TakeKeys(int first, int second);
    void RefreshMarkers();
    void NoteMovedLines();  // called when lines have moved; works out what follows from that
    void NoteNewLinks();    // called when links have changed; works out what follows from that

    // --- recording.cpp
    void BeginRecording();
    void RecordStep();
    void ShowPathTypeMenu();
    void StoreRecording(int32_t command);
    void StoreAsMainPath();
    void AppendRecordedPath(int32_t branchId);
    void DeletePath(int32_t branchId);

    // --- timedlaps.cpp
    void RunTimedLap(int32_t command);
    void HandleCrossing();
    bool BeginTimedLap();
    void FinishRecordedLap();
    void FinishTestRun();
    int TimingStep(bool recordLateral);  // how many waypoints were passed
    void CheckReplayStart();

    // --- linemenu.cpp
    bool RunLineCommand(int32_t command);  // each `bool Run...`: false for a command of another page
    void ShowPathMenu();
    void CopyLine(bool selectedOnly);

    // --- gridandpitmenus.cpp
    bool OpenLocationMenu(int32_t command);
    void ShowLocationMenu();
    void RunLocationCommand(int32_t command);
    void ShowAuxMenu();
    void RunGridCommand(int32_t command);
    void ShowStartMenu(int32_t page);  // shows the alternate grid's places while that grid is being recorded
    void ShowPitMenu(int32_t page, std::string_view pageLabel = {}, int32_t nextPage = 0);
    void StepThroughPits();
    void ShowGarageMenu(int32_t page, int32_t marked = -1);

    // --- selection.cpp
    void SelectInRectangle();
    void ShowSelectedMenu();
    void RunSelectedCommand(int32_t command);
    bool RunShapeCommand(int32_t command);

    // --- arrowkeys.cpp
    void ArrowKeyEdit();

    // --- specialmenu.cpp
    bool RunSpecialCommand(int32_t command);
    void ShowSpecialMenu();
    void DeleteAllWaypoints();

    // --- showhidemenu.cpp
    bool RunShowHideCommand(int32_t command);
    void ShowShowHideMenu();

    // --- loadmenu.cpp
    bool RunLoadCommand(int32_t command);
    void ShowLoadMenu();
    void ShowFilePicker();

    std::atomic<bool> active = false;
    EditorState state = EditorState::main;
    bool hasEdited = false;  // since the track was loaded
    double keyGateTime = 0;  // s of real time, until which keys are ignored
    DevToolBox toolBox;
    DriverEdit driverEdit{toolBox};

    std::vector<Vec3> recording;
    Vec3 recordedTo, recordedVelocity;  // the car's place and velocity in the previous frame
    bool recordingClosed = false;

    // The player's next crossing of the line is noted only while the notification is set, and clears it.
    std::atomic<bool> startLineNotification = false, startLineCrossed = false;
    TimedLap timing;
    bool readyForSpeedTrial = false;

    MouseSelection selection;
    ReverbValues reverb;
    bool linearInterpolation = false;
    float copyOffset = 0;  // m
    int32_t currentPit = -1;
    bool loadsPitSpots = false;
    std::vector<std::string> pickedFiles;
};

inline WaypointEditor* waypointEditor = nullptr;

void EnterWaypointEditor();
void LeaveWaypointEditor();

// The editor for the cameras of the track and of the viewed vehicle, and for the track's ambient sounds. It
// shows its pages on the shared tool bar. Main thread.
#pragma once

#include "camera/editor/flyandpreview.h"
#include "camera/editor/markers.h"
#include "camera/editor/selection.h"
#include "devtools/devtoolbox.h"
#include "devtools/mouserectangle.h"

class AmbientSoundEmitterBase;

class CameraEditor {
  public:
    void Enter();
    void Leave();
    void OnTrackReleased();
    void Update();  // called in every frame, also while the editor is closed
    void DrawOverlay() const;
    [[nodiscard]] bool AskToSave();  // true when no change is unsaved; else it asks

    bool IsActive() const { return active; }
    bool IsAskingToSave() const { return active && page == Page::saveQuestion; }
    bool autoSwitch = false;  // the trackside cameras go on taking turns while the editor is open
    FlyView fly;
    CameraPreview preview;

  private:
    enum class Page { mainMenus, selected, numericValues, movementPath, saveQuestion, sounds, oneSound };

    // --- the step: cameraeditor.cpp ---
    void SetPage(Page next);
    void UpdateCameras();
    void RunMainCommand(int32_t command);
    void RunSelectionCommand(int32_t command);
    void RunValuesCommand(int32_t command);
    void AnswerSaveQuestion(int32_t command);
    void SelectWithMouse();
    void HandleMoveKeys();
    void UnselectAll();  // also returns to the main menu

    // --- the pages: camerapages.cpp ---
    void BeginPage(Page next, std::string_view title);
    void AddText(std::string_view text);
    void ShowMainMenu();
    void ShowFlyOptions();
    void ShowSplineMenu();
    void ShowCreationMenu();
    void ShowSelectionMenu();
    void AddTracksideItems(const oxaCam::oxaStaticCam& camera);
    void ShowNumericValues();
    void AddTriggerItems(const oxaCam::oxaStaticCam& camera);
    void ApplyEditSteps();
    void ShowCameraSoundMenu();
    void ShowMovementMenu();
    void ShowSaveQuestion();
    // A value of the first selected camera. The camera is found anew each time, since the viewed vehicle and
    // its cameras may change meanwhile.
    template <class Camera, class Get, class Set>
    platform::BarVariable Bind(Get get, Set set);
    template <class Camera, class Field>
    platform::BarVariable Bind(Field field);

    // --- changing the cameras: edits.cpp ---
    void NoteChange(const oxaCam::oxaBaseCam& camera);
    void CreateOnboardCamera();
    void CreateStaticCamera();
    void CreateTrackingCamera();
    template <class Camera>
    void CreateTracksideCamera(std::vector<Camera>& cameras, const char* prefix, const char* kind);
    void DeleteSelectedCameras();
    void MoveSelectedCameras(const Vec3& move);
    void TurnSelectedCameras(float pitch, float yaw);
    void MoveActivationLocation(const Vec3& move);
    void PlaceActivationLocation();
    void DeleteActivationLocation();
    void AddActivationLocation();
    void TagAsCinematic();
    void EditTriggers(int32_t command);
    void PlaceMovementWaypoint();
    void MoveControlPoints(const Vec3& move);
    void DeleteMovementPath();
    bool SaveCameras();  // tells the user how it went
    void DropChanges();

    // --- ambient sounds: ambientsoundpages.cpp ---
    void ShowSoundManager();
    void ShowSoundValues();
    void AddSoundFileChoice(const platform::BarVariable& fileName);
    void RunSoundCommand(int32_t command);
    void SelectSound(AmbientSoundEmitterBase* emitter);  // a null pointer does nothing
    void BindSound(const MouseRectangle::Area& area);

    bool active = false;
    bool unsaved = false;
    Page page = Page::mainMenus;
    bool flyOptionsShown = false;
    int32_t groupMask = 0;    // the trackside groups that are shown
    bool moveCameras = true;  // false: the keys move the current activation zone
    int32_t editSteps = 0;    // 0 for the usual steps of the entries, 1 for ten times as large ones
    DevToolBox toolBox;
    CameraSelection selection;
    CameraMarkers markers;
    MouseRectangle drag;
    AmbientSoundEmitterBase* selectedSound = nullptr;
};

inline CameraEditor cameraEditor;

inline void EnterCameraEditor() { cameraEditor.Enter(); }
inline void LeaveCameraEditor() { cameraEditor.Leave(); }
[[nodiscard]] inline bool IsCameraEditorActive() { return cameraEditor.IsActive(); }
[[nodiscard]] View* GetEditorView();  // the fly view while one flies, else the main view

// Decides through which camera the scene is seen and which vehicle it follows. The cameras themselves belong
// to two sub-managers, one for those on the vehicle and one for those beside the track. Main thread, except
// where said.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "camera/freelook.h"
#include "camera/viewtypes.h"
#include "foundation/engineerror.h"

class AttachedCameraManager;
class BaseCameraManager;
class TracksideCameraManager;
class View;
namespace beepSoundSystem {
class beepSound;
}
namespace oxaCam {
class oxaBaseCam;
}

class CameraManager : public GameComponent {
  public:
    CameraManager();
    ~CameraManager() override;

    // --- life -------------------------------------------------------------------------------------
    void Init();
    void Restart();
    void Update();  // called in every frame
    void Post();

    // --- the camera in use; none outside a session ------------------------------------------------
    View* GetActiveView() const;
    oxaCam::oxaBaseCam* GetActiveCamera() const;
    std::string_view GetActiveCameraName() const;  // "" without a camera
    oxaCam::oxaBaseCam* FindCamera(std::string_view name) const;
    bool SetActiveCamera(oxaCam::oxaBaseCam* camera);
    bool SetActiveCameraByName(std::string_view name) { return SetActiveCamera(FindCamera(name)); }
    void ResetActiveCamera();
    bool IsAttachedCurrent() const;
    bool IsTracksideCurrent() const;
    AttachedKind GetAttachedKind() const;  // none while a trackside camera shows

    // --- views ------------------------------------------------------------------------------------
    bool SelectView(int32_t type, bool cycling);  // a ViewType; true when the view may have changed
    int32_t GetViewType() const;
    int32_t GetVehicleViewMode() const;  // the `VehicleViewMode` that belongs to the view
    void SelectStartingView();  // selects the profile's starting view, or what the server allows instead
    void SelectStartingView(int32_t view);  // selects this `StartingView` in place of the profile's
    void RequestStartingView() { startingViewRequested = true; }  // any thread; applied by the next `Update`
    oxaCam::oxaBaseCam* GetPreferredAttachedCamera() const;
    void RestoreDrivingView();  // takes the letterbox away and ends script control; the view stays
    bool SelectNextTracksideGroup();
    void AdvanceTracksideGroup();  // called within a step: the viewed vehicle has crossed the finish line
    // From now on view and vehicle change by themselves, each time after `shortest` to `longest` seconds.
    void StartTvDirector(int32_t shortest, int32_t longest);

    // --- the viewed vehicle -----------------------------------------------------------------------
    bool SetViewedSlot(int32_t slot);  // false when the slot is not in use
    void UpdateViewedVehicle();        // follows the dynamics manager's viewed slot
    int32_t FindNextVehicle(int32_t slot, int32_t direction, bool skipPits) const;  // +1: toward the back
    void CycleViewedVehicle(bool towardBack, bool skipPits);
    void ViewNextSlot();
    bool ViewPlayerVehicle();
    void ReloadViewedCameras();  // takes the cameras of the viewed vehicle anew
    int32_t GetAppliedViewedSlot() const { return appliedViewedSlot; }
    std::atomic<int32_t> requestedViewedSlot{-1};  // set from any thread; viewed from the next `Update` on

    // --- looking around ---------------------------------------------------------------------------
    void SetFreeLook(bool on);    // the spectator's free camera; off also ends the key's free look
    void ApplyFreeLook(bool on);  // mouse and keys turn and move the view
    void ResetLook();
    void ApplyFreeMove(const Matrix33& rotation);
    bool IsFreeLookOn() const { return freeLookOn; }
    FreeLook look;
    struct Spectator {
        bool freeCamera = false;  // the trackside camera stays where it is and does not follow the vehicle
        bool nextCameraRequested = false;
        int32_t keyCount = 0;
    } spectator;

    // --- for presentations and editors ------------------------------------------------------------
    std::atomic<bool> scriptControl{false};  // any thread; true: view keys do nothing, trackside cameras stay
    std::atomic<bool> skipNextUpdate{false};  // any thread: somebody else has placed the view for this frame
    oxaCam::oxaBaseCam* directCamera = nullptr;  // the camera through which `skipNextUpdate` shows the scene
    std::unique_ptr<AttachedCameraManager> attached;
    std::unique_ptr<TracksideCameraManager> trackside;

  private:
    static constexpr int messageLevel = 3;  // of what it says in the message centre

    void LoadTracksideCameras();
    void LoadAttachedCameras();
    void StepCamera();
    bool StepTvDirector();
    bool LeaveDepartedVehicle();
    void ApplyShadowSettings() const;
    void PlaceListener();
    void PlayCameraSound(const Vec3& position, const Vec3& velocity);

    bool SelectTracksideView(int32_t type);
    void ShowTrackside(int32_t type);
    void CheckForcedDrivingView();
    bool HandleViewKeys();
    bool HandleCameraChangeKey();
    bool HandleVehicleKeys();
    void HandleLookKeys();
    void SwitchFreeLook(bool on);  // called when the player presses its key
    bool CycleDrivingCameras();

    View* mainView = nullptr;
    float farClip = 0;  // m, from the track's file; holds for all cameras on vehicles
    BaseCameraManager* current = nullptr;
    int32_t viewType = ViewType::tvCockpit;
    std::optional<int32_t> sessionStartingView;  // requested before the session was loaded
    int32_t appliedViewedSlot = -1;
    bool cameraChanged = false;  // the next frame updates what depends on the view
    bool cameraChangeKeyDown = false;
    bool mirrorSetUp = false;
    bool freeLookOn = false;
    bool freeLookHidesCursor = false;
    std::atomic<bool> startingViewRequested{false};
    struct TvDirector {
        bool on = false;
        int32_t shortest = 0, longest = 0;  // s
        float countdown = 0;
    } tvDirector;
    std::weak_ptr<beepSoundSystem::beepSound> playingSound;  // belongs to the camera that makes it
};

inline CameraManager* cameraManager = nullptr;

// The mirror over the picture, for the views that have one.
void DrawVirtualMirror();

// `FadeScreenOut` moves the letterbox's bars in, `FadeScreenIn` takes them away. 0 seconds: in within 1 s,
// away at once.
void FadeScreenOut(float seconds);
void FadeScreenIn(float seconds);

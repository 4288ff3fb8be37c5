// The cameras that ride on the viewed vehicle: nose, cockpit, TV cockpit, swingman, its onboard cameras, and
// four built-in ones for passengers and pit stops. With them go the mirror and the side screens.
#pragma once

#include <map>
#include <span>

#include "camera/basecameramanager.h"
#include "camera/definitions/localcam.h"
#include "camera/headlook.h"
#include "camera/rearviewmirror.h"
#include "camera/sideviews.h"
#include "camera/viewtypes.h"

struct VehicleEntry;

class AttachedCameraManager : public BaseCameraManager {
  public:
    AttachedCameraManager();

    VehicleCameras cameras;
    RearviewMirror mirror;
    SideViews sideViews;
    AttachedKind drivingCamera = AttachedKind::tvCockpit;  // which of nose, cockpit, TV cockpit was used last

    // --- files: false when the file cannot be opened or written -----------------------------------
    bool LoadCamFile(std::string_view name);  // takes the main view, and replaces the cameras
    // With `append` only onboard cameras are added.
    bool ReadCamFile(std::string_view name, bool append);
    [[nodiscard]] bool SaveCamFile(std::string_view name) const;
    // Takes the cameras of a vehicle, and the seat and mirror settings that the player has stored for it.
    void LoadVehicleCams(const VehicleEntry& vehicle, const VehicleSlot* slot);
    void RemoveOnboardCameras(std::span<const size_t> indices);

    // --- onboard cameras that the player has edited: they take the place of that vehicle's own -----
    bool onboardEdited = false;  // those of the viewed vehicle are edited and not saved
    const std::string& GetEditedCamerasFile() const { return editedCamerasFile; }  // in the profile's folder
    [[nodiscard]] bool SaveEditedOnboardCameras();  // true also when there is nothing to save
    void DropUnsavedOnboardCameras();               // the caller then loads the vehicle's own cameras again

    // --- choosing ---------------------------------------------------------------------------------
    // Any driving camera stands for the one that was used last, unless `initial` asks for just that kind.
    // While a driving or onboard camera shows already, a `step` of -1 or 1 moves on to its neighbour.
    void SelectAttachedKind(AttachedKind wanted, int32_t step, bool initial);
    bool SelectCamera(const oxaCam::oxaBaseCam* camera, bool reset);  // false for a trackside camera
    AttachedKind GetKind() const { return kind; }
    oxaCam::oxaLocalCam* GetCamera(AttachedKind wanted);  // `onboard` gives the first onboard camera
    bool IsLookingBehind() const { return lookBehind; }
    bool ShowsVirtualMirror() const;

    void Update() override;
    void ResetCamera() override;
    oxaCam::oxaLocalCam* GetActiveCamera() override;
    oxaCam::oxaLocalCam* FindCamera(std::string_view name) override;
    bool OwnsCamera(const oxaCam::oxaBaseCam* camera) const;

  private:
    bool IsDriving() const { return kind >= AttachedKind::nose && kind <= AttachedKind::tvCockpit; }
    bool IsBesidePits() const { return kind >= AttachedKind::leftOfPits; }
    AttachedKind FindKind(const oxaCam::oxaBaseCam* camera) const;
    void CreateBuiltInCameras();
    void TakeCameras(const VehicleEntry& vehicle);

    void HandleViewControls(float time);
    void SetLookBehind(bool on);
    void ToggleMirror();
    void MoveSwingman(float time);
    bool ShowsRaceTable() const;
    CameraTarget GetAnchor(const VehicleGraphics& vehicle) const;
    Vec3 GetEyeOffset(const Matrix33& head, const Matrix33& vehicle) const;

    // The shadow settings of the track and of the player's choice of detail, for cameras that have none.
    const oxaCam::oxaBaseCam::Shadows trackShadows = cameras.named.front().shadows;
    std::array<oxaCam::oxaLocalCam, 4> builtIn;
    std::string editedCamerasFile;
    // Edited onboard cameras of vehicles that were viewed before, by the files in which they are yet to be
    // saved.
    std::map<std::string, std::vector<oxaCam::oxaLocalCam>> unsavedCameras;
    AttachedKind kind = AttachedKind::none;
    size_t onboardIndex = 0;
    int32_t framesBesidePits = 0;
    bool lookBehind = false;
    HeadLook headLook;
};

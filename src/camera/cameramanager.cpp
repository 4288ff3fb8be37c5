// The camera manager's life, and its step in every frame.
#include "camera/cameramanager.h"

#include <algorithm>

#include "camera/attachedcameramanager.h"
#include "camera/editor/cameraeditor.h"
#include "camera/editor/threescreensbar.h"
#include "camera/presentation/letterboxandlogos.h"
#include "camera/tracksidecameramanager.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/contentfile.h"
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "scene/scene.h"
#include "sound/soundsystem.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

using oxaCam::oxaBaseCam;

CameraManager::CameraManager() = default;
CameraManager::~CameraManager() = default;

// --- life -----------------------------------------------------------------------------------------

void CameraManager::Init() {
    TRACE(2, "Entered CamMan::Init()");
    mainView = vidMan->trackScene ? vidMan->trackScene->FindView("MAINVIEW") : nullptr;
    farClip = mainView ? mainView->farClip : 0;
    LoadTracksideCameras();
    mirrorSetUp = false;
    LoadAttachedCameras();
    requestedViewedSlot = -1;
    playingSound.reset();
    SetFreeLook(false);
    ApplyFreeLook(false);
    look = {};
    SetVisGroups(VisGroup::notInMirror, true);
    letterboxFade.LoadLogos();
}

void CameraManager::LoadTracksideCameras() {
    trackside = std::make_unique<TracksideCameraManager>();
    const TrackEntry* track = GetCurrentTrackEntry();
    if (!track) return;
    const FolderArchives archives(StripToFolder(track->path));  // the camera file may lie in an archive
    trackside->LoadCamFile(track->path + ".CAM");
}

void CameraManager::LoadAttachedCameras() {
    attached = std::make_unique<AttachedCameraManager>();
    current = attached.get();
    const VehicleEntry* vehicle = GetVehicleEntry(FindVehicleIndex(playerFile->vehicleFile.current));
    if (vehicle) {
        const VehicleArchives archives(vehicle->GetFolder());
        attached->LoadCamFile(vehicle->cameraFile);
        attached->LoadCamFile(playerFile->GetProfileFolder() + "cams.cfg");
    } else {
        attached->LoadCamFile({});  // takes the view for the default cameras
    }
    attached->ReadCamFile(MakePath(Folder::data, "spec_cams.cam"), true);
    SelectStartingView();
}

void CameraManager::Restart() {
    TRACE(2, "Entered CamMan::Restart()");
    letterboxFade.TakeScreenSize();
    UpdateViewedVehicle();
    ReloadViewedCameras();
    tvDirector.on = false;
    ApplyShadowSettings();
}

void CameraManager::Post() {
    TRACE(2, "Entered CamMan::Post()");
    cameraEditor.OnTrackReleased();
    ToggleCameraAdjustBar(false);
    current = nullptr, directCamera = nullptr, mainView = nullptr;
    letterboxFade.ReleaseLogos();
    if (const auto playing = playingSound.lock()) playing->Stop();
    playingSound.reset();
    attached.reset();
    trackside.reset();
    sessionStartingView.reset();
    tvDirector.on = false;
    ApplyFreeLook(false);
    SetFreeLook(false);
}

// --- the camera in use ----------------------------------------------------------------------------

View* CameraManager::GetActiveView() const {
    return IsCameraEditorActive() ? GetEditorView() : current ? current->view : nullptr;
}

oxaBaseCam* CameraManager::GetActiveCamera() const {
    return directCamera ? directCamera : current ? current->GetActiveCamera() : nullptr;
}

std::string_view CameraManager::GetActiveCameraName() const {
    const oxaBaseCam* camera = GetActiveCamera();
    return camera ? std::string_view(camera->name) : "";
}

oxaBaseCam* CameraManager::FindCamera(std::string_view name) const {
    if (!current) return nullptr;
    oxaBaseCam* camera = attached->FindCamera(name);
    return camera ? camera : trackside->FindCamera(name);
}

bool CameraManager::IsAttachedCurrent() const { return current && current == attached.get(); }
bool CameraManager::IsTracksideCurrent() const { return current && current == trackside.get(); }

AttachedKind CameraManager::GetAttachedKind() const {
    return IsAttachedCurrent() ? attached->GetKind() : AttachedKind::none;
}

bool CameraManager::SetActiveCamera(oxaBaseCam* camera) {
    if (!camera || !current) return false;
    if (attached->OwnsCamera(camera)) {
        SetVisGroups(VisGroup::tracksideOnly, false);
        current = attached.get();
        attached->SelectCamera(camera, false);
    } else {
        trackside->SetCamera(camera);
        ShowTrackside(IsTracksideCurrent() ? viewType : trackside->groupMask);
    }
    cameraChanged = true;
    current->ResetCamera();
    return true;
}

void CameraManager::ResetActiveCamera() {
    if (current) current->ResetCamera();
}

// --- every frame ----------------------------------------------------------------------------------

void CameraManager::Update() {
    if (!current) return;
    if (startingViewRequested.exchange(false)) SelectStartingView();
    SetViewedSlot(requestedViewedSlot.exchange(-1));
    if (!mirrorSetUp) mirrorSetUp = attached->mirror.SetupMirror(mainView);
    cameraEditor.Update();
    ShowRaceHudPage(false);  // cameras that show this page switch it on again in every frame
    // While the editor is open the camera follows its target, but no key changes the view.
    if (!skipNextUpdate.exchange(false)) IsCameraEditorActive() ? current->Update() : StepCamera();
    if (cameraEditor.fly.GetView()) ShowRaceHudPage(false);
    if (soundSystem) PlaceListener();
}

void CameraManager::StepCamera() {
    directCamera = nullptr;
    bool changed = tvDirector.on ? StepTvDirector() : HandleViewKeys();
    changed |= LeaveDepartedVehicle();
    CheckForcedDrivingView();
    if (changed) {
        look.ClearAngles();
        RefreshVehicleViews();
        current->ResetCamera();
        ApplyShadowSettings();
    }
    current->Update();
}

void CameraManager::ApplyShadowSettings() const {
    const oxaBaseCam* camera = GetActiveCamera();
    Scene* scene = vidMan->trackScene;
    CascadedShadowMap* map = scene ? scene->shadowMaps.get() : nullptr;
    if (!camera || !map || map->cascadeCount < 1) return;
    const oxaBaseCam::Shadows& shadows = camera->shadows;
    for (int i = 0; i < std::min(map->cascadeCount, int(shadows.cascades.size())); ++i) {
        const oxaBaseCam::Shadows::Cascade& cascade = shadows.cascades[size_t(i)];
        map->SetCascadeBias(cascade.bias, i);
        map->SetCascadeBiasScale(cascade.biasScale, i);
        map->SetCascadeFar(cascade.farDistance, i);
    }
    map->SetCascadeFar(shadows.maxRange, map->cascadeCount - 1);
    map->splitRatio = shadows.splitRatio;
    scene->minShadowRange = shadows.minRange, scene->maxShadowRange = shadows.maxRange;
}

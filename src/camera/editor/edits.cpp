// What the camera editor does to the cameras: making, changing, deleting and saving them. New things are put
// where the editor's view stands.
#include <algorithm>

#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "camera/editor/cameraeditor.h"
#include "camera/editor/editorcommands.h"
#include "camera/tracksidecameramanager.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "hud/editormessages.h"
#include "scene/view.h"
#include "sound/ambientsound.h"
#include "sound/samplefiles.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

using oxaCam::oxaBaseCam;
using oxaCam::oxaLocalCam;
using oxaCam::oxaStaticCam;
using oxaCam::oxaTrackingCam;

namespace {

template <class Camera>
std::string FindFreeName(const std::vector<Camera>& cameras, const char* prefix) {
    for (int number = 1;; ++number) {
        const std::string name = FormatText("%s%.3d", prefix, number);
        const auto hasIt = [&](const Camera& camera) { return TextEqualNoCase(camera.name, name); };
        if (std::ranges::none_of(cameras, hasIt)) return name;
    }
}

// Whether a camera file has room for one more. Entries beyond its limit would be lost when it is read.
bool HasRoom(size_t count, size_t most, const char* things) {
    if (count >= most) ShowEditorMessage(FormatText("A camera file holds no more than %zu %s", most, things));
    return count < most;
}

Vec3 ToVehicleAxes(const VehicleGraphics& vehicle, const Vec3& direction) {
    Matrix33 axes;
    axes.SetEuler(vehicle.GetCameraReference().angles);
    return axes.TransposeTimes(direction);
}

std::vector<Vec3> GetPositions(const MovementPath& path) {
    std::vector<Vec3> positions;
    for (const ControlPoint& point : path.GetPoints()) positions.push_back(point.position);
    return positions;
}

}  // namespace

void CameraEditor::NoteChange(const oxaBaseCam& camera) {
    unsaved = true;
    if (camera.GetKind() == oxaBaseCam::local) cameraManager->attached->onboardEdited = true;
}

// --- making and deleting --------------------------------------------------------------------------

void CameraEditor::CreateOnboardCamera() {
    std::vector<oxaLocalCam>& cameras = cameraManager->attached->cameras.further;
    const VehicleGraphics* vehicle = GetViewedGraphics();
    if (!vehicle || !HasRoom(cameras.size(), VehicleCameras::mostFurther, "onboard cameras")) return;
    const View& view = *GetEditorView();
    const auto [position, angles] = vehicle->GetCameraReference();
    oxaLocalCam camera;
    camera.name = FindFreeName(cameras, "ONBOARD");
    Matrix33 body, seen;
    body.SetEuler(angles);
    seen.SetEuler(SwapViewAngles(view.GetOrientation()));
    camera.orientationOffset = (Transposed(body) * seen).GetEuler();
    camera.positionOffset = ToVehicleAxes(*vehicle, -view.GetPosition() - position);
    camera.orientationRate = {360, 360, 360};
    ShowEditorMessage("Created Onboard Cam: " + camera.name);
    NoteChange(cameras.emplace_back(std::move(camera)));
    selection = {};
}

template <class Camera>
void CameraEditor::CreateTracksideCamera(std::vector<Camera>& cameras, const char* prefix, const char* kind) {
    if (!HasRoom(cameras.size(), TracksideCameraManager::mostOfAKind, "cameras of a kind")) return;
    const View& view = *GetEditorView();
    Camera camera;
    camera.name = FindFreeName(cameras, prefix);
    camera.position = view.GetPosition(), camera.orientation = view.GetOrientation();
    camera.AddActivationLocation(camera.position);
    if (groupMask != 0) camera.groups = groupMask;
    ShowEditorMessage(FormatText("Created %s Cam: %s", kind, camera.name.c_str()));
    NoteChange(cameras.emplace_back(std::move(camera)));
    cameraManager->trackside->SetCamera(&cameras.back());
    selection = {};
}

void CameraEditor::CreateStaticCamera() {
    CreateTracksideCamera(cameraManager->trackside->staticCameras, "STATIC", "Static");
}

void CameraEditor::CreateTrackingCamera() {
    CreateTracksideCamera(cameraManager->trackside->trackingCameras, "TRACKING", "Tracking");
}

void CameraEditor::DeleteSelectedCameras() {
    for (const CameraPlace& place : selection.cameras)
        if (const oxaBaseCam* camera = place.Find()) NoteChange(*camera);
    if (const auto indices = selection.GetIndices(oxaBaseCam::local); !indices.empty())
        cameraManager->attached->RemoveOnboardCameras(indices);
    if (const auto indices = selection.GetIndices(oxaBaseCam::fixed); !indices.empty())
        cameraManager->trackside->RemoveStaticCameras(indices);
    if (const auto indices = selection.GetIndices(oxaBaseCam::tracking); !indices.empty())
        cameraManager->trackside->RemoveTrackingCameras(indices);
    UnselectAll();
}

// --- moving and turning; an onboard camera has its pose from its offsets --------------------------

void CameraEditor::MoveSelectedCameras(const Vec3& move) {
    const VehicleGraphics* vehicle = GetViewedGraphics();
    for (const CameraPlace& place : selection.cameras) {
        oxaBaseCam* const camera = place.Find();
        if (!camera) continue;
        camera->position += move;
        if (auto* onboard = dynamic_cast<oxaLocalCam*>(camera); onboard && vehicle)
            onboard->positionOffset -= ToVehicleAxes(*vehicle, move);
        NoteChange(*camera);
    }
}

void CameraEditor::TurnSelectedCameras(float pitch, float yaw) {
    for (const CameraPlace& place : selection.cameras) {
        oxaBaseCam* const camera = place.Find();
        if (!camera) continue;
        camera->orientation += {pitch, yaw, 0};
        if (auto* onboard = dynamic_cast<oxaLocalCam*>(camera))
            onboard->orientationOffset += {pitch, -yaw, 0};
        NoteChange(*camera);
    }
}

// --- activation zones -----------------------------------------------------------------------------

void CameraEditor::MoveActivationLocation(const Vec3& move) {
    oxaStaticCam* const camera = selection.GetFirst<oxaStaticCam>();
    if (!camera) return;
    camera->GetActivationZone().location += move;
    NoteChange(*camera);
}

void CameraEditor::PlaceActivationLocation() {
    oxaStaticCam* const camera = selection.GetFirst<oxaStaticCam>();
    if (!camera || camera->zones.empty()) return ShowEditorMessage("Unable to place Activation Location");
    camera->SetActivationLocation(GetEditorView()->GetPosition());
    NoteChange(*camera);
    ShowEditorMessage("Activation Location Placed");
    UnselectAll();
}

void CameraEditor::DeleteActivationLocation() {
    if (oxaStaticCam* const camera = selection.GetFirst<oxaStaticCam>()) {
        if (!camera->DeleteActivationLocation())
            return ShowEditorMessage("Not allowed to delete last Activation Location");
        NoteChange(*camera);
    }
    UnselectAll();
}

void CameraEditor::AddActivationLocation() {
    oxaStaticCam* const camera = selection.GetFirst<oxaStaticCam>();
    if (!camera) return ShowEditorMessage("creating new Activation location failed");
    camera->AddActivationLocation(GetEditorView()->GetPosition());
    NoteChange(*camera);
    ShowEditorMessage("NewActivation Location Placed");
    UnselectAll();
}

// Moves the camera's zone to where no vehicle ever comes, so that only a script can choose the camera.
void CameraEditor::TagAsCinematic() {
    oxaStaticCam* const camera = selection.GetFirst<oxaStaticCam>();
    if (!camera) return;
    camera->SetActivationLocation(ActivationZone::outOfReach);
    camera->CollapseActivationZone();
    NoteChange(*camera);
    ShowEditorMessage("Camera tagged as cinematic.");
}

// --- triggers -------------------------------------------------------------------------------------

void CameraEditor::EditTriggers(int32_t command) {
    oxaStaticCam* const camera = selection.GetFirst<oxaStaticCam>();
    const VehicleGraphics* vehicle = GetViewedGraphics();
    if (!camera || !vehicle || (camera->triggers.empty() && command != CameraCommand::addTrigger)) return;
    std::vector<CameraTrigger>& triggers = camera->triggers;
    size_t& current = camera->current.trigger;
    switch (command) {
        case CameraCommand::nextTrigger:
            current = (current + 1) % triggers.size();
            return;
        case CameraCommand::addTrigger:
            triggers.push_back({vehicle->referencePosition, {}, camera->fov});
            current = 0;
            break;
        case CameraCommand::deleteTrigger:
            triggers.erase(triggers.begin() + ptrdiff_t(current));
            current %= std::max<size_t>(triggers.size(), 1);
            camera->current.activeTrigger.reset();
            break;
        case CameraCommand::moveTrigger:
            triggers[current].position = vehicle->referencePosition;
    }
    NoteChange(*camera);
}

// --- movement paths -------------------------------------------------------------------------------

void CameraEditor::PlaceMovementWaypoint() {
    oxaTrackingCam* const camera = selection.GetFirst<oxaTrackingCam>();
    if (!camera) return;
    std::vector<Vec3> points = GetPositions(camera->path);
    if (!HasRoom(points.size(), MovementPath::mostInFiles, "points of a path")) return;
    const Vec3 from = camera->position, to = GetEditorView()->GetPosition(), third = (to - from) / 3;
    if (points.empty()) {
        constexpr float firstRate = 2;  // m/s
        // The first and the last point only steer the curve.
        points = {from - third, from, from + third, from + 2 * third, to, to + third};
        camera->movementRate = firstRate;
    } else {
        points.push_back(to);
    }
    camera->path.SetPoints(points);
    NoteChange(*camera);
    ShowSelectionMenu();
}

void CameraEditor::MoveControlPoints(const Vec3& move) {
    if (!selection.GetPath() || selection.controlPoints.empty()) return;
    oxaTrackingCam& camera = *selection.GetFirst<oxaTrackingCam>();
    std::vector<Vec3> points = GetPositions(camera.path);
    for (const size_t selected : selection.controlPoints) points[selected] += move;
    camera.path.SetPoints(points);
    NoteChange(camera);
}

void CameraEditor::DeleteMovementPath() {
    oxaTrackingCam* const camera = selection.GetFirst<oxaTrackingCam>();
    if (!camera) return ShowEditorMessage("Unable To Delete Camera Movement Path.");
    camera->path.Clear();
    NoteChange(*camera);
    ShowEditorMessage("Camera Movement Path Deleted.");
    ShowSelectionMenu();
}

// --- saving ---------------------------------------------------------------------------------------

bool CameraEditor::SaveCameras() {
    const TrackEntry* const track = GetCurrentTrackEntry();
    if (!track) return false;
    AttachedCameraManager& attached = *cameraManager->attached;
    const std::string trackFile = track->path + ".cam";
    const std::string playerCameras = playerFile->GetProfileFolder() + "cams.cfg";
    std::string failed;
    const bool onboardEdited = attached.onboardEdited;
    if (!attached.SaveEditedOnboardCameras()) failed = attached.GetEditedCamerasFile();
    if (!attached.SaveCamFile(playerCameras)) failed = playerCameras;
    if (!cameraManager->trackside->SaveCamFile(trackFile)) failed = trackFile;
    if (!failed.empty())
        ShowEditorMessage("Could not write " + failed);
    else if (onboardEdited)  // onboard cameras are saved in the profile, for this player alone
        ShowEditorMessage("Saved Track Cams, and onboard cams in your profile's " +
                          std::string(GetPathFileName(attached.GetEditedCamerasFile())));
    else
        ShowEditorMessage("Saved Track Cams to " + trackFile);
    unsaved = unsaved && !failed.empty();
    return failed.empty();
}

void CameraEditor::DropChanges() {
    if (const TrackEntry* const track = GetCurrentTrackEntry()) {
        const FolderArchives archives(StripToFolder(track->path));
        cameraManager->trackside->LoadCamFile(track->path + ".CAM");
    }
    cameraManager->attached->DropUnsavedOnboardCameras();
    cameraManager->ReloadViewedCameras();
    {
        SampleFolders folders;
        AddAmbientFolders(folders);
        LoadAmbientEmitters();
    }
    ResetAmbientEmitters();
}

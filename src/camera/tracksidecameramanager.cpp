#include "camera/tracksidecameramanager.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "camera/attachedcameramanager.h"
#include "camera/cameracontrols.h"
#include "camera/cameramanager.h"
#include "camera/editor/cameraeditor.h"
#include "foundation/keywordfile.h"
#include "foundation/safefile.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "scene/scene.h"
#include "sound/ambientsound.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

using oxaCam::oxaBaseCam;
using oxaCam::oxaStaticCam;

namespace {

// Removes the cameras with these indices. Returns the first of the remaining ones, or null.
template <class Camera>
Camera* RemoveCameras(std::vector<Camera>& cameras, std::span<const size_t> indices) {
    for (size_t i = cameras.size(); i-- > 0;)
        if (std::ranges::count(indices, i)) cameras.erase(cameras.begin() + ptrdiff_t(i));
    return cameras.empty() ? nullptr : cameras.data();
}

// 1 for a fast vehicle right at the camera, less for each one that passes further away.
float GetPassingTraffic(const oxaBaseCam& camera) {
    constexpr float reachSquared = 250, slowest = 35;  // m², m/s
    float sum = 0;
    for (int i = 0; i < dynMan->GetActiveCount(); ++i) {
        const VehicleGraphics* vehicle = GetSlotGraphics(dynMan->GetSlot(i));
        if (!vehicle || vehicle->velocity.LengthSquared() <= slowest * slowest) continue;
        const float distanceSquared = (camera.position + vehicle->referencePosition).LengthSquared();
        if (distanceSquared < reachSquared) sum += 1 - distanceSquared / reachSquared;
    }
    return sum;
}

}  // namespace

// --- files ----------------------------------------------------------------------------------------

bool TracksideCameraManager::LoadCamFile(std::string_view name) {
    view = vidMan->trackScene ? vidMan->trackScene->FindView("MAINVIEW") : nullptr;
    if (view) view->SetFlag(View::clearAll, false);
    current = nullptr;
    trackingCameras.clear();
    staticCameras.clear();
    KeywordFile file;
    if (!file.Open(name)) return false;
    const auto read = [&file](std::string_view key, auto& cameras) {
        std::string cameraName;
        if (!file.Line().ReadTextPair(key, cameraName) || cameras.size() == mostOfAKind) return;
        cameras.emplace_back().Parse(file, cameraName);
    };
    bool hasText = false, hasSounds = false;
    while (file.NextLine()) {
        hasText = true;
        hasSounds |= TextEqualNoCase(file.Key(), "AMBIENTSOUND");
        read("TRACKINGCAM", trackingCameras);
        read("STATICCAM", staticCameras);
    }
    // A file that was saved with ambient sounds alone has no camera, and that is no fault.
    if (IsEmpty() && hasText && !hasSounds)
        file.Report("There is no camera: none begins with \"TrackingCam=\" or \"StaticCam=\"");
    for (oxaBaseCam& camera : trackingCameras) camera.StartSound();
    for (oxaBaseCam& camera : staticCameras) camera.StartSound();
    current = !trackingCameras.empty() ? trackingCameras.data() : IsEmpty() ? nullptr : staticCameras.data();
    return current != nullptr;
}

bool TracksideCameraManager::SaveCamFile(std::string_view name) const {
    return WriteSafely(name, [this](SmartFile& file) {
        for (const oxaBaseCam& camera : trackingCameras) camera.Write(file);
        for (const oxaBaseCam& camera : staticCameras) camera.Write(file);
        WriteAmbientSoundBlocks(file);
    });
}

void TracksideCameraManager::RemoveTrackingCameras(std::span<const size_t> indices) {
    current = RemoveCameras(trackingCameras, indices);
}

void TracksideCameraManager::RemoveStaticCameras(std::span<const size_t> indices) {
    current = RemoveCameras(staticCameras, indices);
}

// --- choosing -------------------------------------------------------------------------------------

bool TracksideCameraManager::HasGroup(int32_t mask) const {
    const auto belongs = [mask](const oxaStaticCam& camera) { return (camera.groups & mask) != 0; };
    return std::ranges::any_of(trackingCameras, belongs) || std::ranges::any_of(staticCameras, belongs);
}

oxaBaseCam* TracksideCameraManager::FindCamera(std::string_view name) {
    for (oxaBaseCam& camera : staticCameras)
        if (TextEqualNoCase(camera.name, name)) return &camera;
    for (oxaBaseCam& camera : trackingCameras)
        if (TextEqualNoCase(camera.name, name)) return &camera;
    return nullptr;
}

oxaBaseCam* TracksideCameraManager::FindNearestCamera(const Vec3& target) {
    oxaBaseCam* nearest = nullptr;
    float smallest = oxaStaticCam::noZone;
    const auto consider = [&](oxaStaticCam& camera) {
        if (!(camera.groups & groupMask)) return;
        if (const float distance = camera.GetActivationDistance(target); distance < smallest)
            smallest = distance, nearest = &camera;
    };
    std::ranges::for_each(trackingCameras, consider);
    std::ranges::for_each(staticCameras, consider);
    return nearest;
}

oxaBaseCam* TracksideCameraManager::NextCamera() {
    const auto next = [this](auto& cameras) -> oxaBaseCam* {
        for (size_t i = 1; i < cameras.size(); ++i)
            if (current == &cameras[i - 1]) return &cameras[i];
        return cameras.empty() ? nullptr : cameras.data();
    };
    return trackingCameras.empty() ? next(staticCameras) : next(trackingCameras);
}

bool TracksideCameraManager::SetCamera(oxaBaseCam* camera) {
    if (!camera) return false;
    current = camera;
    ResetCamera();
    return true;
}

void TracksideCameraManager::ResetCamera() {
    if (current) current->Reset();
    shake = {};
}

// For a spectator with the free camera, the first press of the key takes the nearest camera, each further
// press the next one.
void TracksideCameraManager::ChooseCamera(const Vec3& target) {
    CameraManager::Spectator& spectator = cameraManager->spectator;
    const bool requested = std::exchange(spectator.nextCameraRequested, false);
    if (spectator.freeCamera && !requested) return;
    oxaBaseCam* chosen =
        spectator.freeCamera && spectator.keyCount > 1 ? NextCamera() : FindNearestCamera(target);
    if (std::exchange(current, chosen) == chosen || !chosen) return;
    current->Reset();
    cameraManager->ResetLook();
}

// --- each frame -----------------------------------------------------------------------------------

void TracksideCameraManager::Update() {
    if (view) view->scene->SetGroupMethod(Scene::groupDynamic);
    if (IsFrameControlActive(CC_CycleTracking) && current && current->GetKind() == oxaBaseCam::tracking)
        current = NextCamera();
    if (const VehicleGraphics* vehicle = GetViewedGraphics()) {
        const bool editing = IsCameraEditorActive() && !cameraEditor.autoSwitch;
        if (!editing && !cameraManager->scriptControl) ChooseCamera(vehicle->referencePosition);
        if (view && current) PlaceTracksideView(*vehicle);
    }
    if (playerFile->anyCameraHUD) ShowRaceHudPage(true);
}

void TracksideCameraManager::Shake(float step) {
    const bool jolted = current->flags1 & oxaBaseCam::shakeFlag,
               held = current->flags1 & oxaBaseCam::handHeldFlag;
    if (jolted || !held) shake.angles = {};
    if (jolted) shake.ShakeKick(step, GetPassingTraffic(*current));
    if (held) shake.ShakeWander(step);
}

void TracksideCameraManager::PlaceTracksideView(const VehicleGraphics& vehicle) {
    // The time that has passed may be negative or long, as a replay also goes backwards and jumps.
    constexpr double longestStep = 0.5;  // s; the operator finds the vehicle anew after a longer one
    const double now = vidMan->graphicsTime, passed = now - std::exchange(lastTime, now);
    const bool jumped = std::fabs(passed) > longestStep, freeCamera = cameraManager->spectator.freeCamera;
    if (jumped && !freeCamera) ResetCamera();
    const float step = jumped ? 0 : float(passed);
    Shake(std::fabs(step));
    const VehicleGraphics::EyePoint aim =
        vehicle.GetTrackingTarget(current->position, jumped ? HUGE_VALF : step);
    // The spectator's free camera turns to the vehicle once. After that only the spectator moves it.
    if (!freeCamera || current->running.snapPending)
        current->Update({aim.position, aim.angles, vehicle.velocity, float(vidMan->frameTime), step});

    const FreeLook& look = cameraManager->look;
    Vec3 position = current->position, angles = current->orientation + shake.angles;
    Matrix33 rotation;
    if (cameraManager->IsFreeLookOn()) {
        rotation.SetEuler(SwapViewAngles(angles) + Vec3(look.pitch.angle, look.yaw.angle, look.roll.angle));
        angles = SwapViewAngles(rotation.GetEuler());
        cameraManager->ApplyFreeMove(rotation);
        position += look.offset;
    } else if (current->fov.vertical > 0) {
        // In degrees. A narrow lens looks from far away, so that the head's moves must count for more.
        constexpr float headLever = 325;
        rotation.SetEuler(SwapViewAngles(angles));
        position += rotation * GetHeadTrackingOffset() * (headLever / current->fov.vertical);
    }
    PlaceView(*view, *current, current->fov, position, angles);
    cameraManager->attached->sideViews.PlaceSideViews(*view);
}

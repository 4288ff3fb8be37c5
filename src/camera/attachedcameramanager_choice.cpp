// Choosing among the cameras on the vehicle.
#include <algorithm>

#include "camera/attachedcameramanager.h"
#include "content/career/career.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "scene/scene.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

using oxaCam::oxaLocalCam;

namespace {

constexpr int32_t firstBuiltIn = int32_t(AttachedKind::twoSeater);

VehicleViewMode GetViewMode(AttachedKind kind) {
    switch (kind) {
        case AttachedKind::nose:
            return VehicleViewMode::nothing;
        case AttachedKind::cockpit:
            return VehicleViewMode::cockpit;
        case AttachedKind::tvCockpit:
            return VehicleViewMode::tvCockpit;
        default:
            return VehicleViewMode::exterior;
    }
}

}  // namespace

void AttachedCameraManager::SelectAttachedKind(AttachedKind wanted, int32_t step, bool initial) {
    if (wanted == AttachedKind::none) return;
    // True when this vehicle has no onboard camera to show.
    const bool stranded = kind == AttachedKind::onboard && !GetActiveCamera();
    if (wanted == AttachedKind::onboard && stranded) wanted = drivingCamera;
    if (wanted <= AttachedKind::tvCockpit) {
        constexpr int32_t count = 3;
        if (initial)
            drivingCamera = wanted;
        else if (IsDriving())
            drivingCamera = AttachedKind((int32_t(drivingCamera) + std::clamp(step, -1, 1) + count) % count);
        kind = drivingCamera;
    } else if (wanted != AttachedKind::onboard) {
        kind = wanted;
    } else if (const size_t count = cameras.further.size(); count > 0) {
        if (kind == wanted && step != 0) onboardIndex = (onboardIndex + (step == 1 ? 1 : count - 1)) % count;
        kind = wanted;
    }

    oxaLocalCam* camera = GetActiveCamera();
    if (IsBesidePits()) {
        camera->currentOrientation = {};
        camera->Reset();
        framesBesidePits = 0;
    }
    if (VehicleGraphics* vehicle = GetViewedGraphics()) vehicle->SetVehicleViewMode(GetViewMode(kind));
    const bool mirrorOn = IsDriving() ? playerFile->rearview != 0
                                      : kind == AttachedKind::swingman && playerFile->allowRearviewInSwingman;
    mirror.UpdateMirrorView(mirrorOn, kind <= AttachedKind::swingman ? view : nullptr);
    if (camera && view && camera->fov.vertical > 0)
        view->SetFOV(camera->fov.horizontal * radiansPerDegreeF, camera->fov.vertical * radiansPerDegreeF);
}

AttachedKind AttachedCameraManager::FindKind(const oxaCam::oxaBaseCam* camera) const {
    for (size_t i = 0; i < cameras.named.size(); ++i)
        if (camera == &cameras.named[i]) return AttachedKind(i);
    for (size_t i = 0; i < builtIn.size(); ++i)
        if (camera == &builtIn[i]) return AttachedKind(firstBuiltIn + int32_t(i));
    const bool onboard =
        std::ranges::any_of(cameras.further, [&](const auto& own) { return camera == &own; });
    return onboard ? AttachedKind::onboard : AttachedKind::none;
}

bool AttachedCameraManager::OwnsCamera(const oxaCam::oxaBaseCam* camera) const {
    return FindKind(camera) != AttachedKind::none;
}

bool AttachedCameraManager::SelectCamera(const oxaCam::oxaBaseCam* camera, bool reset) {
    const AttachedKind found = FindKind(camera);
    if (found == AttachedKind::none) return false;
    if (found == AttachedKind::onboard)
        onboardIndex = size_t(static_cast<const oxaLocalCam*>(camera) - cameras.further.data());
    SelectAttachedKind(found, 0, true);
    if (reset) ResetCamera();
    return true;
}

oxaLocalCam* AttachedCameraManager::GetCamera(AttachedKind wanted) {
    if (wanted == AttachedKind::none) return nullptr;
    if (wanted == AttachedKind::onboard) return cameras.further.empty() ? nullptr : cameras.further.data();
    return wanted < AttachedKind::onboard ? &cameras.named[size_t(wanted)]
                                          : &builtIn[size_t(int32_t(wanted) - firstBuiltIn)];
}

oxaLocalCam* AttachedCameraManager::GetActiveCamera() {
    if (kind != AttachedKind::onboard) return GetCamera(kind);
    return onboardIndex < cameras.further.size() ? &cameras.further[onboardIndex] : nullptr;
}

oxaLocalCam* AttachedCameraManager::FindCamera(std::string_view name) {
    using Cameras = std::span<oxaLocalCam>;
    for (const Cameras list : {Cameras(cameras.named), Cameras(builtIn), Cameras(cameras.further)})
        for (oxaLocalCam& camera : list)
            if (TextEqualNoCase(camera.name, name)) return &camera;
    return nullptr;
}

void AttachedCameraManager::ResetCamera() {
    if (oxaLocalCam* camera = GetActiveCamera()) camera->Reset();
}

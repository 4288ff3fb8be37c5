// The cameras on the vehicle, with those that are built in.
#include "camera/attachedcameramanager.h"

#include <algorithm>

#include "content/career/career.h"
#include "scene/scene.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

using oxaCam::oxaLocalCam;

namespace {

constexpr Vec3 rigid{360, 360, 360};  // orientation rates at which a camera does not lag

struct BuiltInCamera {
    const char* name;
    float nearClip;
    Vec3 orientationRate, positionOffset, orientationOffset;
    float radius;
};
constexpr BuiltInCamera builtInCameras[] = {
    {"2SEATER", 0.25f, rigid, {-0.000011f, 0.081772f, 0.394869f}, {-0.2f, 0, 0.000073f}, 0},
    {"3SEATER", 0.2f, rigid, {-0.264906f, -0.003081f, 0.422003f}, {-0.082472f, -0.056764f, 0.000072f}, 0},
    {"LEFT_OF_PITS", 0.2f, {2, 0.4f, 2}, {}, {-0.542549f, 0.558251f, 0.009575f}, 5},
    {"RIGHT_OF_PITS", 0.2f, {2, 0.4f, 2}, {}, {-0.578722f, -0.569233f, -0.007931f}, 5},
};

}  // namespace

AttachedCameraManager::AttachedCameraManager() {
    for (oxaLocalCam& camera : cameras.named) camera.orientationRate = rigid;
    oxaLocalCam& onboard = cameras.further.emplace_back();
    onboard.orientationRate = rigid;
    onboard.Reset();
    CreateBuiltInCameras();
}

void AttachedCameraManager::CreateBuiltInCameras() {
    for (size_t i = 0; i < builtIn.size(); ++i) {
        const BuiltInCamera& from = builtInCameras[i];
        oxaLocalCam& camera = builtIn[i] = {};
        camera.name = from.name;
        camera.lens.nearClip = from.nearClip;
        if (view) camera.lens.farClip = view->farClip;
        camera.lens.clear = true;
        camera.orientationRate = from.orientationRate;
        camera.positionOffset = from.positionOffset;
        camera.orientationOffset = from.orientationOffset;
        camera.radius = from.radius;
        camera.radiusLimits = {0, 2 * from.radius};
    }
}

void AttachedCameraManager::RemoveOnboardCameras(std::span<const size_t> indices) {
    std::vector<oxaLocalCam>& onboard = cameras.further;
    for (size_t i = onboard.size(); i-- > 0;)
        if (std::ranges::count(indices, i)) onboard.erase(onboard.begin() + ptrdiff_t(i));
    onboardIndex = std::min(onboardIndex, std::max<size_t>(onboard.size(), 1) - 1);
    if (kind == AttachedKind::onboard && onboard.empty()) SelectAttachedKind(drivingCamera, 0, true);
}

// Which vehicles are drawn when there are more than the player's settings allow.
#include <numbers>

#include "camera/cameramanager.h"
#include "game/dynman.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "scene/instance.h"
#include "scene/view.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"
#include "world/render.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

namespace {

size_t GetVehicleLimit() {
    const PFLong& usual = playerFile->maxVisibleVehicles;
    int32_t limit = usual;
    if (cameraManager->IsTracksideCurrent() || options->monitorMode)
        limit = std::min(limit + playerFile->extraVisibleVehicles, VehicleSlot::count);
    return size_t(std::max(RoundFloatToInt(float(limit) * vidMan->detailScale), usual.minimum));
}

// The camera's axes in the world; it looks along -z.
Matrix33 GetCameraAxes() {
    Matrix33 axes;
    if (const View* view = cameraManager->GetActiveView()) {
        const Vec3 angles = view->GetOrientation();
        axes.SetEuler(angles.x, std::numbers::pi_v<float> - angles.y, angles.z);
    }
    return axes;
}

// A vehicle's place among those to be drawn: the lower the score, the sooner it is drawn. The score is like
// its distance in m half a second from now, but what lies ahead counts as nearer.
float ScoreVehicle(const Vehicle& vehicle, const VehicleGraphics& viewed, const Matrix33& cameraAxes) {
    constexpr float lookAhead = 0.5f;  // s
    const VehicleGraphics& other = *vehicle.graphics;
    const Vec3 now = other.referencePosition - viewed.referencePosition;
    Vec3 soon = cameraAxes.TransposeTimes(now + (other.velocity - viewed.velocity) * lookAhead);
    const float behind = std::min(soon.z, Dot(cameraAxes.Column(2), now));
    const float weight = 1 - 0.65f * std::clamp(1 - 0.1f * behind, 0.f, 1.f);
    soon.z *= 0.6f;
    const float score = soon.Length() * weight * (vehicle.IsInGarage() ? 3.f : 1.f);
    return std::isfinite(score) ? score : FLT_MAX;
}

void ShowVehicle(VehicleGraphics& graphics, bool visible) {
    Instance* body = graphics.body.instance;
    if (!body) return;
    if (visible) {
        graphics.SetVehicleViewMode(graphics.viewMode, true);
    } else {
        body->SetVisibility(0, 0, true);
        body->SetVisibility(1, 0);
    }
    body->MarkMeshes(visible && graphics.slot->shown, true);  // hidden vehicles cast no shadows
}

}  // namespace

void Render::UpdateVisibleVehicles() {
    std::array<Vehicle*, maxVehicles> vehicles;
    size_t count = 0;
    for (int i = 0; i < dynMan->GetActiveCount(); ++i) vehicles[count++] = dynMan->GetSlot(i)->vehicle.get();
    if (dynMan->IsSafetyCarInUse()) vehicles[count++] = dynMan->GetSafetyCar().vehicle.get();

    std::array<float, maxVehicles> scores{};
    float threshold = FLT_MAX;
    if (const size_t limit = GetVehicleLimit(); count > limit) {
        const VehicleSlot* viewed = dynMan->GetViewedSlot();
        if (!viewed) return;
        constexpr float bonusOfVisible = 5;  // m; keeps a drawn vehicle from flickering
        const Matrix33 axes = GetCameraAxes();
        const StepLock lock;
        for (size_t i = 0; i < count; ++i)
            scores[i] = ScoreVehicle(*vehicles[i], *viewed->vehicle->graphics, axes) -
                        (vehicleVisible[i] ? bonusOfVisible : 0);
        std::array<float, maxVehicles> ranking = scores;
        std::nth_element(ranking.data(), &ranking[limit], ranking.data() + count);
        threshold = ranking[limit];
    }

    const bool applyAll = int(count) != vehicleCountSeen;
    for (size_t i = 0; i < count; ++i) {
        const bool visible = scores[i] < threshold;
        if (std::exchange(vehicleVisible[i], visible) != visible || applyAll)
            ShowVehicle(*vehicles[i]->graphics, visible);
    }
    vehicleCountSeen = int(count);
}

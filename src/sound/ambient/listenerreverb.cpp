#include "sound/ambient/listenerreverb.h"

#include <numbers>
#include <optional>

#include "ai/path/waypoint.h"
#include "camera/cameramanager.h"
#include "camera/definitions/basecam.h"
#include "game/dynman.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "sound/soundman.h"
#include "sound/soundsystem.h"
#include "sound/vehiclesound.h"
#include "vehicle/vehicle.h"

namespace {

struct Walls {
    float left, right;  // m from the car
    Vec3 toTheRight;
};

// A side without a wall counts as `far`.
std::optional<Walls> MeasureWalls(const Vehicle& car, float far) {
    constexpr float widestPath = 25;  // m to a side
    // The place where the car is shown: in a replay the car itself is elsewhere.
    const Vec3& position = car.sound->source.position;
    const StepLock lock;
    const Waypoint* from = car.GetNearestWaypointAt(position);
    if (!from || !from->next || !from->prev) return std::nullopt;
    const Waypoint* to = from->next;
    if (Dot(position - from->position, to->position - from->position) < 0) to = from, from = from->prev;

    const Vec3 offset = position - from->position, segment = to->position - from->position;
    const float along = std::clamp(Dot(offset, segment) / std::max(segment.LengthSquared(), 1.f), 0.f, 1.f);
    const Vec3 toTheRight = Vec3Lerp(from->perpendicular, to->perpendicular, along).Normalized();
    const float lateral = Dot(toTheRight, offset);
    const auto distance = [&](float Waypoint::*side, float towards) {
        const float wall = std::lerp(from->*side, to->*side, along);
        return wall > 0 && wall < widestPath ? std::fabs(wall - towards) : far;
    };
    return Walls{distance(&Waypoint::wallLeft, -lateral), distance(&Waypoint::wallRight, lateral),
                 toTheRight};
}

Vec3 ToListenerAxes(const Vec3& direction, const Vec3& viewAngles) {
    Matrix33 axes;
    axes.SetEuler(viewAngles.x, std::numbers::pi_v<float> - viewAngles.y, viewAngles.z);
    return axes.TransposeTimes(direction);
}

}  // namespace

bool UpdateListenerReverb() {
    constexpr float touching = 0.5f;      // m: a nearer wall echoes no louder
    constexpr float crossing = 1.f / 16;  // share: each ear hears some of the other wall's echo
    const VehicleSlot* viewed = dynMan->GetViewedSlot();
    const oxaCam::oxaBaseCam* camera = cameraManager->GetActiveCamera();
    if (!soundSystem || !viewed || !camera || !cameraManager->IsAttachedCurrent()) return false;
    const float far = playerFile->reverbMaxDist;
    const std::optional<Walls> walls = MeasureWalls(*viewed->vehicle, far);
    if (!walls || !(std::min(walls->left, walls->right) < far)) return false;

    const auto echo = [far](float distance) { return std::clamp(1 - (distance - touching) / far, 0.f, 1.f); };
    const float mean = (echo(walls->left) + echo(walls->right)) / 2;
    const float left = std::lerp(echo(walls->left), mean, crossing);
    const float right = std::lerp(echo(walls->right), mean, crossing);
    const float delay = 2 * std::min(walls->left, walls->right) * soundMan->inverseSpeedOfSound;
    const Vec3 direction = ToListenerAxes(walls->toTheRight, camera->orientation);

    soundMan->reverbWetLevel = playerFile->reverbWetVolume;
    soundSystem->SetMasterReverb(std::max(left, right) * playerFile->reverbDecay + delay, delay, 1);
    soundSystem->SetSpeakerReverb(right, left, &direction);
    return true;
}

void ResetListenerReverb() {
    soundMan->reverbWetLevel = 0;
    if (!soundSystem) return;
    soundSystem->SetMasterReverb(0, 0, 0);
    soundSystem->SetSpeakerReverb(0, 0, nullptr);
}

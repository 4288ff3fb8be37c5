// What a trackside camera aims at: it follows a vehicle a little late, as its operator would.
#include "game/vehicleslot.h"
#include "world/vehiclegraphics/vehiclefittings.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

// A camera operator's aim: it follows the vehicle as a weight on a spring would, and lets small errors be.
class AimFilter {
  public:
    Vec3 Follow(int slot, const Vec3& target, const Vec3& velocity, const Vec3& sideAxis, float step) {
        constexpr float mostAcceleration = 60;  // m/s2
        float sideways = Dot(velocity - lastVelocity, sideAxis);
        if (step != 0) sideways /= std::fabs(step);
        const Vec3 acceleration = sideAxis * std::clamp(sideways, -mostAcceleration, mostAcceleration);

        const bool sameVehicle = std::exchange(trackedSlot, slot) == slot;
        if (!sameVehicle) expected = {};
        if (!sameVehicle || !Advance(target, velocity, acceleration, step))
            aim = target, aimVelocity = velocity, expected = expected.IsFinite() ? expected : Vec3();
        lastTarget = target, lastVelocity = velocity;
        return aim;
    }

  private:
    // False when the vehicle has got away.
    bool Advance(const Vec3& target, const Vec3& velocity, const Vec3& acceleration, float step) {
        constexpr float lostBeyond = 25, deadZone = 0.8f;  // m
        constexpr float stiffness = 10, damping = 2 * 3.1622777f, longestStep = 10;
        if (!(std::fabs(step) < longestStep)) return false;
        const int parts = RoundFloatToInt(std::fabs(step) * 100) + 1;
        const float part = step / float(parts), length = std::fabs(part);
        for (int i = 1; i <= parts; ++i) {
            const float share = float(i) / float(parts);
            Vec3 error = Vec3Lerp(lastTarget, target, share) - aim;
            const float distance = error.Length();
            if (!(distance <= lostBeyond)) return false;
            error *= distance > deadZone ? (distance - deadZone) / distance : 0;
            expected += (acceleration * 1.1f - expected) * (length * 10);
            const Vec3 lag = Vec3Lerp(lastVelocity, velocity, share) - aimVelocity;
            const Vec3 change = (expected + lag * damping) * length + error * (stiffness * part);
            aim += (change / 2 + aimVelocity) * part;
            aimVelocity += change;
        }
        return true;
    }

    int trackedSlot = -1;
    Vec3 aim, aimVelocity, expected;  // `expected` is an acceleration
    Vec3 lastTarget, lastVelocity;
};

AimFilter aimFilter;  // one is enough for all cameras, since only one shows at a time

}  // namespace

VehicleGraphics::EyePoint VehicleGraphics::GetTrackingTarget(const Vec3& cameraPosition, float step) const {
    // A fast vehicle close to the camera would spin it round. So the aim stays at least as far from the
    // camera as the vehicle goes in a tenth of a second.
    Vec3 target = referencePosition;
    const Vec3 away(cameraPosition.x + target.x, 0, cameraPosition.z + target.z);
    const float leastSquared = velocity.LengthSquared() * 0.01f;
    if (away.LengthSquared() < leastSquared)
        target += away * std::sqrt(leastSquared / (away.LengthSquared() + 0.001f));
    return {aimFilter.Follow(slot->index, target, velocity, body.orientation.Column(0), step), body.angles};
}

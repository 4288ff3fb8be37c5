// The points of a vehicle that cameras look from and at.

#include "camera/cameramanager.h"
#include "foundation/units.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/vehiclefittings.h"

namespace {

// The vector is the axis, in the matrix's own axes, times the angle.
void Turn(Matrix33& orientation, const Vec3& rotation) {
    if (const float angle = rotation.Length(); angle > 0)
        orientation.RotateAxisAngle(angle, rotation / angle);
}

struct Shake {
    Vec3 offset, rotation;
};

Shake GetShake(size_t firstPhase, float offsetSize, float rotationSize) {
    const auto swing = [](size_t first) {
        const auto& phases = specialFX->vibrationPhases;
        return Vec3(std::sin(phases[first]), std::sin(phases[first + 1]), std::sin(phases[first + 2]));
    };
    return {swing(firstPhase) * offsetSize, swing(firstPhase + 3) * rotationSize};
}

// The road's, and that of every knock.
Shake GetCockpitShake(const VehicleGraphics& graphics) {
    constexpr float hardest = 100;  // m/s2; a crash must not throw the eye out of the car
    const float acceleration = std::fmin(graphics.fittings->acceleration.Length(), hardest);
    const float size = acceleration * acceleration * graphics.fittings->info.vibrationMagnitude;
    return GetShake(0, size * playerFile->cockpitVibrationMult1, size * playerFile->cockpitVibrationMult2);
}

// The engine's, under load: a fifth of a millimetre at 7000 rpm.
Shake GetCarVibration(const VehicleGraphics& graphics) {
    constexpr float perRpm = 0.03e-6f;
    const float size = graphics.engineSpeed * rpmPerRadPerSecF * graphics.fittings->throttle * perRpm;
    return GetShake(6, size * playerFile->carVibrationMult1, size * playerFile->carVibrationMult2);
}

Vec3 GetSeatedEye(const VehicleGraphics& graphics) {
    return graphics.eyePoint + graphics.fittings->head.position +
           Vec3(0, playerFile->seatAdjustmentUp, playerFile->seatAdjustmentAft);
}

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
    Vec3 aim, aimVelocity, expected;  // the last an acceleration
    Vec3 lastTarget, lastVelocity;
};
AimFilter aimFilter;  // one camera shows at a time

}  // namespace

VehicleGraphics::EyePoint VehicleGraphics::GetDriverEyePoint() const {
    const PlayerFile& profile = *playerFile;
    Vec3 position = ToWorld(GetSeatedEye(*this));
    Matrix33 orientation = body.orientation;
    Turn(orientation, fittings->head.angles);
    Turn(orientation, Vec3(profile.seatPitch, profile.seatYaw, profile.seatRoll) * radiansPerDegreeF);
    for (const Shake& shake : {GetCockpitShake(*this), GetCarVibration(*this)}) {
        position += shake.offset;
        Turn(orientation, shake.rotation);
    }
    return {position, orientation.GetEuler()};
}

VehicleGraphics::EyePoint VehicleGraphics::GetCameraReference() const {
    const Shake shake = GetCarVibration(*this);
    Matrix33 orientation = body.orientation;
    Turn(orientation, shake.rotation);
    return {ToWorld(cameraTarget) + shake.offset, orientation.GetEuler()};
}

VehicleGraphics::EyePoint VehicleGraphics::GetTvCockpitPoint() const {
    return {ToWorld(tvCameraPosition), body.angles};
}

VehicleGraphics::EyePoint VehicleGraphics::GetTrackingTarget(const Vec3& cameraPosition, float step) const {
    // A fast vehicle close to the camera would spin it round: the aim keeps a tenth of a second away.
    Vec3 target = referencePosition;
    const Vec3 away(cameraPosition.x + target.x, 0, cameraPosition.z + target.z);
    const float leastSquared = velocity.LengthSquared() * 0.01f;
    if (away.LengthSquared() < leastSquared)
        target += away * std::sqrt(leastSquared / (away.LengthSquared() + 0.001f));
    return {aimFilter.Follow(slot->index, target, velocity, body.orientation.Column(0), step), body.angles};
}

// --- mirrors --------------------------------------------------------------------------------------

VehicleGraphics::RearviewEye VehicleGraphics::GetRearviewEye() const {
    enum MovingRearview { movesEye = 1, turnsAndZooms = 2, ignoresHeadTracking = 4 };
    const PlayerFile& profile = *playerFile;
    const MirrorPlane& plane = fittings->mirrorPlane;
    RearviewEye view{{ToWorld(fittings->info.mirrorPosition), body.angles},
                     profile.rearviewWidth * radiansPerDegreeF,
                     profile.rearviewHeight * radiansPerDegreeF};
    const int32_t moving = profile.movingRearview;
    if (viewMode != VehicleViewMode::cockpit || plane.normal == Vec3() || moving == 0) return view;

    Vec3 eye = GetSeatedEye(*this) + GetCockpitShake(*this).offset +
               Vec3(profile.mirrorAdjustmentHoriz, profile.mirrorAdjustmentVert, 0);
    if (!cameraManager->IsFreeLookOn() && !(moving & ignoresHeadTracking)) eye -= GetHeadTrackingOffset();
    const Vec3 image = plane.Reflect(eye);
    if (moving & movesEye) view.position = ToWorld(image);
    if (moving & turnsAndZooms) {
        const Vec3 direction = (plane.point - image).Normalized();
        const Vec3 side = Cross(Vec3(0, 1, 0), direction).Normalized();
        Matrix33 turn;
        turn.SetColumn(0, side), turn.SetColumn(1, Cross(direction, side)), turn.SetColumn(2, direction);
        view.angles = (body.orientation * turn).GetEuler();
        const auto zoom = [](const PFFloat& angle) {
            return angle.saved > 0 ? angle.current / angle.saved : 1;
        };
        const auto& [left, right, top, bottom] = plane.edges;
        view.horizontalFov = GetAngleBetween(image, left, right) * zoom(profile.rearviewWidth);
        view.verticalFov = GetAngleBetween(image, top, bottom) * zoom(profile.rearviewHeight);
    }
    return view;
}

void VehicleGraphics::SetupMirrorPlane(const Vec3& eyeOffset) {
    fittings->mirrorPlane.Setup(eyePoint + eyeOffset, fittings->info.mirrorPosition,
                                playerFile->rearviewWidth.saved * radiansPerDegreeF,
                                playerFile->rearviewHeight.saved * radiansPerDegreeF);
    mirrorEdges = fittings->mirrorPlane.edges;
}

void VehicleGraphics::UpdateCockpitMirrors() {
    const PlayerFile& p = *playerFile;
    auto& [left, centre, right] = fittings->mirrors;
    left.Apply({p.leftMirrorHoriz, p.leftMirrorVert, p.leftMirrorSize, {}});
    centre.Apply({p.centerMirrorHoriz,
                  p.centerMirrorVert,
                  p.centerMirrorSize,
                  {p.mirrorPhysicalX, p.mirrorPhysicalY, p.mirrorPhysicalZ}});
    right.Apply({p.rightMirrorHoriz, p.rightMirrorVert, p.rightMirrorSize, {}});
}

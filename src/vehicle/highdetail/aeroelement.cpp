/*
 * Holds the aerodynamic sums that the parts of the car share: how yaw changes lift, and what force
 * and torque a body gets from the air. `Set` and `Setup` load the coefficients, and `Compute` and
 * `Factor` then work from them with air in the chassis frame, where ahead is negative z.
 */
#include "vehicle/highdetail/aeroelement.h"
#include "foundation/units.h"

double AeroYawCurve::Factor(double x, double z) const {
    double factor = 1;
    const double angle = std::fabs(std::atan2(x, -z));
    if (yaw.factor != 1 && yaw.angle > 0 && angle < 2 * yaw.angle) {
        // The factor is 1 straight ahead, has its peak at the given angle and is 1 again at twice that angle.
        const double u = angle / yaw.angle;
        // Equals u²(2 - u)² times the gain. With a factor of 1.2, half the peak angle gives 1 +
        // 0.5625 * 0.2 = 1.1125.
        factor += ((1 - u) * 4 + u * u) * u * u * (yaw.factor - 1);
    }
    const double square = x * x + z * z;
    // Without air the share below would be 0 / 0.
    if (square <= 0) return factor;
    const double straight = z * z / square;  // share of the air that comes from ahead
    // At 45 degrees `straight` is 0.5 and its fourth power 0.0625, so a `sideways` of 0.4 leaves
    // 0.625.
    return (1 - (1 - std::pow(straight, 4)) * yaw.sideways) * factor;
}

double AeroBody::AngleTerm::At(double angle) const {
    // The limit has the sign of its side; beyond it the term stays constant.
    const double used = angle > 0 ? std::min(limit, angle) : std::max(limit, angle);
    return (quadratic * used + linear) * used;
}

void AeroBody::Set(const AeroSurface& definition) {
    surface = definition;
    angleTerms = definition.HasRakeCoefficients();
    // A nose that points up meets the air from below: a negative rake, and a positive angle here.
    const auto convert = [](const std::array<double, 3>& rake, double sign) {
        // Turns values per degree into values per radian. The sign flips the linear part and the
        // limit, but not the square, so either side works with the size of the rake.
        return AngleTerm{sign * degreesPerRadian * rake[0], degreesPerRadian * degreesPerRadian * rake[1],
                         sign * rake[2] / degreesPerRadian};
    };
    drag = {convert(definition.NegRakeDrag, 1), convert(definition.PosRakeDrag, -1)};
    lift = {convert(definition.NegRakeLift, 1), convert(definition.PosRakeLift, -1)};
}

AeroBody::Forces AeroBody::Compute(const Vec3d& spin, const Vec3d& air, double liftSpeed) const {
    const auto& directions = surface.directions;
    // The squares below lose the sign of the air, so it picks the coefficients here.
    const Vec3d& x = directions[air.x > 0 ? AeroSurface::Left : AeroSurface::Right];
    const Vec3d& y = directions[air.y > 0 ? AeroSurface::Up : AeroSurface::Down];
    const Vec3d& z = directions[air.z > 0 ? AeroSurface::Aft : AeroSurface::Fore];
    const Vec3d squares(air.x * air.x, air.y * air.y, air.z * air.z);
    const double liftSquare = liftSpeed * liftSpeed;
    Forces result;
    result.force = {x.x * squares.x + z.x * squares.z + y.x * squares.y,
                    z.y * liftSquare + y.y * squares.y + x.y * squares.x,
                    z.z * squares.z + y.z * squares.y + x.z * squares.x};
    if (angleTerms) {
        const double pitch = liftSpeed != 0 ? std::atan(air.y / liftSpeed) : 0;
        const double flow = air.z != 0 ? std::atan(air.y / air.z) : 0;
        result.force.z -= drag[pitch > 0 ? 0 : 1].At(pitch) * squares.z;
        result.force.y -= lift[flow > 0 ? 0 : 1].At(flow) * liftSquare;
    }
    // Keeps the sign of the spin: 2 gives -4 times `Rot`, and -2 gives 4 times.
    for (int i = 0; i < 3; ++i) result.torque[i] = -surface.Rot[i] * spin[i] * std::fabs(spin[i]);
    return result;
}

void AeroElement::Setup(const FenderDefinition& definition) {
    *this = {};
    present = definition.present;
    // An absent fender keeps the cleared values.
    if (!present) return;
    lift = definition.lift;
    drag = definition.drag;
    draftLiftMult = definition.FenderDraftLiftMult;
    yaw.Set(definition.yaw);
}

void AeroElement::ApplySetting(double value) {
    currentLift = Evaluate(lift, value);
    currentDrag = Evaluate(drag, value);
}

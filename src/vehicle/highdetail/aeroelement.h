// The blocks that a car's aerodynamics are made of. Everything is in the chassis frame: y up, forward along
// -z. Air speeds are those of the part through the air.
#pragma once

#include <array>

#include "foundation/vector.h"
#include "vehicledata/definition/aerodefinition.h"

// How much of its lift a part keeps when the air comes from the side.
class AeroYawCurve {
  public:
    void Set(const PeakYaw& definition) { yaw = definition; }
    double Factor(double x, double z) const;

  private:
    PeakYaw yaw;
};

// A part whose forces depend on the direction in which it moves, and on its angle to the air.
class AeroBody {
  public:
    void Set(const AeroSurface& definition);
    // Coefficients of a part that moves ahead.
    void SetLift(double coefficient) { ahead().y = coefficient; }  // negative: downforce
    void SetDrag(double coefficient) { ahead().z = coefficient; }

    struct Forces {
        Vec3d force, torque;
    };
    // `liftSpeed` is the speed ahead that counts for lift. The vehicle file says how much the wake of
    // other cars lowers it.
    Forces Compute(const Vec3d& spin, const Vec3d& air, double liftSpeed) const;

  private:
    Vec3d& ahead() { return surface.directions[AeroSurface::Fore]; }

    // How an angle changes a coefficient: linear and quadratic up to a limit, which has the sign of the
    // angle.
    struct AngleTerm {
        double linear = 0, quadratic = 0, limit = 0;
        double At(double angle) const;
    };
    AeroSurface surface;
    bool angleTerms = false;
    std::array<AngleTerm, 2> drag, lift;  // for positive and for other angles
};

// A part with an adjustable quadratic lift and drag: a fender with its flare.
struct AeroElement {
    bool present = false;
    Quadratic lift{}, drag{};
    double currentLift = 0, currentDrag = 0;
    double draftLiftMult = 0;  // how much a wake takes from the lift's speed
    AeroYawCurve yaw;
    Vec3d centre;

    void Setup(const FenderDefinition& definition);  // the caller sets the centre
    void ApplySetting(double value);
};

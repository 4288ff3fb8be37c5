#include "vehicledata/definition/aerodefinition.h"

#include <algorithm>
#include <cmath>

#include "foundation/keywordfile.h"

namespace {

constexpr const char* directionNames[] = {"Left", "Right", "Up", "Down", "Aft", "Fore"};
constexpr int directionAxes[] = {0, 0, 1, 1, 2, 2};

// Air resists: a force along the motion is a sign error in the file.
void CheckDirection(const KeywordFile& file, int direction, const Vec3d& force) {
    const int axis = directionAxes[direction];
    const bool positive = direction % 2 == 0;
    if (positive ? force[axis] <= 0 : force[axis] >= 0) return;
    const char sign = positive ? '+' : '-', letter = char('x' + axis);
    file.Report("%c%c force applied when moving in %c%c direction", sign, letter, sign, letter);
}

}  // namespace

bool AeroSurface::HasRakeCoefficients() const {
    const auto any = [](const std::array<double, 3>& c) { return c[0] != 0 || c[1] != 0 || c[2] != 0; };
    return any(NegRakeDrag) || any(PosRakeDrag) || any(NegRakeLift) || any(PosRakeLift);
}

void AeroSurface::Read(KeywordFile& file, const std::string& prefix) {
    file.Numbers(prefix + "NegRakeDrag", NegRakeDrag);
    file.Numbers(prefix + "PosRakeDrag", PosRakeDrag);
    file.Numbers(prefix + "NegRakeLift", NegRakeLift);
    file.Numbers(prefix + "PosRakeLift", PosRakeLift);
    for (int i = 0; i < directionCount; ++i)
        if (file.Numbers(prefix + directionNames[i], directions[size_t(i)]))
            CheckDirection(file, i, directions[size_t(i)]);
    if (file.Numbers(prefix + "Rot", Rot)) Rot = {std::abs(Rot.x), std::abs(Rot.y), std::abs(Rot.z)};
}

AeroForces WingDefinition::FrontWingForces(double heightOffset, double setting) const {
    if (!present) return {};
    const double height = std::max(centre.y + heightOffset, 0.0);
    AeroForces forces = RearWingForces(setting);
    forces.lift = float(Evaluate(lift, setting) + std::sqrt(height) * FWLiftHeight[0] +
                        height * FWLiftHeight[1] + height * height * FWLiftHeight[2]);
    return forces;
}

AeroForces WingDefinition::RearWingForces(double setting) const {
    if (!present) return {};
    return {float(Evaluate(lift, setting)), float(std::abs(surface.directions[AeroSurface::Right].x)),
            float(std::abs(surface.directions[AeroSurface::Down].y)), float(Evaluate(drag, setting))};
}

AeroForces FenderDefinition::Forces(double setting) const {
    if (!present) return {};
    AeroForces forces;
    forces.lift = float(Evaluate(lift, setting)), forces.drag = float(Evaluate(drag, setting));
    return forces;
}

AeroForces BodyAeroDefinition::BodyForces(double brakeDuct, double radiator, double rideHeight1,
                                          double rideHeight2) const {
    const double drag = std::abs(rideHeight1 - rideHeight2) * BodyDragHeightDiff +
                        (rideHeight1 + rideHeight2) * 0.5 * BodyDragHeightAvg + brakeDuct * BrakeDuctDrag +
                        radiator * RadiatorDrag + BodyDragBase;
    const double lift =
        brakeDuct * BrakeDuctLift + radiator * RadiatorLift + surface.directions[AeroSurface::Fore].y;
    return {float(lift), float(std::abs(surface.directions[AeroSurface::Right].x)),
            float(std::abs(surface.directions[AeroSurface::Down].y)), float(drag)};
}

double DiffuserDefinition::DiffuserDownforce(double front, double rear) const {
    if (!present) return 0;
    const double rake = std::clamp(rear - front - DiffuserRake[0], -rakeLimit, rakeLimit);
    const auto atHeight = [](const std::array<double, 4>& c, double height) {
        const double h = std::max(height, 0.0);
        return c[0] * std::sqrt(h) + c[1] * h + c[2] * h * h;
    };
    return base[0] + atHeight({base[1], base[2], base[3]}, rear) + atHeight(frontHeight, front) +
           DiffuserRake[1] * rake + DiffuserRake[2] * rake * rake;
}

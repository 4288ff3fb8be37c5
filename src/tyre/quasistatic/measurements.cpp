// What can be read off the mesh as it stands: masses, the cavity and its gas, turns, and the ground's forces.
#include "tyre/quasistatic/quasistatictiremodel.h"

using tyre_physics::gasConstant;

// --- mass -----------------------------------------------------------------------------------------

double QuasiStaticTireModel::SumMass(Share share) const {
    double mass = 0;
    for (const TireMeshPoint& point : points) mass += Weight(point, share);
    return mass;
}

Vec3d QuasiStaticTireModel::FindCentre(Share share) const {
    Vec3d moment;
    for (const TireMeshPoint& point : points) moment += point.position * Weight(point, share);
    const double mass = SumMass(share);
    return mass > 0 ? moment / mass : moment;
}

Vec3d QuasiStaticTireModel::SumInertia(Share share) const {
    const Vec3d centre = FindCentre(share);
    Vec3d inertia;
    for (const TireMeshPoint& point : points) {
        const auto [x, y, z] = point.position - centre;
        inertia += Vec3d(y * y + z * z, x * x + z * z, x * x + y * y) * Weight(point, share);
    }
    return inertia;
}

// The mean turn about each axis: that of every point from its place of rest, weighted by the point's moment
// of inertia.
Vec3d QuasiStaticTireModel::FindRotation(Share share) const {
    const Vec3d centre = FindCentre(share);
    Vec3d turns, weights;
    for (size_t i = 0; i < points.size(); ++i) {
        const TireMeshPoint& point = points[i];
        const size_t layer = i / nodes.size() % NumLayers, section = i / nodes.size() / NumLayers;
        const Vec3d rest = RestPosition(section, point.node->Through(LayerFraction(layer)));
        const Vec3d now = point.position - centre;
        for (int axis = 0; axis < 3; ++axis) {
            const int u = (axis + 1) % 3, v = (axis + 2) % 3;
            const double radius = (std::hypot(now[u], now[v]) + std::hypot(rest[u], rest[v])) / 2;
            const double weight = Weight(point, share) * radius * radius;
            turns[axis] += weight * WrapAngle(std::atan2(now[v], now[u]) - std::atan2(rest[v], rest[u]));
            weights[axis] += weight;
        }
    }
    return {turns.x / weights.x, turns.y / weights.y, turns.z / weights.z};
}

// --- cavity ---------------------------------------------------------------------------------------

// The volume inside the inner layer, closed at each bead by a cone to the axle.
double QuasiStaticTireModel::CavityVolume(bool oneSection) const {
    if (nodes.size() < 2 || points.empty()) return 0;
    const auto cone = [](const Vec3d& a, const Vec3d& b, const Vec3d& c) { return Dot(a, Cross(b, c)) / 6; };
    const size_t last = nodes.size() - 1;
    double volume = 0;
    for (size_t s = 0; s < (oneSection ? 1 : NumSections); ++s) {
        const auto here = [&](size_t n) { return Point(s, 0, n).position; };
        const auto next = [&](size_t n) { return Point((s + 1) % NumSections, 0, n).position; };
        for (size_t n = 0; n < last; ++n)
            volume += cone(here(n), next(n + 1), next(n)) + cone(here(n), here(n + 1), next(n + 1));
        volume += cone(here(0), next(0), {nodes[0].inner.x, 0, 0}) +
                  cone(next(last), here(last), {nodes[last].inner.x, 0, 0});
    }
    return volume * (oneSection ? NumSections : 1) - RimVolume;
}

double QuasiStaticTireModel::CavityPressure(bool oneSection) const {
    if (conditions.constantPressure) return conditions.gasPressure;
    return conditions.gasAmount * gasConstant * conditions.gasTemperature / CavityVolume(oneSection);
}

void QuasiStaticTireModel::FillCavity(double pressure, bool oneSection) {
    conditions.gasAmount = CavityVolume(oneSection) * pressure / (conditions.gasTemperature * gasConstant);
}

void QuasiStaticTireModel::SetConstantPressure(bool on) {
    conditions.constantPressure = on;
    SetGasPressure(conditions.gasPressure);
}

void QuasiStaticTireModel::SetGasPressure(double pressure) {
    conditions.gasPressure = pressure;
    if (!conditions.constantPressure) FillCavity(pressure, solver.oneSection);
}

void QuasiStaticTireModel::SetCarcassTemperature(double temperature) {
    conditions.carcassTemperature = temperature;
    BuildMesh();
}

// --- ground and lookup ----------------------------------------------------------------------------

double QuasiStaticTireModel::TotalGroundForce() const {
    double sum = 0;
    for (const TireMeshPoint& point : points) sum += point.groundForce;
    return sum;
}

Vec3d QuasiStaticTireModel::GroundForceMoment() const {
    Vec3d moment;
    for (const TireMeshPoint& point : points)
        moment += Cross(point.position, conditions.groundNormal * point.groundForce);
    return moment;
}

double QuasiStaticTireModel::LookupHeaderValue(size_t index) const {
    return results
        .InterpolateHeader({conditions.gasPressure - conditions.ambientPressure,
                            conditions.carcassTemperature, conditions.spin * conditions.spin})
        .at(index);
}

// The forces on the mesh: rotation, an outer load, rim and ground on single points; rubber, cords and
// pressure between them.
#include "tyre/quasistatic/quasistatictiremodel.h"

namespace {

// The force of a cord spring on the point; the neighbour gets the opposite.
Vec3d CordForce(const TireMeshPoint& point, size_t direction, bool damped) {
    const CordSpring& spring = point.node->cords[direction];
    const TireMeshPoint* const other = point.neighbours[direction];
    if (!other || spring.stiffness == 0) return {};
    const Vec3d along = other->position - point.position;
    const double length = along.Length();
    const Vec3d unit = along * (1 / length);
    double pull = spring.stiffness * (length - spring.restLength);
    if (damped) pull += spring.damping * Dot(other->velocity - point.velocity, unit);
    return unit * pull;
}

void AddCordForce(TireMeshPoint& point, size_t direction) {
    if (!point.neighbours[direction]) return;
    const Vec3d force = CordForce(point, direction, true);
    point.force += force;
    point.neighbours[direction]->force -= force;
}

// The surface from a point to the next section and the next node.
struct Quad {
    std::array<TireMeshPoint*, 4> corners;

    explicit Quad(TireMeshPoint& first)
        : corners{&first, first.neighbours[0], first.neighbours[1], first.neighbours[2]} {}

    // The forces of a pressure on the corners. The quad is cut into triangles in both ways, and each corner
    // bears a third of each triangle that it belongs to.
    std::array<Vec3d, 4> GetForces(double inwardPressure) const {
        const auto push = [&](size_t a, size_t b, size_t c) {
            const Vec3d& origin = corners[a]->position;
            return Cross(corners[b]->position - origin, corners[c]->position - origin) *
                   (inwardPressure / 12);
        };
        const Vec3d without3 = push(0, 1, 2), without1 = push(0, 2, 3), without2 = push(0, 1, 3),
                    without0 = push(1, 2, 3);
        const Vec3d all = without0 + without1 + without2 + without3;
        return {all - without0, all - without1, all - without2, all - without3};
    }
};

}  // namespace

Vec3d QuasiStaticTireModel::LeverArm(size_t section, const TireMeshPoint& point) const {
    return conditions.loadAtReferenceGeometry ? RestPosition(section, point.node->outer) : point.position;
}

QuasiStaticTireModel::TreadLoad QuasiStaticTireModel::ShareTreadLoad(bool oneSection) const {
    constexpr double treadRadius = 0.95;  // of the largest radius
    TreadLoad load;
    if (conditions.externalForce == Vec3d() && conditions.externalTorque == Vec3d()) return load;
    load.below = treadRadius * LowestNode();
    double mass = 0;
    Vec3d inertia;
    for (size_t s = 0; s < (oneSection ? 1 : NumSections); ++s)
        for (size_t n = 0; n < nodes.size(); ++n) {
            if (!(nodes[n].outer.y < load.below)) continue;
            const TireMeshPoint& point = Point(s, NumLayers - 1, n);
            const auto [x, y, z] = LeverArm(s, point);
            mass += point.mass;
            inertia += Vec3d(y * y + z * z, x * x + z * z, x * x + y * y) * point.mass;
        }
    const double share = oneSection ? 1.0 / NumSections : 1;
    if (mass > 0) load.acceleration = conditions.externalForce * (share / mass);
    for (int axis = 0; axis < 3; ++axis)
        if (inertia[axis] > 0)
            load.angularAcceleration[axis] = conditions.externalTorque[axis] * share / inertia[axis];
    return load;
}

// The force that acts on a point whatever its neighbours do. The ground's part of it is also kept in the
// point.
Vec3d QuasiStaticTireModel::OwnForce(size_t section, size_t layer, TireMeshPoint& point,
                                     const TreadLoad& load) const {
    const TireNode& node = *point.node;
    const Vec3d& at = point.position;
    Vec3d force = Vec3d(0, at.y, at.z) * (point.mass * conditions.spin * conditions.spin);
    if (node.rimStiffness != 0)
        force += (RestPosition(section, node.Through(LayerFraction(layer))) - at) * node.rimStiffness;
    if (point.layerKind != TireMeshPoint::outerLayer) return force;

    if (node.outer.y < load.below)
        force += (load.acceleration + Cross(load.angularAcceleration, LeverArm(section, point))) * point.mass;
    const double depth = conditions.groundOffset - Dot(conditions.groundNormal, at);
    point.groundForce = depth > 0 ? depth * node.contactStiffness : 0;
    return force + conditions.groundNormal * point.groundForce;
}

void QuasiStaticTireModel::SetOwnForces(bool oneSection) {
    const TreadLoad load = ShareTreadLoad(oneSection);
    for (size_t s = 0; s < (oneSection ? 1 : NumSections); ++s)
        for (size_t l = 0; l < NumLayers; ++l)
            for (size_t n = 0; n < nodes.size(); ++n)
                Point(s, l, n).force = OwnForce(s, l, Point(s, l, n), load);
}

void QuasiStaticTireModel::AddPressure(size_t section, double cavityPressure) {
    for (const size_t layer : {0u, NumLayers - 1})
        for (size_t n = 0; n + 1 < nodes.size(); ++n) {
            const Quad quad(Point(section, layer, n));
            const auto forces = quad.GetForces(layer == 0 ? -cavityPressure : conditions.ambientPressure);
            for (size_t k = 0; k < forces.size(); ++k) quad.corners[k]->force += forces[k];
        }
}

void QuasiStaticTireModel::ComputeForces(double cavityPressure) {
    if (!HasBody()) return;
    SetOwnForces(false);
    for (const auto& group : cellGroups)
        for (const TireMeshCell* const cell : group) cell->AddForces();
    for (size_t s = 0; s < NumSections; ++s) {
        for (size_t n = 0; n < nodes.size(); ++n)
            for (const size_t direction : {0, 1, 2, 3}) AddCordForce(Point(s, 0, n), direction);
        AddPressure(s, cavityPressure);
    }
}

void QuasiStaticTireModel::ComputeForcesOneSection(double cavityPressure) {
    if (!HasBody()) return;
    for (const size_t beside : {1 % NumSections, NumSections - 1})
        for (TireMeshPoint& point : SectionPoints(beside)) point.force = {};
    SetOwnForces(true);
    for (const size_t section : {NumSections - 1, 0u}) {
        for (const TireMeshCell& cell : SectionCells(section)) cell.AddForces();
        AddPressure(section, cavityPressure);
    }
    for (size_t n = 0; n < nodes.size(); ++n)  // no direction 6: that is the previous node's direction 2
        for (const size_t direction : {7, 0, 1, 2, 3, 4, 5}) AddCordForce(Point(0, 0, n), direction);
}

// The whole force on a single point, without damping as the point stands still.
Vec3d QuasiStaticTireModel::PointForce(size_t section, size_t layer, TireMeshPoint& point,
                                       double cavityPressure, const TreadLoad& load) const {
    Vec3d force = OwnForce(section, layer, point, load);
    for (const TireTetrahedron* const tetrahedron : point.tetrahedra) force += tetrahedron->GetForceOn(point);
    if (point.layerKind == TireMeshPoint::between) return force;

    const bool inside = point.layerKind == TireMeshPoint::innerLayer;
    if (inside)
        for (size_t d = 0; d < CordSpring::directions; ++d) force += CordForce(point, d, false);
    // The point belongs to four quads, as their corner 0, 1, 2 and 3. These are the first corners of those
    // quads.
    TireMeshPoint* const firsts[] = {&point, point.neighbours[4], point.neighbours[5], point.neighbours[6]};
    for (size_t k = 0; k < 4; ++k)
        if (firsts[k] && firsts[k]->neighbours[2])
            force += Quad(*firsts[k]).GetForces(inside ? -cavityPressure : conditions.ambientPressure)[k];
    return force;
}

QuasiStaticTireModel::Residual QuasiStaticTireModel::ForceResidual(bool oneSection, bool recompute) {
    if (recompute && oneSection) ComputeForcesOneSection(CavityPressure(true));
    if (recompute && !oneSection) ComputeForces(CavityPressure(false));
    Residual residual;
    for (const TireMeshPoint& point : SolvedPoints(oneSection)) {
        const double force = point.force.Length();
        residual.sum += force;
        residual.largest = std::max(residual.largest, force);
    }
    if (oneSection) residual.sum *= NumSections;
    return residual;
}

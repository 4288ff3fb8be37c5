// Plies become springs: each is shared between the two of a node's eight directions that its cords run
// between.
#include "foundation/units.h"
#include "tyre/quasistatic/quasistatictiremodel.h"

namespace {

using Fan =
    std::array<Vec3d, CordSpring::directions>;  // from a point to its neighbours; 0 where there is none

// How wide a band of ply the spring of a direction stands for.
double StripWidth(const Fan& fan, size_t direction) {
    const Vec3d& along = fan[direction];
    if (along == Vec3d()) return 0;
    const auto beside = [&](int steps) { return fan[(direction + size_t(8 + steps)) % fan.size()]; };
    const int reach = direction % 2 ? 1 : 2;  // steps to the nearest directions that are no diagonals
    const Vec3d unit = along.Normalized();
    double sum = 0;
    for (const Vec3d& w : {beside(-reach), beside(reach), along - beside(-1), along - beside(1)})
        sum += (w - unit * Dot(w, unit)).Length();
    return sum / 4;
}

// The angles of the five directions that span the half plane from direction `first` on.
std::array<double, 5> HalfFanAngles(const TireNode& node, size_t first) {
    const double start = node.cords[first].restLength, end = node.cords[(first + 4) % 8].restLength;
    double across = node.cords[first + 2].restLength;
    if (across == 0) across = node.cords[0].restLength;
    return {0, std::atan2(across, start), pi / 2, std::atan2(across, -end), pi};
}

}  // namespace

void QuasiStaticTireModel::BuildCords() {
    for (TireNode& node : nodes) node.plyMass = 0, node.cords = {};
    for (size_t n = 0; n < nodes.size(); ++n) {
        TireNode& node = nodes[n];
        Fan fan;
        for (size_t d = 0; d < fan.size(); ++d) {
            const size_t other = n + size_t(CordSpring::nodeStep[d]);
            const size_t section = (NumSections + size_t(CordSpring::sectionStep[d])) % NumSections;
            if (other < nodes.size())
                fan[d] = RestPosition(section, nodes[other].inner) - RestPosition(0, node.inner);
            node.cords[d].restLength = fan[d].Length();
        }
        for (const TirePly& ply : node.plies) {
            // Cords run both ways: an angle below 0 or above 180 degrees means the same as one between them.
            const bool isUsual = ply.angle >= 0 && ply.angle <= pi;
            const double angle = isUsual ? ply.angle : ply.angle - pi * std::floor(ply.angle / pi);
            for (const size_t first : {0, 4}) {
                if (!(ply.flags & (first == 0 ? TirePly::towardsNext : TirePly::towardsPrevious))) continue;
                const std::array<double, 5> angles = HalfFanAngles(node, first);
                size_t i = 0;
                while (i < 3 && angle >= angles[i + 1]) ++i;
                const double t = (angle - angles[i]) / (angles[i + 1] - angles[i]);
                const size_t before = first + i, after = (before + 1) % fan.size();
                AddPlyToSpring(n, ply, before, (1 - t) * StripWidth(fan, before));
                AddPlyToSpring(n, ply, after, t * StripWidth(fan, after));
            }
        }
    }
}

// Adds half of a ply's stiffness and mass to a spring: the node at the spring's other end adds the other
// half.
void QuasiStaticTireModel::AddPlyToSpring(size_t node, const TirePly& ply, size_t direction, double width) {
    const size_t other = node + size_t(CordSpring::nodeStep[direction]);
    CordSpring& spring = nodes[node].cords[direction];
    if (other >= nodes.size() || spring.restLength == 0) return;
    const double density = ply.material.Evaluate(tyre_physics::airTemperature).density;
    const TireMaterial warm = ply.material.Evaluate(conditions.carcassTemperature);
    const double volume = spring.restLength * ply.thickness * width / 2;
    spring.volume += volume;
    spring.warmVolume += warm.density != 0 ? density * volume / warm.density : volume;
    spring.stiffness += warm.youngsModulus * ply.thickness * width / (2 * spring.restLength);
    nodes[node].plyMass += density * volume / 2;
    nodes[other].plyMass += density * volume / 2;
}

// Gives the nodes at both ends of a spring its full values: the stiffness of both halves, critical damping,
// and the length to which warmth has stretched it.
void QuasiStaticTireModel::PairCords() {
    for (size_t n = 0; n < nodes.size(); ++n)
        for (size_t d = 0; d < CordSpring::directions / 2; ++d) {
            const size_t other = n + size_t(CordSpring::nodeStep[d]);
            if (other >= nodes.size()) continue;
            CordSpring &a = nodes[n].cords[d], &b = nodes[other].cords[d + CordSpring::directions / 2];
            const double mass = 1 / (Point(0, 0, n).inverseMass + Point(0, 0, other).inverseMass);
            a.stiffness = b.stiffness = a.stiffness + b.stiffness;
            a.damping = b.damping = 2 * std::sqrt(a.stiffness * mass);
            if (a.volume + b.volume == 0) continue;
            const double growth = std::cbrt((a.warmVolume + b.warmVolume) / (a.volume + b.volume));
            a.restLength *= growth;
            b.restLength *= growth;
        }
}

// A tyre's cross-section: its materials, its inner surface, and the mirror image of half of it.
#include "tyre/quasistatic/construction.h"

#include <cmath>

#include "foundation/units.h"
#include "tyre/quasistatic/quasistatictiremodel.h"

void MaterialTable::Append(double temperature, const TireMaterial& row) {
    temperatures.Append(temperature);
    rows.push_back(row);
}

TireMaterial MaterialTable::Evaluate(double temperature) const {
    if (rows.empty()) return {};
    const BreakpointTable::Place place = temperatures.Find(temperature);
    const TireMaterial &a = rows[place.Lower()], &b = rows[place.Upper()];
    const auto blend = [&](double TireMaterial::*v) { return a.*v + (b.*v - a.*v) * place.fraction; };
    return {blend(&TireMaterial::density), blend(&TireMaterial::youngsModulus),
            blend(&TireMaterial::poissonsRatio), blend(&TireMaterial::specificHeat),
            blend(&TireMaterial::conductivity)};
}

double WrapAngle(double angle) { return angle - 2 * pi * std::floor((angle + pi) / (2 * pi)); }

double AngleCrossingFraction(double angle, double start, double reference) {
    const double from = WrapAngle(start - reference), to = WrapAngle(angle - reference);
    if (from * to > 0) return -1;
    return from == 0 && to == 0 ? 0.5 : from / (from - to);
}

void TirePly::TurnRound() {
    if (angle != 0) angle = pi - angle;
    flags = uint8_t((flags & ~3) | (flags & 1) << 1 | (flags & 2) >> 1);
}

QuasiStaticTireModel::Angles QuasiStaticTireModel::NodeAngles(size_t node) const {
    const auto from = [&](size_t other) {
        return std::atan2(nodes[node].outer.y - nodes[other].outer.y,
                          nodes[node].outer.x - nodes[other].outer.x);
    };
    const bool hasPrevious = node > 0, hasNext = node + 1 < nodes.size();
    Angles angles{hasPrevious ? from(node - 1) : 0, hasNext ? from(node + 1) : 0, 0};
    if (hasNext && !hasPrevious) angles.incoming = angles.outgoing - pi;
    if (hasPrevious && !hasNext) angles.outgoing = angles.incoming + pi;
    angles.half = (angles.outgoing - angles.incoming) / 2;
    if (angles.half <= 0) angles.half += pi;
    return angles;
}

QuasiStaticTireModel::Bisector QuasiStaticTireModel::NodeBisector(size_t node) const {
    const Angles angles = NodeAngles(node);
    return {std::cos(angles.incoming + angles.half), std::sin(angles.incoming + angles.half), angles.half};
}

// A node's thickness is measured at right angles to the segments that meet in it. So its inner point lies a
// little deeper along their bisector.
void QuasiStaticTireModel::ComputeInnerPoints() {
    for (size_t i = 0; i < nodes.size(); ++i) {
        TireNode& node = nodes[i];
        const Bisector bisector = NodeBisector(i);
        const double depth = node.thickness / std::sin(bisector.half);
        node.inner = {node.outer.x - depth * bisector.cosine, node.outer.y - depth * bisector.sine};
    }
}

void QuasiStaticTireModel::MirrorNodes(bool complementPlyAngles) {
    constexpr double onCentrePlane = 1e-5;  // m
    for (size_t i = nodes.size(); i-- > 0;) {
        if (std::abs(nodes[i].outer.x) <= onCentrePlane) continue;
        TireNode image = nodes[i];
        image.outer.x = -image.outer.x;
        if (complementPlyAngles)
            for (TirePly& ply : image.plies) ply.TurnRound();
        nodes.push_back(std::move(image));
    }
}

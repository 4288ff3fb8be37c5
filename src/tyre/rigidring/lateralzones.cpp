// Cuts a construction into the realtime tyre's zones, and finds how heat is held and passed on in each.
#include "tyre/rigidring/lateralzones.h"

#include "foundation/units.h"
#include "tyre/quasistatic/quasistatictiremodel.h"
#include "tyre/quasistatic/realtimeparameters.h"

using tyre_physics::tiny;

namespace {

// --- along the profile: a place is a node's number and the fraction of the way to the next ---------

class ProfileLengths {
  public:
    ProfileLengths(const std::vector<TireNode>& nodes, ProfilePosition TireNode::*surface) : upTo{0} {
        for (size_t i = 0; i + 1 < nodes.size(); ++i) {
            const ProfilePosition &a = nodes[i].*surface, &b = nodes[i + 1].*surface;
            upTo.push_back(upTo.back() + std::hypot(b.x - a.x, b.y - a.y));
        }
    }
    size_t SegmentOf(double place) const {
        return place > 0 ? size_t(std::min(place, double(upTo.size() - 2))) : 0;
    }
    double At(double place) const {
        const size_t i = SegmentOf(place);
        return upTo[i] + (upTo[i + 1] - upTo[i]) * (place - double(i));
    }
    double PlaceOf(double length) const {
        const size_t i =
            size_t(std::upper_bound(upTo.begin() + 1, upTo.end() - 1, length) - upTo.begin()) - 1;
        return double(i) + (length - upTo[i]) / (upTo[i + 1] - upTo[i] + tiny);
    }

  private:
    std::vector<double> upTo;
};

// The place where the surface has this slope; of several, the one nearest to the expected place.
double FindTreadEdge(const QuasiStaticTireModel& construction, double slope, double expected) {
    const auto slopeAt = [&](size_t node) {
        const QuasiStaticTireModel::Angles angles = construction.NodeAngles(node);
        return angles.incoming + angles.half + pi / 2;
    };
    double edge = -1e9;
    for (size_t i = 0; i + 1 < construction.nodes.size(); ++i) {
        const double t = AngleCrossingFraction(slopeAt(i + 1), slopeAt(i), slope);
        if (t >= 0 && std::abs(double(i) + t - expected) < std::abs(edge - expected)) edge = double(i) + t;
    }
    return std::clamp(edge, 1e-9, double(construction.nodes.size() - 1) - 1e-9);
}

void AddMaterial(TireMaterial& sum, const TireMaterial& material, double weight) {
    for (const auto value :
         {&TireMaterial::density, &TireMaterial::youngsModulus, &TireMaterial::poissonsRatio,
          &TireMaterial::specificHeat, &TireMaterial::conductivity})
        sum.*value += material.*value * weight;
}

void AddNode(ZoneSource& zone, const TireNode& node, double weight) {
    constexpr double roomTemperature = 293.15;  // K
    const TireMaterial carcass = node.bulkMaterial.Evaluate(roomTemperature);
    zone.carcassThickness += (node.thickness - node.treadDepth) * weight;
    zone.treadDepth += node.treadDepth * weight;
    AddMaterial(zone.carcass, carcass, weight);
    AddMaterial(zone.tread, node.treadMaterial.Evaluate(roomTemperature), weight);
    for (size_t i = 0; i < 3; ++i)
        zone.carcassConductivity[i] += carcass.conductivity * node.conductivityFactors[i] * weight;
}

ZoneSource AverageZone(const std::vector<TireNode>& nodes, const ProfileLengths& outer, double from,
                       double to) {
    ZoneSource zone;
    zone.outerWidth = outer.At(to) - outer.At(from);
    for (size_t i = outer.SegmentOf(from); i <= outer.SegmentOf(to); ++i) {
        const double start = std::max(from, double(i)), end = std::min(to, double(i + 1));
        const double share = (outer.At(end) - outer.At(start)) / (zone.outerWidth + tiny);
        const double middle = (start + end) / 2 - double(i);
        AddNode(zone, nodes[i], share * (1 - middle));
        AddNode(zone, nodes[i + 1], share * middle);
    }
    const double centre = outer.PlaceOf(outer.At(from) + zone.outerWidth / 2);
    zone.node = outer.SegmentOf(centre);
    zone.fraction = centre - double(zone.node);
    zone.inner = nodes[zone.node].inner.Towards(nodes[zone.node + 1].inner, zone.fraction);
    zone.outer = nodes[zone.node].outer.Towards(nodes[zone.node + 1].outer, zone.fraction);
    return zone;
}

// --- through the thickness ------------------------------------------------------------------------

struct Slab {
    double width, length, thickness;  // m: across, around, through

    double Area() const { return width * length; }
};

// The block of one column, and the five layers of it whose temperatures are kept.
struct ColumnShape {
    const ZoneSource* source = nullptr;
    double innerLength = 0, outerLength = 0, thickness = 0;  // m
    double carcass = 0, wearable = 0;
    std::array<Slab, 5> layers{};
    std::array<double, 5> capacities{};  // J/K

    ColumnShape() = default;
    ColumnShape(const ZoneSource& zone, const RigidRingRealtimeParameters& p) : source(&zone) {
        const double arc = p.sizeMultiplier[1] * 2 * pi / ringAngles;
        innerLength = std::abs(zone.inner.y * arc), outerLength = std::abs(zone.outer.y * arc);
        constexpr double thinnest = 1e-5;  // m: a layer of nothing would get infinitely hot
        const double warmed = p.thermalDepthAtSurface + p.thermalDepthBelowSurface;
        carcass = std::max(zone.carcassThickness, thinnest);
        wearable = std::max(zone.treadDepth - warmed, thinnest);
        thickness = carcass + wearable + warmed;
        double height = 0;
        const double depths[] = {carcass, wearable / 2, wearable / 2, p.thermalDepthBelowSurface,
                                 p.thermalDepthAtSurface};
        for (size_t i = 0; i < layers.size(); height += depths[i++]) {
            const TireMaterial& material = i == 0 ? zone.carcass : zone.tread;
            layers[i] = SlabAt(height + depths[i] / 2, depths[i]);
            capacities[i] = tiny + layers[i].Area() * depths[i] * material.density * material.specificHeat;
        }
    }
    Slab SlabAt(double height, double depth = 0) const {  // m above the inner surface
        const double t = height / thickness;
        return {source->innerWidth + t * (source->outerWidth - source->innerWidth),
                innerLength + t * (outerLength - innerLength), depth};
    }
};

double LimitRate(double rate) { return std::min(rate, LateralZone::fastestRate); }

// How fast heat flows to a column beside this one. All layers conduct, though only the carcass temperatures
// are exchanged. `direction`: across (0) or around (2).
double SidewaysRate(const ColumnShape& own, const ColumnShape& other, size_t direction) {
    double rate = 0;
    for (size_t i = 0; i < own.layers.size(); ++i) {
        const Slab &a = own.layers[i], &b = other.layers[i];
        const double conductivity =
            i == 0 ? own.source->carcassConductivity[direction] : own.source->tread.conductivity;
        rate += conductivity * (a.width + b.width) * (a.thickness + b.thickness) / 2 /
                ((a.length + b.length) * own.capacities[i]);
    }
    return rate;
}

LateralZone DeriveZone(const ColumnShape& shape) {
    const ZoneSource& source = *shape.source;
    const auto conductance = [](const Slab& slab, double conductivity) {
        return conductivity * slab.Area() / (tiny + slab.thickness);
    };
    const double rubber = source.tread.conductivity, depth = shape.wearable;
    const double g01 = conductance(shape.layers[0], source.carcassConductivity[1]);
    const double g12 = conductance(shape.SlabAt(shape.carcass + depth / 2, depth), rubber);
    const double g23 = conductance(shape.layers[3], rubber), g34 = conductance(shape.layers[4], rubber);
    const auto [c0, c1, c2, c3, c4] = shape.capacities;
    return {.innerArea = shape.SlabAt(0).Area(),
            .area = shape.SlabAt(shape.thickness).Area(),
            .wearableDepth = depth,
            .carcassMass = source.carcass.density * shape.layers[0].Area() * shape.carcass,
            .carcassWarming = 1 / c0,
            .underWarming = 1 / c3,
            .surfaceWarming = 1 / c4,
            .r10 = LimitRate(g01 / c0),
            .q01 = g01 * depth / c1,
            .q12 = g12 * depth * depth / c1,
            .q21 = g12 * depth * depth / c2,
            .q23 = g23 * depth / c2,
            .r32 = LimitRate(g23 / c3),
            .r34 = LimitRate(g34 / c3),
            .r43 = LimitRate(g34 / c4),
            .rateAround = LimitRate(SidewaysRate(shape, shape, 2))};
}

}  // namespace

ZoneSources BuildLateralZones(const QuasiStaticTireModel& construction) {
    const std::vector<TireNode>& nodes = construction.nodes;
    const ProfileLengths inner(nodes, &TireNode::inner), outer(nodes, &TireNode::outer);
    const double count = double(nodes.size()), limit = construction.RealtimeCamberLimit;
    const double first = FindTreadEdge(construction, limit, count / 3);
    const double second = FindTreadEdge(construction, -limit, 2 * count / 3);

    ZoneSources zones;
    zones.front() = AverageZone(nodes, outer, 0, first);
    zones.front().innerWidth = inner.At(first);
    const double strip = (outer.At(second) - outer.At(first)) / treadStrips;
    for (size_t k = 0; k < treadStrips; ++k) {
        const double start = outer.At(first) + strip * double(k);
        zones[k + 1] = AverageZone(nodes, outer, outer.PlaceOf(start), outer.PlaceOf(start + strip));
        zones[k + 1].innerWidth = (inner.At(second) - inner.At(first)) / treadStrips;
    }
    zones.back() = AverageZone(nodes, outer, second, count - 1);
    zones.back().innerWidth = inner.At(count - 1) - inner.At(second);
    return zones;
}

LateralZones DeriveLateralZones(const ZoneSources& sources, const RigidRingRealtimeParameters& parameters) {
    std::array<ColumnShape, lateralZones> shapes;
    for (size_t k = 0; k < lateralZones; ++k) shapes[k] = ColumnShape(sources[k], parameters);
    LateralZones zones;
    for (size_t k = 0; k < lateralZones; ++k) {
        const auto rateTo = [&](size_t other) {
            return LimitRate(other < lateralZones ? SidewaysRate(shapes[k], shapes[other], 0)
                                                  : SidewaysRate(shapes[k], shapes[k], 0) / 2);
        };
        zones[k] = DeriveZone(shapes[k]);
        zones[k].rateToPrevious = rateTo(k - 1);
        zones[k].rateToNext = rateTo(k + 1);
    }
    return zones;
}

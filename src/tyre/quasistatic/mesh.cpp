// From the cross-section to the mesh: points in layers and sections, and cells of rubber between them.
#include "tyre/quasistatic/quasistatictiremodel.h"

using namespace tyre_physics;

// Turns the tyre's cross-section about the axle into a mesh and hands out views of its sections.
// Setup makes only the inner points when no analysis is wanted; otherwise BuildMesh lays down the
// points, then the cells that refer to them, and shifts the whole to the ring's centre. Only then
// are masses and inertias taken, the lookup blocks seeded with the recentred outer shape, and the
// time step searched. Points, cells and groups are linked by raw pointers, so their vectors must
// not be resized once linked.
void QuasiStaticTireModel::Setup(bool allocateLookup) {
    if (!analyse) return ComputeInnerPoints();
    BuildMesh();
    if (allocateLookup && results.AllocateData() && !points.empty())
        for (size_t block = 0; block < results.GridPointCount(); ++block)
            for (size_t n = 0; n < nodes.size(); ++n) {
                const std::span<double> values = results.Block(block).subspan(RigidRingLookup::NodeStart(n));
                values[RigidRingLookup::surfaceX] = Point(0, NumLayers - 1, n).position.x;
                values[RigidRingLookup::surfaceY] = Point(0, NumLayers - 1, n).position.y;
            }
    SearchTimeStep();
}

void QuasiStaticTireModel::BuildMesh() {
    ComputeInnerPoints();
    // The groups hold pointers into `cells` and are filled by appending, so both are emptied
    // together.
    cellGroups = {};
    cells.clear();
    points.clear();
    sectionTurns.clear();
    for (size_t s = 0; s < NumSections; ++s) {
        const double angle = 2 * std::numbers::pi * double(s) / NumSections;
        // RestPosition reads these turns, so they must exist before BuildPoints. With 100
        // sections, section 25 is a quarter turn: a node at y = -0.3 lands at y = 0, z = -0.3.
        sectionTurns.push_back({std::cos(angle), std::sin(angle)});
    }
    if (!nodes.empty() && NumLayers > 0 && NumSections > 0) {
        BuildCords();
        BuildPoints();
        FindContactStiffness();
        BuildCells();
        PairCords();
        Recentre();
    }
    FillCavity(conditions.ambientPressure, false);
    results.NumNodes = uint32_t(nodes.size());
    results.TotalMass = ComputeTotalMass();
    results.TotalInertiaStandard = ComputeTotalInertia();
    results.RingMass = ComputeRingMass();
    results.RingInertiaStandard = ComputeRingInertia();
    solver.stepCounter = -1;
}

void QuasiStaticTireModel::BuildPoints() {
    points.resize(nodes.size() * NumLayers * NumSections);
    for (size_t s = 0; s < NumSections; ++s)
        for (size_t l = 0; l < NumLayers; ++l)
            for (size_t n = 0; n < nodes.size(); ++n) {
                TireMeshPoint& point = Point(s, l, n);
                point.node = &nodes[n];
                if (l + 1 == NumLayers) point.layerKind = TireMeshPoint::outerLayer;
                // Tested last, so that a single layer counts as the inner one.
                if (l == 0) point.layerKind = TireMeshPoint::innerLayer;
                point.position = RestPosition(s, nodes[n].Through(LayerFraction(l)));
                // The plies weigh on the inner layer alone. `tiny` keeps a mass above zero where
                // there is no ply; the rubber's share follows in BuildCells.
                point.SetMass(l == 0 ? nodes[n].plyMass + tiny : tiny);
                // A step of -1 from node 0 wraps to a huge index and fails the bound, so the
                // profile's ends have no neighbour there. Sections close into a ring instead: with
                // 100 of them, -1 from section 0 gives 99.
                for (size_t d = 0; d < CordSpring::directions; ++d)
                    if (const size_t other = n + size_t(CordSpring::nodeStep[d]); other < nodes.size())
                        point.neighbours[d] = &Point(
                            (s + NumSections + size_t(CordSpring::sectionStep[d])) % NumSections, l, other);
            }
}

// A node's contact stiffness is that of a column of tread rubber over its share of the surface.
void QuasiStaticTireModel::FindContactStiffness() {
    for (size_t n = 0; n < nodes.size(); ++n) {
        TireNode& node = nodes[n];
        if (!(node.treadDepth > 0)) continue;
        double area = 0;
        // The first section is enough, as all sections are still alike. The divisor is that of
        // Quad::GetForces: half a cross product is a triangle's area, a corner bears a third, and
        // the two ways of cutting count half each.
        Point(0, NumLayers - 1, n).VisitFans([&](const Vec3d& a, const Vec3d& b) {
            area += Cross(a, b).Length() / 12;
        });
        node.contactStiffness =
            area / node.treadDepth * node.treadMaterial.Evaluate(conditions.carcassTemperature).youngsModulus;
    }
}

void QuasiStaticTireModel::BuildCells() {
    // One layer or one node gives no cells, and HasBody is then false.
    cells.resize(size_t(NumSections) * (NumLayers - 1) * (nodes.size() - 1));
    auto cell = cells.begin();
    for (size_t s = 0; s < NumSections; ++s)
        for (size_t l = 0; l + 1 < NumLayers; ++l)
            for (size_t n = 0; n + 1 < nodes.size(); ++n, ++cell) {
                const auto mean = [&](double TireMaterial::*value, double temperature) {
                    return (nodes[n].bulkMaterial.Evaluate(temperature).*value +
                            nodes[n + 1].bulkMaterial.Evaluate(temperature).*value) /
                           2;
                };
                const double warm = conditions.carcassTemperature;
                const double density = mean(&TireMaterial::density, airTemperature);
                const double warmDensity = mean(&TireMaterial::density, warm);
                std::array<TireMeshPoint*, 8> corners;
                // The bits of c choose node, layer and section: corner 5 is node n + 1, layer l,
                // section s + 1. The last section joins up with section 0.
                for (size_t c = 0; c < corners.size(); ++c)
                    corners[c] = &Point((s + c / 4) % NumSections, l + c / 2 % 2, n + c % 2);
                // The cube root turns the change in density into a stretch in length: 1100 cold
                // and 1067 warm give about 1.01. Mass uses the cold density, so warming does not
                // alter it.
                cell->Init(corners, {mean(&TireMaterial::youngsModulus, warm),
                                     mean(&TireMaterial::poissonsRatio, warm),
                                     warmDensity != 0 ? std::cbrt(density / warmDensity) : 1});
                cell->AddLumpedMass(density);
                cellGroups[4 * (s % 2) + 2 * (l % 2) + n % 2].push_back(&*cell);
            }
}

void QuasiStaticTireModel::Recentre() {
    const double offset = RingCentre().x;
    // Written as a negation so that NaN returns too.
    if (!(std::abs(offset) > 1e-10)) return;
    // The nodes move along with the points because RestPosition is worked out from them.
    for (TireNode& node : nodes) node.outer.x -= offset, node.inner.x -= offset;
    for (TireMeshPoint& point : points) point.position.x -= offset;
}

double QuasiStaticTireModel::LowestNode() const {
    double lowest = 0;
    for (const TireNode& node : nodes) lowest = std::min(lowest, node.outer.y);
    return lowest;
}

std::span<TireMeshPoint> QuasiStaticTireModel::SectionPoints(size_t section) {
    // Sections lie one after another in `points`: with 2 layers and 30 nodes, section 3 starts at
    // 180. The test for empty also avoids a division by zero sections.
    const size_t count = points.empty() ? 0 : points.size() / NumSections;
    return std::span(points).subspan(section * count, count);
}

std::span<TireMeshPoint> QuasiStaticTireModel::SolvedPoints(bool oneSection) {
    return oneSection ? SectionPoints(0) : std::span(points);
}

std::span<TireMeshCell> QuasiStaticTireModel::SectionCells(size_t section) {
    const size_t count = cells.empty() ? 0 : cells.size() / NumSections;
    return std::span(cells).subspan(section * count, count);
}

// The construction that every model begins with: a radial tyre of 31 nodes with two cord plies and a steel
// belt.
#include "tyre/quasistatic/quasistatictiremodel.h"

namespace {

constexpr double cold = 273.15, hot = 373.15;  // K

MaterialTable MakeMaterial(const TireMaterial& whenCold, const TireMaterial& whenHot) {
    MaterialTable table;
    table.Append(cold, whenCold);
    table.Append(hot, whenHot);
    return table;
}

TireNode CordedNode(const ProfilePosition& outer, double thickness) {
    TireNode node;
    node.outer = outer;
    node.thickness = thickness;
    node.treadDepth = thickness / 2;
    node.treadMaterial = MakeMaterial({503, 7.5e6, 0.47, 2050, 0.16}, {491, 5.5e6, 0.47, 2100, 0.155});
    for (const double angle : {1.3962634015954636, 1.7453292519943295})  // 80 and 100 degrees
        node.plies.push_back(
            {.angle = angle,
             .thickness = 0.0004,
             .material = MakeMaterial({1305, 2.1e9, 0.3, 1695, 0.25}, {1285, 1.7e9, 0.3, 1715, 0.24})});
    return node;
}

TireNode SidewallNode(int i) {  // i counts the nodes from the bead
    constexpr double ringShares[] = {0, 0, 0, 1, 0.5, 1, 1};
    TireNode node =
        CordedNode({0.195 - (i - 3) * (i - 3) / 9.0 * 0.02, -(0.02 * i + 0.182)}, i == 6 ? 0.007 : 0.006);
    node.bulkMaterial = MakeMaterial({503, 1.6e7, 0.47, 1250, 4.4}, {491, 1.2e7, 0.47, 1290, 4.2});
    node.conductivityFactors = {1.5, 1.0, 1.1};
    node.ringShare = ringShares[i];
    node.rimStiffness = i == 0 ? 1e9 : 0;
    return node;
}

TireNode TreadNode(int j) {  // j counts the nodes from the shoulder
    TireNode node = CordedNode({0.16 - 0.02 * j, j == 0   ? -0.316
                                                 : j == 1 ? -0.322
                                                          : -0.324},
                               j == 0 ? 0.009 : 0.011);
    node.bulkMaterial = MakeMaterial({503, 2.65e7, 0.46, 1250, 6.6}, {491, 2.05e7, 0.46, 1290, 6.3});
    node.conductivityFactors = {1.2, 1.0, 2.0};
    node.ringShare = 1;
    node.plies.push_back(
        {.thickness = 0.0009,
         .material = MakeMaterial({7907, 2.015e11, 0.3, 450, 52}, {7879, 1.955e11, 0.3, 485, 50})});
    return node;
}

}  // namespace

void QuasiStaticTireModel::Reset() {
    cellGroups = {};
    cells.clear();
    points.clear();
    nodes.clear();
    NumLayers = 2;
    NumSections = 100;
    RimVolume = 0.014;
    RealtimeCamberLimit = std::numbers::pi / 4;
    conditions = {};
    solver = {};
    generation = {};
    results.Reset();
}

void QuasiStaticTireModel::BuildDefault() {
    Reset();
    for (const double pressure : {150000, 300000}) results.GaugePressure.Append(pressure);
    for (const double temperature : {cold, hot}) results.CarcassTemperature.Append(temperature);
    for (const double rotation : {0, 80000}) results.RotationSquared.Append(rotation);
    for (int i = 0; i < 7; ++i) nodes.push_back(SidewallNode(i));
    for (int j = 0; j < 9; ++j) nodes.push_back(TreadNode(j));
    MirrorNodes(false);
    Setup(true);
}

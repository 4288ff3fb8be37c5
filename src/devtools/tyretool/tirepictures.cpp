/*
 * Turns the tyre rig and the quasi-static model into lines and rectangles, without changing
 * either. DrawTireRig and DrawTireModel add lines in world space, in metres; DrawCrossSection
 * fills the batch's screen lists, in pixels. Nothing appears until the batch is flushed, so these
 * calls belong before the flush. Both views of the model take the ground from GetGroundHeight and
 * so agree on it.
 */
#include "devtools/tyretool/tirepictures.h"

#include <numbers>

#include "devtools/tyretool/tiretestrig.h"
#include "render/colorbatch.h"
#include "tyre/quasistatic/quasistatictiremodel.h"

namespace {

constexpr uint32_t white = 0xFFFFFF, groundColor = 0xFF0000;
constexpr uint32_t innerLayerColor = 0x5FBF5F, outerLayerColor = 0xAF6FDF;

// Blends from the inner to the outer colour, channel by channel. The parts 80, -80 and 128 are the
// differences between the two constants and must change with them. The middle one of three layers
// adds 40, -40 and 64, which gives 0x87979F. A single layer returns early, as layers - 1 would be
// a zero divisor.
uint32_t GetLayerColor(size_t layer, size_t layers) {
    if (layers == 1) return white;
    const auto part = [&](int whole) { return int(std::lrint(whole * double(layer) / double(layers - 1))); };
    return uint32_t(int(innerLayerColor) + part(80) * 0x10000 + part(-80) * 0x100 + part(128));
}

// Solves the ground plane for y, leaving out z, so it holds for ground that tilts sideways only.
// normal.y must not be 0.
double GetGroundHeight(const QuasiStaticTireModel& model, double x) {
    const Vec3d& normal = model.conditions.groundNormal;
    return (model.conditions.groundOffset - x * normal.x) / normal.y;
}

}  // namespace

void DrawTireRig(const TireTestRig& rig) {
    constexpr int segments = 24;
    constexpr uint32_t rimColor = 0x4F4F5F, ringColor = 0x3F3F2F, sidewallColor = 0x3F2F3F;
    // Gives point k of a circle about the body's axle, its local x axis. The sides lie 0.4 of the
    // width from the centre: 0.12 m for a width of 0.3 m. Point 24 meets point 0, which closes the
    // circle.
    const auto onCircle = [&](const pTavik::pmRigidBody& body, double share, int side, int k) {
        const double radius = share * rig.nominalRadius, angle = 2 * std::numbers::pi * k / segments;
        return body.position + body.LocalToWorldVector({side * 0.4 * rig.width, radius * std::sin(angle),
                                                        radius * std::cos(angle)});
    };
    const auto onRim = [&](int side, int k) { return onCircle(rig.rim, 0.55, side, k); };
    const auto onRing = [&](int side, int k) { return onCircle(rig.tire.ring, 0.7, side, k); };
    for (int k = 1; k <= segments; ++k) {
        AddColorLine(onRim(1, k), onRim(-1, k), rimColor);
        for (const int side : {1, -1}) {
            AddColorLine(onRim(side, k - 1), onRim(side, k), rimColor);
            AddColorLine(onRing(side, k - 1), onRing(side, k), ringColor);
            AddColorLine(onRing(side, k), onRim(side, k), sidewallColor);
        }
    }
}

void DrawTireModel(const QuasiStaticTireModel& model) {
    constexpr uint32_t forceColor = 0x0000FF;
    constexpr double metresPerNewton = 0.002;
    const size_t nodes = model.nodes.size();
    for (size_t i = 0; i < model.points.size(); ++i) {
        // Points are stored by section, then layer, then node. With 50 nodes and 3 layers, point
        // 260 is node 10 of layer 2 in section 1.
        const size_t node = i % nodes, layer = i / nodes % model.NumLayers,
                     section = i / nodes / model.NumLayers;
        const TireMeshPoint& point = model.points[i];
        const Vec3d& here = point.position;
        // Only the outermost layer shows ground forces. The line runs against the normal, into the
        // ground, 0.2 m long for 100 N.
        if (layer + 1 == model.NumLayers && point.groundForce > 0)
            AddColorLine(here, here - model.conditions.groundNormal * (metresPerNewton * point.groundForce),
                         forceColor);
        const uint32_t color = GetLayerColor(layer, model.NumLayers);
        // The last section joins the first, as the tyre is a closed ring; the row of nodes is open
        // and has no line after its last node.
        AddColorLine(here, model.Point((section + 1) % model.NumSections, layer, node).position, color);
        if (node + 1 < nodes) AddColorLine(here, model.Point(section, layer, node + 1).position, color);
    }

    constexpr double half = 0.5;  // m
    const auto corner = [&](double x, double z) { return Vec3d(x, GetGroundHeight(model, x), z); };
    for (const double side : {half, -half}) {
        AddColorLine(corner(side, -half), corner(side, half), groundColor);
        AddColorLine(corner(-half, side), corner(half, side), groundColor);
    }
}

void DrawCrossSection(const QuasiStaticTireModel& model, double right, double side) {
    constexpr uint32_t shade = 0x80000000, gridColor = 0x3F3F3F;
    constexpr uint32_t innerProfileColor = 0x5F675F, outerProfileColor = 0x675F6F;
    constexpr int gridLines = 5;
    constexpr double shown = 0.5;  // m from side to side, and from the axle down
    const double left = right - side;
    const auto line = [](const Vec3d& from, const Vec3d& to, uint32_t color) {
        colorBatchScreenLines.push_back({Vec3(from), Vec3(to), color, color});
    };
    // The axle is at the top edge, and positive x goes to the left. With right = 1000 and side =
    // 500, the point (0.1, -0.3) lands at (650, 300).
    const auto plot = [&](const auto& point) {
        return Vec3d(right - side / 2 - side * point.x / shown, -side * point.y / shown, 0);
    };

    const auto pixel = [](double place) { return int32_t(std::lrint(place)); };
    colorBatchRects.push_back({{pixel(left), 0, pixel(right) + 1, pixel(side) + 1}, shade});
    for (int i = 0; i < gridLines; ++i) {
        // The lines are 0.1 m apart. The upright ones are shifted by half a cell, so that the
        // third marks x = 0.
        const double y = side * i / gridLines, x = left + side * (i + 0.5) / gridLines;
        line({left, y, 0}, {right, y, 0}, gridColor);
        line({x, 0, 0}, {x, side, 0}, gridColor);
    }
    const Vec3d frame[] = {{left, 0, 0}, {right, 0, 0}, {right, side, 0}, {left, side, 0}};
    for (size_t i = 0; i < std::size(frame); ++i) line(frame[i], frame[(i + 1) % std::size(frame)], white);

    const auto ground = [&](double x) { return plot(ProfilePosition{x, GetGroundHeight(model, x)}); };
    // Positive x is the left end, so one pixel is added there and taken off at the right, which
    // keeps the line inside the frame.
    line(ground(shown / 2) + Vec3d(1, 0, 0), ground(-shown / 2) - Vec3d(1, 0, 0), groundColor);

    for (size_t n = 1; n < model.nodes.size(); ++n) {
        line(plot(model.nodes[n - 1].inner), plot(model.nodes[n].inner), innerProfileColor);
        line(plot(model.nodes[n - 1].outer), plot(model.nodes[n].outer), outerProfileColor);
    }
    // The profiles above need only the nodes; the deformed shape needs the mesh, of which section
    // 0 is drawn.
    if (model.points.empty()) return;
    for (const auto& [layer, color] :
         {std::pair(0u, innerLayerColor), {model.NumLayers - 1, outerLayerColor}})
        for (size_t n = 1; n < model.nodes.size(); ++n)
            line(plot(model.Point(0, layer, n - 1).position), plot(model.Point(0, layer, n).position), color);
}

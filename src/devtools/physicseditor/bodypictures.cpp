// Bodies as translucent solids with an outline.
#include <numbers>
#include <optional>

#include "devtools/physicseditor/pictures.h"
#include "render/colorbatch.h"

using Rep = RigidBodyGraphicsRep;

namespace {

constexpr int roundSteps = 16;
constexpr double stepAngle = 2 * std::numbers::pi / roundSteps;

// Draws a large triangle as several small ones: translucent triangles are sorted as wholes, so that large
// ones would cover each other wrongly.
void DrawSubdividedTriangle(const std::array<Vec3d, 3>& corners, uint32_t color, double squaredLimit,
                            int halvingsLeft = 2) {
    const auto& [a, b, c] = corners;
    const double longest =
        std::max({(a - b).LengthSquared(), (b - c).LengthSquared(), (c - a).LengthSquared()});
    if (halvingsLeft == 0 || !(longest > squaredLimit))
        return AddColorTriangle(corners, {color, color, color});
    const Vec3d ab = (a + b) / 2, bc = (b + c) / 2, ca = (c + a) / 2;
    for (const std::array<Vec3d, 3>& part : {std::array{a, ab, ca}, {ab, b, bc}, {ca, bc, c}, {ab, bc, ca}})
        DrawSubdividedTriangle(part, color, squaredLimit, halvingsLeft - 1);
}

// The size of a solid of even density with the body's mass and inertia. None when no solid has such inertia.
std::optional<Vec3d> FindHalfDimensions(const pTavik::pmRigidBody& body, int32_t shape) {
    const Vec3d& moments = body.inertia;
    Vec3d half;
    for (int axis = 0; axis < 3; ++axis) {
        const double spread = moments.x + moments.y + moments.z - 2 * moments[axis];
        if (!(spread > 0)) return {};
        const bool straight = shape == Rep::Cuboid || shape == Rep::ECylinderX + axis;
        const double factor = straight ? 1.5 : shape == Rep::Ellipsoid ? 2.5 : 2;
        half[axis] = std::sqrt(factor * body.inverseMass * spread);
    }
    return half;
}

struct Solid {
    Vec3d centre;
    std::array<Vec3d, 3> halfAxes;
    uint32_t fill;
    std::optional<uint32_t> outline;

    void DrawTriangle(const Vec3d& a, const Vec3d& b, const Vec3d& c) const {
        const double squaredHalfDiagonal = (halfAxes[0] + halfAxes[1] + halfAxes[2]).LengthSquared();
        DrawSubdividedTriangle({centre + a, centre + b, centre + c}, fill, squaredHalfDiagonal);
    }
    void DrawEdge(const Vec3d& from, const Vec3d& to) const {
        if (outline) AddColorLine(centre + from, centre + to, fill, *outline);
    }
    // A point of the solid's ellipse around an axis, relative to the centre.
    Vec3d Around(size_t axis, int step) const {
        return halfAxes[(axis + 2) % 3] * std::cos(step * stepAngle) +
               halfAxes[(axis + 1) % 3] * std::sin(step * stepAngle);
    }

    void DrawCuboid() const {
        for (size_t axis = 0; axis < 3; ++axis)
            for (const double side : {1, -1}) {
                const Vec3d face = halfAxes[axis] * side;
                const Vec3d u = halfAxes[(axis + 1) % 3] * side, v = halfAxes[(axis + 2) % 3];
                DrawTriangle(face - u - v, face + u + v, face + u - v);
                DrawTriangle(face - u - v, face - u + v, face + u + v);
            }
        if (!outline) return;
        std::array<Vec3d, 8> corners;
        for (size_t i = 0; i < corners.size(); ++i) {
            corners[i] = centre;
            for (size_t axis = 0; axis < 3; ++axis) corners[i] += halfAxes[axis] * (i >> axis & 1 ? 1 : -1);
        }
        AddColorBox(corners, *outline);
    }

    void DrawEllipsoid(size_t pole) const {
        const auto at = [&](int band, int step) {
            return halfAxes[pole] * std::cos(band * stepAngle) +
                   Around(pole, step) * std::sin(band * stepAngle);
        };
        for (int band = 1; band <= roundSteps / 2; ++band)
            for (int step = 1; step <= roundSteps; ++step) {
                const Vec3d here = at(band, step), above = at(band - 1, step), beside = at(band, step - 1);
                DrawTriangle(here, above, beside);
                DrawTriangle(at(band - 1, step - 1), beside, above);
                DrawEdge(here, above);
                DrawEdge(here, beside);
            }
    }

    void DrawCylinder(size_t axis) const {
        const Vec3d& end = halfAxes[axis];
        for (int step = 1; step <= roundSteps; ++step) {
            const Vec3d here = Around(axis, step), before = Around(axis, step - 1);
            DrawTriangle(end, end + before, end + here);
            DrawTriangle(-end, here - end, before - end);
            DrawTriangle(here - end, end + here, before - end);
            DrawTriangle(end + before, before - end, end + here);
            DrawEdge(end + here, here - end);
            DrawEdge(end + here, end + before);
            DrawEdge(here - end, before - end);
        }
    }
};

}  // namespace

void DrawBody(const pTavik::pmRigidBody& body, const Rep& rep, uint32_t color) {
    const std::optional<Vec3d> half = rep.AutoSize ? FindHalfDimensions(body, rep.Type) : rep.HalfDimension;
    if (!half) return;
    const auto [x, y, z] = *half;
    const Matrix33d& axes = body.orientation;
    Solid solid{body.position, {axes.Column(0) * x, axes.Column(1) * y, axes.Column(2) * z}, color, {}};
    constexpr uint32_t white = 0xFFFFFF;
    if (rep.ShowOutline) solid.outline = rep.WhiteHighlight ? color | white : color;

    if (rep.Type == Rep::Cuboid)
        solid.DrawCuboid();
    else if (rep.Type == Rep::Ellipsoid)
        solid.DrawEllipsoid(x > y && x > z ? 0 : y > z ? 1 : 2);
    else if (rep.Type >= Rep::ECylinderX && rep.Type <= Rep::ECylinderZ)
        solid.DrawCylinder(size_t(rep.Type - Rep::ECylinderX));
}

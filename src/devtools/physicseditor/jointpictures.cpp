// What the pictures of all constraints share, and those of ball joints, bars, levers and orientation joints.
#include <numbers>

#include "devtools/physicseditor/constraintpainter.h"
#include "render/colorbatch.h"

using namespace pTavik;
using Constraint = pmBaseConstraint;

namespace {

constexpr uint32_t alphaBits = 0xFF000000;

uint32_t Dim(uint32_t color) { return (color & alphaBits) | (color >> 1 & 0x7F7F7F); }
// Axes x, y and z are red, green and blue.
uint32_t Tint(uint32_t color, int axis) { return Dim(color) | 0x800000u >> 8 * axis; }
uint32_t Pure(uint32_t color, int axis) { return (color & alphaBits) | 0xFF0000u >> 8 * axis; }

// An infinite limit is drawn far away.
double Drawable(double limit) {
    constexpr double far = 1000;
    return std::clamp(limit, -far, far);
}

}  // namespace

void DrawConstraint(const Constraint& constraint, const ConstraintGraphicsRep& rep,
                    const ConstraintColors& colors) {
    using Painter = ConstraintPainter;
    constexpr struct {
        int firstType, lastType;
        void (Painter::*draw)() const;
    } pictures[] = {{IsoBallJoint_0, AnisoBallJoint_2, &Painter::DrawBallJoint},
                    {IsoPlungeJoint, IsoPlungeJoint, &Painter::DrawPlungeJoint},
                    {Bar_0, Bar_2, &Painter::DrawBar},
                    {Lever_2, Lever_3, &Painter::DrawLever},
                    {IsoOriJoint_0, AnisoOriJoint_1, &Painter::DrawOriJoint},
                    {AngularHinge, AngularHinge, &Painter::DrawHinge},
                    {ConeTwist, ConeTwist, &Painter::DrawOriJoint},
                    {RotJoint, RotJoint_Z, &Painter::DrawRotJoint},
                    {Gearbox, Gearbox_Z, &Painter::DrawGearbox},
                    {Differential, Differential_ZX, &Painter::DrawDifferential}};
    for (const auto& [firstType, lastType, draw] : pictures)
        if (constraint.GetType() >= firstType && constraint.GetType() <= lastType)
            (Painter(constraint, rep, colors).*draw)();
}

ConstraintPainter::ConstraintPainter(const Constraint& drawn, const ConstraintGraphicsRep& looks,
                                     const ConstraintColors& palette)
    : constraint(drawn), rep(looks), colors(palette), bodies(GetEnds(drawn)), size(looks.Size) {}

// --- places ---------------------------------------------------------------------------------------

Vec3d ConstraintPainter::GetAnchor(End end) const {
    const Vec3d offset = constraint.GetVectorParam(Constraint::LocalOffsetA + int(end)).value_or(Vec3d());
    return bodies[end]->position + bodies[end]->LocalToWorldVector(offset);
}

Vec3d ConstraintPainter::GetAxisA(int i) const {
    const std::optional<Vec3d> axis = constraint.GetVectorParam(Constraint::LocalAxisA + i);
    return axis ? bodies[A]->LocalToWorldVector(*axis) : Matrix33d().Column(i);
}

Vec3d ConstraintPainter::GetCentre() const {
    Vec3d sum;
    int count = 0;
    for (const pmRigidBody* body : bodies)
        if (body) sum += body->position, ++count;
    return sum / count + (rep.OffsetRelativeToA ? bodies[A]->LocalToWorldVector(rep.Offset) : rep.Offset);
}

// --- elements -------------------------------------------------------------------------------------

void ConstraintPainter::Line(const Vec3d& from, const Vec3d& to, uint32_t fromColor, uint32_t toColor) const {
    if (rep.ShowLines) AddColorLine(from, to, fromColor, toColor);
}

void ConstraintPainter::LinesToAnchors() const {
    for (const End end : {A, B, C})
        if (bodies[end]) Line(bodies[end]->position, GetAnchor(end), colors.ends[end]);
}

void ConstraintPainter::LinesToCentre() const {
    for (const End end : {A, B, C, D})
        if (bodies[end]) Line(bodies[end]->position, GetCentre(), colors.ends[end]);
}

void ConstraintPainter::AxisLines(const Vec3d& from, uint32_t tinted) const {
    for (int i = 0; i < 3; ++i) Line(from, from + GetAxisA(i) * size, colors.own, Tint(tinted, i));
}

void ConstraintPainter::FrameLines(const Matrix33d& frame, double length, uint32_t color) const {
    const Vec3d centre = GetCentre();
    for (int i = 0; i < 3; ++i) Line(centre, centre + frame.Column(i) * length, color, Pure(color, i));
}

void ConstraintPainter::Circle(const Vec3d& centre, const Frame& frame, double radius) const {
    const auto at = [&](int k) {
        return centre + frame.At(2 * std::numbers::pi * k / circleSegments) * radius;
    };
    for (int k = 1; k <= circleSegments; ++k) Line(at(k), at(k - 1), colors.own);
}

void ConstraintPainter::Tube(const Vec3d& from, const Vec3d& to, std::span<const Vec3d> outline,
                             uint32_t fromColor, uint32_t toColor) const {
    if (!rep.ShowTris) return;
    const auto bothSides = [](const std::array<Vec3d, 3>& p, const std::array<uint32_t, 3>& c) {
        AddColorTriangle(p, c);
        AddColorTriangle({p[0], p[2], p[1]}, {Dim(c[0]), Dim(c[2]), Dim(c[1])});
    };
    for (size_t i = 0; i < outline.size(); ++i) {
        const Vec3d &here = outline[i], &next = outline[(i + 1) % outline.size()];
        bothSides({from + here, to + here, from + next}, {fromColor, toColor, fromColor});
        bothSides({from + next, to + here, to + next}, {fromColor, toColor, toColor});
    }
}

// --- joints of places -----------------------------------------------------------------------------

void ConstraintPainter::DrawBar() const {
    LinesToAnchors();
    Line(GetAnchor(A), GetAnchor(B), colors.own);
}

void ConstraintPainter::DrawBallJoint() const {
    DrawBar();
    AxisLines((GetAnchor(A) + GetAnchor(B)) / 2, colors.own);

    Vec3d lowest, highest;
    for (int i = 0; i < 3; ++i) {
        lowest[i] = Drawable(Scalar(Constraint::MinError + i, lowest.x));
        highest[i] = Drawable(Scalar(Constraint::MaxError + i, highest.x));
    }
    if (lowest == highest || !rep.ShowLines) return;
    // The corners of the space in which anchor B may be. Errors point from B to A, so they are subtracted.
    std::array<Vec3d, 8> corners;
    for (size_t k = 0; k < corners.size(); ++k) {
        corners[k] = GetAnchor(A);
        for (int i = 0; i < 3; ++i) corners[k] -= GetAxisA(i) * (k >> i & 1 ? highest[i] : lowest[i]);
    }
    AddColorBox(corners, colors.own);
}

void ConstraintPainter::DrawPlungeJoint() const {
    const Vec3d a = GetAnchor(A), b = GetAnchor(B), along = GetAxisA(0);
    LinesToAnchors();
    AxisLines(b, colors.ends[B]);
    Line(a, a + along * (2 * Dot(b - a, along)), Dim(colors.own));

    const Vec3d p = GetAxisA(2), q = GetAxisA(1);
    const double low = Drawable(Scalar(Constraint::MinError)) - size / 16;
    const double high = Drawable(Scalar(Constraint::MaxError)) + size / 16;
    const Vec3d outline[] = {p * low + q * low, p * low + q * high, p * high + q * high, p * high + q * low};
    Tube(b - along * size, b + along * size, outline, colors.own, colors.own);
}

void ConstraintPainter::DrawLever() const {
    const double weight = Scalar(Constraint::Weight);
    LinesToAnchors();
    Line(GetAnchor(B), GetAnchor(C), colors.ends[B], colors.ends[C]);
    Line(GetAnchor(A), GetAnchor(B) * weight + GetAnchor(C) * (1 - weight), colors.own);
}

// --- joints of orientations -----------------------------------------------------------------------

void ConstraintPainter::DrawOriJoint() const {
    const Vec3d centre = GetCentre();
    const Matrix33d frameA = bodies[A]->orientation * constraint.GetOriOffset().value_or(Matrix33d());
    const Matrix33d& frameB = bodies[B]->orientation;
    Matrix33d halfway;
    halfway.FromQuaternion(Quaternion::Slerp(frameA.ToQuaternion(), frameB.ToQuaternion(), 0.5f));
    LinesToCentre();
    FrameLines(frameA, size, colors.ends[A]);
    FrameLines(frameB, size, colors.ends[B]);
    for (int i = 0; i < 3; ++i) {
        Circle(centre, {halfway.Column((i + 2) % 3), halfway.Column((i + 1) % 3), halfway.Column(i)},
               size / 2);
        constexpr double shortest = 0.01;  // m
        const Vec3d tipA = frameA.Column(i) * size, tipB = frameB.Column(i) * size, sum = tipA + tipB;
        const Vec3d between = centre + sum * (size / std::max(sum.Length(), shortest));
        Line(centre + tipA, between, Pure(colors.ends[A], i), Pure(colors.ends[B], i));
        Line(between, centre + tipB, Pure(colors.ends[A], i), Pure(colors.ends[B], i));
    }
}

void ConstraintPainter::DrawHinge() const {
    const Vec3d centre = GetCentre(), axis = GetAxisA(0), u = GetAxisA(1), v = GetAxisA(2);
    const Vec3d axisB = bodies[B]->LocalToWorldVector(*constraint.GetVectorParam(Constraint::LocalAxisB));
    LinesToCentre();
    Line(centre - axisB * (2 * size), centre + axisB * (2 * size), colors.own, colors.ends[B]);
    const double half = size / 16;
    const Vec3d outline[] = {(u + v) * half, (v - u) * half, (u + v) * -half, (u - v) * half};
    Tube(centre - axis * size, centre + axis * size, outline, colors.own, colors.ends[A]);

    // Two pyramids show how far the axis of body B may lean.
    const Vec3d lowU = u * Drawable(Scalar(Constraint::MinError + 1));
    const Vec3d highU = u * Drawable(Scalar(Constraint::MaxError + 1));
    const Vec3d lowV = v * Drawable(Scalar(Constraint::MinError + 2));
    const Vec3d highV = v * Drawable(Scalar(Constraint::MaxError + 2));
    const std::array leans{lowU + lowV, highU + lowV, highU + highV, lowU + highV};
    if (leans != std::array<Vec3d, 4>())
        for (size_t i = 0; i < leans.size(); ++i) {
            const Vec3d edge = (axis + leans[i]) * size, next = (axis + leans[(i + 1) % leans.size()]) * size;
            Line(centre - edge, centre - next, colors.own);
            Line(centre + edge, centre + next, colors.own);
            Line(centre - edge, centre + edge, colors.own);
        }
    FrameLines(bodies[A]->orientation, size / 2, colors.ends[A]);
    FrameLines(bodies[B]->orientation, size / 2, colors.ends[B]);
}

// Pictures of the constraints that couple turns: rotation joints, gearboxes and differentials.

#include "devtools/physicseditor/constraintpainter.h"
#include "foundation/units.h"

using Constraint = pTavik::pmBaseConstraint;
using Frame = ConstraintPainter::Frame;

namespace {

Frame Mirrored(const Frame& frame) { return {-frame.axis, -frame.quarter, -frame.zero}; }
Frame TurnedOver(const Frame& frame) { return {-frame.axis, -frame.quarter, frame.zero}; }
Frame Turned(const Frame& frame, double angle) {
    return {frame.axis, frame.At(pi / 2 - angle), frame.At(-angle)};
}

uint32_t Mean(uint32_t a, uint32_t b) { return (a & b) + ((a ^ b) >> 1 & 0x7F7F7F7F); }

}  // namespace

Frame Frame::Around(const Vec3d& axis, const Vec3d& nearZero) {
    const Vec3d normal = axis.Normalized(), quarter = Cross(normal, nearZero).Normalized();
    return {normal, quarter, Cross(quarter, normal)};
}

// --- elements -------------------------------------------------------------------------------------

Frame ConstraintPainter::GetShaftFrame(End end, bool isInput) const {
    const auto [sign, index] = *constraint.GetAxis(isInput);
    const Matrix33d& axes = bodies[end]->orientation;
    return {axes.Column(index) * sign, axes.Column((index + 1) % 3) * sign,
            axes.Column((index + 2) % 3) * sign};
}

// Draws a three-sided rod, which points against the frame's axis. Returns its far end.
Vec3d ConstraintPainter::Rod(const Vec3d& from, const Frame& frame, uint32_t fromColor,
                             uint32_t toColor) const {
    const double radius = size / 16;
    const Vec3d outline[] = {frame.At(pi) * radius, frame.At(-pi / 3) * radius, frame.At(pi / 3) * radius};
    const Vec3d to = from - frame.axis * size;
    Tube(from, to, outline, fromColor, toColor);
    return to;
}

// Draws a rod along the housing's axis, and behind it one along the body's own axis. A bend between them
// shows that the two axes are out of line.
void ConstraintPainter::Shaft(const Vec3d& from, const Frame& inHousing, const Frame& own, End housing,
                              End end) const {
    const Vec3d junction = Rod(from, inHousing, colors.own, colors.ends[housing]);
    Rod(junction, own, colors.ends[end], colors.ends[end]);
    Circle(junction, Frame::Around(inHousing.axis + own.axis, inHousing.zero), size / 4);
}

void ConstraintPainter::Mark(const Vec3d& centre, const Vec3d& direction, double from, double to,
                             uint32_t color) const {
    Line(centre + direction * from, centre + direction * to, color);
}

// Marks the angle 0, the present error in the given colour, and the limits. `sense` is 1 or -1.
void ConstraintPainter::AngleMarks(const Vec3d& centre, const Frame& frame, double radius, double sense,
                                   uint32_t color) const {
    const auto mark = [&](double angle, uint32_t c) {
        Mark(centre, frame.At(sense * angle), radius, 3 * radius, c);
    };
    mark(0, colors.ends[A]);
    mark(Scalar(Constraint::CurrentError), color);
    for (const int limit : {Constraint::MinError, Constraint::MaxError})
        if (std::fabs(Scalar(limit)) <= pi) mark(Scalar(limit), colors.own);
}

// Draws two gears, and a third between them, which makes them turn the same way.
void ConstraintPainter::Gears(const Vec3d& input, const Vec3d& output, const Frame& inputFrame,
                              const Frame& outputFrame) const {
    constexpr double opposed = -0.7071, toothHeight = 1.15, mostTeeth = 256;
    const double ratio = std::fabs(Scalar(Constraint::Ratio));
    const double inputRadius = 0.6 * size / (3 + ratio), outputRadius = inputRadius * ratio;
    const double sense = Dot(inputFrame.axis, outputFrame.axis) <= opposed ? -1 : 1;
    const Vec3d normal = inputFrame.axis + outputFrame.axis * sense;
    const auto gear = [&](const Vec3d& centre, const Frame& frame, double radius, int teeth) {
        Circle(centre, frame, radius);
        for (int tooth = 1; tooth <= teeth; ++tooth)
            Mark(centre, frame.At(2 * pi * tooth / teeth), radius, toothHeight * radius, colors.own);
    };
    const Frame inputPlane = Frame::Around(normal, inputFrame.zero);
    gear(input, inputPlane, inputRadius, int(std::clamp(std::round(circleSegments / ratio), 1.0, mostTeeth)));
    gear(output, Frame::Around(normal, outputFrame.zero), outputRadius, circleSegments);
    Circle(input + (output - input) * (2 / (3 + ratio)), inputPlane, inputRadius);
    AngleMarks(input, inputPlane, inputRadius / 2, -1, colors.ends[B]);
}

// --- the pictures ---------------------------------------------------------------------------------

void ConstraintPainter::DrawRotJoint() const {
    const Vec3d centre = GetCentre();
    Frame input = GetShaftFrame(A, true), output = GetShaftFrame(B, false);
    if (Dot(bodies[B]->position - bodies[A]->position, input.axis) < 0)
        input = Mirrored(input), output = Mirrored(output);
    LinesToCentre();
    Rod(centre, input, colors.own, colors.ends[A]);
    Rod(centre, TurnedOver(output), colors.own, colors.ends[B]);
    const Frame dial = Frame::Around(input.axis + output.axis, input.zero);
    Circle(centre, dial, size / 3);
    AngleMarks(centre, dial, size / 6, 1, colors.ends[B]);
}

void ConstraintPainter::DrawGearbox() const {
    // The gears lie side by side along the axis of the housing that neither shaft turns about.
    constexpr int acrossBoth[3][3] = {{1, 2, 1}, {2, 2, 0}, {1, 0, 1}};
    const int across = acrossBoth[constraint.GetAxis(true)->index][constraint.GetAxis(false)->index];
    const Vec3d apart = bodies[C]->orientation.Column(across) * (size / 3);
    const Vec3d input = GetCentre() - apart, output = GetCentre() + apart;

    const auto drawShaft = [this](const Vec3d& gear, End end, int angle) {
        Frame own = GetShaftFrame(end, end == A),
              inHousing = Turned(GetShaftFrame(C, end == A), Scalar(angle));
        if (Dot(bodies[C]->position - bodies[end]->position, own.axis) < 0)
            own = Mirrored(own), inHousing = Mirrored(inHousing);
        Shaft(gear, inHousing, own, C, end);
        return inHousing;
    };
    LinesToCentre();
    const Frame inputFrame = drawShaft(input, A, Constraint::AngleA);
    Gears(input, output, inputFrame, drawShaft(output, B, Constraint::AngleB));
}

void ConstraintPainter::DrawDifferential() const {
    LinesToCentre();
    for (const End end : {A, B, C}) {
        const double angle = Scalar(Constraint::AngleA + int(end)) - (end == A ? 0 : pi / 2);
        Frame own = GetShaftFrame(end, end == A), inHousing = Turned(GetShaftFrame(D, end == A), angle);
        if (Dot(bodies[D]->position - bodies[end]->position, own.axis) < 0)
            own = TurnedOver(own), inHousing = TurnedOver(inHousing);
        const Vec3d start = GetCentre() - inHousing.axis * (size / 2);
        Shaft(start, inHousing, own, D, end);
        if (end != A) continue;
        Circle(start, inHousing, size / 3);
        AngleMarks(start, inHousing, size / 6, -1, Mean(colors.ends[B], colors.ends[C]));
    }
}

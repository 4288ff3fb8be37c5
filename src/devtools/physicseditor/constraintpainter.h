// The picture of one constraint: the elements that the pictures of all types are made of, and those pictures.
#pragma once

#include <span>

#include "devtools/physicseditor/pictures.h"
#include "physics/constraintsystem.h"

class ConstraintPainter {
  public:
    ConstraintPainter(const pTavik::pmBaseConstraint& drawn, const ConstraintGraphicsRep& looks,
                      const ConstraintColors& palette);

    // Defined in jointpictures.cpp.
    void DrawBallJoint() const;
    void DrawPlungeJoint() const;
    void DrawBar() const;
    void DrawLever() const;
    void DrawOriJoint() const;
    void DrawHinge() const;
    // Defined in shaftpictures.cpp.
    void DrawRotJoint() const;
    void DrawGearbox() const;
    void DrawDifferential() const;

    // An axis, and two directions across it: a quarter turn, and where angles count from.
    struct Frame {
        Vec3d axis, quarter, zero;

        static Frame Around(const Vec3d& axis, const Vec3d& nearZero);
        Vec3d At(double angle) const { return zero * std::cos(angle) + quarter * std::sin(angle); }
    };

  private:
    enum End { A, B, C, D };
    static constexpr int circleSegments = 16;

    double Scalar(int number, double otherwise = 0) const {
        return constraint.GetScalarParam(number).value_or(otherwise);
    }
    Vec3d GetAnchor(End end) const;
    Vec3d GetAxisA(int i) const;  // in the world
    Vec3d GetCentre() const;      // the centre of a constraint whose type has no anchors

    void Line(const Vec3d& from, const Vec3d& to, uint32_t color) const { Line(from, to, color, color); }
    void Line(const Vec3d& from, const Vec3d& to, uint32_t fromColor, uint32_t toColor) const;
    void LinesToAnchors() const;
    void LinesToCentre() const;
    void AxisLines(const Vec3d& from, uint32_t tinted) const;
    void FrameLines(const Matrix33d& frame, double length, uint32_t color) const;
    void Circle(const Vec3d& centre, const Frame& frame, double radius) const;
    // A tube that is open at its ends and seen from both sides. The outline is relative to each end.
    void Tube(const Vec3d& from, const Vec3d& to, std::span<const Vec3d> outline, uint32_t fromColor,
              uint32_t toColor) const;

    Frame GetShaftFrame(End end, bool isInput) const;
    Vec3d Rod(const Vec3d& from, const Frame& frame, uint32_t fromColor, uint32_t toColor) const;
    void Shaft(const Vec3d& from, const Frame& inHousing, const Frame& own, End housing, End end) const;
    void Mark(const Vec3d& centre, const Vec3d& direction, double from, double to, uint32_t color) const;
    void AngleMarks(const Vec3d& centre, const Frame& frame, double radius, double sense,
                    uint32_t color) const;
    void Gears(const Vec3d& input, const Vec3d& output, const Frame& inputFrame,
               const Frame& outputFrame) const;

    const pTavik::pmBaseConstraint& constraint;
    const ConstraintGraphicsRep& rep;
    const ConstraintColors colors;
    const pTavik::pmEnds bodies;
    const double size;  // m
};

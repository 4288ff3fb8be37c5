#include "devtools/physicseditor/constraintedits.h"

#include <algorithm>

#include "foundation/text.h"
#include "physics/constraintsystem.h"

std::string FormatBarNumber(double number) {
    if (std::isinf(number)) return number > 0 ? "+Infinity" : "-Infinity";
    return FormatText("%.5f", number);
}

double ParseBarNumber(double lowest, double highest, const std::string& text) {
    const auto has = [&](std::string_view word) { return ContainsNoCase(text, word); };
    const double number = has("-inf")  ? -HUGE_VAL
                          : has("inf") ? HUGE_VAL
                                       : std::strtod(text.c_str(), nullptr);
    return std::clamp(std::isnan(number) ? 0 : number, lowest, highest);
}

namespace constraint_edits {

double Get(const Constraint& constraint, int number) { return constraint.GetScalarParam(number).value_or(0); }

void Set(Constraint& constraint, int number, double value) { constraint.SetScalarParam(number, value); }

void SetRate(Constraint& constraint, int number, double rate) {
    constexpr double faint = 1e-5;
    constexpr int apart = Constraint::DamperRate - Constraint::SpringRate;
    const int partner = number < Constraint::DamperRate ? number + apart : number - apart;
    if (rate == 0 && Get(constraint, partner) < faint) Set(constraint, partner, faint);
    Set(constraint, number, rate);
}

void SetErrorLimit(Constraint& constraint, int number, double limit) {
    constexpr int apart = Constraint::MaxError - Constraint::MinError;
    Set(constraint, number, limit);
    if (number < Constraint::MaxError)
        Set(constraint, number + apart, std::max(Get(constraint, number + apart), limit));
    else
        Set(constraint, number - apart, std::min(Get(constraint, number - apart), limit));
}

double GetForce(const Constraint& constraint, int number) {
    return Get(constraint, number) / Get(constraint, Constraint::StepLength);
}

void SetForce(Constraint& constraint, int number, double force) {
    Set(constraint, number, force * Get(constraint, Constraint::StepLength));
}

void SetStability(Constraint& constraint, int number, double value) {
    constexpr double leastDrag = 0.01 * stabilityStep;  // a slow drag adds only a part of a step in a frame
    if (std::fabs(value) >= leastDrag) {
        const int level = pTavik::QuantizeSqrtByte(Get(constraint, number)) + (value > 0 ? 1 : -1);
        value = pTavik::DequantizeSqrtByte(uint8_t(std::clamp(level, 0, UINT8_MAX)));
    }
    Set(constraint, number, value);
}

void SetLocalAxis(Constraint& constraint, int number, const Vec3d& direction) {
    const auto axisA = [&](int i) { return constraint.GetVectorParam(Constraint::LocalAxisA + i); };
    if (number == Constraint::LocalAxisB || !axisA(1) || !axisA(2)) {
        constraint.SetVectorParam(number, direction);
        return;
    }
    constexpr double parallel = 1e-9;
    std::array<Vec3d, 3> axes{*axisA(0), *axisA(1), *axisA(2)};
    axes[size_t(number)] = direction.Normalized();
    // The second axis gives the plane of the frame, unless the third was set or the first now lies along it.
    if (number == 2 || (number == 0 && Cross(axes[0], axes[1]).Length() < parallel))
        axes[1] = Cross(axes[2], axes[0]);
    axes[2] = Cross(axes[0], axes[1]);
    if (!(axes[2].Length() >= parallel)) return;
    axes[2] = axes[2].Normalized();
    axes[1] = Cross(axes[2], axes[0]);
    for (int i = 0; const Vec3d& axis : axes) constraint.SetVectorParam(Constraint::LocalAxisA + i++, axis);
}

void SnapAnchor(Constraint& constraint, size_t end) {
    const pTavik::pmEnds bodies = GetEnds(constraint);
    const size_t other = 1 - end;
    const Vec3d offset = constraint.GetVectorParam(Constraint::LocalOffsetA + int(other)).value_or(Vec3d());
    const Vec3d point = bodies[other]->position + bodies[other]->LocalToWorldVector(offset);
    constraint.SetVectorParam(Constraint::LocalOffsetA + int(end), bodies[end]->WorldToLocalPoint(point));
}

void SnapLimitsToCurrentError(Constraint& constraint) {
    const double error = Get(constraint, Constraint::CurrentError);
    Set(constraint, Constraint::MinError, error);
    Set(constraint, Constraint::MaxError, error);
}

}  // namespace constraint_edits

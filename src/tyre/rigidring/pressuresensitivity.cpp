#include "tyre/rigidring/pressuresensitivity.h"

#include <algorithm>

#include "foundation/linear.h"

PressureSensitivityCurve PressureSensitivityCurve::FromPower(
    const RigidRingRealtimeParameters::PressurePower& power) {
    const double width = power.maximum / 6.5;
    const double factor = power.normalise ? 1 / std::pow(power.reference, power.exponent) : 1;
    const auto value = [&](double p) { return factor * std::pow(power.reference + p, power.exponent); };
    const auto knot = [&](double p, double reach) {
        return Knot{p, value(p), (value(p + reach) - value(p - reach)) / (2 * reach)};
    };
    Knots knots{knot(0, 0.001 * power.reference)};
    for (size_t i = 1; i < knots.size(); ++i) knots[i] = knot((double(i) - 0.5) * width, 0.001 * width);
    // The power curve is so steep at first that a cubic with its slope would overshoot.
    const double steepest = 2 * std::abs((knots[1].y - knots[0].y) / knots[1].x);
    knots[0].slope = std::max(-steepest, std::min(knots[0].slope, steepest));
    return Through(knots, width);
}

PressureSensitivityCurve PressureSensitivityCurve::FromTable(
    const RigidRingRealtimeParameters::PressureTable& table) {
    const auto& entries = table.entries;
    Knots knots{Knot{0, entries[0], table.startSlope}};
    for (size_t i = 1; i < knots.size(); ++i)
        knots[i] = {
            (double(i) - 0.5) * table.spacing, entries[i],
            i + 1 < knots.size() ? (entries[i + 1] - entries[i - 1]) / (2 * table.spacing) : table.endSlope};
    return Through(knots, table.spacing);
}

PressureSensitivityCurve PressureSensitivityCurve::Through(const Knots& knots, double width) {
    PressureSensitivityCurve curve;
    curve.scale = float(1 / width);
    for (size_t i = 0; i < curve.segments.size(); ++i)
        curve.segments[i] = FitCubicSegment(knots[i], knots[i + 1]);

    // The tail goes on from the last knot with its slope, or stays level where no hyperbola can.
    const auto [x, y, slope] = knots.back();
    const double rise = slope * x, linear = 2 * rise + y;
    const double discriminant = linear * linear - 4 * slope * (x * rise + x * y);
    const double shift =
        discriminant >= 0 && slope != 0 ? (linear + std::sqrt(discriminant)) / (-2 * slope) : -1;
    constexpr double level = 1e30;  // an offset that makes the hyperbola level, but still fits a float
    curve.offset = float(shift >= 0 ? shift : level);
    curve.numerator = float(shift >= 0 ? shift * y + x * y : level * y);
    return curve;
}

PressureSensitivityCurve::Cubic PressureSensitivityCurve::FitCubicSegment(const Knot& from, const Knot& to) {
    const double a = from.x, b = to.x;
    double rows[4][5] = {{a * a * a, a * a, a, 1, from.y},
                         {3 * a * a, 2 * a, 1, 0, from.slope},
                         {b * b * b, b * b, b, 1, to.y},
                         {3 * b * b, 2 * b, 1, 0, to.slope}};
    if (SolveLinear4(rows) == 0)
        return {float(rows[0][4]), float(rows[1][4]), float(rows[2][4]), float(rows[3][4])};
    const double slope = (to.y - from.y) / (b - a);
    return {0, 0, float(slope), float(from.y - slope * a)};
}

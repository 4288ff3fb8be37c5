// The factor on rubber's friction over its contact pressure: seven cubic pieces, then a hyperbola.
#pragma once

#include <array>
#include <cmath>

#include "tyre/quasistatic/realtimeparameters.h"

class PressureSensitivityCurve {  // 1 everywhere until it is made from something
  public:
    static PressureSensitivityCurve FromPower(const RigidRingRealtimeParameters::PressurePower& power);
    static PressureSensitivityCurve FromTable(const RigidRingRealtimeParameters::PressureTable& table);

    float Evaluate(float pressure) const {  // Pa
        const float place = scale * pressure + 0.5f;
        if (!(place >= 0 && place < float(segments.size()))) return numerator / (pressure + offset);
        const Cubic& cubic = segments[size_t(place)];
        return ((cubic.a * pressure + cubic.b) * pressure + cubic.c) * pressure + cubic.d;
    }

  private:
    struct Cubic {
        float a = 0, b = 0, c = 0, d = 1;
    };
    struct Knot {
        double x, y, slope;
    };
    using Knots = std::array<Knot, 8>;  // at 0, then at half a width and every width from there

    static PressureSensitivityCurve Through(const Knots& knots, double width);
    static Cubic FitCubicSegment(const Knot& from, const Knot& to);

    std::array<Cubic, 7> segments;
    float scale = 0, numerator = 0, offset = 1;
};

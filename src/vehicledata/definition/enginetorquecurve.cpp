// The engine's torque at any speed, from the curve of its file with multipliers, boost and ram air.
#include "vehicledata/definition/enginedefinition.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace {

// Applies the general multipliers. The one for power acts in a bell around the speed of most power, the one
// for torque below that.
double ScaleTorque(const EngineDefinition& engine, double speed, double full) {
    const double power = engine.GeneralPowerMult, torque = engine.GeneralTorqueMult;
    if ((torque == 1 && power == 1) || full <= 0) return full;
    double torquePeak = 0, powerPeak = 0, mostTorque = -FLT_MAX, mostPower = -FLT_MAX;
    for (const TorquePoint& point : engine.torquePoints) {
        if (point.full > mostTorque) mostTorque = point.full, torquePeak = point.speed;
        if (point.full * point.speed > mostPower)
            mostPower = point.full * point.speed, powerPeak = point.speed;
    }
    const double x = speed - powerPeak;
    const double width = (powerPeak - torquePeak + 0.12 * powerPeak) * 0.5;
    const double bell = width != 0 ? std::exp(x * x / (-2 * width * width)) : 0;
    const double below = speed > powerPeak ? 0 : 1 - bell;
    return ((power - 1) * bell + (torque - 1) * below + 1) * full;
}

// Fills the table that leads from the filling of the cylinders to the throttle that gives it. Filling is
// volume times mixture, in 48 steps from that of the closed throttle to that of the full one.
void FillThrottleTable(EngineCurvePoint& point) {
    std::array<double, 16> filling;
    for (size_t k = 0; k < 16; ++k) filling[k] = double(point.fractions[k].first) * point.fractions[k].second;
    const double base = point.base1;
    const double position = std::clamp(15 * base, 0.0, 15.0);
    const size_t at = std::min(size_t(position), size_t(14));
    const double closed = filling[at] + (position - double(at)) * (filling[at + 1] - filling[at]);
    const double range = filling[15] - closed;
    size_t e = 0;
    for (size_t y = 0; y < point.throttle.size(); ++y) {
        const double level = double(y) / 47;
        const double target = level * range + closed;
        while (e < 14 && target > filling[e + 1]) ++e;
        double throttle = level;
        if (filling[e + 1] > filling[e] && base < 1) {
            const double open = ((target - filling[e]) / (filling[e + 1] - filling[e]) + double(e)) / 15;
            throttle = std::clamp((open - base) / (1 - base), 0.0, 1.0);
        }
        point.throttle[y] = uint8_t(std::lrint(std::min(255 * throttle + (y == 47 ? 0.5 : 0), 255.0)));
    }
}

void FillPoint(EngineCurvePoint& out, const TorquePoint& lower, const TorquePoint& upper, float share,
               EngineDefinition::Torque torque) {
    const auto blend = [share](float a, float b) { return a + share * (b - a); };
    out.closed = float(torque.closed);
    out.excess = float(torque.full - torque.closed);
    out.base1 = blend(lower.base1, upper.base1);
    out.base2 = blend(lower.base2, upper.base2);
    for (size_t k = 0; k < 16; ++k)
        out.fractions[k] = {blend(lower.volumeFractions[k], upper.volumeFractions[k]),
                            blend(lower.mixtureFractions[k], upper.mixtureFractions[k])};
    FillThrottleTable(out);
}

}  // namespace

EngineDefinition::Torque EngineDefinition::ComputeEngineTorque(double speed, double ram, double boost,
                                                               EngineCurvePoint* point) const {
    if (torquePoints.empty()) return {};
    if (torquePoints.size() == 1) return {torquePoints[0].closed, torquePoints[0].full};

    const double shifted = TorqueCurveShift != 0 ? speed / TorqueCurveShift : speed;
    const auto above = std::find_if(torquePoints.begin(), torquePoints.end(),
                                    [&](const TorquePoint& p) { return double(p.speed) > shifted; });
    const size_t upper = std::clamp(size_t(above - torquePoints.begin()), size_t(1), torquePoints.size() - 1);
    const TorquePoint &a = torquePoints[upper - 1], &b = torquePoints[upper];
    const float gap = b.speed - a.speed;
    // Beyond the ends the curve goes straight on.
    const double share = gap != 0 ? (shifted - double(a.speed)) / double(gap) : 0;
    Torque torque{a.closed + share * double(b.closed - a.closed), a.full + share * double(b.full - a.full)};

    constexpr double brakingSpeed = 200;  // rad/s: below it a negative full torque is drag as well
    if (torque.closed < 0) torque.closed *= GeneralEngineBrakeMult;
    if (torque.full < 0 && shifted < brakingSpeed) torque.full *= GeneralEngineBrakeMult;
    if (torque.closed > torque.full) torque.closed = torque.full = (torque.closed + torque.full) / 2;
    torque.full = ScaleTorque(*this, shifted, torque.full);
    if (torque.full > -torque.closed)
        torque.full = (1 + RamEffects[0] * ram) * (1 + BoostTorque * boost) * (torque.full + torque.closed) -
                      torque.closed;
    torque.full += (RamEffects[1] * ram + BoostPower * boost) * shifted;
    if (point) FillPoint(*point, a, b, float(std::clamp(share, 0.0, 1.0)), torque);
    return torque;
}

float EngineTorqueCurve::Torque(float speed, float throttle, float boost, Sample& interpolated) const {
    if (samples.size() < 2) return 0;
    const float position = speed * 0.125f;  // a sample every 8 rad/s
    const size_t i = position > 0 ? size_t(std::min(position, float(samples.size() - 2))) : 0;
    const float share = position - float(i);
    const Sample &a = samples[i], &b = samples[i + 1];
    interpolated.closed = a.closed + share * (b.closed - a.closed);
    interpolated.excess = a.excess + share * (b.excess - a.excess);
    const float closed = interpolated.closed;
    if (interpolated.excess > -closed)
        interpolated.excess =
            (boostTorque * boost + 1) * (closed + interpolated.excess) * torqueScale - closed;
    interpolated.excess += (boostPower * boost + powerOffset) * position;
    return interpolated.excess * throttle + closed;
}

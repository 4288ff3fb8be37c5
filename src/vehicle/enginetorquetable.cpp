#include "vehicle/enginetorquetable.h"

namespace {

constexpr double rowsPerSpeed = 0.125;

// The interval of a table in which a position lies; the first one for NaN.
size_t FindInterval(double position, size_t count) {
    return position > 0 ? size_t(std::min(position, double(count - 2))) : 0;
}

// Linear between the entries of a table; `position` counts from the first one.
template <class At>
double Interpolate(double position, size_t count, At at) {
    const size_t i = FindInterval(position, count);
    const double a = at(i), b = at(i + 1);
    return a + (b - a) * (position - double(i));
}

}  // namespace

void EngineTorqueTable::Build(const EngineDefinition& engine, double maximumSpeed) {
    *this = {};
    inversePressure = 1 / engine.ReferenceConditions[0];
    inverseDensity = 1 / engine.ReferenceConditions[1];
    rows.resize(std::max(size_t(std::lrint(maximumSpeed * rowsPerSpeed)) + 1, size_t(2)));
    for (size_t i = 0; i < rows.size(); ++i)
        static_cast<void>(engine.ComputeEngineTorque(double(i) / rowsPerSpeed, 0, 0, &rows[i]));
    ramPressure = engine.RamPressure;
    mixtureThreshold = engine.FuelAirMixtureTable[0];
    inverseMixtureSpan = engine.FuelAirMixtureTable[1] != 0 ? 1 / engine.FuelAirMixtureTable[1] : 0;
    for (const auto& effect : engine.FuelAirMixtureEffects) mixtureEffects.push_back(effect.first);

    constexpr double referenceRam = 62.5428;  // m/s
    for (size_t i = 0; i < rows.size(); ++i) {
        const double speed = double(i) / rowsPerSpeed;
        const double closed = Evaluate(speed, false, 0, referenceRam, 1);
        rows[i].user1 = float(closed);
        rows[i].user2 = float(Evaluate(speed, false, 1, referenceRam, 1) - closed);
    }
}

EngineTorqueTable::Place EngineTorqueTable::Find(double speed) const {
    const double position = speed * rowsPerSpeed;
    const size_t i = FindInterval(position, rows.size());
    return {&rows[i], &rows[i + 1], position - double(i)};
}

double EngineTorqueTable::Lookup(double speed, double throttle) const {
    const Place place = Find(speed);
    return place.Blend(place.lower->user1, place.upper->user1) +
           throttle * place.Blend(place.lower->user2, place.upper->user2);
}

double EngineTorqueTable::MapThrottle(const Place& place, double throttle) const {
    const auto in = [throttle](const EngineCurvePoint& row) {
        return Interpolate(throttle * double(row.throttle.size() - 1), row.throttle.size(),
                           [&row](size_t i) { return double(row.throttle[i]); });
    };
    return std::clamp(place.Blend(in(*place.lower), in(*place.upper)) / 255, 0.0, 1.0);
}

double EngineTorqueTable::MixtureEffect(double mixture) const {
    if (mixture <= mixtureThreshold) return 0;
    if (mixtureEffects.size() < 2) return mixtureEffects.empty() ? 1 : mixtureEffects[0];
    return Interpolate((mixture - mixtureThreshold) * inverseMixtureSpan, mixtureEffects.size(),
                       [this](size_t i) { return mixtureEffects[i]; });
}

double EngineTorqueTable::Evaluate(double speed, bool throttleMap, double throttle, double ramSpeed,
                                   double mixture, Values* values) const {
    const Place place = Find(speed);
    if (throttleMap) throttle = MapThrottle(place, throttle);
    const double base = place.Blend(place.lower->base1, place.upper->base1);
    const double opening = (1 - base) * throttle + base;
    const auto fraction = [&](auto member) {
        const auto in = [&](const EngineCurvePoint& row) {
            return Interpolate(opening * double(row.fractions.size() - 1), row.fractions.size(),
                               [&](size_t i) { return double(row.fractions[i].*member); });
        };
        return place.Blend(in(*place.lower), in(*place.upper));
    };
    using Pair = std::pair<float, float>;
    const double volume = fraction(&Pair::first), richness = fraction(&Pair::second) * mixture;
    const double pressure =
        ((ramPressure[1] * ramSpeed + ramPressure[0]) * ramSpeed + 1) * 101325 * inversePressure;
    const double air = std::pow(pressure, place.Blend(place.lower->base2, place.upper->base2)) * volume *
                       1.225 * inverseDensity;
    const double closed = place.Blend(place.lower->closed, place.upper->closed);
    const double excess = place.Blend(place.lower->excess, place.upper->excess);
    if (values) *values = {throttle, air, richness * air, closed + (excess - closed) * base, excess};
    return closed + excess * MixtureEffect(richness) * air;
}

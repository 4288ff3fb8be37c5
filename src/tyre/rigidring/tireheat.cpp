// Heat flows through the rubber, around and across the carcass, to the gas inside and to the air outside.
#include "tyre/rigidring/tireheat.h"

#include <utility>

#include "tyre/rigidring/rigidringtire.h"

using namespace tyre_physics;

namespace {

constexpr double sectionsPerSecond = 1500;
// A section's turn comes once in `count` turns, so each time it must make up for the whole round.
constexpr double sectionStep = ThermalSection::count / sectionsPerSecond;  // s

double Fourth(double x) { return x * x * (x * x); }

// The carcass and surface temperatures of a section, and of the first angle of the next, before its step.
struct Snapshot {
    // The extra angle is the neighbour that the last angle of the section exchanges heat with. For
    // the last section that is angle 0 again.
    double carcass[ThermalSection::angles + 1][lateralZones],
        surface[ThermalSection::angles + 1][lateralZones];

    Snapshot(const TireHeat& heat, size_t firstAngle) {
        for (size_t a = 0; a <= ThermalSection::angles; ++a)
            for (size_t k = 0; k < lateralZones; ++k) {
                const ThermalColumn& column = heat.columns[(firstAngle + a) % ringAngles][k];
                carcass[a][k] = column.temperatures[0], surface[a][k] = column.Surface();
            }
    }
};

// Flows follow from the snapshot, not from temperatures already changed in this pass, so the order
// of the columns doesn't matter.
void ConductInCarcass(TireHeat& heat, size_t firstAngle, const Snapshot& before, double step) {
    for (size_t a = 0; a < ThermalSection::angles; ++a) {
        auto &row = heat.columns[firstAngle + a], &nextRow = heat.columns[(firstAngle + a + 1) % ringAngles];
        for (size_t k = 0; k + 1 < lateralZones; ++k) {
            // Positive when the next zone is warmer: this zone then gains and the next one loses.
            // Each has its own rate, so the two changes need not be equal.
            const double across = (before.carcass[a][k + 1] - before.carcass[a][k]) * step;
            row[k].Carcass() += heat.zones[k].rateToNext * across;
            row[k + 1].Carcass() -= heat.zones[k + 1].rateToPrevious * across;
        }
        for (size_t k = 0; k < lateralZones; ++k) {
            // Both angles belong to the same zone, so one gains exactly what the other loses. The
            // last angle writes into the following section, which therefore must not treat this
            // seam again.
            const double around =
                (before.carcass[a + 1][k] - before.carcass[a][k]) * step * heat.zones[k].rateAround;
            row[k].Carcass() += around;
            nextRow[k].Carcass() -= around;
        }
    }
}

}  // namespace

double PowNearOne(double x, double y) {
    const double e = x - 1;
    // Outside the narrow range the library does the work. A negative base gives the negated power
    // of its size instead of NaN, so a pressure that overshoots below 0 in `UpdateGas` stays a
    // number.
    if (!(std::abs(e) < 0.00072 && std::abs(y) < 10)) return x < 0 ? -std::pow(-x, y) : std::pow(x, y);
    // Five terms of the series of the logarithm, then five of the exponential. As |z| stays below
    // 0.0072, the first term left out, z^6 / 720, is about the rounding error of a double. For
    // 1.0005 squared, z is 0.00099975 and the result 1.00100025.
    const double z = y * e * (1 - e * (0.5 - e * (1.0 / 3 - e * (0.25 - 0.2 * e))));  // y ln x
    return 1 + z * (1 + z * (0.5 + z * (1.0 / 6 + z * (1.0 / 24 + z * (1.0 / 120)))));
}

void RigidRingTire::StartHeat(double gaugePressure, double temperature) {
    double carcassMass = 0;
    for (auto& row : heat.columns)
        for (size_t k = 0; k < lateralZones; ++k) {
            row[k].temperatures.fill(temperature);
            row[k].SetRemainingDepth(heat.zones[k].wearableDepth, heat.zones[k]);
            carcassMass += heat.zones[k].carcassMass;
        }
    // `tiny` keeps the division finite if the carcass has no mass.
    heat.inverseCarcassMass = 1 / (carcassMass + tiny);
    heat.carcassTemperature = temperature;
    heat.sections = {};
    // A step of 0 exchanges no heat with gas or air. The pass is there to fill each section's
    // `carcassHeat` and to set the `pendingTime` of the tread's columns to a full section step.
    for (size_t section = 0; section < ThermalSection::count; ++section)
        StepSectionThermal(section, 0, 0, 0, 0);

    // `GetGasSpecificHeat` needs at least one entry; this single one holds for all temperatures.
    if (parameters.gasSpecificHeats.empty()) {
        parameters.gasTemperatures.Append(0);
        parameters.gasSpecificHeats.push_back(719);  // of air
    }
    // The pressure is kept as absolute. The amount stays 0 only until `Inflate` sets it, which
    // needs the elements to exist.
    heat.gas = {0, temperature, gaugePressure + airPressure};
    Inflate(gaugePressure, temperature);
}

void RigidRingTire::SetTemperatures(const std::array<double, 3>& tread, double inside) {
    if (!IsLoaded()) return;
    // Nine zones in three thirds; each outer third includes a sidewall.
    constexpr std::array<size_t, lateralZones> thirdOf{0, 0, 0, 1, 1, 1, 2, 2, 2};
    for (auto& row : heat.columns)
        for (size_t k = 0; k < lateralZones; ++k) {
            auto& layers = row[k].temperatures;  // from the carcass outwards
            // A straight line from the carcass to the surface. With four layers, 300 K inside and
            // 360 K outside would give 300, 320, 340 and 360 K.
            const double perLayer = (tread[thirdOf[k]] - inside) / double(layers.size() - 1);
            for (size_t i = 0; i < layers.size(); ++i) layers[i] = inside + perLayer * double(i);
        }
    // The amount of gas stays, so its pressure changes only when `UpdateGas` next runs.
    heat.gas.temperature = heat.carcassTemperature = inside;
    // Otherwise the sums would stay old until each section's turn.
    for (size_t section = 0; section < ThermalSection::count; ++section) SumSection(section);
}

void RigidRingTire::Inflate(double gaugePressure, double temperature) {
    if (!IsLoaded()) return;
    // The cavity at rest, at the wanted pressure. `temperature` must be above 0 because the next
    // line divides by it.
    const double volume = lookup.InterpolateVolume({gaugePressure, temperature, 0});
    // The ideal gas law, in moles: 300000 Pa absolute in 0.03 m3 at 300 K is about 3.6 mol.
    // Pressure and temperature of the gas are not touched here.
    heat.gas.amount = (gaugePressure + airPressure) * volume / (gasConstant * temperature);
}

double RigidRingTire::GetGasSpecificHeat() const {
    // Linear between the two breakpoints around the gas temperature.
    const BreakpointTable::Place place = parameters.gasTemperatures.Find(heat.gas.temperature);
    const double lower = parameters.gasSpecificHeats[place.Lower()];
    return lower + (parameters.gasSpecificHeats[place.Upper()] - lower) * place.fraction;
}

// The sections take turns at their own fixed rate, whatever the length of the tyre's step.
void RigidRingTire::StepHeat(double step, double spin) {
    // The phase counts 65536ths of a turn, so fractions carry over between steps. A step of 1 ms
    // is 1.5 turns or 98304 units: from phase 0 the first step treats section 1, the second one
    // sections 2 and 3.
    constexpr uint32_t unit = 65536;
    // Read once, so that all sections due in this step see the same gas.
    const double gasTemperature = heat.gas.temperature;
    // The gas must have an amount above 0, so `Inflate` has to come first.
    const double gasWarming = 1 / (parameters.gasMolarMass * GetGasSpecificHeat() * heat.gas.amount);  // K/J
    // Taking off whole rounds keeps the counter from growing without bound and doesn't change
    // which section is next.
    const uint32_t from = heat.phase % (unit * ThermalSection::count);
    heat.phase = from + uint32_t(std::lrint(step * (unit * sectionsPerSecond)));
    for (uint32_t due = from / unit + 1; due <= heat.phase / unit; ++due)
        StepSectionThermal(due % ThermalSection::count, sectionStep, gasTemperature, gasWarming, spin);
}

void RigidRingTire::SumSection(size_t section) {
    double carcassHeat = 0;
    for (size_t a = section * ThermalSection::angles; a < (section + 1) * ThermalSection::angles; ++a)
        for (size_t k = 0; k < lateralZones; ++k)
            carcassHeat += heat.zones[k].carcassMass * heat.columns[a][k].Carcass();
    // Mass times temperature, in kg K, not joules.
    heat.sections[section].carcassHeat = carcassHeat;
}

void RigidRingTire::StepSectionThermal(size_t section, double step, double gasTemperature, double gasWarming,
                                       double spin) {
    // Summed before the step, so the total is that of the state the section had until now.
    SumSection(section);
    // The heat in J that flexing brings to each column of the sidewalls.
    const double flexing = std::exchange(heat.sections[section].pendingHeat, 0) / (2 * ringAngles);
    // Comes after the pending heat is taken out, so that it can't pile up while the thermodynamics
    // are off and arrive in one burst later.
    if (!thermodynamics) return;
    const size_t firstAngle = section * ThermalSection::angles;
    const std::span rows = std::span(heat.columns).subspan(firstAngle, ThermalSection::angles);
    for (auto& row : rows)
        for (const size_t side : {size_t(0), lateralZones - 1})
            row[side].Carcass() +=
                parameters.dampingHeatEnergy.sidewall * heat.zones[side].carcassWarming * flexing;

    // Taken after the flexing heat is in and before any conduction. The flows below all start from
    // it and only add to the columns.
    const Snapshot before(heat, firstAngle);
    for (auto& row : rows)
        for (size_t k = 1; k <= treadStrips; ++k)
            row[k].Conduct(std::exchange(row[k].pendingTime, sectionStep), heat.zones[k]);
    // Runs after the conduction through the depth of the tread, yet still uses the temperatures
    // from before it.
    ConductInCarcass(heat, firstAngle, before, step);

    constexpr double stefanBoltzmann = 5.67037321e-8;
    const auto convection = [&](const RigidRingRealtimeParameters::Convection& c) {
        // The heat transfer grows with a power of the surface speed. `spin` must not be negative,
        // as a fractional power of that is NaN.
        return (c.still + c.moving * std::pow(parameters.maxRadiusWithExtension * spin, c.exponent)) * step;
    };
    // What a square metre takes up in this step: by convection in J/K, by radiation in J/K4.
    const double inside = convection(parameters.internalGasHeatTransfer);
    const double outside = convection(parameters.externalGasHeatTransfer);
    const double radiation = parameters.emissivity * stefanBoltzmann * step;
    double fromGas = 0;  // J
    for (size_t k = 0; k < lateralZones; ++k) {
        const LateralZone& zone = heat.zones[k];
        const double toCarcass = inside * zone.innerArea, warming = zone.area * zone.surfaceWarming;
        for (size_t a = 0; a < rows.size(); ++a) {
            // Joules, positive when the gas is warmer than the carcass.
            const double taken = (gasTemperature - before.carcass[a][k]) * toCarcass;
            const double surface = before.surface[a][k];
            fromGas += taken;
            rows[a][k].Carcass() += taken * zone.carcassWarming;
            // With an emissivity of 1, a surface at 400 K in air at 300 K radiates about 990 W per
            // square metre net.
            rows[a][k].Surface() += warming * (outside * (airTemperature - surface) +
                                               radiation * (Fourth(airTemperature) - Fourth(surface)));
        }
    }
    // The gas loses just the heat that the carcass took up, so energy is kept between them.
    heat.gas.temperature -= fromGas * gasWarming;
}

// More pressure makes the cavity larger: the gas expands, without gaining or losing heat, until both agree.
void RigidRingTire::UpdateGas(double spinSquared) {
    InflationGas& gas = heat.gas;
    const auto cavityAt = [&](double pressure) {
        return double(
            lookup.InterpolateVolume({pressure - airPressure, heat.carcassTemperature, spinSquared}));
    };
    // The cavity at the pressure of the last step; the ideal gas law then gives the pressure for
    // the present amount and temperature in it.
    const double startVolume = cavityAt(gas.pressure), startTemperature = gas.temperature;
    const double startPressure = gas.pressure = gas.amount * gasConstant * startTemperature / startVolume;
    // Newton's method on the difference between the cavity's volume and that of the expanding gas,
    // with at most four rounds.
    for (int round = 0; round < 4; ++round) {
        const double specificHeat = GetGasSpecificHeat();
        // 1 / gamma from the specific heat at constant volume. Air, with 719 J/(kg K) and 0.029
        // kg/mol, gives about 0.715. It is worked out anew each round, since the temperature has
        // moved.
        const double inverseGamma = specificHeat / (specificHeat + gasConstant / parameters.gasMolarMass);
        const auto spareRoom = [&](double pressure) {
            return cavityAt(pressure) - startVolume * PowNearOne(pressure / startPressure, -inverseGamma);
        };
        const double spare = spareRoom(gas.pressure);
        if (spare == 0) break;  // true in most steps
        // The slope, from a second look 1 Pa higher. A slope of 0 ends the search, as the division
        // would fail.
        const double perPascal = spareRoom(gas.pressure + 1) - spare;
        if (perPascal == 0) break;
        // Room to spare means that the pressure is too high for the cavity: 1e-5 m3 at 1e-7 m3/Pa
        // lowers it by 100 Pa.
        gas.pressure -= spare / perPascal;
        // Reckoned from the start values each round, so that the rounds don't add up. In air, 1%
        // more pressure warms the gas by about 0.28%.
        gas.temperature = startTemperature * PowNearOne(gas.pressure / startPressure, 1 - inverseGamma);
    }
}

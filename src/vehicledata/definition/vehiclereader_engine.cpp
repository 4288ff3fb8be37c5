// Reading the engine: the keys of [ENGINE] and of the engine files that it names.
#include <cmath>

#include "foundation/text.h"
#include "foundation/units.h"
#include "vehicledata/definition/vehiclereader.h"

namespace {

constexpr int deepestEngineFile = 4;  // engine files may name others, and by mistake themselves

// Reads numbers that are kept in another unit than the file's. Only the first `scaled` ones of a group are
// converted. Changes like "+=" work on the file's unit.
template <size_t count>
bool ReadScaled(KeywordFile& file, std::string_view key, std::array<double, count>& values, double scale,
                size_t scaled = 1) {
    std::array<double, count> inFile = values;
    for (size_t i = 0; i < scaled; ++i) inFile[i] /= scale;
    if (!file.Numbers(key, inFile)) return false;
    for (size_t i = 0; i < scaled; ++i) inFile[i] *= scale;
    values = inFile;
    return true;
}
bool ReadScaled(KeywordFile& file, std::string_view key, double& value, double scale) {
    std::array<double, 1> one{value};
    if (!ReadScaled(file, key, one, scale)) return false;
    value = one[0];
    return true;
}
template <size_t count>
bool ReadCelsius(KeywordFile& file, std::string_view key, std::array<double, count>& values) {
    std::array<double, count> inFile = values;
    inFile[0] -= celsiusZero;
    if (!file.Numbers(key, inFile)) return false;
    inFile[0] += celsiusZero;
    values = inFile;
    return true;
}

// Reads 1 to 21 numbers in parentheses, and spreads them evenly over the 16 fractions.
bool ReadFractions(KeywordFile& file, std::string_view key, std::array<float, 16>* fractions) {
    std::string text;
    if (!file.Quoted(key, text) || !fractions) return false;
    std::vector<float> numbers;
    for (const char* at = text.c_str(); *at && numbers.size() < 21;) {
        char* end = nullptr;
        const float number = std::strtof(at, &end);
        if (end != at && std::isfinite(number)) numbers.push_back(number);
        at = end != at ? end : at + 1;
    }
    if (numbers.empty()) return false;
    numbers.push_back(numbers.back());
    for (size_t i = 0; i < fractions->size(); ++i) {
        const float position = float(i) * float(numbers.size() - 2) / 15.f;
        const size_t j = std::min(size_t(position), numbers.size() - 2);
        (*fractions)[i] = numbers[j] + (position - float(j)) * (numbers[j + 1] - numbers[j]);
    }
    return true;
}

}  // namespace

void VehicleDefinition::Reader::ReadEngine(KeywordFile& lines, int depth) {
    EngineDefinition& engine = car.engine;
    std::vector<TorquePoint> points;
    std::vector<std::pair<double, double>> mixtureEffects;
    bool soundGiven = false;
    while (lines.NextKeyLine()) {
        for (const bool restrictor : {true, false}) {
            const std::string path =
                mode == setupFile ? ""
                                  : FindNamedFile(lines, restrictor ? "RestrictorPlate" : "Normal", ".INI");
            if (path.empty()) continue;
            (restrictor ? car.restrictorEngineFile : car.engineFile) = path;
            if (restrictor != restrictorPlate || mode == references) continue;
            KeywordFile engineFile;
            if (depth == deepestEngineFile)
                lines.Report("Engine files that name each other are not read further");
            else if (!engineFile.Open(path))
                lines.Report("Could not open %s", path.c_str());
            else
                ReadEngine(engineFile, depth + 1);
            if (engineFile.NextLine()) engineFile.ReportIfCutOff();
            engineFilesFinite &= engineFile.WereAllFinite();
        }
        ReadEngineLine(lines);
        ReadTorquePoint(lines, points);
        TorquePoint* const last = points.empty() ? nullptr : &points.back();
        for (const auto& [key, fractions] : {std::pair("VolumeFract", &TorquePoint::volumeFractions),
                                             {"MixtureFract", &TorquePoint::mixtureFractions}})
            if (ReadFractions(lines, key, last ? &(last->*fractions) : nullptr)) last->hasFractions = true;
        if (std::pair<double, double> effect;
            lines.Plain("FuelAirMixtureEffects", effect.first, effect.second))
            if (mixtureEffects.size() < EngineDefinition::maxMixtureEffects) mixtureEffects.push_back(effect);
        if (lines.Plain("EngineEmission", engine.EngineEmission) && !soundGiven)
            engine.EngineSound = engine.EngineEmission;
        soundGiven = lines.Numbers("EngineSound", engine.EngineSound) || soundGiven;
        setup.general[GarageSetup::RevLimit].Read(lines, "RevLimit", radPerSecPerRpm);
        setup.general[GarageSetup::EngineBoost].Read(lines, "EngineBoost");
        setup.general[GarageSetup::EngineBrakingMap].Read(lines, "EngineBrakingMap");
    }
    for (TorquePoint& point : points)
        if (!point.hasFractions) point.FillByThrottle();
    if (!points.empty()) engine.torquePoints = std::move(points);
    if (!mixtureEffects.empty()) engine.FuelAirMixtureEffects = std::move(mixtureEffects);
}

void VehicleDefinition::Reader::ReadEngineLine(KeywordFile& lines) {
    EngineDefinition& e = car.engine;
    constexpr double perRpm = rpmPerRadPerSec;
    lines.Flags("SpeedLimiter", e.SpeedLimiter);
    ReadScaled(lines, "BoostEffects", e.BoostEffects, radPerSecPerRpm);
    lines.Numbers("BoostTorque", e.BoostTorque);
    ReadScaled(lines, "BoostPower", e.BoostPower, perRpm);
    lines.Numbers("RamCenter", e.RamCenter);
    lines.Numbers("RamDraftMult", e.RamDraftMult);
    if (std::array<double, 4> ram = e.RamEffects; ram[1] /= perRpm, lines.Numbers("RamEffects", ram))
        ram[1] *= perRpm, e.RamEffects = ram;
    lines.Numbers("GeneralTorqueMult", e.GeneralTorqueMult);
    lines.Numbers("GeneralPowerMult", e.GeneralPowerMult);
    lines.Numbers("GeneralEngineBrakeMult", e.GeneralEngineBrakeMult);
    lines.Numbers("TorqueCurveShift", e.TorqueCurveShift);
    lines.Numbers("FuelConsumption", e.FuelConsumption);
    lines.Numbers("FuelEstimate", e.FuelEstimate);
    lines.Numbers("FuelDensity", e.FuelDensity);
    lines.Positive().Numbers("EngineInertia", e.EngineInertia);
    if (lines.Numbers("IdleThrottle", e.IdleThrottle)) e.IdleThrottle = std::clamp(e.IdleThrottle, 0.0, 1.0);
    if (ReadScaled(lines, "IdleRPMLogic", e.IdleRPMLogic, radPerSecPerRpm, 2) &&
        e.IdleRPMLogic[0] >= e.IdleRPMLogic[1])
        lines.Report("Bad engine idle range");
    lines.Numbers("LaunchEfficiency", e.LaunchEfficiency);
    lines.Ints("LaunchVariables", e.LaunchVariables);
    if (ReadScaled(lines, "LaunchRPMLogic", e.LaunchRPMLogic, radPerSecPerRpm, 2) &&
        e.LaunchRPMLogic[0] >= e.LaunchRPMLogic[1])
        lines.Report("Bad engine launch range");
    ReadScaled(lines, "RevLimitLogic", e.RevLimitLogic, radPerSecPerRpm);
    lines.Plain("RevLimitHardTime", e.RevLimitHardTime);
    if (lines.Flags("RevLimitAvailable", e.RevLimitAvailable)) setup.RevLimitAvailable = e.RevLimitAvailable;
    ReadScaled(lines, "LifetimeEngineRPM", e.LifetimeEngineRPM, radPerSecPerRpm, 2);
    ReadCelsius(lines, "LifetimeOilTemp", e.LifetimeOilTemp);
    lines.Numbers("LifetimeAvg", e.LifetimeAvg);
    lines.Numbers("LifetimeVar", e.LifetimeVar);
    lines.Flags("OnboardStarter", e.OnboardStarter);
    lines.Numbers("StarterTiming", e.StarterTiming);
    lines.Numbers("ReferenceConditions", e.ReferenceConditions);
    lines.Numbers("RamPressure", e.RamPressure);
    lines.Numbers("FuelAirMixtureTable", e.FuelAirMixtureTable);
    if (std::array<double, 1> oil{e.OptimumOilTemp}; ReadCelsius(lines, "OptimumOilTemp", oil))
        e.OptimumOilTemp = oil[0];
    lines.Numbers("CombustionHeat", e.CombustionHeat);
    lines.Numbers("EngineSpeedHeat", e.EngineSpeedHeat);
    lines.Numbers("OilMinimumCooling", e.OilMinimumCooling);
    lines.Numbers("OilWaterHeatTransfer", e.OilWaterHeatTransfer);
    lines.Numbers("WaterMinimumCooling", e.WaterMinimumCooling);
    lines.Numbers("RadiatorCooling", e.RadiatorCooling);
}

void VehicleDefinition::Reader::ReadTorquePoint(KeywordFile& lines, std::vector<TorquePoint>& points) {
    TorquePoint point;
    if (!lines.Floats("RPMTorque", point.speed, point.closed, point.full) &&
        !lines.Floats("RPMBase", point.speed, point.closed, point.full, point.base1, point.base2))
        return;
    const double rpm = double(point.speed);
    point.speed *= radPerSecPerRpmF;
    if (points.size() == EngineDefinition::maxTorquePoints) {
        lines.Report("Too many RPM-torque points @ %f", rpm);
        return;
    }
    if (point.closed > point.full) lines.Report("RPM-torque brake > throttle @ %f", rpm);
    if (!points.empty() && points.back().speed >= point.speed)
        lines.Report("RPM-torque curve out of order @ %f", rpm);
    points.push_back(point);
}

#include "tyre/tirebrand.h"

#include "foundation/keywordfile.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "foundation/units.h"

namespace {

// Machines that play together compare checksums, so these seeds must be the same on all.
constexpr uint32_t checksumSeedA = 17, checksumSeedB = 41;

struct Group {
    std::string_view marker;
    std::array<bool, 4> wheels;
};
constexpr Group groups[] = {
    {"NONE:", {false, false, false, false}},      {"FRONTLEFT:", {true, false, false, false}},
    {"FRONTRIGHT:", {false, true, false, false}}, {"REARLEFT:", {false, false, true, false}},
    {"REARRIGHT:", {false, false, false, true}},  {"FRONT:", {true, true, false, false}},
    {"REAR:", {false, false, true, true}},        {"LEFT:", {true, false, true, false}},
    {"RIGHT:", {false, true, false, true}},       {"ALL:", {true, true, true, true}},
};

const Group* FindGroup(const KeywordFile& file) {
    const std::string_view text = file.Text();
    const std::string_view line = text.substr(0, text.find('"'));  // "ALL:" in a quoted name is no marker
    for (const Group& group : groups)
        if (line.find(group.marker) != std::string_view::npos) return &group;
    return nullptr;
}

void ReadCurveName(KeywordFile& file, std::string_view key, std::string& name, const TireBrand& brand) {
    if (!file.Quoted(key, name)) return;
    name.resize(std::min<size_t>(name.size(), 31));
    const bool known = std::any_of(brand.curves.begin(), brand.curves.end(),
                                   [&](const TireSlipCurve& c) { return TextEqualNoCase(c.Name, name); });
    if (!known) file.Report("Tire brand doesn't have curve name %s", name.c_str());
}

// Reads a key whose first value is an angle. The file gives it in degrees.
template <size_t count>
void ReadAngle(KeywordFile& file, std::string_view key, std::array<double, count>& values) {
    if (!TextEqualNoCase(file.Key(), key)) return;
    values[0] /= radiansPerDegree;
    file.Plain(key, values);
    values[0] *= radiansPerDegree;
}

void ReadWear(KeywordFile& file, TireParameters& p) {
    if (file.Plain("WearRate", p.WearRate)) p.WearRate *= 3.2;
    std::array<double, 8> half{};
    if (file.Plain("WearGrip", half)) {
        for (size_t i = 0; i < 8; ++i) {
            p.WearGrip[2 * i + 1] = half[i];
            p.WearGrip[2 * i] = ((i == 0 ? 1 : half[i - 1]) + half[i]) / 2;
        }
    }
    if (file.Plain("WearGrip1", half)) std::copy(half.begin(), half.end(), p.WearGrip.begin());
    if (file.Plain("WearGrip2", half)) std::copy(half.begin(), half.end(), p.WearGrip.begin() + 8);
}

void ReadTemperatureAndPressure(KeywordFile& file, TireParameters& p) {
    file.Plain("OptimumTemp", p.OptimumTemp);
    file.Plain("Temperatures", p.OptimumTemp, p.ReferenceTemp);
    file.Plain("OptimumPressure", p.OptimumPressureBase, p.OptimumPressureMult);
    file.Plain("OptimumPressureBase", p.OptimumPressureBase);
    file.Plain("OptimumPressureMult", p.OptimumPressureMult);
    std::array<double, 2> pair{};
    if (file.Plain("TempAndPressGrip", pair)) p.GripTempPress = {pair[0], pair[0], pair[1]};
    file.Plain("GripTempPress", p.GripTempPress);
}

void ReadParameters(KeywordFile& file, TireParameters& p, const TireBrand& brand) {
    if (file.Quoted("TGM", p.TgmFile)) p.TgmFile.resize(std::min<size_t>(p.TgmFile.size(), 127));
    const auto checkGrip = [&file](bool read, const double& lat, const double& lon) {
        if (read && !(lat > 0 && lon > 0)) file.Report("A tyre without grip holds no car on the road");
    };
    checkGrip(file.Plain("DryLatLong", p.DryLat, p.DryLong), p.DryLat, p.DryLong);
    checkGrip(file.Plain("WetLatLong", p.WetLat, p.WetLong), p.WetLat, p.WetLong);
    constexpr double largestRadius = 2;  // m
    if (file.Positive().Plain("Radius", p.Radius) && p.Radius > largestRadius)
        file.Report("Radius is %g m: is it given in metres?", p.Radius);
    if (file.Plain("RadiusRPM", p.RadiusRPM)) p.RadiusRPM *= rpmPerRadPerSec;
    file.Positive().Plain("Width", p.Width);
    file.Plain("SpringBase", p.SpringBase);
    file.Plain("SpringkPa", p.SpringkPa);
    file.Plain("Damper", p.Damper);
    file.Plain("SpeedEffects", p.SpeedEffects);
    file.Plain("LoadSensLat", p.LoadSensLat);
    file.Plain("LoadSensLong", p.LoadSensLong);
    if (file.Plain("LoadSens", p.LoadSensLat)) p.LoadSensLong = p.LoadSensLat;
    file.Positive().Plain("LatPeak", p.LatPeak);
    file.Positive().Plain("LongPeak", p.LongPeak);
    file.Plain("PneumaticTrail", p.PneumaticTrail);
    file.Plain("HeatBasePeak", p.HeatBase, p.HeatPeak);
    if (file.Plain("MinSpeed", p.MinSpeed))
        p.MinSpeed = p.MinSpeed > 0.1 ? std::min(p.MinSpeed, 3.4028234663852886e38) : 0.1;
    ReadAngle(file, "CamberLatLong", p.CamberLatLong);
    file.Plain("RollingResistance", p.RollingResistance);
    file.Plain("Heating", p.Heating);
    file.Plain("Transfer", p.Transfer);
    ReadAngle(file, "HeatDistrib", p.HeatDistrib);
    file.Plain("AirTreadRate", p.AirTreadRate);
    ReadWear(file, p);
    file.Plain("Softness", p.Softness);
    file.Plain("AIGripMult", p.AIGripMult);
    file.Plain("AIHeatRate", p.AIHeatRate);
    file.Plain("AIPitThreshold", p.AIPitThreshold);
    file.Plain("RoadGrooveGripEffect", p.RoadGrooveGripEffect);
    file.Plain("RoadMarbleGripEffect", p.RoadMarbleGripEffect);
    file.Plain("RoadDampnessGripEffect", p.RoadDampnessGripEffect);
    file.Plain("RoadWetnessGripEffect", p.RoadWetnessGripEffect);
    ReadTemperatureAndPressure(file, p);
    file.Plain("Rim", p.Rim);
    file.Plain("EffRollRadius", p.EffRollRadius);
    file.Plain("LoadedRadius", p.LoadedRadius);
    ReadCurveName(file, "LatCurve", p.LatCurve, brand);
    ReadCurveName(file, "BrakingCurve", p.BrakingCurve, brand);
    ReadCurveName(file, "TractiveCurve", p.TractiveCurve, brand);
}

}  // namespace

void TireLoadCurve::Set(double a, double b, double loadFactor) {
    if (!(loadFactor > 0)) TRACE(1, "Tire load factor should be positive");
    *this = {(a + b) / 2, (a - b) / 2, loadFactor, 1 / loadFactor};
}

void TireLoadCurveF::Set(float a, float b, float loadFactor) {
    if (!(loadFactor > 0)) TRACE(1, "Tire load factor should be positive");
    *this = {a, b - a, loadFactor, (b - a) / loadFactor};
}

void TireCompound::Read(KeywordFile& file, const TireBrand& brand) {
    *this = TireCompound();
    const Group* group = &groups[0];
    TireParameters parameters;
    const auto commit = [&] {
        for (size_t w = 0; w < wheels.size(); ++w)
            if (group->wheels[w]) wheels[w] = parameters;
        parameters.SetDefaults();  // the next group must not take over values from this one
    };
    while (file.NextKeyLine()) {
        file.Quoted("Name", Name);
        if (int wet = 0; file.Ints("WetWeather", wet)) WetWeather = wet != 0;
        if (const Group* next = FindGroup(file)) {
            commit();
            group = next;
        }
        ReadParameters(file, parameters, brand);
    }
    commit();

    double dry = 0, wet = 0, softness = 0;
    bool complete = true;
    for (const TireParameters& p : wheels) {
        dry += (p.DryLat + p.DryLong) / 8;
        wet += (p.WetLat + p.WetLong) / 8;
        softness += p.Softness / 4;
        complete = complete && !p.LatCurve.empty() && !p.BrakingCurve.empty() && !p.TractiveCurve.empty();
    }
    DryGrip = float(dry), WetGrip = float(wet);
    SoftnessRank = int(std::clamp(22.5 - 15 * softness, 7.0, 15.0));
    if (!complete)
        file.Report("Compound \"%s\" needs LatCurve, BrakingCurve and TractiveCurve at every wheel",
                    Name.c_str());
}

bool TireBrand::ReadFile(std::string_view path) {
    *this = TireBrand();
    Path = path;
    Name = UpperCase(StripExtension(GetPathFileName(path).substr(0, 63)));
    const std::optional<FileChecksum> checksum = ComputeFileChecksum(path, checksumSeedA, checksumSeedB);
    KeywordFile file;
    if (!checksum || !file.Open(path)) {
        TRACE(1, "Could not open %s", Path.c_str());
        return false;
    }
    Checksum = int32_t(checksum->whole);

    size_t curveCount = 0, compoundCount = 0;
    while (file.NextLine()) {
        if (file.Contains("[SLIPCURVE]"))
            ++curveCount;
        else if (file.Contains("[COMPOUND]"))
            ++compoundCount;
    }
    if (compoundCount == 0) TRACE(1, "No compounds found in %s", Path.c_str());
    curves.resize(curveCount);
    compounds.resize(compoundCount);

    // Curves first: the compounds name them. Each pass skips the sections of the other kind, up to the blank
    // line that ends a section.
    size_t curvesRead = 0, compoundsRead = 0;
    for (const bool readCurves : {true, false}) {
        file.Rewind();
        while (file.NextLine()) {
            const bool isCurve = file.Contains("[SLIPCURVE]");
            file.ReportIfCutOff();
            if (!isCurve && !file.Contains("[COMPOUND]")) continue;
            if (isCurve != readCurves) {
                file.SkipSection();
            } else if (isCurve) {
                curves[curvesRead++].Read(file);
            } else {
                compounds[compoundsRead++].Read(file, *this);
            }
        }
    }
    if (curvesRead != curveCount || compoundsRead != compoundCount)
        TRACE(1, "Bad syntax in file %s caused miscount", Path.c_str());
    return file.WereAllFinite();
}

const TireCompound* TireBrand::GetCompound(int index) const {
    if (index >= 0 && size_t(index) < compounds.size()) return &compounds[size_t(index)];
    TRACE(1, "Tire brand doesn't have compound index %d", index);
    return nullptr;
}

const TireSlipCurve* TireBrand::FindCurve(std::string_view name) const {
    for (const TireSlipCurve& curve : curves)
        if (TextEqualNoCase(curve.Name, name)) return &curve;
    TRACE(1, "Tire brand doesn't have curve name %s", std::string(name).c_str());
    return nullptr;
}

std::string TireBrand::GetTgmPath(const TireParameters& parameters) const {
    const bool named = !parameters.TgmFile.empty();
    std::string path = named ? std::string(StripToFolder(Path)) + parameters.TgmFile : Path;
    path = std::string(StripExtension(path)) + ".tgm";
    SmartFile file;
    return named || file.OpenRead(path) ? path : "";
}

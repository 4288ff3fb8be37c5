/*
 * Turns the lines of cockpit files into a CockpitInfo. A line is offered to all groups of keys in
 * turn, and the one it belongs to stores its values; two flags tell afterwards whether the key was
 * known and whether its values fitted. Upgrade lines go through the same reader after the file, so
 * they override it. IsCockpitLine takes the same path with a result that is thrown away, which
 * saves a second list of keys.
 */
#include "world/cockpit/cockpitinfo.h"

#include "foundation/keywordfile.h"
#include "foundation/text.h"
#include "foundation/units.h"
#include "foundation/unknownkey.h"
#include "vehicledata/upgrades/vehicleupgrades.h"
#include "world/cockpit/cockpitkeys.h"

namespace {

// In the order of info.gauges, as ReadLine pairs them by index. Each is the first part of several
// keys, such as "TachometerRange".
constexpr const char* gaugeNames[] = {"Speedometer", "Tachometer",   "WaterTemp", "OilTemp",
                                      "OilPressure", "FuelPressure", "FuelLevel"};
// In the order of info.readouts, for the same reason.
constexpr const char* readoutNames[] = {"Gears", "Speed", "RPM", "OilTempDigit", "WaterTempDigit",
                                        "Place", "Laps",  "LCD", "Aids"};
// In the order of info.rainFrames.
constexpr const char* rainKeys[] = {"LightRainTrans", "LightRainLoop", "HeavyRainTrans", "HeavyRainLoop"};

// One reader must serve all lines that belong to one cockpit: it remembers from line to line
// whether the camera target and the mirror have places of their own.
class CockpitReader {
  public:
    explicit CockpitReader(CockpitInfo& result) : info(result) {}

    void ReadFile(std::string_view fileName) {
        KeywordFile file;
        // A file that doesn't open leaves the values as they were.
        if (!file.Open(fileName)) return;
        const bool isVehicleFile = EndsWithNoCase(fileName, ".veh");  // unknown keys are no mistakes there
        while (file.NextLine()) {
            if (!ReadLine(file.Text()))
                file.Report("\"%s\" cannot be read and is ignored", file.Text().c_str());
            if (!known && !isVehicleFile) ReportUnknownKey(file.Name(), file.LineNumber(), file.Text());
        }
    }

    // A key counts as known even when its values are malformed. With a new reader, a line without
    // content is not known.
    bool Knows(std::string_view text) {
        ReadLine(text);
        return known;
    }

    // False for a known key with values that don't fit it.
    bool ReadLine(std::string_view text) {
        if (line.Normalize(text) != ConfigLine::content) return true;
        malformed = known = false;
        ReadPlaces();
        ReadMovingParts();
        ReadWipersAndRain();
        for (size_t i = 0; i < info.gauges.size(); ++i) ReadGauge(gaugeNames[i], info.gauges[i]);
        for (size_t i = 0; i < info.readouts.size(); ++i) ReadReadout(readoutNames[i], info.readouts[i]);
        Name("RPMLED", info.rpmLights);
        return !malformed;
    }

  private:
    void ReadPlaces() {
        // The eye point also places the camera target and the mirror until they have lines of
        // their own. An eye at (0, 0.6, 1) puts the mirror at (0, 0.51, 0.05).
        if (Vector("Eyepoint", info.eyePoint)) {
            if (!hasCameraTarget) info.cameraTarget = info.eyePoint;
            if (!hasMirrorPosition) info.mirrorPosition = info.eyePoint - Vec3(0, 0.09f, 0.95f);
        }
        // Once set, the flags stay set, so an "Eyepoint" further down no longer moves these two.
        // That makes the order of the lines irrelevant.
        hasCameraTarget |= Vector("CameraTarget", info.cameraTarget);
        hasMirrorPosition |= Vector("MirrorPos", info.mirrorPosition);
        Vector("TVOffset", info.tvOffset);
        Vector("MirrorNorm", info.mirrorNormal);
        Vector("FlowCenter", info.flowCentre);
        Vector("HeadMaxPos", info.headMaxPosition);
        Vector("HeadMaxOri", info.headMaxAngles);
        Flag("FrontWheelsInCockpit", info.frontWheelsInCockpit);
        Flag("BodySparks", info.bodySparks);
        Flag("RelativeTachometer", info.relativeTachometer);
        // Scaled only when this very line gave the value. Otherwise every other line would shrink
        // it again.
        if (Numbers("CockpitVibrationMag", 1, info.vibrationMagnitude)) info.vibrationMagnitude *= 0.0001f;
    }

    void ReadMovingParts() {
        Vector("SteeringWheelAxis", info.steeringWheelAxis);
        Numbers("SteeringDegreesPerFrame", 1, info.steeringDegreesPerFrame);
        Array("WheelOffsets", info.wheelOffsets);
        Numbers("WheelSpeedAnims", 1, info.wheelSpeedAnims);
        Array("WheelSpeedRPM", info.wheelSpeedRPM);
        Numbers("GraphicalTireCompounds", 1, info.graphicalTireCompounds);
        auto& [front, rear] = info.flaps;
        Vector("FrontFlapPosChange", front.position);
        Vector("RearFlapPosChange", rear.position);
        // Files give degrees. As above, the conversion may happen only on the line that was read.
        if (Vector("FrontFlapOriChange", front.angles)) front.angles *= radiansPerDegreeF;
        if (Vector("RearFlapOriChange", rear.angles)) rear.angles *= radiansPerDegreeF;
    }

    void ReadWipersAndRain() {
        const auto wipers = [&](std::string_view key, CockpitInfo::WiperValues& v) {
            // Four pairs, of which the first five numbers are required. The last three keep their
            // values when they are missing.
            Numbers(key, 5, v[0][0], v[0][1], v[1][0], v[1][1], v[2][0], v[2][1], v[3][0], v[3][1]);
        };
        wipers("WiperMeshRates", info.wiperMeshRates);
        wipers("WiperMeshAngles", info.wiperMeshAngles);
        wipers("WiperTexRates", info.wiperTexRates);
        for (size_t i = 0; i < info.rainFrames.size(); ++i) {
            RainFrames& frames = info.rainFrames[i];
            Numbers(rainKeys[i], 3, frames.first, frames.last, frames.mode);
        }
    }

    void ReadGauge(const std::string& name, GaugeInfo& gauge) {
        // A quick test that spares building the keys for most lines. "OilTempDigitFont" passes it
        // for the gauge "OilTemp" too, but the full keys below decide.
        if (!ContainsNoCase(line.Text(), name)) return;
        Numbers(name + "Range", 1, gauge.minimum, gauge.maximum, gauge.startAngle, gauge.endAngle);
        Array(name + "Needle", gauge.needleSize);
        Array(name + "Center", gauge.centre);
        Name(name + "Background", gauge.background);
        Name(name + "NeedleMap", gauge.needleMap);
        Name(name + "NeedlePeakMap", gauge.needlePeakMap);
        Flag(name + "Clockwise", gauge.clockwise);
    }

    void ReadReadout(const std::string& name, ReadoutInfo& readout) {
        if (!ContainsNoCase(line.Text(), name)) return;
        Name(name + "Font", readout.font);
        Name(name + "Background", readout.background);
        Array(name + "Scale", readout.scale);
        // Each step moves the colour up by 8 bits and adds a channel, so after four steps nothing
        // of the old one is left: 255, 16, 0, 0 gives 0xFF100000. Only the lowest byte of a number
        // counts.
        if (int a = 0, r = 0, g = 0, b = 0; Numbers(name + "AlphaColor", 4, a, r, g, b))
            for (const int channel : {a, r, g, b}) readout.color = readout.color << 8 | uint8_t(channel);
    }

    // --- values of the current line ---------------------------------------------------------------

    bool Has(std::string_view key) {
        std::string ignored;
        const bool has = line.ReadTextPair(key, ignored);
        // Only ever sets the flag, so that keys tried later don't undo a match.
        known |= has;
        return has;
    }

    // Reads as many values as there are outputs, or fewer, but at least `least`. A line with fewer than that
    // is malformed and changes no output.
    template <class... Outputs>
    bool Numbers(std::string_view key, size_t least, Outputs&... outputs) {
        if (!Has(key)) return false;
        constexpr double largest = 1e9;
        std::array<double, sizeof...(outputs)> values;
        // NAN marks what the line doesn't give. Comparing it is false, so the count below stops at
        // the first gap, and also at numbers of 1e9 or more. With `least` 3, two numbers count 2
        // and the line is malformed.
        values.fill(NAN);
        (void)std::apply([&](auto&... value) { return line.ReadDoubles(key, value...); }, values);
        if (std::isnan(values[0])) (void)line.ReadDoubles(key, values[0]);  // a number without parentheses
        size_t count = 0;
        while (count < values.size() && std::fabs(values[count]) < largest) ++count;
        if (count < least) {
            malformed = true;
            return false;
        }
        // Outputs past the count are assigned to themselves and so keep their defaults or earlier
        // values.
        size_t i = 0;
        ((outputs = i < count ? Outputs(values[i]) : outputs, ++i), ...);
        return true;
    }
    bool Vector(std::string_view key, Vec3& v) { return Numbers(key, 3, v.x, v.y, v.z); }
    void Flag(std::string_view key, bool& flag) { Numbers(key, 1, flag); }
    template <size_t count>
    void Array(std::string_view key, std::array<float, count>& values) {
        // Unlike with Numbers in general, all elements are required here.
        std::apply([&](auto&... value) { Numbers(key, count, value...); }, values);
    }
    void Name(std::string_view key, std::string& name) {
        constexpr size_t longest = 31;
        // Names are stored in capitals and cut after 31 characters.
        if (Has(key) && line.ReadQuoted(key, name)) name = UpperCase(name.substr(0, longest));
    }

    CockpitInfo& info;
    ConfigLine line;
    bool malformed = false, known = false;  // of the current line
    bool hasCameraTarget = false, hasMirrorPosition = false;
};

}  // namespace

bool IsCockpitLine(std::string_view text) {
    CockpitInfo ignored;
    return CockpitReader(ignored).Knows(text);
}

void CockpitInfo::Read(std::string_view fileName) { ReadWithUpgrades(fileName, nullptr, {}); }

void CockpitInfo::ReadWithUpgrades(std::string_view fileName, const VehicleUpgrades* upgrades,
                                   const UpgradeList& installed) {
    // Starts afresh, so nothing of a cockpit read earlier into this object remains.
    SetDefaults();
    // Also reads the upgrade lines below, so an "Eyepoint" from an upgrade leaves alone a mirror
    // that the file has placed.
    CockpitReader reader(*this);
    reader.ReadFile(fileName);
    if (!upgrades) return;
    for (const UpgradeType& type : upgrades->types) {
        const size_t level = size_t(installed.GetLevel(type.name));
        // Skips a level that the type doesn't have. A negative one becomes a huge size_t and is
        // skipped as well.
        if (level >= type.levels.size()) continue;
        for (const std::string& line : type.levels[level].cpitLines) reader.ReadLine(line);
    }
}

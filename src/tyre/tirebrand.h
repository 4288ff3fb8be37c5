// What a tyre brand file (.tbc) holds: slip curves, and compounds with the tyre's values at each wheel.
#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/units.h"

class KeywordFile;
class TireBrand;

// How much of its grip a tyre gives at a slip: 0 at rest, 1 at the peak slip, less beyond it.
class TireSlipCurve {
  public:
    std::string Name;
    double PeakPosition = 0;  // data points from the first one
    double DropoffFunction = 1;
    double DropoffScale = 0;

    // `slip` is not negative, `peakSlip` is the slip where the tyre grips best just now. A curve without data
    // gives 0.
    double Evaluate(double slip, double peakSlip) const {
        if (segments.empty()) return 0;
        const double u =
            slip <= peakSlip
                ? PeakPosition * slip / peakSlip
                : PeakPosition * (1 + (slip - peakSlip) * (DropoffFunction / peakSlip + DropoffScale));
        const size_t last = segments.size() - 1;
        return u >= 0 && u < double(last) ? segments[size_t(u)].At(u) : segments[last].d;
    }
    bool HasData() const { return !segments.empty(); }
    void Clear() { *this = TireSlipCurve(); }
    // Reads the section whose header the file has just passed.
    void Read(KeywordFile& file);

  private:
    struct Segment {  // a cubic in the position from the first data point
        double a = 0, b = 0, c = 0, d = 0;
        double At(double u) const { return ((a * u + b) * u + c) * u + d; }
    };
    void Build(const std::vector<double>& points, double step);

    std::vector<Segment> segments;
};

// The tyre's values at one wheel. Names are the keys of the file; angles in radians.
struct TireParameters {
    std::string TgmFile;  // file of the rigid-ring tyre
    double DryLat = 1.3, DryLong = 1.3, WetLat = 1.0, WetLong = 1.0;
    double Radius = 0.325;      // m
    double RadiusRPM = 4e-6;    // growth, m per rad/s
    double Width = 0.365;       // m
    double SpringBase = 50000;  // N/m
    double SpringkPa = 1000;    // N/m per kPa
    double Damper = 500;        // N s/m
    std::array<double, 2> SpeedEffects{};
    std::array<double, 3> LoadSensLat{-2e-5, 0.1, 45000};
    std::array<double, 3> LoadSensLong{-2e-5, 0.1, 45000};
    std::array<double, 3> LatPeak{0.1, 0.2, 30000};
    std::array<double, 3> LongPeak{0.1, 0.2, 30000};
    double PneumaticTrail = 0;
    double HeatBase = 0.15, HeatPeak = 0;
    double MinSpeed = 13;
    std::array<double, 3> CamberLatLong{0.04363323129985824, 0.1, 0};
    double RollingResistance = 1000;
    std::array<double, 2> Heating{0.487, 0.01};
    std::array<double, 3> Transfer{0.006, 0.004, 0.0001};
    std::array<double, 2> HeatDistrib{0.18, 36};
    double AirTreadRate = 0.005;
    double WearRate = 1.1904e-7;
    std::array<double, 16> WearGrip;  // grip left as the tread wears, in sixteenths
    double Softness = 0.5;
    double AIGripMult = 1, AIHeatRate = 6.6e-6, AIPitThreshold = 0.85;
    double RoadGrooveGripEffect = 0, RoadMarbleGripEffect = 0;
    double RoadDampnessGripEffect = 0, RoadWetnessGripEffect = 0;
    double OptimumTemp = 90, ReferenceTemp = 86.7;              // degrees Celsius
    double OptimumPressureBase = 139, OptimumPressureMult = 0;  // kPa, kPa per N
    std::array<double, 3> GripTempPress{0.9, 0.9, 0.6};
    std::array<double, 4> Rim{0, 750000, 7500, 3};  // radius, spring, damper, speed that gives sparks
    std::array<double, 4> EffRollRadius{};
    std::array<double, 5> LoadedRadius{};
    std::string LatCurve, BrakingCurve, TractiveCurve;  // names of slip curves

    TireParameters() {
        for (size_t i = 0; i < WearGrip.size(); ++i) WearGrip[i] = 1 - double(i + 1) * 0.01953125;
    }
    void SetDefaults() { *this = TireParameters(); }
    // N/m of the warm tyre at a pressure in kPa.
    double GetSpringRate(double pressure) const {
        return SpringBase +
               SpringkPa * pressure * (OptimumTemp + celsiusZero) / (ReferenceTemp + celsiusZero);
    }
};

class TireCompound {
  public:
    std::string Name;
    float DryGrip = 1, WetGrip = 1;  // means over the four wheels
    int SoftnessRank = 10;           // 7 soft to 15 hard
    bool WetWeather = false;
    std::array<TireParameters, 4> wheels;  // front left, front right, rear left, rear right

    // Reads the section whose header the file has just passed; the brand has its curves already.
    void Read(KeywordFile& file, const TireBrand& brand);
};

class TireBrand {
  public:
    std::string Name;  // the file's name in upper case, without extension
    std::string Path;
    std::string Qualifier;  // would tell brands of one name apart, but is always empty
    int32_t Checksum = -1;
    std::vector<TireSlipCurve> curves;
    std::vector<TireCompound> compounds;

    // False when the file cannot be opened, which leaves only the name and the path, or when a number in it
    // is not finite.
    bool ReadFile(std::string_view path);
    // None, with a trace line, when there is no such compound or curve.
    const TireCompound* GetCompound(int index) const;
    const TireSlipCurve* FindCurve(std::string_view name) const;
    // The path of a wheel's rigid-ring tyre file. It lies in the brand's folder, and has the name that the
    // compound gives, or else the brand's name. Empty when the compound gives no name and there is no such
    // file.
    std::string GetTgmPath(const TireParameters& parameters) const;
};

// A value that goes from a to b as the wheel load grows. Each of the two kinds of vehicle model has its own
// form of it.
struct TireLoadCurve {
    double Mid = 0, HalfRange = 0, LoadFactor = 0, InverseLoadFactor = 0;
    void Set(double a, double b, double loadFactor);
};
struct TireLoadCurveF {
    float Base = 0, Range = 0, LoadFactor = 0, RangePerLoad = 0;
    void Set(float a, float b, float loadFactor);
};

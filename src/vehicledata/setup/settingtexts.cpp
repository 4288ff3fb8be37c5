// How the garage shows the values of a setup.
#include <cmath>

#include "foundation/text.h"
#include "foundation/units.h"
#include "game/settings/plrfile.h"
#include "tyre/tiremanager.h"
#include "vehicledata/setup/garagesetup.h"
#include "vehicledata/setup/setupselection.h"

namespace {

constexpr size_t longestValue = 31;

// Factors from the garage's units to those that the player reads.
constexpr double psiPerKilopascal = 0.14503773773870307;
constexpr double poundsPerInchPerRate = 5.710147155067049;  // pounds per inch for one N/mm
constexpr double poundSecondsPerInch = 0.00571014715506705;
constexpr double inchesPerCentimeter = 0.39370078740157477;
constexpr double gallonsPerLitre = 0.26417203728418465;

enum DisplayFlags : uint32_t {
    plainRearWing = 1,
    plainRadiator = 2,
    toothCounts = 4,
    plainFenders = 0x80,
};

int Round(double value) { return int(std::lrint(value)); }
std::string Translated(const char* text) { return TranslateText(text); }
std::string NotAvailable() { return Translated("N/A"); }
std::string FormatShare(double share) { return FormatText("%4.1f:%4.1f", 100 - 100 * share, 100 * share); }

// The texts of one setup's values.
class ValueTexts {
  public:
    explicit ValueTexts(const GarageSetup& garageSetup) : setup(garageSetup) {}

    std::string OfWheel(int wheel, int k) const {
        const GarageParameter& p = setup.wheels[size_t(wheel)][size_t(k)];
        switch (k) {
            case GarageSetup::Camber:
                return Angle(1, p);
            case GarageSetup::Pressure:
                return Pressure(p.GetValue());
            case GarageSetup::RideHeight:
                return Length(p, wheel == 1 ? -0.5 : wheel == 2 ? 0.5 : 0);
            case GarageSetup::Packer:
            case GarageSetup::BrakeDisc:
                return Length(p);
            case GarageSetup::Spring:
                return Rate(p, false);
            case GarageSetup::SpringRubber:
                return Rate(p, true);
            case GarageSetup::BrakePad:
                return Number(p);
            default:
                return Damper(p);
        }
    }

    std::string OfCar(int k) const {
        using G = GarageSetup;
        const GarageParameter& p = setup.general[size_t(k)];
        const double value = p.GetValue();
        if (k >= G::Reverse && k <= G::Gear9) return Gear(p, k);
        if (k >= G::Pitstop1)
            return setup.general[G::NumPitstops].chosen > k - G::Pitstop1 ? Fuel(value, true)
                                                                          : NotAvailable();
        switch (k) {
            case G::Fuel:
                return Fuel(value, false);
            case G::FrontTireCompound:
            case G::RearTireCompound:
                return Compound(p);
            case G::FrontWheelTrack:
            case G::RearWheelTrack:
            case G::CGHeight:
                return Centimeters(value, 1);
            case G::CGRight:
            case G::CGRear:
            case G::RearBrake:
                return FormatShare(value);
            case G::Wedge:
                return FormatText("%.2f %s", value, Translated("turns").c_str());
            case G::FrontAntiSway:
            case G::RearAntiSway:
                return AntiSway(p, size_t(k - G::FrontAntiSway));
            case G::FrontToeIn:
            case G::RearToeIn:
                return Angle(2, p);
            case G::LeftFenderFlare:
            case G::RightFenderFlare:
                return Shows(plainFenders) ? Number(p) : Centimeters(value, 1);
            case G::LeftCaster:
            case G::RightCaster:
            case G::SteerLock:
                return Angle(1, p);
            case G::LeftTrackBar:
            case G::RightTrackBar:
            case G::Front3rdPacker:
            case G::Rear3rdPacker:
                return Length(p);
            case G::Front3rdSpring:
            case G::Rear3rdSpring:
                return Rate(p, false);
            case G::FW:
            case G::BrakeDuct:
            case G::DiffPreload:
            case G::EngineBoost:
                return Number(p);
            case G::RW:
                return Shows(plainRearWing)
                           ? Number(p)
                           : FormatText("%d %s", Round(value), setup.unitTexts[G::angleUnit].c_str());
            case G::Radiator:
                return Shows(plainRadiator) ? Number(p) : FormatText("%d%%", Round(100 - value));
            case G::BrakePressure:
            case G::HandfrontbrakePress:
            case G::HandbrakePress:
            case G::DiffPump:
            case G::DiffPower:
            case G::DiffCoast:
                return FormatText("%d%%", Round(100 * value));
            case G::RearSplit:
                return TorqueSplit(value);
            case G::RevLimit:
                return setup.RevLimitAvailable ? FormatThousands(Round(value * rpmPerRadPerSec))
                                               : NotAvailable();
            case G::EngineBrakingMap:
            case G::NumPitstops:
                return std::to_string(p.chosen);
            case G::FinalDrive:
                return FinalDrive(p);
            case G::RatioSet:
                return p.choices < 2 ? NotAvailable() : Number(p);
            default:
                return Damper(p);
        }
    }

  private:
    bool Shows(DisplayFlags flag) const { return setup.GarageDisplayFlags & flag; }
    const char* Unit(GarageSetup::UnitText unit) const { return setup.unitTexts[unit].c_str(); }
    static std::string Number(const GarageParameter& p) { return std::to_string(p.chosen + 1); }

    std::string Angle(int decimals, const GarageParameter& p) const {
        return FormatText("%.*f %s", decimals, p.GetValue() * degreesPerRadian, Unit(GarageSetup::angleUnit));
    }
    std::string Pressure(double kilopascal) const {
        const char* unit = Unit(GarageSetup::pressureUnit);
        return setup.imperialUnits ? FormatText("%.1f %s", kilopascal * psiPerKilopascal, unit)
                                   : FormatText("%d %s", Round(kilopascal), unit);
    }
    std::string Rate(const GarageParameter& p, bool detachable) const {
        const double rate = p.GetValue() * 0.001;
        if ((detachable && p.chosen == 0) || rate == 0) return Translated("Detached");
        return FormatText("%d %s", Round(setup.imperialUnits ? rate * poundsPerInchPerRate : rate),
                          Unit(GarageSetup::springUnit));
    }
    std::string Damper(const GarageParameter& p) const {
        if (playerFile->damperUnits == 0) return Number(p);
        const char* unit = Unit(GarageSetup::damperUnit);
        return setup.imperialUnits ? FormatText("%.1f %s", p.GetValue() * poundSecondsPerInch, unit)
                                   : FormatText("%d %s", Round(p.GetValue()), unit);
    }
    // A ride height is shown with the share of the wedge, which lifts one end of a diagonal and lowers the
    // other.
    std::string Length(const GarageParameter& p, double wedgeShare = 0) const {
        const double wedge = setup.GetValue(GarageSetup::Wedge) * setup.WedgePushrod;
        const double meters = p.GetValue() + wedgeShare * wedge;
        return setup.imperialUnits ? Centimeters(meters, 2) : Centimeters(meters, 1);
    }
    // Inches are shown with one decimal more.
    std::string Centimeters(double meters, int decimals) const {
        const double shown = meters * 100 * (setup.imperialUnits ? inchesPerCentimeter : 1);
        return FormatText("%.*f %s", decimals + setup.imperialUnits, shown, Unit(GarageSetup::lengthUnit));
    }
    std::string AntiSway(const GarageParameter& p, size_t axle) const {
        const bool mayBeNone = setup.AllowNoAntiSway[axle];
        if (setup.SpringBasedAntiSway[axle]) return Rate(p, mayBeNone);
        if ((mayBeNone && p.chosen == 0) || p.GetValue() == 0) return Translated("Detached");
        return Centimeters(p.GetValue(), 2);
    }

    std::string Fuel(double litres, bool pitstop) const {
        const int lapCount = ToWhole(setup.lapsPerFuel * litres);
        const std::string laps =
            setup.lapsPerFuel == 0
                ? "(" + NotAvailable() + ")"
                : FormatText("(%d%s)", lapCount, Translated(lapCount == 1 ? "lap" : "laps").c_str());
        const char* sign = pitstop && playerFile->relativeFuelStrategy && litres >= 0 ? "+" : "";
        const char* unit = Unit(GarageSetup::fuelUnit);
        return setup.imperialUnits
                   ? FormatText("%s%4.1f%s %s", sign, litres * gallonsPerLitre, unit, laps.c_str())
                   : FormatText("%s%d%s %s", sign, Round(litres), unit, laps.c_str());
    }
    std::string Compound(const GarageParameter& p) const {
        const TireBrand* brand = tireManager.FindBrand(setup.tireBrand, setup.tireQualifier);
        const TireCompound* compound = brand ? brand->GetCompound(p.chosen) : nullptr;
        return TranslateText(compound ? compound->Name : "Unknown");
    }
    static std::string TorqueSplit(double rear) {
        switch (GarageDefinition.WheelDrive) {
            case VehicleDefinition::fourWheelDrive:
                return FormatShare(rear);
            case VehicleDefinition::frontDrive:
                return "100.0: 0.0";
            default:
                return " 0.0:100.0";
        }
    }

    // Tooth counts stand in the choices' value texts.
    static int ReadTeeth(const GarageParameter& p, std::array<int, 4>& teeth) {
        if (size_t(p.chosen) >= p.specials.size()) return 0;
        return std::sscanf(p.specials[size_t(p.chosen)].value.c_str(), " %d , %d , %d , %d", &teeth[0],
                           &teeth[1], &teeth[2], &teeth[3]);
    }
    std::string FinalDrive(const GarageParameter& p) const {
        std::array<int, 4> t{0, 0, 1, 1};
        const int count = ReadTeeth(p, t);
        if (count != 2 && count != 4) return NotAvailable();
        if (Shows(toothCounts) || t[0] == 0 || t[2] == 0)
            return FormatText("%2d/%2d (%s %2d/%2d)", t[0], t[1], Translated("bevel").c_str(), t[2], t[3]);
        return FormatText("%.2f:1", double(t[1]) * t[3] / (double(t[2]) * t[0]));
    }
    std::string Gear(const GarageParameter& p, int k) const {
        std::array<int, 4> t{};
        if (!p.present || ReadTeeth(p, t) < 2) return NotAvailable();
        const double ratio = t[0] != 0 ? double(t[1]) / t[0] : 0, overall = std::fabs(setup.GetGearRatio(k));
        return Shows(toothCounts) ? FormatText("%2d/%2d (%.3f)", t[0], t[1], overall)
                                  : FormatText("%.2f (%.2f)", ratio, overall);
    }

    const GarageSetup& setup;
};

// Sets the text of a parameter's value. A name that the vehicle file has for the choice takes its place.
void Show(GarageParameter& parameter, std::string text) {
    if (size_t(parameter.chosen) < parameter.specials.size()) {
        const SpecialChoice& special = parameter.specials[size_t(parameter.chosen)];
        if (!special.prefix.empty() || !special.suffix.empty())
            text = special.prefix + TranslateText(special.suffix);
    }
    parameter.valueText = text.substr(0, longestValue);
}

}  // namespace

void GarageSetup::SetUnitTexts() {
    const auto unit = [](std::initializer_list<const char*> words) {
        std::string text;
        for (const char* word : words) text += (text.empty() ? "" : "/") + Translated(word);
        return text;
    };
    unitTexts[pressureUnit] = unit({imperialUnits ? "psi" : "kPa"});
    unitTexts[lengthUnit] = unit({imperialUnits ? "in" : "cm"});
    unitTexts[angleUnit] = unit({"deg"});
    unitTexts[springUnit] = imperialUnits ? unit({"lbs", "in"}) : unit({"N", "mm"});
    unitTexts[damperUnit] = imperialUnits ? unit({"lbs", "in", "s"}) : unit({"N", "m", "s"});
    unitTexts[fuelUnit] = unit({imperialUnits ? "gal" : "L"});
}

void GarageSetup::FormatGeneralValue(int k) { Show(general[size_t(k)], ValueTexts(*this).OfCar(k)); }
void GarageSetup::FormatWheelValue(int wheel, int k) {
    Show(wheels[size_t(wheel)][size_t(k)], ValueTexts(*this).OfWheel(wheel, k));
}
void GarageSetup::FormatAllValues() {
    for (int wheel = 0; wheel < 4; ++wheel)
        for (int k = 0; k < wheelCount; ++k) FormatWheelValue(wheel, k);
    for (int k = 0; k < generalCount; ++k) FormatGeneralValue(k);
}

std::string GarageSetup::GetTemperatureUnitText() const {
    return " " + Translated(imperialUnits ? "F." : "C.");
}

std::string GarageSetup::FormatTreadTemperatures(int wheel, int part) const {
    const auto shown = [this](float kelvin) {
        const double celsius = double(kelvin) - celsiusZero;
        return Round(imperialUnits ? (celsius + 40) * 1.8 - 40 : celsius);
    };
    const std::array<float, 3>& tread = readouts.wheels[size_t(wheel)].treadTemperatures;
    if (part < 3) return FormatText("%3d", shown(tread[size_t(part)]));
    return FormatText("%3d %3d %3d %s", shown(tread[0]), shown(tread[1]), shown(tread[2]),
                      imperialUnits ? "F." : "C.");
}

std::string GarageSetup::FormatTyrePressureReadout(int wheel) const {
    const double kilopascal = double(readouts.wheels[size_t(wheel)].pressure);
    return imperialUnits
               ? FormatText("%.1f %s", kilopascal * psiPerKilopascal, unitTexts[pressureUnit].c_str())
               : FormatText("%d %s", Round(kilopascal), unitTexts[pressureUnit].c_str());
}

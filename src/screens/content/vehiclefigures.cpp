#include "screens/content/vehiclefigures.h"

#include <cmath>
#include <numbers>

#include "content/career/career.h"
#include "content/catalogue/vehicleentry.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "vehicledata/definition/vehicledefinition.h"
#include "vehicledata/setup/garagesetup.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

struct Unit {
    double factor;
    const char* name;
};
struct Units {
    Unit metric, imperial;
};
constexpr Units massUnits{{1, "kg"}, {2.205375731937313, "lbs"}};
constexpr Units torqueUnits{{1, "Nm"}, {0.737562149320459, "ft-lbs"}};
constexpr Units powerUnits{{0.001, "kW"}, {0.001 * 1.3405, "hp"}};
constexpr double rpmPerRadian = 30 / std::numbers::pi;  // revolutions a minute at one radian a second

int Round(double value) {
    constexpr double largest = 2e9;
    return std::isnan(value) ? 0 : int(std::lround(std::clamp(value, -largest, largest)));
}

std::string Describe(double value, const Unit& unit) {
    return FormatThousands(Round(value * unit.factor)) + ' ' + TranslateText(unit.name);
}

std::string Describe(double value, const Units& units) {
    return Describe(value, playerFile->UsesImperialUnits() ? units.imperial : units.metric);
}

// --- from the career ------------------------------------------------------------------------------

std::string DescribeOdometer(const CareerVehicle& owned) {
    constexpr double milesPerKilometre = 0.621371192237334;
    const bool metric = playerFile->speedUnits;
    const int thousandths = metric ? owned.MetersDriven : Round(owned.MetersDriven * milesPerKilometre);
    return FormatText("%s.%d %s", FormatThousands(thousandths / 1000).c_str(), thousandths % 1000 / 100,
                      TranslateText(metric ? "km" : "miles").c_str());
}

constexpr struct {
    std::string_view name;
    std::string (*describe)(const CareerVehicle&);
} careerFigures[] = {
    {"odometer", DescribeOdometer},
    {"moneyspent", [](const CareerVehicle& owned) { return FormatThousands(owned.MoneySpent); }},
    {"sellingprice", [](const CareerVehicle& owned) { return FormatThousands(owned.SaleValue()); }}};

// --- from the physics -----------------------------------------------------------------------------

std::unique_ptr<VehicleDefinition> ReadUpgradedPhysics(const VehicleEntry& vehicle,
                                                       const CareerVehicle* owned) {
    const std::string copy = MakePath(Folder::userData, "~temp.hdv");
    const bool upgraded =
        vehicle.upgrades && vehicle.upgrades->WriteUpgradedFile(copy, owned ? owned->upgrades : UpgradeList(),
                                                                vehicle.physicsFile);
    auto definition = std::make_unique<VehicleDefinition>();
    const auto setup = std::make_unique<GarageSetup>();
    const bool read = definition->Read(upgraded ? copy : vehicle.physicsFile, *setup,
                                       VehicleDefinition::vehicleFile, vehicle.physicsFile);
    DeleteFileForced(copy);
    return read && definition->Mass > 0 ? std::move(definition) : nullptr;
}

// The greatest torque or power at whole hundreds of revolutions a minute.
std::string DescribePeak(const EngineDefinition& engine, bool power) {
    constexpr double step = 100 / rpmPerRadian;
    constexpr int mostSteps = 10000;  // whatever the file says
    double best = 0, bestSpeed = 0;
    for (int i = 0; i < mostSteps && i * step < engine.GetTopCurveSpeed(); ++i) {
        const double speed = i * step, value = engine.ComputeEngineTorque(speed).full * (power ? speed : 1);
        if (value > best) best = value, bestSpeed = speed;
    }
    return Describe(best, power ? powerUnits : torqueUnits) + " @ " +
           Describe(bestSpeed, Unit{rpmPerRadian, "RPM"});
}

constexpr struct {
    std::string_view name;
    std::string (*describe)(const VehicleDefinition&);
} physicsFigures[] = {
    {"mass", [](const VehicleDefinition& car) { return Describe(std::round(car.Mass), massUnits); }},
    {"torque", [](const VehicleDefinition& car) { return DescribePeak(car.engine, false); }},
    {"power", [](const VehicleDefinition& car) { return DescribePeak(car.engine, true); }}};

}  // namespace

std::string DescribeVehicleFigure(const VehicleEntry& vehicle, std::string_view figure) {
    const CareerVehicle* owned = career.FindVehicle(vehicle.file);
    for (const auto& [name, describe] : careerFigures)
        if (TextEqualNoCase(name, figure)) return owned ? describe(*owned) : TranslateText("N/A");
    for (const auto& [name, describe] : physicsFigures) {
        if (!TextEqualNoCase(name, figure)) continue;
        const std::unique_ptr<VehicleDefinition> definition = ReadUpgradedPhysics(vehicle, owned);
        return definition ? describe(*definition) : TranslateText("N/A");
    }
    return {};
}

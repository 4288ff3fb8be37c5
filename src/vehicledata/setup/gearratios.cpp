// The ratios of a setup's gears, and the top speed that each gear gives.
#include "tyre/tiremanager.h"
#include "vehicledata/definition/vehicledefinition.h"
#include "vehicledata/setup/garagesetup.h"

namespace {

// Reads the first numbers of a text like "13, 34", and gives how many there are.
int ReadNumbers(const std::string& text, std::array<int, 4>& numbers) {
    return std::sscanf(text.c_str(), " %d , %d , %d , %d", &numbers[0], &numbers[1], &numbers[2],
                       &numbers[3]);
}

const std::string* GetChosenValue(const GarageParameter& parameter) {
    const size_t chosen = size_t(parameter.chosen);
    return chosen < parameter.specials.size() ? &parameter.specials[chosen].value : nullptr;
}

}  // namespace

void GarageSetup::LoadGearFile(std::string_view fileName) {
    gearTable.Read(fileName);
    general[FinalDrive].SetChoices(int(gearTable.finalDrives.size()));
    for (int k = Reverse; k <= Gear9; ++k) general[size_t(k)].SetChoices(int(gearTable.gears.size()));
}

double GarageSetup::GetFinalDriveRatio() const {
    const std::string* value = GetChosenValue(general[FinalDrive]);
    std::array<int, 4> teeth{0, 0, 1, 1};
    const int count = value ? ReadNumbers(*value, teeth) : 0;
    if (count != 2 && count != 4) return 0;
    const double divisor = double(teeth[0]) * teeth[2];
    return divisor != 0 ? double(teeth[1]) * teeth[3] / divisor : 0;
}

double GarageSetup::GetGearRatio(int k) const {
    const std::string* value = GetChosenValue(general[size_t(k)]);
    std::array<int, 4> teeth{};
    if (!value || ReadNumbers(*value, teeth) < 2 || teeth[0] == 0) return 0;
    const double ratio = double(teeth[1]) / teeth[0] * GetFinalDriveRatio();
    return k == Reverse ? -ratio : ratio;
}

int GarageSetup::CountForwardGears() const {
    int count = 0;
    while (count < 9 && general[size_t(Gear1 + count)].present) ++count;
    return count;
}

double GarageSetup::GetGearTopSpeed(int gear, const VehicleDefinition& definition) const {
    const double ratio = GetGearRatio(Gear1 + gear);
    const TireBrand* brand = tireManager.FindBrand(tireBrand, tireQualifier);
    const TireCompound* front = brand ? brand->GetCompound(general[FrontTireCompound].chosen) : nullptr;
    const TireCompound* rear = brand ? brand->GetCompound(general[RearTireCompound].chosen) : nullptr;
    if (!front || !rear || ratio == 0) return 0;
    const double frontRadius = front->wheels[0].Radius, rearRadius = rear->wheels[2].Radius;
    const double radius = definition.WheelDrive == VehicleDefinition::rearDrive ? rearRadius
                          : definition.WheelDrive == VehicleDefinition::fourWheelDrive
                              ? (frontRadius + rearRadius) / 2
                              : frontRadius;
    if (!(radius > 0)) return 0;
    const GarageParameter& revLimit = general[RevLimit];
    const std::array<double, 2>& upshift = definition.UpshiftAlgorithm;
    const double engineSpeed =
        upshift[1] > 0 ? upshift[1] + revLimit.GetValue() - revLimit.min : revLimit.GetValue() * upshift[0];
    constexpr double loadedShare = 0.98;  // of the radius, under the car's weight
    return engineSpeed / ratio * radius * loadedShare;
}

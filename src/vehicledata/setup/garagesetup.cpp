#include "vehicledata/setup/garagesetup.h"

#include <cmath>

#include "tyre/tiremanager.h"
#include "vehicledata/definition/vehicledefinition.h"

GarageSetup PlayerGarageSetup;

namespace {

bool IsFuelOrTire(int k) {
    return k == GarageSetup::Fuel || k == GarageSetup::FrontTireCompound ||
           k == GarageSetup::RearTireCompound || k >= GarageSetup::NumPitstops;
}

// The first numbers of a text like "13, 34"; how many there are.
int ReadNumbers(const std::string& text, std::array<int, 4>& numbers) {
    return std::sscanf(text.c_str(), " %d , %d , %d , %d", &numbers[0], &numbers[1], &numbers[2],
                       &numbers[3]);
}

const std::string* GetChosenValue(const GarageParameter& parameter) {
    const size_t chosen = size_t(parameter.chosen);
    return chosen < parameter.specials.size() ? &parameter.specials[chosen].value : nullptr;
}

}  // namespace

void GarageSetup::Reset() {
    for (auto& wheel : wheels) wheel.fill({});
    general.fill({});
    general[RearSplit].min = 0.5;
    modified = false;
    notes.clear(), tireBrand.clear(), tireQualifier.clear();
    gearTable.Clear();
    RevLimitAvailable = true;
    ApplySlowToFastDampers = false, LimitFastDampers = true;
    SpringBasedAntiSway = AllowNoAntiSway = {};
    GarageDisplayFlags = 0, Rules = 0;
    lapsPerFuel = WedgePushrod = 0;
    pitParams.SetDefaults();
    custom = symmetric = true;
    estimateLabels = estimates = {};
    sliders.fill(0.5f);
    readouts = {};
    SetUnitTexts();
}

void GarageSetup::SetTireBrand(std::string_view name, std::string_view qualifier) {
    tireBrand = name;
    tireQualifier = qualifier;
}

void GarageSetup::MakeCurrentDefault() {
    for (int i = 0; i < parameterCount; ++i) GetParameter(i).defaultChoice = GetParameter(i).chosen;
}

void GarageSetup::RevertPlayerSetup() {
    for (int i = 0; i < parameterCount; ++i) GetParameter(i).chosen = GetParameter(i).defaultChoice;
    sliders.fill(0.5f);
    modified = false;
}

bool GarageSetup::CopyIfSameRange(const GarageParameter& from, GarageParameter& to) {
    if (from.choices != to.choices || from.chosen == to.chosen) return false;
    to.chosen = from.chosen;
    custom = modified = true;
    return true;
}

void GarageSetup::SetWheelValue(int index, int wheel, int k) {
    GarageParameter& parameter = wheels[size_t(wheel)][size_t(k)];
    const int old = parameter.chosen;
    parameter.Choose(index);
    if (symmetric) {
        ApplyRules(wheel, k);
        CopyIfSameRange(parameter, wheels[size_t(wheel ^ 1)][size_t(k)]);
    }
    ApplyRules(wheel, k);
    if (parameter.chosen != old) custom = modified = true;
}

void GarageSetup::SetValue(int index, int k) {
    GarageParameter& parameter = general[size_t(k)];
    const int old = parameter.chosen;
    parameter.Choose(index);
    if (symmetric) {
        ApplyRules(anyWheel, k);
        for (const General left : {LeftFenderFlare, LeftCaster, LeftTrackBar}) {
            GarageParameter &a = general[left], &b = general[size_t(left) + 1];
            if (left == k)
                CopyIfSameRange(a, b);
            else
                CopyIfSameRange(b, a);
        }
    }
    ApplyRules(anyWheel, k);
    if (parameter.chosen == old) return;
    modified = true;
    if (!IsFuelOrTire(k)) custom = true;
}

bool GarageSetup::CanChange(int wheel, int k) {
    std::array<int, parameterCount> remembered;
    for (int i = 0; i < parameterCount; ++i) remembered[size_t(i)] = GetParameter(i).chosen;
    const bool wasModified = modified, wasCustom = custom;
    const auto restore = [&] {
        for (int i = 0; i < parameterCount; ++i) GetParameter(i).chosen = remembered[size_t(i)];
        modified = wasModified, custom = wasCustom;
    };

    const bool general = wheel == anyWheel;
    const GarageParameter& parameter = GetParameter(general ? 4 * wheelCount + k : wheel * wheelCount + k);
    const int chosen = parameter.chosen;
    const bool compound = general && (k == FrontTireCompound || k == RearTireCompound);
    const int first = compound ? 0 : std::max(chosen - 1, 0);
    const int last = compound ? parameter.choices - 1 : std::min(chosen + 1, parameter.choices - 1);
    bool accepted = false;
    for (int index = first; index <= last && !accepted; ++index) {
        if (index == chosen) continue;
        if (general)
            SetValue(index, k);
        else
            SetWheelValue(index, wheel, k);
        accepted = parameter.chosen != chosen;
        restore();
    }
    return accepted;
}

// --- gears ----------------------------------------------------------------------------------------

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

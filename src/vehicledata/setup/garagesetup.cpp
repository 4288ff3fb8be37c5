#include "vehicledata/setup/garagesetup.h"

#include "tyre/tiremanager.h"

GarageSetup PlayerGarageSetup;

namespace {

bool IsFuelOrTire(int k) {
    return k == GarageSetup::Fuel || k == GarageSetup::FrontTireCompound ||
           k == GarageSetup::RearTireCompound || k >= GarageSetup::NumPitstops;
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

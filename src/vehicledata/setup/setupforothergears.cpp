// Fits a setup that was made for another number of gears to the gears of the car.
#include "vehicledata/definition/vehiclereader.h"

// Spreads the choices for the first `settingCount` gears over all gears of the car.
void VehicleDefinition::Reader::SpreadGears(int settingCount) {
    const int gears = car.ForwardGears;
    if (gears < 2 || settingCount < 2 || settingCount == gears) return;
    std::array<int, mostGears> given;
    for (int g = 0; g < settingCount; ++g)
        given[size_t(g)] = setup.general[size_t(GarageSetup::Gear1 + g)].chosen;
    for (int g = 0; g < gears; ++g) {
        const float position = float(g) * float(settingCount - 1) / float(gears - 1);
        const int lower = std::min(int(position), settingCount - 2);
        const int a = given[size_t(lower)], b = given[size_t(lower) + 1];
        const int choice = int(float(a) + (position - float(lower)) * float(b - a) + 0.5f);
        GarageParameter& gear = setup.general[size_t(GarageSetup::Gear1 + g)];
        if (choice >= 0 && choice < gear.choices) gear.chosen = choice;
    }
}

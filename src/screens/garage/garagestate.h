// What the widgets of the garage share, beside the setup that they edit (`PlayerGarageSetup`).
#pragma once

#include <optional>
#include <string>

#include "vehicledata/setup/garagesetup.h"
#include "vehicledata/setup/setupselection.h"

// A parameter of the setup, of one wheel or of the whole car.
struct SetupParameter {
    int wheel = GarageSetup::anyWheel, index = 0;

    bool IsGeneral() const { return wheel == GarageSetup::anyWheel; }
    GarageParameter& In(GarageSetup& setup) const {
        return IsGeneral() ? setup.general[size_t(index)] : setup.wheels[size_t(wheel)][size_t(index)];
    }
    const std::string& FormatIn(GarageSetup& setup) const {
        IsGeneral() ? setup.FormatGeneralValue(index) : setup.FormatWheelValue(wheel, index);
        return In(setup).valueText;
    }
};

struct GarageState {
    GarageSetup comparison;   // the setup to compare with; only its texts are shown
    std::string comparedCar;  // the car that `comparison` is for; with another car it is not shown
    std::optional<SetupParameter> focused;  // the parameter to plot, until the graph has drawn it
    std::string saveName;
    float chartScale = 1;  // of the speeds in the gear chart

    bool IsComparing() const { return !comparedCar.empty() && comparedCar == GarageDefinition.fileName; }
};
inline GarageState garageState;

// Whether parc ferme, or a host that imposes its setup, forbids some of the changes.
inline bool IsSetupRestricted() {
    return setupSelection.ImposedSetupFreeSettings != SetupSelection::everythingFree;
}

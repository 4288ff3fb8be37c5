// The car of the example mod, read from its sources.
#pragma once

#include <string>
#include <string_view>

#include "platform/system.h"
#include "support/paths.h"
#include "tyre/tiremanager.h"
#include "vehicledata/definition/vehicledefinition.h"

inline std::string ExampleCarFile(std::string_view name) {
    return platform::ProgramPath(SourceFolder() + "/example/content/Forgeyard/Vehicles/Wren/") +
           std::string(name);
}

struct ExampleCar {
    GarageSetup setup;
    VehicleDefinition definition;
    bool isRead;

    ExampleCar() {
        // `tireManager` is shared, so brands of an earlier car are cleared before this car's are
        // loaded.
        tireManager.Clear();
        tireManager.LoadBrandFile(ExampleCarFile("wren.tbc"));
        // A failure does not throw: a test has to look at `isRead`. The default is taken from
        // `setup` after the reading has had it.
        isRead = definition.Read(ExampleCarFile("wren.hdv"), setup);
        setup.MakeCurrentDefault();
    }
};

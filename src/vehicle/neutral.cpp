// Answers for what is not built yet: the pieces that stand here are missing.
#include "vehicle/prototype/protovehicle.h"

std::unique_ptr<AdvancedVehicleModelBase> CreateProtoVehicle() {
    return std::make_unique<AdvancedVehicleModelBase>();
}

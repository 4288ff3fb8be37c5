// The multibody prototype: a vehicle model that is described body by body.
#pragma once

#include <memory>

#include "vehicle/advancedvehiclemodelbase.h"

[[nodiscard]] std::unique_ptr<AdvancedVehicleModelBase> CreateProtoVehicle();

// Answers for what is not built yet: the pieces that stand here are missing.
#include "vehicledata/garagesetup.h"
#include "vehicledata/safetycar.h"

void SafetyCar::Deploy(bool) {}
void SafetyCar::SetDeployed(bool) {}
void GarageSetup::SetUnitTexts() {}
void SafetyCar::SetDeployedQuiet(bool) {}
void SafetyCar::CountLap() {}

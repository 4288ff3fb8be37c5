// Answers for what is not built yet: the pieces that stand here are missing.
#include "vehicledata/safetycar.h"

void SafetyCar::Deploy(bool) {}
void SafetyCar::SetDeployed(bool) {}
void SafetyCar::SetDeployedQuiet(bool) {}
void SafetyCar::CountLap() {}

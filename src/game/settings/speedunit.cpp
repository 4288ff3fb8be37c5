#include "game/settings/speedunit.h"

#include "game/settings/plrfile.h"

const SpeedUnit& GetSpeedUnit() { return playerFile->speedUnits ? kilometersPerHour : milesPerHour; }

// What a host keeps of the drivers who have left, for the grid and the results.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "game/vehicleslot.h"
#include "racecontrol/vehiclescoring.h"

struct DepartedDriver {
    std::string name, vehicleFile;
    uint16_t id = 0;
    UpgradeCode upgradeCode{};
    bool serverScored = true;
    bool active = true;  // has not come back since
    WeekendResults weekend;
    float penaltyMass = 0;  // kg
    std::optional<GameEvent> parcFerme;

    // The session that the driver left. The members after it tell how his vehicle stood there.
    int32_t session = 0;
    int32_t finishStatus = runningVehicle, place = 0;
    float bestLap = -1, finishTime = 0;  // s
    VehicleScoring::Score score{};
    std::vector<LapRecord> lapRecords;

    static DepartedDriver Of(const VehicleSlot& slot);
    void ReturnTo(VehicleSlot& slot);  // he has come back, and gets what he had; in a race not his laps
};

inline std::vector<DepartedDriver> departedDrivers;  // the oldest first

void RecordDeparture(const VehicleSlot& slot);
void WelcomeBack(VehicleSlot& slot, int node);
// Whether the departed driver sits in this slot again: the loss of his connection may be noticed only when he
// is back already, in another vehicle.
[[nodiscard]] bool IsHeBack(const DepartedDriver& departed, const VehicleSlot& slot);

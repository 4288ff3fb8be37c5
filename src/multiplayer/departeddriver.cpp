#include "multiplayer/departeddriver.h"

#include "game/game.h"

DepartedDriver DepartedDriver::Of(const VehicleSlot& slot) {
    const VehicleScoring& scoring = *slot.scoring;
    DepartedDriver driver;
    driver.name = slot.GetDriverName();
    driver.vehicleFile = slot.vehicleFile;
    driver.id = slot.drivers[size_t(slot.currentDriver)].id;
    driver.upgradeCode = slot.GetUpgradeCode();
    driver.serverScored = scoring.serverScored;
    driver.weekend = scoring.weekend;
    driver.penaltyMass = slot.penaltyMass;

    driver.session = game->GetSession();
    driver.finishStatus = scoring.finishStatus;
    driver.place = scoring.place;
    driver.bestLap = scoring.bestLap;
    driver.finishTime = scoring.finishTime;
    driver.score = scoring.PackScore();
    const auto laps = std::clamp<ptrdiff_t>(scoring.laps, 0, std::ssize(scoring.lapRecords));
    driver.lapRecords.assign(scoring.lapRecords.begin(), scoring.lapRecords.begin() + laps);
    return driver;
}

void DepartedDriver::ReturnTo(VehicleSlot& slot) {
    VehicleScoring& scoring = *slot.scoring;
    active = false;
    if (session == game->GetSession() && !game->IsRaceSession()) {
        scoring.UnpackScore(score);
        std::copy_n(lapRecords.begin(), std::min(lapRecords.size(), scoring.lapRecords.size()),
                    scoring.lapRecords.begin());
    }
    scoring.serverScored = serverScored;
    scoring.weekend = weekend;
    slot.SetPenaltyMass(penaltyMass);
}

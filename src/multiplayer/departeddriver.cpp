#include "multiplayer/departeddriver.h"

#include <ranges>

#include "game/game.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/consistency.h"
#include "multiplayer/rules/sharedsetups.h"
#include "multiplayer/session/admission.h"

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

void RecordDeparture(const VehicleSlot& slot) {
    constexpr size_t mostKept = 1000;  // however often somebody comes and goes
    if (departedDrivers.size() >= mostKept) departedDrivers.erase(departedDrivers.begin());
    departedDrivers.push_back(DepartedDriver::Of(slot));
    // While a session begins, the vehicle still has its score of the session before, which must not count
    // here.
    constexpr int32_t noSession = -1;
    if (game->GetState() == GameState::Restart) departedDrivers.back().session = noSession;
    departedDrivers.back().parcFerme = std::exchange(netComm->setups->slotParcFerme[size_t(slot.index)], {});
    netComm->consistency->ForgetSlot(slot.index);
}

void WelcomeBack(VehicleSlot& slot, int node) {
    for (DepartedDriver& departed : departedDrivers | std::views::reverse) {
        if (!departed.active || departed.id != slot.drivers[0].id || departed.name != slot.GetDriverName())
            continue;
        departed.ReturnTo(slot);
        Admission::SendScore(slot, noNode);
        netComm->setups->slotParcFerme[size_t(slot.index)] = departed.parcFerme;
        return netComm->setups->SendStoredParcFerme(slot.index, node);
    }
}

bool IsHeBack(const DepartedDriver& departed, const VehicleSlot& slot) {
    return slot.IsInUse() && slot.scoring->laps <= 0 && slot.drivers[0].id == departed.id &&
           slot.GetDriverName() == departed.name;
}

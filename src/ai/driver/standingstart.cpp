// A standing start: how an AI driver revs on the grid, how long it takes to react to the green light, and
// how it sets off.
#include "ai/driver/driving.h"
#include "ai/path/aidatabase.h"
#include "foundation/random.h"
#include "game/game.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"

namespace {

using enum DriverState;

void StartRace(AIDriver& driver) {
    driver.StartRacing();
    if (driver.slot->pitState->inPitLane) return;  // a car in the pits has its route already
    driver.SetRouteId(DriverRoute::mainPath);
    driver.route.gridPathWaypoint = nullptr;
    if (driver.line.drivingLineCount >= 2)
        driver.ChooseStartLine();
    else
        driver.SetDrivingLine(driver.talent.drivingLine);
    driver.start.beforeFirstLine = true;
    driver.start.startDelayDistance = NextRandomUnit() * 2 * aiDatabase->StartingStretch;
    driver.ResetLateralOffset();
    driver.line.lineChoiceEarliest = driver.driverClock + float(RunTimeRandom() % 500) * 0.02f;
    // Every fourth driver begins as if all other cars had just been beside it, so the sides on which cars are
    // near count as taken.
    if (driver.slot->index % 4 == 0)
        for (OpponentRecord& record : driver.traffic.opponents) record.alongside = true;
    driver.SetState(racing);
}

float BlipThrottle(DriverStart& start, float now) {
    if (now > start.blipEnd) {
        const float chance = float(RunTimeRandom() % 100);
        start.blipRising = !start.blipRising;
        start.blipStart = now;
        start.blipEnd = now + (start.blipRising ? chance * 0.01f : 1 + chance * 0.02f);
    }
    constexpr float steps = 25;
    const float step = std::floor(steps * std::min(1.0f, now - start.blipStart));
    return std::sin(0.05f * (start.blipRising ? step : steps - step));
}

}  // namespace

bool OnGreen(AIDriver& driver) {
    if (!driver.slot->scoring->IsRunning()) return true;  // the car is back in its garage for good
    if (game->IsRaceSession()) {
        if (driver.driverClock < steward->times.phaseStart + 0.75f * driver.talent.startSkill) return false;
        StartRace(driver);
    } else if (game->GetSession() == SessionNumber::testDay && driver.StartTrackLearning()) {
        driver.LeavePit();
    } else if (driver.slot->IsPlayer()) {
        driver.Reset();
    } else {
        driver.SetState(tryingToLeaveGarage);
    }
    return true;
}

void RevOnGrid(AIDriver& driver) {
    Vehicle& car = driver.GetVehicle();
    car.ShiftToGear(0);
    const float readyAfter = float(driver.slot->index % 8) * 2 / 7 + 2.5f;  // s
    if (driver.driverClock - readyAfter > steward->times.countdownStart) {
        const Vehicle::ShiftPoints points = car.GetShiftPoints();
        driver.controls.throttleOut =
            std::clamp(((points.up + points.down) / 2 - points.speed) * 0.004f + 0.5f, 0.0f, 1.0f);
    } else {
        driver.controls.throttleOut = BlipThrottle(driver.start, driver.driverClock);
    }
}

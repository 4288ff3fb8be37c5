// A session for the tests of rules and pits, with a careful driver in the player's car.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "support/session.h"
#include "support/testinput.h"
#include "vehicle/vehicle.h"

using Rules = std::vector<std::pair<std::string, std::string>>;

class RuleSession : public Session {
  public:
    // Nothing breaks, no yellows are thrown, disqualifications take effect, and the player starts last.
    explicit RuleSession(const Rules& rules = {}, uint32_t seed = 1);
    void SetRules(const Rules& rules);  // in place of the mod's own

    int32_t startType = StartType::standing;
    void LoadRace(int opponents, int laps) { LoadSession(SessionNumber::race, opponents, laps); }
    void StartRace(int opponents, int laps);  // up to the green light; the pit exit is open
    void LoadSession(int32_t number, int opponents = 0, int laps = 9);

    VehicleScoring& Scoring(int i = 0) const { return *Slot(i).scoring; }
    VehiclePitState& Pit(int i = 0) const { return *Slot(i).pitState; }

    // --- the player's driver: follows the path with wheel and pedals ---
    struct Orders {
        float speed = 0;   // m/s
        float offset = 0;  // m right of the path's middle
        bool pitLane = false, stopInStall = false;
    } orders;
    // Puts the car onto the main path, that many metres beyond the finish line and already at that speed. A
    // negative speed drives the wrong way round.
    void Put(float lapDistance, float speed, int slot = 0);
    // Drives from before the pit entry until the car stands in its stall. `DriveThroughPits` begins there as
    // well, and ends like `LeavePits` when the car has left the pit lane. All return false when it takes too
    // long.
    [[nodiscard]] bool DriveToStall();
    [[nodiscard]] bool DriveThroughPits(bool stop, float speed = 16);
    [[nodiscard]] bool LeavePits();

    // --- laps without driving ---
    float lapClock = 0;  // s, when the player last crossed the finish line
    // The car crosses all three timing lines in order, the finish line at that time.
    void CrossLines(float finishTime, int slot = 0);
    void Lap(float seconds = 60) { CrossLines(lapClock += seconds); }

  private:
    void Drive();
    std::optional<TestWheel> wheel;
};

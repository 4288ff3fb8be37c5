// The rest of a session without driving it: the AI drivers' laps are drawn by lot around their expected lap
// times, with accidents and failures. The simulation thread must be held meanwhile.
#pragma once

#include <array>
#include <cstdint>

#include "game/vehicleslot.h"

class SessionSimulation {
  public:
    static constexpr float stepLength = 45;  // s

    // True while another one is needed. The session's end is given in simulation time.
    [[nodiscard]] bool Step(float sessionEnd);

    enum Incident { none, accident, failure };
    static float DrawLapTime(const VehicleSlot& slot, float expectedLapTime);
    static void MoveUpAfterLap(VehicleSlot& slot);

  private:
    struct Lap {
        float expected = -1;  // s; not above 0: the slot takes no part
        float time = -1;      // s that this one will take; -1 none drawn yet
        float clock = 0;      // s spent on it
    };

    void SetUp(float sessionEnd);
    bool IsEligible(const VehicleSlot& slot) const;
    Incident CheckIncident(const VehicleSlot& slot) const;
    void CompleteLap(VehicleSlot& slot, const Lap& lap) const;
    void Finish();

    std::array<Lap, VehicleSlot::fieldCount> laps;
    bool isSetUp = false, failuresOn = true;
    float failureFactor = 1;
    float time = 0, endTime = 0;  // s of simulation time
    int32_t lapLimit = 10;
};

// The rest of a session without driving it: each AI driver goes on from where he is, with laps drawn by lot
// around the time that he takes for one at his pace, with stops for fuel, accidents and failures. The
// simulation thread must be held meanwhile.
#pragma once

#include <array>
#include <cstdint>

#include "game/vehicleslot.h"

class SessionSimulation {
  public:
    static constexpr float stepLength = 45;  // s

    explicit SessionSimulation(float sessionEnd);  // in simulation time
    [[nodiscard]] bool Step();                     // true while another one is needed

    enum Incident { none, accident, failure };
    static float DrawLapTime(const VehicleSlot& slot, float expectedLapTime);
    static void MoveUpAfterLap(VehicleSlot& slot);

  private:
    struct Lap {
        float expected = -1;  // s; not above 0: the slot takes no part
        float time = 0;       // s that this one takes; outside races the timed one of a run
        float end = 0;        // s of simulation time
        float fuel = 0;       // l, at its beginning; in races only
        int32_t crossings = 1;  // of the finish line that it adds, outside races with the ways out and in
    };

    void BeginLap(const VehicleSlot& slot, Lap& lap, float moment);
    void GoOnFromHere(const VehicleSlot& slot, Lap& lap);
    void GoOnWithRun(const VehicleSlot& slot, Lap& lap);
    bool IsEligible(const VehicleSlot& slot) const;
    void StopForFuel(VehicleSlot& slot, Lap& lap) const;
    VehicleSlot* FindNextAtLine() const;
    void EndLap(VehicleSlot& slot);
    bool IsAtFlag(const VehicleSlot& slot, float moment) const;
    Incident CheckIncident(const VehicleSlot& slot) const;
    void CompleteLap(VehicleSlot& slot, const Lap& lap) const;
    void Finish();

    std::array<Lap, VehicleSlot::fieldCount> laps;
    bool failuresOn = true;
    float failureFactor = 1;
    float time, endTime;  // s of simulation time
    int32_t lapLimit = 10;
};

// Works out the rest of a session without driving it. Each AI driver goes on from where he is. His lap times
// are drawn at random around the time that he would need for a lap, and he may stop for fuel, have an
// accident or retire with a failure. The simulation thread must be held meanwhile.
#pragma once

#include <array>
#include <cstdint>

#include "game/vehicleslot.h"

class SessionSimulation {
  public:
    static constexpr float stepLength = 45;  // s

    explicit SessionSimulation(float sessionEnd);  // `sessionEnd` is in simulation time
    [[nodiscard]] bool Step();                     // true while another step is needed

    enum Incident { none, accident, failure };
    static float DrawLapTime(const VehicleSlot& slot, float expectedLapTime);
    static void MoveUpAfterLap(VehicleSlot& slot);

  private:
    struct Lap {
        float expected = -1;  // s; 0 or less: the slot takes no part
        float time = 0;       // s that this lap takes; outside races, the timed lap of a run
        float end = 0;        // s of simulation time
        float fuel = 0;       // l at the start of the lap; in races only
        // How often the driver crosses the finish line; outside races more than once, since a run also has a
        // lap out of the pits and one back.
        int32_t crossings = 1;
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

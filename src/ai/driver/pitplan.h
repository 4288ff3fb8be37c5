// When an AI driver means to stop, with how much fuel it runs and on which tyres.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

class Vehicle;

struct PlannedStop {
    static constexpr int32_t endsRun = 8;  // the car goes back to its garage

    int32_t lap = 0;
    int32_t flags = 0;
};

// The waypoints of a lap, counted by how wet they were.
struct WetnessCounts {
    std::array<int32_t, 4> bands{};

    void Add(float wetness) { ++bands[wetness < 0.1f ? 0 : wetness < 0.3f ? 1 : wetness < 0.65f ? 2 : 3]; }
    int32_t Count() const { return bands[0] + bands[1] + bands[2] + bands[3]; }
};

struct PitPlan {
    static constexpr int maxStops = 50;
    static constexpr double defaultPitThreshold = 0.85;
    static constexpr float restBetweenRuns = 180;  // s
    static constexpr float reserve = 0.2f;         // laps that the fuel has to last beyond those to go
    static constexpr float leastFuelPerLap = 0.001f, unknownFuel = -1;  // l

    std::vector<PlannedStop> stops;
    int32_t nextStop = 0;
    int32_t lastPitLap = 0;
    int32_t pitWindow = -1;  // laps that a stint may last; -1: no rule

    bool fuelToFinish = false;
    float startFuel = 0;                 // l
    float fuelPerLap = leastFuelPerLap;  // l, of the last racing lap, or as estimated until there is one
    float fuelAtLapStart = unknownFuel;  // l
    bool lapMeasured = false;

    std::array<int32_t, 4> compoundSlots{-1, -1, -1, -1};  // dry, intermediate, wet, monsoon
    int32_t plannedCompound = 0;
    WetnessCounts wetness;
    int32_t lapWaypoints = 0;               // of a lap, but 300 at most; counted before the start
    std::array<double, 4> pitThresholds{};  // a tyre worn below its value asks for a stop

    // Called shortly after the finish line with the fuel in the tank. A lap is measured only when it was
    // raced from line to line.
    void MeasureLap(float fuel, bool racing);
    void TakePitThresholds(const Vehicle& car);  // takes the thresholds of the tyres on the car
    bool WantsOtherTyres(int32_t fitted) const { return plannedCompound >= 0 && plannedCompound != fitted; }
    // Whether the driver has seen how wet the road is on half of the `lapWaypoints`.
    bool KnowsRoad() const { return 2 * wetness.Count() >= lapWaypoints; }
};

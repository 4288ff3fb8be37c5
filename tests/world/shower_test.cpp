// A whole race through the example's shower: weather, road, tyres and AI drivers together.
#include <gtest/gtest.h>

#include "ai/driver/aidriver.h"
#include "ai/path/aidatabase.h"
#include "ai/path/ground.h"
#include "game/vehicleslot.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "support/session.h"
#include "vehicle/groundpoint.h"
#include "vehicle/vehicle.h"
#include "world/weather/weather.h"

namespace {

// How much water there is, from 0 to 1, on the racing line and on the whole road.
struct Water {
    double onLine = 0, onRoad = 0;
};

// Gives two means: for the line, the water on the triangle under the first line of each waypoint,
// and for the road, each point's byte divided by 255. Waypoints off the main path are left out of
// both the sum and the count. At least one must be on it, or the division has no result.
Water MeasureWater() {
    constexpr size_t waterChannel = 2;
    Water water;
    int waypoints = 0;
    for (int i = 0; i < aiDatabase->WaypointCount(); ++i)
        if (const Waypoint& point = *aiDatabase->GetWaypoint(i); point.branchId == Waypoint::mainPath)
            water.onLine += FindRoadState(*ProbeGround(point.lines[0].point, 2).triangle).water, ++waypoints;
    for (const auto& cell : weather->roadCells) water.onRoad += cell[waterChannel] / 255.0;
    return {water.onLine / waypoints, water.onRoad / double(weather->roadCells.size())};
}

TEST(Shower, WetsTheRoadSlowsTheFieldAndSendsItForRainTyres) {
    constexpr int cars = 3, rainTyres = 2;
    const std::string track = "Forgeyard\\Locations\\Larkfield\\";
    Session session;
    // The shower takes the place of the track's own weather before the race is loaded.
    session.Write(track + "Larkfield.wet", session.Read(track + "Shower.wet"));
    session.SetUpRace(cars - 1, 10);
    ASSERT_TRUE(session.Load());
    session.HandPlayerToAI();
    session.stepsPerFrame = 200;
    // Starts at 1 and so leaves out the player's car, which is why the full count is cars - 1. One
    // wheel stands for the whole car.
    const auto countOnRainTyres = [&] {
        int count = 0;
        for (int i = 1; i < cars; ++i) count += session.Car(i).wheels[0].compound == rainTyres;
        return count;
    };
    // Cars without a time for the lap are skipped; if none has one, the result is INFINITY.
    const auto fastestInLap = [&](int lap) {
        float fastest = INFINITY;
        for (int i = 0; i < cars; ++i)
            if (const float time = session.Slot(i).scoring->GetLapTime(lap); time > 0)
                fastest = std::min(fastest, time);
        return fastest;
    };

    session.Run(15);
    EXPECT_EQ(MeasureWater().onRoad, 0);
    EXPECT_EQ(countOnRainTyres(), 0);
    // Taken while the road is still dry, as the measure for the wet laps later.
    const double dryLap = session.Slot(1).aiDriver->estimates.predictedLapTime;

    session.Run(175);
    const Water wettest = MeasureWater();
    EXPECT_GT(wettest.onRoad, 0.7);

    ASSERT_TRUE(session.RunUntil([&] { return session.Slot().scoring->laps == 5; }, 300));
    const Water later = MeasureWater();
    EXPECT_EQ(GetPhysicsWeather().GetRainDensity(), 0);
    EXPECT_EQ(countOnRainTyres(), cars - 1);
    EXPECT_LT(later.onRoad, wettest.onRoad - 0.1);
    EXPECT_LT(later.onLine, 0.5 * later.onRoad);
    // Compares what share of its water each has kept. A line going from 0.8 to 0.2 keeps a
    // quarter, a road going from 0.8 to 0.5 keeps 0.625.
    EXPECT_LT(later.onLine / wettest.onLine, later.onRoad / wettest.onRoad) << "the line dries first";
    EXPECT_GT(fastestInLap(1), 1.1 * dryLap);
    EXPECT_GT(fastestInLap(2), 1.05 * fastestInLap(4));

    steward->lapLimit = 40;  // so long a race is worth another stop
    EXPECT_TRUE(session.RunUntil([&] { return countOnRainTyres() == 0; }, 200)) << "back to slicks";
}

}  // namespace

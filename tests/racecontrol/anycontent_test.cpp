// What matters in a race, tried on the example and on content that lacks most of what the example has.
#include <gmock/gmock.h>

#include "ai/driver/aidriver.h"
#include "ai/path/aidatabase.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "support/foreigncontent.h"
#include "support/session.h"
#include "tyre/tirebrand.h"
#include "vehicle/vehicle.h"
#include "world/specialfx.h"
#include "world/weather/weather.h"
#include "world/weather/weatherschedule.h"

namespace {

struct AnyContent : testing::TestWithParam<bool> {
    static constexpr int cars = 6;
    Session session{1, [](StartFolder& folder) {
                        if (GetParam()) UseForeignContent(folder);
                    }};

    void Race(int laps, const std::function<void()>& choose = {}) {
        session.stepsPerFrame = 80;
        session.SetUpRace(cars - 1, laps);
        ASSERT_TRUE(session.Load(choose)) << session.ReadTrace();
        session.HandPlayerToAI();
    }
    int Count(const std::function<bool(const VehicleSlot&)>& test) const {
        int count = 0;
        for (int i = 0; i < cars; ++i) count += test(session.Slot(i));
        return count;
    }
};

bool HasFinished(const VehicleSlot& slot) { return slot.scoring->finishStatus == finishedVehicle; }

// One car asks for a pit stop, though the track may have no pits, and another runs out of fuel.
TEST_P(AnyContent, AFieldRacesToTheFlagWithAStopAndARetirement) {
    Race(4);
    VehicleSlot &stopping = session.Slot(2), &thirsty = session.Slot(3);
    ASSERT_TRUE(session.RunUntil([&] { return stopping.scoring->laps == 1; }, 200));
    stopping.aiDriver->RequestPit();
    thirsty.vehicle->SetFuel(0.1f);
    ASSERT_TRUE(session.RunUntil([] { return steward->AllVehiclesFinished(); }, 900)) << session.ReadTrace();
    EXPECT_EQ(thirsty.scoring->finishStatus, retiredVehicle);
    EXPECT_EQ(Count(HasFinished), cars - 1);
    EXPECT_EQ(Count([](const VehicleSlot& slot) { return slot.scoring->laps == 4; }), cars - 1);
    EXPECT_EQ(stopping.scoring->pitStops, GetParam() ? 0 : 1);
}

TEST_P(AnyContent, InTheRainEverybodyRacesOnTyresForIt) {
    Race(1, [] {
        playerFile->Current().weather.SetClamped(WeatherSetting::scripted);
        weatherSchedule.lists.fill({{.Sky = 8, .RainChange = 100, .RainDensity = 2, .Temperature = 15}});
    });
    ASSERT_TRUE(session.RunUntil([] { return steward->AllVehiclesFinished(); }, 300)) << session.ReadTrace();
    EXPECT_EQ(Count(HasFinished), cars);
    EXPECT_EQ(Count([](const VehicleSlot& slot) {
                  const Vehicle& car = *slot.vehicle;
                  return car.tireBrand->GetCompound(car.wheels[0].compound)->WetWeather;
              }),
              cars);
    EXPECT_GT(aiDatabase->waypoints[0].road.water, 0.3);
    EXPECT_NEAR(specialFX->aiWetGrip, 0.8, 1e-3) << "the asphalt's";
}

}  // namespace

INSTANTIATE_TEST_SUITE_P(, AnyContent, testing::Bool(),
                         [](const auto& info) { return info.param ? "Foreign" : "Example"; });

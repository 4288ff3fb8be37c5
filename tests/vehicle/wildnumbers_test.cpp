// Cars whose files hold numbers that no car has.
#include <gmock/gmock.h>

#include "support/session.h"
#include "vehicle/vehicle.h"

namespace {

// Changes the value of every line of the Wren's file that has the key.
auto Change(std::string file, std::string key, std::string value) {
    return [=](StartFolder& folder) {
        const std::string path = "Forgeyard/Vehicles/Wren/" + file;
        std::string text = folder.Read(path);
        for (size_t at = 0; (at = text.find("\n" + key + "=", at)) != std::string::npos;) {
            at += key.size() + 2;
            text.replace(at, text.find('\n', at) - at, value);
        }
        folder.Write(path, text);
    };
}

TEST(WildNumbers, AnInfiniteOneRefusesTheCarWithFileAndLine) {
    Session session(1, Change("wren.hdv", "FuelRange", "(1.0,inf,60)"));
    EXPECT_FALSE(session.Load());
    EXPECT_THAT(session.ReadTrace(), testing::ContainsRegex("[0-9]+.*FUELRANGE must be finite"));
}

TEST(WildNumbers, TemperaturesThatRunAwayAreHeld) {
    Session session(1, Change("wren_engine.ini", "OilWaterHeatTransfer", "(65536,65536)"));
    ASSERT_TRUE(session.Load());
    session.Run(3);
    EXPECT_TRUE(std::isfinite(session.Car().model->GetOilTemperature()));
    EXPECT_TRUE(session.Car().position.IsFinite());
}

TEST(WildNumbers, LimitsBelowZeroAndEnginesWithoutOneLeaveACarThatDrives) {
    Session session(1, [](StartFolder& folder) {
        Change("wren.hdv", "BodyMaxHeight", "-1")(folder);
        Change("wren.hdv", "FWMaxHeight", "-1")(folder);
        Change("wren.tbc", "RollingResistance", "-1000000")(folder);
        Change("wren_engine.ini", "RPMTorque", "(1000000000000,-20,160)")(folder);
    });
    session.SetOpponents(1);
    ASSERT_TRUE(session.Load());
    for (const int driver : {0, 1}) {  // on the full model, and on the simplified one
        if (driver == 1) session.HandPlayerToAI();
        session.Run(3);
        EXPECT_TRUE(session.Car().position.IsFinite());
        EXPECT_LT(session.Car().GetSpeed(), 30);
    }
}

}  // namespace

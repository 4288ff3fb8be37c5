// Setups that are saved, sent and loaded again.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <limits>
#include <random>

#include "game/components.h"
#include "support/examplecar.h"
#include "support/tracecapture.h"
#include "vehicledata/setup/setupselection.h"

namespace {

using G = GarageSetup;

class SetupTest : public testing::Test {
  protected:
    SetupTest() { GarageDefinition = car.definition; }

    // Changes the setup as somebody does in the garage.
    void Tinker(unsigned seed) {
        std::mt19937 random(seed);
        car.setup.symmetric = seed % 2 == 0;
        for (int i = 0; i < 40; ++i) {
            const int k = int(random() % G::parameterCount), index = int(random() % 40);
            if (k < 4 * G::wheelCount)
                car.setup.SetWheelValue(index, k / G::wheelCount, k % G::wheelCount);
            else
                car.setup.SetValue(index, k - 4 * G::wheelCount);
        }
    }
    static std::vector<int> Choices(const GarageSetup& setup) {
        std::vector<int> choices;
        for (int i = 0; i < G::parameterCount; ++i) choices.push_back(setup.GetParameter(i).chosen);
        return choices;
    }
    static void ExpectSame(const GarageSetup& a, const GarageSetup& b) {
        for (int i = 0; i < G::parameterCount; ++i)
            EXPECT_TRUE(!a.GetParameter(i).present || a.GetParameter(i).chosen == b.GetParameter(i).chosen)
                << i;
        EXPECT_EQ(a.notes, b.notes);
        EXPECT_EQ(a.custom, b.custom);
        EXPECT_EQ(a.symmetric, b.symmetric);
        EXPECT_TRUE(a.custom || a.sliders == b.sliders);
    }

    const Components components;
    const TempFolder folder;
    ExampleCar car;
};

TEST_F(SetupTest, FilesKeepEverything) {
    const std::string notes[] = {"", std::string(128, 'x'), std::string(300, 'y'),
                                 "a \"soft\" one // for rain\nand +~41 C:\\wet"};
    for (unsigned seed = 0; seed < std::size(notes); ++seed) {
        Tinker(seed);
        if (seed == 3) car.setup.SetBasicSlider(G::Downforce, 0.25f);
        car.setup.notes = notes[seed];
        ASSERT_TRUE(car.setup.WriteFile("a.svm", nullptr, true));
        EXPECT_FALSE(car.setup.modified);

        GarageSetup back = ExampleCar().setup;
        back.SetValue(3, G::RW), back.notes = "older";  // what was there before does not matter
        ASSERT_TRUE(back.ReadFile("a.svm"));
        ExpectSame(back, car.setup);
        ASSERT_TRUE(back.WriteFile("b.svm", nullptr, true));
        EXPECT_EQ(folder.Read("b.svm"), folder.Read("a.svm"));
    }
}

TEST_F(SetupTest, FilesSayWhatTheDefaultsAreAndKeepGearsInOrder) {
    for (int g = 0; g < 3; ++g)
        car.setup.general[size_t(G::Gear1 + g)].chosen = std::array{3, 5, 4}[size_t(g)];
    car.setup.general[G::RW].chosen = 2;
    car.setup.general[G::Wedge].present = false;
    ASSERT_TRUE(car.setup.WriteFile("a.svm", nullptr, true));
    const std::string text = folder.Read("a.svm");
    for (const char* line :
         {"[GENERAL]\nNotes=\"\"\nSymmetric=1\n//CGRightSetting=0//50.0:50.0\n",
          "\n\n[REARWING]\nRWSetting=2//2 deg\n", "\n//FWSetting=5//6\n", "\nGear1Setting=3//",
          "\nGear2Setting=5//", "\nGear3Setting=5//",
          "[BASIC]\nDownforce=0.500000\nBalance=0.500000\nRide=0.500000\nGearing=0.500000\nCustom=1\n\n"})
        EXPECT_NE(text.find(line), std::string::npos) << line;
    EXPECT_EQ(text.find("Wedge"), std::string::npos);

    car.setup.gearTable.Clear();  // as of a car whose gears each have a list of their own
    ASSERT_TRUE(car.setup.WriteFile("a.svm", nullptr, true));
    EXPECT_NE(folder.Read("a.svm").find("\nGear3Setting=4//"), std::string::npos);
}

TEST_F(SetupTest, FilesKeepTrackWidthsAndHeightOfACarThatOffersThem) {
    constexpr G::General offered[] = {G::FrontWheelTrack, G::RearWheelTrack, G::CGHeight};
    for (const G::General k : offered) car.setup.general[k].SetChoices(5);
    GarageSetup back = car.setup;
    for (const G::General k : offered) car.setup.SetValue(3, k);
    ASSERT_TRUE(car.setup.WriteFile("a.svm", nullptr, true));
    ASSERT_TRUE(back.ReadFile("a.svm"));
    for (const G::General k : offered) EXPECT_EQ(back.general[k].chosen, 3) << k;
}

TEST_F(SetupTest, FilesThatDoNotFitAreMovedToTheCarOrRefused) {
    const TraceCapture trace;
    folder.Write("a.svm",
                 "[REARWING]\r\nRWSetting=99//99 deg\r\n\r\n[FRONTLEFT]\r\nCamberSetting=-5\r\n\r\n");
    ASSERT_TRUE(car.setup.ReadFile(folder.Path() + "a.svm"));
    EXPECT_EQ(car.setup.general[G::RW].chosen, car.setup.general[G::RW].choices - 1);
    EXPECT_EQ(car.setup.wheels[0][G::Camber].chosen, 0);
    EXPECT_EQ(trace.Count("but the choices are 0 to"), 2);

    const std::vector<int> before = Choices(car.setup);
    // A setup must not change the car itself, as the mass in this file would.
    folder.Write("b.svm", "[REARWING]\nRWSetting=1\n\n[GENERAL]\nMass=10\n");
    EXPECT_FALSE(car.setup.ReadFile(folder.Path() + "b.svm"));
    EXPECT_FALSE(car.setup.ReadFile(folder.Path() + "none.svm"));
    EXPECT_EQ(Choices(car.setup), before);
}

TEST_F(SetupTest, SavingNeverLosesTheOldFile) {
    ASSERT_TRUE(car.setup.WriteFile("a.svm", nullptr, true));
    const std::string before = folder.Read("a.svm");
    folder.Write("a.TMP\\blocks", "");
    car.setup.SetValue(1, G::RW);
    EXPECT_FALSE(car.setup.WriteFile("a.svm", nullptr, true));
    EXPECT_TRUE(car.setup.modified);
    EXPECT_EQ(folder.Read("a.svm"), before);
}

TEST_F(SetupTest, PackedSetupsArriveAsTheyWereSent) {
    std::array<uint8_t, 274> bytes;
    for (unsigned seed = 10; seed < 14; ++seed) {
        Tinker(seed);
        if (seed == 12) car.setup.SetBasicSlider(G::Balance, 0.75f);
        car.setup.notes = "note " + std::to_string(seed);
        const int size = car.setup.Pack(bytes);
        ASSERT_GT(size, 0);
        GarageSetup back = ExampleCar().setup;
        EXPECT_EQ(back.Unpack(std::span(bytes).first(size_t(size) + 20)), size);
        ExpectSame(back, car.setup);
    }
}

TEST(PackedSetup, HoldsItsLayout) {
    GarageSetup setup;
    for (int i = 0; i < G::parameterCount; ++i) setup.GetParameter(i).choices = 2000;
    std::array<uint8_t, 395> bytes;
    EXPECT_EQ(setup.Pack(bytes), 44);
    EXPECT_EQ(bytes[0], 3);
    const struct { int choice, bits; } codes[] = {{6, 3}, {7, 9}, {69, 9}, {70, 19}, {1093, 19}};
    for (const auto& code : codes) {
        setup.wheels[0][0].chosen = code.choice;
        EXPECT_EQ(setup.Pack(bytes), (2 + 111 * 3 + code.bits - 1) / 8 + 2) << code.choice;
        GarageSetup back = setup;
        back.wheels[0][0].chosen = 0;
        EXPECT_GT(back.Unpack(bytes), 0);
        EXPECT_EQ(back.wheels[0][0].chosen, code.choice);
    }
    setup.wheels[0][0].chosen = 1094;
    EXPECT_EQ(setup.Pack(bytes), -1);

    setup.wheels[0][0].chosen = 0;
    setup.notes = std::string(1000, 'n');
    EXPECT_EQ(setup.Pack(bytes), 395);
    EXPECT_EQ(bytes[394], 0);
    EXPECT_EQ(setup.Pack(std::span(bytes).first(60)), -1);
}

TEST_F(SetupTest, HostilePacketsChangeNothingOrStayWithinTheCar) {
    std::array<uint8_t, 395> bytes{};
    const std::vector<int> before = Choices(car.setup);
    car.setup.custom = false;
    ASSERT_GT(car.setup.Pack(bytes), 0);
    const std::array<uint8_t, 395> good = bytes;
    const auto sliders =
        std::search(bytes.begin(), bytes.end(), reinterpret_cast<const uint8_t*>(&car.setup.sliders[0]),
                    reinterpret_cast<const uint8_t*>(car.setup.sliders.data() + 4));
    const float noNumber = std::numeric_limits<float>::quiet_NaN();
    std::memcpy(&*sliders, &noNumber, sizeof noNumber);
    EXPECT_EQ(car.setup.Unpack(bytes), -1);
    EXPECT_EQ(car.setup.Unpack(std::span(good).first(30)), -1);
    EXPECT_EQ(car.setup.Unpack({}), -1);
    EXPECT_EQ(Choices(car.setup), before);

    std::mt19937 random(1);
    for (int round = 0; round < 300; ++round) {
        for (uint8_t& byte : bytes) byte = uint8_t(random());
        (void)car.setup.Unpack(std::span(bytes).first(size_t(random() % bytes.size())));
        for (int i = 0; i < G::parameterCount; ++i) {
            const GarageParameter& parameter = car.setup.GetParameter(i);
            ASSERT_TRUE(parameter.chosen >= 0 && parameter.chosen < parameter.choices) << i;
        }
    }
}

TEST_F(SetupTest, ValuesReadAsTheGarageShowsThem) {
    GarageSetup& s = car.setup;
    s.general[G::Wedge].ResetTo(0.5), s.WedgePushrod = 0.01;
    s.wheels[0][G::Camber].ResetTo(-2.4 / 57.29578), s.wheels[0][G::Pressure].ResetTo(200);
    s.wheels[0][G::Spring].ResetTo(45000), s.wheels[0][G::SlowBump].chosen = 6;
    s.general[G::Fuel].ResetTo(25), s.general[G::Pitstop1].ResetTo(25);
    s.general[G::RevLimit].ResetTo(8600 * radPerSecPerRpm), s.general[G::CGRear].ResetTo(0.56);
    for (const auto& [k, teeth] : {std::pair{G::FinalDrive, "10, 32"}, std::pair{G::Gear1, "12, 34"}}) {
        s.general[k].ResetTo(0);
        s.general[k].specials = {{"", "", teeth}};
    }
    s.general[G::NumPitstops].chosen = 1;
    s.lapsPerFuel = 0.05;
    struct Case {
        int wheel, k;
        const char *metric, *imperial;
    };
    const Case cases[] = {
        {0, G::Camber, "-2.4 deg", "-2.4 deg"},
        {0, G::Pressure, "200 kPa", "29.0 psi"},
        {0, G::Spring, "45 N/mm", "257 lbs/in"},
        {0, G::SlowBump, "7", "7"},
        {4, G::Fuel, "25L (1lap)", " 6.6gal (1lap)"},
        {4, G::Pitstop1, "+25L (1lap)", "+ 6.6gal (1lap)"},
        {4, G::Pitstop2, "N/A", "N/A"},
        {4, G::FrontTireCompound, "Soft", "Soft"},
        {4, G::RevLimit, "8,600", "8,600"},
        {4, G::FinalDrive, "3.20:1", "3.20:1"},
        {4, G::Gear1, "2.83 (9.07)", "2.83 (9.07)"},
        {4, G::RearSplit, " 0.0:100.0", " 0.0:100.0"},
        {4, G::CGRear, "44.0:56.0", "44.0:56.0"},
        {4, G::Wedge, "0.50 turns", "0.50 turns"},
    };
    for (const bool imperial : {false, true}) {
        s.imperialUnits = imperial;
        s.SetUnitTexts();
        s.FormatAllValues();
        for (const Case& c : cases) {
            const GarageParameter& p =
                c.wheel == G::anyWheel ? s.general[size_t(c.k)] : s.wheels[size_t(c.wheel)][size_t(c.k)];
            EXPECT_EQ(p.valueText, imperial ? c.imperial : c.metric);
        }
    }
    // The wedge adds half its lift to the ride height at one rear wheel, and takes it from the front wheel
    // diagonally across.
    s.imperialUnits = false, s.SetUnitTexts(), s.FormatAllValues();
    const double heights[] = {0, -0.25, 0.25, 0};
    for (size_t wheel = 0; wheel < 4; ++wheel)
        EXPECT_NEAR(std::atof(s.wheels[wheel][G::RideHeight].valueText.c_str()),
                    s.GetValue(int(wheel), G::RideHeight) * 100 + heights[wheel], 0.06);

    s.GarageDisplayFlags = 4 | 0x80;
    s.general[G::Gear1 + 1].specials[size_t(s.general[G::Gear1 + 1].chosen)].suffix = " short";
    s.FormatAllValues();
    EXPECT_EQ(s.general[G::Gear1].valueText, "12/34 (9.067)");
    EXPECT_EQ(s.general[G::LeftFenderFlare].valueText, "1");
    EXPECT_EQ(s.general[G::Gear1 + 1].valueText, " short");
    s.readouts.wheels[1].treadTemperatures = {353.15f, 363.15f, 373.15f};
    EXPECT_EQ(s.FormatTreadTemperatures(1, 3), " 80  90 100 C.");
    EXPECT_EQ(s.FormatTyrePressureReadout(1), "155 kPa");
}

TEST_F(SetupTest, EstimatesFollowPhysics) {
    const auto estimate = [this](int part) {
        car.setup.UpdateEstimates();
        return std::atof(car.setup.estimates[size_t(part)].c_str());
    };
    EXPECT_GT(estimate(0), 5);  // s to 150 km/h
    EXPECT_LT(estimate(0), 15);
    EXPECT_GT(estimate(1), 180);  // km/h
    EXPECT_LT(estimate(1), 300);
    EXPECT_GT(estimate(2), 1);  // g
    EXPECT_LT(estimate(2), 3);
    EXPECT_EQ(car.setup.estimateLabels[0], "EST. ACCEL. (0-150 kph):");

    const double lightTime = estimate(0), topSpeed = estimate(1), cornering = estimate(2);
    car.setup.SetValue(59, G::Fuel);
    EXPECT_GT(estimate(0), lightTime);
    car.setup.SetValue(24, G::Fuel), car.setup.SetValue(15, G::RW), car.setup.SetValue(10, G::FW);
    EXPECT_LT(estimate(1), topSpeed);
    EXPECT_GT(estimate(2), cornering);
    GarageDefinition.body.BodyDragBase = 10;  // a car so slow that it never reaches 150 km/h
    EXPECT_LT(estimate(1), 130);
    EXPECT_EQ(car.setup.estimates[0], "N/A");
    tireManager.Clear();
    car.setup.UpdateEstimates();
    EXPECT_EQ(car.setup.estimates[0], "N/A");
}

}  // namespace

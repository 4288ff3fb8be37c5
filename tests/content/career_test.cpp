// Careers on the example mod: money, vehicles, the file, seasons, and sessions that are finished by lot.
#include "content/career/career.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "ai/driver/aidriver.h"
#include "camera/replay/replayman.h"
#include "content/career/sessionpoints.h"
#include "content/career/sessionsimulation.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "screens/session/restofsession.h"
#include "support/session.h"
#include "vehicle/vehicle.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

using testing::HasSubstr;

constexpr std::string_view modFile = "Forgeyard/KVN/example.kvn";
constexpr std::string_view upgradesFile = "Forgeyard/Vehicles/Wren/wren_upgrades.ini";
constexpr std::string_view careerFile = "Forgeyard/UserData/Tess/example.cch";

// The example mod with a price for its cars, and a new profile, "Tess". `modLines` go before the mod's own
// lines.
struct CareerSession : Session {
    explicit CareerSession(const std::string& modLines = "")
        : Session(1, [&](StartFolder& folder) {
              folder.Write(modFile, modLines + folder.Read(modFile));
              folder.Write(upgradesFile, folder.Read(upgradesFile) + "\nBaseVehiclePrice=2000\n");
          }) {
        EXPECT_TRUE(playerFile->CreateProfile("Tess"));
        Reload();
    }
    static void Reload() { EXPECT_TRUE(playerFile->LoadProfile()); }
    static CareerVehicle& Own() { return *career.FindVehicle(playerFile->vehicleFile.current); }

    static CareerSeason& Enter(int opponents, int qualifyings = 0, int races = 1) {
        GameModeSettings& settings = playerFile->mode[championshipMode];
        settings.opponents.SetClamped(opponents);
        settings.numQualSessions.SetClamped(qualifyings);
        settings.numRaceSessions.SetClamped(races);
        settings.failureRate.SetClamped(3);
        playerFile->runPractice1.SetClamped(false);
        playerFile->oldTireModel.SetClamped(true);
        playerFile->SetGameMode(championshipMode);
        EXPECT_TRUE(game->LoadMod("example", {}, "Wren Cup"));
        EXPECT_TRUE(career.EnterSeason("Wren Cup", Own().ID));
        return *career.GetCurrentSeason();
    }
    bool LoadSeasonRace() {
        return Load([] {
            EXPECT_TRUE(career.StartCurrentSeasonRace());
            dynMan->keepCurrentField = true;
            game->SetRaceGridPlaces(career.GetCurrentRaceSession());
        });
    }
    // All cars finish in the order of their slots, each after the given number of laps.
    void Finish(int laps) const {
        for (VehicleSlot& slot : field::Slots()) {
            slot.scoring->SetPlace(slot.index + 1);
            steward->standings.order[size_t(slot.index)] = uint8_t(slot.index);
            slot.scoring->laps = laps;
            slot.scoring->finishStatus = finishedVehicle;
        }
        steward->halfDistance = true;
    }
};

TEST(Career, StartsByTheModsEconomyAndNeverOverflows) {
    const CareerSession session(
        "StartingMoney = 70\nStartingExperience = 9\nBaseCreditMult = 2\n"
        "LapMoneyMult = 3\nWinSingleExpMult = 0.25\nStartingVehicle = none, wren_71\n");
    EXPECT_EQ(career.Money, 70);
    EXPECT_EQ(career.AwardLap(10), 60);
    EXPECT_EQ(career.AwardWin(10), 20);
    EXPECT_EQ(career.Experience, 9 + 20 + 5);
    playerFile->SetGameMode(replayMode);
    EXPECT_EQ(career.AwardWin(10), 0);

    EXPECT_EQ(career.vehicles.size(), GetVehicleEntries().size());
    EXPECT_THAT(career.vehicles[0]->File, testing::EndsWith("WREN_71.VEH"));
    EXPECT_TRUE(career.vehicles[0]->FreeVehicle);
    EXPECT_FALSE(career.vehicles[1]->FreeVehicle);

    career.Money = INT32_MAX - 5;
    career.AddMoney(100);
    EXPECT_EQ(career.Money, INT32_MAX);
    career.Money = INT32_MIN + 5;
    career.AddMoney(-100);
    EXPECT_EQ(career.Money, INT32_MIN);
}

TEST(Career, VehiclesLoseValueAndLeaveTheirNumberToTheNext) {
    const CareerSession session;
    CareerVehicle& vehicle = *career.FindVehicleByID(1);
    const struct {
        int32_t metres;
        bool gift;
        int32_t value;
    } cases[] = {{0, true, 140}, {10'000'000, false, 928}, {60'000'000, false, 50}, {0, false, 1560}};
    for (const auto& [metres, gift, value] : cases) {
        vehicle.MetersDriven = metres, vehicle.FreeVehicle = gift;
        EXPECT_EQ(vehicle.SaleValue(), value) << metres;
    }
    const std::string file = vehicle.File;
    EXPECT_FALSE(career.CanBuyVehicle(file));
    career.Money = 0;
    ASSERT_TRUE(career.SellVehicle(vehicle));
    EXPECT_EQ(career.BuyVehicle(file), nullptr);
    career.AddMoney(440);
    ASSERT_NE(career.BuyVehicle(file), nullptr);
    EXPECT_EQ(career.FindVehicle(file)->ID, 1);
    EXPECT_EQ(career.Money, 0);

    VehicleEntry locked;
    locked.unlockExperience = 1000;
    EXPECT_FALSE(career.CanDriveVehicle(&locked));
    career.DriveAnyUnlocked = Career::driveAll;
    EXPECT_TRUE(career.CanDriveVehicle(&locked));
}

TEST(Career, UpgradesAreBoughtInOrderAndSoldAtALoss) {
    const CareerSession session;
    CareerVehicle& car = session.Own();
    const UpgradeType* engine = car.FindUpgradeType("engine");
    const UpgradeClass& works = *car.GetEntry()->upgrades->FindClass("Works");
    EXPECT_FALSE(career.BuyUpgrade(car, engine, 1)) << "too dear";
    career.Money = 29000;
    for (const int level : {-1, 0, 2, 3}) EXPECT_FALSE(career.BuyUpgrade(car, engine, level)) << level;
    EXPECT_TRUE(career.BuyUpgrade(car, engine, 1));
    EXPECT_FALSE(career.BuyUpgrade(car, engine, 1));
    EXPECT_FALSE(career.SellUpgrade(car, engine, 0));

    EXPECT_FALSE(career.BuyUpgradePackage(car, works));
    career.AddMoney(3500);
    EXPECT_TRUE(career.BuyUpgradePackage(car, works));
    EXPECT_EQ(career.Money, 0);
    EXPECT_FALSE(car.ApplyUpgradePackage(works));
    EXPECT_TRUE(car.SelectUpgradeLevel(engine, 0));
    EXPECT_TRUE(car.ApplyUpgradePackage(works));
    EXPECT_EQ(car.SaleValue(), 1560 + 8736);

    EXPECT_TRUE(career.SellUpgradePackage(car, works));
    EXPECT_EQ(career.Money, 8400 + 1750 + 4500);
    EXPECT_EQ(car.upgrades.GetLevel("Engine"), 1);
    career.GiveUpgradePackage(car, works);
    EXPECT_TRUE(car.HasPackageInstalled(works));
    EXPECT_EQ(career.Money, 8400 + 1750 + 4500);
}

// --- the file -------------------------------------------------------------------------------------

TEST(CareerFile, ComesBackAsItWasWritten) {
    const CareerSession session;
    CareerSeason& season = session.Enter(2);
    season.player.FinishPosition[0] = 2, season.player.FinishPoints[0] = season.player.SeasonPoints = 8.5f;
    career.GiveUpgrade(session.Own(), session.Own().FindUpgradeType("Brakes"), 1);
    career.unavailableVehicles.emplace_back(std::make_unique<CareerVehicle>())->File = "GONE.VEH";
    career.trackStats.push_back({"OLD RING (GP LAYOUT)", "OLD (GP 9)\\OLD.SCN", {{"*", 12, 61.5f, -1, 62}}});
    ASSERT_TRUE(playerFile->Save());
    const std::string written = session.Read(careerFile);
    for (const char* lines :
         {"\n[CAREER]\nExperience=0\nMoney=4500\nCurSeasIndex=0\n",
          "AvgOpponentStrength=0.000000\n[VEHICLE]\nID=0\n",
          "Seat=(10.000,10.000)\nRearviewSize=(-10.000,-10.000)\n", "=1.000\nUpgradeList:\nBrakes=1,3,0\n\n",
          "[CAREERSEASON]\nName=\"Wren Cup\"\nSeasonStatus=2\nRaceSession=1\nRaceOver=0\nCurrentRace=0\n",
          "RACECOND_unsportsmanlike=1.500000\nRACECOND_safetycarcollision=1\n",
          "GAMEOPT_crash_recovery=1\n[PLAYER]\nName=\"Tess\"\n",
          "RCDFile=\"\"\nFinishPosition00=2\nFinishPoints00=8.5\nSeasonPoints=8.5\n",
          "Active=1\n\n[OPPONENT01]\n",
          "Active=1\n\n\n[PLAYERTRACKSTAT]\nTrackName=OLD RING (GP LAYOUT)\n"
          "TrackFile=OLD (GP 9)\\OLD.SCN\n"
          "ClassRecord=\"*\",12,61.5000,-1.0000,62.0000\n\n"})
        EXPECT_THAT(written, HasSubstr(lines));

    session.Reload();
    EXPECT_EQ(career.unavailableVehicles.size(), 1u);
    EXPECT_EQ(career.GetCurrentSeason()->CountActiveOpponents(), 2);
    ASSERT_TRUE(playerFile->Save());
    EXPECT_EQ(UpperCase(session.Read(careerFile)), UpperCase(written));
    EXPECT_THAT(session.ReadTrace(), testing::Not(HasSubstr(".cch")));
}

// The content lies in another folder after the profile has been copied to another machine.
TEST(CareerFile, KeepsItsVehiclesWhereverTheContentLies) {
    const CareerSession session;
    CareerSeason& season = session.Enter(2);
    const std::string rival = GetVehicleNameForFile(season.opponents[0].VehFile);
    career.GiveUpgrade(session.Own(), session.Own().FindUpgradeType("Brakes"), 1);
    const auto move = [](std::string& file) { file = "D:\\OTHER\\" + std::string(GetPathFileName(file)); };
    for (const auto& vehicle : career.vehicles) move(vehicle->File);
    for (std::string* file :
         {&playerFile->vehicleFile.current, &season.player.VehFile, &season.opponents[0].VehFile})
        move(*file);
    ASSERT_TRUE(playerFile->Save());

    session.Reload();
    game->LoadStartMod();
    EXPECT_TRUE(career.unavailableVehicles.empty());
    EXPECT_EQ(career.vehicles.size(), GetVehicleEntries().size());
    EXPECT_EQ(session.Own().upgrades.GetLevel("Brakes"), 1);
    EXPECT_EQ(GetVehicleNameForFile(career.GetCurrentSeason()->opponents[0].VehFile), rival);
}

TEST(CareerFile, OlderAndUnknownKeysDoNoHarm) {
    const CareerSession session;
    session.Write(careerFile,
                  "[CAREER]\nMoney=7\nNovelty=1\n[VEHICLE]\n\n[CAREERSEASON]\n[PLAYER]\nFinishPosition5=3\n"
                  "FinishPosition04=2\n\n\n[PLAYERTRACKSTAT]\nTrackName=Larkfield Ring\nTrackFile=moved.scn\n"
                  "TotalNumLaps=9\nBestLapTime=70.5\n[PLAYERTRACKSTAT]\nTrackFile=Larkfield.scn\n\n");
    career.Reset();
    EXPECT_TRUE(career.Load(playerFile->GetCareerFile()));
    EXPECT_THAT(career.GetCurrentSeason()->player.FinishPosition, testing::Contains(-1).Times(47));
    ASSERT_EQ(career.trackStats.size(), 1u);
    EXPECT_EQ(career.FindTrackStats("Larkfield.scn")->classes.at(0).laps, 9);
    EXPECT_TRUE(career.unavailableVehicles.empty());
}

TEST(CareerFile, ADamagedOneIsKeptAndThePlayerTold) {
    const CareerSession session;
    const std::string start = "[CAREER]\nMoney=7\n";
    const std::string damaged[] = {start + "[VEHICLE]\nID=3\nFi",
                                   start + "Experience=much\n\n",
                                   start + "\x01\xfe rubbish\n\n",
                                   start + "\nTotalWins=4\n\n",
                                   start + "[CAREERSEASON]\n[OPPONENT103]\nActive=1\n\n\n\n",
                                   start + "[CAREERSEASON]\n[PLAYER]\nOriginalGridPosition=104\n\n\n\n",
                                   "Money=7\n\n"};
    for (int count = 0; const std::string& text : damaged) {
        session.Write(careerFile, text);
        testing::internal::CaptureStderr();
        session.Reload();
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("career file is damaged")) << text;
        EXPECT_EQ(career.Money, 7);
        EXPECT_TRUE(playerFile->Save());
        const std::string number = ++count > 1 ? std::to_string(count) : "";
        EXPECT_EQ(session.Read(std::string(careerFile) + ".damaged" + number), text);
    }
}

TEST(CareerFile, OneThatCannotBeReadPromisesNothing) {
    const CareerSession session;
    session.Write(careerFile, "\xFF\xFE[");
    testing::internal::CaptureStderr();
    session.Reload();
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("Nothing that you earn is kept"));
    EXPECT_FALSE(playerFile->Save());
}

TEST(CareerFile, EachModHasItsOwnWithTheChoicesMadeInIt) {
    const CareerSession session;
    session.Write("Forgeyard/KVN/other.kvn", "Vehicle Filter = WREN\nStartingMoney = 1\n");
    career.AddMoney(11);
    playerFile->SetVehicle("wren_84.veh");
    session.Own().Skin = "gold.tga";
    playerFile->SetVehicle("wren_84.veh");
    ASSERT_TRUE(game->LoadMod("other"));
    EXPECT_EQ(career.Money, 1);
    EXPECT_EQ(playerFile->playerLivery.current, "");
    playerFile->SetVehicle("wren_71.veh");
    ASSERT_TRUE(game->LoadMod("example"));
    EXPECT_EQ(career.Money, 5011);
    EXPECT_THAT(playerFile->vehicleFile.current, testing::EndsWith("WREN_84.VEH"));
    EXPECT_EQ(playerFile->playerLivery.current, "gold.tga");

    // The career is reset for a new profile. When that is then not made, saving must leave the old file
    // alone.
    career.Reset();
    EXPECT_TRUE(playerFile->Save());
    EXPECT_THAT(session.Read(careerFile), HasSubstr("Money=5011"));
}

TEST(CareerFile, AModThatGivesTheFirstCarAlsoChoosesItsRivals) {
    const CareerSession session;
    session.Write("Forgeyard/KVN/other.kvn", "Vehicle Filter = WREN\nStartingVehicle = wren_71\n");
    ASSERT_TRUE(game->LoadMod("other"));
    EXPECT_THAT(playerFile->vehicleFile.current, testing::EndsWith("WREN_71.VEH"));
    EXPECT_EQ(playerFile->mode[grandPrixMode].allowedVehicles.current, "WREN");
}

// --- sessions -------------------------------------------------------------------------------------

TEST(CareerSessions, PointsGoByTableLapsAndFeats) {
    CareerSession session("OtherScoringInfo\n{\nMostLapsLead = 0.5\nAnyLapsLead = 0.25\nFastestLap = 2\n}\n");
    session.SetUpRace(3, 10);
    ASSERT_TRUE(session.Load());
    session.Finish(10);
    const auto score = [&](int slot) -> VehicleScoring& { return *session.Slot(slot).scoring; };
    score(0).lapRecords[9].place = score(1).lapRecords[0].place = score(1).lapRecords[1].place = 1;
    score(2).laps = 5, score(2).bestLap = 60, score(0).bestLap = 61;
    score(3).finishStatus = disqualifiedVehicle;
    const float expected[] = {10.25f, 8.75f, 2, 0};
    for (int i = 0; i < 4; ++i) EXPECT_EQ(ScoringPoints(session.Slot(i)), expected[i]) << i;
    EXPECT_EQ(ScoringPoints(session.Slot(1), 1), 10.75f);

    contentSettings.ReadText("SeasonScoringInfoRace\n{\nFirst = 25\n}\n", "test");
    EXPECT_EQ(ScoringPoints(session.Slot(0)), 25.25f);
}

TEST(CareerSessions, ARacePaysOnceByTheShareThatThePlayerDrove) {
    CareerSession session;
    session.SetUpRace(2, 10);
    playerFile->Current().aiDriverStrength.SetClamped(100);
    const auto race = [&](float ownTime, float otherTime, bool finished, bool retired = false) {
        EXPECT_TRUE(session.Load());
        for (VehicleSlot& slot : field::Slots()) slot.vehicle->performance.specificPower = 200;
        if (finished) session.Finish(10);
        if (retired) session.Slot().scoring->finishStatus = retiredVehicle;
        session.Slot().scoring->bestLap = 70;
        career.session.ownTime = ownTime, career.session.otherTime = otherTime;
        const int32_t before = career.Money;
        game->FinishSession();
        session.Unload();
        return career.Money - before;
    };
    constexpr double points = 10 / 2.1 * 2.01 * 192, win = 2.01 * 128 + points;
    EXPECT_NEAR(race(60, 0, true), win, 1);
    EXPECT_NEAR(race(30, 30, true), win / 2, 1);
    EXPECT_EQ(race(60, 0, false), 0);
    EXPECT_NEAR(race(60, 0, true, true), 2.01 * 32 + points, 1) << "retired in the lead";
    EXPECT_EQ(career.TotalRaces, 4);
    EXPECT_EQ(career.TotalWins, 2);
    EXPECT_EQ(career.TotalLaps, 30);
    EXPECT_EQ(career.TotalPointsScored, 30);
    const TrackClassRecord& record = career.FindTrackStats("Larkfield")->FindOrAddClass("Standard");
    EXPECT_EQ(record.bestRaceLap, 70);
    EXPECT_EQ(record.bestQualifyingLap, -1);
}

TEST(CareerSessions, ARaceThatHasBeenRunCountsAlsoWhenItBeginsAnew) {
    CareerSession session;
    session.SetUpRace(1, 10);
    ASSERT_TRUE(session.Load());
    session.Finish(10);
    session.Restart();
    EXPECT_EQ(career.TotalWins, 0) << "given up before the flag";
    session.Finish(10);
    game->SetSessionPhase(SessionPhase::over);
    session.Restart();
    EXPECT_EQ(career.TotalWins, 1);
    session.Finish(10);
    game->SetSessionPhase(SessionPhase::over);
    game->SetRaceGridPlaces(SessionNumber::practice);
    EXPECT_EQ(career.TotalWins, 2) << "as when a host restarts the weekend";
}

TEST(CareerSessions, ARaceThatIsBegunAnewIsOneStart) {
    CareerSession session;
    session.SetUpRace(5, 10);
    ASSERT_TRUE(session.Load());
    for (int i = 0; i < 3; ++i) session.Restart();
    session.Finish(10);
    session.Slot().scoring->SetPlace(6);
    session.Unload();
    EXPECT_EQ(career.TotalRaces, 1);
    EXPECT_EQ(career.AvgFinishPosition, 6);
}

TEST(CareerSessions, WhoSitsAHeatOutIsNotBeatenAndHasNotRaced) {
    CareerSession session;
    session.SetUpRace(2, 10);
    ASSERT_TRUE(session.Load());
    session.Slot().inSession = false;
    career.BeginSession();
    EXPECT_EQ(career.TotalRaces, 1) << "the one that was loaded";

    session.Slot().inSession = true;
    session.Slot(1).inSession = session.Slot(2).inSession = false;
    session.Finish(10);
    career.session.ownTime = 60;
    const int32_t before = career.Money;
    session.Unload();
    EXPECT_NEAR(career.Money - before, 0.01 * 128 + 10 / 0.1 * 0.01 * 192, 1.5);
}

TEST(CareerSessions, LapsCountForTheirTrackWhenAHostHasChosenTheNextOne) {
    CareerSession session;
    session.SetUpRace(1, 10);
    ASSERT_TRUE(session.Load());
    session.Finish(10);
    const std::string track = playerFile->sceneFile.current;
    playerFile->sceneFile.Set("Elsewhere.scn");
    game->FinishSession();
    playerFile->sceneFile.Set(track);
    session.Unload();
    const TrackStats* stats = career.FindTrackStats("Larkfield");
    ASSERT_TRUE(stats);
    EXPECT_EQ(stats->classes.at(0).laps, 10);
}

TEST(CareerSessions, AReplayCountsForNothing) {
    CareerSession session;
    session.SetUpRace(1, 10);
    ASSERT_TRUE(session.Load());
    replayMan->state = ReplayMan::playback;
    steward->Restart();
    replayMan->state = 0;  // as when the replay has been closed
    session.Finish(10);
    career.session.ownTime = 60;
    session.Unload();
    EXPECT_EQ(career.TotalRaces, 1);
    EXPECT_EQ(career.TotalWins + career.TotalLaps, 0);
    EXPECT_EQ(career.Money, 5000);
}

TEST(SessionSimulation, QualifyingAndRaceAreDecidedByLot) {
    CareerSession session;
    playerFile->runPractice1.SetClamped(false);
    playerFile->Current().numQualSessions.SetClamped(1);
    playerFile->Current().failureRate.SetClamped(0);
    session.SetUpWeekend(5, 8);
    ASSERT_TRUE(session.Load());
    const auto inPlace = [](int place) -> VehicleSlot& {
        return dynMan->slots[size_t(steward->GetSlotInPlace(place))];
    };

    SimulateRestOfSession(nullptr);
    for (int place = 0; place < 5; ++place) {
        const VehicleSlot& slot = inPlace(place);
        EXPECT_EQ(slot.scoring->laps, 3);
        EXPECT_EQ(slot.scoring->GetLapTime(1), slot.scoring->bestLap);
        EXPECT_NEAR(slot.scoring->bestLap / slot.aiDriver->estimates.predictedLapTime, 1.12, 0.13);
        EXPECT_GE(slot.scoring->bestLap, inPlace(std::max(place - 1, 0)).scoring->bestLap);
    }
    VehicleSlot& pole = inPlace(0);
    ASSERT_TRUE(session.Advance());
    EXPECT_EQ(pole.gridNumber, 1);

    pole.vehicle->DetachPart(0);
    SimulateRestOfSession(nullptr);
    EXPECT_TRUE(steward->AllVehiclesFinished() && steward->halfDistance);
    EXPECT_EQ(pole.scoring->retirementReason, RetirementReason::accident);
    EXPECT_EQ(inPlace(0).scoring->laps, 8);
    EXPECT_LT(inPlace(0).scoring->finishTime, inPlace(1).scoring->finishTime);
    const VehicleSlot* winner = &inPlace(0);
    session.Run(1);
    EXPECT_EQ(&inPlace(0), winner) << "race control agrees";
}

TEST(SessionSimulation, WhoIsOnHisWayWhenQualifyingIsSkippedGetsHisTime) {
    CareerSession session;
    playerFile->runPractice1.SetClamped(false);
    playerFile->Current().numQualSessions.SetClamped(1);
    session.SetUpWeekend(3, 8);
    ASSERT_TRUE(session.Load());
    game->SetSimTime(steward->times.phaseEnd - 20);  // 20 s before the end, so nobody else begins a lap
    for (const int out : {1, 2}) {
        VehicleScoring& score = *session.Slot(out).scoring;
        session.Slot(out).pitState->SetDriving();
        score.laps = out - 1;
        score.lapTiming = out == 1 ? lapInvalid : lapTimed;
        score.lapDistance = 0.9f * field::LapLength();
    }
    SimulateRestOfSession(nullptr);
    for (const int out : {1, 2}) {
        const VehicleScoring& score = *session.Slot(out).scoring;
        EXPECT_GT(score.bestLap, 0);
        EXPECT_EQ(score.GetLapTime(1), score.bestLap);
        EXPECT_EQ(score.laps, 3);
    }
    EXPECT_EQ(session.Slot(3).scoring->laps, 0);
}

TEST(SessionSimulation, ARaceByTheClockLastsItsTimeHoweverLateItBegan) {
    constexpr float start = 1000, length = 600;  // s
    CareerSession session;
    session.SetUpRace(2, 50);
    playerFile->Current().failureRate.SetClamped(3);
    ASSERT_TRUE(session.Load());
    game->SetSimTime(start);
    game->SetSessionPhase(SessionPhase::green);
    steward->times.Begin(start, start + length);
    session.Slot(2).inSession = false;  // as in a heat in which this car has no part
    SimulateRestOfSession(nullptr);
    EXPECT_GT(steward->GetLeader().scoring->finishTime, length - SessionSimulation::stepLength);
    EXPECT_EQ(session.Slot(2).scoring->laps, 0);
}

TEST(SessionSimulation, GoesOnFromWhereTheCarsAre) {
    CareerSession session;
    session.SetUpRace(3, 20);
    playerFile->Current().failureRate.SetClamped(3);
    ASSERT_TRUE(session.Load());
    constexpr float now = 1000, lap = 60;  // s
    game->SetSimTime(now);
    game->SetSessionPhase(SessionPhase::green);
    steward->times.Begin(0, now + 3600);
    session.Slot().scoring->SetPlace(4);
    for (int slot = 1; slot <= 3; ++slot) {  // the last slot leads, by a fifth of a lap each
        VehicleScoring& score = *session.Slot(slot).scoring;
        score.laps = steward->lapLimit - 1;
        score.lapDistance = field::LapLength() * (0.3f + 0.2f * float(slot));
        score.lapStart = now - lap * (0.3f + 0.2f * float(slot));
        score.lapTiming = lapTimed;
        score.SetPlace(4 - slot);
    }
    SimulateRestOfSession(nullptr);
    for (int slot = 1; slot <= 3; ++slot) EXPECT_EQ(session.Slot(slot).scoring->place, 4 - slot);
    const float leader = session.Slot(3).scoring->finishTime;
    EXPECT_NEAR(leader, now + 0.1f * lap, 2);
    EXPECT_NEAR(session.Slot(1).scoring->finishTime - leader, 0.4f * lap, 5);
}

TEST(SessionSimulation, APenaltyAtTheFlagCostsItsPlacesAlsoAgainstThoseWhoAreYetToFinish) {
    CareerSession session;
    session.SetUpRace(2, 8);
    playerFile->Current().failureRate.SetClamped(3);
    ASSERT_TRUE(session.Load());
    VehicleScoring& own = *session.Slot().scoring;
    own.laps = steward->lapLimit;
    for (const int rival : {1, 2}) session.Slot(rival).scoring->laps = steward->lapLimit - 1;
    SessionSimulation::MoveUpAfterLap(*own.slot);
    ASSERT_EQ(own.place, 1);
    own.SetFinished();
    own.finishTime = 100000;  // s
    SimulateRestOfSession(nullptr);
    EXPECT_EQ(own.place, 3);
}

TEST(SessionSimulation, WhoseFuelDoesNotLastStopsForMore) {
    CareerSession session;
    session.SetUpRace(2, 10);
    playerFile->Current().failureRate.SetClamped(3);
    ASSERT_TRUE(session.Load());
    for (const auto& [slot, laps] : {std::pair(1, 4.5f), {2, 10.5f}})
        session.Car(slot).SetFuel(laps * session.Slot(slot).aiDriver->plan.fuelPerLap);
    SimulateRestOfSession(nullptr);
    const VehicleScoring &thirsty = *session.Slot(1).scoring, &other = *session.Slot(2).scoring;
    EXPECT_EQ(std::tuple(thirsty.pitStops, thirsty.GetPitLap(0), thirsty.GetPitLap(1)), std::tuple(1, 4, -1));
    EXPECT_GT(thirsty.GetLapTime(4), thirsty.bestLap + 20);
    EXPECT_EQ(other.pitStops, 0);
}

// --- seasons --------------------------------------------------------------------------------------

TEST(CareerSeason, WalksThroughTheSessionsOfItsWeekends) {
    const CareerSession session;
    CareerSeason& season = session.Enter(2, 2, 2);
    for (const int32_t race : {0, 1})
        for (const int32_t step : {1, 2, 3, 4, 5, 6, 9, 10, 11}) {
            EXPECT_EQ(season.SeasonStatus, SeasonState::entered);
            EXPECT_EQ(std::pair(season.CurrentRace, season.RaceSession), std::pair(race, step));
            season.AdvanceSession();
        }
    EXPECT_EQ(season.SeasonStatus, SeasonState::finished);
    EXPECT_EQ(season.GetRaceInfo(1).RaceLaps, 45);

    session.Enter(3);
    session.Enter(4);
    ASSERT_EQ(career.seasons.size(), 2u) << "the finished one stays, the begun one is replaced";
    EXPECT_EQ(career.GetCurrentSeason()->CountActiveOpponents(), 4);
    EXPECT_EQ(career.Money, 5000 - 3 * 500);
}

TEST(CareerSeason, KeepsItsRulesBesideAnother) {
    const CareerSession session;
    GameModeSettings& rules = playerFile->mode[championshipMode];
    rules.raceLaps.SetClamped(4), rules.raceLength.SetClamped(0.25f),
        rules.timeScaledWeather.SetClamped(false);
    session.Enter(2);
    rules.raceLaps.SetClamped(12), rules.raceLength.SetClamped(1), rules.timeScaledWeather.SetClamped(true);
    ASSERT_TRUE(career.EnterSeason("Masters", session.Own().ID));

    ASSERT_TRUE(career.SelectSeason("Wren Cup"));
    EXPECT_EQ(rules.raceLaps, 4);
    EXPECT_EQ(rules.raceLength, 0.25f);
    EXPECT_FALSE(rules.timeScaledWeather);
    ASSERT_TRUE(playerFile->Save());
    session.Reload();
    ASSERT_TRUE(career.SelectSeason("Masters"));
    EXPECT_EQ(rules.raceLaps, 12);

    session.Write("Forgeyard/KVN/other.kvn", "Vehicle Filter = WREN\n");
    ASSERT_TRUE(game->LoadMod("other"));
    rules.raceLaps.SetClamped(7);
    ASSERT_TRUE(game->LoadMod("example"));
    EXPECT_EQ(rules.raceLaps, 12);
    career.RemoveSeason(career.GetCurrentSeason());  // as when its car is sold
    EXPECT_EQ(rules.raceLaps, 4);
}

TEST(CareerSeason, KeepsItsRulesWhenTheProgramEndsInAReplayOfAnotherSeries) {
    const CareerSession session;
    GameModeSettings& rules = playerFile->mode[championshipMode];
    session.Write("Forgeyard/KVN/other.kvn", session.Read("Forgeyard/KVN/example.kvn"));
    ASSERT_TRUE(game->LoadMod("other"));
    rules.raceLaps.SetClamped(12);
    ASSERT_TRUE(career.EnterSeason("Wren Cup", career.vehicles[0]->ID));
    ASSERT_TRUE(game->LoadMod("example"));
    rules.raceLaps.SetClamped(4);
    ASSERT_TRUE(career.EnterSeason("Wren Cup", career.vehicles[0]->ID));
    ASSERT_TRUE(playerFile->Save());
    playerFile->SetGameMode(replayMode);
    ASSERT_TRUE(game->LoadMod("other"));
    ASSERT_TRUE(playerFile->Save());
    FolderRegistry::Get().modName.clear();  // the program ends and is started again
    career.Reset();
    session.Reload();
    EXPECT_EQ(playerFile->gameDescription.current, "example.kvn");
    game->LoadStartMod();
    EXPECT_EQ(rules.raceLaps, 4);
}

TEST(CareerSeason, HasADriverOfHisOwnInEachOfManyLikeCars) {
    const CareerSession session;
    const CareerSeason& season = session.Enter(60);
    std::set<std::string> names;
    for (const SeasonDriverRecord* driver : season.GetDrivers()) names.insert(driver->Name);
    EXPECT_EQ(names.size(), 61u);
}

TEST(CareerSeason, HasOpponentsAlsoWhenTheFilterOfTheSeriesEndsInAnExclusion) {
    const CareerSession session("Vehicle Filter = WREN !NO_AI\n");
    EXPECT_EQ(session.Enter(7).CountActiveOpponents(), 7);
}

TEST(CareerSeason, ACarThatIsGoneGivesWayToOneThatRaces) {
    CareerSession session;
    CareerSeason& season = session.Enter(1);
    season.player.VehFile = season.opponents[0].VehFile = "GONE.VEH";
    ASSERT_TRUE(session.LoadSeasonRace());
    for (const VehicleSlot& slot : field::Slots())
        EXPECT_EQ(GetVehicleEntry(slot.vehicleIndex)->classes.find("PACECAR"), std::string::npos);
    EXPECT_EQ(playerFile->vehicleFile.current, dynMan->GetPlayerSlot()->vehicleFile);
}

TEST(CareerSeason, EqualPointsGoByTheBetterFinishes) {
    const CareerSession session;
    CareerSeason& season = session.Enter(3);
    const auto finish = [](SeasonDriverRecord& driver, float points, std::initializer_list<int32_t> places) {
        driver.SeasonPoints = points;
        std::ranges::copy(places, driver.FinishPosition.begin());
    };
    finish(season.player, 8, {3, 2});
    finish(season.opponents[0], 8, {2, 4});
    finish(season.opponents[1], 8, {4, 1});
    finish(season.opponents[2], 9, {1, 3});
    const auto* rivals = season.opponents.data();
    EXPECT_THAT(season.GetStandings(), testing::ElementsAre(rivals + 2, rivals + 1, &season.player, rivals));
    season.player.SeasonPoints = 9;
    EXPECT_EQ(season.GetStandings()[0], &season.player) << "a shared title is his too";
}

TEST(CareerSeason, IsWonOverBothTracks) {
    CareerSession session;
    session.Enter(2, 1, 0);  // no races chosen: there is one all the same
    for (const char* track : {"Larkfield", "Rookmoor"}) {
        ASSERT_TRUE(session.LoadSeasonRace());
        EXPECT_EQ(GetCurrentTrackEntry()->name, track);
        SimulateRestOfSession(nullptr);
        const int poleSlot = steward->GetSlotInPlace(0);
        ASSERT_TRUE(session.Advance());

        // The grid outlasts a break between qualifying and race.
        session.Unload();
        session.Reload();
        ASSERT_TRUE(session.LoadSeasonRace());
        ASSERT_TRUE(game->IsRaceSession());
        EXPECT_EQ(session.Slot(poleSlot).gridNumber, 1);

        VehicleScoring& own = *dynMan->GetPlayerSlot()->scoring;
        own.laps = steward->lapLimit;
        SessionSimulation::MoveUpAfterLap(*own.slot);
        own.SetFinished();
        SimulateRestOfSession(nullptr);
        EXPECT_EQ(career.EndSeasonRace(), track == std::string("Rookmoor"));
        EXPECT_FALSE(career.EndSeasonRace());
        session.Unload();
        session.Reload();
    }
    const CareerSeason& season = *career.GetCurrentSeason();
    EXPECT_EQ(season.SeasonStatus, SeasonState::finished);
    EXPECT_EQ(season.player.SeasonPoints, 20);
    EXPECT_EQ(season.opponents[0].PolesTaken + season.opponents[1].PolesTaken, 2);
    EXPECT_EQ(season.GetTeamPosition(GetTeamNameForVehicle(season.player)), 1);
    EXPECT_EQ(career.TotalChampionships, 1);
    EXPECT_GT(career.Money, 5000);
}

// The player breaks off as by closing the window: no button has ended the session.
TEST(CareerSeason, GoesOnAfterABreakBehindWhatHasCounted) {
    CareerSession session;
    session.Enter(2, 1);
    const auto takeABreak = [&] {
        session.Unload();
        session.Reload();
        return std::pair(career.GetCurrentRaceIndex(), career.GetCurrentRaceSession());
    };
    ASSERT_TRUE(session.LoadSeasonRace());
    ASSERT_TRUE(IsQualifyingSession());
    steward->halfDistance = true;
    EXPECT_EQ(takeABreak(), std::pair(0, int32_t(SessionNumber::qualifying))) << "its order was open";

    ASSERT_TRUE(session.LoadSeasonRace());
    SimulateRestOfSession(nullptr);
    const int poleSlot = steward->GetSlotInPlace(0);
    EXPECT_EQ(takeABreak(), std::pair(0, int32_t(SessionNumber::race)));

    ASSERT_TRUE(session.LoadSeasonRace());
    EXPECT_EQ(session.Slot(poleSlot).gridNumber, 1);
    session.Finish(10);
    EXPECT_EQ(takeABreak(), std::pair(1, int32_t(SessionNumber::practice)));
    int32_t poles = 0;
    for (const SeasonDriverRecord* driver : career.GetCurrentSeason()->GetDrivers())
        poles += driver->PolesTaken;
    EXPECT_EQ(poles, 1);
}

TEST(CareerSeason, ARestartedWeekendKeepsItsRaceAndCountsNothingTwice) {
    CareerSession session;
    session.Enter(2, 1);
    ASSERT_TRUE(session.LoadSeasonRace());
    for (const bool again : {false, true}) {
        if (again) {
            game->SetRaceGridPlaces(SessionNumber::qualifying);
            session.Restart();
        }
        ASSERT_TRUE(IsQualifyingSession());
        SimulateRestOfSession(nullptr);
        ASSERT_TRUE(session.Advance());
        ASSERT_TRUE(game->IsRaceSession());
    }
    session.Finish(10);
    EXPECT_FALSE(career.EndSeasonRace());
    const CareerSeason& season = *career.GetCurrentSeason();
    EXPECT_EQ(season.CurrentRace, 1);
    EXPECT_EQ(season.player.FinishPosition[0], dynMan->GetPlayerSlot()->scoring->place);
    int32_t poles = 0;
    for (const SeasonDriverRecord* driver : season.GetDrivers()) poles += driver->PolesTaken;
    EXPECT_EQ(poles, 1);
}

}  // namespace

// The results files.
#include <thread>

#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "game/commandline.h"
#include "multiplayer/departeddriver.h"
#include "paperfield.h"
#include "racecontrol/results/results.h"
#include "resultsfile.h"

namespace {

using testing::HasSubstr;

struct Results : PaperField {
    const std::string folder = MakePath(Folder::log, "Results\\");

    void Begin(int count, int32_t session) {
        Enter(count, session);
        steward->Restart();
        for (VehicleSlot& slot : field::Slots()) slot.scoring->StartSession();
        game->SetSimTime(100);
    }
    std::vector<std::string> Files() const {
        std::vector<std::string> names;
        for (const auto& entry : platform::ListFolder(folder))
            if (entry.name.ends_with(".xml")) names.push_back(entry.name);
        std::ranges::sort(names);
        return names;
    }
};

TEST_F(Results, ADriversRecordHasItsLapsAidsAndSwaps) {
    Begin(2, SessionNumber::race);
    VehicleScoring& score = Score(1);
    score.lapRecords = {
        {.start = 9,
         .sector1 = 20,
         .sector2 = 45,
         .time = 61.5f,
         .place = 2,
         .driver = 0,
         .fuel = 51,
         .controlAndAids = 0x1},
        {.sector1 = 21, .place = 1, .driver = 1, .pitStop = true, .controlAndAids = 0x10400A}};
    score.driverNames = {"Ann", "Driver 1"};
    score.laps = 3, score.bestLap = 61.5f, score.place = 2;
    score.finishStatus = retiredVehicle, score.retirementReason = RetirementReason::fuel;
    steward->WriteSessionResults();
    EXPECT_THAT(*ReadWholeFile(steward->lastResultsFile), HasSubstr(R"(</Stream>
<MostLapsCompleted>3</MostLapsCompleted>
<Driver>
<Name>Driver 1</Name>
<Connected>1</Connected>
<isPlayer>0</isPlayer>
<ServerScored>1</ServerScored>
<GridPos>2</GridPos>
<Position>2</Position>
<ClassGridPos>2</ClassGridPos>
<ClassPosition>2</ClassPosition>
<Points>0</Points>
<ClassPoints>0</ClassPoints>
<LapRankIncludingDiscos>1</LapRankIncludingDiscos>
<Lap num="1" p="2" et="9.0000" s1="20.0000" s2="25.0000" s3="16.5000" fuel="0.200">61.5000</Lap>
<Lap num="2" p="1" et="--.---" s1="21.0000" fuel="1.000" pit="1">--.----</Lap>
<Lap number="3"></Lap>
<BestLapTime>61.5000</BestLapTime>
<Laps>3</Laps>
<Pitstops>0</Pitstops>
<FinishStatus>DNF</FinishStatus>
<DNFReason>Fuel</DNFReason>
<ControlAndAids startLap="1" endLap="1">AIControl</ControlAndAids>
<ControlAndAids startLap="2" endLap="2">PlayerControl,TC=2,Clutch,AutoBlip</ControlAndAids>
<Swap startLap="1" endLap="1">Ann</Swap><Swap startLap="2" endLap="2">Driver 1</Swap></Driver>
)"));
    EXPECT_THAT(*ReadWholeFile(folder + "BatchTemplateR1.ini"),
                testing::EndsWith("/editgrid 1 Driver 1\n/editgrid 2 Driver 0\n"));
}

TEST_F(Results, WhoSatAHeatOutHasNotFinishedIt) {
    Begin(2, SessionNumber::race);
    Score(0).finishStatus = Score(1).finishStatus = finishedVehicle;
    Slot(1).inSession = false;
    steward->WriteSessionResults();
    EXPECT_EQ(AskResults("concat(//Driver[Position=1]/FinishStatus, //Driver[Position=2]/FinishStatus, "
                         "count(//FinishTime))"),
              "Finished NormallyNone1");
}

TEST_F(Results, StayWellFormedWhateverIsSaidOnWhicheverThread) {
    playerFile->Current().allowedVehicles.current = "A & <B>";
    Begin(1, SessionNumber::practice);
    Slot(0).SetDriverName("J\xFCrg <\"&\"> \xC3\xA9\x01\n/ban all");
    const auto chat = [] {
        for (int i = 0; i < 500; ++i)
            AddResultsStreamEntry("Chat", "", "</Stream>\xED\xA0\x80" + std::string(size_t(i), '&'));
    };
    std::jthread other(chat);
    chat();
    std::jthread late(chat);
    steward->WriteSessionResults();
    EXPECT_EQ(AskResults("string(//Name)"), "J\xC3\xBCrg <\"&\"> \xC3\xA9  /ban all");
    EXPECT_GE(AskNumber("count(//Practice1/Stream/Chat)"), 500);
    EXPECT_EQ(AskResults("string(//VehiclesAllowed)"), "A & <B>");
    EXPECT_THAT(*ReadWholeFile(folder + "BatchTemplateP1.ini"), testing::Not(HasSubstr("/ban")));
}

TEST_F(Results, OneFileMayHoldTheWholeEventWithThoseWhoLeft) {
    playerFile->multiSessionResults.current = true;
    steward->WriteResultsFile();
    Begin(2, SessionNumber::qualifying);
    Score(0).bestLap = Score(0).fastest.lap = 59;
    for (const char* name : {"Gone", "gone", "DRIVER 1"}) {
        DepartedDriver& driver = departedDrivers.emplace_back();
        driver.name = name, driver.session = SessionNumber::qualifying, driver.score = Score(0).PackScore();
    }
    Score(0).bestLap = 60;
    steward->WriteSessionResults();
    Begin(2, SessionNumber::race);
    EXPECT_TRUE(Files().empty());
    // A race that is left at once changes nothing in the file, which has the qualifying already.
    game->SetSimTime(1);
    steward->Post();
    EXPECT_FALSE(ReadWholeFile(folder + "BatchTemplateR1.ini"));
    departedDrivers.clear();
    ASSERT_EQ(Files().size(), 1u);
    EXPECT_EQ(
        AskResults(
            "concat(count(//Qualify/Driver), count(//Race/Driver), //Name, //Connected, //ClassPosition)"),
        "30gone0-1");
}

TEST_F(Results, OnlyTheNewestOfAKindAreKeptAndAShortSessionLeavesNone) {
    playerFile->numberRaceResults.SetClamped(3);
    MakeDirectoryTree(folder);
    for (const std::string ending : {"1-00R1", "2-00R1", "3-00R1", "4-00R1", "5-00R1", "0-00Q1", "notes"})
        ASSERT_TRUE(WriteBinaryFile(folder + "2001_01_01_00_00_0" + ending + ".xml", ""));
    Begin(1, SessionNumber::race);
    game->SetSimTime(4);
    steward->WriteSessionResults();
    EXPECT_EQ(Files().size(), 7u);
    Begin(1, SessionNumber::race);
    steward->WriteSessionResults();
    EXPECT_THAT(Files(), testing::ElementsAre(HasSubstr("Q1"), HasSubstr("4-00"), HasSubstr("5-00"),
                                              HasSubstr("notes"),
                                              testing::MatchesRegex("[0-9_]{19}-[0-9][0-9]R1.xml")));
}

TEST_F(Results, AFileThatCannotBeWrittenIsReported) {
    MakeDirectoryTree(MakePath(Folder::log));
    ASSERT_TRUE(WriteBinaryFile(MakePath(Folder::log, "Results"), "in the way"));
    Begin(1, SessionNumber::race);
    steward->WriteSessionResults();
    EXPECT_THAT(ReadTrace(), HasSubstr("could not write results.xml"));
    EXPECT_EQ(steward->lastResultsFile, "");
}

TEST_F(Results, RaceDataIsWrittenWhenAskedFor) {
    const auto write = [] {
        WriteRaceDataFile();
        return ReadWholeFile(MakePath(Folder::userData, "results0.txt")).value_or("");
    };
    MakeDirectoryTree(MakePath(Folder::userData));
    Begin(2, SessionNumber::race);
    EXPECT_EQ(write(), "");
    SetCommandLineText("+racedata");
    Score(1).place = 1, Score(1).laps = 4, Score(1).finishStatus = finishedVehicle,
    Score(1).finishTime = 3723.25f;
    Score(1).AddPitLap();
    Score(0).place = 2, Score(0).bestLap = 83.5f;
    EXPECT_THAT(write(), testing::EndsWith(
                             "Place=1\nDriver=Driver 1\nVehicle=\nLaps=4\nPitLaps= 4 \nTime= 1:02:03.250\n"
                             "Place=2\nDriver=Driver 0\nVehicle=\nLaps=0\nPitLaps= \nTime=DNF\n"));
    game->SetRaceGridPlaces(SessionNumber::practice);
    EXPECT_THAT(write(), testing::EndsWith("Time= 1:23.500\n"));
}

}  // namespace

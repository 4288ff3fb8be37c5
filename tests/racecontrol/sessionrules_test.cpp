// How rules and settings together shape a session, and the phases up to the start.
#include "paperfield.h"
#include "racecontrol/racelength.h"
#include "racecontrol/rules/rules.h"

namespace {

using SessionSetUp = PaperField;

// A key that stands in both blocks takes the value of the season that currentSeason names:
// GarageDepth is 5, not 3. ClosePits, which the season leaves out, still comes from
// DefaultScoring. Senseless values are replaced: the word "fast" ends as defaultSpeed, and 300
// free settings as 11.
TEST_F(SessionSetUp, TheSeasonGoesBeforeTheDefaults) {
    currentSeason = "Summer";
    SetRules(
        "DefaultScoring\n{\nClosePits = 1\nGarageDepth = 3\nFreeSettings = 300\nFormationSpeedKPH = fast\n}\n"
        "Season = Summer\n{\nGarageDepth = 5\nPitsClosedLaps = 0\n}\n");
    Enter(1);
    steward->Restart();
    EXPECT_TRUE(steward->rules.closePits);
    EXPECT_EQ(steward->rules.garageDepth, 5);
    EXPECT_EQ(steward->rules.pitsClosedLaps, 0);
    EXPECT_EQ(steward->rules.formationSpeed, SessionRules::defaultSpeed);
    EXPECT_EQ(GetFreeSettings(), 11);
}

// Apart from session 0, phaseEnd includes 30 s before the green light: 20 minutes end at 30 + 20 *
// 60 = 1230. The keys with Practice2 touch session 2 alone, whose 14:30 is 14.5 * 3600 = 52200 s.
// Sessions 0 and 9 take RacePitKPH, 90 / 3.6 = 25 m/s, the others NormalPitKPH, 36 / 3.6 = 10 m/s.
TEST_F(SessionSetUp, EachSessionHasItsLengthLapsAndPitSpeed) {
    SetRules(
        "Practice2Duration = 10\nPractice2Laps = 7\nPractice2Start = 14:30\nRacePitKPH = 90\nNormalPitKPH = "
        "36\n");
    playerFile->practiceLength.SetClamped(20);
    playerFile->qualifyingLength.SetClamped(0);
    playerFile->qualifyingLaps.SetClamped(2);
    playerFile->warmupLength.SetClamped(0);
    const struct {
        int32_t session;
        float end;
        int32_t laps;
        float pitSpeed, timeOfDay;
    } cases[] = {{0, 108000, noLapLimit, 25, 32400},
                 {1, 1230, noLapLimit, 10, 32400},
                 {2, 630, 7, 10, 52200},
                 {3, 2730, noLapLimit, 10, 32400},
                 {5, 3630, 12, 10, 32400},
                 {9, 1830, noLapLimit, 25, 32400}};
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.session);
        Enter(1, expected.session);
        steward->Restart();
        EXPECT_EQ(steward->times.phaseEnd, expected.end);
        EXPECT_EQ(steward->lapLimit, expected.laps);
        EXPECT_NEAR(steward->rules.pitSpeedLimit, expected.pitSpeed, 1e-4);
        EXPECT_EQ(steward->rules.startTimeOfDay, expected.timeOfDay);
    }
}

// The clock runs on from call to call, so the three checks stand at 29, 31 and 91 s. Green comes
// at 30 s and the single minute is over at 90 s, which puts each check a second beside a change.
TEST_F(SessionSetUp, PracticeOpensAndClosesThePitsByTheClock) {
    playerFile->practiceLength.SetClamped(1);
    Enter(1, SessionNumber::practice);
    steward->Restart();
    const auto after = [](double seconds) {
        Run(seconds);
        return std::tuple(game->GetSessionPhase(), steward->lights.GetState(TrackLights::pitOutSignal),
                          steward->halfDistance);
    };
    EXPECT_EQ(after(29), std::tuple(SessionPhase::before, PitLight::closed, false));
    EXPECT_EQ(after(2), std::tuple(SessionPhase::green, PitLight::open, false));
    EXPECT_EQ(after(60), std::tuple(SessionPhase::over, PitLight::closed, true));
}

// With setting 3 the rule decides, and an override can replace it: in row 4, counted from 0,
// override 1 turns rule 0 into type 1. Settings 0 and 4 stand by themselves, so row 0 stays at
// type 0 against both rule 2 and override 1. The unknown rule 7 falls back to type 0.
TEST_F(SessionSetUp, TheStartIsTheSettingsOrTheRulesWithOverrides) {
    const struct {
        int setting, rule, overrides, type;
        bool fast;
    } cases[] = {{0, 2, 1, 0, false}, {4, 0, 0, 2, true},  {3, 1, 0, 1, false}, {3, 7, 0, 0, false},
                 {3, 0, 1, 1, false}, {3, 1, 2, 0, false}, {3, 2, 8, 2, true}};
    for (const auto& one : cases) {
        SetRules("FormationAndStart = " + std::to_string(one.rule) + "\n");
        playerFile->Current().formationLap.SetClamped(one.setting);
        playerFile->startTypeOverride.SetClamped(one.overrides);
        EXPECT_EQ(steward->rules.ReadForSession(), one.type) << &one - cases;
        EXPECT_EQ(steward->rules.autoSkipFormation, one.fast) << &one - cases;
    }
}

// A time scale of -1 leaves the choice to the rules. Two hours of the 240 minutes count, so 49
// real laps are set against the 9 chosen ones, and 49 / 9 = 5.4 comes out as 5. The starting time
// is set in minutes and returned in hours.
TEST_F(SessionSetUp, AShortRaceRunsThroughTheDayFasterUnlessTheTrackLimitsItsHours) {
    GameModeSettings& settings = playerFile->Current();
    settings.raceLaps.SetClamped(9);
    settings.raceTime.SetClamped(0);
    settings.raceTimeScale.SetClamped(-1);
    settings.raceStartingTime.SetClamped(5 * 60);
    Enter(1);
    const auto begin = [](std::string_view rules) {
        SetRules(rules);
        steward->Restart();
        return std::pair(steward->rules.timeScale, steward->rules.startTimeOfDay / 3600);
    };
    // At most two hours of the real race count, here 49 of its 98 laps.
    EXPECT_EQ(begin("RaceLaps = 98\nRaceTime = 240\n"), std::pair(5.0f, 5.0f));
    // Five o'clock lies before the hours from 8 to 18, so the start moves to 8. The day also keeps
    // its usual speed, though 49 laps against 9 would hasten it.
    EXPECT_EQ(begin("RaceLaps = 49\nLimitHours = 8, 18\n"), std::pair(1.0f, 8.0f));
    EXPECT_EQ(begin("RaceTime = 0\nLimitHours = -1, 3\n"), std::pair(1.0f, 5.0f));
    // The chosen race has all laps of the real one, so the day passes at its usual speed.
    EXPECT_EQ(begin("RaceLaps = 9\nRaceTime = 1440\n"), std::pair(1.0f, 5.0f));
}

// The share is a quarter: 50 laps give 12.5 and are rounded up to 13, 80 minutes give 20, and a
// single lap stays 1. Where the rules name 0 laps there is nothing to share, so the race goes by
// the share of time, without a lap limit.
TEST_F(SessionSetUp, ARaceEndsByWhatThePlayerHasChosen) {
    const struct {
        int32_t finish;
        const char* rules;
        int32_t laps;
        float seconds;
    } cases[] = {
        {RaceFinish::laps, "", 7, noTimeLimit},
        {RaceFinish::time, "", noLapLimit, 30 * 60},
        {RaceFinish::lapsAndTime, "", 7, 30 * 60},
        {RaceFinish::shareOfLaps, "RaceLaps = 50\nRaceTime = 80\n", 13, noTimeLimit},
        {RaceFinish::shareOfTime, "RaceLaps = 50\nRaceTime = 80\n", noLapLimit, 20 * 60},
        {RaceFinish::shareOfBoth, "RaceLaps = 1\nRaceTime = 80\n", 1, 20 * 60},
        {RaceFinish::shareOfLaps, "RaceLaps = 0\nRaceTime = 80\n", noLapLimit, 20 * 60},
    };
    GameModeSettings& settings = playerFile->Current();
    settings.raceLaps.SetClamped(7);
    settings.raceTime.SetClamped(30);
    settings.raceLength.SetClamped(0.25f);
    Enter(1);
    for (const auto& one : cases) {
        settings.raceFinishCriteria.SetClamped(one.finish);
        SetRules(one.rules);
        steward->Restart();
        EXPECT_EQ(steward->lapLimit, one.laps) << &one - cases;
        EXPECT_EQ(steward->times.raceTimeLimit, one.seconds) << &one - cases;
    }
}

TEST_F(SessionSetUp, RedLightsComeOnOneASecondAndTheGreenSoundsOnlyAtTheStart) {
    const struct {
        int lights;
        std::vector<int> shown, sounds;
    } cases[] = {{5, {1, 2, 3, 4, 5}, {4, 3, 2, 1, 0}}, {3, {1, 2, 3}, {2, 1, 0}}, {1, {1}, {0}}};
    playerFile->Current().formationLap.SetClamped(StartType::standing);
    for (const auto& expected : cases) {
        SetRules("NumStartingLights = " + std::to_string(expected.lights) + "\n");
        // Nobody is needed on the track for a countdown. ReadForWeekend comes before Restart, so
        // that the countdown begins with the new number of lights.
        Enter(0);
        steward->rules.ReadForWeekend();
        steward->Restart();
        game->SetSimTime(0);
        std::vector<int> shown, sounds;
        while (game->GetSessionPhase() == SessionPhase::countdown && game->GetSimTime() < 20) {
            game->SetSimTime(game->GetSimTime() + 0.01);
            steward->UpdateStep();
            for (const GameEvent& sound : Posted(EventCategory::vfx, VfxEvent::StartLightSound))
                sounds.push_back(sound.slot);
            // Processing the queue after each step takes away the sounds already collected, which
            // the next step would otherwise count again.
            eventQueues->Process(eventQueues->stepB);
            const int light = steward->lights.GetState(TrackLights::startSignal);
            if (light != (shown.empty() ? 0 : shown.back())) shown.push_back(light);
        }
        EXPECT_EQ(shown, expected.shown);
        EXPECT_EQ(sounds, expected.sounds);
        EXPECT_NEAR(game->GetSimTime(), 9, 1.05);
    }
}

TEST_F(SessionSetUp, AClientThatJoinsLearnsTheStateOfTheRaceAndDecidesNothing) {
    Enter(2);
    game->SetSessionPhase(SessionPhase::fullCourseYellow);
    steward->caution.state = YellowState::pitsOpen;
    steward->times.Begin(12, 900);
    Score(1).finishStatus = retiredVehicle, Score(1).lapTiming = lapTimed, Score(1).retirementReason = 9;
    const GameEvent state = steward->PrepareRaceState();
    ASSERT_EQ(state.payloadLength, 29);
    EXPECT_EQ(state.Get<uint8_t>(0), 0x46);
    EXPECT_EQ(state.Get<float>(9), 900);
    EXPECT_EQ(state.Get<uint16_t>(27), 0x01A9);

    // The same process now plays the client. Restart and ClearSession wipe what it knew as the
    // server, so the checks after DispatchEvent can be met by the event alone. Until then, 20 s of
    // running must not start a countdown.
    game->SetSessionMode(Game::sessionModeClient);
    steward->Restart();
    Score(1).ClearSession(false);
    Run(20);
    EXPECT_EQ(steward->times.countdownStart, neverTime);
    DispatchEvent(state);
    EXPECT_EQ(game->GetSessionPhase(), SessionPhase::fullCourseYellow);
    EXPECT_EQ(steward->lights.GetState(TrackLights::cautionSignal), 1);
    EXPECT_EQ(steward->times.green, 12);
    EXPECT_EQ(Score(1).finishStatus, retiredVehicle);
    EXPECT_EQ(Score(1).retirementReason, 9);
}

TEST_F(SessionSetUp, PitGroupsSkipWhatIsMalformed) {
    // Without the list below the share is 2. With it, even 9, which no line of the list mentions,
    // gets 3.
    EXPECT_EQ(steward->pitBoxes.GetPitGroupShare(7), 2);
    steward->pitBoxes.Clear();
    SetRules(
        "PitGroupOrder\n{\nPitGroup = 3,\tRed\nPitGroup = 4, Crowd\nPitGroup = 2\nPitGroup = 1, Blue "
        "Team\n}\n");
    EXPECT_EQ(steward->pitBoxes.GetPitGroupName(1), "Blue Team");
    EXPECT_EQ(steward->pitBoxes.GetPitGroupName(2), std::nullopt);
    EXPECT_EQ(steward->pitBoxes.GetPitGroupShare(9), 3);
}

}  // namespace

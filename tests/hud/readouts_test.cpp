#include <gmock/gmock.h>

#include "camera/replay/replayman.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "hud/hudstate.h"
#include "hud/layout/hudlayout.h"
#include "hud/messagecenter.h"
#include "hud/race/pitmenulist.h"
#include "hud/readouts/lampsandgauges.h"
#include "hud/readouts/pages.h"
#include "hud/readouts/timing.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/rulesession.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "support/session.h"
#include "support/testinput.h"
#include "vehicle/vehicle.h"
#include "world/cockpit/gauges.h"
#include "world/vidman.h"

namespace {

using testing::ElementsAre;

std::string Text(int32_t kind) { return std::string(GetHudText(kind).text.View()); }

void Press(Session& session, Control control) {
    TapControl(control);
    session.Run(0.1);
}

std::vector<std::string> Messages() {
    std::vector<std::string> texts;
    for (const MessageLine& line : messageCenter.messages.GetLines()) texts.push_back(line.text);
    return texts;
}

TEST(HudFormats, OfTimesAndGaps) {
    const std::pair<HudString, std::string_view> cases[] = {
        {FormatLapTime(59.9f), " 00:59.900"},      {FormatLapTime(59.9996f), " 01:00.000"},
        {FormatLapTime(3725), " 62:05.000"},       {FormatLapTime(-1), " --:--.---"},
        {FormatGap('-', {-61.25f}), "-01:01.250"}, {FormatGap('+', {0, 1}), " +1 LAP"},
        {FormatGap('-', {0, 2}), " -2 LAPS"},      {FormatTimeOfDay(0, 30), "12:30 AM"},
        {FormatTimeOfDay(12, 5), "12:05 PM"},      {FormatTimeOfDay(13, 0), "1:00 PM"}};
    for (const auto& [text, expected] : cases) EXPECT_EQ(text.View(), expected);
}

TEST(HudColours, FollowHeatAndLevel) {
    const std::pair<uint32_t, uint32_t> cases[] = {
        {TemperatureColour(20), 0xFF0000FF},  {TemperatureColour(70), 0xFFFF00FF},
        {TemperatureColour(110), 0xFFFF0000}, {TemperatureColour(200), 0xFFFFFF00},
        {GetAidColour(3, 1, 5), 0xFF00A400},  {GetAidColour(2, 3, 5), 0},
        {GetAidColour(4, 7, 5), 5},           {LerpColor(0xFF102030, 0, 1.5f), 0xFF102030}};
    for (const auto& [colour, expected] : cases) EXPECT_EQ(colour, expected);
}

TEST(Gauges, TurnAndRevealAsFarAsTheirValue) {
    NeedleGauge needle;
    needle.startAngle = 210, needle.endAngle = 330;
    EXPECT_EQ(needle.GetAngle(1), 210 - 240);
    needle.clockwise = false;
    EXPECT_EQ(needle.GetAngle(0.5f), 270);
    needle.SetValue(1.5f), needle.SetValue(0.2f);
    EXPECT_EQ(needle.GetPeak(), 1);
    needle.SetValue(-0.5f);
    EXPECT_EQ(needle.GetValue(), 0) << "further back lies the end of the scale";

    const BarGauge leftward("", {100, 0, 80, 10}, {{40, 0}, {30, 8}, {20, 8}, {10, 8}, {0, 8}});
    EXPECT_EQ(leftward.GetShownPart(0.3f).screen.x, 160);
    EXPECT_EQ(leftward.GetShownPart(7).screen.width, 80);
    EXPECT_EQ(leftward.GetShownPart(-1).screen.width, 0);
}

TEST(PitMenuList, KeepsItsSelectionInView) {
    PitMenu menu;
    for (PitMenuEntry& entry : menu) entry.shown = true;
    EXPECT_EQ(ScrollPitMenu(menu, 10, 3, 4), 3);
    EXPECT_EQ(ScrollPitMenu(menu, 0, 5, 4), 2);
    menu[3].shown = false;
    EXPECT_EQ(ScrollPitMenu(menu, 0, 5, 4), 1);
}

TEST(Readouts, ShowUnitsSplitsAndLampsOfTheViewedCar) {
    Session session;
    ASSERT_TRUE(session.Load());
    Vehicle& car = session.Car();
    car.velocity = {0, 0, 50}, car.gear = -1, car.fuel = 37.9f;
    session.Slot().pitState->plan.lapsPerLitre = 0.5f;
    const auto units = [] {
        return std::vector{Text(TextKind::CurrentSpeed), Text(TextKind::FuelAmountAndLaps),
                           std::string(FormatTemperature(100).View())};
    };
    EXPECT_THAT(units(), ElementsAre("180", "38/18", " 100 C."));
    playerFile->speedUnits.SetClamped(false), playerFile->measurementUnits.SetClamped(1);
    EXPECT_THAT(units(), ElementsAre("112", "10.0/18", " 212 F."));
    EXPECT_EQ(Text(TextKind::CurrentGearString), "R");
    const auto changeGear = [&](int from, double seconds) {
        car.gear = from, (void)GetGear();
        car.gear = 0, vidMan->graphicsTime += seconds;
        return Text(TextKind::CurrentGearString);
    };
    EXPECT_EQ(changeGear(3, 0.1), "3") << "on the way to the next one";
    EXPECT_EQ(changeGear(3, 0.5), "N");
    EXPECT_EQ(Text(40), "");
    EXPECT_EQ(Text(TextKind::FuelAmountAndLapsHeader), "FUEL:");
    replayMan->viewActive = true;
    EXPECT_EQ(Text(TextKind::FuelAmountAndLapsHeader) + Text(TextKind::FuelAmountAndLaps), "FUEL:");
    replayMan->viewActive = false;

    VehicleScoring& score = *session.Slot().scoring;  // the player has just driven his best lap
    score.lapTiming = lapTimed, score.laps = 2, score.sector = 0, score.lapStart = 200;
    score.SetLapTime(0, 62), score.SetLapTime(1, score.current.lap = score.bestLap = 61.5f);
    EXPECT_EQ(Text(TextKind::CurrentSectorGap), "-00:00.500");
    EXPECT_EQ(Text(TextKind::NextBestSector), "-00:00.500");
    vidMan->graphicsTime = 210;
    EXPECT_EQ(Text(TextKind::CurrentLapTime), " 01:01.500");
    vidMan->graphicsTime = 216;
    EXPECT_EQ(Text(TextKind::CurrentLapTime), " 00:16.000");

    score.penalties.Add({stopGoPenalty, 3, 10}, false), score.penalties.Add({driveThruPenalty, 3}, false);
    std::vector<std::string> rows;
    for (const InfoRow& row : GetPenaltyRows()) rows.emplace_back((row.label + row.value).View());
    EXPECT_THAT(rows, ElementsAre("Penalties: 2", "10 Second Stop/Go Laps: 3", "Drive Through Pending"));
    EXPECT_TRUE(IsLampOn(LampKind::StopGoActive));
    EXPECT_FALSE(IsLampOn(LampKind::LowFuel));
    car.fuel = 0.04f * car.fuelCapacity;
    EXPECT_TRUE(IsLampOn(LampKind::LowFuel));
    EXPECT_EQ(GetLampState(LampKind::count), -1);
    car.engineSpeed = 628.3f;  // 6000 rpm, half-way up a tachometer that begins at 3000
    EXPECT_TRUE(IsLampOn(LampKind::SDID_RPM1 + 10));
    EXPECT_FALSE(IsLampOn(LampKind::SDID_RPM1 + 12));
    car.engineSpeed = car.revLimit / 2;
    EXPECT_EQ(GetShiftLightMask(), 0xFFFFu);
}

TEST(Readouts, TheOnlyLapOfARaceEndsUnderTheChequeredFlagButDoesNotBeginSo) {
    Session session;
    session.SetUpRace(0, 1);
    ASSERT_TRUE(session.Load());  // on the grid, just before the line
    EXPECT_FALSE(IsLampOn(LampKind::CheckeredFlagActive));
    session.Slot().scoring->lapTiming = lapTimed;
    EXPECT_TRUE(IsLampOn(LampKind::CheckeredFlagActive));
}

TEST(Readouts, GapsAfterTheFlagAreThoseOfTheFinish) {
    Session session;
    session.SetUpRace(1, 3);
    ASSERT_TRUE(session.Load());
    VehicleScoring &winner = *session.Slot(1).scoring, &second = *session.Slot().scoring;
    winner.finishStatus = second.finishStatus = finishedVehicle;
    winner.laps = second.laps = 3;
    winner.finishTime = 180, second.finishTime = 182.5f;
    EXPECT_EQ(ComputeGapBetweenVehicles(&session.Slot(1), &session.Slot()).value().time, -2.5f);
    second.laps = 2;
    EXPECT_EQ(ComputeGapBetweenVehicles(&session.Slot(1), &session.Slot()).value().laps, 1);
}

TEST(Readouts, AgreeWithRaceControlInARace) {
    Session session;
    session.SetUpRace(6, 3);
    playerFile->showExtraLap.SetClamped(1);
    ASSERT_TRUE(session.Load());
    session.HandPlayerToAI();
    const auto inPlace = [](int index) -> VehicleSlot& {
        return dynMan->slots[size_t(steward->GetSlotInPlace(index))];
    };
    ASSERT_TRUE(session.RunUntil([&] { return inPlace(1).scoring->laps == 1; }, 200));
    session.Run(0.5);
    dynMan->SetViewedSlot(&inPlace(1));
    EXPECT_EQ(Text(TextKind::PositionOutOfMax), " 2/7");
    EXPECT_EQ(Text(TextKind::LapsOutOfMax), " 2/3");
    EXPECT_EQ(Text(TextKind::DriverAheadSplitHeader), inPlace(0).GetDriverName() + ":");

    const float atLine = inPlace(1).scoring->GetLapStart(1) - inPlace(0).scoring->GetLapStart(1);
    EXPECT_NEAR(ComputeGapBetweenVehicles(&inPlace(0), &inPlace(1)).value().time, atLine, 0.2 + 0.2 * atLine);
    playerFile->realtimeSplits.SetClamped(false);
    EXPECT_EQ(Text(TextKind::DriverAheadSplit), FormatSignedTime('-', atLine).View());
    EXPECT_EQ(GetStandingsRows()[0].gap.View(), Text(TextKind::DriverAheadSplit));
    inPlace(0).scoring->laps += 2;
    EXPECT_EQ(Text(TextKind::DriverAheadSplit), " -2 LAPS");

    onScreen->standingsScroll = -1;
    EXPECT_EQ(GetStandingsFirstRow(), 0);
    EXPECT_EQ(onScreen->standingsScroll, 0);
    playerFile->standingsFunc.SetClamped(OnScreen::standingsWrap);
    EXPECT_EQ(GetStandingsFirstRow(), 6);
}

TEST(DisplayKeys, PageAndSwitchTheDisplayAndRememberIt) {
    Session session;
    ASSERT_TRUE(session.Load());
    session.Run(1);
    const auto box = [] { return hudState.overlay.raceHudPage->flags & HudElement::anyMfd; };
    playerFile->lcdDisplayModes.SetClamped(0);
    for (const int32_t page : {MfdPage::pit, MfdPage::penalties, MfdPage::timing}) {
        Press(session, CC_DisplayMode);
        EXPECT_EQ(onScreen->mfdMode, page);
    }
    Press(session, CC_DisplayMode);
    Press(session, CC_ToggleMFDC);  // the stored number of the pit page must not count as this key's
    EXPECT_EQ(box(), HudElement::aidsMfd);
    for (const uint32_t shown : {uint32_t(HudElement::statusPicture), 0u}) {
        Press(session, CC_ToggleMFDD);
        EXPECT_EQ(box(), shown);
    }
    Press(session, CC_ToggleHUDMFD);
    EXPECT_EQ(playerFile->hudMFD, MfdPage::vehicleStatus + 1);
    Press(session, CC_ToggleHUDMFD);
    EXPECT_EQ(playerFile->hud, HudPart::raceStats | HudPart::tachometer);

    for (void (*const endStop)() : {+[] { RevertTemporaryHudOption(); }, +[] { onScreen->Restart(); }}) {
        OnAutomaticPitMenuEvent(true);
        EXPECT_EQ(box(), HudElement::pitMfd);
        endStop();
        Press(session, CC_DisplayMode);
        EXPECT_EQ(box(), 0u);
    }
    playerFile->hudTachometer.SetClamped(0);  // as the player may do in the menus, in the middle of a session
    ShowChosenHudParts();
    EXPECT_EQ(hudState.overlay.raceHudPage->flags, HudElement::statBar);

    Press(session, CC_DisplayVehicleLabels);
    EXPECT_EQ(playerFile->displayVehicleLabels, 3);
    EXPECT_FALSE(RequestTvOverlayPage(driverTvOverlayPage));
}

TEST(DisplayKeys, ChooseWhatTheNextStopDoes) {
    RuleSession session;
    session.StartRace(0, 9);
    VehiclePitState& pit = session.Pit();
    pit.SetFuelChoice(10);
    Press(session, CC_PitRequest);  // brings the menu up
    const int32_t before = pit.menu[PitEntry::fuel].index;
    for (const Control key : {CC_PitMenuDown, CC_PitMenuUp, CC_PitMenuIncrementValue,
                              CC_PitMenuIncrementValue, CC_PitMenuDecrementValue})
        Press(session, key);
    EXPECT_EQ(pit.menu[PitEntry::fuel].index, (before + 1) % pit.menu[PitEntry::fuel].count);
    EXPECT_NEAR(GetLastPitMenuChange().value(), session.Time(), 0.2);

    ASSERT_TRUE(session.DriveToStall());
    const float fuel = session.Car().fuel;
    ASSERT_TRUE(session.RunUntil([&] { return pit.state == PitStatus::leaving; }, 30));
    EXPECT_NEAR(session.Car().fuel, fuel + 11, 0.1);
}

TEST(MessageCenter, SaysThatTheGameIsPausedUntilItGoesOn) {
    Session session;
    ASSERT_TRUE(session.Load());
    session.Run(0.1);
    ClearMessageCenter();
    AddMessageCenterMessage("Blue flag");
    Press(session, CC_Pause);
    session.Run(10);
    EXPECT_EQ(messageCenter.messages.CountVisibleLines(), 1);
    Press(session, CC_Pause);
    EXPECT_THAT(Messages(), ElementsAre("Blue flag"));
}

TEST(MessageCenter, KeepsEachLineOnceWithinItsDetail) {
    Session session;
    AddMessageCenterMessage("too early");
    ASSERT_TRUE(session.Load());
    session.Run(0.1);
    ClearMessageCenter();
    playerFile->messageCenterDetail.SetClamped(2);
    for (const char* text : {"100%s", "Pit Now", "blue", "100%s"}) AddMessageCenterMessage(text, 2);
    AddMessageCenterMessage("detail", 3);
    RemoveMessageCenterMessage("pit now");
    EXPECT_THAT(Messages(), ElementsAre("100%s", "blue", "Pit Now"));

    playerFile->messageCenterDetail.SetClamped(3);
    PostRemoveMessageEvent("T NO", true), PostAddMessageEvent(std::string(500, 'x'));
    session.Run(0.1);
    EXPECT_THAT(Messages(), ElementsAre(std::string(159, 'x'), "100%s", "blue"));
    for (int i = 0; i < 46; ++i) AddMessageCenterMessage(std::to_string(i));
    EXPECT_EQ(Messages().back(), "100%s");
}

}  // namespace

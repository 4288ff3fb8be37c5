// The widgets of settings, rules and weather: what their arrows do, and that it reaches files and the race.
#include <gmock/gmock.h>

#include "../example/tools/kit/packarchive.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "render/videodriver.h"
#include "screens/frontend.h"
#include "screens/menustate.h"
#include "screens/settings/screenmode.h"
#include "screens/weather/weathersettings.h"
#include "screens/weather/weathertimeline.h"
#include "screens/widgetfactory.h"
#include "sound/soundman.h"
#include "support/gamemenus.h"
#include "ui/widgets/slider.h"
#include "world/vidman.h"
#include "world/weather/weather.h"

namespace {

using testing::HasSubstr;

std::string Shown(const GameMenus& menus, WidgetType type) {
    return menus.Find<Options_SpinBox>(type).GetText();
}
std::string Name(WidgetType type) { return std::string(GetWidgetTypeNames()[type]); }
GameModeSettings& Weekend() { return playerFile->mode[grandPrixMode]; }

// The texts after each of the steps ('+' or '-') of a spin box that stands on no page.
std::string Walk(WidgetType type, std::string_view steps) {
    const NewWidget widget = CreateWidget(type);
    auto& box = dynamic_cast<Options_SpinBox&>(*widget);
    box.UpdateInput();
    std::string texts = box.GetText();
    for (const char step : steps) {
        box.Step(step == '+');
        box.UpdateInput();
        texts += '|' + box.GetText();
    }
    return texts;
}

void Slide(GameMenus& menus, WidgetType type, float share) {
    const auto& slider = menus.Find<Options_SliderBar>(type);
    menus.Click(MenuPoint{slider.GetX1() + int(share * float(slider.GetTrackLength())), slider.top + 10});
}

TEST(SettingWidgets, SpinBoxesStepWrapAndStopAsTheirSettingsAsk) {
    GameMenus menus({.script = PageOf("")});
    PlayerFile& p = *playerFile;
    GameModeSettings& w = Weekend();
    const struct {
        WidgetType type;
        PFLong& setting;
        int32_t from;
        const char *steps, *texts;
        PFLong* preset;  // which becomes "Custom" with the step
    } cases[] = {
        {APP_SpinBox_DrivingAid_AntilockBrakes, p.antilockBrakes, 2, "+-", "High|Off|High", &p.difficulty},
        {APP_SpinBox_GraphOpt_OpponentDetail, p.opponentDetail, 3, "+-", "Full|Full|High", &p.basicDisplay},
        {APP_SpinBox_MechFail_MechFailure, w.failureRate, 3, "+", "Time Scaled|Off", &p.basicRules},
        {APP_SpinBox_GameOpt_HUD, p.hud, 0, "--", "Off|On|Off", nullptr},
        {App_SpinBox_GameOpt_MessageCenterDetail, p.messageCenterDetail, 3, "++", "On|Off|On",
         &p.basicDisplay},
        {APP_SpinBox_GraphOpt_StartingView, p.startingView, 7, "+-", "Onboard #002|TV Cockpit|Swingman",
         &p.basicDisplay},
        {APP_SpinBox_GraphOpt_FOV, p.verticalFOVDegrees, 10, "-++--", "Default|100|Default|35|Default|100",
         &p.basicDisplay},
        {APP_SpinBox_GraphOpt_Rearveiw, p.rearview, 2, "++", "On|Off|On", &p.basicDisplay},
        {APP_SpinBox_GraphOpt_MinFramerate, p.autoDetailFramerate, 0, "++---", "Off|15|16|15|Off|Off",
         &p.basicDisplay},
        {APP_SpinBox_GraphOpt_MinFramerate, p.autoDetailFramerate, 150, "+", "150|150", &p.basicDisplay},
        {APP_SpinBox_GameOpt_SpotterLaptimes, p.spotterLaptimes, 2, "+", "Always|Never", nullptr},
        {APP_SpinBox_Sound_Channels, p.maximumEffects, 9, "--", "9|8|8", nullptr},
        {APP_SpinBox_Sound_Channels, p.maximumEffects, 63, "++", "63|64|64", nullptr},
        {APP_SpinBox_Sound_Speak_Config, p.outputChannels, 0, "--",
         "Headphones|Windows Settings|Windows Settings", nullptr},
        {APP_SpinBox_GameOpt_QRStartPos, p.startingPos, 1, "--", "1|Random|Random", &p.basicRules},
        {APP_SpinBox_GameOpt_CH_TireWear, p.mode[championshipMode].tireWearMultiplier, 1, "--",
         "Normal|Off|X7", &p.basicRules},
        {APP_SpinBox_GameOpt_RaceLaps, w.raceLaps, 2, "-+", "2|1500|2", &p.basicRules},
        {APP_SpinBox_GameOpt_RaceTime, w.raceFinishCriteria, 1, "+", "N/A|N/A", &p.basicRules},
        {APP_SpinBox_GameOpt_RaceTime, w.raceFinishCriteria, 3, "+", "2:00:00|2:01:00", &p.basicRules},
        {APP_SpinBox_GameOpt_RaceTime, w.raceFinishCriteria, 0, "-", "10%|9%", &p.basicRules},
        {APP_SpinBox_GameOpt_RaceLaps, w.raceFinishCriteria, -2, "-----", "9%|8%|7%|6%|5%|200%",
         &p.basicRules},
        {APP_SpinBox_GameOpt_RaceFinishCriteria, w.raceFinishCriteria, 3, "+", "Laps and Time|% Track Laps",
         &p.basicRules},
        {APP_SpinBox_GameOpt_TimeScale, w.raceTimeScale, 7, "+--", "X7|X10|X5|X4", &p.basicRules},
        {APP_SpinBox_GameOpt_TimeScale, w.raceTimeScale, 60, "++--", "X60|Use Race %|None|Use Race %|X60",
         &p.basicRules},
        {APP_SpinBox_GameOpt_MP_Formation, p.mode[multiplayerMode].formationLap, 0, "+++++",
         "Standing|Formation/Standing|Fast Rolling|Rolling|Default|Standing", &p.basicRules},
        {APP_SpinBox_GameOpt_StartingTime_Prac, p.practice1StartingTime, 1410, "++--",
         "11:30 PM|Random|Random Daytime|Random|11:30 PM", nullptr},
        {APP_SpinBox_GameOpt_StartingTime, w.raceStartingTime, 75, "--", "1:15 AM|12:30 AM|12:00 AM",
         &p.basicRules},
        {APP_SpinBox_RaceCond_PracticeLength, p.practiceLength, 9, "++--", "9|10|15|10|9", nullptr},
        {APP_SpinBox_RaceCond_PracticeLength, p.practiceLength, 95, "--", "95|80|75", nullptr},
        {APP_SpinBox_RaceCond_WarmupLength, p.warmupLength, 85, "++-", "85|90|105|90", nullptr},
    };
    for (const auto& [type, setting, from, steps, texts, preset] : cases) {
        SCOPED_TRACE(Name(type));
        for (PFLong* each : {&p.difficulty, &p.basicRules, &p.basicDisplay}) each->SetClamped(2);
        setting.SetClamped(from);
        EXPECT_EQ(Walk(type, steps), texts);
        for (PFLong* each : {&p.difficulty, &p.basicRules, &p.basicDisplay})
            EXPECT_EQ(*each == 0, each == preset) << each->key;
    }
    EXPECT_EQ(p.hudTachometer + p.hudRaceStats + p.hudMFD, 0) << "they went off with the HUD";

    p.difficulty.SetClamped(2);
    p.ApplyDifficulty();
    EXPECT_EQ(Walk(APP_SpinBox_DrivingAid_AutoReverse, "+"), "On|Off");
    EXPECT_EQ(Walk(APP_SpinBox_GameOpt_Difficulty, "--"), "Novice|Beginner|Beginner");
    p.qualifyingStartingTime.SetClamped(15);
    EXPECT_EQ(Walk(APP_SpinBox_GameOpt_StartingTime_Qual, "-"), "12:15 AM|Default ( 9:00 AM )");
    vidMan->shaderPurgePending = false;
    p.basicDisplay.SetClamped(2);
    EXPECT_EQ(Walk(APP_SpinBox_GameOpt_KPH_or_MPH, "+"), "KPH|MPH");
    EXPECT_EQ(p.basicDisplay, 2) << "the unit is not a matter of quality";
    EXPECT_EQ(Walk(APP_SpinBox_GameOpt_Road_Reflections, "+"), "Yes|No");
    EXPECT_TRUE(vidMan->shaderPurgePending && !p.roadReflections);

    p.SetGameMode(multiplayerMode);
    EXPECT_EQ(Walk(APP_SpinBox_RaceCond_QualifyingLength, "+"), "10|15");
    EXPECT_EQ(mpFile->qualifyingTime, 15);
    EXPECT_EQ(Walk(APP_SpinBox_RaceCond_QualifyingLaps, "-+"), "Unlimited|254|Unlimited");
    mpFile->qualifyingLaps.SetClamped(2);
    EXPECT_EQ(Walk(APP_SpinBox_RaceCond_QualifyingLaps, "--").substr(0, 12), "2|1|Default ");
}

TEST(SettingWidgets, WhatIsChosenOnThePagesReachesTheRace) {
    GameMenus menus;
    menus.GoTo("DIFFICULTY");
    menus.Spin(APP_SpinBox_GameOpt_Difficulty, 2);
    EXPECT_EQ(Shown(menus, APP_SpinBox_DrivingAid_ShiftMode), "Off") << "as a veteran";
    Slide(menus, APP_Slider_GameOpt_DamageMultiplier, 0);
    EXPECT_EQ(Shown(menus, APP_SpinBox_GameOpt_Difficulty), "Custom");
    EXPECT_EQ(playerFile->Current().damageMultiplier, 0) << "also for a race that runs";
    Slide(menus, APP_Slider_GameOpt_AIDriverStrength, 1);
    menus.Spin(APP_SpinBox_DrivingAid_AntilockBrakes);

    menus.GoTo("RULES");
    menus.Spin(APP_SpinBox_GameOpt_Opponents, -7);
    EXPECT_EQ(Shown(menus, APP_SpinBox_GameOpt_BasicRules), "Custom");
    menus.GoTo("SESSIONS");
    menus.Click(APP_CheckBox_RunPractice4);
    EXPECT_TRUE(playerFile->runPractice2 &&
                menus.Find<Options_CheckBox>(APP_CheckBox_RunPractice3).IsChecked());
    menus.Click(APP_CheckBox_RunPractice1);
    EXPECT_FALSE(playerFile->runPractice2 ||
                 menus.Find<Options_CheckBox>(APP_CheckBox_RunPractice4).IsChecked());
    menus.Spin(APP_SpinBox_GameOpt_RaceLaps, -2);
    menus.Spin(APP_SpinBox_GameOpt_StartingTime, 2);
    menus.GoTo("KV2_RACE_OPTIONS");
    menus.Spin(APP_SpinBox_RaceCond_Weather, -1);

    menus.StartSession();
    ASSERT_TRUE(menus.WaitUntil([] { return game->IsRaceSession(); }, 1));
    const GameModeSettings& race = playerFile->Current();
    EXPECT_EQ(race.opponents, 2);
    EXPECT_EQ(race.raceLaps, 3);
    EXPECT_EQ(race.damageMultiplier, 0);
    EXPECT_EQ(race.aiDriverStrength, 120);
    EXPECT_EQ(playerFile->antilockBrakes, 1);
    menus.Drive();
    menus.Wait(0.2f);
    EXPECT_NEAR(weather->GetTimeOfDay(), 15 * 3600, 60);
    EXPECT_GE(weatherSchedule.lists[WeatherSchedule::race].back().Sky, firstRainySky);
}

std::string ShownPresets(GameMenus& menus) {
    std::string texts;
    for (const auto& [page, type] : {std::pair("RULES", APP_SpinBox_GameOpt_BasicRules),
                                     {"DIFFICULTY", APP_SpinBox_GameOpt_Difficulty},
                                     {"DISPLAY", APP_SpinBox_GameOpt_BasicDisplay}}) {
        menus.GoTo(page);
        menus.Frame();
        texts += Shown(menus, type) + '|';
    }
    return texts;
}

TEST(SettingWidgets, ANewProfileTakesItsPresetsAndKeepsThemUntilASettingDiffers) {
    GameMenus menus;
    EXPECT_FLOAT_EQ(Weekend().raceLength, 0.5f);
    EXPECT_FLOAT_EQ(playerFile->aiAggression, 0.25f);
    ASSERT_TRUE(playerFile->Save() && playerFile->LoadProfile());
    playerFile->Current().damageMultiplier.SetClamped(100);  // as a host's session leaves it
    EXPECT_EQ(ShownPresets(menus), "Strict|Intermediate|High|");
    EXPECT_EQ(playerFile->textureFilter, 3) << "though this device shows it as bilinear";

    playerFile->throttleControl.SetClamped(0);  // as the keys in the car do
    playerFile->rearview.SetClamped(0);
    EXPECT_EQ(ShownPresets(menus), "Strict|Custom|Custom|");
    EXPECT_EQ(playerFile->throttleControl, 0);
    EXPECT_EQ(playerFile->rearview, 0);
}

TEST(SettingWidgets, PresetsLeaveAStoredProfileAndTheCommandLineAlone) {
    GameMenus menus({.commandLine = "+profile Player +nosecam", .prepare = [](StartFolder& folder) {
                         folder.Write("Forgeyard/UserData/Player/Player.PLR",
                                      "GPRIX Opponents=\"3\"\nShift Mode=\"0\"\n");
                     }});
    EXPECT_EQ(ShownPresets(menus), "Custom|Custom|Custom|");
    EXPECT_EQ(Weekend().opponents, 3);
    EXPECT_EQ(playerFile->shiftMode, 0);
    EXPECT_EQ(playerFile->startingView, 2);
}

TEST(SettingWidgets, AModeKeepsItsOpponentsWhenAQuickRaceLeavesTheirPage) {
    GameMenus menus;
    PFString& online = playerFile->mode[multiplayerMode].allowedVehicles;
    online.Set("|Other");
    playerFile->SetGameMode(multiplayerMode);
    menus.GoTo("OPPONENTS");
    playerFile->SetupQuickRace();
    menus.GoTo("RULES");
    EXPECT_EQ(online.current, "|Other");
}

TEST(SettingWidgets, ASeasonKeepsItsSessionsAndItsOpponentsStrength) {
    GameMenus menus;
    playerFile->difficulty.SetClamped(0);
    playerFile->mode[championshipMode].aiDriverStrength.SetClamped(80);
    playerFile->SetGameMode(championshipMode);
    menus.GoTo("DIFFICULTY");
    Slide(menus, APP_Slider_GameOpt_AIDriverStrength, 1);
    EXPECT_EQ(playerFile->Current().aiDriverStrength, 80);
    menus.GoTo("SESSIONS");
    menus.Click(APP_CheckBox_RunPractice1);
    EXPECT_TRUE(playerFile->runPractice1);
    EXPECT_EQ(menus.Find(APP_CheckBox_RunPractice1).GetState(), Options_CheckBox::disabledState);
}

TEST(SettingWidgets, SlidersWriteTheirShareAndOtherSpeakersRestartTheSound) {
    GameMenus menus({.prepare = [](StartFolder&) { soundMan->noSound = false; }});
    menus.GoTo("DISPLAY");
    EXPECT_EQ(menus.Find(APP_Slider_GraphOpt_ExaggerateYaw).caption1, "0%");
    Slide(menus, APP_Slider_GraphOpt_ExaggerateYaw, 0.25f);
    EXPECT_EQ(menus.Find(APP_Slider_GraphOpt_ExaggerateYaw).caption1, "-50%");
    EXPECT_FLOAT_EQ(playerFile->exaggerateYaw, -0.4f);
    Slide(menus, APP_Slider_GraphOpt_LookaheadAngle, 1);
    EXPECT_EQ(menus.Find(APP_Slider_GraphOpt_LookaheadAngle).caption1, "100%");
    EXPECT_FLOAT_EQ(playerFile->lookaheadAngle, 0.2f);
    EXPECT_EQ(Shown(menus, APP_SpinBox_GraphOpt_TextureFilter), "Bilinear") << "all that this device has";

    menus.GoTo("SOUND");
    Slide(menus, APP_Slider_Sound_TireVolume, 1);
    EXPECT_EQ(menus.Find(APP_Slider_Sound_TireVolume).caption1, "200%");
    menus.Spin(APP_SpinBox_Sound_Speak_Config, -1);
    menus.GoTo("DISPLAY");
    menus.Spin(APP_SpinBox_GameOpt_Units);  // makes the clicking sound
    EXPECT_TRUE(menus.Screens().FindSound("click.wav")) << "the sound has started anew";
    CloseOptionsScreens();
    EXPECT_EQ(std::ranges::count(MasGetSearchPaths(), playerFile->GetUIFolder()), 0)
        << "the next menus may have a folder of their own";
}

TEST(VideoSettings, ApplyOnlyWhatHasChangedAndResizeTheWindow) {
    GameMenus menus({.prepare = [](StartFolder&) { config->CustomVidRes = {640, 360}; }, .window = true});
    const auto apply = [&] {
        menus.Click(APP_Unique_Button_Config_Apply_Changes);
        menus.Wait(0.06f);
        const bool restarts = menus.Page() != "VIDEO";
        menus.GoTo("VIDEO");
        return restarts;
    };
    const auto step = [&](WidgetType type, bool up) { menus.Find<Options_SpinBox>(type).Step(up); };
    menus.GoTo("VIDEO");
    EXPECT_EQ(Shown(menus, APP_Unique_SpinBox_Config_Video_Resolution), "640  x 360  32 bit");
    EXPECT_TRUE(menus.Find(APP_Unique_CheckBox_Config_Video_MultiView).IsDisabled());
    EXPECT_FALSE(apply());

    step(APP_Unique_SpinBox_Config_Video_FXAA, true);
    EXPECT_TRUE(apply());
    EXPECT_TRUE(config->UsePostFX);

    for (const bool windowed : {false, true}) {
        menus.Find<Options_CheckBox>(APP_Unique_CheckBox_Config_Video_Windowed).SetChecked(windowed);
        EXPECT_TRUE(apply());
        EXPECT_EQ(vidMan->screenWidth, windowed ? 640 : GetDesktopMode()->width);
        EXPECT_EQ(config->VideoModeRes.width, GetDesktopMode()->width);
    }

    menus.Find<Options_CheckBox>(APP_Unique_CheckBox_Config_Video_WidescreenUI).SetChecked(false);
    step(APP_Unique_SpinBox_Config_Video_Resolution, true);  // the largest, the screen's own, which is 4:3
    menus.Frame();
    EXPECT_TRUE(menus.Find<Options_CheckBox>(APP_Unique_CheckBox_Config_Video_WidescreenUI).IsChecked());
    EXPECT_TRUE(apply());
    EXPECT_EQ(vidMan->screenWidth, GetDesktopMode()->width);
    EXPECT_THAT(ReadWholeFile(MakePath(Folder::userData, "Config.ini")).value(),
                HasSubstr(std::to_string(vidMan->screenWidth)));
}

TEST(WeatherSettings, AScriptedPlanIsEditedNodeByNodeAndKept) {
    GameMenus menus;
    menus.GoTo("KV2_RACE_OPTIONS");
    WeatherSchedule tracks;
    ASSERT_TRUE(tracks.Read(WeatherSchedule::GetTrackPlanPath()));
    EXPECT_EQ(weatherSchedule, tracks);
    auto& strip = menus.Find<Options_WeatherSliceScroll>(APP_Selbox_WeatherSlicePicker_Race);
    std::vector<WeatherNode>& nodes = weatherSchedule.lists[WeatherSchedule::race];
    nodes.assign(5, {.Duration = 60, .Sky = 4, .Temperature = 20, .WindSpeed = 10});
    ++WeatherPlanChanges;
    menus.Frame();
    EXPECT_EQ(strip.GetItemCount(), 10);
    EXPECT_TRUE(menus.Find(APP_SpinBox_Weather_Race_Rain_Chance).IsDisabled());

    menus.Click(MenuPoint{strip.GetItem(4)->x + 9, strip.GetItem(4)->y + 9});
    EXPECT_EQ(Shown(menus, APP_SpinBox_Weather_Race_Starttime), "%50");
    menus.Spin(APP_SpinBox_Weather_Race_Sky);
    EXPECT_EQ(Shown(menus, APP_SpinBox_Weather_Race_Rain_Chance), "100%");
    EXPECT_EQ(Shown(menus, APP_SpinBox_RaceCond_Weather), "Scripted");
    EXPECT_EQ(Shown(menus, APP_SpinBox_Weather_Race_Windspeed), "36.0 kph");
    playerFile->measurementUnits.SetClamped(1);

    menus.Spin(APP_SpinBox_Weather_NodeType);
    menus.Spin(APP_SpinBox_Weather_Race_Duration, -1);
    EXPECT_EQ(strip.GetItemCount(), 4 * 8 + 6);
    EXPECT_EQ(CurrentWeatherNode, 2);
    EXPECT_TRUE(menus.Find(APP_SpinBox_Weather_Race_Starttime).IsDisabled());
    EXPECT_EQ(Shown(menus, APP_SpinBox_Weather_Race_Windspeed), "22.4 mph");
    EXPECT_EQ(Shown(menus, APP_SpinBox_Weather_Race_Tempature), "68 F.");

    const WeatherSchedule scripted = weatherSchedule;
    nodes.resize(1);
    ++WeatherPlanChanges;
    menus.Frame();
    EXPECT_EQ(CurrentWeatherNode, 0) << "a plan may be shorter than the one before";
    weatherSchedule = scripted;

    menus.Spin(APP_SpinBox_RaceCond_Weather, -1);
    EXPECT_EQ(weatherSchedule, tracks);
    menus.Spin(APP_SpinBox_RaceCond_Weather);
    EXPECT_EQ(weatherSchedule, scripted);

    menus.GoTo("RULES");
    weatherSchedule.SetDefaults();  // as after a new start of the program
    for (const char* page : {"KV2_QUAL_OPTIONS", "KV2_RACE_OPTIONS"}) menus.GoTo(page);
    EXPECT_EQ(weatherSchedule, scripted);
}

TEST(WeatherSettings, ATracksPlanMayLieInAnArchive) {
    const std::string folder = "Forgeyard\\Locations\\Larkfield\\";
    GameMenus menus({.script = PageOf("")});
    SelectTrackByName("Larkfield");
    GetChosenModeSettings().weather.SetClamped(WeatherSetting::tracksPlan);
    WeatherSchedule packed;
    ASSERT_TRUE(packed.Read(folder + "Shower.wet"));
    menus.Write(folder + "plan.mas", PackArchive({{"Larkfield.wet", menus.Read(folder + "Shower.wet")}}));
    ASSERT_TRUE(platform::RemoveFile(WeatherSchedule::GetTrackPlanPath()));
    LoadWeatherPlan();
    EXPECT_EQ(weatherSchedule.lists, packed.lists);
}

TEST(TextInputs, FilterWhatIsTypedAndStoreIt) {
    std::string inputs;
    int top = 0;
    for (const WidgetType type :
         {TextInput_PlayerName, TextInput_Location, TextInput_Multi_Host_IP_Address,
          TextInput_Multi_FilterValue, TextInput_MultiGameName, TextInput_QuickChat_03})
        inputs += Gizmo(Name(type), "", {100, top += 50});
    GameMenus menus({.script = PageOf(inputs)});
    const auto type = [&](WidgetType input, std::string_view text) {
        menus.Click(input);
        menus.Type(text);
    };
    EXPECT_EQ(menuState.gameName, "Player");
    playerFile->playerName.Set("");
    mpFile->filterSecondOperand.Set("old");
    type(TextInput_PlayerName, " Ann B.");
    type(TextInput_Multi_Host_IP_Address, "my host/.net:64");
    EXPECT_EQ(playerFile->playerName.current, "Ann B");
    EXPECT_EQ(menuState.hostAddress, "myhost.net:64");
    menus.Find<Options_TextInputBox>(TextInput_Multi_FilterValue).SetText("*any");
    type(TextInput_QuickChat_03, "!");
    menus.Key(ScanCode::enter);
    type(TextInput_QuickChat_03, "?");
    menus.Key(ScanCode::escape);  // gives up only this edit
    type(TextInput_Location, "St. Ives/GB");
    menus.Key(ScanCode::enter);
    EXPECT_EQ(playerFile->location.current, "St. Ives/GB");
    type(TextInput_Location, "Leeds");
    playerFile->location.Set("York");  // as when another profile is chosen
    menus.GoTo("KV2_MAIN");
    EXPECT_EQ(playerFile->location.current, "York");
    EXPECT_TRUE(playerFile->quickChat[2].current.ends_with('!'));
    EXPECT_EQ(mpFile->defaultIPAddress.current, "myhost.net:64");
    EXPECT_EQ(mpFile->filterSecondOperand.current, "");
}

TEST(TextInputs, ADriversNameEndsWhereTheMenusHaveNoMoreRoom) {
    GameMenus menus;
    menus.GoTo("PROFILE");
    menus.Click(TextInput_PlayerName);
    menus.Type(std::string(40, 'W'));
    menus.Key(ScanCode::enter);
    EXPECT_EQ(playerFile->playerName.current, std::string(17, 'W'));
}

TEST(TextInputs, AChatLineIsSentOnlyWhenSomebodyListens) {
    GameMenus menus({.script = PageOf(Gizmo("TextInput_Multi_ChatInput"))});
    const auto say = [&](std::string_view text) {
        auto& input = menus.Find<Options_TextInputBox>(TextInput_Multi_ChatInput);
        menus.Type(text);
        eventQueues->Clear();
        const uint16_t enter[] = {ScanCode::enter};
        input.OnKeys(enter);
        EXPECT_TRUE(input.GetText().empty() && input.HasKeyFocus());
        eventQueues->stepB.MergePending();
        int position = 0;
        const GameEvent* event = eventQueues->stepB.ReadNext(position);
        return event && event->Is(EventCategory::misc, MiscEvent::ChatLine) ? std::string(event->GetText())
                                                                            : "none";
    };
    EXPECT_EQ(say("hello"), "none");
    netComm->anyPort = true;
    ASSERT_TRUE(netComm->Host(false, "Game"));
    EXPECT_EQ(say("hello"), "hello");
    EXPECT_EQ(say(""), "none");
    netComm->LeaveSession();
}

TEST(PluginOptions, ComeFromTheirSectionAndGoBackIntoIt) {
    GameMenus menus({.script = PageOf(Gizmo("APP_SpinBox_Custom_Plugin", "NAME=Gain"))});
    auto& box = menus.Find<Options_SpinBox>(APP_SpinBox_Custom_Plugin);
    const auto step = [&](bool up) { return box.Step(up), menus.Frame(), box.GetText(); };
    const std::string path = playerFile->GetProfileFolder() + "CustomPluginOptions.ini";
    EXPECT_EQ(step(true), "1");
    menus.GoTo("KV2_MAIN");
    EXPECT_FALSE(ReadTextFile(path));

    const std::string head = "[Other]\nSetting=7\n[gain] of the wheel\n",
                      keys =
                          "Number=3\nStartValue=0.5\nIncValue=0.25\nPrecision=2\nPostfix=\" x\"\n"
                          "Enum[0]=\"Low\"\nEnum[-1]=\"No\"\nEnum[5000]=\"No\"\n",
                      tail = "[Last]\nWrapAround=1\nSetting=4";
    ASSERT_TRUE(WriteBinaryFile(path, head + keys + "Setting=1\n" + tail));
    menus.GoTo("KV2_MAIN");
    EXPECT_EQ(box.GetText(), "0.75 x");
    EXPECT_EQ(step(false), "Low x");
    for (const char* text : {"0.75 x", "1.00 x", "1.00 x"}) EXPECT_EQ(step(true), text);
    menus.GoTo("KV2_MAIN");
    EXPECT_EQ(ReadTextFile(path), head + "Setting=2\n" + keys + tail);
    EXPECT_EQ(ReadTextFile(path + ".bak"), head + keys + "Setting=1\n" + tail);
}

}  // namespace

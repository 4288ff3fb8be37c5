// The garage of the example's menus, worked with mouse and keys.
#include <gmock/gmock.h>

#include "foundation/smartfile.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "platform/system.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/vehiclescoring.h"
#include "screens/gamemessage.h"
#include "screens/garage/adjustments.h"
#include "screens/garage/geargraphs.h"
#include "screens/garage/notepad.h"
#include "support/gamemenus.h"
#include "support/testinput.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/setupfolders.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

constexpr WidgetType fileList = APP_Unique_Selbox_GarageSettingsFolderContentDisplay,
                     folderList = APP_Unique_Selbox_GarageSettingsFolderList;

struct Garage : testing::Test {
    GameMenus menus;

    // GoogleTest builds a new fixture for each test, so every test gets menus of its own and
    // begins in the garage of a running test day.
    Garage() {
        menus.Click("Test day");
        menus.StartSession();
        menus.Click("Garage");
    }
    // This reads the setup itself and not the text of a widget, so a test sees whether a click has
    // reached the car's data.
    static int Chosen(GarageSetup::General k) { return PlayerGarageSetup.general[k].chosen; }
    static int Chosen(size_t wheel, GarageSetup::OfWheel k) {
        return PlayerGarageSetup.wheels[wheel][k].chosen;
    }

    // The tab comes first because the spin box has to be on the page shown. Each step moves the
    // chosen index by one, down if steps is negative.
    void Change(std::string_view tab, WidgetType type, int steps) {
        menus.Click(tab);
        menus.Spin(type, steps);
    }
    // The point lies a little inside the first row whose text begins with start. A missing row
    // throws, so the test fails with the row's name instead of clicking somewhere else.
    MenuPoint Row(WidgetType type, std::string_view start) {
        const auto& list = menus.Find<Options_ScrollingSelect>(type);
        for (int row = 0; row < list.GetItemCount(); ++row)
            if (list.GetItemText(row).starts_with(start)) return {list.left + 60, list.GetRowTop(row) + 4};
        throw std::runtime_error("no row " + std::string(start));
    }
    std::vector<std::string> Files() {
        // A frame has to pass first, so that the list shows what the last click or key has done to
        // the folder.
        menus.Frame();
        const auto& list = menus.Find<Options_ScrollingSelect>(fileList);
        std::vector<std::string> rows;
        for (int row = 0; row < list.GetItemCount(); ++row) rows.emplace_back(list.GetItemText(row));
        return rows;
    }
    // The name field can already hold a name, so it is emptied key by key before typing; otherwise
    // the new name would be added to the old one.
    void Save(std::string_view name) {
        menus.Click("Setups");
        menus.Click("Save");
        while (!garageState.saveName.empty()) menus.Key(ScanCode::backspace);
        menus.Type(name);
        menus.Click(APP_Button_Garage_SaveSetup);
    }
};

}  // namespace

TEST_F(Garage, ASetupIsChangedSavedFoundAgainAndFeltByTheCar) {
    const int fuel = Chosen(GarageSetup::Fuel), pressure = Chosen(3, GarageSetup::Pressure);
    Change("General", APP_SpinBox_Garage_FuelLevel, -5);
    Change("Wheels", APP_SpinBox_Garage_RLPressure, 2);
    EXPECT_EQ(Chosen(3, GarageSetup::Pressure), pressure + 2) << "both sides";
    // From here the sides are separate. Both rear wheels have gone up by 2; the next single step
    // reaches wheel 2 alone, which ends at +3 while wheel 3 stays at +2.
    menus.Click(APP_CheckBox_Garage_Symmetric);
    menus.Spin(APP_SpinBox_Garage_RLPressure);
    EXPECT_EQ(Chosen(2, GarageSetup::Pressure), pressure + 3);
    EXPECT_EQ(Chosen(3, GarageSetup::Pressure), pressure + 2);
    Save("light.1");
    // The dot in the name has become an underscore in the file's name.
    EXPECT_THAT(Files(), ElementsAre("light_1"));

    menus.Click("Overview");
    menus.Click(APP_Button_Garage_LoadFactoryDefaults);
    EXPECT_EQ(Chosen(GarageSetup::Fuel), fuel);
    menus.Click("Setups");
    EXPECT_TRUE(menus.Find(APP_Button_Garage_LoadSetup).IsDisabled());
    menus.Click(Row(fileList, "light"));
    // The comparison is shown beside the current setup and does not replace it, so the box now has
    // two texts to check.
    menus.Click(APP_Button_Garage_LoadComparisonSetup);
    menus.Click("General");
    const auto& box = menus.Find<Options_SpinBox>(APP_SpinBox_Garage_FuelLevel);
    // The chosen index counts from 0 and the fuel shown from 1. If the index were 9, the box would
    // show 10, and the saved setup, five steps lower, 5.
    EXPECT_THAT(box.GetText(), HasSubstr(std::to_string(fuel + 1)));
    EXPECT_THAT(box.secondText, HasSubstr(std::to_string(fuel + 1 - 5)));
    GarageDefinition.fileName = "another.hdv";
    menus.Frame();
    EXPECT_EQ(box.secondText, "--") << "beside another car";

    menus.Click("Setups");
    menus.Click(Row(fileList, "light"));
    menus.Click(APP_Button_Garage_SetSetupAsDefault);
    menus.LeaveSession();
    menus.StartSession();
    // A new session starts with the setup that was made the default, so the pressures are back
    // without anything being loaded by hand.
    EXPECT_EQ(Chosen(2, GarageSetup::Pressure), pressure + 3);
    menus.Click("Garage");
    Change("General", APP_SpinBox_Garage_FuelLevel, -2);
    menus.Drive();
    menus.Wait(0.2f);
    // The saved setup had 5 steps less fuel and 2 more were taken off, which makes 7. The
    // tolerance leaves room for what the car burns during the wait.
    EXPECT_NEAR(dynMan->GetPlayerSlot()->vehicle->fuel, fuel + 1 - 7, 0.1);
}

TEST_F(Garage, EnterInTheNameSavesTheSetupAndEscapeDoesNot) {
    menus.Click("Setups");
    menus.Click("Save");
    menus.Type("fast");
    menus.Key(ScanCode::escape);
    // Escape has ended the typing, so the field is clicked to be typed in again. That the list
    // then holds just "wet" shows that nothing of "fast" was saved or kept.
    menus.Click("SETUP NAME");
    menus.Type("wet");
    menus.Key(ScanCode::enter);
    EXPECT_THAT(Files(), ElementsAre("wet"));

    menus.Click("Save");
    menus.Click("SETUP NAME");
    // The name is still that of the saved file, so Enter leads to the question about overwriting.
    // The same press, still held, must not answer that question.
    HoldKey(ScanCode::enter, true);
    menus.Wait(1);
    EXPECT_EQ(menus.Page(), "GARAGE_SAVE_FILE_OVERWRITE_CONFIRMATION") << "however long the key is held";
    HoldKey(ScanCode::enter, false);
}

TEST_F(Garage, EachSideHasItsOwnFlare) {
    menus.GoTo("GARAGE_GENERAL");
    menus.Frame();
    EXPECT_EQ(menus.Find(APP_SpinBox_Garage_LeftFenderFlare).caption1, "Flare (left)");
    EXPECT_EQ(menus.Find(APP_SpinBox_Garage_RightFenderFlare).caption1, "Flare (right)");
}

TEST_F(Garage, FuelLastsForTheLapsThatTheSessionsConsumptionGives) {
    const double laps = PlayerGarageSetup.lapsPerFuel;
    // With 0 laps the comparison below would hold whatever the multiplier did, since a quarter of
    // 0 is 0.
    ASSERT_GT(laps, 0);
    menus.LeaveSession();
    playerFile->mode[grandPrixMode].fuelConsumptionMultiplier.SetClamped(4);
    menus.StartSession();
    // Four times the consumption leaves a quarter of the laps: fuel for 20 laps would last for 5.
    EXPECT_NEAR(PlayerGarageSetup.lapsPerFuel, laps / 4, 1e-9);
}

TEST_F(Garage, NoSetupIsLostWithoutAQuestionOrAWord) {
    Save("mine");
    Save("other");
    // The current setup now differs from both saved files, so the bytes of the file show whether
    // it has been written over.
    Change("General", APP_SpinBox_Garage_RearWing, -1);
    const std::string path = setupBrowser.GetPath() + "mine.svm", before = *ReadWholeFile(path);
    // The name differs from the saved one only in its capitals and must count as the same file.
    // Until Replace is clicked, the file stays as it was.
    Save("MINE");
    EXPECT_EQ(menus.Page(), "GARAGE_SAVE_FILE_OVERWRITE_CONFIRMATION");
    EXPECT_EQ(ReadWholeFile(path), before);
    menus.Click("Replace");
    EXPECT_NE(ReadWholeFile(path), before) << "the one that was typed, not the current one";
    menus.Click(Row(fileList, "other"));
    menus.Drag(Row(fileList, "other"), menus.Middle("Delete"));
    EXPECT_THAT(Files(), ElementsAre("mine"));

    menus.Click(Row(fileList, "mine"));
    // Dropping a setup on a folder copies it: the file is still at its old path and is compared
    // with the new one.
    menus.Drag(Row(fileList, "mine"), Row(folderList, "Rookmoor"));
    EXPECT_EQ(ReadWholeFile(setupBrowser.GetRoot() + "Rookmoor\\mine.svm"), ReadWholeFile(path));

    Change("General", APP_SpinBox_Garage_RearWing, -1);
    const int wing = Chosen(GarageSetup::RW);
    menus.Click("Setups");
    menus.Click(Row(fileList, "mine"));
    // The file disappears while its row is still in the list. Loading must then report the failure
    // and leave the current wing as it is.
    ASSERT_TRUE(platform::RenameFile(path, path + ".away"));
    menus.Click(APP_Button_Garage_LoadSetup);
    EXPECT_EQ(GetGameMessage(), "Could not load the setup mine");
    EXPECT_EQ(Chosen(GarageSetup::RW), wing);

    ASSERT_TRUE(WriteWholeFile(setupBrowser.GetPath() + "v1.2.svm", "VehicleClassSetting=\"Trucks\"\n"));
    // The file was written past the menus, so the test waits until the browser has read the folder
    // again. It belongs to another class and stays hidden until the toggle shows it.
    menus.Wait(2.1f);
    EXPECT_THAT(Files(), ElementsAre());
    menus.Click(APP_ToggleRelevantSetups);
    menus.Wait(2.1f);
    // Only the last extension is cut off, so the dot inside the name survives.
    EXPECT_THAT(Files(), ElementsAre("v1.2\t N/A"));
    menus.Click(Row(fileList, "v1"));
    menus.Click(APP_Button_Garage_ToDeleteSetup);
    menus.Click(APP_Button_Garage_DeleteSetup);
    EXPECT_THAT(Files(), ElementsAre());
}

TEST_F(Garage, ALoadedSetupGetsOnlyAllowedTyresAndLeavesTheReadings) {
    Change("General", APP_SpinBox_Garage_FrontTireCompound, 1);
    ASSERT_EQ(Chosen(GarageSetup::FrontTireCompound), 1);
    Save("hard");
    constexpr int asInQualifying = 1;
    VehicleSlot& player = *dynMan->GetPlayerSlot();
    player.pitState->params.CompoundRestrictions = asInQualifying;
    player.scoring->qualifyingCompounds.fill(0);
    // The reading is a number that can be recognised again. Loading replaces what the player
    // chooses and must not touch what has been measured.
    PlayerGarageSetup.readouts.wheels[0].pressure = 171;
    menus.Click(Row(fileList, "hard"));
    menus.Click(APP_Button_Garage_LoadSetup);
    // The file asks for compound 1, but the car qualified on 0 and the restriction holds it to
    // that.
    EXPECT_EQ(Chosen(GarageSetup::FrontTireCompound), 0);
    EXPECT_EQ(PlayerGarageSetup.readouts.wheels[0].pressure, 171);
}

TEST_F(Garage, SlidersSetUpTheWholeCarUnlessParcFermeForbidsIt) {
    auto& slider = menus.Find<Options_SliderBar>(APP_Slider_Garage_BasicDownForce);
    // std::stoi reads the leading digits and stops at what follows them, so a unit behind the
    // number does no harm.
    const auto topSpeed = [&] { return std::stoi(menus.Find(APP_TextValue_GarageTopSpeed).caption1); };
    menus.Click(MenuPoint{slider.GetX1(), slider.top + 9});
    const int fast = topSpeed();
    EXPECT_EQ(Chosen(GarageSetup::RW), 0);
    menus.Click(MenuPoint{slider.GetX2(), slider.top + 9});
    EXPECT_LT(topSpeed(), fast);
    Save("wings");
    // One setting changed by hand no longer fits any position of the slider, which then has to say
    // so.
    Change("General", APP_SpinBox_Garage_RearWing, -1);
    menus.Click("Overview");
    EXPECT_EQ(slider.caption1, "Custom");

    constexpr int32_t onlyFuel = 1 << 2;
    // 1 << 2 is 4, so a single bit is set and fuel alone stays free. The slider, the spin box and
    // the loading of a whole setup are then each tried against the imposed wing.
    setupSelection.ImposedSetupFreeSettings = onlyFuel;
    const int wing = Chosen(GarageSetup::RW), fuel = Chosen(GarageSetup::Fuel);
    menus.Click(MenuPoint{slider.GetX1(), slider.top + 9});
    Change("General", APP_SpinBox_Garage_RearWing, -1);
    menus.Spin(APP_SpinBox_Garage_FuelLevel, -1);
    menus.Click("Setups");
    menus.Click(Row(fileList, "wings"));
    menus.Drag(Row(fileList, "wings"), menus.Middle("Load"));
    EXPECT_EQ(Chosen(GarageSetup::RW), wing);
    EXPECT_EQ(Chosen(GarageSetup::Fuel), fuel - 1);
}

TEST_F(Garage, NotesWrapAreEditedAndStayWithTheSetup) {
    auto& pad = menus.Find<Options_GarageNotepad>(APP_Unique_Garage_Notepad);
    menus.Click(APP_Unique_Garage_Notepad);
    EXPECT_FALSE(PlayerGarageSetup.modified);
    menus.Type("soft rear");
    for (const uint16_t key : {ScanCode::enter, ScanCode::enter}) menus.Key(key);
    // A line break is kept as \xFF at the end of its line. Two presses of Enter therefore give
    // three lines, the last of them empty.
    EXPECT_THAT(pad.GetLines(), ElementsAre("soft rear\xFF", "\xFF", ""));

    // The width is measured with the pad's own pen, so the drag marks exactly the first word
    // whatever the font. Typing then replaces it.
    menus.Drag({pad.left + 1, pad.top + 9}, {pad.left + 5 + pad.GetPen().Measure("soft").width, pad.top + 9});
    menus.Type("Hard");
    menus.Key(TypedKey::ctrl | ScanCode::c);
    // Down reaches the empty second line, where Delete removes its break. Home goes to the start
    // of the notes, so Backspace finds nothing before it, and one \xFF remains.
    for (const uint16_t key :
         {ScanCode::down, ScanCode::del, ScanCode::home, ScanCode::backspace, ScanCode::end})
        menus.Key(key);
    EXPECT_EQ(PlayerGarageSetup.notes, "Hard rear\xFF");

    PlayerGarageSetup.notes += "a " + std::string(600, 'W');
    menus.Key(ScanCode::end);
    EXPECT_EQ(pad.GetLines()[1], "a ") << "a word that fits no line begins a new one and is broken";
    EXPECT_GT(pad.GetFirstLine(), 0);
    menus.Key(ScanCode::home);
    EXPECT_EQ(pad.GetFirstLine(), 0);

    const std::string notes = PlayerGarageSetup.notes;
    Save("noted");
    // The notes are emptied so that they can only come back from the saved file.
    PlayerGarageSetup.notes.clear();
    menus.Click(Row(fileList, "noted"));
    menus.Click(APP_Button_Garage_LoadSetup);
    EXPECT_EQ(PlayerGarageSetup.notes, notes);
}

TEST(GearGraph, AxesEndOnRoundNumbers) {
    const struct {
        double largest, step;
        int intervals, labelEvery;
    } cases[] = {{11.5, 1, 12, 2}, {350, 50, 7, 1}, {8.6, 1, 9, 1}, {0, 0.1, 10, 2}};
    // The largest value is rounded up to whole steps: 11.5 takes 12 steps of 1, and 350 takes 7
    // steps of 50 with none to spare. With 10 or 12 intervals every second line is labelled, with
    // 7 or 9 each one. A largest value of 0 still gives an axis, ten steps of 0.1.
    for (const auto& [largest, step, intervals, labelEvery] : cases) {
        const GraphAxis axis(largest);
        EXPECT_DOUBLE_EQ(axis.step, step) << largest;
        EXPECT_EQ(std::pair(axis.intervals, axis.labelEvery), std::pair(intervals, labelEvery)) << largest;
    }
}

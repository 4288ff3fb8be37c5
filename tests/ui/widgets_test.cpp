/*
 * Tests further widgets, from buttons, texts and input boxes to tabs, movies and scenes, and
 * finally puts the generic types together on one page that is compared with a stored picture. A
 * test opens a page, sends pointer and key input, and reads back the widget's state, its bound
 * value or the run codes gathered in commands. Run codes pile up during a test, so some checks
 * empty the list before the next step. Local subclasses bind a widget to values of the test or
 * record what its hooks report.
 */
#include "scene/scene.h"
#include "support/moviefile.h"
#include "support/picture.h"
#include "ui/capitals.h"
#include "ui/widgetmenus.h"
#include "ui/widgets/checkbox.h"
#include "ui/widgets/dropdown.h"
#include "ui/widgets/generictypes.h"
#include "ui/widgets/movie.h"
#include "ui/widgets/scenedisplay.h"
#include "ui/widgets/scrollbox.h"
#include "ui/widgets/scrollingselect.h"
#include "ui/widgets/slider.h"
#include "ui/widgets/spinbox.h"
#include "ui/widgets/tabnavbar.h"
#include "ui/widgets/text.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr auto At = MenuRect::At;
// Sends a run code on the press and another on the release, so commands tells which of the two
// took place.
const std::string bothActions = "ACTIONS=CLICK { RUN_CODE=DOWN ; } ; ACTIONS=RELEASE { RUN_CODE=UP ; }";

struct Widgets : testing::Test, WidgetMenus {
    // Takes a new picture at each call, so a change made just before it can show, and drops the
    // alpha so that plain RGB values can be compared.
    uint32_t GetColourAt(int x, int y) { return GetPixel(TakePicture(), x, y) & 0xFFFFFF; }
    // Writes a scene with a view and nothing in it: clearing to pure green is all there is to see,
    // which makes the area it covers easy to find.
    void AddScene() const {
        Folder().Write("room.scn",
                       "VIEW=SPINNERVIEW {\nFOV=(80,50) CLIPPLANES=(0.2,20) COLOR=(0,255,0) CLEAR=TRUE\n}\n");
    }
};

}  // namespace

// --- buttons and texts ----------------------------------------------------------------------------

TEST_F(Widgets, AButtonActsOnThePressAndOnAReleaseOverIt) {
    using Button = Options_ClickButton;
    auto& button = OpenWith<Button>(At(10, 10, 80, 20), bothActions);
    MoveTo({20, 20});
    EXPECT_EQ(button.GetState(), Button::unclickedFocus);
    Press();
    EXPECT_EQ(button.GetState(), Button::clickedFocus);
    Release();
    EXPECT_THAT(std::exchange(commands, {}), ElementsAre("DOWN", "UP"));

    // The press is on the button and the release off it, so DOWN is sent without UP.
    Drag({20, 20}, {200, 100});
    EXPECT_THAT(std::exchange(commands, {}), ElementsAre("DOWN"));
    EXPECT_EQ(button.GetState(), Button::unclicked);

    button.SetDisabled(true);
    Click("IT");
    EXPECT_THAT(commands, IsEmpty());
    EXPECT_EQ(button.GetState(), Button::disabledState);
    button.SetDisabled(false);
    EXPECT_EQ(button.GetState(), Button::unclicked);
}

TEST_F(Widgets, AToggleShowsAndFlipsItsValue) {
    struct Toggle : Options_ToggleButton {
        int32_t* GetValuePointer() override { return bound; }
        int32_t* bound = &value;
    };
    auto& toggle = OpenWith<Toggle>(At(10, 10, 80, 20), "CAPTION2=ON ; CAPTION3=OFF");
    EXPECT_EQ(toggle.caption1, "OFF");
    Click("IT");
    MoveTo({200, 100});
    EXPECT_EQ(std::tuple(toggle.value, toggle.caption1, toggle.IsClicked()), std::tuple(1, "ON", true));
    toggle.inverted = true;
    Frame();
    EXPECT_FALSE(toggle.IsClicked());
    // Without a value to show, the toggle disables itself on the next frame.
    toggle.bound = nullptr;
    Frame();
    EXPECT_TRUE(toggle.IsDisabled());
}

TEST(MenuTexts, AccentedLettersHaveCapitals) {
    // In this one-byte character set a capital lies 0x20 below its small letter, but 0xF7 is the
    // division sign and would turn into the multiplication sign 0xD7, so it has to stay.
    EXPECT_EQ(CapitalLetters("S\xE3o C\xF4te 2 \xF7 1"), "S\xC3O C\xD4TE 2 \xF7 1");
}

TEST_F(Widgets, ATextGrowsAroundItsAlignment) {
    // "Nothing" is 7 * 8 = 56 wide and 14 high. Left keeps 100, centre gives 100 + (20 - 56) / 2 =
    // 82, and right gives 120 - 56 = 64; the top is 50 + (30 - 14) / 2 = 58 for all. The word in
    // CAPTION2 decides, not the Left in the type's name.
    const std::pair<const char*, int> cases[] = {{"l", 100}, {"centre", 82}, {"R", 64}};
    for (const auto& [word, left] : cases)
        Place("Generic_Text_Align_Left", word, At(100, 50, 20, 30), std::string("CAPTION2=") + word);
    Open();
    for (const auto& [word, left] : cases) {
        EXPECT_EQ(Find(word).caption1, "Nothing");
        EXPECT_EQ(Find(word).GetRect(), At(left, 58, 56, 14)) << word;
    }
}

TEST_F(Widgets, ATextBoxWrapsItsFileAndFollowsADrag) {
    Folder().Write("story.txt", "one two three\r\n\r\nextraordinarily long\nend");
    DefineSet("IT", {}, {{0, 0}, {64, 30}});
    auto& box = OpenWith<Options_TextBox>(At(10, 10, 64, 100), "CAPTION1=\"story.txt\"");
    // A line holds 64 / 8 = 8 letters. Unlike in the list box, a word that is too long, here of
    // 15, stays whole, and the empty line of the file is kept.
    EXPECT_THAT(box.GetLines(), ElementsAre("one two", "three", "", "extraordinarily", "long", "end"));
    Drag({20, 100}, {20, 80});
    EXPECT_EQ(box.GetFirstLine(), 1);
    for (int i = 0; i < 2; ++i) Drag({20, 80}, {20, 100});
    EXPECT_EQ(box.GetFirstLine(), 0);
    MoveTo({20, 100});
    Press();
    // 36 pixels in steps of 4, each less than a line: the box has to add them up, since a step
    // judged alone would scroll nothing.
    for (int y = 100; y > 60; y -= 4) MoveTo({20, y});
    Release();
    EXPECT_EQ(box.GetFirstLine(), 3) << "slowly, too";

    // A file that can't be found empties the box instead of leaving the old lines.
    box.caption1 = "missing.txt";
    box.Initialize();
    EXPECT_THAT(box.GetLines(), IsEmpty());
}

TEST_F(Widgets, ACheckBoxChangesOnlyInsideItsBox) {
    DefineSet("IT", {}, {{0, 0}, {20, 20}});
    auto& box = OpenWith<Options_CheckBox>(At(10, 10, 80, 20));
    Click({20, 20});
    EXPECT_EQ(box.GetState(), Options_CheckBox::checked);
    Click({60, 20});
    EXPECT_TRUE(box.IsChecked());
    Click({20, 20});
    EXPECT_FALSE(box.IsChecked());
    box.SetDisabled(true);
    Click({20, 20});
    EXPECT_FALSE(box.IsChecked());
}

TEST_F(Widgets, ABouncerActsWhenItsTimeIsUpOrWhenItIsPressed) {
    Place("Generic_Bouncer", "IT", At(0, 0, 50, 50), "CAPTION1=2.5 ; ACTIONS=CLICK { RUN_CODE=ON ; }");
    Open();
    Wait(2);
    GoTo("MAIN");  // the wait begins again
    // This is 4.4 seconds after the opening, but 2.4 after the page was entered again.
    Wait(2.4f);
    EXPECT_THAT(commands, IsEmpty());
    Wait(0.2f);
    EXPECT_THAT(commands, Not(IsEmpty()));

    GoTo("MAIN");
    commands.clear();
    Click("IT");
    EXPECT_THAT(commands, Not(IsEmpty()));
}

TEST_F(Widgets, EachBouncerHasItsOwnClock) {
    for (const char* delay : {"1", "2"})
        Place("Generic_Bouncer", delay, At(0, 0, 9, 9),
              FormatText("CAPTION1=%s ; ACTIONS=CLICK { RUN_CODE=%s ; }", delay, delay));
    Open();
    // At 1.5 seconds the first is due and the second isn't. If they shared a clock that the first
    // set back at 1, the second would act at 3, too late for the check at 2.5.
    Wait(1.5f);
    EXPECT_THAT(commands, AllOf(Not(IsEmpty()), testing::Each("1")));
    Wait(1);
    EXPECT_THAT(commands, testing::Contains("2"));
}

// --- values ---------------------------------------------------------------------------------------

TEST_F(Widgets, ASliderWritesItsValueOnlyWhenItIsMoved) {
    struct Slider : Options_HSliderBar {
        Slider() : Options_HSliderBar(-10, 10) {}
        SliderValue GetValuePointer() override { return bound; }
        float real = 15;
        int32_t whole = 0;
        SliderValue bound = &real;
    };
    DefineSet("IT", {}, {{10, 0}, {110, 20}});
    auto& slider = OpenWith<Slider>(At(40, 10, 120, 20));
    // 15 is beyond the range, so the thumb stands at the end of its 100 pixels, yet the value
    // isn't brought into the range before the slider is moved.
    EXPECT_EQ(std::pair(slider.thumbOffset, slider.real), std::pair(100, 15.0f));
    // The track begins at 40 + 10 = 50, so 75 is a quarter of it: -10 + 0.25 * 20 = -5.
    Click({75, 20});
    EXPECT_FLOAT_EQ(slider.real, -5);
    Drag({75, 20}, {300, 90});
    EXPECT_FLOAT_EQ(slider.real, 10);

    slider.bound = &slider.whole;
    Drag({75, 20}, {0, 20});
    EXPECT_EQ(slider.whole, -10);
    Screens().SetKeyFocus(&slider);
    // Left has no effect at the minimum of -10; two steps of 1 to the right lead to -8, which is 2
    // / 20 of the 100 pixels.
    for (const uint16_t key : {ScanCode::left, ScanCode::right, ScanCode::right}) Key(key);
    EXPECT_EQ(std::pair(slider.thumbOffset, slider.whole), std::pair(10, -8));

    slider.SetDisabled(true);
    Click({140, 20});
    EXPECT_EQ(slider.whole, -8);
}

TEST_F(Widgets, AnInputBoxTakesWhatItsModeAndItsLimitsAllow) {
    using enum Options_TextInputBox::InputMode;
    // The same text is typed in all cases. fileName drops the leading blank, dot, colon and slash
    // but keeps the inner blank; address keeps dot and colon but no blank. A limit of 4 takes 3
    // characters, and fitText stops the input where it would get wider than "WW".
    const struct {
        Options_TextInputBox::InputMode mode;
        int maxLength;
        const char *fitText, *taken;
    } cases[] = {{anyCharacter, 256, "", " A.b:/ 1"},
                 {fileName, 256, "", "Ab 1"},
                 {address, 256, "", "A.b:1"},
                 {anyCharacter, 4, "", " A."},
                 {fileName, 256, "WW", "Ab"}};
    DefineSet("IT", {}, {{0, 0}, {40, 20}});
    auto& box = OpenWith<Options_TextInputBox>(At(10, 10, 80, 20));
    for (const auto& [mode, maxLength, fitText, taken] : cases) {
        box.inputMode = mode, box.fitText = fitText;
        box.SetMaxLength(maxLength);
        Click("IT");
        Type(" A.b:/ 1");
        EXPECT_EQ(box.GetText(), taken);
        Key(ScanCode::enter);
    }
    // The mode of the last case, fileName, still applies, so the text ends before the dot. fitText
    // doesn't bind SetText, which takes all seven letters of the next text.
    box.SetText("ab.cd");
    EXPECT_EQ(box.GetText(), "ab");
    box.SetText("Novotn\xFD");
    EXPECT_EQ(box.GetText(), "Novotn\xFD") << "no letter is left out";
}

TEST_F(Widgets, AnEditEndsWithEnterEscapeTabOrAClickElsewhere) {
    struct Input : Options_TextInputBox {
        void OnCommit() override { committed = GetText(); }
        std::string committed;
    };
    // All three lie in one place and come before IT in the script, so Tab from IT has to start
    // over and pass by two of them to reach OTHER.
    for (const char* name : {"HIDDEN", "DISABLED", "OTHER"})
        Place("Generic_Text_InputBox", name, At(10, 50, 80, 20));
    const std::string actions = "CUSTOMDATA\n{\n  Run Code=\"Send\"\n}\n";
    auto& box = OpenWith<Input>(At(10, 10, 80, 20), actions);
    EXPECT_EQ(GetCustomData(box), actions);
    std::string buffer;
    box.SetBuffer(buffer, 32);
    Find("HIDDEN").SetVisible(false), Find("DISABLED").SetDisabled(true);

    Click("IT");
    Type("ab");
    Click("IT");  // in the middle of the edit
    Type("cd");
    // "abcd" becomes "abc" by backspace and "ab" by the left arrow, which deletes too; the plus of
    // the pad adds nothing, then x makes "abx".
    for (const uint16_t key :
         {ScanCode::backspace, ScanCode::left, ScanCode::padPlus, ScanCode::x, ScanCode::enter})
        Key(key);
    EXPECT_EQ(std::pair(buffer, box.committed), std::pair(std::string("abx"), std::string("abx")));
    EXPECT_EQ(Screens().GetKeyFocus(), nullptr);

    Click("IT");
    Type("no");
    // Escape commits as well, but with the default text, which is empty here, and so sends the run
    // code a second time.
    Key(ScanCode::escape);
    EXPECT_EQ(box.committed, "");
    EXPECT_THAT(commands, ElementsAre("Send", "Send"));

    box.SetTextAndDefault("old");
    Click("IT");
    Type("er");
    SendKey(ScanCode::tab), Key(ScanCode::x);  // both keys come in one frame
    EXPECT_EQ(box.committed, "older");
    EXPECT_EQ(Find<Options_TextInputBox>("OTHER").GetText(), "x");
    EXPECT_TRUE(Find<Options_TextInputBox>("OTHER").IsEditing());
    Click({200, 100});
    EXPECT_FALSE(Find<Options_TextInputBox>("OTHER").IsEditing());
    // DISABLED lies in the same place as OTHER, which could otherwise take the click.
    Find("OTHER").SetVisible(false);
    Click("DISABLED");
    EXPECT_FALSE(Find<Options_TextInputBox>("DISABLED").IsEditing());
}

TEST_F(Widgets, ASpinBoxStepsAndRepeats) {
    struct Spin : Options_SpinBox {
        void Step(bool up) override { SetNumber(value += up ? 1 : -1); }
        int value = 0;
    };
    DefineSet("IT", {}, {{20, 0}, {60, 20}, {0, 0}, {0, 0}, {0, 0}, {20, 20}, {60, 0}, {80, 20}});
    auto& spin = OpenWith<Spin>(At(10, 10, 80, 20), bothActions);
    constexpr MenuPoint down{20, 20}, middle{50, 20}, up{80, 20};
    // The arrows take 10 to 30 and 70 to 90 on the screen. Two steps down, none in the middle and
    // one up give -1, while all four clicks send both run codes.
    for (const MenuPoint point : {down, down, middle, up}) Click(point);
    EXPECT_EQ(spin.GetText(), "-1");
    EXPECT_EQ(commands.size(), 8u);

    Hold(up, 0.8f);
    EXPECT_EQ(spin.value, 0);
    Hold(up, 2);
    // One step comes with the press; the repeats start after 0.85 seconds and come 0.055 apart, so
    // 2 seconds leave room for 1.15 / 0.055, or about 21 more.
    EXPECT_NEAR(spin.value, 1 + 1.15 / 0.055, 2);

    spin.value = 0, spin.stepOnPress = false;
    // Now the release counts: it happens over the other arrow, so the step goes down although the
    // press was on up.
    Drag(up, down);
    EXPECT_EQ(spin.value, -1);
    spin.SetDisabled(true);
    Click(down);
    EXPECT_EQ(std::pair(spin.value, spin.GetState()), std::pair(-1, int(Spin::disabledState)));
}

TEST_F(Widgets, ADropDownShowsItsItemsWhileItIsOpen) {
    auto& drop = OpenWith<Options_DropDown>(At(10, 10, 80, 20));
    const auto& item = drop.items.emplace_back(std::make_unique<Options_BaseMenuItem>(drop));
    // Clicks open and close it in turn; moving the pointer away doesn't close it.
    for (const bool shown : {true, false, true}) {
        Click("IT");
        MoveTo({200, 100});
        EXPECT_EQ(item->shown, shown);
    }
    GoTo("MAIN");
    EXPECT_FALSE(item->shown);
}

TEST_F(Widgets, ADropDownSpinBoxWrapsAndItsListReachesEveryOption) {
    struct Choice : Options_DropDownSpinBox {
        void FillOptions() override { options = {"a", "b", "c", "d", "e"}; }
    };
    DefineSet("IT", {},
              {{20, 0},
               {},
               {},
               {},
               {0, 0},
               {20, 20},
               {60, 0},
               {80, 20},
               {60, 20},
               {80, 40},
               {60, 40},
               {80, 60},
               {0, 20},
               {0, 40}});
    auto& choice = OpenWith<Choice>(At(0, 0, 80, 60));
    // Stepping back from option 0 leads to the last, 4, and stepping on from there leads to 0
    // again.
    Click({10, 10});
    EXPECT_EQ(choice.currentIndex, 4);
    Click({70, 10});
    EXPECT_EQ(choice.currentIndex, 0);

    RightClick({40, 10});
    // Presses the lower arrow of the list, which scrolls without closing it, to bring "e" under
    // the next click.
    Hold({70, 50}, 0.2f);
    EXPECT_TRUE(choice.IsOpen());
    Click({4, 45});
    EXPECT_EQ(std::pair(choice.currentIndex, choice.IsOpen()), std::pair(4, false));
}

// --- tabs -----------------------------------------------------------------------------------------

namespace {

// Also compared with what the bar writes back, so order, indents and number formats have to match
// its output exactly. AutoSelectChild matters for the clicks: opening Race goes on to Car.
const std::string tabs = R"(CUSTOMDATA
{
  TabWidth=40
  TabHeight=16
  TabSpaceHorizontal=2
  TabSpaceVertical=4
  ColorNotSelected_ARGB=(200, 0, 0, 0)
  ColorSelected_ARGB=(255, 160, 90, 3)
  ColorRollover_ARGB=(128, 0, 0, 0)
  ColorDisabled_ARGB=(128, 128, 128, 128)
  RolloverPulseTime=0.500
  Texture=""
  TabFontScale=1.000
  TabFontColorNotSelected=(255, 255, 255, 255)
  TabFontColorSelected=(255, 255, 255, 0)
  TabFontColorRollover=(255, 255, 255, 255)
  TabFontColorDisable=(255, 255, 255, 255)

  Tab="Root"
  {
    VisOnUnselected=1

    Tab="Race"
    {
      Run Code="race"
      Friend="ICON"
      FriendPos=(3,4)
      VisOnUnselected=3
      AutoSelectChild="Car"

      Tab="Lap"
      {
        Run Code="lap"
        VisOnUnselected=1
      }

      Tab="Car"
      {
        Run Code="car"
        VisOnUnselected=1
      }
    }

    Tab="Quit"
    {
      Do page="NOWHERE"
      Drop Popups=""
      VisOnUnselected=1
    }
  }
}
)";

}  // namespace

TEST_F(Widgets, TabsOpenBelowAClickAndCloseWhenThePointerLeaves) {
    auto& bar = OpenWith<Options_TabNavBar>(At(10, 0, 1, 1), tabs);
    EXPECT_EQ(GetCustomData(bar), tabs);
    // Given a size of 1 x 1, the bar takes that of its tabs: 40 + 2 + 40 = 82 across, and 16 + 4 +
    // 16 = 36 down for the root's row and the one below.
    EXPECT_EQ(bar.GetRect(), (MenuRect{10, 0, 92, 36}));
    Click({20, 30});
    EXPECT_THAT(std::exchange(commands, {}), ElementsAre("race", "car"));
    // Lap and Car hang below Race at 40 and 60, so the bar grows to 60 + 16 = 76 and takes clicks
    // there.
    EXPECT_EQ(bar.bottom, 76);
    Click({20, 50});
    EXPECT_THAT(commands, ElementsAre("lap"));

    MoveTo({300, 50});
    EXPECT_EQ(bar.bottom, 36);
    EXPECT_EQ(bar.root->FindChild("Race")->state, OptionsNavTab::notSelected);
}

TEST_F(Widgets, TabsInRowsAreCentredOnTheirParentButStayOnTheScreen) {
    auto& bar = OpenWith<Options_TabNavBar>(At(200, 0, 1, 1), tabs);
    OptionsNavTab& quit = *bar.root->FindChild("Quit");
    for (const char* name : {"a", "b", "c"}) quit.AddChild(name);
    bar.layoutMode = Options_TabNavBar::rowsLayout;
    // Lays the tabs out again, as the children and the mode were changed after loading.
    bar.OnLoaded();
    EXPECT_EQ(std::pair(quit.x, quit.y), std::pair(242, 20));
    // Three tabs take 3 * 40 + 2 * 2 = 124. Centred below Quit, which spans 242 to 282, the row
    // begins at 200 and b comes right under its parent.
    EXPECT_EQ(std::pair(quit.FindChild("b")->x, quit.FindChild("b")->y), std::pair(242, 40));
}

TEST_F(Widgets, ABarWithDamagedCustomDataStillHasATab) {
    std::string nested;
    // Opening the page has to get through 5000 levels, where unlimited recursion could use up the
    // stack.
    for (int i = 0; i < 5000; ++i) nested += "Tab=X { ";
    for (int i = 0; i < 5000; ++i) nested += "}\n";
    Place("Generic_Tab_NavBar", "DEEP", At(0, 90, 1, 1), "CUSTOMDATA { " + nested + "}");
    auto& bar = OpenWith<Options_TabNavBar>(
        At(0, 0, 1, 1), "CUSTOMDATA { ColorSelected_ARGB=(1,2,3) ; RolloverPulseTime=0 ; }");
    MoveTo({20, 60});
    // There is no tab in the data, so one named Empty takes its place; a colour with three numbers
    // instead of four leaves the default.
    EXPECT_EQ(bar.TabAtPointer(), bar.root->FindChild("Empty"));
    EXPECT_EQ(bar.look.box.selected, TabLook().box.selected);
}

// --- what moves -----------------------------------------------------------------------------------

TEST_F(Widgets, AMovieRestsBetweenItsRuns) {
    constexpr uint32_t backdrop = 0x203040;
    WriteMovie("one.avi", 1);
    auto& panel = OpenWith<Options_BinkAnimation>(At(100, 100, 63, 31), "CAPTION1=\"one.avi\" ; CAPTION2=1");
    // The short movie is over by now, and CAPTION2=1 makes the panel pause before the next run, so
    // the backdrop shows.
    Wait(0.8f);
    EXPECT_EQ(GetColourAt(150, 120), backdrop);
    panel.caption2 = "Off";
    EXPECT_NE(GetColourAt(150, 120), backdrop);
    panel.caption2 = "0", panel.caption1 = "missing.avi";
    Wait(0.4f);
    EXPECT_EQ(GetColourAt(150, 120), backdrop);
}

TEST_F(Widgets, MoviesOfOneSizeDoNotShareAPicture) {
    WriteMovie("one.avi", 1);
    Place("Generic_BinkAnimation", "OTHER", At(10, 100, 63, 31), "CAPTION1=\"one.avi\"");
    const auto& panel = OpenWith<Options_BinkAnimation>(At(100, 100, 63, 31), "CAPTION1=\"one.avi\"");
    // Checked first, since the comparison below would also hold if this panel alone had no
    // picture.
    ASSERT_TRUE(panel.sprites.at(0).surface);
    EXPECT_NE(panel.sprites[0].surface, Find("OTHER").sprites.at(0).surface);
}

TEST_F(Widgets, AMovieButtonStartsAndStops) {
    WriteMovie("long.avi", 600);
    auto& button = OpenWith<Options_BinkAnimButton>(At(100, 100, 60, 20), "CAPTION2=\"long.avi\"");
    for (const bool playing : {true, false}) {
        Click("IT");
        EXPECT_EQ(button.IsPlaying(), playing);
        // Both points lie off the button, so the movie covers a larger area; its picture differs
        // between them, while the backdrop doesn't.
        EXPECT_EQ(GetColourAt(10, 8) != GetColourAt(50, 8), playing);
    }
}

TEST_F(Widgets, ASceneFillsItsRectangleAndComesBackAfterItsRelease) {
    AddScene();
    auto& display = OpenWith<Options_SceneDisplay>(At(280, 100, 100, 40), "CAPTION2=\"room.scn\"");
    Screens().ReleaseSceneDisplays();
    EXPECT_THAT(GetSceneList(), IsEmpty());
    // Taking the picture draws the page, which loads the released scene again.
    EXPECT_EQ(GetColourAt(310, 120), 0x00FF00u);
    EXPECT_EQ(GetColourAt(270, 120), 0x203040u);

    display.caption2 = "missing.scn";
    EXPECT_EQ(GetColourAt(310, 120), 0x203040u);
    EXPECT_THAT(GetSceneList(), IsEmpty());
}

TEST_F(Widgets, OfTwoScenesOnAPageOneIsShownAndNoneIsLoadedAgain) {
    AddScene();
    struct Display : Options_SceneDisplay {
        void OnSceneLoaded() override { ++loaded; }
        int loaded = 0;
    };
    types["OTHER"] = [] { return std::make_unique<Display>(); };
    // Neither of these can show a scene, one for want of a name and one for want of a file. They
    // mustn't push out the scene of IT, or it would be loaded anew in later frames.
    Place("OTHER", "EMPTY", At(10, 100, 100, 40));
    Place("OTHER", "OTHER", At(120, 100, 100, 40), "CAPTION2=\"missing.scn\"");
    auto& display = OpenWith<Display>(At(280, 100, 100, 40), "CAPTION2=\"room.scn\"");
    for (int i = 0; i < 5; ++i) Frame();
    EXPECT_EQ(display.loaded, 1);
}

TEST_F(Widgets, EveryGenericTypeOnOnePage) {
    constexpr uint32_t dark = 0xFF101820, grey = 0xFF607080, red = 0xFFA03030, gold = 0xFFB08010,
                       blue = 0xFF3060C0;
    definitions = "OPTIONSFONT=Gold { FILE=Mono ; COLORARGB=(255,255,210,0) ; }\n";
    // Uses the type without its prefix as the name of set and widget alike, since a placed widget
    // takes the set of its own name; Find is given the same name later.
    const auto add = [&](const char* type, const MenuRect& at, const std::string& keys,
                         const std::vector<Picture>& frames = {}, const std::vector<MenuPoint>& pairs = {}) {
        DefineSet(type, frames, pairs, "FONT2=Gold");
        Place(std::string("Generic_") + type, type, at, keys);
    };
    WriteMovie("one.avi", 1);
    AddScene();
    Folder().Write("story.txt", "one two three and four");
    add("3DObjectGizmo", At(276, 4, 40, 30), "CAPTION2=\"room.scn\"");
    add("Button_Normal", At(4, 4, 60, 18), "CAPTION1=Push ; TOOLTIP=Tip",
        {{60, 18, grey}, {60, 18, red}, {60, 18, blue}});
    add("Button_Toggle", At(68, 4, 60, 18), "CAPTION2=On ; CAPTION3=Off", {{60, 18, grey}, {60, 18, red}});
    add("BinkAnimButton", At(132, 4, 60, 18), "CAPTION1=Play ; JUSTIFICATION=\"r\"", {{60, 18, grey}});
    add("DropDown", At(196, 4, 30, 18), "", {{30, 18, gold}});
    add("BinkAnimation", At(236, 4, 31, 29), "CAPTION1=\"one.avi\"");
    add("Text_Align_Left", At(4, 44, 80, 14), "CAPTION1=Left", {{80, 14, dark}});
    add("Text_Align_Center", At(4, 60, 80, 14), "CAPTION1=Mid", {{80, 14, dark}});
    add("Text_Align_Right", At(4, 76, 80, 14), "CAPTION1=End", {{80, 14, dark}});
    add("Text_InputBox", At(4, 94, 80, 16), "", {{80, 16, dark}}, {{2, 0}, {78, 16}});
    add("Slider", At(4, 114, 60, 14), "CAPTION1=60",
        {{60, 14, dark}, {60, 14, dark}, {60, 14, gold}, {6, 18, blue}}, {{5, 0}, {55, 14}, {64, 0}});
    add("CheckBox", At(4, 134, 80, 14), "CAPTION1=Check", {{14, 14, gold}, {14, 14, dark}},
        {{0, 0}, {14, 14}, {18, 0}, {80, 14}});
    add("DropDownMenuSpinBox", At(4, 154, 80, 18), "", {{80, 18, dark}}, {{20, 2}});
    add("ThreeColoredBorder", At(90, 42, 84, 52), "", {}, {{10, 0}, {40, 0}});
    add("Text_Box", At(96, 50, 72, 42), "CAPTION1=\"story.txt\" ; CAPTION2=c", {}, {{0, 0}, {72, 42}});
    add("SelectBox", At(90, 100, 130, 76), "CAPTION2=\"0 50C4 90R\" ; CAPTION3=4",
        {{130, 76, dark}, {1, 1}, {1, 1}, {8, 20, grey}, {120, 16, blue}},
        {{122, 6}, {130, 70}, {2, 2}, {120, 76}});
    add("Static_Picture", At(180, 44, 1, 1), "", {{18, 18, red}});
    add("Animation", At(180, 66, 40, 18), "CAPTION1=Go", {{40, 18, blue}});
    add("ToolTipGizmo", At(186, 26, 40, 14), "");
    // A delay of 100 seconds keeps it from acting during the test.
    add("Bouncer", At(0, 0, 1, 1), "CAPTION1=100");
    add("Tab_NavBar", At(230, 20, 1, 1), tabs);
    add("ScrollBox", At(226, 100, 90, 76), "CAPTION2=2",
        {{90, 76, dark}, {1, 1}, {1, 1}, {1, 1}, {90, 76, dark}, {8, 20, grey}, {82, 16, red}},
        {{}, {}, {}, {}, {0, 0}, {82, 76}, {82, 0}, {90, 76}});
    Open();
    // Goes through the program's own list of types, so one that Look doesn't find is reported by
    // name; null is expected for the drop-down menu alone.
    for (const std::string_view type : GetGenericTypeNames())
        EXPECT_EQ(Look(type) != nullptr, type != "Generic_DropDownMenu") << type;

    auto& list = Find<Options_ScrollingSelect>("SelectBox");
    // The rows try out a long first column with and without text in the second, a colour and an
    // icon. At 14 + 4 = 18 a row, four fit into the height of 74 and the fifth stays out of sight.
    list.AddItem("One\tab\t1");
    list.AddItem("Narrowed\tab\t22");
    list.AddItem("Narrowed and then cut\t\t333", {.value = 0xFF00FF00});
    list.AddItem("ic\tab\t4", {.icon = Screens().FindSurface("CheckBox0.tga")});
    list.AddItem("unseen");
    auto& box = Find<Options_ScrollBox>("ScrollBox");
    for (const int alignment : {Justify::left, Justify::centre, Justify::right}) {
        auto& item = box.AddItem<Options_MenuItemText>();
        item.width = 82, item.height = 16, item.alignment = alignment;
        item.SetText("Item");
    }
    box.LayoutItems();
    Find<Options_DropDownSpinBox>("DropDownMenuSpinBox").options = {"Pick"};
    // Toggles the button, ticks the box, moves the slider to 30 of its 50 pixels and selects the
    // second row of the list.
    for (const MenuPoint point : {MenuPoint{90, 10}, {10, 140}, {39, 120}, {100, 128}}) Click(point);
    // 13 letters need 104 pixels where 76 are free.
    Find<Options_TextInputBox>("Text_InputBox").SetText("Its end shows");
    // Rests on the button that has a tool tip, long enough for the tip to be in the picture.
    MoveTo({30, 10});
    Wait(1.2f);
    ExpectPicture(TakePicture(), "ui/pictures/widgets");
}

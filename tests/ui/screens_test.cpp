// The screen manager: what mouse and keys do, the way through pages and dialogs, and what is drawn.
#include <gmock/gmock.h>

#include "support/picture.h"
#include "ui/drawing/drawing.h"
#include "ui/drawing/tooltipdisplay.h"
#include "ui/modaltextinput.h"
#include "ui/probe.h"

using namespace testing;

namespace {

// The box is always 40 by 20 at height 10, so a widget at x 10 covers 10 to 50 and has its middle
// at (30,20).
std::string Widget(const std::string& name, int x, const std::string& keys = "") {
    return FormatText("GIZMO=Probe { NAME=%s ; POS-W-H=(%d,10,40,20) ; %s\n}\n", name.c_str(), x,
                      keys.c_str());
}
std::string OnRelease(const std::string& actions) { return "ACTIONS=RELEASE { " + actions + " ; }\n"; }
std::string PageOf(const std::string& name, const std::string& content = "") {
    return "PAGE=X { NAME=" + name + " ; SURFACE=back.tga\n" + content + "\n}\n";
}
std::string LayerOf(const std::string& type, const std::string& content) {
    return "LAYER=" + type + " { " + content + "}\n";
}
// The menus start on MAIN, so the layers given must hold a page of that name.
std::string Script(const std::string& layers) {
    return "Screen_Rez_X=320 ; Screen_Rez_Y=180\n" + layers + "SYSTEMFONT=Mono ; DOPAGE=MAIN\n";
}

struct ScreenManager : Test, ProbeMenus {
    // The log is emptied at the end, so tests don't see the calls made while the first page was
    // entered. The function returns void because the ASSERT macros need that, and they leave only
    // this function, not the test.
    void Begin(const std::string& layers) {
        ASSERT_TRUE(Read(Script(layers)));
        ASSERT_EQ(ReadErrors(), "");
        TakeLog();
    }
    void BeginPage(const std::string& content) { Begin(LayerOf("NORMAL", PageOf("MAIN", content))); }
};

}  // namespace

TEST(MenuPointer, OneEventAFrame) {
    using enum MouseEvent;
    // Each row holds the position, the left, middle and right buttons and the wheel, then the
    // frame's seconds and the one event expected. The wheel goes before the buttons, whose change
    // is not lost but reported a frame later: the left release beside WheelForward comes in the
    // next row. A press after a double press starts a new pair. A second press 20 units away is no
    // double press, while one 8 units off on both axes still is.
    const struct {
        MenuMouse mouse;
        float seconds;
        MouseEvent event;
    } frames[] = {{{}, 0.1f, Hover},
                  {{{}, true}, 0.1f, LeftPress},
                  {{{}, true}, 0.25f, LeftHeld},
                  {{}, 0.25f, LeftRelease},
                  {{{}, true}, 0.04f, LeftDoublePress},
                  {{}, 0.5f, LeftRelease},
                  {{{}, true}, 0.06f, LeftPress},
                  {{{}, true, true}, 0, MiddlePress},
                  {{{}, true, true, true}, 0, RightPress},
                  {{{}, true, true, true}, 0, RightHeld},
                  {{{}, true, true, true, -2}, 0, WheelBack},
                  {{{}, true, true}, 0, RightRelease},
                  {{{}, true, true}, 0, MiddleHeld},
                  {{{}, true}, 0, MiddleRelease},
                  {{{}, false, false, false, 1}, 0, WheelForward},
                  {{}, 0, LeftRelease},
                  {{{}, true, false, false, 1}, 0.6f, WheelForward},
                  {{{}, true}, 0, LeftPress},
                  {{}, 0.1f, LeftRelease},
                  {{{}, true}, 0.1f, LeftDoublePress},
                  {{}, 0.1f, LeftRelease},
                  {{{}, true}, 0.1f, LeftPress},
                  {{}, 0.1f, LeftRelease},
                  {{{}, true}, 2, LeftDoublePress},  // this press came while a page was loaded
                  {{}, 0.1f, LeftRelease},
                  {{{}, true}, 0.1f, LeftPress},
                  {{{20, 0}}, 0.1f, LeftRelease},
                  {{{20, 0}, true}, 0.1f, LeftPress},  // on another widget
                  {{{20, 0}}, 0.1f, LeftRelease},
                  {{{28, 8}, true}, 0.1f, LeftDoublePress}};
    MenuPointer pointer;
    for (const auto& frame : frames) {
        // Only the mouse's state is replaced. What the pointer remembers of earlier frames stays,
        // and double presses and late events depend on it.
        static_cast<MenuMouse&>(pointer) = frame.mouse;
        pointer.ClassifyMouseEvent(frame.seconds);
        // On failure the difference of the addresses prints the row's index, counted from 0.
        EXPECT_EQ(pointer.event, frame.event) << &frame - frames;
        pointer.EndFrame(frame.seconds);
    }
}

TEST_F(ScreenManager, MouseEventsReachTheWidgetOnWhichTheyBegan) {
    BeginPage(Widget("A", 10) + Widget("B", 100, "CAPTION2=\"card\""));
    DoubleClick(Middle("A"));
    // The second press arrives as a press and then as a double click, so a widget that handles
    // both acts on both.
    EXPECT_EQ(TakeLog(), "A.focus A.press A.release A.press A.double A.release");
    RightClick(Middle("A"));
    Wheel(1), Wheel(-1);
    EXPECT_EQ(TakeLog(), "A.rightpress A.rightrelease A.up A.down");
    Drag(Middle("A"), Middle("B"));
    // The release goes to A, where the press began, though the pointer is over B by then. Only
    // after that is the item dropped, and the focus moves last.
    EXPECT_EQ(TakeLog(), "A.press A.drag A.release B.got(A,7) A.lost B.focus");
    Click("B");
    EXPECT_EQ(TakeLog(), "B.press B.release") << "the item is dropped once";
    Drag(Middle("B"), Middle("A"));
    // A has no second caption, so it refuses the kind "card".
    EXPECT_THAT(TakeLog(), Not(HasSubstr("got")));
}

TEST_F(ScreenManager, AWidgetWhosePageHasGoneBeforeTheReleaseIsNotClicked) {
    const std::string actions = "ACTIONS=CLICK { DO_PAGE=NEXT ; }\n" + OnRelease("RUN_CODE=both");
    Begin(LayerOf("NORMAL", PageOf("MAIN", "ESCTARGET=OUT\n" + Widget("OUT", 10, OnRelease("DO_PAGE=NEXT")) +
                                               Widget("A", 100, OnRelease("RUN_CODE=late")) +
                                               Widget("B", 200, actions)) +
                                PageOf("NEXT")));
    MoveTo(Middle("A"));
    Press();
    // Escape clicks OUT, which leads to NEXT while the mouse button is still down on A. The
    // release that follows must not run A's command.
    Key(ScanCode::escape);
    Release();
    EXPECT_EQ(Page(), "NEXT");
    EXPECT_THAT(commands, IsEmpty());
    GoTo("MAIN");
    // Here B's own click action changes the page between press and release, and its release action
    // still runs. The bare word "both" has been read as "BOTH".
    Click("B");
    EXPECT_THAT(commands, ElementsAre("BOTH")) << "its own press has led away";
}

TEST_F(ScreenManager, TheSecondClickOfTwoCountsOnlyOnThePageOfTheFirst) {
    Begin(LayerOf("NORMAL", PageOf("MAIN", Widget("A", 10, OnRelease("DO_PAGE=NEXT"))) +
                                PageOf("NEXT", Widget("B", 10, OnRelease("RUN_CODE=both")))));
    // The point is taken once, before the page changes. B lies at the same place on NEXT, so the
    // second press of the double click would hit it if the toolkit let it through.
    const MenuPoint place = Middle("A");
    DoubleClick(place);
    EXPECT_EQ(Page(), "NEXT");
    EXPECT_THAT(TakeLog(), Not(HasSubstr("B.press")));
    Click(place);
    EXPECT_THAT(commands, ElementsAre("BOTH"));
}

TEST_F(ScreenManager, AKeyThatIsHeldPressesItsButtonOnce) {
    // Each page's escape button leads to the other page, so a repeat that counted as a new press
    // would send the menus back to MAIN.
    Begin(
        LayerOf("NORMAL", PageOf("MAIN", "ESCTARGET=A\n" + Widget("A", 10, OnRelease("DO_PAGE=NEXT"))) +
                              PageOf("NEXT", "ESCTARGET=B\n" + Widget("B", 10, OnRelease("DO_PAGE=MAIN")))));
    SendKey(ScanCode::escape);  // a long frame holds the press and a repeat
    Key(ScanCode::escape);
    for (int i = 0; i < 3; ++i) RepeatKey(ScanCode::escape);
    EXPECT_EQ(Page(), "NEXT");
}

TEST_F(ScreenManager, TheLayersWidgetsLieOverThePagesAndLaterOnesOverEarlier) {
    Begin(LayerOf("NORMAL", Widget("BAR", 60) + PageOf("MAIN", Widget("A", 10) + Widget("B", 30))));
    // The elements of a braced list are evaluated from left to right, so the pointer visits the
    // points in the order written.
    const auto at = [&](int x, int y) {
        MoveTo({x, y});
        return Screens().GizmoAtPointer() ? Screens().GizmoAtPointer()->GetName() : "";
    };
    // A covers 10 to 50, B 30 to 70 and BAR 60 to 100. A widget's right and lower edges still
    // belong to it: (100,30) hits BAR's corner and (100,31) misses it. At (60,20) B and BAR
    // overlap, and the layer's widget wins.
    EXPECT_THAT((std::vector{at(9, 10), at(10, 10), at(30, 30), at(60, 20), at(100, 30), at(100, 31)}),
                ElementsAre("", "A", "B", "BAR", "BAR", ""));
    Get("B").SetVisible(false);
    // Both A and B cover this point. Hidden, B no longer takes the pointer.
    EXPECT_EQ(at(40, 20), "A");
}

TEST_F(ScreenManager, ActionsRunInTheirOrder) {
    // The unknown layer and page are passed over without stopping the list. FAR is on a page that
    // isn't shown, yet its release actions run at once, between those of A, and its EXIT_GAME
    // doesn't keep "up" from running. The FOCUS block runs nothing, though the click gives A the
    // focus.
    Begin(
        LayerOf("NORMAL",
                PageOf("MAIN", Widget("A", 10,
                                      "ACTIONS=CLICK { RUN_CODE=\"down\" ; }\n"
                                      "ACTIONS=FOCUS { RUN_CODE=\"never\" ; }\n" +
                                          OnRelease("DO_LAYER=X ; DO_PAGE=NOWHERE ; SIMULATECLICK=far ; "
                                                    "RUN_CODE=\"up\"")))) +
        LayerOf("NORMAL", PageOf("OTHER", Widget("FAR", 200, OnRelease("RUN_CODE=\"far\" ; EXIT_GAME=X")))));
    Click("A");
    EXPECT_THAT(commands, ElementsAre("down", "far", "up"));
    EXPECT_EQ(Page(), "MAIN");
    EXPECT_EQ(menuResult, MenuResult::quit);
    // Once the menus have a result, drawing reports that they are over.
    EXPECT_FALSE(Screens().Draw());
}

TEST_F(ScreenManager, ADialogLiesOverItsPageAndEscapeWorksAfterReturn) {
    AddPicture("card.tga", 120, 60);
    Begin(
        LayerOf("NORMAL", PageOf("MAIN", "ENTERTARGET=ASK\n" + Widget("ASK", 10, OnRelease("DO_PAGE=SURE"))) +
                              PageOf("NEXT")) +
        LayerOf("MODAL", "PAGE=X { NAME=SURE ; POS-W-H=(100,60,120,60) ; SURFACE=card.tga ; ESCTARGET=NO\n" +
                             Widget("NO", 5, OnRelease("DROP_POPUPS=X")) + "}\n"));
    Key(ScanCode::enter);
    // Enter clicks the page's enter target. The page below is applied as the dialog opens, before
    // the dialog's own widgets are entered.
    EXPECT_EQ(TakeLog(), "ASK.press ASK.release ASK.apply NO.enter");
    // Widgets are placed from their page's corner: 100 + 5 and 60 + 10 give (105,70).
    EXPECT_EQ(Get("NO").GetRect(), MenuRect::At(105, 70, 40, 20));
    EXPECT_TRUE(Screens().GetTopLayer()->Contains(219, 119));
    // A page's right edge lies outside it, unlike a widget's: 100 + 120 = 220 no longer counts.
    EXPECT_FALSE(Screens().GetTopLayer()->Contains(220, 119));
    const int drawn = Get("ASK").drawn;
    // The point lies on ASK but beside the dialog. ASK is drawn on, yet it gets no events while
    // the dialog is open.
    Click(MenuPoint{20, 20});
    EXPECT_GT(Get("ASK").drawn, drawn);
    EXPECT_EQ(TakeLog(), "");

    Key(ScanCode::escape);
    EXPECT_EQ(Page(), "MAIN");
    // Dropping the dialog doesn't apply its widgets, and ASK gets the focus back without being
    // entered again.
    EXPECT_EQ(TakeLog(), "NO.press NO.release ASK.focus");
    GoTo("NEXT");
    // MAIN was applied when the dialog opened, and is applied again now that it is really left.
    EXPECT_THAT(TakeLog(), StartsWith("ASK.apply"));
}

TEST_F(ScreenManager, OnlyAPageWhosePictureFillsTheScreenHidesWhatIsBelow) {
    AddPicture("card.tga", 120, 60);
    const std::string card = "SURFACE=card.tga\n";
    // VEIL's picture fills the screen but belongs to a modal layer, and SMALL's covers just 120 by
    // 60, so A shows under both. WHOLE has a full picture on a normal layer and hides it.
    Begin(LayerOf("NORMAL", PageOf("MAIN", Widget("A", 10))) + LayerOf("MODAL", PageOf("VEIL")) +
          LayerOf("NORMAL", "PAGE=X { NAME=SMALL\n" + card + "}\n") + LayerOf("NORMAL", PageOf("WHOLE")));
    for (const auto& [page, hides] : {std::pair("VEIL", false), {"SMALL", false}, {"WHOLE", true}}) {
        const int drawn = Get("A").drawn;
        GoTo(page);
        // An unchanged count means that A was not drawn in any frame since the page was opened.
        EXPECT_EQ(Get("A").drawn == drawn, hides) << page;
    }
}

TEST_F(ScreenManager, AfterASmallPageNothingIsLeftBesideIt) {
    AddPicture("card.tga", 120, 60);
    // The picture is centred and covers x 100 to 220, while A begins at 100 + 130 = 230. So A and
    // its tooltip lie where the page itself paints nothing, and what they leave there has to be
    // cleared.
    Begin(LayerOf("NORMAL",
                  "PAGE=X { NAME=MAIN ; SURFACE=card.tga\n" + Widget("A", 130, "TOOLTIP=\"Help\"") + "}\n"));
    const platform::ImageRef before = TakePicture();
    MoveTo(Middle("A"));
    Wait(1.1f);
    MoveTo({});
    EXPECT_EQ(CompareColors(TakePicture(), before), 0);
}

TEST_F(ScreenManager, APagesPictureIsCentredWithItsWidgets) {
    AddPicture("card.tga", 120, 60);
    Begin(LayerOf("NORMAL", "PAGE=X { NAME=MAIN ; SURFACE=card.tga\n" + Widget("A", 10) + "}\n"));
    // The page's corner is ((320 - 120) / 2, (180 - 60) / 2) = (100,60), and A's own (10,10) is
    // added to it.
    EXPECT_EQ(Get("A").GetRect(), MenuRect::At(110, 70, 40, 20));
    EXPECT_TRUE(Screens().GetTopLayer()->Contains(100, 60));
    EXPECT_FALSE(Screens().GetTopLayer()->Contains(99, 60));
}

TEST_F(ScreenManager, TheWayBackClosesADialogAndTheLastLayerStays) {
    Begin(LayerOf("MODAL", PageOf("MAIN", Widget("A", 10))) +
          LayerOf("MODAL", PageOf("OVER", Widget("BACK", 10, OnRelease("DO_LAST_PAGE=X")))));
    GoTo("OVER");
    Click("BACK");
    EXPECT_THAT(Screens().GetLayerStack(), SizeIs(1));
    // MAIN lies on a modal layer itself, but as the last one on the stack it isn't dropped, and
    // the call still succeeds.
    EXPECT_TRUE(Screens().DropPopups());
    EXPECT_EQ(Page(), "MAIN");
}

TEST_F(ScreenManager, TheHistoryKeepsEightPages) {
    std::string pages = PageOf("MAIN");
    for (int i = 1; i <= 9; ++i) pages += PageOf(std::to_string(i));
    Begin(LayerOf("NORMAL", Widget("BACK", 10, OnRelease("DO_LAST_PAGE=X")) + pages) +
          LayerOf("MODAL", PageOf("ASK") + PageOf("SURE")));
    // MAIN and the pages 1 to 8 are left behind here, which makes nine steps. The oldest, MAIN,
    // falls out.
    for (int i = 1; i <= 9; ++i) GoTo(std::to_string(i));
    std::string way;
    for (int i = 0; i < 9; ++i) Click("BACK"), way += Page();
    // Eight clicks go back from 8 to 1. The ninth finds no step left and stays on 1, hence the
    // second 1 at the end.
    EXPECT_EQ(way, "876543211");

    for (const char* page : {"2", "ASK", "SURE"}) GoTo(page);
    Screens().DropPopups();
    Frame();
    Click("BACK");
    EXPECT_EQ(Page(), "1") << "dialogs that have closed are no steps";
}

TEST_F(ScreenManager, OnlyEnteredPagesAreAppliedAndNoneIsEnteredWhileASessionEnds) {
    Begin(LayerOf("NORMAL", PageOf("MAIN", Widget("M", 10)) + PageOf("A", Widget("A", 10)) +
                                PageOf("B", Widget("B", 10))));
    // Both changes are asked for within one frame, so A is passed over: it is never entered and
    // must not be applied either.
    Screens().GoToPage("A"), Screens().GoToPage("B");
    menuResult = MenuResult::sessionEnded;
    // The page left is still applied while the session ends, but entering B waits until the result
    // is cleared.
    Frame();
    EXPECT_EQ(TakeLog(), "M.apply");
    menuResult = MenuResult::none;
    Frame();
    EXPECT_EQ(TakeLog(), "B.enter");
    Screens().Shutdown();
    // The page shown is applied first. Then the widgets of all pages are shut down, also those of
    // A, which was never entered.
    EXPECT_EQ(TakeLog(), "B.apply M.shutdown A.shutdown B.shutdown");
}

TEST_F(ScreenManager, CirclesEnd) {
    const auto custom = [](const std::string& line) { return "CUSTOMDATA { " + line + " ; }"; };
    // A and B click each other, and A clicks itself too. A widget whose actions are still running
    // isn't clicked again, so each runs once. PING and PONG send the menus to each other on
    // entering, and STICKY asks for itself whenever it is left.
    Begin(
        LayerOf("NORMAL",
                PageOf("MAIN", Widget("A", 10, OnRelease("RUN_CODE=A ; SIMULATECLICK=B ; SIMULATECLICK=A")) +
                                   Widget("B", 100, OnRelease("RUN_CODE=B ; SIMULATECLICK=A"))) +
                    PageOf("P", "PAGE_POINTER=Q") + PageOf("Q", "PAGE_POINTER=R") +
                    PageOf("R", "PAGE_POINTER=Q") + PageOf("PING", Widget("PING", 10, custom("Enter=PONG"))) +
                    PageOf("PONG", Widget("PONG", 10, custom("Enter=PING"))) +
                    PageOf("STICKY", Widget("S", 10, custom("Apply=STICKY")))));
    Click("A");
    EXPECT_THAT(commands, ElementsAre("A", "B"));
    // The chain runs from P to Q to R and would return to Q. It stops at R, the last page before
    // one comes up twice.
    EXPECT_EQ(Screens().FindPage("P")->GetFinalPage().GetName(), "R");
    for (const char* page : {"P", "PING", "STICKY", "MAIN"}) GoTo(page);
    EXPECT_EQ(Page(), "MAIN");
}

TEST_F(ScreenManager, APointerPageShowsTheWidgetsAtTheEndOfItsChain) {
    Begin(LayerOf("NORMAL", PageOf("REAL") + PageOf("STEP", "PAGE_POINTER=real") +
                                PageOf("MAIN", "PAGE_POINTER=STEP\n" + Widget("A", 10))));
    // MAIN names its target before A is read, so A is put on the page at the end of the chain,
    // from MAIN over STEP to REAL. The bare name "real" finds REAL, as case doesn't matter.
    EXPECT_EQ(Get("A").page->GetName(), "REAL");
    Click("A");
    EXPECT_EQ(TakeLog(), "A.focus A.press A.release");
}

TEST_F(ScreenManager, TheKeyFocusTakesTheKeysUntilItsWidgetIsLeft) {
    Begin(LayerOf("NORMAL", PageOf("MAIN", "ESCTARGET=OUT\n" + Widget("OUT", 10)) + PageOf("NEXT")) +
          LayerOf("MODAL", PageOf("ASK", Widget("BOX", 10, "CUSTOMDATA { Keys=1 ; }"))));
    // The ways are a click elsewhere, another page, closing the dialog and the widget being
    // forgotten. Each of them must give up the key focus and end the host's text entry.
    const std::function<void()> waysOut[] = {[&] {
                                                 Click(MenuPoint{200, 100});
                                             },
                                             [&] { GoTo("NEXT"); }, [&] { Screens().DropPopups(); },
                                             [&] { Screens().ForgetGizmo(Get("BOX")); }};
    for (const auto& leave : waysOut) {
        GoTo("ASK");
        Screens().ActivateGizmoByName("box");
        TakeLog();
        Key(ScanCode::escape);
        // The widget with the key focus gets the key itself, here as code 1, and nothing is
        // clicked by it.
        EXPECT_EQ(TakeLog(), "BOX.key1");
        leave();
        EXPECT_FALSE(Screens().GetKeyFocus() || Screens().host.IsTextEntry()) << &leave - waysOut;
    }
    // With the key focus gone, this combination reaches the screen manager and ends the menus.
    Key(TypedKey::ctrl | TypedKey::alt | ScanCode::backspace);
    EXPECT_EQ(menuResult, MenuResult::quit);
}

TEST_F(ScreenManager, AnimationsFollowTheirRule) {
    std::string sets, widgets;
    for (const std::string rule : {"0", "1", "2"}) {
        const std::string picture = "POS-W-H=(0,0,8,8) ; SURFACE=back.tga\n";
        // Each set has three pictures, the frame itself as index 0 and two more, and all change
        // after the same 0.09 seconds. Only the rule differs, so the indices tell the rules apart.
        sets += "ATTRIBUTESET=S" + rule + " { FRAME=X { " + picture + "ANIMDELTA=0.09 ; ANIMRULE=" + rule +
                " ; SUBANIMFRAME=1 { " + picture + "} ; SUBANIMFRAME=2 { " + picture + "} ; } ; }\n";
        widgets += Widget(rule, 10, "ATTRIBUTESET=S" + rule);
    }
    ReadPage(widgets, sets);
    const auto steps = [&] {
        return std::vector{Get("0").frameIndex, Get("1").frameIndex, Get("2").frameIndex};
    };
    Wait(0.1f);
    EXPECT_THAT(steps(), ElementsAre(1, 1, 1));
    Wait(0.3f);
    EXPECT_THAT(steps(), ElementsAre(2, 1, 2));
    GoTo("MAIN");
    // Entering the page again sets only the animation with rule 2 back to its first picture.
    EXPECT_THAT(steps(), ElementsAre(2, 1, 0));
}

TEST_F(ScreenManager, ToolTipsWaitAndStayOnTheScreen) {
    BeginPage(Widget("A", 10, "TOOLTIP=\"Help\""));
    MoveTo(Middle("A"));
    Wait(0.7f);
    EXPECT_EQ(Screens().GetToolTipGizmo(), nullptr);
    // The tooltip comes between 0.7 and 0.8 seconds of rest, and goes at once when the pointer
    // leaves.
    Wait(0.1f);
    EXPECT_EQ(Screens().GetToolTipGizmo(), &Get("A"));
    MoveTo({});
    EXPECT_EQ(Screens().GetToolTipGizmo(), nullptr);

    // Below the widget there is room, so the box lies 3 units under it: 30 + 3 = 33. Two lines of
    // 16 make its height of 32.
    EXPECT_EQ(ToolTipDisplay::Place({100, 10, 140, 30}, 0, {52, 16}, 2, 1), MenuRect::At(70, 33, 60, 32));
    // Under this widget the box would end at 160 + 3 + 32 = 195, past the screen's 180, so it goes
    // above: 140 - 3 - 32 = 105. Sideways it is held back to 260, so that it ends at 320.
    EXPECT_EQ(ToolTipDisplay::Place({280, 140, 319, 160}, 310, {52, 16}, 2, 1),
              MenuRect::At(260, 105, 60, 32));
}

TEST(StatusLines, ThreeAtMostAndNoneTwice) {
    StatusLines lines;
    // "TWO" differs from a line shown only in case, so it isn't added and the old spelling stays.
    for (const char* text : {"one", "two", "TWO", "three"}) lines.Add(text), lines.Age(0.5f);
    lines.Add("four");
    const auto text = [](const char* wanted) { return Field(&OptionsStatusLine::text, wanted); };
    // "one" is 2 seconds old here. It goes because of the limit of three and not its age, as
    // "three" is still shown at 2 seconds below.
    EXPECT_THAT(lines.Get(), ElementsAre(text("two"), text("three"), text("four")));
    lines.Age(1.5f);
    EXPECT_THAT(lines.Get(), ElementsAre(text("three"), text("four")));
}

TEST_F(ScreenManager, ModalTextInput) {
    BeginPage("");
    const auto type = [&](std::vector<uint16_t> keys, std::string_view font = "Mono") {
        size_t next = 0;
        // One key is sent each time the input loop asks, and nothing once they run out.
        beforeOwnInput = [&] { next < keys.size() ? SendKey(keys[next++]) : void(); };
        return ModalTextInput(Screens(), font, "Name", "ab", {}, 4);
    };
    using S = ScanCode;
    // Backspace leaves "a", and X, 1 and 2 fill the limit of 4 characters, so the 3 is refused. F1
    // adds nothing.
    EXPECT_EQ(type({S::backspace, S::x | TypedKey::shift, S::f1, S::n1, S::n2, S::n3, S::enter}), "aX12");
    EXPECT_EQ(type({S::x, S::escape}), "");
    // Without its font the input can't be shown, so the first text comes back at once, with no key
    // pressed.
    EXPECT_EQ(type({}, "no such font"), "ab");
    EXPECT_FALSE(Screens().host.IsTextEntry());
}

TEST_F(ScreenManager, PicturesAreSharedByName) {
    BeginPage("");
    AddPicture("a.tga", 30, 20), AddPicture("b.tga", 5, 6), AddPicture("b.dds", 7, 8);
    OptionsSurface* const first = Screens().LoadSurface("a.tga");
    ASSERT_TRUE(first);
    EXPECT_EQ(Screens().LoadSurface("A.TGA"), first);
    EXPECT_EQ(Screens().LoadSurface("missing.tga"), nullptr);
    // The width of 7 is that of b.dds, which is taken before the b.tga that was asked for.
    EXPECT_EQ(Screens().LoadSurface("b.tga")->width, 7);
    // A lookup name of its own makes a second entry with a separate texture, though the file is
    // the same.
    OptionsSurface* const second = Screens().LoadSurface("a.tga", {.lookupName = "other"});
    EXPECT_NE(second->GetTexture(), first->GetTexture());

    EXPECT_TRUE(Screens().UnloadSurface("a.tga"));
    EXPECT_EQ(Screens().FindSurface("a.tga"), nullptr);
    EXPECT_TRUE(first->GetTexture()) << "who still holds it can draw it";

    // Without a surface the sprite looks one up under its name joined with its size, and gets one
    // though no such picture was added.
    OptionsSprite sprite{nullptr, {}, "Shot", {256, 128}};
    ASSERT_TRUE(sprite.ResolveSurface(Screens()));
    EXPECT_EQ(sprite.surface, Screens().FindSurface("Shot_256_128"));
}

TEST_F(ScreenManager, TextIsFittedIntoABox) {
    BeginPage("");
    const MenuPen pen = Screens().GetPen();
    EXPECT_EQ(pen.Measure("four"), (MenuSize{32, 14}));
    // At the largest scale of 2 the text would be 64 wide, so the width of 32 allows 1. A limit of
    // 0 doesn't count. In the next line the height decides: 7 / 14 = 0.5.
    EXPECT_FLOAT_EQ(FitTextScale(pen, "four", 2, 32, 0).scale, 1);
    EXPECT_FLOAT_EQ(FitTextScale(pen, "four", 2, 0, 7).scale, 0.5f);
    // The text keeps 32 of the 64 units, so 16 are free on each side, and 16 / 64 = 0.25.
    EXPECT_FLOAT_EQ(FitTextScale(pen, "four", 1, 64, 20).centreOffset, 0.25f);
}

// At half the design's size: a page below a translucent dialog, the three justifications, lines, a tooltip
// and a status line.
TEST(MenuPicture, WhatTheToolkitDrawsItself) {
    ProbeMenus menus;
    menus.AddPicture("wide.tga", 640, 360, 0xFF305070);
    // The first byte of the colour is its alpha. At A0 the page below shows through the card.
    menus.AddPicture("card.tga", 300, 160, 0xA0F0C040);
    menus.AddPicture("key.tga", 200, 40, 0xFF802020);
    menus.AddPicture("ToolTip_bg_01.tga", 4, 4, 0xFFFFFFFF);
    const auto key = [](int x, int y, const char* justification) {
        return FormatText(
            "GIZMO=Probe { POSITION=(%d,%d) ; ATTRIBUTESET=KEY ; CAPTION1=Key ; JUSTIFICATION=\"%s\"\n"
            "TOOLTIP=Two ; TOOLTIP2=\"lines of it\" ; ToolTipFontScale=(2,2) ; }\n",
            x, y, justification);
    };
    menus.Read(
        "Screen_Rez_X=640 ; Screen_Rez_Y=360\n"
        "OPTIONSFONT=Green { FILE=Mono ; SCALE=(2,2) ; COLORARGB=(255,0,255,0) ; }\n"
        "ATTRIBUTESET=KEY { SIZE=(200,40) ; FONT=Green ; FRAME=X { POS-W-H=(0,0,200,40) ; SURFACE=key.tga ; "
        "} ; }\n" +
        LayerOf("NORMAL",
                "PAGE=X { NAME=MAIN ; SURFACE=wide.tga\n" + key(20, 80, "l") + key(20, 140, "r") + "}\n") +
        LayerOf("MODAL", "PAGE=X { NAME=ASK ; POS-W-H=(170,100,300,160) ; SURFACE=card.tga\n" +
                             key(80, 100, "c") + "}\n") +
        "SYSTEMFONT=Green ; DOPAGE=MAIN\n");
    menus.GoTo("ASK");
    menus.MoveTo(menus.Middle("Key"));
    menus.Screens().AddStatusLine("Saved");
    // Long enough for the tooltip of the widget under the pointer to appear.
    menus.Wait(1.1f);
    struct Lines : Options_BaseGizmo {
        void Draw() override {
            FillRect({520, 40, 600, 80}, 0x00C0C0), DrawOutline({510, 30, 610, 90}, 0xFFFFFF);
        }
    };
    menus.Screens().AddGizmoToLayer(std::make_unique<Lines>(), *menus.Screens().GetTopLayer());
    ExpectPicture(menus.TakePicture(), "ui/pictures/toolkit");

    // Everything made for the device is thrown away, so the second picture only matches if
    // textures and fonts are made anew when they are needed.
    menus.Screens().ReleaseDeviceObjects();
    menus.Screens().ReloadFonts();
    ExpectPicture(menus.TakePicture(), "ui/pictures/toolkit");
}

// The menu builder, worked by keys and mouse: what it changes, and what is there once the script is read
// again.
#include <deque>

#include "scene/scene.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/widgetmenus.h"
#include "ui/widgets/generictypes.h"
#include "ui/widgets/tabnavbar.h"

using namespace testing;

namespace {

constexpr uint16_t ctrl = TypedKey::ctrl, shift = TypedKey::shift;

// The numbers that the builder's menus show beside their entries.
enum MainEntry { editPage = 2, editLayer, generalOptions, goToPage = 6, writeScript = 8, exitOptions = 10 };
enum TreeEntry { addSet = 2, deleteSet, addLayer, addPage, deleteLayer };
enum GizmoEntry { changeName = 1, changeCaption = 4, toRear = -9, customData, addReleaseAction = -6 };

// The keys for the questions that the builder is going to ask, in their order.
struct Answers {
    // An entry below 0 is counted from the last one.
    Answers& Choose(int entry) {
        // A menu opens on its first entry, and up leads from there round to the last. Choose(3) is
        // down twice and enter, Choose(-1) is up once and enter.
        keys.insert(keys.end(), size_t(entry > 0 ? entry - 1 : -entry),
                    entry > 0 ? ScanCode::down : ScanCode::up);
        return Key(ScanCode::enter);
    }
    Answers& Confirm() { return Choose(1); }
    Answers& Leave() { return Key(ScanCode::escape); }
    // A text prompt throws away the input of the frame after its last key, so an empty key follows.
    Answers& Enter(std::string_view text, size_t erased = 0) {
        // The prompt begins with the present text, which takes one backspace for each letter, such
        // as 2 for the name GO.
        keys.insert(keys.end(), erased, ScanCode::backspace);
        for (const char letter : text) Key(user.FindKey(letter));
        return Key(ScanCode::enter).Key(0);
    }
    Answers& Key(uint16_t key) { return keys.push_back(key), *this; }

    const MenuUser& user;
    std::deque<uint16_t> keys{};
};

// The type's place in the builder's list of types, counted from 1.
int EntryOf(std::string_view type) {
    // Types that the builder cannot create are not in its list and do not count. Ask only for one
    // that it can create, as otherwise the entry before it is returned.
    int entry = 0;
    for (const std::string_view name : GetGenericTypeNames()) {
        entry += CanCreateGenericGizmo(name);
        if (name == type) break;
    }
    return entry;
}

// The page starts with one widget, GO, of 40 by 20 at (10, 10). The builder asks its questions in
// input loops of its own, inside the key or click that led to them. The answers must therefore be
// queued before that key is sent. The hook then hands out one key per call, and throws when none
// is left, as the loop would otherwise wait for ever.
struct Builder : Test, WidgetMenus {
    Builder() {
        DefineSet("GO", {{40, 20}});
        Place("Generic_Text_Align_Left", "GO", MenuRect::At(10, 10, 40, 20), "CAPTION1=\"Go\"");
        beforeOwnInput = [&] {
            if (std::exchange(mouse.right, false)) return;  // a menu first waits until that button is up
            if (answers.keys.empty()) throw std::runtime_error("a question is left without an answer");
            SendKey(answers.keys.front());
            answers.keys.pop_front();
        };
    }
    ~Builder() override { Screens().builderSettings.developmentMode = false; }

    void Begin() {
        Open();
        Screens().builderSettings.verbose = false;
        Key(ctrl | ScanCode::d);
    }
    void ExpectAllAsked() const { EXPECT_THAT(answers.keys, IsEmpty()); }
    // Adds the escape that leaves the main menu, opens the menu with all the answers queued so
    // far, and checks that none is left over.
    void InMainMenu() {
        answers.Leave();
        Key(ScanCode::escape);
        ExpectAllAsked();
    }
    void InMenuOfWidgetAt(MenuPoint point) {
        answers.Leave().Key(0);
        RightClick(point);
        ExpectAllAsked();
    }
    // Saves through the main menu and loads the script anew, so that the checks after it see what
    // was really written. The builder is off afterwards, and widgets have to be looked up again.
    void WriteAndReadAgain() {
        answers.Choose(writeScript);
        InMainMenu();
        // No: the question is whether to write the script once more as the menus end.
        answers.Key(ScanCode::n);
        ASSERT_TRUE(Read());
        EXPECT_EQ(ReadErrors(), "");
    }
    std::vector<MenuRect> Places() const {
        std::vector<MenuRect> places;
        for (const GizmoPointer& gizmo : Screens().GetCurrentPage()->gizmos)
            places.push_back(gizmo->GetRect());
        return places;
    }

    Answers answers{*this};
};

}  // namespace

TEST_F(Builder, WidgetsAreMovedSizedCopiedAndDeleted) {
    Begin();
    Drag({20, 20}, {50, 60});
    Key(ScanCode::left);
    Key(ctrl | ScanCode::down);
    // The drag moves the widget by (30, 40) to (40, 50), the left key takes it to 39, and ctrl
    // with down makes it one higher, 21.
    const MenuRect moved = MenuRect::At(39, 50, 40, 21);
    ASSERT_THAT(Places(), ElementsAre(moved));

    for (int copy = 0; copy < 2; ++copy) Key(ctrl | ScanCode::c);
    MoveTo({100, 100});
    Key(ctrl | ScanCode::v);
    // A widget 40 wide does not fit here, only 5 from the page's right edge at 320.
    MoveTo({315, 20});
    Key(ctrl | ScanCode::v);
    // This point lies on the first copy, and delete takes the widget under the pointer.
    MoveTo({110, 110});
    Key(ScanCode::del);
    WriteAndReadAgain();
    ASSERT_THAT(Places(), ElementsAre(moved, _));
    EXPECT_THAT(Places()[1].right, AllOf(Gt(310), Le(320))) << "it is pasted inside the page";

    Drag({50, 60}, {90, 90});
    EXPECT_EQ(Places()[0], moved) << "the builder is off";
}

TEST_F(Builder, AWidgetGetsItsTextsOrderAndActions) {
    Place("Generic_Text_Align_Left", "GO", MenuRect::At(100, 10, 40, 20));
    Begin();
    // The widget at (100, 10) is the second on its page. toRear makes it the first, which is why
    // it is found at place 0 afterwards.
    answers.Choose(changeName).Enter("back", 2).Choose(changeCaption).Enter("home", 9).Choose(toRear);
    answers.Choose(addReleaseAction).Choose(1).Choose(1).Choose(1).Leave();  // "Do Page", layer, page
    InMenuOfWidgetAt({110, 20});
    WriteAndReadAgain();

    const Options_BaseGizmo& gizmo = *Screens().GetCurrentPage()->gizmos.at(0);
    EXPECT_THAT(gizmo.GetName(), StrCaseEq("back"));
    EXPECT_EQ(gizmo.caption1, "home");
    EXPECT_THAT(gizmo.releaseActions, ElementsAre(FieldsAre(ActionKind::doPage, "MAIN")));
}

TEST_F(Builder, ALayerWithAPageAndAWidgetIsMadeFromNothing) {
    AddPicture("small.jpg", 100, 60);
    Begin();
    answers.Choose(generalOptions).Choose(addLayer).Enter("extra").Choose(2);
    // There is no picture called missing, so the page "lost" is not made. For small.bmp the
    // small.jpg is found: the extension need not match.
    answers.Choose(addPage).Confirm().Choose(2).Enter("lost").Enter("missing").Confirm();
    answers.Choose(addPage).Confirm().Choose(2).Enter("ask").Enter("small.bmp").Leave();
    answers.Choose(editPage).Choose(1).Choose(EntryOf("Generic_CheckBox")).Choose(1).Choose(2).Choose(1);
    answers.Leave();
    InMainMenu();
    WriteAndReadAgain();

    const Options_Layer& layer = *Screens().layers.at(1);
    EXPECT_EQ(layer.GetType(), Options_Layer::modal);
    ASSERT_THAT(layer.pages, SizeIs(1));
    GoTo("ASK");
    const Options_BaseGizmo& box = Find("Generic_CheckBox");
    EXPECT_EQ(box.attributes, Screens().FindAttributeSet("GO"));
    // The page is as large as its picture, 100 by 60, and the widget stands in its middle: (100 -
    // 40) / 2 = 30 and (60 - 20) / 2 = 20. The page itself is centred on a width of 320, at (320 -
    // 100) / 2 = 110.
    EXPECT_EQ(box.GetRect(), MenuRect::At(layer.pages[0]->left + 30, layer.pages[0]->top + 20, 40, 20));
    EXPECT_NEAR(layer.pages[0]->left, 110, 1) << "in the middle";
}

TEST_F(Builder, ANewWidgetAppearsUnderThePointerAndCanBeTakenHoldOf) {
    DefineSet("PLAIN", {});
    Begin();
    const auto add = [&](const char* type, int set, MenuPoint pointer) {
        MoveTo(pointer);
        answers.Choose(EntryOf(type)).Choose(set);
        Key(ctrl | ScanCode::p);
        ExpectAllAsked();
    };
    add("Generic_Button_Normal", 1, {100, 100});
    add("Generic_Text_Align_Left", 2, {200, 100});
    add("Generic_Slider", 2, {200, 20});
    Drag({110, 110}, {110, 130});
    const MenuSize text = Screens().MeasureTextWithFont("Mono", "Nothing");
    // The button has the size of its set, GO, and was dragged down by 20. PLAIN has no size to
    // give, so the text is as large as its words and the slider gets 100 by 100.
    EXPECT_THAT(Places(), ElementsAre(_, MenuRect::At(100, 120, 40, 20),
                                      MenuRect::At(200, 100, text.width, text.height),
                                      MenuRect::At(200, 20, 100, 100)));
}

TEST_F(Builder, NothingMovesIntoACoreScriptThatIsNotWritten) {
    constexpr int pickLayer = 2, changeScript = 4, movePage = 8;
    WriteScript("Core\\core.osc", "Screen_Rez_X=160 ; LAYER=MODAL { NAME=CORE ; PAGE=X { NAME=ASK ; } ; }");
    Begin();
    answers.Choose(editLayer).Choose(pickLayer).Choose(1).Choose(changeScript).Confirm().Leave();
    answers.Choose(generalOptions).Choose(movePage).Confirm().Choose(1).Choose(1).Confirm().Choose(2);
    answers.Confirm().Leave();
    InMainMenu();
    WriteAndReadAgain();
    // Had the layer or the page gone over to the core script, GO would be missing now that the
    // scripts are read again.
    EXPECT_TRUE(Look("GO"));
}

TEST_F(Builder, AttributeSetsGetTheirArtworkAndLeaveTheirWidgetsWhenDeleted) {
    constexpr int addArtwork = -3, loop = 2;
    for (const char* number : {"0000", "0001", "0100"})
        AddPicture(FormatText("Maps\\knob%s.tga", number), 12, 8);
    Begin();
    answers.Choose(generalOptions).Choose(addSet).Enter("go").Confirm();  // that name is taken already
    answers.Choose(addSet).Enter("knob").Choose(addArtwork).Enter("knob.tga");
    answers.Enter("10").Choose(loop).Enter("").Choose(loop).Confirm();
    answers.Choose(addArtwork).Enter("nothing").Confirm().Leave().Confirm();
    answers.Choose(deleteSet).Choose(1).Choose(2).Leave();
    InMainMenu();
    // A frame is drawn while GO has no set, which it must survive.
    Frame();
    WriteAndReadAgain();

    EXPECT_EQ(Find("GO").attributes, nullptr);
    ASSERT_THAT(Screens().attributeSets, SizeIs(1));
    const Options_GizmoBaseAttributes& set = *Screens().attributeSets[0];
    // Three pictures make two frames, so one frame holds two of them. The answer 10 is a rate,
    // hence the step of 1 / 10 below.
    ASSERT_THAT(set.frames, SizeIs(2));
    EXPECT_EQ(set.GetSize(), (MenuSize{12, 8}));
    EXPECT_FLOAT_EQ(set.frames[0].animationStep, 0.1f);
}

TEST_F(Builder, TabsAreAddedRenamedAndDeleted) {
    constexpr int editTabs = -1, rename = 1, addTab = 3, remove = 5, addFollower = 9, lastChild = -1;
    Place("Generic_Tab_NavBar", "GO", MenuRect::At(100, 100, 1, 1));
    Begin();
    answers.Choose(customData).Choose(1).Enter("55").Choose(editTabs);
    // The bar starts with one tab, which is removed. The tab added in its place becomes race, and
    // the second addTab puts a NewTab below race.
    answers.Choose(lastChild).Choose(remove).Choose(addTab).Choose(lastChild).Choose(rename).Enter("race");
    answers.Choose(addFollower).Choose(1).Choose(addTab).Leave().Leave().Leave();
    // This point is outside the 1 by 1 rectangle given to Place: the bar covers more than that.
    InMenuOfWidgetAt({105, 105});
    WriteAndReadAgain();

    const Options_TabNavBar& bar = Find<Options_TabNavBar>("Generic_Tab_NavBar");
    EXPECT_EQ(bar.look.width, 55);
    ASSERT_THAT(bar.root->children, SizeIs(1));
    // This holds a tab's name, so renaming the tab has to change it as well.
    EXPECT_EQ(bar.root->autoSelectChild, "race");
    const OptionsNavTab& race = *bar.root->children[0];
    EXPECT_NE(race.FindChild("NewTab"), nullptr);
    EXPECT_EQ(race.x + race.friendX, 10) << "where its follower stands";
}

TEST_F(Builder, ADeletedWidgetHoldsOnToNeitherItsSceneNorItsSet) {
    Folder().Write("room.scn", "VIEW=SPINNERVIEW {\nFOV=(80,50) CLIPPLANES=(0.2,20)\n}\n");
    Place("Generic_3DObjectGizmo", "GO", MenuRect::At(100, 100, 80, 40), "CAPTION2=\"room.scn\"");
    Begin();
    // It is read once more after the deletion, which relies on the builder taking the widget off
    // the page but keeping the object.
    const Options_BaseGizmo& display = *Screens().GetCurrentPage()->gizmos.back();
    MoveTo({110, 110});
    ASSERT_THAT(GetSceneList(), SizeIs(1));
    Key(ScanCode::del);
    EXPECT_THAT(GetSceneList(), IsEmpty());
    answers.Choose(generalOptions).Choose(deleteSet).Choose(1).Choose(2).Leave();
    InMainMenu();
    // The removed widget would otherwise still point to the deleted set.
    EXPECT_EQ(display.attributes, nullptr);
}

TEST_F(Builder, TheShownSceneOutlivesAskingForAnotherOne) {
    Folder().Write("room.scn", "VIEW=SPINNERVIEW {\nFOV=(80,50) CLIPPLANES=(0.2,20)\n}\n");
    Place("Generic_3DObjectGizmo", "GO", MenuRect::At(100, 100, 80, 40), "CAPTION2=\"room.scn\"");
    Begin();
    ASSERT_THAT(GetSceneList(), SizeIs(1));
    // The scene file does not set this, so the 7 would be lost if the scene were read anew.
    GetSceneList()[0]->maxShadowRange = 7;
    // The type is chosen but the next question is left, so no second widget comes of it.
    answers.Choose(EntryOf("Generic_3DObjectGizmo")).Leave().Confirm();
    Key(ctrl | ScanCode::p);
    ExpectAllAsked();
    ASSERT_THAT(GetSceneList(), SizeIs(1));
    EXPECT_EQ(GetSceneList()[0]->maxShadowRange, 7);
}

TEST_F(Builder, TheMenusOutliveTheirLastPageAndLayer) {
    Begin();
    MoveTo({20, 20});
    // The copy is made first, so that there is something to paste once the page is gone.
    Key(ctrl | ScanCode::c);
    Key(ctrl | shift | ScanCode::del);
    // The plus turns a key code into an int, as all items of the list need the same type.
    for (const int key : {ctrl | ScanCode::v, +ScanCode::del, +ScanCode::f2, +ScanCode::left})
        Key(uint16_t(key));
    Click({20, 20});
    answers.Choose(generalOptions).Choose(deleteLayer).Choose(1).Confirm().Leave().Choose(goToPage);
    InMainMenu();
    Click({20, 20});
    EXPECT_THAT(Screens().layers, IsEmpty());
}

TEST_F(Builder, AScriptThatCannotBeWrittenKeepsTheProgramAndItsChanges) {
    constexpr int exitAndWrite = 2;
    Begin();
    Drag({20, 20}, {30, 20});
    ASSERT_TRUE(platform::RemoveFile(Folder().Path() + "ui.osc"));
    // This makes a folder called ui.osc, so that no file of that name can be written.
    Folder().Write("ui.osc/in the way", "");
    answers.Choose(exitOptions).Choose(exitAndWrite);
    Key(ScanCode::escape);
    EXPECT_THAT(messageBoxes, ElementsAre(HasSubstr("could not be written")));
    EXPECT_EQ(menuResult, MenuResult::none);
    EXPECT_TRUE(Screens().builderSettings.developmentMode);
    EXPECT_EQ(Find("GO").left, 20);
}

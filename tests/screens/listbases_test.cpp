#include "../example/tools/kit/packarchive.h"
#include "foundation/folderregistry.h"
#include "game/settings/plrfile.h"
#include "screens/browsers/hudandmenucarousels.h"
#include "screens/lists/boxofwidgets.h"
#include "screens/lists/carousel.h"
#include "screens/lists/checklist.h"
#include "screens/lists/dynamicpictures.h"
#include "screens/lists/foldingtree.h"
#include "screens/menustate.h"
#include "support/picture.h"
#include "ui/widgetmenus.h"
#include "ui/widgets/clickbutton.h"
#include "ui/widgets/foldoutchoices.h"

using testing::ElementsAre;

namespace {

constexpr auto At = MenuRect::At;

struct Pictures : Options_MouselessScrollBox {
    void Rebuild() override {
        BeginRebuild();
        for (int i = 0; i < 7; ++i) AddPicture({}, FormatText("car%d.tga", i), "Car", {});
        CentreOn(3);
        LayoutItems();
    }
};

struct ListBases : testing::Test, WidgetMenus {
    ListBases() {
        for (int i = 0; i < 7; ++i) AddPicture(FormatText("car%d.tga", i), 16, 8, 0xFFC00000 + 0x2800 * i);
    }

    // Rows are 20 high, and every state has a colour.
    void DefineRows(const std::string& name, int width) {
        std::vector<Picture> frames(6, {1, 1});
        for (uint32_t i = 0; i < 8; ++i) frames.push_back({width, 20, 0xFF400000 + 0x1A10 * i});
        DefineSet(name, frames);
    }
    static MenuPoint Line(int line) { return {50, 10 + 20 * line}; }
};

void Plant(Options_TreeScrollBox& tree) {
    constexpr int leaf = Options_SelectableTreeData::leafLevel;
    const std::pair<int, const char*> rows[] = {{0, "A"},         {1, "AA"},        {leaf + 2, "aa"},
                                                {leaf + 1, "a"},  {0, "B"},         {leaf + 1, "b1"},
                                                {leaf + 1, "b2"}, {leaf + 1, "b3"}, {leaf + 1, "b4"}};
    for (const auto& [level, text] : rows) tree.AddRow(level, text);
    tree.LayoutItems();
}

std::string GetShown(const Options_ScrollBox& box) {
    std::string shown;
    for (int i = 0; i < box.GetItemCount(); ++i)
        if (box.GetItem(i)->shown) shown += box.GetItem<Options_MenuItemText>(i)->text + ' ';
    return shown;
}

}  // namespace

// --- rows -----------------------------------------------------------------------------------------

TEST_F(ListBases, ARowTakesTheFontOfItsSelectionAndOfThePointer) {
    definitions = "OPTIONSFONT=Over { FILE=Mono ; }\nOPTIONSFONT=Chosen { FILE=Mono ; }\n";
    DefineSet("IT", {}, {}, "FONT2=\"Over\" ; FONT3=\"Chosen\"");
    auto& list = OpenWith<Options_OvalRacingScrollBox>(At(0, 0, 100, 80));
    for (int i = 0; i < 3; ++i) {
        auto& row = list.AddItem<Options_MenuItemText>();
        row.width = 100, row.height = 20;
    }
    list.LayoutItems();
    Click(Line(1));
    MoveTo(Line(2));
    for (int i = 0; const int font : {1, 3, 2})
        EXPECT_EQ(list.GetItem<Options_MenuItemText>(i++)->fontName, list.GetFontName(font));
}

TEST_F(ListBases, ACheckListCyclesTheStatesOfItsMask) {
    using Row = Options_SelectableBoolData;
    DefineRows("IT", 100);
    auto& list = OpenWith<Options_FilterScrollBox>(At(0, 0, 100, 80));
    Row &plain = list.AddRow("plain", Row::wanted), &full = list.AddRow("full", Row::wanted);
    full.cycleMask = 15;
    list.LayoutItems();
    for (const int state : {Row::demanded, Row::excluded, Row::unused}) {
        Click(Line(1));
        EXPECT_EQ(full.state, state);
    }
    EXPECT_EQ(full.surface->name, "IT13.TGA");

    for (const bool allowAllOff : {false, true}) {
        list.allowAllOff = allowAllOff;
        Click(Line(0));
        EXPECT_EQ(plain.state, allowAllOff ? Row::unused : Row::wanted);
    }
    EXPECT_EQ(full.surface->name, "IT12.TGA");
    plain.cycleMask = 0;
    EXPECT_EQ(plain.NextState(), Row::unused);
}

TEST_F(ListBases, ATreeUnfoldsSelectsAndScrollsToWhatItOpens) {
    DefineRows("IT", 100);
    auto& tree = OpenWith<Options_TreeScrollBox>(At(0, 0, 100, 80));
    Plant(tree);
    EXPECT_EQ(GetShown(tree), "A B ");
    Click(Line(0));
    EXPECT_EQ(GetShown(tree), "A AA a B ");
    Click(Line(2));
    EXPECT_EQ(tree.currentIndex, 3);
    EXPECT_EQ(tree.GetCurrentItem()->x, 10);

    Click(Line(3));
    EXPECT_EQ(GetShown(tree), "B b1 b2 b3 ");
    EXPECT_EQ(tree.GetCurrentItem(), nullptr);
    Wheel(-5);
    Click(Line(3));
    for (int i = 0; i < tree.GetItemCount(); ++i) {
        const auto& row = *tree.GetItem<Options_SelectableTreeData>(i);
        EXPECT_EQ(row.IsLeaf() && row.state == row.on, row.text == "b4") << row.text;
    }
}

TEST_F(ListBases, WidgetsOfThePageJoinABoxOnce) {
    struct Member : Options_ClickButton {
        void Initialize() override {
            Options_SBGizmoScrollBox::AddGizmoItem(screens->FindGizmo("BOX"), *this);
        }
    };
    types["BOX"] = [] { return std::make_unique<Options_SBGizmoScrollBox>(); };
    types["MEMBER"] = [] { return std::make_unique<Member>(); };
    Place("MEMBER", "EARLY", At(200, 100, 79, 19));
    Place("BOX", "BOX", At(10, 10, 100, 100), "CAPTION2=5");
    for (const char* name : {"ONE", "TWO"})
        Place("MEMBER", name, At(200, 0, 79, 19), "ACTIONS=RELEASE { RUN_CODE=HIT ; }");
    Open();
    Find("ONE").Initialize();
    EXPECT_EQ(Find<Options_ScrollBox>("BOX").GetItemCount(), 2);
    EXPECT_EQ(Find("TWO").GetRect(), At(10, 35, 79, 19));
    Click("TWO");
    EXPECT_THAT(commands, ElementsAre("HIT"));
}

// --- pictures -------------------------------------------------------------------------------------

TEST_F(ListBases, APictureListHoldsOnlyThePicturesNearItsView) {
    struct List : Options_DynamicPictureList {
        void OnSelectionChanged(int index) override { changes.push_back(index); }
        std::vector<int> changes;
    };
    auto& list = OpenWith<List>(At(0, 0, 100, 100));
    for (int i = 0; i < 7; ++i) list.AddPicture(FormatText("car%d.tga", i), 100, 60);
    list.LayoutItems();
    const auto getLoaded = [&] {
        std::string loaded;
        for (int i = 0; i < 7; ++i)
            if (Screens().FindSurface(FormatText("car%d.tga", i))) loaded += std::to_string(i);
        return loaded;
    };
    MoveTo({50, 50});
    EXPECT_EQ(getLoaded(), "01");
    Wheel(-8);
    EXPECT_EQ(getLoaded(), "345");
    for (int i = 0; i < 2; ++i) Click({50, 50});
    EXPECT_THAT(list.changes, ElementsAre(5));
}

TEST_F(ListBases, ACarouselGlidesToAnItemAndStopsAtItsEnds) {
    auto& strip = OpenWith<Pictures>(At(10, 10, 250, 80));
    for (int i = 1; const MenuRect& place :
                    {At(10, 70, 25, 20), At(35, 50, 50, 40), At(85, 10, 100, 80), At(185, 50, 50, 40)}) {
        const Options_BaseMenuItem& item = *strip.GetItem(i++);
        EXPECT_EQ(At(item.x, item.y, item.width, item.height), place);
    }
    Hold({150, 50}, 1);  // to hold the item in the middle moves nothing
    EXPECT_EQ(std::pair(strip.currentIndex, strip.substep), std::pair(3, 0));

    Click({250, 50});
    EXPECT_TRUE(menuState.CarouselScrolling);
    Wait(1.5f);
    EXPECT_FALSE(menuState.CarouselScrolling);
    EXPECT_EQ(std::pair(strip.currentIndex, strip.GetCurrentItem()->x), std::pair(4, 85));

    for (const auto& [x, last] : {std::pair(255, 6), {15, 0}}) {
        Hold({x, 50}, 2);
        EXPECT_EQ(std::pair(strip.currentIndex, strip.GetCurrentItem()->x), std::pair(last, 85));
    }
}

TEST_F(ListBases, ACarouselIsDraggedAndLoadsWhatComesIntoView) {
    const std::string data =
        "CUSTOMDATA\n{\n  DynamicLoading=1\n  OverLap=0\n  TabStyle=3\n  TextX1=0.100000\n  "
        "TextX2=-1.000000\n"
        "  TextY=0.020000\n  TextScale=0.500000\n  ItemSizes=\"50 100 50 \"\n  Do page=\"NEXT\"\n}\n";
    auto& strip = OpenWith<Pictures>(At(0, 10, 200, 80), data);
    EXPECT_EQ(GetCustomData(strip), data);
    EXPECT_TRUE(Screens().FindSurface("car2.tga") && !Screens().FindSurface("car5.tga"));
    strip.speedMode = false;
    Drag({160, 80}, {60, 80});
    EXPECT_EQ(strip.currentIndex, 4);
    EXPECT_TRUE(!Screens().FindSurface("car2.tga") && Screens().FindSurface("car5.tga"));

    strip.ParseItemSizes("0 nothing");
    Drag({100, 80}, {20, 80});
    GoTo("MAIN");
    EXPECT_EQ(strip.GetCurrentItem()->width, 0);
}

TEST_F(ListBases, TheCarouselsOfHudsAndScriptsBeginAtTheProfilesChoice) {
    FolderRegistry::Get().SetUserDataRoot(Folder().Path());
    for (const char* file :
         {"HUD\\Race.ini", "Options\\Core\\core.osc", "Options\\Blue\\ui.osc", "Options\\UIDATA\\ui.osc"})
        Folder().Write(std::string("Forgeyard\\") + file, "");
    Folder().Write("Forgeyard\\HUD\\more.mas", PackArchive({{"SmallRace.ini", ""}}));
    AddPicture("Forgeyard\\Options\\Blue\\ui.tga", 4, 4);
    AddPicture("Forgeyard\\Options\\UIDATA\\ui.tga", 8, 8);
    PlayerFile profile;
    playerFile = &profile;
    profile.hudFile.Set("race.ini");
    types["SCRIPTS"] = [] { return std::make_unique<Options_OptionsScrollBox>(); };
    Place("SCRIPTS", "SCRIPTS", At(10, 100, 250, 70));
    auto& huds = OpenWith<Options_HUDScrollBox>(At(10, 10, 250, 70));

    EXPECT_EQ(huds.currentIndex, 0);
    for (const PageAction action : {PageAction::cancel, PageAction::normal}) {
        Hold({255, 50}, 0.5f);
        menuState.PageOutAction = action;
        GoTo("MAIN");
        EXPECT_EQ(profile.hudFile.current, action == PageAction::normal ? "SMALLRACE.INI" : "race.ini");
    }

    const auto& scripts = Find<Options_OptionsScrollBox>("SCRIPTS");
    ASSERT_EQ(scripts.GetItemCount(), 2);
    EXPECT_EQ(menuState.SelectedUIScript, "UIDATA\\ui.osc");
    Hold({15, 150}, 0.5f);
    EXPECT_EQ(menuState.SelectedUIScript, "Blue\\ui.osc");
    const auto& item = *scripts.GetCurrentItem<Options_ScalingSurface>();
    EXPECT_EQ(std::pair(item.captions[0].text, item.GetShownSurface()->width),
              std::pair(std::string("Blue"), 4));
    Screens().Shutdown();  // this applies the page on show, which needs the profile
    playerFile = nullptr;
}

// A carousel with its grey neighbours, a tree, a check-list with columns, a fold-out, and the components.
TEST_F(ListBases, LookAsTheyShould) {
    types["STRIP"] = [] { return std::make_unique<Pictures>(); };
    types["PARTS"] = [] { return std::make_unique<Options_ComponentScrollBox>(); };
    types["TREE"] = [] { return std::make_unique<Options_TreeScrollBox>(); };
    types["CHECKS"] = [] { return std::make_unique<Options_FilterScrollBox>(); };
    AddPicture("default_CMT_Background.tga", 8, 8, 0xFF4060A0);
    AddPicture("DEFAULT_CMT_INSTALLED.TGA", 8, 8, 0x8000FF00);
    DefineRows("TREE", 100);
    DefineRows("CHECKS", 100);
    DefineSet("FOLD", {{100, 20, 0xFFC0C0C0}, {100, 4, 0xFF3060C0}});
    Place("STRIP", "STRIP", At(4, 4, 180, 70), "CUSTOMDATA { OverLap=1 ; TextX1=0.3 ; TextX2=-1 ; }");
    Place("PARTS", "PARTS", At(190, 4, 126, 70),
          "CUSTOMDATA { ItemSizes=\"50 100 50\" ; TextY=0.2 ; TextX2=0.3 ; }");
    Place("TREE", "TREE", At(4, 90, 100, 80));
    Place("CHECKS", "CHECKS", At(110, 90, 100, 80), "CAPTION3=\"0 40\"");
    Place("Generic_ScrollBox", "FOLD", At(216, 150, 100, 20));
    Open();
    Plant(Find<Options_TreeScrollBox>("TREE"));
    auto& checks = Find<Options_FilterScrollBox>("CHECKS");
    for (const int state : {1, 2, 4, 8}) checks.AddRow("ab\tcut off", state);
    checks.LayoutItems();
    auto& box = Find<Options_ScrollBox>("FOLD");
    auto& fold = box.AddItem<Options_FurledMenuItem>();
    fold.SetSurface(GetStateSurface(box, 0));
    fold.middleSurface = fold.surface, fold.topSurface = fold.bottomSurface = GetStateSurface(box, 1);
    fold.caption = "Tyres", fold.entries = {"Soft", "Hard"};
    fold.open = true, fold.rowWidth = 100, fold.rowHeight = 20;
    box.LayoutItems();
    Click({50, 100});
    Click({50, 140});
    ExpectPicture(TakePicture(), "screens/pictures/lists");
}

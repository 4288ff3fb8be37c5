/*
 * Plays clicks, drags, wheel turns and held buttons on a scrolling list, a scroll box and a
 * fold-out item, and checks the rows, offsets and selection that result. Both fixtures open a page
 * with a widget named IT, whose offset pairs fix where arrows, track and content lie; the points
 * in the tests are worked out from them. Within a test the steps build on each other, so a
 * position reached by one check is where the next begins.
 */
#include "ui/widgetmenus.h"
#include "ui/widgets/foldoutchoices.h"
#include "ui/widgets/pictureitem.h"
#include "ui/widgets/scrollbox.h"
#include "ui/widgets/scrollingselect.h"

using testing::ElementsAre;

// --- the list box ---------------------------------------------------------------------------------

namespace {

struct RecordingList : Options_ScrollingSelect {
    void OnSelect(const Options_SelectBoxItem& row) override { chosen.push_back(row.caption1); }
    std::vector<std::string> chosen;
};

// A list box with room for five rows, each 20 high and 10 characters long. The track of its scroll bar runs
// from 10 to 90, with a thumb of 20.
struct ListBox : testing::Test, WidgetMenus {
    void SetUp() override {
        // The text runs from 5 to 85, and 80 divided by a letter width of 8 gives the ten
        // characters; CAPTION3=6 on top of a text height of 14 gives the row height of 20.
        DefineSet("IT", {{1, 1}, {1, 1}, {1, 1}, {10, 20}}, {{90, 10}, {100, 90}, {5, 0}, {85, 100}});
        list = &OpenWith<RecordingList>(MenuRect::At(0, 0, 100, 100), "CAPTION3=6");
    }
    void Fill(int count) {
        for (int i = 0; i < count; ++i) list->AddItem(std::to_string(i));
        Frame();
    }
    std::vector<std::string> GetRows() const {
        std::vector<std::string> rows;
        for (int i = 0; i < list->GetItemCount(); ++i) rows.emplace_back(list->GetItemText(i));
        return rows;
    }
    RecordingList* list = nullptr;
};

}  // namespace

TEST_F(ListBox, AClickSelectsTheNearestRow) {
    Click({40, 50});
    EXPECT_EQ(list->GetSelectedItem(), nullptr);
    Fill(3);
    Click({40, 30});
    // Three rows end at 60, so this point lies below the last one and still selects it.
    Click({40, 95});
    EXPECT_EQ(list->hoverRow, 2);
    list->SetSelectable(false);
    Click({40, 5});
    EXPECT_THAT(list->chosen, ElementsAre("1", "2"));
}

TEST_F(ListBox, ScrollsByWheelArrowsTrackAndThumb) {
    Fill(65);
    MoveTo({40, 50});
    Wheel(-3);
    EXPECT_EQ(list->topRow, 3);
    Click({95, 5});
    EXPECT_EQ(list->topRow, 2);
    Click({95, 80});
    EXPECT_EQ(list->topRow, 7);
    Hold({95, 95}, 0.46f);
    EXPECT_NEAR(list->topRow, 8 + 10, 1);
    // 65 rows less 5 visible leave 60 steps on 60 pixels of free track. At top row 18 the thumb
    // spans 28 to 48, so 35 grips it, and the long pull stops at 60.
    Drag({95, 35}, {95, 170});
    EXPECT_EQ(list->topRow, 60);

    EXPECT_TRUE(list->SelectByText("12", true));
    EXPECT_EQ(list->topRow, 12);
    list->AddItem("new");
    list->ScrollToEnd();
    EXPECT_EQ(list->topRow, 61);
    list->ClearItems();
    Frame();
    EXPECT_EQ(list->topRow, 0);
}

TEST_F(ListBox, KeepsTheNewestRowsAndForgetsOthersOnRequest) {
    list->maxRows = 4;
    Fill(6);
    EXPECT_THAT(GetRows(), ElementsAre("2", "3", "4", "5"));
    list->SelectIndex(2);
    list->RemoveItemAt(0);
    // The selection was "4"; with "2" gone, index 2 names "5".
    EXPECT_EQ(list->GetSelectedText(), "5");
    list->RemoveItemByText("4");
    EXPECT_EQ(list->GetSelectedText(), "3");
    EXPECT_FALSE(list->SetItem(2, "beyond"));
    // Two rows are left, so index 2 is refused, and the selection is cleared as well.
    EXPECT_FALSE(list->SelectIndex(2));
    EXPECT_EQ(list->GetSelectedIndex(), -1);
}

TEST_F(ListBox, SortsByANumberAndKeepsTheSelection) {
    for (const char* row : {"a\t5", "b\t\t30", "c", "d\t5", "e\t-1"}) list->AddItem(row);
    list->SelectIndex(3);
    list->SortByColumn(1);
    // Descending by number: 30 counts despite the empty field before it, "c" without a number
    // ranks between 5 and -1, and the equal "a" and "d" keep their order.
    EXPECT_THAT(GetRows(), ElementsAre("b\t\t30", "a\t5", "d\t5", "c", "e\t-1"));
    EXPECT_EQ(list->GetSelectedColumnText(0), "d");
    EXPECT_EQ(list->GetSelectedColumnText(2), "");
}

TEST_F(ListBox, WrapsAtWordsAndBreaksWhatIsTooLong) {
    list->AddWrappedText("ten chars. go   on incomprehensible end");
    list->AddWrappedText("");
    // "incomprehensible" is cut after ten letters, and the six that remain leave room for a blank
    // and "end".
    EXPECT_THAT(GetRows(), ElementsAre("ten chars.", "go   on", "incomprehe", "nsible end", ""));

    list->ClearItems();
    list->offsetPairs = {{90, 10}, {100, 90}, {5, 0}, {7, 100}};  // narrower than a letter
    list->AddWrappedText("ab");
    EXPECT_THAT(GetRows(), ElementsAre("a", "b"));
}

// --- the scroll box -------------------------------------------------------------------------------

namespace {

// The area is 220 x 150; arrows and a track of 100, with a thumb of 20, stand to its right.
struct ScrollBox : testing::Test, WidgetMenus {
    void SetUp() override {
        DefineSet("IT", {{1, 1}, {1, 1}, {1, 1}, {1, 1}, {1, 1}, {10, 20}},
                  {{220, 0}, {240, 20}, {220, 130}, {240, 150}, {0, 0}, {220, 150}, {220, 25}, {240, 125}});
        box = &OpenWith<Options_ScrollBox>(MenuRect::At(0, 0, 240, 160), "CAPTION2=\"10 10\"");
    }
    // Two items of 100 and a gap of 10 fit side by side in 220, and a row takes 50 with its gap.
    // The tool tip carries the index, to tell which item is hovered.
    void Fill(int count) {
        box->ClearItems();
        for (int i = 0; i < count; ++i) {
            auto& item = box->AddItem<Options_BaseMenuItem>();
            item.width = 100, item.height = 40, item.toolTip = std::to_string(i);
        }
        box->LayoutItems();
    }
    Options_ScrollBox* box = nullptr;
};

}  // namespace

TEST_F(ScrollBox, ScrollsOnlyWhenItsItemsDoNotFit) {
    // Eight items take 4 * 50 = 200, which is 50 more than the area; six take 150 and just fit.
    for (const auto& [count, maxOffset] : {std::pair(0, 0), {6, 0}, {8, 50}}) {
        Fill(count);
        Click({230, 140});
        EXPECT_EQ(box->maxScrollOffset, maxOffset);
        EXPECT_EQ(box->scrollOffset > 0, maxOffset > 0);
        EXPECT_EQ(box->GetState() == Options_ScrollBox::nothingToScroll, maxOffset == 0);
    }
    box->ScrollTo(10);
    EXPECT_EQ(std::pair(box->GetItem(3)->x, box->GetItem(3)->y), std::pair(110, 40));
}

TEST_F(ScrollBox, HoversAndSelectsOnlyInsideItsArea) {
    Fill(20);
    MoveTo({150, 60});
    Wheel(-1);
    EXPECT_EQ(box->scrollOffset, 32);
    // 80 plus the offset of 32 is 112, in the third row, and 150 lies in the right column: 2 * 2 +
    // 1 = 5.
    Click({150, 80});
    EXPECT_EQ(std::pair(box->currentIndex, box->toolTip.lines[0]), std::pair(5, std::string("5")));
    MoveTo({50, 40});
    // The first point is below the area, where a clipped row would go on; the second is in the gap
    // between the columns.
    for (const MenuPoint nowhere : {MenuPoint{50, 155}, {105, 80}}) {
        Click(nowhere);
        EXPECT_EQ(std::pair(box->currentIndex, box->toolTip.lines[0]), std::pair(5, std::string()));
    }
}

TEST_F(ScrollBox, PagesUpToThePointerAndFollowsItsThumb) {
    Fill(22);
    ASSERT_EQ(box->maxScrollOffset, 400);
    // The thumb has 80 pixels of free track for an offset of 400, so a pixel is worth 5. At 200 it
    // spans 65 to 85 and has reached the pointer, which ends the paging.
    Hold({230, 85}, 2);
    EXPECT_EQ(box->scrollOffset, 200);
    Hold({230, 45}, 2);
    EXPECT_EQ(box->scrollOffset, 100);
    Drag({230, 50}, {230, 90});
    EXPECT_EQ(box->scrollOffset, 300);
    box->snap = true;
    // 16 pixels back give 300 - 80 = 220, which snaps to the row at 200.
    Drag({230, 90}, {230, 74});
    EXPECT_EQ(box->scrollOffset, 200);

    Fill(1000);
    // Here a pixel is worth about 310, so an offset worked back from the thumb would not come out
    // at 1050.
    box->ScrollTo(1050);
    Click({230, 40});
    EXPECT_EQ(box->scrollOffset, 1050) << "a click on the thumb moves nothing";
}

TEST_F(ScrollBox, SnapsToWholeItemsAndReachesTheLastSideways) {
    box->vertical = false, box->snap = true, box->scrollStep = 1;
    Fill(5);
    EXPECT_FALSE(box->GetItem(2)->shown);
    Hold({230, 140}, 0.4f);
    EXPECT_EQ(box->scrollOffset, 110);
    // Sideways the items form one row, 110 apart. The end is at 5 * 110 - 220 = 330, where item 4
    // is in view and item 2 is gone.
    Hold({230, 140}, 0.7f);
    EXPECT_TRUE(box->GetItem(4)->shown);
    EXPECT_FALSE(box->GetItem(2)->shown);
}

TEST_F(ScrollBox, AnItemWithoutItsPictureKeepsTheDefaultOne) {
    AddPicture("car.tga", 32, 16);
    AddPicture("default.tga", 8, 8);
    const struct {
        const char* file;
        int expectedWidth;
        bool showsDefault;
    } cases[] = {{"car.tga", 32, false}, {"car.tga", 64, true}, {"missing.tga", 0, true}};
    for (const auto& [file, expectedWidth, showsDefault] : cases) {
        auto& item = box->AddItem<Options_ScalingSurface>();
        item.files = {file};
        EXPECT_EQ(item.LoadSurfaces("default.tga", {.expectedWidth = expectedWidth}), 1);
        EXPECT_EQ(item.LoadSurfaces("default.tga"), 0);
        EXPECT_EQ(item.GetSurface(0)->width, showsDefault ? 8 : 32);
        item.UnloadSurfaces();
        EXPECT_EQ(item.GetSurface(0) != nullptr, showsDefault);
        // A picture refused for its width is not left behind either.
        EXPECT_EQ(Screens().FindSurface(file), nullptr);
    }
}

TEST_F(ScrollBox, AFoldOutItemFindsTheEntryThatIsDrawnThere) {
    auto& item = box->AddItem<Options_FurledMenuItem>();
    item.y = 100, item.height = 20, item.rowHeight = 10;
    item.entries = {"a", "b", "c"};
    EXPECT_FALSE(item.HitTestEntries(5, 95));
    item.open = true;
    item.topSurface = item.bottomSurface = Screens().FindSurface("IT5.tga");  // 20 high
    // Upward the three rows of 10 lie from 50 to 80, with an end picture of 20 between them and
    // the item at 100. Downward they begin at 120 + 20 = 140.
    const struct {
        bool upward;
        int y, entry;
    } cases[] = {{true, 49, -1}, {true, 50, 0},    {true, 79, 2},
                 {true, 80, -1}, {false, 135, -1}, {false, 155, 1}};
    for (const auto [upward, y, entry] : cases) {
        item.opensUpward = upward;
        EXPECT_EQ(item.HitTestEntries(5, y), entry >= 0);
        EXPECT_EQ(item.hoveredEntry, entry) << y;
    }
}

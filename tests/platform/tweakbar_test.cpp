/*
 * Checks the tool bars first through their text definitions and stored values, then as pictures
 * worked by mouse and keys. Bars live in a list shared by the whole program and are found by name,
 * so each test has to clear away its own. The drawn test needs a device, StartToolBars and an area
 * first; after that, messages are offered to the bars and frames are run to let them take effect.
 */
#include "platform/tweakbar.h"

#include <gtest/gtest.h>

#include "platform/graphics.h"
#include "platform/tweakbar/content.h"
#include "platform/window.h"
#include "support/picture.h"

using namespace platform;

TEST(ToolBarTest, DefinitionsArrangeBarsEntriesAndGroups) {
    ToolBar& bar = *NewToolBar("Main");
    EXPECT_FALSE(NewToolBar("Main"));
    // Names of parameters may be in capitals, spaces may surround the equals sign, and an
    // apostrophe within a word does not end a quoted value. The rectangle holds edges, so its
    // right is 30 + 290 = 320 and its bottom 50 + 400 = 450.
    ASSERT_TRUE(DefineToolBar(" Main label='The driver's bar' position='30 50' SIZE = '290 400' iconify"));
    EXPECT_EQ(bar.GetParameter("", "label"), "The driver's bar");
    EXPECT_EQ(bar.GetRect(), Rect(30, 50, 320, 450));

    double mass = 1;
    ASSERT_TRUE(bar.AddVariable("Body mass", BarVariable::Of(mass), " Group= Inner  min=0.5"));
    ASSERT_TRUE(DefineToolBar("Main/Inner group='Outer one' opened=false"));
    EXPECT_EQ(bar.GetParameter("Inner", "opened"), "false");
    // In order: an unknown bar, an unknown entry, an unknown parameter, a size with one number, an
    // unclosed quote, a group placed inside its own subgroup, and a variable used as a group.
    for (const char* faulty :
         {"Other label=x", "Main/nothing label=x", "Main colour=1", "Main size='1'", "Main label='x",
          "Main/'Outer one' group=Inner", "Main/Inner group='Body mass'"})
        EXPECT_FALSE(DefineToolBar(faulty)) << faulty;
    EXPECT_FALSE(bar.AddButton("Body mass", [] {}));
    // A button whose definition is faulty must not stay behind half made; the list below still has
    // the one entry.
    EXPECT_FALSE(bar.AddButton(
        "New", [] {}, "min=low"));
    EXPECT_EQ(bar.ListEntries(), std::vector<std::string>{"Body mass"});

    EXPECT_FALSE(bar.SetValue("Body mass", std::string("heavy")));
    // Zero lies below the minimum, so the call succeeds but writes 0.5, straight into the variable
    // of the test. A read-only entry refuses the change altogether.
    EXPECT_TRUE(bar.SetValue("Body mass", 0));
    EXPECT_EQ(mass, 0.5);
    EXPECT_TRUE(DefineToolBar("Main/'Body mass' readonly"));
    EXPECT_FALSE(bar.SetValue("Body mass", 2));
    EXPECT_TRUE(bar.Remove("Body mass"));
    EXPECT_FALSE(bar.GetParameter("Outer one", "opened"));  // a group is removed with its last entry

    // The button deletes the bar while it is still handling the press, so Press must not touch the
    // bar after the callback. The reference to it is dead from then on.
    bar.AddButton("Close", [] { DeleteToolBar("Main"); });
    EXPECT_TRUE(bar.Press("Close"));
    EXPECT_FALSE(FindToolBar("Main"));
}

TEST(ToolBarTest, IsDrawnAndWorkedWithMouseAndKeys) {
    GraphicsDevice device;
    ASSERT_TRUE(device.Open() && device.Create({.width = 320, .height = 180}) && StartToolBars(nullptr));
    SetToolBarArea(320, 180);
    int presses = 0;
    float gain = 0.5f;
    bool on = true;
    int32_t mode = 1;
    BarColor tint{1, 0.5f, 0};
    BarRotation turn{0.2, 0.3, 0.1, 0.927};
    ToolBar& bar = *NewToolBar("Tuning");
    bar.Define("", "position='4 4' size='180 170' valueswidth=90 color='255 0 0'");
    bar.AddButton(
        "Apply", [&] { ++presses; }, "key=1");
    bar.AddVariable("Gain", BarVariable::Of(gain), "min=0 max=5 step=0.01");
    bar.AddVariable("Filter", BarVariable::Of(on), "true=On false=Off group=More");
    bar.AddVariable("Mode", BarVariable::Of(mode), "val='0 {tripod}, 1 {free}' group=More");
    bar.AddVariable("Tint", BarVariable::Of(tint), "group=More");
    ToolBar& second = *NewToolBar("Body");
    second.Define("", "position='190 4' size='126 170' valueswidth=70");
    second.AddVariable("Turn", BarVariable::Of(turn), "opened=true step=0.001");

    // Runs frames in the order the bars expect: clear, work, then draw.
    const auto frames = [&](int count) {
        for (int i = 0; i < count; ++i) {
            device.Clear(nullptr, true, 0xFF507040, false);
            WorkToolBars();
            DrawToolBars(device);
        }
    };
    const auto offer = [](WindowMessage::Kind kind, int32_t index, int32_t value, int32_t x = 0,
                          int32_t y = 0) {
        return OfferToToolBars({kind, index, value, x, y});
    };
    // Presses and releases the button, then runs four frames so that the bars can react. The
    // result tells whether a bar took the press.
    const auto click = [&](int32_t x, int32_t y) {
        const bool taken = offer(WindowMessage::mouseButton, 0, 1, x, y);
        offer(WindowMessage::mouseButton, 0, 0, x, y);
        frames(4);
        return taken;
    };
    frames(2);
    device.Present();
    ExpectPicture(device.GetFrontBuffer(), "platform/toolbars");
    // A bar takes no clicks in the half second in which its page has just opened.
    const auto letPageSettle = [&] { bar.GetContent().pageTime -= 1000; };
    letPageSettle();

    // The point lies between the two bars and below them both, so the click is left to the
    // program. The click on the button and its key 1 then make two presses.
    EXPECT_FALSE(click(187, 178));
    EXPECT_TRUE(click(60, 38));
    EXPECT_TRUE(offer(WindowMessage::character, 0, '1'));
    EXPECT_FALSE(offer(WindowMessage::character, 0, '2'));
    EXPECT_EQ(presses, 2);

    constexpr int32_t enter = 28;
    click(130, 57);
    // Nine is above the maximum of 5, so the value entered ends up as 5.
    EXPECT_TRUE(offer(WindowMessage::character, 0, '9'));
    EXPECT_TRUE(offer(WindowMessage::key, enter, 1));
    frames(2);
    EXPECT_EQ(gain, 5);
    offer(WindowMessage::key, enter, 0);
    // No frame runs between this click and the key, yet the bar must already claim the key;
    // otherwise the program would act on what was meant as typing. Once enter has closed the
    // field, the same key is free again.
    for (const int down : {1, 0}) offer(WindowMessage::mouseButton, 0, down, 130, 57);
    constexpr int32_t a = 30;
    EXPECT_TRUE(offer(WindowMessage::key, a, 1)) << "typed before a frame has opened the field";
    offer(WindowMessage::key, a, 0);
    frames(6);
    offer(WindowMessage::key, enter, 1);
    frames(4);
    EXPECT_FALSE(offer(WindowMessage::key, a, 1));
    click(60, 76);
    EXPECT_EQ(bar.GetParameter("More", "opened"), "false");

    // The second click of a double click does not press a button that the first one has brought under the
    // pointer.
    bar.RemoveAll();
    bar.Define("", "label='Next page'");
    bar.AddButton("Replace all", [&] { ++presses; });
    // The bar takes this click, but the page is too new for the button to act, so the count stays
    // at 2 until the page has settled.
    EXPECT_TRUE(click(60, 38));
    EXPECT_EQ(presses, 2);
    letPageSettle();
    click(60, 38);
    EXPECT_EQ(presses, 3);
    // Ends the bars while the variables they are tied to still exist, and leaves the shared list
    // empty.
    EndToolBars();
    EXPECT_TRUE(GetToolBars().empty());
}

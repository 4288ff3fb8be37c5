/*
 * Checks the tool box that puts buttons and variables on a platform tool bar. Presses go in
 * through the bar, as a user's would, and come out of Poll() as the number given to AddItem.
 * Variables are bound by reference and must outlive the box, whose end also removes the bar.
 */
#include "devtools/devtoolbox.h"

#include <gtest/gtest.h>

namespace {

platform::ToolBar& Bar() { return *platform::FindToolBar(DevToolBox::barName); }

}  // namespace

TEST(DevToolBoxTest, ReportsEachPressOnceToAToolBoxThatHasButtons) {
    DevToolBox box, other;
    // Without a bar the item is dropped, yet the call does not count as failed.
    EXPECT_TRUE(box.AddItem("", 1, "lost"));  // there is no bar yet
    EXPECT_FALSE(box.GetPlacement());
    box.CreateBar();
    box.Reset();
    EXPECT_EQ(Bar().GetParameter("", "label"), "Development Tool Box");
    box.hotKeys = true;
    // Item "7" gets number 107, which Poll() reports below. 200 items are the limit.
    for (int i = 0; i < 200; ++i) ASSERT_TRUE(box.AddItem("more items", 100 + i, std::to_string(i)));
    EXPECT_FALSE(box.AddItem("", 0, "one too many"));
    for (const auto& [item, key] :
         {std::pair{"0", "1"}, {"9", "0"}, {"10", "-"}, {"11", "="}, {"12", "none"}})
        EXPECT_EQ(Bar().GetParameter(item, "key").value_or("none"), key);
    EXPECT_TRUE(box.Define("/'more items' close "));
    EXPECT_EQ(Bar().GetParameter("more items", "opened"), "false");

    ASSERT_TRUE(Bar().Press("7"));
    // A box without a bar must not take the press away from the one that has it.
    EXPECT_EQ(other.Poll(), DevToolBox::nothingPressed);
    EXPECT_EQ(box.Poll(), 107);
    EXPECT_EQ(box.Poll(), DevToolBox::nothingPressed);
    box.Reset("The driver's page");
    EXPECT_TRUE(Bar().ListEntries().empty());
}

TEST(DevToolBoxTest, VariablesChangeAtOnceAndBitsWithThePoll) {
    int32_t count = 0, mode = 0, bits = 0b0110;
    float gain = 0;
    {
        DevToolBox box;
        box.CreateBar();
        ASSERT_TRUE(box.AddIntVar("count", count, 9) &&
                    box.AddFloatVar("gain", gain, -1, 1, 0.1f, "tuning") &&
                    box.AddEnumVar("mode", mode, " val='0 {tripod}, 1 {free}, 2 {hybrid}' ") &&
                    box.AddReadOnlyEnumVar("shown", mode, " val='0 {a}' ") &&
                    box.AddFlagVar("low", bits, 1) && box.AddFlagVar("high", bits, 4));
        EXPECT_TRUE(Bar().SetValue("count", 50) && Bar().SetValue("gain", -3.0) &&
                    Bar().SetValue("mode", std::string("hybrid")));
        EXPECT_FALSE(Bar().SetValue("shown", 0));
        // 50 is cut to the maximum 9 and -3 to the minimum -1, while "hybrid" stands for 2.
        EXPECT_EQ(std::tuple(count, gain, mode), std::tuple(9, -1.0f, 2));
        EXPECT_TRUE(Bar().SetValue("low", true) && Bar().SetValue("high", false));
        // Flags wait for Poll(): 0110 with bit 1 set and bit 4 cleared then becomes 0011.
        EXPECT_EQ(bits, 0b0110);
        (void)box.Poll();
        EXPECT_EQ(bits, 0b0011);
    }
    EXPECT_TRUE(platform::GetToolBars().empty());
}

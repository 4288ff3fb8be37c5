/*
 * Runs the hub menu of the editors in a loaded session and checks when it is shown, what it lists
 * and where it puts new bars. The menu holds one request for the mouse cursor while it is open and
 * must give it back when driving ends. Its entries depend on the settings at the time it is built,
 * so HDR is set before each opening.
 */
#include "devtools/editormenu.h"

#include <gmock/gmock.h>

#include "game/settings/config.h"
#include "support/barhand.h"
#include "support/session.h"
#include "ui/sessionflow.h"
#include "world/vidman.h"

TEST(PuppetMasterTest, ShowsItsMenuWhileDrivingAndPutsNewBarsBesideTheOpenOnes) {
    Session session;
    config->UseHDRProcess = false;
    ASSERT_TRUE(session.Load());
    const BarHand bar{[&] { session.Run(0.02); }};
    session.Run(0.1);
    EXPECT_EQ(bar.Title(), "Main Editor Menu");
    EXPECT_THAT(bar.Entries(),
                testing::ElementsAre("Enter AIW Editor", "Enter Camera Editor", "Enter HUD Editor",
                                     "Enter Sound Editor", "Toggle Force Feedback Menu",
                                     "Toggle Weather gfx Menus", "Toggle Light & Wiper Menus"));
    EXPECT_EQ(vidMan->cursorRequests, 1);
    const auto folded = [] { return platform::FindToolBar("db_bar")->GetParameter("", "iconified"); };
    EXPECT_EQ(folded(), "true");
    ASSERT_TRUE(platform::DefineToolBar("db_bar iconified=false"));
    for (const bool open : {true, false}) {
        bar.Press("Toggle Force Feedback Menu");
        EXPECT_EQ(platform::FindToolBar("FFBBar") != nullptr, open);
    }

    platform::DeleteToolBar("MatProps");  // the track brings this bar, at the left edge
    vidMan->screenWidth = vidMan->uiWidth = 1000, vidMan->uiHeight = 700;
    ASSERT_TRUE(platform::DefineToolBar("db_bar position='500 20' size='200 300'"));
    // The open bar covers x from 500 to 700 on a screen 1000 wide. A width of 299 just fits to its
    // right, from 701 on. 300 does not, and goes to the left at 500 - 300 = 200. 500 finds no gap
    // and lands in the bottom right corner, one pixel in: 1000 - 500 - 1 and 700 - 100 - 1.
    for (const auto& [width, x, y] : {std::tuple{299, 701, 0}, {300, 200, 0}, {500, 499, 599}}) {
        const PuppetMaster::BarPosition place = puppetMaster->FindFreeBarPosition(width, 100);
        EXPECT_EQ(std::pair(place.x, place.y), std::pair(x, y));
    }

    GoToOptions(false);
    puppetMaster->Update();
    EXPECT_FALSE(bar.IsOpen());
    EXPECT_EQ(vidMan->cursorRequests, 0);
    puppetMaster->CloseAllEditors();
    config->UseHDRProcess = true;
    puppetMaster->SelectEditor(PuppetMaster::mainMenu);
    EXPECT_TRUE(bar.Has("Toggle Post fx Menus"));
    EXPECT_EQ(folded(), "false");  // the bar is as it was left
}

#include "world/vidman.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <set>

#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "game/game.h"
#include "game/osman.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "render/renderdevice.h"
#include "render/videodriver.h"
#include "scene/scene.h"
#include "support/dataroot.h"
#include "support/nullgraphics.h"
#include "support/picture.h"
#include "support/session.h"
#include "ui/menuhost.h"
#include "world/render.h"

namespace {

TEST(VidMan, LaysTheUIOutForTheScreen) {
    const struct {
        int width, height;
        bool widescreen;
        int left, uiWidth;
        bool narrowed;
    } cases[] = {
        {5760, 1080, true, 1920, 1920, true},  // three screens
        {1920, 1080, false, 240, 1440, true}, {1920, 1080, true, 0, 1920, false},
        {1280, 1024, false, 0, 1280, false},  {1024, 768, false, 0, 1024, false},
    };
    for (const auto& c : cases) {
        const UIArea area = UIArea::Find(c.width, c.height, c.widescreen);
        EXPECT_EQ(area.left, c.left) << c.width;
        EXPECT_EQ(area.width, c.uiWidth) << c.width;
        EXPECT_EQ(area.height, c.height);
        EXPECT_EQ(area.narrowed, c.narrowed) << c.width;
    }
}

// The clock of the frames, which draw no picture here.
struct FrameClock : testing::Test {
    const DataRoot root;
    const NullGraphics graphics;
    void SetUp() override {
        playerFile->inactiveSleepTime.current = playerFile->activeSleepTime.current = -1;
    }
};

TEST_F(FrameClock, FollowsTheSimulationTime) {
    game->SetSimTime(10);
    game->SetPaused(true);
    vidMan->Update();
    EXPECT_EQ(vidMan->graphicsStep, 1);  // a jump of the time counts as one second
    const double adjustment = vidMan->clockAdjustment;
    vidMan->Update();
    EXPECT_EQ(vidMan->graphicsStep, 0);  // in a pause the frames' clock stands still
    EXPECT_EQ(vidMan->clockAdjustment, adjustment);
    game->SetSimTime(10.5);
    vidMan->Update();
    EXPECT_NEAR(vidMan->graphicsStep, 0.5, 1e-9);
    EXPECT_NEAR(vidMan->graphicsTime, 10.5 + adjustment, 1e-9);
    game->SetSimTime(3);
    vidMan->Update();
    EXPECT_EQ(vidMan->graphicsStep, 0);  // time that runs backward moves nothing
    EXPECT_EQ(vidMan->framesSinceRestart, 4);
}

TEST_F(FrameClock, TakesDetailAwayWhileFramesAreSlow) {
    vidMan->frameTime = 0.05;
    for (int i = 0; i < 1000; ++i) vidMan->UpdateAutoDetail();
    EXPECT_EQ(vidMan->detailScale, 1);  // the setting is off
    playerFile->autoDetailFramerate.current = 40;
    for (int i = 0; i < 1000; ++i) vidMan->UpdateAutoDetail();
    EXPECT_NEAR(vidMan->detailScale, 0.5, 0.06);
    vidMan->frameTime = 0.01;
    for (int i = 0; i < 100000; ++i) vidMan->UpdateAutoDetail();
    EXPECT_EQ(vidMan->detailScale, 1);
}

TEST_F(FrameClock, LeavesAFastGraphicsCardSomeRestInTheMenus) {
    vidMan->AdvanceFrameClock();
    for (int frame = 0; frame < 10; ++frame) GetGameMenuHost().WaitMenuFrame();
    vidMan->AdvanceFrameClock();
    EXPECT_GT(vidMan->frameTime, 0.05);
}

TEST_F(FrameClock, CountsCursorRequests) {
    RequestMouseCursor(false);
    RequestMouseCursor(true), RequestMouseCursor(true), RequestMouseCursor(false);
    EXPECT_EQ(vidMan->cursorRequests, 1);
}

TEST(VidMan, LeavesOutSceneryAtALowTrackDetail) {
    Session session;
    const struct {
        int32_t detail;
        bool hedges, woods;
    } cases[] = {{0, false, false}, {1, true, false}, {2, true, true}};
    for (const auto& [detail, hedges, woods] : cases) {
        session.Unload();
        playerFile->trackDetail.current = detail;
        ASSERT_TRUE(session.Load());
        EXPECT_EQ(vidMan->trackScene->FindInstance("HEDGES") != nullptr, hedges) << detail;
        EXPECT_EQ(vidMan->trackScene->FindInstance("WOODS") != nullptr, woods) << detail;
    }
}

// A newer version of a shader comes out of its archive with an old date.
TEST(VidMan, CompilesShadersAnewWhenASourceIsReplaced) {
    const Session session;
    playerFile->sceneFile.Set("nowhere.scn");
    const std::string source = MakePath(Folder::sharedContent, "own.fx"),
                      compiled = MakePath(Folder::log, "Shaders\\own.obj");
    ASSERT_TRUE(WriteWholeFile(source, "first"));
    EXPECT_EQ(vidMan->Init(), 1);
    ASSERT_TRUE(WriteWholeFile(compiled, "code"));
    EXPECT_EQ(vidMan->Init(), 1);
    EXPECT_TRUE(platform::FileExists(compiled));
    ASSERT_TRUE(WriteWholeFile(source, "other"));
    std::filesystem::last_write_time(platform::DiskPath(source), {});
    EXPECT_EQ(vidMan->Init(), 1);
    EXPECT_FALSE(platform::FileExists(compiled));
}

TEST(VidMan, KeepsTheSizeOfTheChosenModeWithTheCard) {
    const DataRoot root;
    root.AddExampleContent();
    config->WindowedMode = false;
    for (const bool newCard : {true, false}) {  // the first start knows no card yet
        config->VideoModeRes = {801, 601};      // which the screen of the tests lacks
        ASSERT_EQ(vidMan->Enter(), 0);
        EXPECT_EQ(vidMan->screenWidth, GetDesktopMode()->width);
        EXPECT_EQ(config->VideoModeRes.width, newCard ? 0 : 801);
        vidMan->Exit();
    }
}

TEST(VidMan, ShowsTheTrackAndChangesTheDisplayMode) {
    const DataRoot root;
    root.AddExampleContent();
    config->CustomVidRes = {320, 240};
    config->VideoDriver = 7, config->VideoMode = 1000;  // of a display that is no longer there
    playerFile->sceneFile.Set(MakePath(Folder::locations, "Larkfield\\Larkfield.scn"));
    ASSERT_EQ(vidMan->Enter(), 0);
    EXPECT_TRUE(vidMan->driver->GetMode(config->VideoMode));
    EXPECT_EQ(vidMan->screenWidth, 320);
    EXPECT_FALSE(config->VideoGUID.empty());
    ASSERT_EQ(vidMan->Init(), 0);
    render->Init();
    render->Restart();
    vidMan->Restart();
    View& view = *vidMan->trackScene->FindView("MAINVIEW");
    view.SetEnabled(true);
    view.SetPosition({0, -2, 0});
    render->DrawFrame();
    vidMan->Update();
    const platform::ImageRef picture = renderDevice->GetD3DDevice()->GetFrontBuffer();
    std::set<uint32_t> colors;
    for (int y = 0; y < picture->GetHeight(); y += 10)
        for (int x = 0; x < picture->GetWidth(); x += 10) colors.insert(GetPixel(picture, x, y));
    EXPECT_GT(colors.size(), 20u);

    // Frames that come too early are left out, but not for ever.
    playerFile->delayVideoSwap.current = true;
    for (int shown = 0; shown < 2; shown += renderDevice->WasFramePresented()) vidMan->Update();

    config->CustomVidRes = {400, 300};
    EXPECT_EQ(vidMan->ChangeVideoMode(config->VideoMode, true), 0);
    EXPECT_EQ(vidMan->screenWidth, 320);  // not changed yet, because a track is loaded
    render->Post();
    vidMan->Post();
    EXPECT_FALSE(vidMan->trackScene);
    EXPECT_EQ(vidMan->ChangeVideoMode(config->VideoMode, true), 0);
    EXPECT_EQ(vidMan->screenWidth, 400);
    EXPECT_EQ(osMan->GetMainWindow()->GetClientRect().Width(), 400);

    playerFile->sceneFile.Set("nowhere.scn");
    for (const bool moves : {true, false}) {
        playerFile->windAndCrowdMotion.current = moves;
        EXPECT_EQ(vidMan->Init(), 1);
        EXPECT_EQ(renderDevice->GetShaderDefine("SKIP_WIND").value_or(""), moves ? "0" : "1");
    }
    EXPECT_THAT(root.ReadTrace(), testing::HasSubstr("ORBA error loading scene file nowhere.scn"));
    vidMan->Exit();
}

}  // namespace

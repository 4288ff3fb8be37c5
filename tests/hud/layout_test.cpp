#include <gmock/gmock.h>

#include "foundation/folderregistry.h"
#include "game/settings/plrfile.h"
#include "hud/layout/hudlayout.h"
#include "support/session.h"
#include "support/tracecapture.h"

namespace {

using P = HudParam;
using testing::HasSubstr;
using namespace std::string_literals;

constexpr char sample[] = R"(FONT = BIG
TVOP_fuelPosX = 0.25 // unattached
HUDSTATSBAR_SCREENYSIZE = 0.2
IMAGE = LowFuel
ScreenPos = 0.1, 0.2
TextureSize = 32, 16
HUDTACH_SCREENYSIZE=0.3
TVOP_gearPosX = 0.5
TEXT = TireAverageTemp RR
Colors = 16711680, 255
FontName = BIG
DGAUGE = OIL_TEMP
TextureRec = 0, 0
TextureRec = 4, 8
MAS_FILE = OWN.MAS
)";

TEST(HudLayout, PutsElementsIntoTheOpenBoxAndReadsBackWhatItWrites) {
    HudLayout first, layout;
    ParseHudLayout(sample, "sample.ini", first);
    const std::string written = FormatHudLayout(first);
    EXPECT_THAT(written,
                HasSubstr("// parameters attached to tach go here\nTVOP_gearPosX = 0.500000\n"
                          "TEXT = TireAverageTemp RR\nScreenPos = 0.000, 0.000\nScale = 1.000, 1.000\n"
                          "Colors = 16711680, 255\nFontName = BIG\nDGAUGE = OIL_TEMP\n"));
    ParseHudLayout(written, "written.ini", layout);
    EXPECT_EQ(FormatHudLayout(layout), written);
    EXPECT_EQ(layout.params, first.params);
    EXPECT_EQ(layout.attachment[P::TVOP_fuelPosX], noAttachment);
    EXPECT_EQ(layout.attachment[P::TVOP_gearPosX], onTach);
    EXPECT_EQ(layout.statBar.images.at(0).kind, LampKind::LowFuel);
    EXPECT_EQ(layout.statBar.images.at(0).texture.width, 32);
    EXPECT_EQ(layout.tach.gauges.at(0).frames.size(), 2u);
    EXPECT_EQ(layout.masFile, "OWN.MAS");
}

TEST(HudLayout, ReportsWrongLinesAndKeepsTheirDefaults) {
    TraceCapture trace;
    HudLayout layout;
    ParseHudLayout(
        "IMAGE = LowFuel\nMSG_STAY_TIME = soon\n\nmsg_stay_time = 1\nHUDTACH_SCREENYSIZE = nan\n"
        "TEXT = Nothing\nScale = 2\nFontName = NONE\n",
        "bad.ini", layout);
    for (const int line : {1, 2, 4, 5, 6, 7, 8})
        EXPECT_EQ(trace.Count("bad.ini, line " + std::to_string(line)), 1);
    EXPECT_EQ(layout.params, HudLayout::GetDefaults());
    EXPECT_TRUE(layout.statBar.images.empty());
    EXPECT_EQ(layout.tach.texts.at(0).kind, -1);
    EXPECT_EQ(layout.tach.texts.at(0).scale.x, 1);
}

TEST(HudLayout, FallsBackToAnyFileAndIsSavedWithoutThisScreensNarrowing) {
    Session session;
    playerFile->hudFile.Set("missing.ini");
    ASSERT_TRUE(session.Load());
    EXPECT_THAT(playerFile->hudFile.current, HasSubstr("Ponscreen.ini"));
    EXPECT_THAT(session.ReadTrace(), testing::Not(HasSubstr("Ponscreen.ini, line")));

    const float width = hudLayout.GetBox(onTach).width;
    hudLayout.tachNarrowing = 0.75f;
    EXPECT_FLOAT_EQ(hudLayout.GetBox(onTach).width, 0.75f * width);
    ASSERT_TRUE(WriteHudLayout(hudLayout));
    ReadHudLayout();
    EXPECT_FLOAT_EQ(hudLayout.GetBox(onTach).width, width);
}

TEST(HudLayout, MayLieInTheCoreFolderToo) {
    const DataRoot root;
    FolderRegistry::Get().SetSetting(Folder::hud, "Installed\\HUD\\");
    root.Write("Installed\\HUD\\own.ini", "");
    root.Write("Core\\HUD\\own.ini", "");
    root.Write("Core\\HUD\\common.ini", "");
    const std::string folder = MakePath(Folder::hud);
    const std::string core = FolderRegistry::Get().GetCoreCounterpart(folder);
    ASSERT_NE(core, "");
    for (const auto& [chosen, path] : {std::pair{"own.ini"s, folder + "own.ini"},
                                       {"common.ini"s, core + "common.ini"},
                                       {core + "common.ini", core + "common.ini"},
                                       {"new.ini"s, folder + "new.ini"}}) {
        playerFile->hudFile.Set(chosen);
        EXPECT_EQ(GetHudLayoutPath(), path);
    }
}

}  // namespace

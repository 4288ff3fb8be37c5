// HDR profiles, and the picture that the post-processing makes with them.
#include "world/postfx/postfx.h"

#include <gmock/gmock.h>

#include "../example/tools/kit/packarchive.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "scene/scene.h"
#include "support/picture.h"
#include "support/session.h"
#include "world/render.h"
#include "world/sky/weathergfx.h"
#include "world/vidman.h"

namespace {

using testing::HasSubstr;

// Two elements start at 18000, and the later one, dawn, replaces the other, so two are left.
// Loading with the first flag set adds an hour: dawn starts at 21600 and the other at 64800. Noon,
// 43200, is halfway between them and gives (2 + 8) / 2 = 5. Before dawn its own value holds,
// without a blend over midnight.
TEST(HDRProfile, IsReadBlendedAndWritten) {
    Session session;
    session.Write("Dusty.HDP",
                  "ProfileVersion=1.01\nToneMapper=filmic\n\n"
                  "[Element]\nStartET=61200\nWhitePoint=8\nUseBloom=1\nBloomOffset=4\n\n"
                  "[element]\nStartET=18000\nWhitePoint=99\n\n"
                  "[Element]\nName=dawn\nSkyType=dark\nStartET=18000\nWhitePoint=2\nBloomOffset=2\n\n");
    HDRProfile profile;
    ASSERT_TRUE(profile.Load(session.Path() + "Dusty.HDP", true, true));
    EXPECT_EQ(profile.name, "dusty");
    ASSERT_EQ(profile.elements.size(), 2u);
    const struct {
        float time, whitePoint, bloomOffset;
        int index;
    } cases[] = {{3600, 2, 0, 0}, {43200, 5, 0, 0}, {80000, 8, 4, 1}};
    for (const auto& c : cases) {
        HDRElement now;
        EXPECT_EQ(profile.Evaluate(c.time, now), c.index) << c.time;
        EXPECT_EQ(now.whitePoint, c.whitePoint) << c.time;
        // Dawn names an offset of 2 but doesn't turn bloom on, so the offset comes out as 0 while
        // dawn is the current element.
        EXPECT_EQ(now.bloomOffset, c.bloomOffset) << c.time;
    }
    // The order is a ring: before the first element of the day comes the last.
    EXPECT_EQ(profile.PreviousOf(profile.elements[0]), &profile.elements[1]);

    ASSERT_TRUE(profile.Save(session.Path() + "copy.hdp"));
    EXPECT_THAT(session.Read("copy.hdp"),
                testing::StartsWith("ProfileVersion=1.01\nProfileName=dusty\nToneMapper=Filmic\n\n"
                                    "[Element]\nSkyType=Dark\nStartET=21600.0000\nAdaptET=0.3500\n"));
    HDRProfile copy;
    // The saved times already contain the added hour. The first flag is therefore false, or the
    // copy would be an hour late.
    ASSERT_TRUE(copy.Load(session.Path() + "copy.hdp", false, true));
    // An element's name isn't written to the file. It is checked and emptied in one go, so that
    // the comparison with the copy can cover all the rest.
    EXPECT_EQ(std::exchange(profile.elements[0].name, ""), "dawn");
    EXPECT_EQ(copy.elements, profile.elements);
    EXPECT_FALSE(profile.Save(session.Path() + "copy.hdp\\below a file.hdp"));
}

struct Chains {
    bool hdr, smoothing;
};
// googletest finds this by its name and type and uses it to show the parameter in its messages.
void PrintTo(const Chains& chains, std::ostream* out) {
    *out << (chains.hdr ? "Exposed" : "") << (chains.smoothing ? "Smoothed" : "");
}

struct DrawnPostFX : testing::TestWithParam<Chains> {
    Session session{1,
                    [](StartFolder& folder) {
                        // The switches must be set before the session loads, so they are set in
                        // the start step, which runs while the fixture is being built.
                        config->UseHDRProcess = GetParam().hdr, config->UsePostFX = GetParam().smoothing;
                        const std::string track = "Forgeyard\\Locations\\Larkfield\\";
                        folder.Write(track + "autumn.hdp", "ProfileVersion=1.01\n");
                        // The archive holds the general profile of the same name with one more
                        // element. Its start at 86399 later tells which of the two was taken.
                        folder.Write(track + "pictures.mas",
                                     PackArchive({{"clear.hdp", folder.Read("Installed\\Shared\\clear.hdp") +
                                                                    "[Element]\nStartET=86399\n\n"}}));
                        folder.Write(track + "broken.hdp",
                                     "ProfileVersion=1.01\n\n[Element]\nWhitePoint=nan\n");
                        folder.Write(track + "noise.hdp", "\x01\xFF=\n");
                    },
                    Session::inSmallWindow};
};

TEST_P(DrawnPostFX, ShowsTheSceneAsTheProfileSays) {
    session.SetUpRace(0, 1);
    playerFile->shadows.SetClamped(0);
    ASSERT_TRUE(session.Load());
    session.Run(0.06);
    PostFX& post = *render->postFX;
    const float brightness = GetScreenBrightness();
    EXPECT_NEAR(brightness, 110, 45);
    EXPECT_EQ(post.enabled, GetParam().smoothing);
    if (post.enabled) {
        // This layer of the smoothing chain is on only when HDR isn't there.
        EXPECT_EQ(renderDevice->alternateQuad->FindLayer("LumConvert")->enabled, !GetParam().hdr);
    }
    ASSERT_EQ(post.profiles.size(), GetParam().hdr ? 3u : 0u);
    if (!GetParam().hdr) return;

    EXPECT_THAT(session.ReadTrace(), testing::ContainsRegex("(broken.hdp|BROKEN.HDP) is not used: line 4"));
    EXPECT_THAT(session.ReadTrace(), HasSubstr("is not used: its version"));
    // A reference into the live list, so that the changes below reach the next picture.
    HDRProfile& profile = post.profiles[post.profileIndex];
    EXPECT_EQ(profile.name, "clear");
    EXPECT_EQ(profile.elements.back().startTime, 86399) << "the track's own, not the general one";
    for (HDRElement& element : profile.elements) element.middleGrey /= 8;
    session.Run(0.02);
    const float dim = GetScreenBrightness();
    EXPECT_LT(dim, brightness * 0.7f);

    // With bloom the light of bright places spills over.
    for (HDRElement& element : profile.elements) element.useBloom = true, element.bloomThreshold = 0;
    weatherGfx->SetSecondSwitch(true);
    for (const char* layer : {"HorzBlur", "VertBlur"}) renderDevice->hdQuad->FindLayer(layer)->enabled = true;
    session.Run(0.02);
    EXPECT_GT(GetScreenBrightness(), dim + 2);
}

// The picture goes on over the border between two screens.
TEST_P(DrawnPostFX, ShowsTheSideScreensAsTheMainOne) {
    session.SetUpRace(0, 1);
    playerFile->shadows.SetClamped(0);
    playerFile->rearview.SetClamped(0);
    // The number of side views has to be known while loading, so it is set in the step that is
    // handed to the load.
    ASSERT_TRUE(session.Load([] {
        config->SubViews = 2;
        // The menus stay away from the borders.
        vidMan->uiNarrowed = true, vidMan->uiLeft = 130, vidMan->uiWidth = 60;
    }));
    for (const char* name : {"LEFTVIEW", "RIGHTVIEW"}) vidMan->trackScene->FindView(name)->SetEnabled(true);
    for (HDRProfile& profile : render->postFX->profiles)
        for (HDRElement& element : profile.elements) element.middleGrey /= 8;
    session.Run(0.06);

    const platform::ImageRef screen = renderDevice->GetD3DDevice()->GetFrontBuffer();
    // Averages the green channel over 24 points of one column, 10 apart. The lowest is in row 230,
    // so the screen must be at least 231 high.
    const auto getColumnBrightness = [&](int x) {
        constexpr int rows = 24, spacing = 10;
        float sum = 0;
        for (int row = 0; row < rows; ++row) sum += float(GetPixel(screen, x, row * spacing) >> 8 & 0xFF);
        return sum / rows;
    };
    const int border = screen->GetWidth() / 3;
    // Without this check two black screens would count as a match.
    EXPECT_GT(getColumnBrightness(border - 3), 5);
    EXPECT_NEAR(getColumnBrightness(border - 3), getColumnBrightness(border + 3), 15);
}

// While the camera editor flies, only the mirror is drawn. If the device did not return to the screen after
// that, the editor's menus would be drawn where nobody sees them.
TEST_P(DrawnPostFX, ReturnsToTheScreenAfterTheMirrorAlone) {
    ASSERT_TRUE(session.Load());
    session.Run(0.02);
    vidMan->trackScene->FindView("MAINVIEW")->SetEnabled(false);
    session.Run(0.04);
    // Shows that the mirror was still being drawn. Otherwise the check of the target would say
    // nothing about drawing it alone.
    EXPECT_TRUE(vidMan->trackScene->FindView("REARVIEW")->flags & View::enabled);
    EXPECT_FALSE(renderDevice->IsOffscreenTargetActive());
}

// Each chain runs alone and then both together; the pair with neither is left out.
INSTANTIATE_TEST_SUITE_P(, DrawnPostFX,
                         testing::Values(Chains{true, false}, Chains{false, true}, Chains{true, true}));

}  // namespace

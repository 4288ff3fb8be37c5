// The displays as a real device draws them, at 1280 x 720 over a plain ground.
#include <gmock/gmock.h>

#include "../example/tools/kit/packarchive.h"
#include "camera/cameramanager.h"
#include "devtools/devtoolbox.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "hud/editormessages.h"
#include "hud/hudstate.h"
#include "hud/layout/hudlayout.h"
#include "hud/messagecenter.h"
#include "hud/onscreen.h"
#include "hud/race/racehudpage.h"
#include "hud/scene/vehiclelabels.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/vehiclescoring.h"
#include "render/font.h"
#include "render/renderdevice.h"
#include "scene/scene.h"
#include "support/picture.h"
#include "support/session.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

namespace {

// The track brings its scoreboard's font in an archive of its own.
void PackScoreboardFont(const StartFolder& folder) {
    const std::string track = "Forgeyard\\Locations\\Larkfield\\", line = "  ScoreboardStartX";
    std::string reason, properties = folder.Read(track + "Larkfield.gdb");
    const auto files = MasArchive::Open(folder.Path() + "Forgeyard\\Options\\UIDATA\\uifont.mas", reason);
    const MasArchive::Bytes font = files->Extract(*files->Find("SCOREBOARDFONT.BMP"));
    folder.Write(track + "letters.mas",
                 PackArchive({{"OWNLETTERS.BMP", std::string(font->begin(), font->end())}}));
    properties.insert(properties.find(line), "  ScoreboardFont = OwnLetters.bmp\n");
    folder.Write(track + "Larkfield.gdb", properties);
}

struct DrawnHud : testing::Test {
    Session session{1,
                    [](StartFolder& folder) {
                        config->CustomVidRes = {1280, 720};
                        PackScoreboardFont(folder);
                    },
                    Session::inSmallWindow};

    // The player stands on the grid, last of six.
    void SetUp() override {
        session.SetUpRace(5, 8);
        playerFile->startingPos.SetClamped(6);
        playerFile->shadows.SetClamped(0);
        ASSERT_TRUE(session.Load());
        const char* const byPlace[] = {
            "Driver 1", "Driver 4", "Driver 3", "Driver 5", "Zo\xEB %s \x01with a very long name",
            "Driver 0"};
        for (int i = 0; i < 6; ++i)
            session.Slot(i).SetDriverName(byPlace[session.Slot(i).scoring->place - 1]);
        Vehicle& car = session.Car();
        car.velocity = {0, 0, 52}, car.gear = 4, car.engineSpeed = 0.94f * car.revLimit;
        ClearMessageCenter();
        ShowRaceHudPage(true);
    }
    void Begin() {
        session.Car().graphics->UpdateCockpitDisplay();
        renderDevice->BeginScene();
        ReturnToScreen();
        renderDevice->Clear(0xFF607080);
    }
    static void Show(const char* textureName, const FlatRect& place) {
        DrawFlat(CreateQuad(FindTexture(textureName), place, wholeRect, opaqueWhite));
    }
    static platform::ImageRef TakePart(const platform::Rect& part) {
        renderDevice->EndScene();
        renderDevice->Present();
        const platform::ImageRef screen = renderDevice->GetD3DDevice()->GetFrontBuffer();
        const platform::ImageRef image =
            platform::CreateSystemImage({.width = part.right - part.left, .height = part.bottom - part.top});
        EXPECT_TRUE(platform::CopyPixels({image}, nullptr, {screen}, &part, platform::Filter::none));
        return image;
    }
    static void ExpectPart(const platform::Rect& part, const std::string& name) {
        ExpectPicture(TakePart(part), "hud/pictures/" + name);
    }
};

TEST_F(DrawnHud, ShowsTheRaceAndTheInstruments) {
    VehicleScoring& score = *session.Slot().scoring;
    score.blueFlag.shown = true, score.penalties.Add({driveThruPenalty, 3}, false);
    hudLayout.params[HudParam::HUDFLAGS_SCREENXPOS] = 0.45f,
    hudLayout.params[HudParam::HUDFLAGS_SCREENYPOS] = 0.78f;
    AddMessageCenterMessage("A message that is too long for one line goes on in the next one", 2);
    AddMessageCenterMessage("Blue flag");
    ActivateChatInput("Good luck, 100%s_");
    Begin();
    onScreen->DrawFrame();
    ExpectPart({0, 512, 800, 720}, "race");

    Begin();
    Show("WREN_TACH.TGA", {0, 26, 128, 128});
    Show("WREN_GEAR.TGA", {140, 58, 48, 64});
    Show("WREN_SPEED.TGA", {200, 58, 104, 64});
    ExpectPart({0, 0, 320, 180}, "dashboard");
}

TEST_F(DrawnHud, ShowsEachPageOnTheHudAndInTheCockpit) {
    session.Car().graphics->impactSectors = {2, 1};
    hudState.overlay.raceHudPage->SetFlags(HudElement::tach, false);
    for (int page = 0;
         const char* name : {"timing", "standings", "pit", "status", "aids", "extra", "info", "penalties"}) {
        SetMFDMode(page++);
        Begin();
        onScreen->DrawFrame();
        Show("WREN_LCD.TGA", {644, 560, 304, 152});
        ExpectPart({640, 512, 1280, 720}, name);
    }
}

TEST_F(DrawnHud, ThePitMenuSelectsAnEntryThatItShows) {
    session.Slot().pitState->menu[PitEntry::fuel].shown = false;  // a car with `Fuel=0`
    SetMFDMode(MfdPage::pit);
    Begin();
    onScreen->DrawFrame();
    EXPECT_EQ(onScreen->pitMenuItem, PitEntry::frontTires);
}

TEST_F(DrawnHud, TheLogNamesWhatALayoutsArchiveLacks) {
    const std::string folder = "Forgeyard\\HUD\\", font = "KELVANEFTHUD.TGA";
    std::string reason;
    const auto files = MasArchive::Open(session.Path() + folder + "KVHUD.MAS", reason);
    const MasArchive::Bytes letters = files->Extract(*files->Find(font));
    session.Write(folder + "bare.mas", PackArchive({{font, std::string(letters->begin(), letters->end())}}));
    session.Write(folder + "Ponscreen.ini", "MAS_FILE = bare.mas\nFONT = FANCY\n");
    session.Unload();
    ASSERT_TRUE(session.Load());
    EXPECT_THAT(session.ReadTrace(), testing::HasSubstr("names the font FANCY, which cannot be loaded"));
    EXPECT_THAT(session.ReadTrace(), testing::HasSubstr("bare.mas has no HUDTEXTURE.TGA"));
}

TEST_F(DrawnHud, ShowsNeedlesAndWhatParametersPlace) {
    hudLayout.statBar = hudLayout.tach = {};
    ParseHudLayout(R"(HUDSTATSBAR_SCREENYSIZE = 0.117
        TVOP_statsPosX = 0.2
        TVOP_statsPosY = 0.05
        TVOP_statsOffsetX = 0.04
        TVOP_statsLapY = 0.4
        TVOP_speedPosX = 0.7
        TVOP_speedPosY = 0.05
        TVOP_unitsPosX = 0.7
        TVOP_unitsPosY = 0.15
        TVOP_fuelPosX = 0.6
        TVOP_fuelPosY = 0.5
        HUDTACH_SCREENYSIZE = 0.117
        TVOP_gearPosX = 0.1
        TVOP_gearPosY = 0.5
        TVOP_tachNeedlePosX = 0.4
        TVOP_tachNeedlePosY = 0.5
        TVOP_spdNeedlePosX = 0.8
        TVOP_spdNeedlePosY = 0.5)",
                   "test.ini", hudLayout);
    static_cast<TvOverlayPageRaceHUD&>(*hudState.overlay.raceHudPage).RefreshLayoutPositions();
    Begin();
    onScreen->DrawFrame();
    ExpectPart({0, 600, 800, 720}, "needles");
}

TEST_F(DrawnHud, FindsTheFontOfATracksScoreboardInItsArchive) { EXPECT_TRUE(FindFont("OWNLETTERS")); }

TEST_F(DrawnHud, MarksTheGridPlaceUntilThePlayerStandsInIt) {
    const Instance* const marker = vidMan->trackScene->FindInstance("_PARKING_BOX_");
    ASSERT_TRUE(marker);
    game->SetSessionPhase(SessionPhase::pitsOpen);
    session.Car().position.x += 20;
    UpdateGridMarker();
    EXPECT_TRUE(marker->IsRendered());
    EXPECT_LT((marker->GetPosition() - session.Slot().GetGridLocation().position).Length(), 0.01);
    playerFile->boxOutline.SetClamped(-1);
    UpdateGridMarker();
    EXPECT_FALSE(marker->IsRendered());
}

TEST_F(DrawnHud, AWrappedMessageStaysTogether) {
    const std::string behindOne = "Caution Lap: Stay Behind The Safety Car (In Outside Line)",
                      behindOther = "Caution Lap: Stay Behind Somebody Else (In Outside Line)";
    const auto readFromTheTop = [](const auto& lines) {
        std::string text;
        for (const auto& line : lines) text.insert(0, line.text);
        return text;
    };
    MessageCenterTextBox& box = messageCenter.messages;
    for (const std::string& text : {behindOne, std::string("Blue"), behindOne, behindOther})
        AddMessageCenterMessage(text);
    ASSERT_GT(box.GetLines().size(), 3u);
    EXPECT_EQ(readFromTheTop(box.GetLines()), "Blue" + behindOne + behindOther);
    RemoveMessageCenterMessage(behindOne);
    EXPECT_EQ(readFromTheTop(box.GetLines()), "Blue" + behindOther);

    vidMan->frameTime = 10;
    box.Age();
    vidMan->frameTime = 0;
    for (const char* text : {"Pit", "Green"}) AddMessageCenterMessage(text);
    box.Age();
    EXPECT_EQ(readFromTheTop(box.GetRows()), "PitGreen") << "there is room for three lines";
}

TEST_F(DrawnHud, WrapsCutsAndExpiresTextsAndLabelsTheNearestFirst) {
    std::string word;
    for (int i = 0; i < 100; ++i) word += std::to_string(i);
    AddMessageCenterMessage(word);
    EXPECT_EQ(messageCenter.messages.CountVisibleLines(), 4);
    RemoveMessageCenterMessage(word);
    EXPECT_TRUE(messageCenter.messages.GetLines().empty());
    ActivateChatInput(word + "end__");
    EXPECT_THAT(messageCenter.chat.GetText(), testing::MatchesRegex("[0-9]{9,99}end_+"));

    EXPECT_EQ(messageCenter.font->GetTextExtent("Zo\xC3\xAB").width,
              messageCenter.font->GetTextExtent("Zo\xEB").width)
        << "content is written in either encoding";
    EXPECT_EQ(messageCenter.font->GetTextExtent("Łukasz Dvořák Ionuț").width,
              messageCenter.font->GetTextExtent("Lukasz Dvor\xE1k Ionut").width)
        << "what the picture lacks stands without its accent";

    TextBox box;
    ASSERT_TRUE(box.Setup("KELVANEFTHUD.TGA", 0, {}, 0.5f, 0.5f, 1, 0.1f, 0.1f, Anchor::centre));
    EXPECT_EQ(box.GetPosition(), (PixelPoint{576, 324}));
    EXPECT_THAT(std::string(box.Clip("0123456789abcdef", 0, Anchor::topLeft)),
                testing::MatchesRegex("012345[6-9]*"));
    EXPECT_FALSE(box.Setup("KELVANEFTHUD", 0, "missing.tga", 0, 0, 1, 1, 1, Anchor::topLeft));

    hudLayout.params[HudParam::TVOP_MCfont] = 9;  // there are only two fonts
    EXPECT_EQ(hudLayout.GetMessageFontName(), "KELVANEFTHUD");

    const OwnedFont font(LoadFont("ARIAL.TTF", "ARIAL", 12, 400, opaqueWhite, 0, Font::deviceDrawn));
    AddScreenMessage("soon gone", 10, 10, 0, 0, 2);
    for (const size_t left : {1u, 1u, 0u}) {  // the message's 2 s begin when it is first drawn
        vidMan->realTimeSinceRestart += 1.5;
        DrawScreenMessages();
        EXPECT_EQ(CountScreenMessages(), left);
    }

    constexpr int width = 320, height = 34;  // of a strip right below the editor's bar
    DevToolBox::CreateBar();
    platform::FindToolBar(DevToolBox::barName)->Define("", "position='16 16' size='1100 600'");
    ShowEditorMessage("Saved: Forgeyard\\Locations\\Larkfield\\Larkfield.AIW");
    Begin();
    DrawScreenMessages();
    const platform::ImageRef strip = TakePart({0, 616, width, 616 + height});
    int written = 0;  // pixels
    for (int n = 0; n < width * height; ++n)
        written += GetPixel(strip, n % width, n / width) != GetPixel(strip, 0, 0);
    EXPECT_GT(written, 100) << "there is no room beside it";
    EXPECT_TRUE(DrawBusyIndicator());

    const VehicleLabels labels = CollectVehicleLabels(*cameraManager->GetActiveView());
    EXPECT_GE(labels.size(), 3u);
    EXPECT_TRUE(std::ranges::is_sorted(labels, {}, &VehicleLabel::distance));
}

}  // namespace

// Saved replays in the example's menus, and watching one.
#include <gmock/gmock.h>

#include "camera/replay/replayformat.h"
#include "camera/replay/replayman.h"
#include "content/catalogue/trackcatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/events/gameevent.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "input/hwinput.h"
#include "screens/gamemessage.h"
#include "screens/menustate.h"
#include "support/gamemenus.h"
#include "support/testinput.h"
#include "ui/widgets/scrollingselect.h"
#include "vehicle/vehicle.h"
#include "world/effects/effectsclock.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::MatchesRegex;
using testing::StartsWith;

constexpr std::string_view listPage = "REPLAY MINIMIZED";

std::string ReplayPath(std::string_view name) {
    return MakePath(Folder::replays, std::string(name) + ".Vcr");
}

// Writes a replay that is only a header, of a track that does not exist.
void WriteReplay(std::string_view name, float length, const std::string& mod = "example.kvn") {
    ReplayHeader header;
    header.mod = mod, header.trackScene = "Nowhere.scn", header.raceStartingTime = 9 * 60 + 5;
    header.entries[0].resize(1), header.entries[3].resize(1);
    MakeDirectoryTree(MakePath(Folder::replays));
    SmartFile file;
    ASSERT_TRUE(file.OpenWrite(ReplayPath(name)));
    header.WriteHeader(file, {.start = 10, .end = 10 + length});
}

class ReplayMenus : public testing::Test, public GameMenus {
  protected:
    std::vector<std::string> Rows(WidgetType type = APP_Unique_Selbox_ReplayFileList) const {
        const auto& list = *GetUniqueWidget<Options_ScrollingSelect>(type);
        std::vector<std::string> rows;
        for (int i = 0; i < list.GetItemCount(); ++i) rows.emplace_back(list.GetItemText(i));
        return rows;
    }
    std::vector<std::string> Description() const { return Rows(APP_Selbox_ReplayDescription); }

    void Choose(int row) {
        GoTo(listPage);
        const auto& list = Find<Options_ScrollingSelect>(APP_Unique_Selbox_ReplayFileList);
        Click(MenuPoint{list.left + 40, list.GetRowTop(row) + 5});
    }
    void RenameTo(std::string_view name) {
        Click(APP_Button_ReplayRenameSelect);
        menuState.replayName = name;
        Frame();
        Click(APP_Button_ReplayRenameConfirm);
    }
    std::string Text(WidgetType type) const { return Find(type).caption1; }

    void DriveFor(float seconds) {
        playerFile->mode[grandPrixMode].opponents.SetClamped(1);
        StartSession();
        Drive();
        Wait(seconds);
        LeaveDriving();
    }
};

TEST_F(ReplayMenus, TheListShowsValidFilesAndDescribesTheChosenOne) {
    WriteReplay("b", 3725.4f);
    WriteReplay(EscapeFileName("a: first"), 1, "..\\KVN\\example.kvn");
    Write(ReplayPath("broken"), "not a replay");
    GoTo(listPage);
    EXPECT_THAT(Rows(), ElementsAre("a: first", "b"));
    for (const auto type : {APP_Button_PlayReplay, APP_Button_ToDeleteReplay, APP_Button_ReplayRenameSelect})
        EXPECT_TRUE(Find(type).IsDisabled()) << type;

    Choose(0);
    EXPECT_THAT(Description(), Contains("Series: ..\\KVN\\example")) << "a path is not followed";
    Choose(1);
    const char* const date = R"( 2[0-9]{3}\\[0-9]{2}\\[0-9]{2} [0-9]+:[0-9]{2})";
    EXPECT_THAT(Description(),
                ElementsAre("Series: Wren Cup", "Version: 1.05", "Race Start Time:  9:05",
                            "Number of Participants: 2", "Length (hr:min:sec): 1:02:05",
                            MatchesRegex(std::string("Created:") + date),
                            MatchesRegex(std::string("Last Modified:") + date), "File Size: 0 KB"));

    // In an older header the duration stands where the marker is now.
    std::string older = Read(ReplayPath("b"));
    const float duration = 61;
    older.replace(older.size() - 16, 16, reinterpret_cast<const char*>(&duration), sizeof duration);
    Write(ReplayPath("b"), older);
    WriteReplay("a new one", 1);
    Wait(3.6f);
    EXPECT_EQ(Rows().size(), 3u);
    EXPECT_THAT(Description(), Contains("Length (hr:min:sec): 0:01:01"));
}

TEST_F(ReplayMenus, EnterInTheNameRenamesAndEscapeDoesNot) {
    WriteReplay("one", 1);
    Choose(0);
    Click(APP_Button_ReplayRenameSelect);
    Key(ScanCode::escape);
    EXPECT_THAT(Rows(), ElementsAre("one"));
    Click("REPLAY NAME");
    Type("two");
    Key(ScanCode::enter);
    EXPECT_EQ(Page(), listPage);
    EXPECT_THAT(Rows(), ElementsAre("two"));

    WriteReplay("one", 1);
    Choose(0);
    Click(APP_Button_ReplayRenameSelect);
    Type("two");
    Key(ScanCode::enter);
    EXPECT_EQ(Page(), "REPLAY OVERWRITE CONFIRM");
    EXPECT_THAT(Rows(), ElementsAre("one", "two"));
}

TEST_F(ReplayMenus, RenamingAsksBeforeItReplacesAndDeletingRemoves) {
    WriteReplay("one", 1), WriteReplay("two", 2);
    Choose(0);
    RenameTo("ONE");
    EXPECT_THAT(Rows(), ElementsAre("one", "two"));
    RenameTo("a.b/c+~41");
    EXPECT_THAT(Rows(), ElementsAre("a_b_c-~41", "two"));

    RenameTo("two");
    ASSERT_EQ(Page(), "REPLAY OVERWRITE CONFIRM");
    Click("Cancel");
    EXPECT_EQ(Rows().size(), 2u);
    WriteReplay("three", 3);
    GoTo("RENAME_REPLAY");  // as in menus whose "No" leads back to this page
    menuState.replayName = "three";
    Frame();
    Click(APP_Button_ReplayRenameConfirm);
    ASSERT_EQ(Page(), "REPLAY OVERWRITE CONFIRM") << "the question was about another file";
    Click("Cancel");
    ASSERT_TRUE(DeleteFileForced(ReplayPath("three")));
    RenameTo("two");
    ASSERT_EQ(Page(), "REPLAY OVERWRITE CONFIRM");
    Click("Replace");
    EXPECT_THAT(Rows(), ElementsAre("two"));
    EXPECT_THAT(Description(), Contains("Length (hr:min:sec): 0:00:01"));

    MakeDirectoryTree(ReplayPath("folder") + "\\");
    RenameTo("folder");
    EXPECT_EQ(GetGameMessage(), "The replay cannot be renamed: two");

    Click(APP_Button_ToDeleteReplay);
    Click(APP_Button_DeleteReplay);
    EXPECT_EQ(Page(), listPage);
    EXPECT_THAT(Rows(), IsEmpty());
    EXPECT_THAT(Description(), IsEmpty());
    EXPECT_FALSE(platform::FileExists(ReplayPath("two")));
}

TEST_F(ReplayMenus, AFileThatCannotBePlayedLeadsBackToTheListWithTheReason) {
    playerFile->mode[grandPrixMode].opponents.SetClamped(0);
    WriteReplay("empty", 1);
    Choose(0);
    Click(APP_Button_PlayReplay);
    Wait(0.2f);
    EXPECT_FALSE(IsInSession());
    EXPECT_EQ(Page(), listPage);
    EXPECT_THAT(GetGameMessage(), StartsWith("The replay cannot be played: "));
    EXPECT_EQ(game->GameMode(), grandPrixMode);
}

TEST_F(ReplayMenus, ASessionIsWatchedAtOnceAndLaterFromItsFile) {
    FolderRegistry::Get().replaySubFolder = "League";
    playerFile->instantReplayLength.SetClamped(10);
    DriveFor(12);
    GoTo("SESSION_REPLAY");
    EXPECT_EQ(Text(APP_TextValue_InstantReplayStatus), "Live");
    Click(APP_Button_ReplayPlay);
    Wait(0.1f);
    EXPECT_EQ(Text(APP_TextValue_InstantReplayStatus), "Tape Delay: 10 s");
    GoTo("REPLAY_FULLSCREEN");
    Key(ScanCode::escape);
    Wait(0.1f);
    EXPECT_NE(Page(), "REPLAY_FULLSCREEN");
    EXPECT_TRUE(replayMan->viewActive) << "Escape only leaves the page";
    LeaveSession();

    SelectTrackByName("Rookmoor");  // the player's choice for the next race
    SetCurrentTrackFiles(*playerFile);
    Choose(0);
    Click(APP_Button_PlayReplay);
    Wait(0.1f);
    EXPECT_EQ(playerFile->sceneDescription.current, "Larkfield");
    ASSERT_TRUE(IsInSession() && replayMan->replayLoaded) << ReadTrace();
    EXPECT_EQ(Page(), "MONITOR MAXIMIZED");
    EXPECT_EQ(GetGameMessage(), "") << "it is loaded";
    const Options_BaseGizmo& play = Find(APP_Button_ReplayPlay);
    EXPECT_LT(play.GetColours()[0] >> 24, 50u);
    Wait(1);
    EXPECT_THAT(play.GetColours(), ElementsAre(0xAAFFFFFF, 0x44FFFFFF, 0x44FFFFFF, 0xAAFFFFFF));

    Click(APP_Button_ReplayToEnd);
    Frame();
    EXPECT_EQ(replayMan->GetPositionFraction(), 1);
    const std::pair<WidgetType, double> speeds[] = {{APP_Button_ReplayRewind, -4},
                                                    {APP_Button_ReplayBackward, -1},
                                                    {APP_Button_ReplayPlay, 1},
                                                    {APP_Button_ReplayStop, 0}};
    for (const auto& [button, speed] : speeds) {
        Click(button);
        Frame();
        EXPECT_NEAR(replayMan->GetReplayTimeStep() / Game::stepLength, speed, 0.01);
        const double before = GetEffectsTime();
        Frame();
        EXPECT_NEAR(GetEffectsStep(), GetEffectsTime() - before, 0.001) << "sparks fly with the replay";
    }
    Click(APP_Slider_Replay);
    Wait(0.1f);
    EXPECT_NEAR(replayMan->GetPositionFraction(), 0.5f, 0.02f);

    // A wrong value: the texts have to show what was recorded.
    dynMan->GetViewedSlot()->vehicle->gear = 3;
    Frame();
    EXPECT_THAT(Text(APP_TextValue_ReplayCurrentDriver), HasSubstr(playerFile->GetDriverName()));
    EXPECT_EQ(Text(APP_TextValue_ReplaySpeed), "0 kph");
    EXPECT_EQ(Text(APP_TextValue_ReplayGear), "Gear: N");
    EXPECT_EQ(Text(APP_TextValue_ReplayLapNumber), "Lap N/A");
    const VehicleSlot* viewed = dynMan->GetViewedSlot();
    Click(APP_Button_ReplayChangeVehicle);
    Frame();
    EXPECT_NE(dynMan->GetViewedSlot(), viewed);

    Click(APP_Button_ReplayMinimize);
    EXPECT_TRUE(menuState.ReplayMinimized);
    (void)Find(APP_Picture_ReplayDisplay);  // turns to the page with this picture, which handles Enter
    for (const char* page : {"REPLAY_FULLSCREEN", "MONITOR MAXIMIZED"}) {
        Key(ScanCode::enter);
        Frame();
        EXPECT_EQ(Page(), page);
    }
    EXPECT_FALSE(menuState.ReplayMinimized);
    for (const Control key : {CC_ToggleFreeLook, CC_CycleSpectator, CC_CycleDriving}) {
        TapControl(key);
        Frame();
        EXPECT_EQ(hwInput->mouse.IsVisible(), key == CC_CycleDriving) << key;
    }
    Click("Back");
    Wait(0.1f);
    EXPECT_FALSE(IsInSession());
    EXPECT_EQ(Page(), listPage);
    EXPECT_EQ(game->GameMode(), grandPrixMode);
    EXPECT_EQ(playerFile->sceneDescription.current, "Rookmoor");

    // As when somebody has deleted the page in the menu builder.
    Screens().FindPage("MONITOR MAXIMIZED")->SetName("NEW");
    Choose(0);
    Click(APP_Button_PlayReplay);
    EXPECT_EQ(Page(), "MONITORPAGE") << "from the list there would be no way out of the replay";
    FolderRegistry::Get().replaySubFolder.clear();
}

TEST_F(ReplayMenus, TheReadingsTellHowFarTheLapHasCome) {
    playerFile->mode[grandPrixMode].opponents.SetClamped(0);
    StartSession();
    GoTo("SESSION_REPLAY");
    EXPECT_EQ(Text(APP_TextValue_ReplaySectorNumber), "Sector N/A");
    EXPECT_EQ(Text(APP_TextValue_ReplayLapTime), "");

    // The fifth lap began 62.2 s ago.
    const float lapStart = float(game->GetSimTime()) - 62.2f;
    for (const auto& [line, time] : {std::pair(1, 20.0f), {2, 50.0f}, {0, 75.25f}}) {
        GameEvent crossing;
        crossing.slot = uint8_t(dynMan->GetViewedSlot()->index), crossing.payloadLength = 10;
        crossing.Put(0, time), crossing.Put(4, lapStart + time), crossing.Put(8, uint16_t(line << 14 | 4));
        replayMan->AddCheckPoint(crossing);
    }
    playerFile->speedUnits.SetClamped(false);
    Frame();
    EXPECT_EQ(Text(APP_TextValue_ReplaySectorNumber), "Sector 3");
    EXPECT_EQ(Text(APP_TextValue_ReplaySectorTime), "0:12 / 0:25.250");
    EXPECT_EQ(Text(APP_TextValue_ReplayLapNumber), "Lap 5");
    EXPECT_EQ(Text(APP_TextValue_ReplayLapTime), "1:02 / 1:15.250");
    EXPECT_EQ(Text(APP_TextValue_ReplaySpeed), "0 mph");
}

TEST_F(ReplayMenus, TheSettingsOfRecordingAreEdited) {
    GoTo("OTHER_OPTIONS");
    Spin(APP_SpinBox_Replay_InstantReplay_Length, -12);
    Spin(APP_SpinBox_Replay_ReplayFidelity, 3);
    Spin(APP_SpinBox_Replay_RecordHotLaps, 1);
    Spin(APP_ToggleButton_Replay, 1);
    const PlayerFile& profile = *playerFile;
    EXPECT_THAT((std::array{profile.instantReplayLength.current, profile.replayBaseFidelity.current,
                            profile.recordHotlaps.current, profile.recordReplays.current}),
                ElementsAre(10, 4, 1, 0));
}

}  // namespace

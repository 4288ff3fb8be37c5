/*
 * Checks how a computer driver gets his talents from a text of nested sections, how the player's
 * settings and the tool bar change them, and how he chats. The fixture fills the global talent
 * tree and the list of driving lines first, because each Load looks its values up there. The
 * results land in the talent of the driver in slot 1, which the tests then read. The dialogue test
 * at the end needs no session, only a data folder with a file of phrases.
 */
#include <gmock/gmock.h>

#include <set>

#include "ai/driver/aidriver.h"
#include "ai/driver/chatphrases.h"
#include "ai/driver/talent.h"
#include "ai/editor/driveredit.h"
#include "ai/path/aidatabase.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "devtools/devtoolbox.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "hud/editormessages.h"
#include "platform/system.h"
#include "racecontrol/sessiontypes.h"
#include "support/session.h"

using testing::HasSubstr;

namespace {

// The levels are vehicle class, driver and track. Home Hero has a section for the track in use,
// Guest one for another track, and \"much\" stands where a number belongs.
constexpr const char* talents = R"(WREN
{
  default
  {
    Speed = 80
    QualifySpeed = 40
    MinRacingSkill = 50
    StepSpeed2 = 33
  }
  Home Hero
  {
    Speed = 90
    DrivingLine = inside
    Larkfield
    {
      Speed = 60
    }
  }
  Guest
  {
    Speed = 95
    CorneringCaution = much
    Elsewhere
    {
      Speed = 10
    }
  }
}
OTHER
{
  Speed = 1
}
)";

struct Talent : testing::Test {
    Talent() {
        talentTree.Clear();
        talentTree.ReadText(talents, file);
        // The order matters: the tests expect \"inside\" to give the third line, Inside, and the
        // fourth, InsideBLOCK, for blocking. Guest names no line and blocks on the second.
        aiDatabase->drivingLines = {{"Fastest"}, {"BLOCK"}, {"Inside"}, {"InsideBLOCK"}};
        slot.SetVehicle(0);
        dynMan->SetViewedSlot(&slot);
    }
    // Returns the driver's own talent and not a copy, so the next Load also changes what an
    // earlier result refers to.
    const DriverTalent& Load(std::string_view name) {
        driver.LoadTalent(name);
        return driver.talent;
    }

    // Declared before slot and driver, since both are references reached through the session.
    Session session;
    const std::string file = MakePath(Folder::talent, "test.rcd");
    VehicleSlot& slot = session.Slot(1);
    AIDriver& driver = *slot.aiDriver;
};

TEST_F(Talent, TheMostParticularSectionHolds) {
    EXPECT_NEAR(Load("Nobody").speed, 0.8, 0.05);
    // Home Hero has 80 by default, 90 of his own and 60 at Larkfield: the innermost value wins.
    // Guest's 10 belongs to another track, so his 95 holds.
    EXPECT_NEAR(Load("Home Hero").speed, 0.6, 0.05);
    EXPECT_EQ(driver.talent.drivingLine, LineId::first + 2);
    EXPECT_EQ(driver.talent.blockingLine, LineId::first + 3);
    EXPECT_NEAR(Load("guest").speed, 0.95, 0.05);
    EXPECT_EQ(driver.talent.blockingLine, LineId::first + 1);
    EXPECT_EQ(driver.talent.stepSpeeds[1], 33);
    EXPECT_EQ(driver.talent.corneringCaution, 0.5f);
    driver.talent.composure = driver.talent.crash = 90;  // left by the driver who had this slot before
    EXPECT_EQ(Load("Guest").composure, 0);
    EXPECT_EQ(driver.talent.crash, 0);
    EXPECT_THAT(session.ReadTrace(), HasSubstr("CorneringCaution of \"Guest\" needs a number"));

    // In qualifying the 40 from the default section beats Guest's own Speed of 95, because he has
    // no QualifySpeed himself.
    game->SetRaceGridPlaces(SessionNumber::qualifying);
    EXPECT_NEAR(Load("Guest").speed, 0.4, 0.05);
}

TEST_F(Talent, ThePlayersSettingsHaveTheLastWord) {
    playerFile->aiAggression.current = 1;
    playerFile->aiLimiter.current = 0;
    aiDatabase->aiSpeedFactor = 0.5f;
    // The default Speed of 80 times the factor 0.5 gives 0.4.
    EXPECT_NEAR(Load("Nobody").speed, 0.4, 0.03);
    EXPECT_NEAR(driver.pace.speedScale, 0.5 - 0.6 * aiDatabase->AIRange, 0.01);
    EXPECT_FLOAT_EQ(driver.talent.aggression, 0.8f);
    EXPECT_EQ(driver.talent.minRacingSkill, 1);

    // The empty tree has no section for the driver, yet Load still has to give a usable speed and
    // leave a line in the trace. The factor of 0.5 is still set.
    talentTree.Clear();
    EXPECT_THAT(Load("Nobody").speed, testing::AllOf(testing::Ge(0.25f), testing::Lt(0.5f)));
    EXPECT_THAT(session.ReadTrace(), HasSubstr("unable to find RCD file for driver of WREN class car"));
}

TEST_F(Talent, IsEditedOnTheToolBarAndSavedWithTheFilesOtherClasses) {
    DevToolBox toolBox;
    DevToolBox::CreateBar();
    platform::ToolBar& bar = *platform::FindToolBar(DevToolBox::barName);
    DriverEdit edit(toolBox);
    // The bar only records a press. The edit has to take over changed values before it runs the
    // command that Poll returns, or the command would work on old ones.
    const auto press = [&](const char* button) {
        ASSERT_TRUE(bar.Press(button)) << button;
        edit.ApplyChanges();
        ASSERT_TRUE(edit.Run(toolBox.Poll()));
    };
    ASSERT_TRUE(edit.Run(DriverEdit::editDriverStats));
    press("Make new driver RCD file");
    ASSERT_TRUE(bar.SetValue("Wins", 3));
    press("Add Track Overrides");
    press("Enter Track OverRides Menu");
    press("Add Track Specific Corning Caution");
    press("Enter Track OverRides Menu");
    ASSERT_TRUE(bar.SetValue("CorneringCaution", 12.5f));
    press("go back to RCD edit");
    press("Send Changes to Driver");
    EXPECT_EQ(driver.talent.corneringCaution, 0.125f);

    // Switching to another driver must not lose the first one's changes: the saved file has to
    // hold the Wins of the new driver as well as the line of Home Hero.
    ASSERT_TRUE(bar.SetValue("Driver", std::string("Home Hero")));
    ASSERT_TRUE(bar.SetValue("Current Path", std::string("Fastest")));
    press("Save");
    KeyValueTree saved;
    ASSERT_TRUE(saved.ReadFile(file));
    EXPECT_TRUE(saved.root.Find("OTHER"));
    EXPECT_EQ(saved.root.Find("Home Hero", 1)->GetValue("DrivingLine"), "Fastest");
    EXPECT_EQ(saved.root.Find(GetVehicleEntry(0)->drivers[0], 1)->GetValue("Wins"), "3");
    EXPECT_FALSE(edit.Run(DriverEdit::back));

    ClearScreenMessages();
    // A folder with the file's name makes writing fail. The messages are cleared before, so that
    // the one counted comes from this Save.
    ASSERT_TRUE(platform::RemoveFile(file) && platform::CreateFolder(file));
    EXPECT_FALSE(edit.Save());
    EXPECT_EQ(CountScreenMessages(), 1u);
}

TEST_F(Talent, DriversAnswerWhenSpokenToButNotThemselves) {
    session.SetOpponents(1);
    ASSERT_TRUE(session.Load());
    slot.SetDriverName("Home Hero");
    Load("");
    // The name before the colon is the speaker's. The same command works only when it comes from
    // somebody else, and taking the answer empties it, so the second call gives nothing.
    driver.OnChatLine("Home Hero: turndevchaton");
    EXPECT_EQ(driver.chat.TakePendingLine(), "");
    driver.OnChatLine("Ada: wtf, hero? turndevchaton");
    EXPECT_TRUE(driver.chat.devChat);
    EXPECT_EQ(driver.chat.TakePendingLine(), "Lag.");
    EXPECT_EQ(driver.chat.TakePendingLine(), "");
    driver.chat.Feel(DriverChat::taunting);
    EXPECT_THAT(driver.chat.TakePendingLine(), testing::AnyOf("BYE!", "See you at the flag."));
}

TEST(Dialog, TakesOnePieceOfEachRow) {
    const DataRoot root;
    MakeDirectoryTree(MakePath(Folder::talent));
    ASSERT_TRUE(WriteBinaryFile(
        MakePath(Folder::talent, "Dialog.ini"),
        "\"early\"\nDialogType=\"Taunt\"\n\"a\"\nno quotes\n\nDialogType=\"TAUNT\"\nb\"c\"d\n"));
    Dialog read;
    read.Load();
    std::set<std::string> lines;
    for (int i = 0; i < 100; ++i) lines.insert(read.Compose("Taunt"));
    // \"early\" stands before the first DialogType and appears in no line. \"ac\" joins pieces
    // from under both spellings of the heading, so they count as one type. If the four lines are
    // equally likely, a hundred draws miss one about once in 10^12 runs.
    EXPECT_THAT(lines, testing::UnorderedElementsAre("B", "c", "aB", "ac"));
    // Unlike the headings in the file, the name asked for must match the first spelling exactly.
    EXPECT_EQ(read.Compose("TAUNT"), "");
}

}  // namespace

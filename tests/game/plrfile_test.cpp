/*
 * Checks how profiles and the multiplayer settings are written, found, loaded and applied. Where
 * files matter, a test saves into a TempFolder and loads the result into another object, so that a
 * setting lost on the way shows. A failed load must leave the loaded profile as it was, and a
 * Multiplayer.ini that cannot be read must not be overwritten. Other tests cover game modes,
 * difficulty presets and driving aids, which need no file.
 */
#include "game/settings/plrfile.h"

#include <gtest/gtest.h>

#include "game/components.h"
#include "multiplayer/netcomm.h"
#include "support/tempfolder.h"
#include "support/unreadablefile.h"

namespace {

constexpr char adaFile[] = "Forgeyard\\UserData\\Ada\\Ada.plr";

// Stands as the global playerFile while it lives. Two must not overlap, as the end of one would
// clear the pointer for the other; hence the inner block in the first test.
struct Profile : PlayerFile {
    Profile() { playerFile = this; }
    ~Profile() override { playerFile = nullptr; }
};

TEST(PlayerFile, KeepsEverySettingOfItsTable) {
    const TempFolder folder;
    {
        Profile profile;
        // Another value for every number, so that a setting that got lost would show.
        for (BasePF* entry : profile.settings.GetEntries())
            if (!entry->Parse("0") || entry->IsUnchanged()) entry->Parse("1");
        // A quotation mark or a double slash inside a value must not end it early.
        profile.vehicleFile.Set("Vehicles\\Wren \"// x\\wren.veh");
        ASSERT_TRUE(profile.CreateProfile("Ada"));
    }
    const std::string first = folder.Read(adaFile);
    Profile profile;
    ASSERT_TRUE(profile.LoadProfile());
    EXPECT_EQ(profile.GetProfileName(), "Ada");
    EXPECT_EQ(profile.GetProfileFolder(), ".\\Forgeyard\\UserData\\Ada\\");
    ASSERT_TRUE(profile.Save());
    // The loaded settings are saved again; equal text shows that what was written was also read
    // back.
    EXPECT_EQ(folder.Read(adaFile), first);

    std::set<std::string, std::less<>> keys;
    for (const BasePF* entry : profile.settings.GetEntries())
        EXPECT_TRUE(keys.insert(entry->key).second) << entry->key << " stands twice";
    EXPECT_NE(first.find("\nGPRIX Opponents=\"0\""), std::string::npos);
}

TEST(PlayerFile, FindsTheProfileThatIsWanted) {
    const TempFolder folder;
    // Neither may be picked: one is the dedicated server's, the other lies in a folder that does
    // not carry its name.
    for (const char* nobodys : {"DedicatedServer\\DedicatedServer.plr", "Copies\\Ada.plr"})
        folder.Write(std::string("Forgeyard\\UserData\\") + nobodys, "Starting Pos=\"3\"\n");
    Profile profile;
    ASSERT_TRUE(profile.LoadProfile());  // nobody has played yet
    EXPECT_TRUE(profile.firstProfile);
    EXPECT_EQ(profile.GetProfileFolder(), "");
    EXPECT_TRUE(profile.Save());

    profile.raceStintOffset.SetClamped(5);
    EXPECT_FALSE(profile.CreateProfile(" "));
    for (const char* name : {"Ada", "B: ..\\Finn"}) {
        PlayerFile fresh;
        fresh.raceStintOffset.SetClamped(name[0] == 'A' ? 1 : 2);
        ASSERT_TRUE(fresh.CreateProfile(name)) << name;
    }
    ASSERT_TRUE(profile.LoadProfile());  // the profile that was made last
    // The two dots and the backslash, which would lead to another folder, each become an
    // underscore.
    EXPECT_EQ(profile.GetDriverName(), "B: ___Finn");
    EXPECT_EQ(profile.raceStintOffset, 2);

    ASSERT_TRUE(profile.LoadFile("Ada\\Ada.plr"));
    EXPECT_EQ(profile.raceStintOffset, 1);
    EXPECT_FALSE(profile.LoadFile("Cleo\\Cleo.plr"));
    // The file exists but holds no settings, so the load fails and Ada's values stay.
    folder.Write("Forgeyard\\UserData\\Dan\\Dan.plr", "a picture, say");
    EXPECT_FALSE(profile.LoadFile("Dan\\Dan.plr"));
    EXPECT_EQ(profile.raceStintOffset, 1);
    EXPECT_EQ(profile.GetProfileName(), "Ada");

    // A setting that a file lacks gets its default, not the last profile's value.
    folder.Write("Forgeyard\\UserData\\Old\\Old.plr", "Starting Pos=\"3\"\n");
    ASSERT_TRUE(profile.LoadFile("Old\\Old.plr"));
    EXPECT_EQ(profile.startingPos, 3);
    EXPECT_EQ(profile.raceStintOffset, 0);

    // A value may follow a space or an equals sign, and quotes hold one with spaces together. No
    // profile of this name exists so far, yet LoadProfile succeeds and takes the name. +onboard 2
    // ends up as view 7.
    profile.ParseCommandLine("+profile \"New One\" +kvn=example +vehicle wren.veh +onboard 2");
    ASSERT_TRUE(profile.LoadProfile());
    EXPECT_EQ(profile.GetProfileName(), "New One");
    EXPECT_EQ(profile.gameDescription.current, "example");
    EXPECT_EQ(profile.vehicleFile.current, "wren.veh");
    EXPECT_EQ(profile.startingView, 7);
}

TEST(PlayerFile, TellsOfADamagedProfile) {
    const TempFolder folder;
    folder.Write("Forgeyard\\UserData\\Dan\\Dan.plr", "");
    Profile profile;
    testing::internal::CaptureStderr();
    // An empty file is reported by name on stderr, but loading still succeeds, as if there were no
    // profile.
    ASSERT_TRUE(profile.LoadProfile());
    EXPECT_NE(testing::internal::GetCapturedStderr().find("Dan.plr"), std::string::npos);
    EXPECT_TRUE(profile.firstProfile);
}

TEST(PlayerFile, GameModesHaveTheirOwnSettings) {
    PlayerFile profile;
    profile.mode[grandPrixMode].raceLaps.SetClamped(30);
    profile.mode[championshipMode].allowedVehicles.Set("WREN");
    profile.SetGameMode(championshipMode);
    EXPECT_EQ(profile.GetVehicleFilter(), "WREN");
    EXPECT_EQ(profile.Current().opponents, 9);
    // With false the mode changes but the vehicle filter is left alone, so WREN stays from the
    // championship.
    profile.SetGameMode(grandPrixMode, false);
    EXPECT_EQ(profile.GetGameMode(), grandPrixMode);
    EXPECT_EQ(profile.GetVehicleFilter(), "WREN");

    profile.SetupQuickRace();
    EXPECT_EQ(profile.Current().raceLaps, 30);
    EXPECT_FALSE(profile.runPractice1);
    EXPECT_EQ(profile.Current().numRaceSessions, 1);
    profile.SetupTestDay();
    EXPECT_TRUE(profile.runPractice1);
    EXPECT_EQ(profile.Current().numRaceSessions, 0);
}

TEST(PlayerFile, AnEasierPresetNeverHelpsLessThanAHarderOne) {
    PlayerFile profile;
    const auto apply = [&](int level) {
        profile.difficulty.SetClamped(level);
        profile.ApplyDifficulty();
        const GameModeSettings& mode = profile.mode[championshipMode];
        // The last two are negated because a higher value there makes the race harder; that way
        // greater or equal means easier in all ten places.
        return std::array<int, 10>{profile.steeringHelp,     profile.oppositeLock,   profile.brakeHelp,
                                   profile.stabilityControl, profile.spinRecovery,   profile.invulnerability,
                                   profile.throttleControl,  profile.antilockBrakes, -mode.damageMultiplier,
                                   -mode.aiDriverStrength};
    };
    for (int level = 1; level < 5; ++level) {
        const auto easier = apply(level), harder = apply(level + 1);
        EXPECT_TRUE(std::ranges::equal(easier, harder, std::greater_equal())) << level;
        // Without this, presets that are all alike would pass.
        EXPECT_NE(easier, harder);
    }
    profile.steeringHelp.SetClamped(2);
    // Level 0 leaves the settings as the player made them, as basicRules 0 does below; basicRules
    // 1 overwrites them, so 20 opponents become 9.
    profile.difficulty.SetClamped(0);
    profile.ApplyDifficulty();
    EXPECT_EQ(profile.steeringHelp, 2);

    GameModeSettings& grandPrix = profile.mode[grandPrixMode];
    grandPrix.opponents.SetClamped(20);
    profile.basicRules.SetClamped(0);
    profile.ApplyBasicRules();
    EXPECT_EQ(grandPrix.opponents, 20);
    profile.basicRules.SetClamped(1);
    profile.ApplyBasicRules();
    EXPECT_EQ(grandPrix.opponents, 9);
    EXPECT_EQ(grandPrix.raceLength, 0.05f);
    EXPECT_EQ(grandPrix.flagRules, 1);
}

TEST(PlayerFile, HostsLimitTheDrivingAids) {
    const Components components;
    EXPECT_EQ(playerFile->GetAidAllowance(aidInvulnerability), 1);
    playerFile->SetGameMode(multiplayerMode);
    // In multiplayer the limit comes from the settings in mpFile.
    EXPECT_EQ(playerFile->GetAidAllowance(aidInvulnerability), 0);
    mpFile->allowedSteeringHelp.SetClamped(1);
    EXPECT_EQ(playerFile->GetAidAllowance(aidSteeringHelp), 1);
}

TEST(MPFile, KeepsItsSettingsForNobodyElse) {
    const TempFolder folder;
    MPFile settings;
    EXPECT_FALSE(settings.Load());
    EXPECT_EQ(settings.GetAllowedAid(aidShiftMode), 3);
    settings.allowedAutoShift.SetClamped(1);
    // The double slash must not be taken for the start of a comment, or the text would be cut
    // there.
    settings.motd.Set("see http://example.org // today");
    ASSERT_TRUE(settings.Save());
    MPFile again;
    ASSERT_TRUE(again.Load());
    EXPECT_EQ(again.GetAllowedAid(aidShiftMode), 1);
    EXPECT_EQ(again.motd.current, settings.motd.current);
    const std::string file = "Forgeyard\\UserData\\Multiplayer.ini";
    EXPECT_EQ(folder.Read(file).find("[MULTIPLAYER]\n"), 14u);
    // The file can hold a join password, so only its owner may read and write it.
    EXPECT_EQ(int(std::filesystem::status(platform::DiskPath(file)).permissions()), 0600);
}

TEST(MPFile, OneThatCannotBeReadIsNamedAndStaysAsItIs) {
    const TempFolder folder;
    const Components components;
    mpFile->joinPassword.Set("sesame");
    ASSERT_TRUE(mpFile->Save());
    const std::string path = "Forgeyard\\UserData\\Multiplayer.ini", written = folder.Read(path);
    {
        // While the file is unreadable, loading a profile and saving still report success, but
        // hosting and a dedicated server are refused, because the passwords in it are not known.
        const UnreadableFile file(path);
        EXPECT_TRUE(playerFile->LoadProfile() && mpFile->Save()) << "another user plays here too";
        EXPECT_FALSE(netComm->Host(false)) << "his game would be open to everybody";
        playerFile->ParseCommandLine("+dedicated");
        EXPECT_FALSE(playerFile->LoadProfile());
        EXPECT_TRUE(GetEngineError().text.ends_with(platform::DiskPath(path))) << GetEngineError().text;
        EXPECT_EQ(GetEngineError().text.find("delete"), std::string::npos) << "it holds another's passwords";
    }
    EXPECT_EQ(folder.Read(path), written);
    std::string otherLineEnds = written;
    std::ranges::replace(otherLineEnds, '\n', '\r');
    // The first 512 bytes become zeros and the rest stays. substr throws if its start lies past
    // the end, so the saved text has to be at least 512 long.
    const std::string lostBlock = std::string(512, '\0') + written.substr(512), utf16 = "\xFF\xFE[";
    for (const std::string& damaged : {utf16, otherLineEnds, lostBlock}) {
        folder.Write(path, damaged);
        EXPECT_FALSE(playerFile->LoadProfile());
        EXPECT_EQ(folder.Read(path), damaged);
    }
    // A header without settings is a valid file, unlike the damaged ones above.
    folder.Write(path, "[MULTIPLAYER]\n");
    EXPECT_TRUE(playerFile->LoadProfile()) << "a person has emptied it";
}

}  // namespace
